#include "xt/convert/UVCurves.h"

#include <algorithm>
#include <cmath>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/ConicToNurbs.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/CurveConversion.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/records/CurveValues.h"

namespace {

// Knots closer than the first are one. A receiver can't tell those closer than the second apart.
constexpr double kSameKnot = 1e-15, kShortestSpan = 1e-8;

double ToleranceOf(const Dtk_Vertex* vertex) { return vertex ? vertex->GetTolerance().value : 0; }

// By a rounding an edge may lie beside its surface. With no other face there, its own tolerance
// leaves that out, but those of its vertices count it.
double WidestGap(const XtCoedgeUse& use, double tolerance) {
  if (use.edge->GetNumCoedges() > 1) return tolerance;
  return tolerance + std::max(ToleranceOf(use.Tail()), ToleranceOf(use.Head()));
}

// The middle alone won't tell: there an arc has the same point by angle and as a rational curve.
bool MissesEdge(const Dtk_Curve& uvCurve, const Dtk_Surface& surface, const Dtk_Curve& edgeCurve,
                double tolerance) {
  return std::ranges::any_of(std::array{0.5, 0.3}, [&](double fraction) {
    const double t = std::lerp(uvCurve.GetParamMin(), uvCurve.GetParamMax(), fraction);
    const Dtk_pnt uv = uvCurve.EvaluatePoint(t).value;
    const Dtk_Result<Dtk_pnt> point = surface.EvaluatePoint(uv.x, uv.y);
    const Dtk_pnt foot = edgeCurve.EvaluatePoint(edgeCurve.GetParameterOfPoint(*point).value).value;
    return !point || (foot - *point).Norm() > tolerance;
  });
}

// A curve along the very parameter that has changed stays on its edge, but ends elsewhere.
bool MissesVertices(const Dtk_Curve& uvCurve, const Dtk_Surface& surface, const XtCoedgeUse& use,
                    double tolerance) {
  const auto misses = [&](const Dtk_pnt& uv, const Dtk_Vertex* vertex) {
    const std::optional<Dtk_pnt> point = PointOf(vertex);
    return point && (surface.EvaluatePoint(uv.x, uv.y).value - *point).Norm() >
                        tolerance + ToleranceOf(vertex);
  };
  return misses(uvCurve.StartPoint(), use.FollowsUVCurve() ? use.Tail() : use.Head()) ||
         misses(uvCurve.EndPoint(), use.FollowsUVCurve() ? use.Head() : use.Tail());
}

// Where the approximation of a closed curve has its ends.
bool HasCornerAtSeam(const Dtk_Curve& uvCurve) {
  const auto* const spline = dtk_Cast<Dtk_NurbsCurve>(&uvCurve);
  return spline && ClosureOf(*spline).HasCorner();
}

Dtk_CurvePtr Running(const Dtk_CurvePtr& curve, bool asItIs) {
  if (!curve || asItIs) return curve;
  const Dtk_CurvePtr copy = Dtk_CloneCurve(curve);
  copy->Reverse();
  return copy;
}

void SpreadKnots(Dtk_NurbsCurve& curve) {
  double shortest = 1;
  for (size_t i = 1; i < curve.GetNumKnots(); ++i) {
    const double span = curve.GetKnotValue(i) - curve.GetKnotValue(i - 1);
    if (span > kSameKnot) shortest = std::min(shortest, span);
  }
  if (shortest >= kShortestSpan) return;
  const Dtk_Range domain = curve.GetDomain().value;
  const double factor = 2 * kShortestSpan / shortest;
  curve.Reparametrize(domain.start * factor, domain.end * factor);
}

// An arc's polynomial form strays from it, maybe by more than the edge's tolerance. It is right
// where surfaces get such forms too, which then stray as far.
Dtk_NurbsCurvePtr FormBeside(const DtkParasolidWriteContext& context, const Dtk_Curve& curve) {
  const auto* const arc = dtk_Cast<Dtk_Ellipse>(&curve);
  const bool isExact = arc && context.options.approximationLevel == 0;
  return isExact ? Dtk_EllipseToRationalNurbs(*arc) : curve.ToNurbs();
}

// A spline that a kernel left is written as it is, where the record has its parameters.
Dtk_NurbsCurvePtr KeptForm(const Dtk_CurvePtr& curve, const Dtk_transfo& parameterMap) {
  const auto itself = Dtk_NurbsCurvePtr::DynamicCastFrom(curve);
  if (itself && parameterMap.IsIdentity()) return itself;
  const Dtk_NurbsCurvePtr form = itself ? Dtk_NurbsCurve::CreateCopy(*itself) : curve->ToNurbs();
  if (form) form->Transform(parameterMap);
  return form;
}

Dtk_NurbsCurvePtr WrittenForm(const DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve) {
  if (context.body.hasKeptData) return KeptForm(curve, context.face.parameterMap);
  const Dtk_NurbsCurvePtr form = FormBeside(context, *curve);
  if (!form) return nullptr;
  form->Transform(context.face.parameterMap);
  SpreadKnots(*form);
  return form;
}

}  // namespace

Dtk_CurvePtr UVCurveOfFin(const DtkParasolidWriteContext& context, const XtCoedgeUse& use) {
  if (use.coedge->GetUVCurve() && context.body.hasKeptData) return use.coedge->GetUVCurve();
  const Dtk_CurvePtr own = Clamped(use.coedge->GetUVCurve());
  const bool isTorn = own && HasCornerAtSeam(*own);
  const bool isDoubtful = !own || isTorn || context.face.hasOtherParameters;
  const Dtk_CurvePtr inSpace = isDoubtful ? CurveBetweenVertices(*use.edge) : nullptr;
  if (!inSpace) return Running(own, use.FollowsUVCurve());
  // A mesh has no parameters: its fins have their curves in space.
  if (LiesOnMesh(*use.coedge))
    return own ? Running(own, use.FollowsUVCurve()) : Running(inSpace, use.isAlong);

  const Dtk_SurfacePtr& surface = context.face.writtenSurface;
  const double tolerance = std::max(use.edge->GetTolerance().value, context.options.smallDistance);
  if (own && !isTorn && !MissesEdge(*own, *surface, *inSpace, WidestGap(use, tolerance)) &&
      !MissesVertices(*own, *surface, use, tolerance))
    return Running(own, use.FollowsUVCurve());
  return Running(Dtk_UV3D_Convert::Curve3DToUV(surface, inSpace,
                                               {.tolerance = tolerance, .nearSurface = true}),
                 use.isAlong);
}

bool EndsElsewhere(const DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                   const Dtk_Curve& uvCurve) {
  constexpr double kFarAway = 1;
  const auto isFar = [&](const Dtk_pnt& uv, const Dtk_Vertex* vertex) {
    const std::optional<Dtk_pnt> point = PointOf(vertex);
    const Dtk_Surface& surface = *context.face.writtenSurface;
    return point &&
           !((Dtk_pnt(surface.EvaluateDerivative(uv.x, uv.y, 0, 0).value) - *point).Norm() <=
             std::max(kFarAway, vertex->GetTolerance().value));
  };
  return isFar(uvCurve.StartPoint(), use.Tail()) || isFar(uvCurve.EndPoint(), use.Head());
}

DtkXtNode* ConvertUVCurve(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                          bool withTrimmed) {
  const Dtk_NurbsCurvePtr form = curve ? WrittenForm(context, curve) : nullptr;
  if (!form) return nullptr;

  const size_t first = context.model.NodeCount();
  DtkXtNode* const trimmed =
      withTrimmed ? &context.model.CreateNode(kXmtTrimmedCurve, curve) : nullptr;
  DtkXtNode& onSurface = context.model.CreateNode(kXmtSpCurve, form);
  const XtCurveEnds ends{form->GetStartPoint(), form->GetEndPoint()};
  DtkXtNode* const flat = ConvertCurve(context, form, ends, XtSharing::kOwnNode);
  if (!flat) {
    DiscardNodesFrom(context, first);
    return nullptr;
  }
  flat->isInParameterSpace = true;
  onSurface.isPositive = flat->isPositive;
  onSurface.SetPartner(flat);
  if (!trimmed) return &onSurface;
  trimmed->isInParameterSpace = true;
  trimmed->SetPartner(&onSurface);
  return trimmed;
}

// The exact curves in space of parameter lines. Each answers null where it can't be made.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "sources/util/GeometryCopy.h"
#include "sources/util/PolarAngle.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/PeriodicParameter.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_FilletSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"

namespace {

using std::numbers::pi;

constexpr double kSameAngle = 1e-4;  // of a circle's ends

Dtk_Range RunOf(const Dtk_Curve& uvCurve, Along along) {
  return {Coordinate(uvCurve.StartPoint(), along), Coordinate(uvCurve.EndPoint(), along)};
}

// The part of the curve from the range's start to its end, which may lie either way.
Dtk_NurbsCurvePtr PartOf(Dtk_Curve& curve, const Dtk_Range& range) {
  const auto [low, high] = std::minmax(range.start, range.end);
  const Dtk_NurbsCurvePtr part =
      curve.TrimByParameters(low, high) == dtkNoError ? curve.ToNurbs() : nullptr;
  if (part && range.Length() < 0) part->Reverse();
  return part;
}

// The bounds of the spine's segments, within its trim.
Dtk_tab<double> TrimmedBounds(const Dtk_ParametricCurve& spine) {
  const double start = spine.GetParamMin(), end = spine.GetParamMax();
  if (!(start < end)) return spine.GetSegmentBounds();
  Dtk_tab<double> bounds{start};
  for (const double bound : spine.GetSegmentBounds())
    if (start < bound && bound < end) bounds.PushBack(bound);
  bounds.PushBack(end);
  return bounds;
}

}  // namespace

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3DIso(Along fixed) const {
  const bool isU = fixed == Along::kU;
  switch (m_Surface.GetType()) {
    case DTK_TYPE_CYLINDRICAL_SURFACE:
    case DTK_TYPE_CONICAL_SURFACE:
      return isU ? UVto3DisoU_line() : UVto3DIsoCircle(fixed);
    case DTK_TYPE_SPHERICAL_SURFACE:
    case DTK_TYPE_TOROIDAL_SURFACE:
      return UVto3DIsoCircle(fixed);
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return isU ? UVto3DisoU_line() : nullptr;
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return isU ? UVto3DIsoCircle(fixed) : nullptr;
    case DTK_TYPE_FILLET_SURFACE:
      return isU ? UVto3DIsoCircle(fixed) : UVto3DisoV_fillet();
    case DTK_TYPE_NURBS_SURFACE:
      return MakeNurbsIsoCurve(fixed);
    default:
      return nullptr;
  }
}

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3DisoU_line() const {
  const auto imageOf = [&](const Dtk_pnt& uv) {
    return m_Surface.EvaluateDerivative(uv.x, uv.y, 0, 0, Dtk_Extension::kInner);
  };
  const Dtk_Result<Dtk_dir> start = imageOf(m_Curve->StartPoint()),
                            end = imageOf(m_Curve->EndPoint());
  return start && end ? MakeSegment(*start, *end) : nullptr;
}

// --- Circles ---

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3DIsoCircle(Along fixed) const {
  const bool runsByAngle = m_Surface.GetType() != DTK_TYPE_FILLET_SURFACE;
  if (runsByAngle && std::abs(RunOf(*m_Curve, Across(fixed)).Length()) > 2 * pi + kSameAngle)
    return nullptr;
  const std::optional<CircleFrame> frame = GetSurfaceFrame(fixed);
  const std::optional<IsoEnds> ends = GetIsoEnds();
  return frame && ends ? MakeIsoCircle(*frame, *ends) : nullptr;
}

std::optional<Dtk_UV3D_Convert::IsoEnds> Dtk_UV3D_Convert::GetIsoEnds() const {
  const Dtk_Result<CU3_P> start = LiftedSampleAt(*m_Curve, m_Curve->GetParamMin());
  const Dtk_Result<CU3_P> end = LiftedSampleAt(*m_Curve, m_Curve->GetParamMax());
  return start && end ? std::optional(IsoEnds{*start, *end}) : std::nullopt;
}

// Of a fillet's section, of a parallel, or of the meridian of a sphere or torus.
std::optional<Dtk_UV3D_Convert::CircleFrame> Dtk_UV3D_Convert::GetSurfaceFrame(Along fixed) const {
  const double u = m_Curve->StartPoint().x;
  if (const auto* fillet = dtk_Cast<Dtk_FilletSurface>(&m_Surface)) {
    if (fillet->GetNumAdjacentCurves() < 2) return std::nullopt;
    const Dtk_Result<Dtk_pnt> centre = fillet->GetSpineCurve()->EvaluatePoint(u);
    const Dtk_Result<Dtk_pnt> first = fillet->GetAdjacentCurve(0)->EvaluatePoint(u);
    const Dtk_Result<Dtk_pnt> second = fillet->GetAdjacentCurve(1)->EvaluatePoint(u);
    if (!centre || !first || !second) return std::nullopt;
    const Dtk_dir x = (*first - *centre).GetNormalized();
    return CircleFrame{*centre, x.CrossProduct((*second - *centre).GetNormalized()), x};
  }
  const auto& turned = static_cast<const Dtk_TurnedSurface&>(m_Surface);
  if (fixed == turned.ProfileDirection())
    return CircleFrame{turned.GetAxisOrigin(), turned.UnitAxis(), turned.GetXDirection()};
  const Dtk_pnt outer = turned.EvaluatePoint(u, 0).value, inner = turned.EvaluatePoint(u, pi).value;
  const Dtk_pnt centre = outer + (inner - outer) / 2;
  return CircleFrame{centre, turned.EvaluateDerivative(u, 0, 1, 0).value,
                     (outer - centre).GetNormalized()};
}

Dtk_CurvePtr Dtk_UV3D_Convert::MakeIsoCircle(const CircleFrame& frame, const IsoEnds& ends) const {
  Dtk_dir axis = frame.axis, heading = *ends.start.Tang3D;
  if (!axis.TryNormalize() || !heading.TryNormalize()) return nullptr;
  const Dtk_pnt centre = ends.start.Point3D.ProjectOnLine({frame.origin, axis});
  const Dtk_dir spoke = ends.start.Point3D - centre;
  if (spoke.Norm() < m_Options.tolerance) return nullptr;
  if (Dtk_dir::TripleProduct(heading, axis, spoke) < 0) axis.Reverse();

  const auto angleOf = [&](const CU3_P& end) {
    return *PeriodicModulo(
        Dtk_PolarAngleInFrame({centre, frame.x, axis.CrossProduct(frame.x)}, end.Point3D),
        {-pi, pi});
  };
  Dtk_Range arc{angleOf(ends.start), angleOf(ends.end)};
  if (arc.start > arc.end) arc.end += 2 * pi;
  if (arc.Length() < kSameAngle || arc.Length() > 2 * pi - kSameAngle) {
    const Dtk_Result<CU3_P> middle =
        LiftedSampleAt(*m_Curve, (ends.start.Param + ends.end.Param) / 2);
    if (!middle || !(heading.DotProduct(*middle->Tang3D) < 0)) return nullptr;
    // On a large circle ends that are apart can have nearly the same angle.
    const bool isClosed = (ends.end.Point3D - ends.start.Point3D).Norm() < m_Options.tolerance;
    const bool isMoreThanATurn = !isClosed && arc.Length() < kSameAngle;
    if (isMoreThanATurn) return nullptr;
    if (isClosed) arc.end = arc.start + 2 * pi;
  }
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({centre, axis, frame.x}, spoke.Norm());
  if (!circle || circle->TrimByParameters(arc.start, arc.end) != dtkNoError) return nullptr;
  circle->EditInfo().AddAttribute(kNotSameParametrisationKey, 1);
  return circle;
}

// --- Along a fillet: a quintic for each segment of its spine ---

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3DisoV_fillet() const {
  const auto& fillet = static_cast<const Dtk_FilletSurface&>(m_Surface);
  const auto* spine = dtk_Cast<Dtk_ParametricCurve>(fillet.GetSpineCurve().get());
  if (!spine) return nullptr;
  const double v = m_Curve->StartPoint().y;
  Dtk_ParametricCurve::HermiteData data{TrimmedBounds(*spine), {}, {}, {}};
  for (const double u : data.parameters) {
    const Dtk_Result<Dtk_pnt> point = fillet.EvaluatePoint(u, v);
    const Dtk_Result<Dtk_dir> first =
        fillet.EvaluateDerivative(u, v, 1, 0, Dtk_Extension::kTangentLine);
    const Dtk_Result<Dtk_dir> second =
        fillet.EvaluateDerivative(u, v, 2, 0, Dtk_Extension::kTangentLine);
    if (!point || !first || !second) return nullptr;
    data.points.PushBack(*point);
    data.firstDerivatives.PushBack(*first);
    data.secondDerivatives.PushBack(*second);
  }
  constexpr int kDegree = 5;
  const Dtk_ParametricCurvePtr curve =
      Dtk_ParametricCurve::Create({kDegree + 1, data.parameters.Count() - 1});
  if (!curve || curve->BuildHermite(data, 3, kDegree) != dtkNoError) return nullptr;
  return PartOf(*curve, RunOf(*m_Curve, Along::kU));
}

// --- On a net ---

Dtk_CurvePtr Dtk_UV3D_Convert::MakeNurbsIsoCurve(Along fixed) const {
  constexpr double kShortest = 1e-5;  // in the plane
  const auto& net = static_cast<const Dtk_NurbsSurface&>(m_Surface);
  const Dtk_pnt start = m_Curve->StartPoint(), end = m_Curve->EndPoint();
  if (net.IsClosed(Across(fixed)) || (end - start).Norm() < kShortest) return nullptr;
  for (const Dtk_Domain& box : {m_Sides.box, net.GetNaturalDomain().value})
    if (!Contains(box, AsPlace(start)) || !Contains(box, AsPlace(end))) return nullptr;

  const Dtk_NurbsCurvePtr whole =
      Dtk_NurbsCurve::Create(IsoCurve(net.Spline(), Across(fixed), Coordinate(start, fixed)));
  const Dtk_NurbsCurvePtr part = whole ? PartOf(*whole, RunOf(*m_Curve, Across(fixed))) : nullptr;
  if (!part) return nullptr;
  Dtk_TrimNurbsCurveToDomain(*part);
  part->Reparametrize(m_Curve->GetParamMin(), m_Curve->GetParamMax());
  return part;
}

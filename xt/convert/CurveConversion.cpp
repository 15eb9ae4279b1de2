#include "xt/convert/CurveConversion.h"

#include <algorithm>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "xt/records/GeometryRecords.h"
#include "xt/records/KeptValues.h"
#include "xt/records/NodeValues.h"

namespace {

// kXmtNoNode for a curve that goes as its NURBS form.
XMT_NodeType NodeTypeFor(const XtBodyState& body, const Dtk_Curve& curve) {
  switch (curve.GetType()) {
    case DTK_TYPE_LINE:
      return kXmtLine;
    case DTK_TYPE_POLYLINE:
      return body.isMesh || body.hasKeptData ? kXmtPolyline : kXmtNoNode;
    case DTK_TYPE_ELLIPSE:
      return static_cast<const Dtk_Ellipse&>(curve).IsCircle() ? kXmtCircle : kXmtEllipse;
    case DTK_TYPE_NURBS_CURVE:
      return kXmtBCurve;
    default:
      return kXmtNoNode;
  }
}

DtkXtNode& CreateCurveNode(DtkParasolidWriteContext& context, XMT_NodeType type,
                           const Dtk_CurvePtr& curve, XtIdMap map) {
  DtkXtNode& node = context.model.CreateNode(type, curve, map);
  if (type == kXmtBCurve) node.ownRecordCount = kXtBCurveRecords;
  if (type == kXmtPolyline) {
    node.ownRecordCount = kXtPolylineRecords;
    context.RequireVersion(kXtMeshVersion);
    // No trimmed curve will tell which piece is meant.
    if (curve->IsTrimmed()) node.entity = curve->Discretize(2, context.options.smallDistance);
  }
  const auto& written = EntityOf<Dtk_Curve>(node);
  node.isPositive = KeptSenseOf(node).value_or(written.GetParamMin() <= written.GetParamMax());
  KeepValues(context, node);
  return node;
}

// The curve itself, or the form of its trim, with its outer control points on the ends. Null when
// nothing is left of its range.
Dtk_NurbsCurvePtr FittedTo(const DtkParasolidWriteContext& context, const Dtk_NurbsCurvePtr& curve,
                           const XtCurveEnds& ends) {
  const Dtk_NurbsCurvePtr fitted =
      FitCurveTrimToPoints(context, *curve, ends) ? curve->ToNurbs() : curve;
  if (!fitted) return curve;
  if (fitted->GetNumKnots() == 2 &&
      fitted->GetKnotValue(1) - fitted->GetKnotValue(0) < context.options.zeroDistance) {
    return nullptr;
  }
  fitted->SetPoint(0, ends.start);
  fitted->SetPoint(fitted->GetNumPoints() - 1, ends.end);
  return fitted;
}

bool IsClamped(const Dtk_NurbsCurve& curve) {
  return curve.GetKnotMultiplicity(0) > curve.GetDegree() &&
         curve.GetKnotMultiplicity(curve.GetNumKnots() - 1) > curve.GetDegree();
}

}  // namespace

Dtk_CurvePtr Clamped(const Dtk_CurvePtr& curve) {
  const auto* const spline = dtk_Cast<Dtk_NurbsCurve>(curve.get());
  if (!spline || IsClamped(*spline)) return curve;
  const Dtk_NurbsCurvePtr copy = Dtk_NurbsCurve::CreateCopy(*spline);
  Dtk_TrimNurbsCurveToDomain(*copy);
  if (!spline->IsTrimmed()) return copy;
  const Dtk_Range whole = copy->GetDomain().value;
  copy->TrimByParameters(std::clamp(spline->GetParamMin(), whole.start, whole.end),
                         std::clamp(spline->GetParamMax(), whole.start, whole.end));
  return copy;
}

DtkXtNode* ConvertCurve(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                        const std::optional<XtCurveEnds>& ends, XtSharing sharing) {
  if (!curve) return nullptr;
  const XMT_NodeType type = NodeTypeFor(context.body, *curve);
  if (type == kXmtNoNode) return ConvertCurve(context, curve->ToNurbs(), ends, XtSharing::kShared);

  if (context.body.hasKeptData) {
    if (sharing == XtSharing::kOwnNode)
      return &CreateCurveNode(context, type, curve, XtIdMap::kNone);
    DtkXtNode* const known = context.model.FindNodeByEntityId(*curve);
    const bool isKnown =
        known && known->type == type;  // the edge of a wire stands on its curve too
    return isKnown ? known : &CreateCurveNode(context, type, curve, XtIdMap::kOfBody);
  }
  if (type == kXmtBCurve && ends) {
    const Dtk_CurvePtr fitted = FittedTo(context, Dtk_NurbsCurvePtr::DynamicCastFrom(curve), *ends);
    return ConvertCurve(context, fitted, std::nullopt, sharing);
  }
  if (IsApproximatedType(context.options.approximationLevel, type)) {
    if (const Dtk_CurvePtr form = curve->ToNurbs())
      return ConvertCurve(context, form, ends, sharing);
  }
  return &CreateCurveNode(context, type, curve, XtIdMap::kNone);
}

DtkXtNode& CreateTrimmedCurveNode(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                                  DtkXtNode& basis) {
  DtkXtNode& trimmed = context.model.CreateNode(kXmtTrimmedCurve, curve);
  const bool isUsed = basis.partnerOf && basis.partnerOf->type == kXmtTrimmedCurve;
  if (isUsed) basis.AddReferencingNode(*basis.partnerOf);
  trimmed.SetPartner(&basis);
  KeepValues(context, trimmed);
  return trimmed;
}

DtkXtNode& CreatePointNode(DtkParasolidWriteContext& context, const Dtk_PointPtr& point) {
  DtkXtNode& node = context.model.CreateNode(kXmtPoint, point);
  KeepValues(context, node);
  return node;
}

bool IsApproximatedType(int level, XMT_NodeType type) {
  const int ofCurves = level / 10, ofSurfaces = level % 10;
  switch (type) {
    case kXmtEllipse:
    case kXmtParabola:
    case kXmtHyperbola:
      return ofCurves >= 1;
    case kXmtCircle:
      return ofCurves >= 2;
    case kXmtLine:
      return ofCurves >= 3;
    case kXmtOffsetSurface:
      return ofSurfaces >= 1;
    case kXmtSweptSurface:
    case kXmtSpunSurface:
      return ofSurfaces >= 2;
    case kXmtPlane:
      return ofSurfaces >= 4;
    default:
      return type > kXmtPlane && type < kXmtTransform && ofSurfaces >= 3;
  }
}

bool FitCurveTrimToPoints(const DtkParasolidWriteContext& context, Dtk_Curve& curve,
                          const XtCurveEnds& ends) {
  const auto areTheEnds = [&](const Dtk_pnt& start, const Dtk_pnt& end) {
    const double tolerance = context.options.smallDistance;
    return start.IsEqual(ends.start, tolerance) && end.IsEqual(ends.end, tolerance);
  };
  if (!curve.IsTrimmed()) return false;
  const auto* spline = dtk_Cast<Dtk_NurbsCurve>(&curve);
  const bool isWhole =
      spline && areTheEnds(spline->GetPoint(0), spline->GetPoint(spline->GetNumPoints() - 1));
  if (isWhole || !areTheEnds(curve.StartPoint(), curve.EndPoint())) {
    curve.SetTrimmingPoints(ends.start, ends.end);
  }
  return !isWhole;
}

#include "geom/bridge/curves/CDtkToDtk_Curve.h"

#include <cmath>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "geom/bridge/curves/PCurveMapping.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

using cdtk::InSpace;

constexpr uint8_t kInParameterPlane = 2;

// The model's radii are positive: a negative one reverses its axis.
Dtk_CurvePtr MakeEllipse(const CDtk3d_Axis3& frame, double alongX, double alongY) {
  const Dtk_dir x = std::copysign(1, alongX) * frame.X, y = std::copysign(1, alongY) * frame.Y;
  return Dtk_Ellipse::Create({frame.origin, x.CrossProduct(y), x}, std::abs(alongX),
                             std::abs(alongY));
}

Dtk_CurvePtr MakeEllipse(const CDtk2d_Axis2& frame, double alongX, double alongY) {
  return MakeEllipse({InSpace(frame.origin), InSpace(frame.X), InSpace(frame.Y)}, alongX, alongY);
}

Dtk_CurvePtr WholeCurve(const CDtk3d_Curve& curve) {
  if (const auto* line = curve.As<CDtk3d_Line>())
    return Dtk_Line::CreateFromPointDirection({line->PointAt(0), line->Direction()});
  if (const auto* arc = curve.As<CDtk3d_Circle>())
    return MakeEllipse(arc->Position(), arc->GetEffectiveRadius(), arc->GetEffectiveRadius());
  if (const auto* arc = curve.As<CDtk3d_Ellipse>(); arc && !arc->HasOffset())
    return MakeEllipse(arc->Position(), arc->MajorRadius(), arc->MinorRadius());
  const auto nurbs = CDtk3d_CNurbs::FromCurve(curve);
  return nurbs ? CDtkToDtk_NurbsCurve(*nurbs) : nullptr;
}

Dtk_CurvePtr WholeCurve(const CDtk2d_Curve& curve) {
  if (const auto* line = curve.As<CDtk2d_Line>())
    return Dtk_Line::CreateFromPointDirection(
        {InSpace(line->PointAt(0)), InSpace(line->Direction())});
  if (const auto* arc = curve.As<CDtk2d_Circle>())
    return MakeEllipse(arc->Position(), arc->GetOffsetRadius(), arc->GetOffsetRadius());
  if (const auto* arc = curve.As<CDtk2d_Ellipse>(); arc && !arc->HasOffset())
    return MakeEllipse(arc->Position(), arc->MajorRadius(), arc->MinorRadius());
  const auto nurbs = CDtk2d_CNurbs::FromCurve(curve);
  return nurbs ? CDtkToDtk_NurbsCurve2d(*nurbs) : nullptr;
}

}  // namespace

Dtk_CurvePtr CDtkToDtk_Curve(const CDtk3d_Curve* curve, bool trim) {
  const Dtk_CurvePtr result = curve ? WholeCurve(*curve) : nullptr;
  if (result && trim && curve->IsBounded())
    result->SetTrimmingPoints(curve->StartPoint(), curve->EndPoint());
  return result;
}

Dtk_NurbsCurvePtr CDtkToDtk_NurbsCurve(const CDtk3d_CNurbs& curve) {
  if (curve.HasOffset()) {
    const auto plain = curve.ApproximateOffset(kOffsetSampling);
    return plain ? CDtkToDtk_NurbsCurve(*plain) : nullptr;
  }
  const auto shape = curve.ShapeOverRange();
  const Dtk_NurbsCurvePtr result = shape ? Dtk_NurbsCurve::Create(shape->Spline()) : nullptr;
  if (result) result->SetClosedFlag(curve.IsPeriodic() && shape->EndPolesMeet());
  return result;
}

Dtk_CurvePtr CDtkToDtk_PCurve(const CDtk2d_Curve* curve, const CDtk3d_Surf* surface) {
  if (curve && surface && surface->GetParamTransform().IsActive())
    return CDtkToDtk_PCurve(MapPCurveToSource(curve->Clone(), surface->GetParamTransform()).get());
  const Dtk_CurvePtr result = curve ? WholeCurve(*curve) : nullptr;
  if (!result) return nullptr;
  result->SetDimension(kInParameterPlane);
  if (curve->IsBounded())
    result->SetTrimmingPoints(InSpace(curve->StartPoint()), InSpace(curve->EndPoint()));
  return result;
}

Dtk_NurbsCurvePtr CDtkToDtk_NurbsCurve2d(const CDtk2d_CNurbs& curve) {
  CDtk3d_CNurbs inSpace;
  inSpace.InitFrom2d(curve);
  const Dtk_NurbsCurvePtr result = CDtkToDtk_NurbsCurve(inSpace);
  if (result) result->SetDimension(kInParameterPlane);
  return result;
}

#include "sources/util/surfaces/ParameterSwap.h"

#include <utility>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"

namespace {

template <class Point>
Point Swapped(Point point) {
  std::swap(point.x, point.y);
  return point;
}

Dtk_CurvePtr InPlaceOf(const Dtk_Curve& old, const Dtk_CurvePtr& curve) {
  curve->SetInfo(old.GetInfo());
  if (old.IsTrimmed()) curve->TrimByParameters(old.GetParamMin(), old.GetParamMax());
  curve->SetDimension(old.GetDimension());
  return curve;
}

Dtk_CurvePtr SwappedLine(const Dtk_Line& line) {
  return InPlaceOf(line, Dtk_Line::CreateFromPointDirection(
                             {Swapped(line.GetOrigin()), Swapped(line.GetDirection())}));
}

Dtk_CurvePtr SwappedEllipse(const Dtk_Ellipse& ellipse) {
  const Dtk_ConicPlacement placement{.center = Swapped(ellipse.GetCenterPoint()),
                                     .normal = -Swapped(ellipse.GetZDirection()),
                                     .xDirection = Swapped(ellipse.GetXDirection())};
  return InPlaceOf(
      ellipse, Dtk_Ellipse::Create(placement, ellipse.GetMajorRadius(), ellipse.GetMinorRadius()));
}

// A trim by points is settled first: as a range, it follows the points.
template <class Curve>
void SwapPoints(Curve& curve) {
  curve.GetParamMin();
  for (size_t i = 0; i < curve.GetNumPoints(); ++i) curve.SetPoint(i, Swapped(curve.GetPoint(i)));
}

void SwapPolyline(Dtk_Polyline& polyline) {
  const Dtk_pnt start = polyline.StartPoint();
  const Dtk_pnt end = polyline.EndPoint();
  SwapPoints(polyline);
  if (polyline.IsTrimmed()) polyline.SetTrimmingPoints(Swapped(start), Swapped(end));
}

Dtk_SurfacePtr SwappedPlane(const Dtk_PlaneSurface& plane) {
  const Dtk_SurfacePtr swapped = Dtk_PlaneSurface::Create(
      {plane.GetOrigin(), -plane.GetNormal()}, plane.GetVDirection(), plane.GetUDirection());
  if (swapped && plane.HasDomain()) swapped->TrimByDomain(Transposed(plane.GetDomain()));
  return swapped;
}

Dtk_SurfacePtr SwappedNurbs(const Dtk_NurbsSurface& surface) {
  Dtk_NurbsSurfaceArrays arrays{.uDegree = surface.GetVDegree(),
                                .vDegree = surface.GetUDegree(),
                                .uKnots = Dtk_tab<double>(surface.GetVKnotVector()),
                                .vKnots = Dtk_tab<double>(surface.GetUKnotVector())};
  for (size_t j = 0; j < surface.GetNumVPoints(); ++j) {
    for (size_t i = 0; i < surface.GetNumUPoints(); ++i) {
      arrays.points.PushBack(surface.GetPoint(i, j));
      arrays.weights.PushBack(surface.GetWeight(i, j));
    }
  }
  return Dtk_NurbsSurface::Create(std::move(arrays));
}

}  // namespace

Dtk_SurfacePtr Dtk_SwapSurfaceUV(const Dtk_SurfacePtr& surface) {
  if (const auto* plane = dtk_Cast<Dtk_PlaneSurface>(surface.get())) return SwappedPlane(*plane);
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsSurface>(surface.get())) return SwappedNurbs(*nurbs);
  return surface;
}

Dtk_Result<Dtk_CurvePtr> Dtk_SwapCurveUV(const Dtk_CurvePtr& curve) {
  if (!curve) return {dtkErrorNullPointer};
  if (const auto* line = dtk_Cast<Dtk_Line>(curve.get())) return {dtkNoError, SwappedLine(*line)};
  if (const auto* ellipse = dtk_Cast<Dtk_Ellipse>(curve.get()))
    return {dtkNoError, SwappedEllipse(*ellipse)};
  if (auto* polyline = dtk_Cast<Dtk_Polyline>(curve.get()))
    SwapPolyline(*polyline);
  else if (auto* parametric = dtk_Cast<Dtk_ParametricCurve>(curve.get()))
    parametric->SwapXY();
  else if (auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(curve.get()))
    SwapPoints(*nurbs);
  else
    return Dtk_SwapCurveUV(curve->ToNurbs());
  return {dtkNoError, curve};
}

#include "geom/bridge/curves/DtkToCDtk_PCurve.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "geom/bridge/curves/CurveSource.h"
#include "geom/bridge/curves/PCurveMapping.h"

namespace {

using namespace bridge;
using namespace cdtk;

// Between the feet of the trim's points; one point twice when these are nearer than `samePoint`.
void LimitToFeet(CDtk2d_Curve& curve, const RisingTrim& trim, double samePoint) {
  const Dtk_2dpnt first = InPlane(trim.first), last = InPlane(trim.last);
  const Dtk_2dpnt start = curve.ProjectPoint(first, std::nullopt).P;
  curve.SetLimits(
      start, Distance(first, last) < samePoint ? start : curve.ProjectPoint(last, std::nullopt).P);
}

std::unique_ptr<CDtk2d_Curve> CircleOf(const Dtk_Ellipse& circle, const RisingTrim& trim) {
  auto result = std::make_unique<CDtk2d_Circle>(
      circle.GetMajorRadius(), InPlane(circle.GetCenterPoint()), InPlane(circle.GetXDirection()),
      InPlane(circle.GetYDirection()));
  if (circle.IsTrimmed()) LimitToFeet(*result, trim, kTolerance);
  return result;
}

std::unique_ptr<CDtk2d_Curve> NurbsOf(const Dtk_Ellipse& ellipse, const RisingTrim& trim) {
  constexpr double kSameVertex = 1e-4;
  const double a = ellipse.GetMajorRadius(), b = ellipse.GetMinorRadius();
  CDtk3d_CNurbs inSpace;
  if (!inSpace.SetFromEllipse({ellipse.GetCenterPoint(), trim.first, trim.last,
                               std::copysign(1, a * b) * ellipse.GetZDirection(),
                               ellipse.GetXDirection(), std::abs(a), std::abs(b)}))
    return nullptr;
  std::unique_ptr<CDtk2d_Curve> result = inSpace.Make2d();
  if (result && ellipse.IsTrimmed()) {
    LimitToFeet(*result, trim, kSameVertex);
    MoveSeamToStart(*result->As<CDtk2d_CNurbs>());
  }
  return result;
}

std::unique_ptr<CDtk2d_CNurbs> Repaired(CDtk_NurbsTables source, double& paramScale) {
  auto repaired = CDtk_RepairPCurve(std::move(source));
  if (!repaired) return nullptr;
  paramScale = repaired->paramScale;
  const CDtk_NurbsTables& tables = repaired->tables;
  return CDtk2d_CNurbs::Make({tables.order, InPlane(tables.poles), tables.weights, tables.knots});
}

// A trim that leaves a single point would be taken for all of the curve.
bool LeavesNothing(const CDtk2d_CNurbs& curve, const Dtk_Range& trim) {
  constexpr double kShortestLoop = 0.01;  // of the range
  return Distance(curve.PointAt(trim.start), curve.PointAt(trim.end)) < kTolerance &&
         std::abs(trim.Length()) < kShortestLoop * curve.Range().Length();
}

}  // namespace

std::unique_ptr<CDtk2d_Curve> DtkToCDtk_PCurve(const Dtk_CurvePtr& curve,
                                               const CDtk3d_Surf* surface) {
  auto result = ConvertByKind<CDtk2d_Curve>(curve, DtkToCDtk_Line2d, DtkToCDtk_Conic2d,
                                            DtkToCDtk_NurbsCurve2d);
  if (result && result->As<CDtk2d_CNurbs>() && result->GetPointCount() == 2) {
    if (auto line = CDtk2d_Line::Through(result->StartPoint(), result->EndPoint()))
      result = std::move(line);
  }
  if (surface) return MapPCurveFromSource(std::move(result), surface->GetParamTransform());
  return result;
}

std::unique_ptr<CDtk2d_Curve> DtkToCDtk_Line2d(const Dtk_Line& line) {
  const Dtk_2ddir direction = InPlane(line.GetDirection());
  const double speed = direction.Norm();
  if (!std::isfinite(speed + line.GetOrigin().Norm()) || speed < kTolerance) return nullptr;
  auto result = std::make_unique<CDtk2d_Line>(InPlane(line.GetOrigin()), direction);
  if (!line.IsTrimmed()) return result;

  const Dtk_2dpnt start = InPlane(line.StartPoint()), end = InPlane(line.EndPoint());
  const Dtk_Range range = RangeOnLine(*result, start, end, line, speed);
  if (!(std::abs(range.Length()) >= kNoTrim)) return nullptr;
  if (std::abs(range.Length()) < kTolerance)
    return CDtk2d_CNurbs::Make({.order = 2, .poles = {start, end}, .form = {.uniform = true}});
  if (range.Length() < 0) return CDtk2d_Line::Through(start, end);
  result->SetRange(range.start, range.end);
  return result;
}

std::unique_ptr<CDtk2d_Curve> DtkToCDtk_Conic2d(const Dtk_Ellipse& ellipse) {
  if (!IsUsable(ellipse)) return nullptr;
  const RisingTrim trim = RisingTrimOf(ellipse);
  const bool isCircle = std::abs(ellipse.GetMajorRadius() - ellipse.GetMinorRadius()) <= kTolerance;
  return Directed(isCircle ? CircleOf(ellipse, trim) : NurbsOf(ellipse, trim), trim.backwards);
}

std::unique_ptr<CDtk2d_CNurbs> DtkToCDtk_NurbsCurve2d(const Dtk_NurbsCurve& curve) {
  const std::optional<NurbsSource> source = ReadNurbs(curve);
  if (!source) return nullptr;
  double paramScale = 1;
  auto result = Repaired(source->tables, paramScale);
  if (result && source->trim) {
    const RisingTrim& trim = *source->trim;
    const Dtk_Range range{paramScale * trim.range.start, paramScale * trim.range.end};
    if (LeavesNothing(*result, range)) return nullptr;
    // Where a repair has moved the points along the curve, the part is cut out before it.
    if (Distance(result->PointAt(range.start), InPlane(trim.first)) >= kTolerance ||
        Distance(result->PointAt(range.end), InPlane(trim.last)) >= kTolerance) {
      const std::optional<NurbsSource> part = CutNurbs(curve);
      return part ? Repaired(part->tables, paramScale) : nullptr;
    }
    result->SetRange(range.start, range.end);
  }
  return Directed(std::move(result), source->backwards);
}

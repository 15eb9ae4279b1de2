// Where the profile of a spun surface ends on its axis.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "geom/bridge/curves/DtkToCDtk_Curve.h"
#include "geom/bridge/surfaces/AxisCrossings.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"
#include "xt/records/CurveValues.h"
#include "xt/records/KeptValues.h"
#include "xt/records/SurfaceValues.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kOnAxis = 0.005;  // millimetres between the axis and an end that lies on it

// The ends of a trim that all but reach those of the curve lie there.
Dtk_Range RangeOfProfile(const Dtk_Curve& profile, const Dtk_TurnedSurface& surface) {
  constexpr double kNearEnd = 1e-4;  // of the curve's range
  const Dtk_Range whole = profile.GetDomain().value;
  if (!profile.IsTrimmed()) {
    return whole.Length() < kUnbounded ? whole
                                       : RangeOf(surface.GetDomain(), surface.ProfileDirection());
  }
  const auto snapped = [&](double t, double end) {
    return std::abs(t - end) < kNearEnd * whole.Length() ? end : t;
  };
  return {snapped(profile.GetParamMin(), whole.start), snapped(profile.GetParamMax(), whole.end)};
}

// The parameters of the points that the whole conic has on the axis: none, one or two.
std::vector<double> PlacesOnAxis(const Dtk_Ellipse& conic, const Dtk_RevolutionFrame& frame) {
  constexpr double kOnePoint = 1e-7;  // millimetres
  const std::unique_ptr<CDtk3d_Curve> profile = DtkToCDtk_Ellipse(conic);
  if (!profile) return {};
  std::vector<Dtk_pnt> met;
  for (const CDtkIntCv_Result& hit :
       CrossingsOfAxis(*profile, {frame.origin, frame.axis.GetNormalized()})) {
    const bool isNew = met.empty() || (hit.point - met[0]).Norm() > kOnePoint;
    if (isNew && met.size() < 2) met.push_back(hit.point);
  }
  std::vector<double> places;
  for (const Dtk_pnt& point : met) places.push_back(conic.GetParameterOfPoint(point).value);
  return places;
}

// The arc from crossing to crossing on which the range lies.
Dtk_Range ArcBetween(const std::vector<double>& crossings, const Dtk_Range& range) {
  const auto [first, second] = std::minmax(crossings.front(), crossings.back());
  const double middle = (range.start + range.end) / 2;
  const double turns = kTurn * std::floor((middle - first) / kTurn);
  const bool isBehindSecond = middle >= second + turns;
  return isBehindSecond ? Dtk_Range{second + turns, first + turns + kTurn}
                        : Dtk_Range{first + turns, second + turns};
}

// Kept data say with a huge number that there is none.
void ReplaceByKept(XtSpunValues::End& end, const XtKeptValues& kept, Dtk_KernelKey point,
                   Dtk_KernelKey parameter) {
  constexpr double kNone = 1e10;
  if (const auto value = kept.Get<Dtk_pnt>(point))
    end.point = std::abs(value->x) > kNone ? std::nullopt : value;
  if (const auto value = kept.Get<double>(parameter))
    end.parameter = std::abs(*value) > kNone ? std::nullopt : value;
}

}  // namespace

XtSpunValues SpunValues(const DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto& surface = EntityOf<Dtk_TurnedSurface>(node);
  const auto& profile = EntityOf<Dtk_Curve>(*node.partner);
  const Dtk_RevolutionFrame& frame = surface.GetFrame();

  Dtk_Range range = RangeOfProfile(profile, surface);
  if (const auto* conic = dtk_Cast<Dtk_Ellipse>(&profile)) {
    const std::vector<double> crossings = PlacesOnAxis(*conic, frame);
    if (!crossings.empty()) range = ArcBetween(crossings, range);
  }
  const Dtk_pnt start = profile.EvaluatePoint(range.start).value,
                end = profile.EvaluatePoint(range.end).value;
  const XtParameterChange onRecord = ParameterChangeOf(context, profile);
  XtSpunValues spun{{frame.origin, surface.UnitAxis()}};
  if (frame.DistanceFromAxis(start) < kOnAxis) spun.start = {start, onRecord(range.start)};
  if ((spun.start.point && (end - start).Norm() < kOnAxis) ||
      frame.DistanceFromAxis(end) < kOnAxis) {
    spun.end = {end, onRecord(range.end)};
  }

  const XtKeptValues kept(node);
  kept.Replace(spun.axis.point, kKeptBase);
  kept.ReplaceDirection(spun.axis.direction, kKeptAxis);
  ReplaceByKept(spun.start, kept, kKeptStart, kKeptStartParameter);
  ReplaceByKept(spun.end, kept, kKeptEnd, kKeptEndParameter);
  for (XtSpunValues::End* onAxis : {&spun.start, &spun.end})
    if (onAxis->point && onAxis->parameter)
      onAxis->parameter = KeptParameterOn(context, profile, *onAxis->parameter, *onAxis->point);
  return spun;
}

// A coarse pcurve: the feet of the curve's samples, one by one, joined by a polygon.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/surfaces/ProjectCurve.h"

namespace cdtk::projection {
namespace {

using Corners = std::vector<Dtk_2dpnt>;

// Of a period: a longer step between corners went over the seam.
constexpr double kOverSeam = 0.6;

CDtk3d_Samples SamplesForPolygon(const Task& task) {
  constexpr int kUsualIntervals = 20;
  const CDtk3d_Curve& curve = task.curve;
  if (curve.Kind() == CDtk3d_Kind::kLine && task.IsRuledOrNurbs())
    return task.EvenSamples(kUsualIntervals);
  CDtk3d_Samples samples = curve.Discretize(curve.Start(), curve.End(), task.tolerance);
  const int intervals = static_cast<int>(samples.points.size()) - 1;
  if (intervals == 1 && curve.Kind() == CDtk3d_Kind::kCNurbs && curve.SampleCount() > 1)
    return task.EvenSamples(curve.SampleCount());
  if (intervals < 1 || !task.IsRuledOrNurbs()) return samples;
  const double room = curve.GetLength(task.tolerance) / (2 * task.tolerance);
  const int wanted = CountOf(room + 0.5, 0, kUsualIntervals);
  return intervals < wanted ? task.EvenSamples(wanted) : samples;
}

// Inside the natural bounds. None when the foot is refused, or farther away than the limit.
std::optional<Dtk_2dpnt> PlaceAt(const Task& task, double share, double limit) {
  const Foot foot =
      task.FootOf(task.curve.PointAt(std::lerp(task.curve.Start(), task.curve.End(), share)));
  if (!foot.IsWithin(limit)) return std::nullopt;
  return task.surface.FoldSurfPointIntoBounds(foot.uv, kTolerance);
}

// Places next to a periodic seam lie on it, as far as their points stay.
Dtk_2dpnt OnPeriodicSeams(const Task& task, Dtk_2dpnt uv) {
  constexpr double kOnSeam = 0.001;
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = task.surface.Range(along);
    for (const double bound : {range.boundMin, range.boundMax}) {
      if (!range.IsPeriodic() || std::abs(Coordinate(uv, along) - bound) >= kOnSeam) continue;
      const Dtk_2dpnt moved = Uv(along, bound, Coordinate(uv, Across(along)));
      if (Distance(task.surface.PointAt(moved), task.surface.PointAt(uv)) <= task.tolerance)
        uv = moved;
    }
  }
  return uv;
}

// A value at the seam goes to the side on which the reference lies.
double OnSideOf(const CDtk3d_ParamRange& range, double value, double reference) {
  constexpr double kAtSeam = 0.01;
  if (!range.HasSeam()) return value;
  const double start = range.boundMin, end = start + range.WrapLength();
  const double share = (reference - start) / range.WrapLength();
  if (std::abs(value - start) < kAtSeam && share > kOverSeam)
    return range.IsPeriodic() ? value + range.period : end;
  if (std::abs(value - end) < kAtSeam && share < 1 - kOverSeam)
    return range.IsPeriodic() ? value - range.period : start;
  return value;
}

// Over a periodic seam the polygon goes on; one that is only closed it can just touch.
double Following(const CDtk3d_ParamRange& range, double value, double previous) {
  if (!range.HasSeam() || std::abs(previous - value) <= kOverSeam * range.WrapLength())
    return value;
  if (range.IsPeriodic()) return value + (previous > value ? range.period : -range.period);
  if (previous > value) return value < range.boundMin + kTolerance ? range.boundMax : value;
  return value > range.boundMax - kTolerance ? range.boundMin : value;
}

// choose(range, value, reference) for each parameter.
Dtk_2dpnt Choose(const CDtk3d_Surf& surface, const auto& choose, const Dtk_2dpnt& uv,
                 const Dtk_2dpnt& reference) {
  return {choose(surface.Range(kU), uv.x, reference.x),
          choose(surface.Range(kV), uv.y, reference.y)};
}

std::optional<Dtk_2dpnt> FirstCorner(const Task& task) {
  constexpr double kOnSurface = 0.5;
  const auto quarter = PlaceAt(task, 0.25, kOnSurface), first = PlaceAt(task, 0, kOnSurface);
  if (!quarter || !first) return std::nullopt;
  return Choose(task.surface, OnSideOf, OnPeriodicSeams(task, *first), *quarter);
}

Corners CornersFrom(const Task& task, const Dtk_2dpnt& first, std::span<const Dtk_pnt> further) {
  Corners corners{first};
  std::optional start = first;
  for (const Dtk_pnt& point : further) {
    Foot foot = task.FootOf(point, start);
    if (!foot.accepted && start) foot = task.FootOf(point);
    start.reset();
    if (!foot.accepted) continue;
    const Dtk_2dpnt folded = task.surface.FoldSurfPointIntoBounds(foot.uv, kTolerance);
    start = Choose(task.surface, Following, OnPeriodicSeams(task, folded), corners.back());
    if (Distance(*start, corners.back()) > kSameNode) corners.push_back(*start);
  }
  return corners;
}

bool IsConstant(const Corners& corners, Along along) {
  return std::ranges::adjacent_find(corners, [along](const Dtk_2dpnt& a, const Dtk_2dpnt& b) {
           return std::abs(Coordinate(b - a, along)) > kSameNode;
         }) == corners.end();
}

void RemoveJumps(const CDtk3d_ParamRange& range, Along along, Corners& corners) {
  constexpr double kJump = 0.8;
  constexpr size_t kFewCorners = 3;
  if (!range.IsPeriodic() || corners.size() <= kFewCorners) return;
  for (size_t i = 1; i < corners.size(); ++i) {
    const double step = Coordinate(corners[i] - corners[i - 1], along);
    if (std::abs(step) > kJump * range.period)
      Coordinate(corners[i], along) -= std::round(step / range.period) * range.period;
  }
}

}  // namespace

std::unique_ptr<CDtk2d_Curve> PolygonOfFeet(const Task& task) {
  const CDtk3d_Surf& surface = task.surface;
  const CDtk3d_Samples samples = SamplesForPolygon(task);
  const auto first = FirstCorner(task), threeQuarters = PlaceAt(task, 0.75, kUnbounded);
  if (samples.points.size() < 2 || !first || !threeQuarters) return nullptr;
  Corners corners = CornersFrom(task, *first, std::span(samples.points).subspan(1));
  if (corners.size() < 2) return nullptr;

  const std::array constant{IsConstant(corners, kU), IsConstant(corners, kV)};
  const Dtk_2dpnt comesFrom = Choose(surface, OnSideOf, *threeQuarters, corners.end()[-2]);
  const Dtk_2dpnt last = Choose(surface, OnSideOf, corners.back(), comesFrom);
  for (const Along along : kBothDirections) {
    if (!constant[along]) Coordinate(corners.back(), along) = Coordinate(last, along);
    RemoveJumps(surface.Range(along), along, corners);
  }
  if (constant[kU] || constant[kV])
    return LineBetweenExtremes(corners, constant[kU] ? kV : kU, kTolerance);

  auto polygon = CDtk2d_Polygon::Make(corners);
  if (!polygon) return nullptr;
  if (polygon->IsClosed() && task.curve.IsPeriodic()) polygon->MakePeriodic();
  polygon->SetPeriods(surface.GetPeriods());
  return polygon;
}

}  // namespace cdtk::projection

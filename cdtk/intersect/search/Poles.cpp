#include "cdtk/intersect/search/Poles.h"

#include <algorithm>

#include "cdtk/intersect/StraySpans.h"

namespace cdtk::search {
namespace {

std::vector<bool> StraySpans(const SearchPair& pair, std::span<const Point> points) {
  std::vector<CDtk3d_ParamPair> uvs;
  std::vector<Dtk_pnt> places;
  for (const Point& point : points) {
    uvs.push_back(point.uv);
    places.push_back(point.point);
  }
  std::array<const CDtk3d_Surf*, 2> surfaces{};
  for (const size_t side : pair.Sides()) surfaces[side] = &pair.Surface(side);
  return CDtkIntSf_StraySpans(surfaces, uvs, places, 2 * pair.Tolerance());
}

std::optional<Point> PointBetween(const SearchPair& pair, const Point& a, const Point& b) {
  Point start{.uv = pair.ParamsBetween(a.uv, b.uv, 0.5)};
  for (const size_t side : pair.Sides()) {
    start.uv[side] = pair.Surface(side).ParamOfPointNear(Between(a.point, b.point), start.uv[side]);
  }
  auto point = pair.RefinePoint(start);
  if (!point || std::max(Gap(a, *point), Gap(*point, b)) >= Gap(a, b)) return std::nullopt;
  for (const Param param : pair.Params()) {
    const double length = pair.Range(param).WrapLength();
    double& value = ValueOf(point->uv, param);
    if (length > 0) value -= length * std::round((value - ValueOf(a.uv, param)) / length);
  }
  return point;
}

}  // namespace

void ReturnOverPole(const CDtk3d_Surf& surface, CDtk3d_SurfPoint& at) {
  if (surface.Kind() != CDtk3d_Kind::kSphere || std::abs(at.uv.x) <= kPi / 2 + kTolerance) return;
  surface.Evaluate(at, surface.ParamOfPointNear(at.P, at.uv), 1);
}

std::vector<Point> WithPointsForPCurves(const SearchPair& pair, std::vector<Point> points) {
  constexpr int kMostHalvings = 8;
  for (int i = 0; i < kMostHalvings; ++i) {
    const std::vector<bool> strays = StraySpans(pair, points);
    const std::vector<Point> old = std::exchange(points, {points.front()});
    for (size_t k = 1; k < old.size(); ++k) {
      const auto middle = strays[k - 1] ? PointBetween(pair, old[k - 1], old[k]) : std::nullopt;
      if (middle) points.push_back(*middle);
      points.push_back(old[k]);
    }
    if (points.size() == old.size()) break;
  }
  return points;
}

}  // namespace cdtk::search

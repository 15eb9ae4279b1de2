#include <algorithm>

#include "cdtk/intersect/search/Chains.h"

namespace cdtk::search {
namespace {

// How far each parameter may move when a seed's end is solved.
CDtk3d_ParamPair AcceptanceLimits(const SearchPair& pair, const SeedRun& run) {
  constexpr double kShortSeed = 0.05;  // of the range
  CDtk3d_ParamPair limits;
  for (const Param param : pair.Params()) {
    double longest = 0;
    for (const auto& [start, end] : run)
      longest = std::max(longest, std::abs(ValueOf(end.uv, param) - ValueOf(start.uv, param)));
    const double range = pair.Range(param).Length();
    ValueOf(limits, param) = longest < kShortSeed * range ? range / 2 : 2 * longest;
  }
  return limits;
}

std::optional<Point> SolveSeedEnd(const SearchPair& pair, const Seed::End& end,
                                  const CDtk3d_ParamPair& limits) {
  Point start{.uv = end.uv};
  if (pair.SnapToParamBoundary(start)) return pair.SolveBoundaryPoint(start, end.fixed);
  const auto point = pair.RefinePoint(start);
  const auto strays = [&](Param param) {
    return std::abs(ValueOf(point->uv, param) - ValueOf(end.uv, param)) > ValueOf(limits, param);
  };
  return point && std::ranges::none_of(pair.Params(), strays) ? point : std::nullopt;
}

struct GrowingChain {
  std::vector<Point> points;
  Dtk_pnt anchor;  // where the last point stood when it came; merging moves it on

  // False when the point was dropped, or took the place of the last one.
  bool AcceptNewPoint(Point point, double pointTolerance) {
    constexpr double kMinSpacing = 0.01, kOpposed = -0.5;
    if (points.size() == 1) {
      if (Gap(points[0], point) <= pointTolerance) return false;
      points[0].OrderDirections(Heading(points[0], point));
    } else if (points.size() > 1) {
      Point& last = points.back();
      if (Distance(anchor, point.point) < kMinSpacing) {
        point.flags |= last.flags;
        last = point;
        return false;
      }
      point.OrderDirections(Heading(last, point));
      if (point.tangent[0].DotProduct(last.tangent[0]) < kOpposed) point.tangent[0].Reverse();
    }
    anchor = point.point;
    points.push_back(point);
    return true;
  }
};

void MarkSharpTurn(const SearchPair& pair, Point& a, Point& b) {
  constexpr double kSharp = 0.4;  // a cosine
  if (!a.Has(Point::kTransversal) || !b.Has(Point::kTransversal)) return;
  if (pair.IntersectionDirection(a.uv).DotProduct(pair.IntersectionDirection(b.uv)) >= kSharp)
    return;
  a.flags |= Point::kSharpTurn;
  b.flags |= Point::kSharpTurn;
}

}  // namespace

Chain SeedChain(const SearchPair& pair, const SeedRun& run) {
  const CDtk3d_ParamPair limits = AcceptanceLimits(pair, run);
  GrowingChain chain;
  std::vector<Point>& points = chain.points;
  const auto add = [&](const Seed::End& end, bool isInner) {
    const auto point = SolveSeedEnd(pair, end, limits);
    const auto isOutside = [&](Param param) { return pair.IsOutside(point->uv, param); };
    // Between the ends of a run, a point beyond a seam or a border would lead out and back again.
    return point && !(isInner && std::ranges::any_of(pair.Params(), isOutside)) &&
           chain.AcceptNewPoint(*point, pair.PointTolerance());
  };
  for (const Seed& seed : run) {
    if (add(seed.start, &seed != &run.front()) && points.size() > 1)
      MarkSharpTurn(pair, points.end()[-2], points.back());
  }
  add(run.back().end, /*isInner=*/false);
  if (points.size() < 2) return {};

  const bool closed = Gap(points.front(), points.back()) < kLoopGap;
  if (closed)
    points.back().point = points.front().point;
  else
    points.back().OrderDirections(Heading(points.end()[-2], points.back()));
  return {std::move(points), closed};
}

}  // namespace cdtk::search

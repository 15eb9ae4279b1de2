#include <algorithm>

#include "cdtk/intersect/search/Chains.h"

namespace cdtk::search {
namespace {

using Points = std::vector<Point>;
using Chains = std::vector<Chain>;

// Borders

// A point on a seam counts on the side that is nearer to the other point.
double ParamStep(const SearchPair& pair, Param param, const Point& from, const Point& to) {
  const double step = ValueOf(to.uv, param) - ValueOf(from.uv, param);
  const double length = pair.Range(param).Length();
  const bool onSeam = pair.IsClosed(param) &&
                      (pair.ReachedBound(from.uv, param) || pair.ReachedBound(to.uv, param));
  return onSeam && std::abs(step) > length / 2 ? step - std::copysign(length, step) : step;
}

// Those that rise from a to b and fall from c to d, or the other way round.
ParamSet TurningParams(const SearchPair& pair, const Point& a, const Point& b, const Point& c,
                       const Point& d) {
  ParamSet turning;
  for (const Param param : pair.Params()) {
    if (ParamStep(pair, param, a, b) * ParamStep(pair, param, c, d) < 0) turning.Add(param);
  }
  return turning;
}

double DistanceToBounds(const SearchPair& pair, const Point& point, Param param) {
  const double value = ValueOf(point.uv, param);
  return std::min(std::abs(value - pair.Range(param).min), std::abs(value - pair.Range(param).max));
}

// The common point on a border that lies within a share of the range in one of these parameters.
// Nothing for a point that is on a border already.
std::optional<Point> SnapToBoundary(const SearchPair& pair, const Point& point, ParamSet params,
                                    double share) {
  for (const Param param : pair.Params()) {
    if (DistanceToBounds(pair, point, param) < kTolerance) return std::nullopt;
  }
  for (const Param param : pair.Params()) {
    const CDtk3d_ParamRange& range = pair.Range(param);
    if (!params.Has(param) || DistanceToBounds(pair, point, param) >= share * range.Length())
      continue;
    Point start = point;
    double& value = ValueOf(start.uv, param);
    value = value < range.Middle() ? range.min : range.max;
    if (const auto solved = pair.SolveBoundaryPoint(start, param)) return solved;
  }
  return std::nullopt;
}

// Cleaning

// Marks that have no partner go. Returns how many are left.
size_t PairSharpTurns(Points& points) {
  size_t marked = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    if (!points[i].Has(Point::kSharpTurn)) continue;
    if (i + 1 < points.size() && points[i + 1].Has(Point::kSharpTurn)) {
      marked += 2;
      ++i;
    } else {
      points[i].flags &= ~Point::kSharpTurn;
    }
  }
  return marked;
}

// The first crossing or point on a border; else the last that came nearer to one than all before.
Points::iterator SplitPoint(const SearchPair& pair, Points& points) {
  CDtk3d_ParamPair nearest;
  for (const Param param : pair.Params()) ValueOf(nearest, param) = pair.Range(param).Length();
  auto candidate = points.begin();
  for (auto point = points.begin(); point != points.end(); ++point) {
    if (point->IsCrossing()) return point;
    for (const Param param : pair.Params()) {
      const double distance = DistanceToBounds(pair, *point, param);
      if (distance < kTolerance) return point;
      if (distance >= ValueOf(nearest, param)) continue;
      ValueOf(nearest, param) = distance;
      candidate = point;
    }
  }
  return candidate;
}

// There a loop starts anew, and an open chain falls in two.
void CutAtSplitPoints(const SearchPair& pair, Chains& chains) {
  for (size_t i = 0; i < chains.size(); ++i) {
    Points& points = chains[i].points;
    const auto split = SplitPoint(pair, points);
    if (split == points.begin() || split + 1 == points.end()) continue;
    Points rest(split, points.end());
    if (chains[i].closed) {
      rest.insert(rest.end(), points.begin() + 1, split + 1);
      points = std::move(rest);
    } else {
      points.erase(split + 1, points.end());
      chains.push_back({std::move(rest)});
    }
  }
}

bool SamePoint(const SearchPair& pair, const Point& a, const Point& b) {
  constexpr double kUvProximity = 0.125;  // tells the two sides of a seam apart
  return Gap(a, b) <= pair.PointTolerance() && std::ranges::all_of(pair.Sides(), [&](size_t side) {
           return Distance(a.uv[side], b.uv[side]) <= kUvProximity;
         });
}

// Where the two share an end, the other one is emptied into this one.
void Join(const SearchPair& pair, Points& points, Points& other) {
  const auto leadsIn = [&] { return SamePoint(pair, points.front(), other.back()); };
  const auto leadsOn = [&] { return SamePoint(pair, points.back(), other.front()); };
  if (!leadsIn() && !leadsOn()) {
    if (!SamePoint(pair, points.back(), other.back()) &&
        !SamePoint(pair, points.front(), other.front()))
      return;
    std::ranges::reverse(other);
  }
  if (leadsIn()) std::swap(points, other);
  points.insert(points.end(), other.begin() + 1, other.end());
  other.clear();
}

void JoinChains(const SearchPair& pair, Chains& chains) {
  const auto isOpen = [](const Chain& chain) { return !chain.closed && !chain.points.empty(); };
  for (auto chain = chains.begin(); chain != chains.end(); ++chain) {
    if (!isOpen(*chain)) continue;
    for (Chain& other : std::span(chain + 1, chains.end())) {
      if (isOpen(other)) Join(pair, chain->points, other.points);
    }
  }
}

// A sharp turn near a border may lie beyond it: then the chain ends there, and the rest, which is
// returned, starts where the branch comes back. Each turn that is looked at takes two marks.
std::optional<Chain> SplitAtUTurn(const SearchPair& pair, Points& points, size_t& marked) {
  constexpr double kReach = 0.1;  // of a range
  for (auto p = points.begin() + 1; points.end() - p > 2 && marked >= 2; ++p) {
    if (!p->Has(Point::kSharpTurn)) continue;
    marked -= 2;
    const auto q = p + 1;
    const ParamSet turning = TurningParams(pair, p[-1], *p, *q, q[1]);
    for (Point& point : std::span(p, 2)) point.flags &= ~Point::kSharpTurn;
    const auto leaving = SnapToBoundary(pair, *p, turning, kReach);
    const auto entering = SnapToBoundary(pair, *q, turning, kReach);
    if (!leaving || !entering || Gap(*leaving, *entering) <= kTolerance) continue;
    Chain rest{{*entering}};
    rest.points.insert(rest.points.end(), q, points.end());
    points.erase(q, points.end());
    points.push_back(*leaving);
    return rest;
  }
  return std::nullopt;
}

// Points on borders

constexpr double kBorderReach = 0.01;  // of a range

// Whether the point lies ahead of `from` in the direction of this way, by less than its length.
bool LiesWithin(const Point& point, const Point& from, Dtk_dir way) {
  const double length = way.Normalize(), ahead = (point.point - from.point).DotProduct(way);
  return kTolerance < ahead && ahead < length;
}

std::optional<Point> BorderBeyond(const SearchPair& pair, const Point& end,
                                  const Point& neighbour) {
  ParamSet all;
  for (const Param param : pair.Params()) all.Add(param);
  auto border = SnapToBoundary(pair, end, all, kBorderReach);
  if (!border || !LiesWithin(*border, end, end.point - neighbour.point)) return std::nullopt;
  border->OrderDirections(Heading(end, *border));
  return border;
}

// Analytic surfaces go on beyond their ranges, and so may an end of a chain.
void PutBackOnBorder(const SearchPair& pair, Point& end, const Point& neighbour) {
  for (const Param param : pair.Params()) {
    if (pair.IsClosed(param) || !pair.IsOutside(end.uv, param)) continue;
    Point start = end;
    ValueOf(start.uv, param) = *pair.ReachedBound(end.uv, param);
    const auto border = pair.SolveBoundaryPoint(start, param);
    if (border && Gap(*border, neighbour) < Gap(end, neighbour)) end = *border;
  }
}

// Appends the middle one of three points, and on its proper side the border at which they turn.
void AppendWithBorder(const SearchPair& pair, const Point& before, const Point& middle,
                      const Point& after, Points& points) {
  points.push_back(middle);
  auto border = SnapToBoundary(pair, middle, TurningParams(pair, before, middle, middle, after),
                               kBorderReach);
  if (!border) return;
  if (LiesWithin(*border, middle, after.point - middle.point)) {
    border->OrderDirections(Heading(middle, *border));
    points.push_back(*border);
  } else if ((border->point - middle.point).DotProduct(Heading(middle, after)) < -kTolerance &&
             LiesWithin(*border, before, middle.point - before.point)) {
    border->OrderDirections(Heading(before, *border));
    points.insert(points.end() - 1, *border);
  }
}

}  // namespace

std::vector<Chain> CleanChains(const SearchPair& pair, std::vector<Chain> chains) {
  constexpr size_t kMarksOfTwoTurns = 4;
  const auto isTooShort = [](const Chain& chain) { return chain.points.size() < 2; };
  std::erase_if(chains, isTooShort);
  size_t marked = 0;
  for (Chain& chain : chains) marked += PairSharpTurns(chain.points);
  CutAtSplitPoints(pair, chains);
  JoinChains(pair, chains);
  std::erase_if(chains, isTooShort);
  for (size_t i = 0; chains.size() > 1 && i < chains.size() && marked >= kMarksOfTwoTurns; ++i) {
    if (auto rest = SplitAtUTurn(pair, chains[i].points, marked))
      chains.push_back(std::move(*rest));
  }
  for (Chain& chain : chains) {
    Points& points = chain.points;
    if (points[1].tangent[0].DotProduct(Heading(points[0], points[1])) < 0)
      std::ranges::reverse(points);
  }
  return chains;
}

void AddBoundaryPoints(const SearchPair& pair, Chain& chain) {
  Points old = std::exchange(chain.points, {});
  PutBackOnBorder(pair, old.front(), old[1]);
  PutBackOnBorder(pair, old.back(), old.end()[-2]);
  Points& points = chain.points;
  if (const auto border = BorderBeyond(pair, old[0], old[1])) points.push_back(*border);
  points.push_back(old.front());
  for (size_t i = 1; i + 1 < old.size(); ++i)
    AppendWithBorder(pair, old[i - 1], old[i], old[i + 1], points);
  points.push_back(old.back());
  if (const auto border = BorderBeyond(pair, old.back(), old.end()[-2])) points.push_back(*border);
}

}  // namespace cdtk::search

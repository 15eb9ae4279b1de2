/*
 * Turns a refined chain into pieces, then counts what still looks wrong in them. OutputChain first
 * completes the points: it folds closed parameters back into their ranges and solves a point
 * wherever a chord passes over a seam. Then it cuts at crossings and reached bounds, and gives
 * each piece its own copy of the shared point, so that the ends can be put on different sides of a
 * seam. FlawCount gathers chord flaws piece by piece in Add, but judges the ends in Total, which
 * therefore has to come after the last Add.
 */
#include <algorithm>

#include "cdtk/intersect/search/Chains.h"
#include "cdtk/intersect/search/Poles.h"
#include "numeric/PeriodicValue.h"

namespace cdtk::search {
namespace {

// The solvers may leave a point on the far side of a seam.
Point Folded(const SearchPair& pair, Point point) {
  for (const Param param : pair.Params()) {
    const CDtk3d_ParamRange& range = pair.Range(param);
    double& value = ValueOf(point.uv, param);
    if (pair.IsClosed(param) && pair.IsOutside(point.uv, param))
      value = PeriodicValue(value, range.min, range.max);
  }
  return point;
}

// Where a chord passes over a seam. When that can't be solved near it, the chord's own point.
std::optional<Point> SeamPoint(const SearchPair& pair, Param param, const Point& a,
                               const Point& b) {
  const CDtk3d_ParamRange& range = pair.Range(param);
  const double from = ValueOf(a.uv, param), jump = std::abs(ValueOf(b.uv, param) - from);
  // A jump of half the range or less is taken as the direct way. A chord that already has an end
  // on a bound needs no further point.
  if (jump <= range.Length() / 2 || pair.ReachedBound(a.uv, param) ||
      pair.ReachedBound(b.uv, param))
    return std::nullopt;
  const double seam = from < range.Middle() ? range.min : range.max;
  // The way over the seam is the range less the jump. In a range from 0 to 10, a chord from 9 to 2
  // jumps by 7, so its real way is 3 long, and the seam at 10 lies a third along it.
  const double share = std::abs(seam - from) / (range.Length() - jump);
  Point onChord{.flags = Point::kOnBoundary,
                .uv = pair.ParamsBetween(a.uv, b.uv, share),
                .point = Between(a.point, b.point, share),
                .tangent = {Heading(a, b)}};
  ValueOf(onChord.uv, param) = seam;
  const auto solved = pair.SolveBoundaryPoint(onChord, param);
  // The solver may slide off to the other bound or to another part of the branch, so its point
  // must keep the seam's value and lie nearer to both ends than they are to each other.
  const bool fits = solved && std::abs(ValueOf(solved->uv, param) - seam) < kTolerance &&
                    std::max(Gap(a, *solved), Gap(*solved, b)) < Gap(a, b);
  return fits ? Folded(pair, *solved) : onChord;
}

// Seeds stop at seams, but the true branch may pass one where the grids' picture of it doesn't.
std::vector<Point> WithSeamPoints(const SearchPair& pair, std::vector<Point> points) {
  for (Point& point : points) point = Folded(pair, point);
  for (const Param param : pair.Params()) {
    if (!pair.IsClosed(param)) continue;
    for (auto point = points.begin() + 1; point != points.end(); ++point) {
      // Inserting may move the vector's storage, so the iterator is taken anew. It then stands on
      // the seam point, and the next chord starts there.
      if (const auto onSeam = SeamPoint(pair, param, point[-1], *point))
        point = points.insert(point, *onSeam);
    }
  }
  return points;
}

// A constant parameter may lie on its bound all along the chain, and would otherwise cut it at
// every point.
bool IsSplitPoint(const SearchPair& pair, const Point& point, ParamSet constant) {
  return point.IsCrossing() || std::ranges::any_of(pair.Params(), [&](Param param) {
           return !constant.Has(param) && pair.ReachedBound(point.uv, param);
         });
}

std::optional<Point> MidParamPoint(const SearchPair& pair, const Point& a, const Point& b) {
  return pair.RefinePoint({.uv = pair.ParamsBetween(a.uv, b.uv, 0.5)});
}

// An end that has reached a bound is put on it; at a seam, on the side from which the piece comes.
void FixSeamEnd(const SearchPair& pair, Param param, Point& end, const Point& neighbour,
                bool isOnlyChord) {
  const auto bound = pair.ReachedBound(end.uv, param);
  if (!bound) return;
  double& value = ValueOf(end.uv, param);
  if (!pair.IsClosed(param)) {
    if (!isOnlyChord) value = *bound;
    return;
  }
  const CDtk3d_ParamRange& range = pair.Range(param);
  double inside = ValueOf(neighbour.uv, param);
  // The neighbour can't tell the side if it is an end itself or lies across the seam, so a point
  // between the two is asked. In a range from 0 to 10, an end at 0 with a neighbour at 9 goes to
  // 10 if that point has 9.5. If none is found, the neighbour decides after all.
  if (isOnlyChord || std::abs(inside - value) > range.Length() / 2) {
    if (const auto middle = MidParamPoint(pair, end, neighbour))
      inside = ValueOf(middle->uv, param);
  }
  value = inside < range.Middle() ? range.min : range.max;
}

void FixSeamEnds(const SearchPair& pair, Piece& piece) {
  std::vector<Point>& points = piece.points;
  for (const Param param : pair.Params()) {
    if (piece.constant.Has(param)) continue;
    FixSeamEnd(pair, param, points.front(), points[1], points.size() == 2);
    FixSeamEnd(pair, param, points.back(), points.end()[-2], points.size() == 2);
  }
}

}  // namespace

std::vector<Piece> OutputChain(const SearchPair& pair, const Chain& chain) {
  // Refining empties a chain without length, and may leave a single point where two close
  // crossings merge.
  if (chain.points.size() < 2) return {};
  const std::vector<Point> points = WithSeamPoints(pair, WithPointsForPCurves(pair, chain.points));
  const ParamSet constant = ConstantParams(pair, points);
  std::vector<Piece> pieces;
  for (auto first = points.begin(), last = first + 1; last != points.end(); ++last) {
    if (last + 1 != points.end() && !IsSplitPoint(pair, *last, constant)) continue;
    Piece piece{{first, last + 1}, constant};
    // The next piece starts at the point that ends this one, even if this one is dropped as a
    // speck.
    first = last;
    if (IsSpeck(pair, piece.points)) continue;
    FixSeamEnds(pair, piece);
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

// Flaws

namespace {

// A refined chain that has left its branch comes back to it: beyond the chord of its neighbours, or
// far beside it, a point shows that.
bool LeavesChord(const Point& before, const Point& point, const Point& after, double limit) {
  // The chord has unit length, so the cross product is the distance from its line. With neighbours
  // at 0 and 10 on a line, points at -1 and at 12 both count, however close to the line they are.
  const Dtk_dir way = point.point - before.point, chord = Heading(before, after);
  const double ahead = way.DotProduct(chord);
  return ahead < 0 || ahead > Gap(before, after) || CrossNorm(chord, way) > limit;
}

}  // namespace

void FlawCount::Add(const Piece& piece) {
  const std::vector<Point>& points = piece.points;
  for (size_t i = 1; i < points.size(); ++i) m_strayChords += Strays(points[i - 1], points[i]);
  for (size_t i = 2; i < points.size(); ++i)
    m_turns += LeavesChord(points[i - 2], points[i - 1], points[i], Limit());
  m_ends.insert(m_ends.end(), {points.front(), points.back()});
}

size_t FlawCount::Total() const {
  size_t total = m_strayChords + m_turns;
  for (const Point& end : m_ends) {
    const auto meets = [&](const Point& other) {
      // Ends are told apart by address, not by place: the two ends of a closed loop coincide and
      // so explain each other.
      return &other != &end && Gap(end, other) <= Limit();
    };
    total += !IsOnBorder(end) && std::ranges::none_of(m_ends, meets);
  }
  return total;
}

bool FlawCount::Strays(const Point& from, const Point& to) const {
  const Dtk_pnt middle = Between(from.point, to.point);
  const CDtk3d_ParamPair start = m_pair.ParamsBetween(from.uv, to.uv, 0.5);
  return std::ranges::any_of(m_pair.Sides(), [&](size_t side) {
    const CDtk3d_Surf& surface = m_pair.Surface(side);
    return Distance(surface.PointAt(surface.ParamOfPointNear(middle, start[side])), middle) >
           Limit();
  });
}

bool FlawCount::IsOnBorder(const Point& point) const {
  return std::ranges::any_of(m_pair.Params(), [&](Param param) {
    // A seam is no border, since the surface goes on behind it. An end there has to meet another
    // end.
    return !m_pair.IsClosed(param) && m_pair.ReachedBound(point.uv, param);
  });
}

}  // namespace cdtk::search

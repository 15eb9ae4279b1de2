/*
 * Refines a chain in place until its chords follow the branch closely enough. A chain of two
 * points first gets a third if it is bent, because the later steps look at three neighbouring
 * points at a time. Points at which the surfaces seem to touch are then moved onto the contact,
 * and a walk along the chain halves chords, evens out spacing and drops needless points. Last,
 * points that cling to a crossing or follow its wrong branch go. New points come from MidPoint,
 * whose refusals keep the walk from crowding points together.
 */
#include <algorithm>
#include <list>

#include "cdtk/intersect/search/Chains.h"

namespace cdtk::search {
namespace {

using Points = std::vector<Point>;

// How a point lies to the chord of its neighbours.
struct Bulge {
  double deviation = 0;
  double ratio = 0;  // of its distances from them, the smaller to the larger
};

Bulge BulgeOf(const Dtk_pnt& from, const Dtk_pnt& middle, const Dtk_pnt& to, double tolerance) {
  const auto [nearer, farther] = std::minmax({Distance(from, middle), Distance(middle, to)});
  // Distances of 1 and 4 give a ratio of 0.25. A point that all but coincides with a neighbour
  // gets 0, which also avoids dividing zero by zero.
  return {CrossNorm((to - from).GetNormalized(), middle - from),
          nearer < tolerance ? 0 : nearer / farther};
}

bool LiesBeside(const Point& from, const Point& middle, const Point& to) {
  const double ahead = (middle.point - from.point).DotProduct(Heading(from, to));
  return 0 <= ahead && ahead <= Gap(from, to);
}

// Nothing for a point that isn't beside the chord. With extra offsets, the worse of what holds
// with and without them.
std::optional<Bulge> ChordDeviation(const SearchPair& pair, const Point& from, const Point& middle,
                                    const Point& to) {
  if (!LiesBeside(from, middle, to)) return std::nullopt;
  Bulge bulge = BulgeOf(from.point, middle.point, to.point, pair.PointTolerance());
  // Beyond the tolerance the chord has to be split anyway, so the base surfaces needn't be looked
  // at.
  if (!pair.HasOffset() || bulge.deviation > pair.ChordTolerance()) return bulge;
  for (const size_t side : pair.Sides()) {
    const auto base = [&](const Point& point) {
      return pair.Surface(side).PointAt(point.uv[side], -pair.Offset(side));
    };
    const Bulge other = BulgeOf(base(from), base(middle), base(to), pair.PointTolerance());
    // A ratio of 0 means that points coincide on the base surface, though they are apart on the
    // offset one. Taken over, it would make a well placed point look uneven.
    if (other.ratio > 0)
      bulge = {std::max(bulge.deviation, other.deviation), std::min(bulge.ratio, other.ratio)};
  }
  return bulge;
}

// A new point keeps at least this distance from its neighbours.
double LeastSpacing(const SearchPair& pair) { return pair.ChordTolerance() / 10; }

// The contact near a point, if the branch through its neighbours heads for it.
std::optional<Point> FindTangentPoint(const SearchPair& pair, const Point& from,
                                      const Point& middle, const Point& to) {
  constexpr double kHeadsFor = 0.8;  // a cosine
  auto contact = pair.SolveContactPoint(middle);
  const auto fits = [&](const Point& neighbour) {
    // The absolute value lets the neighbour's tangent point either way along the branch. A cosine
    // of 0.8 allows about 37 degrees.
    return Gap(neighbour, *contact) >= LeastSpacing(pair) &&
           std::abs(Heading(neighbour, *contact).DotProduct(neighbour.tangent[0])) > kHeadsFor;
  };
  if (!contact || !fits(from) || !fits(to)) return std::nullopt;
  contact->OrderDirections(Heading(from, *contact));
  return contact;
}

std::optional<Point> MidPoint(const SearchPair& pair, const Point& a, const Point& b) {
  constexpr double kFlatSine = 0.1, kMostUneven = 5;
  // The second share is tried only if the first gives no point, or one that isn't beside the
  // chord. A point too near to an end, or too uneven, ends the search.
  for (const double share : {0.45, 0.55}) {
    const auto point = pair.RefinePoint({.uv = pair.ParamsBetween(a.uv, b.uv, share)});
    if (!point) continue;
    if (point->IsCrossing() && (a.IsCrossing() || b.IsCrossing())) return std::nullopt;
    const auto [nearer, farther] = std::minmax({Gap(a, *point), Gap(*point, b)});
    if (nearer < LeastSpacing(pair)) return std::nullopt;
    if (!LiesBeside(a, *point, b)) continue;
    // A crossing is taken however uneven it lies, since the chain has to pass through it.
    if (point->IsCrossing()) return point;
    if (point->sine < std::min({a.sine + kTolerance, b.sine + kTolerance, kFlatSine})) {
      if (const auto contact = FindTangentPoint(pair, a, *point, b)) return contact;
    }
    return farther < kMostUneven * nearer ? point : std::nullopt;
  }
  return std::nullopt;
}

// Gives two points a third unless they lie on a line. Returns the tolerance for their chords.
double OpenUpChord(const SearchPair& pair, Points& points) {
  const double straight = 100 * pair.PointTolerance(), clearlyBent = 100 * straight;
  const double tolerance = pair.ChordTolerance();
  const auto middle = MidPoint(pair, points[0], points[1]);
  const auto bulge = middle ? ChordDeviation(pair, points[0], *middle, points[1]) : std::nullopt;
  if (!bulge || bulge->deviation <= straight) return tolerance;
  points.insert(points.begin() + 1, *middle);
  // A bend within the tolerance would leave the walk content with three points. With a tolerance
  // of 0.01 and a deviation of 0.004, the limit becomes 0.002, so both chords are halved.
  const double deviation = bulge->deviation;
  return clearlyBent < deviation && deviation < tolerance ? deviation / 2 : tolerance;
}

// Where the angle between the surfaces is small and turns, they may touch.
void MoveOntoContacts(const SearchPair& pair, Points& points) {
  constexpr double kFlatSine = 0.2;
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const Point &before = points[i - 1], &point = points[i], &after = points[i + 1];
    // True when just one of the two steps rises, so at a dip as well as at a peak. A level step
    // counts as not rising.
    const bool turns =
        (point.sine - before.sine > kTolerance) != (after.sine - point.sine > kTolerance);
    if (!turns || point.sine >= kFlatSine) continue;
    if (before.IsCrossing() || point.IsCrossing() || after.IsCrossing()) continue;
    if (const auto contact = FindTangentPoint(pair, before, point, after)) points[i] = *contact;
  }
}

// Walks a chain with a window of three points, and stays wherever it has added one.
class Densifier {
 public:
  Densifier(const SearchPair& pair, const Points& points, double tolerance)
      : m_pair(pair), m_tolerance(tolerance) {
    // A list keeps the iterators of a window valid while nodes are inserted or erased around it.
    for (const Point& point : points) m_nodes.push_back({point, false});
  }

  Points Run() {
    constexpr int kMostAdded = 10'000;
    const auto hasWindow = [&](Place first) {
      return std::ranges::next(first, 2, m_nodes.end()) != m_nodes.end();
    };
    // Going back to the same start always costs an added, moved or erased point. The first two are
    // counted and no new point is erased, so the walk ends.
    for (Place first = m_nodes.begin(); hasWindow(first) && m_added <= kMostAdded;)
      first = Visit(first);
    return {m_nodes.begin(), m_nodes.end()};
  }

 private:
  struct Node : Point {
    bool isNew;
  };
  using Place = std::list<Node>::iterator;

  // Returns the start of the next window.
  Place Visit(Place first) {
    constexpr double kEvenEnough = 0.3, kNeedless = 0.05;
    const Place middle = std::next(first), last = std::next(middle);
    const auto bulge = ChordDeviation(m_pair, *first, *middle, *last);
    if (!bulge) {
      if (Gap(*first, *last) > 2 * m_tolerance) {
        // Both halves are tried before either result is tested. The middle node stays where it
        // was, so the second call still gets the chord from it to the last one.
        const bool before = Halve(first), after = Halve(middle);
        if (before || after) return first;
      }
    } else if (bulge->ratio < kEvenEnough && !m_pair.SnapToParamBoundary(*middle)) {
      if (Centre(middle)) return first;
    } else if (bulge->deviation > m_tolerance) {
      const bool before = Halve(first), after = Halve(middle);
      // If only the second chord was halved, nothing has changed before the middle, and the walk
      // can go on from there.
      if (before || after) return before ? first : middle;
    } else if (m_nodes.size() > 3 && bulge->deviation < kNeedless * m_tolerance &&
               !m_pair.SnapToParamBoundary(*middle) && !middle->isNew && !middle->IsCrossing()) {
      // New points are kept, or the walk could add and drop the same one for ever. The last three
      // points are kept too.
      m_nodes.erase(middle);
      return last->IsCrossing() ? last : first;
    }
    // After a window that ends at a crossing, the next one starts there, so that the chords on its
    // two sides aren't measured as one.
    return last->IsCrossing() ? last : middle;
  }

  bool Halve(Place from) {
    const Place to = std::next(from);
    const auto point = MidPoint(m_pair, *from, *to);
    if (!point) return false;
    m_nodes.insert(to, {*point, true});
    ++m_added;
    return true;
  }

  bool Centre(Place node) {
    if (node->IsCrossing()) return false;
    const auto point = MidPoint(m_pair, *std::prev(node), *std::next(node));
    // A point that would hardly move counts as centred, which lets the walk go on.
    if (!point || Gap(*point, *node) <= m_pair.PointTolerance()) return false;
    *node = {*point, true};
    ++m_added;
    return true;
  }

  const SearchPair& m_pair;
  double m_tolerance;
  std::list<Node> m_nodes;
  int m_added = 0;
};

// Of a point between a crossing and an ordinary one.
bool FollowsOtherBranch(const Point& point, const Point& crossing, const Point& ordinary) {
  const auto alignment = [&](const Dtk_dir& v) {
    return std::abs(v.DotProduct(ordinary.tangent[0]));
  };
  // Of the crossing's two tangents, the one closer to the ordinary point's is its own branch. With
  // alignments of 0.95 and 0.3, a point between them that has 0.4 belongs to the other.
  const auto [other, own] =
      std::minmax({alignment(crossing.tangent[0]), alignment(crossing.tangent[1])});
  const double found = alignment(point.tangent[0]);
  return std::abs(found - other) < std::abs(found - own);
}

void CleanUpCrossings(const SearchPair& pair, Points& points) {
  // After erasing, the same start is looked at again with its new neighbours. It lies before what
  // was erased and so stays valid.
  for (auto a = points.begin(); points.end() - a > 2;) {
    const Point &b = a[1], &c = a[2];
    // Two crossings this close count as one: the second goes, together with the point between
    // them.
    if (a->IsCrossing() && c.IsCrossing() && Gap(*a, c) <= pair.ChordTolerance())
      points.erase(a + 1, a + 3);
    else if (a->IsCrossing() != c.IsCrossing() &&
             (c.IsCrossing() ? FollowsOtherBranch(b, c, *a) : FollowsOtherBranch(b, *a, c)))
      points.erase(a + 1);
    else
      ++a;
  }
}

}  // namespace

void RefineChain(const SearchPair& pair, Chain& chain) {
  Points& points = chain.points;
  if (IsSpeck(pair, points)) return points.clear();
  const double tolerance = points.size() == 2 ? OpenUpChord(pair, points) : pair.ChordTolerance();
  MoveOntoContacts(pair, points);
  points = Densifier(pair, points, tolerance).Run();
  CleanUpCrossings(pair, points);
}

}  // namespace cdtk::search

/*
 * Finds the coedge that comes before a given one in a loop, moves coedges between wires to match,
 * and gathers or marks what lies at a vertex. The search collects candidates whose end meets the
 * start of the current coedge, ranks them by their gap in (u, v), and turns to angles only where
 * that leaves several. Its answer is an index into the caller's array, not a pointer. Joining
 * empties a source wire step by step while the loops grow. Nothing is kept between calls.
 */
#include "cdtk/loops/CDtkTopo_TrimTools.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "cdtk/tools/CDtkTools_CurveDeviation.h"

namespace {

using cdtk::Distance;
using cdtk::kCoarseTolerance;
using cdtk::kTolerance;
using enum EdgeEnd;

constexpr double kSamePlace = 0.001;    // in (u, v), whole periods dropped
constexpr double kSamePeriod = 0.0001;  // a larger distance means the other side of a seam
// In radians; directions closer than this count as one, and the curvature decides between them.
constexpr double kSameAngle = 0.001;

// A coedge that ends where the current one starts, as both look from there.
struct Candidate {
  const CDtkTopo_CoEdge* coedge = nullptr;
  size_t index = 0;
  Dtk_2ddir tangent{};  // along the coedge, away from the vertex
  double curvature = 0;
  double distance = 0, periodicDistance = 0;  // from its end to the current one's start
  double angle = 0;                           // counter-clockwise from the current coedge

  // In (u, v): a way round the surface isn't closed there.
  bool IsClosed() const {
    return coedge->PCurve() && coedge->PCurve()->IsClosed() &&
           Distance(coedge->GetStartPoint2d(), coedge->GetEndPoint2d()) < kSamePeriod;
  }
};

// The candidates stand in array order and are sorted by exchanges: the rules aren't those of a
// strict order, so another way to sort would give another answer.

bool IsFarther(const Candidate& a, const Candidate& b, const Dtk_2ddir& reference) {
  // A smaller periodic gap outweighs a plain one that is larger by less than 0.1. With periodic
  // gaps of 0.02 for a and 0.01 for b, and plain ones of 0.02 and 0.1, a still goes behind, as
  // 0.02 - 0.1 = -0.08 is above -0.1.
  constexpr double kMuchNearer = 0.1, kOpposite = -0.98, kParallel = 0.98;
  constexpr double kPeriodicSlack = 0.001, kSlackForStraightOn = 0.01;
  const double periodic = a.periodicDistance - b.periodicDistance;
  const double plain = a.distance - b.distance;
  if (periodic > kTolerance && plain > -kMuchNearer) return true;
  // A closed candidate goes behind whatever it is compared with, even another closed one.
  if (a.IsClosed()) return true;
  if (plain <= kTolerance) return false;
  // Here a is farther in plain (u, v). It keeps its place only if it is nearer by 0.001 or more
  // with periods dropped, or by 0.01 where it runs within about 11 degrees of opposite to the
  // reference and b isn't in line with that.
  return periodic > -kPeriodicSlack ||
         (periodic > -kSlackForStraightOn && reference.DotProduct(a.tangent) < kOpposite &&
          std::abs(reference.DotProduct(b.tangent)) < kParallel);
}

// Angles of 1.0000 and 1.0005 count as equal, so the one with the larger curvature goes behind.
bool HasLargerAngle(const Candidate& a, const Candidate& b) {
  const double difference = a.angle - b.angle;
  return std::abs(difference) < kSameAngle ? a.curvature > b.curvature : difference > 0;
}

// Each round settles one place from the back: three candidates are compared as 0 with 2, 1 with 2,
// then 0 with 1. For none or one the loop ends at once, before the wrapped index is used.
void SortByExchanges(std::span<Candidate> candidates, const auto& comesLater) {
  for (size_t last = candidates.size(); last-- > 1;) {
    for (size_t i = 0; i < last; ++i) {
      if (comesLater(candidates[i], candidates[last])) std::swap(candidates[i], candidates[last]);
    }
  }
}

// Good for one search: Find adds to m_found without clearing it, and the pointer it returns leads
// into that vector.
class PreviousSearch {
 public:
  // The current coedge must be on a face, which is dereferenced here. Tangent and curvature are
  // negated because they are taken at its start, while those of the candidates are taken at their
  // ends.
  PreviousSearch(const CDtkTopo_CoEdge& current, double tolerance)
      : m_current(current),
        m_face(*current.Face()),
        m_tolerance(tolerance),
        m_start(current.GetStartPoint2d()),
        m_tangent(-current.GetTangent2d(kStart)),
        m_curvature(-current.GetCurvature(kStart)) {}

  const Candidate* Find(const CDtkTopo_CoEdge& first,
                        std::span<CDtkTopo_CoEdge* const> candidates) {
    Collect(candidates);
    if (m_found.empty()) return nullptr;
    const Candidate& nearest = m_found.front();
    if (m_found.size() == 1) {
      // A lone candidate is taken even across a gap, unless either side of the gap is at a pole.
      const bool jumps = nearest.periodicDistance > kSamePlace;
      return jumps && (IsSingular(nearest.coedge->GetEndPoint2d()) || IsSingular(m_start))
                 ? nullptr
                 : &nearest;
    }
    // With none within 0.001 of the start, all candidates go on to the angles, except at a pole,
    // where the search gives up.
    const size_t here = CountAtStart();
    if (here == 0 && IsSingular(m_start)) return nullptr;
    // The second may be at the start only by way of a period: a plain gap of 6.28 with a periodic
    // one of 0 is across the seam, so the first wins without a look at angles.
    if (here == 1 || (here > 1 && m_found[1].distance > kSamePeriod)) return &nearest;
    return ChooseByAngle({m_found.data(), here == 0 ? m_found.size() : here}, first);
  }

 private:
  bool IsSingular(const Dtk_2dpnt& uv) const {
    return m_face.Surface() && m_face.Surface()->IsSingular(uv, m_tolerance);
  }

  void Collect(std::span<CDtkTopo_CoEdge* const> candidates) {
    const CDtkTopo_Vertex* vertex = m_current.GetStartVertex();
    const Dtk_2ddir periods = m_current.PCurve() ? m_current.PCurve()->Periods() : Dtk_2ddir();
    for (size_t i = 0; vertex && i < candidates.size(); ++i) {
      const CDtkTopo_CoEdge* coedge = candidates[i];
      if (!coedge || coedge == &m_current ||
          coedge->Has(CoEdgeFlag::kInLoop) != m_current.Has(CoEdgeFlag::kInLoop) ||
          !vertex->IsCoincident(coedge->GetEndVertex(), m_tolerance))
        continue;
      const Dtk_2ddir gap = coedge->GetEndPoint2d() - m_start;
      // The index is stored because sorting moves the entries away from their order in the
      // caller's array.
      m_found.push_back({.coedge = coedge,
                         .index = i,
                         .tangent = coedge->GetTangent2d(kEnd),
                         .curvature = coedge->GetCurvature(kEnd),
                         .distance = gap.Norm(),
                         .periodicDistance = gap.PeriodicNorm(periods)});
    }
    if (m_found.size() < 2) return;
    SortByExchanges(m_found, [&](const Candidate& a, const Candidate& b) {
      return IsFarther(a, b, m_tangent);
    });
    // Keeps only the nearest when the second is clearly farther by both measures. With a tolerance
    // of 0.01, gaps of 0.001 and 0.007 differ by 0.006, which is above 0.005. If just one measure
    // tells them apart, as at a seam, both stay.
    if (m_found[1].distance - m_found[0].distance > m_tolerance / 2 &&
        m_found[1].periodicDistance - m_found[0].periodicDistance > m_tolerance / 2)
      m_found.resize(1);
  }

  size_t CountAtStart() const {
    // Counts the leading run only, so a near candidate behind one that is apart is left out.
    const auto isApart = [](const Candidate& found) { return found.periodicDistance > kSamePlace; };
    return static_cast<size_t>(std::ranges::find_if(m_found, isApart) - m_found.begin());
  }

  // The face lies to the left of its loops, and with its surface's sense to the right. What is a
  // loop by itself is chosen last. A loop closes where it can, unless it would turn back there.
  const Candidate* ChooseByAngle(std::span<Candidate> ranked, const CDtkTopo_CoEdge& first) {
    for (Candidate& candidate : ranked) candidate.angle = AngleTo(candidate);
    const bool largestWins = m_face.IsSameSense();
    // Closed ones are sorted to the end that isn't chosen from: the front where the largest angle
    // wins, the back where the smallest does.
    SortByExchanges(ranked, [&](const Candidate& a, const Candidate& b) {
      return a.IsClosed() == b.IsClosed() ? HasLargerAngle(a, b) : a.IsClosed() != largestWins;
    });
    const Candidate& chosen = largestWins ? ranked.back() : ranked.front();
    // The closing coedge is looked up among the ranked ones only, so one that was cut off for its
    // distance can't win here. Its angle doesn't matter.
    const auto closing = std::ranges::find(ranked, &first, &Candidate::coedge);
    const bool closesHere = closing != ranked.end() && !m_current.IsSameRing(first) &&
                            closing->distance < chosen.distance + kTolerance;
    return closesHere ? &*closing : &chosen;
  }

  // One that goes back the way the current coedge comes is to be chosen last.
  double AngleTo(const Candidate& candidate) const {
    const double angle = candidate.tangent.AngleFrom(m_tangent, kSameAngle);
    // Below this both leave the vertex in the same direction, and the angle could as well be 0 as
    // a full turn; the rest picks one of the two.
    if (std::abs(angle) >= kTolerance) return angle;
    // 0 loses where the largest angle wins, a full turn where the smallest does.
    if (m_current.IsSameRing(*candidate.coedge) || Overlaps(*candidate.coedge))
      return m_face.IsSameSense() ? 0 : cdtk::kTwoPi;
    // With a curvature of 0.5 for the current coedge and 0.2 for the candidate this gives a full
    // turn, the other way round 0.
    return m_curvature > candidate.curvature ? cdtk::kTwoPi : 0;
  }

  bool Overlaps(const CDtkTopo_CoEdge& other) const {
    constexpr double kImageTolerance = 0.005;
    constexpr int kSamples = 3;
    const CDtk2d_Curve* pcurve = m_current.PCurve();
    if (!pcurve || !m_face.Surface()) return false;
    const CDtk3d_Curve* curve = other.Curve() ? other.Curve() : m_current.Curve();
    // Declared out here because `curve` may point to it until the function returns.
    const auto image = curve ? nullptr : m_face.Surface()->Make3dCurve(*pcurve, kImageTolerance);
    if (!curve) curve = image.get();
    // Where no curve in space can be had, the two count as overlapping.
    if (!curve) return true;
    const auto liesOnCurve = [&](const CDtk2d_Curve& any) {
      return CDtkTools_MaxPCurveDeviation(any, *m_face.Surface(), *curve, kSamples) < m_tolerance;
    };
    if (liesOnCurve(*pcurve)) return true;
    if (!curve->IsClosed()) return false;
    // Turns a clone, so that the coedge keeps its own pcurve as it is.
    const auto turned = pcurve->Clone();
    turned->Reverse();
    return liesOnCurve(*turned);
  }

  const CDtkTopo_CoEdge& m_current;
  const CDtkTopo_Face& m_face;
  double m_tolerance;
  Dtk_2dpnt m_start;
  Dtk_2ddir m_tangent;  // along the current coedge, away from the vertex
  double m_curvature;
  std::vector<Candidate> m_found;
};

}  // namespace

std::optional<size_t> CDtkTopo_TrimTools::FindPreviousCoEdge(
    const CDtkTopo_CoEdge& current, const CDtkTopo_CoEdge& first,
    std::span<CDtkTopo_CoEdge* const> candidates, double tolerance) {
  PreviousSearch search(current, tolerance);
  const Candidate* found = search.Find(first, candidates);
  // Only the index leaves; the candidate itself goes with `search`.
  return found ? std::optional(found->index) : std::nullopt;
}

// Takes no tolerance and doesn't ask that the ends meet: however far off, the nearest candidate
// with an end vertex is returned.
auto CDtkTopo_TrimTools::FindNearestPreviousCoEdge(const CDtkTopo_CoEdge& current,
                                                   std::span<CDtkTopo_CoEdge* const> candidates)
    -> std::optional<NearestCoEdge> {
  const CDtkTopo_Vertex* start = current.GetStartVertex();
  std::optional<NearestCoEdge> nearest;
  double nearestInUV = kUnbounded;
  for (size_t i = 0; start && i < candidates.size(); ++i) {
    const CDtkTopo_CoEdge* coedge = candidates[i];
    const CDtkTopo_Vertex* end = coedge && coedge != &current ? coedge->GetEndVertex() : nullptr;
    if (!end) continue;
    const double distance = Distance(end->Point(), start->Point());
    const double inUV = Distance(coedge->GetEndPoint2d(), current.GetStartPoint2d());
    // Distances less than 0.001 apart count as equal. After one at 0.0100 with 0.5 in (u, v),
    // another at 0.0105 with 0.2 takes over although it is farther in space, so the array's order
    // can matter.
    if (nearest && distance >= nearest->distance - kSamePlace &&
        (distance >= nearest->distance + kSamePlace || inUV >= nearestInUV - kSamePlace))
      continue;
    nearest = {i, distance};
    nearestInUV = inUV;
  }
  return nearest;
}

CDtkTopo_Wire* CDtkTopo_TrimTools::JoinCoEdges(std::unique_ptr<CDtkTopo_Face>& face,
                                               CDtkTopo_CoEdge* current, CDtkTopo_CoEdge* previous,
                                               CDtkTopo_Wire& source) {
  if (!current || !previous) return nullptr;
  CDtkTopo_Wire *loop = current->Wire(), *other = previous->Wire();
  // The wire tells the state of a coedge: in the source it is still loose, elsewhere it belongs to
  // a loop.
  if (loop == &source && other == &source) {
    if (!face) face = source.Face()->CloneWithoutWires();
    CDtkTopo_Wire& made = face->AddWire(
        std::make_unique<CDtkTopo_Wire>(face->Model(), WireFlag::kReversed | WireFlag::kInLoops));
    // A reversed wire holds its coedges from last to first, so `current` is added ahead of the one
    // that precedes it.
    made.AddCoEdge(source.RemoveCoEdge(*current));
    if (previous != current) made.AddCoEdge(source.RemoveCoEdge(*previous));
    return &made;
  }
  if (loop == &source) {
    other->AddCoEdge(source.RemoveCoEdge(*current), LoopSide::kAfter, *previous);
    return other;
  }
  // If both are in the same loop already, nothing moves.
  if (other == &source) {
    loop->AddCoEdge(source.RemoveCoEdge(*previous), LoopSide::kBefore, *current);
  } else if (other != loop) {
    PrependLoop(*loop, *other);
  }
  return loop;
}

void CDtkTopo_TrimTools::PrependLoop(CDtkTopo_Wire& loop, CDtkTopo_Wire& other) {
  // The loop must not be empty, since its first coedge marks the place to insert.
  CDtkTopo_CoEdge* next = loop.Loop().front();
  const std::vector<CDtkTopo_CoEdge*> moved = other.Loop();
  // Works on a copy of the list, as each removal changes the wire. With A B in the other loop and
  // C D in this one, B goes before C, then A before B: A B C D.
  for (CDtkTopo_CoEdge* coedge : moved | std::views::reverse)
    next = &loop.AddCoEdge(other.RemoveCoEdge(*coedge), LoopSide::kBefore, *next);
  if (other.Face()) other.Face()->RemoveWire(other);
}

std::vector<CDtkTopo_EdgeAtVertex> CDtkTopo_TrimTools::CollectEdgesAtVertex(
    const CDtkTopo_Vertex& vertex) {
  std::vector<CDtkTopo_EdgeAtVertex> found;
  const CDtkTopo_Vertex* at = &vertex;
  // Goes once round the ring of linked vertices, back to the one it began with.
  do {
    for (CDtkTopo_Edge* edge : at->Edges()) {
      const EdgeEnd end = edge->StartVertex() == at ? kStart : kEnd;
      if (edge->Curve()) found.push_back({edge, end, edge->GetEndTangent(end).GetNormalized()});
    }
    at = &at->NextCoincident();
  } while (at != &vertex);
  return found;
}

std::vector<CDtkTopo_Edge*> CDtkTopo_TrimTools::CollectEdgesBetween(const CDtkTopo_Vertex& a,
                                                                    const CDtkTopo_Vertex& b) {
  std::vector<CDtkTopo_Edge*> found;
  // Otherwise closed edges would count as lying between the two.
  if (a.IsSameRing(b)) return found;
  for (const auto& [edge, end, tangent] : CollectEdgesAtVertex(a)) {
    const CDtkTopo_Vertex* farEnd = edge->Vertex(Opposite(end));
    if (farEnd && farEnd->IsSameRing(b)) found.push_back(edge);
  }
  return found;
}

int CDtkTopo_TrimTools::MarkVerticesOfMarkedEdges(CDtkTopo_Solid& solid,
                                                  VertexTolerance tolerance) {
  constexpr double kWithoutLength = 1;
  const bool setsTolerance = tolerance == VertexTolerance::kSet;
  int count = 0;
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    if (!edge.Has(EdgeFlag::kSelected)) continue;
    const double reach = setsTolerance && edge.Curve()
                             ? edge.Curve()->GetLength(kCoarseTolerance) / 2
                             : kWithoutLength;
    for (CDtkTopo_Vertex* vertex : {edge.StartVertex(), edge.EndVertex()}) {
      if (!vertex) continue;
      const bool isNew = !vertex->Has(VertexFlag::kSelected);
      // A newly marked vertex loses its old tolerance; one that is marked already can only get a
      // smaller one. Edges of length 4 and 1 that meet give 2, then 0.5.
      if (setsTolerance && (isNew || reach < vertex->tolerance)) vertex->tolerance = reach;
      vertex->Set(VertexFlag::kSelected);
      // The flag is read before it is set, so a vertex shared by several edges counts once.
      count += isNew;
    }
  }
  return count;
}

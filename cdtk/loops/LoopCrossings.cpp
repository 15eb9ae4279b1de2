#include "cdtk/loops/LoopCrossings.h"

#include <set>
#include <unordered_set>
#include <utility>

#include "cdtk/base/SearchBox.h"
#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/faces/EdgeTrimming.h"
#include "cdtk/faces/MeetingPoint.h"
#include "cdtk/loops/SeamJumps.h"

namespace {

using CoEdges = std::vector<CDtkTopo_CoEdge*>;

constexpr double kSmallestTolerance = 0.001;
constexpr double kOneParam = 1e-8;

// As they are stored.
CoEdges ActiveCoEdges(const CDtkTopo_Wire& wire) {
  CoEdges coedges;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (coedge.Has(CoEdgeFlag::kInLoop) && coedge.PCurve()) coedges.push_back(&coedge);
  }
  return coedges;
}

std::vector<AxisBox> BoxesOf(const CoEdges& coedges, double margin) {
  std::vector<AxisBox> boxes;
  for (const CDtkTopo_CoEdge* coedge : coedges)
    boxes.push_back(cdtk::SearchBox(coedge->PCurve()->ComputeBoundingBox(), margin));
  return boxes;
}

bool ArePartners(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b) { return &a.Partner() == &b; }

// A negative margin leaves the ends out.
bool Holds(const CDtk2d_Curve& pcurve, const Dtk_2dpnt& uv, double margin) {
  const double t = pcurve.ParamOfPoint(uv);
  return t > pcurve.Start() - margin && t < pcurve.End() + margin;
}

// Preparing one loop

// The faces beside the two then share an edge.
void RemoveBackAndForthPairs(const CDtkTopo_Wire& wire) {
  CoEdges coedges = ActiveCoEdges(wire);
  for (size_t i = 0; i < coedges.size(); ++i) {
    const size_t j = (i + 1) % coedges.size();
    CDtkTopo_CoEdge *first = coedges[i], *second = coedges[j];
    if (i == j || !first || !second || ArePartners(*first, *second) ||
        !first->IsOppositeOnSamePCurve(*second))
      continue;
    if (!second->IsAlone() && first->Edge()) second->Partner().MoveToEdge(*first->Edge());
    for (CDtkTopo_CoEdge* coedge : {first, second}) coedge->Wire()->RemoveCoEdge(*coedge);
    coedges[i] = coedges[j] = nullptr;
  }
}

void Shorten(CDtkTopo_CoEdge& coedge, EdgeEnd end, const Dtk_2dpnt& uv) {
  constexpr double kInaccuracy = 0.1;  // as a part of the range; more is cut off in space, too
  const CDtk2d_Curve& pcurve = *coedge.PCurve();
  if (!Holds(pcurve, uv, -kOneParam)) return;
  const double cutOff = std::abs(pcurve.ParamOfPoint(uv) - ParamAt(pcurve, coedge.OnEdge(end)));
  const bool isEdgeLonger = cutOff > kInaccuracy * pcurve.Range().Length();
  MovePoint(coedge, end, uv, isEdgeLonger ? SpaceUpdate::kFollow : SpaceUpdate::kLeave);
}

void TrimCorners(const CDtkTopo_Wire& wire) {
  constexpr double kTolerance = 1e-4;
  const CoEdges coedges = ActiveCoEdges(wire);
  for (size_t i = 0; i < coedges.size(); ++i) {
    CDtkTopo_CoEdge *previous = coedges[i], *next = coedges[(i + 1) % coedges.size()];
    if (wire.IsReversed()) std::swap(previous, next);
    if (previous == next || ArePartners(*previous, *next)) continue;
    const auto meeting = FindMeetingPoint(*next, *previous, kTolerance);
    if (!meeting) continue;
    Shorten(*next, EdgeEnd::kStart, *meeting);
    Shorten(*previous, EdgeEnd::kEnd, *meeting);
  }
}

// Crossings

// Those of one search. A coedge that was cut holds only a part of its crossings afterwards, so that
// each counts once; another search finds the rest. Two that meet without a cut don't hide others.
class Crossings {
 public:
  void Add(CDtkTopo_CoEdge& a, CDtkTopo_CoEdge& b) {
    if (m_uncut.contains({&a, &b})) return;
    if (m_met.contains(&a) || m_met.contains(&b)) {
      m_areAll = false;
      return;
    }
    m_met.insert({&a, &b});
    m_pairs.emplace_back(&a, &b);
  }
  bool IsEmpty() const { return m_pairs.empty(); }

  // Whether another search may find more.
  bool Cut(double tolerance) {
    bool mayBeMore = !std::exchange(m_areAll, true);
    for (const Pair& pair : m_pairs) {
      if (SplitCrossingCoEdges(*pair.first, *pair.second, tolerance) > 0)
        mayBeMore = true;  // curves may cross several times
      else
        m_uncut.insert(pair);
    }
    m_pairs.clear();
    m_met.clear();
    return mayBeMore;
  }

 private:
  using Pair = std::pair<CDtkTopo_CoEdge*, CDtkTopo_CoEdge*>;
  std::vector<Pair> m_pairs;
  std::set<Pair> m_uncut;
  std::unordered_set<const CDtkTopo_CoEdge*> m_met;
  bool m_areAll = true;
};

// Searches and cuts until nothing is left to cut. Returns whether there were crossings.
bool CutCrossings(const auto& find, double tolerance) {
  constexpr int kMostRounds = 50;  // for curves that lie on each other
  Crossings crossings;
  bool any = false, again = true;
  for (int round = 0; again && round < kMostRounds; ++round) {
    find(crossings);
    any |= !crossings.IsEmpty();
    again = crossings.Cut(tolerance);
  }
  return any;
}

void FindSelfCrossings(const CDtkTopo_Wire& wire, double tolerance, Crossings& crossings) {
  const CoEdges coedges = ActiveCoEdges(wire);
  for (const auto [i, j] : BoxPairs(BoxesOf(coedges, tolerance / 2))) {
    const bool areNeighbours = j == i + 1 || (i == 0 && j == coedges.size() - 1);
    CDtkTopo_CoEdge &a = *coedges[i], &b = *coedges[j];
    if (areNeighbours || ArePartners(a, b)) continue;
    const auto meeting = FindMeetingPoint(a, b, tolerance);
    if (meeting && Holds(*a.PCurve(), *meeting, kOneParam) &&
        Holds(*b.PCurve(), *meeting, kOneParam) &&
        (Holds(*a.PCurve(), *meeting, -kOneParam) || Holds(*b.PCurve(), *meeting, -kOneParam)))
      crossings.Add(a, b);
  }
}

void FindCrossings(const CDtkTopo_Wire& wire, const CDtkTopo_Wire& other, double tolerance,
                   Crossings& crossings) {
  const CoEdges coedges = ActiveCoEdges(wire), others = ActiveCoEdges(other);
  for (const auto [i, j] : BoxPairs(BoxesOf(coedges, cdtk::kTolerance), BoxesOf(others, 0))) {
    CDtkTopo_CoEdge &a = *coedges[i], &b = *others[j];
    if (ArePartners(a, b)) continue;
    const auto meeting = FindMeetingPoint(a, b, tolerance);
    if (meeting && Holds(*a.PCurve(), *meeting, kOneParam) &&
        Holds(*b.PCurve(), *meeting, kOneParam))
      crossings.Add(a, b);
  }
}

std::vector<CDtkTopo_Wire*> LoopsOf(const CDtkTopo_Face& face) {
  std::vector<CDtkTopo_Wire*> loops;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.Has(WireFlag::kInLoops)) loops.push_back(&wire);
  }
  return loops;
}

}  // namespace

bool CheckSelfIntersection(CDtkTopo_Wire& wire, double tolerance) {
  if (!wire.Has(WireFlag::kInLoops) || wire.CoEdges().First() == wire.CoEdges().Last()) return true;
  tolerance = std::max(tolerance, kSmallestTolerance);
  RemoveBackAndForthPairs(wire);
  TrimCorners(wire);
  if (ActiveCoEdges(wire).size() < 3) return true;
  if (CutCrossings([&](Crossings& found) { FindSelfCrossings(wire, tolerance, found); }, tolerance))
    wire.Set(WireFlag::kCrossing);
  return !wire.Has(WireFlag::kCrossing);
}

bool CheckWireIntersection(CDtkTopo_Wire& wire, CDtkTopo_Wire& other, double tolerance) {
  constexpr double kPartOfTolerance = 0.1;
  if (&wire == &other || !wire.Has(WireFlag::kInLoops) || !other.Has(WireFlag::kInLoops))
    return true;
  tolerance = kPartOfTolerance * std::max(tolerance, kSmallestTolerance);
  if (!CutCrossings([&](Crossings& found) { FindCrossings(wire, other, tolerance, found); },
                    tolerance))
    return true;
  wire.Set(WireFlag::kCrossing);
  other.Set(WireFlag::kCrossing);
  return false;
}

bool CheckWireSelfIntersections(CDtkTopo_Face& face, double tolerance) {
  MergeLoopsAtSharedVertices(face);
  if (face.Wires().IsEmpty()) return false;
  for (CDtkTopo_Wire* loop : LoopsOf(face)) {
    if (!CheckSelfIntersection(*loop, tolerance)) face.Set(FaceFlag::kCrossingLoops);
  }
  return !face.Has(FaceFlag::kCrossingLoops);
}

bool CheckWireIntersections(CDtkTopo_Face& face, double tolerance) {
  if (face.Wires().First() == face.Wires().Last()) return false;
  const std::vector<CDtkTopo_Wire*> loops = LoopsOf(face);
  std::vector<AxisBox> boxes;
  for (const CDtkTopo_Wire* loop : loops)
    boxes.push_back(cdtk::SearchBox(loop->GetUVBox(), cdtk::kTolerance));
  for (const auto [i, j] : BoxPairs(boxes)) {
    if (!CheckWireIntersection(*loops[i], *loops[j], tolerance)) face.Set(FaceFlag::kCrossingLoops);
  }
  return !face.Has(FaceFlag::kCrossingLoops);
}

/*
 * Takes the coedges of a wire apart and puts them together into loops on a scratch face, by where
 * they start and end. The tolerance is first tightened for short edges and the coedges are sorted,
 * which settles where loops begin. From each coedge not yet used, a chain then grows backwards: an
 * index by end vertex proposes candidates, FindPreviousCoEdge picks one and JoinCoEdges moves it.
 * A chain left open can still be taken up whole by a later one.
 */
#include "cdtk/loops/Chaining.h"

#include <algorithm>
#include <unordered_map>

#include "cdtk/curves/ShortCurve.h"
#include "cdtk/loops/CDtkTopo_TrimTools.h"
#include "numeric/BoxTree.h"

namespace {

using cdtk::Distance;

constexpr double kShortestHalf = 1e-6;       // shorter edges don't tighten the search
constexpr double kClosingTolerance = 0.001;  // where the loop is about to close

// Keeps the search from reaching from one end of a short edge past its middle. Each cut applies to
// the next test too: from 0.01, an edge of length 0.012 gives 0.006, and one of 0.015 is then no
// longer short enough to be measured.
double ChainingTolerance(std::span<CDtkTopo_CoEdge* const> coedges, double tolerance) {
  for (const CDtkTopo_CoEdge* coedge : coedges) {
    if (!coedge->Curve() || !IsShorterThan(*coedge->Curve(), 2 * tolerance)) continue;
    const double half = coedge->Curve()->GetLength(cdtk::kCoarseTolerance) / 2;
    if (half > kShortestHalf) tolerance = std::min(tolerance, half);
  }
  return tolerance;
}

// A shell sort, which isn't stable: the order of equal coedges decides where loops start.
void SortForChaining(std::span<CDtkTopo_CoEdge*> coedges) {
  const size_t count = coedges.size();
  if (count < 2) return;
  size_t seed = 3;
  while (count > 2 && seed <= count) seed = 2 * seed + 1;
  // The gaps are one less than powers of two: for 10 coedges the seed grows from 3 to 7 to 15,
  // which gives 7, 3 and 1.
  for (size_t gap = (seed - 1) / 2; gap > 0; gap /= 2) {
    for (size_t i = gap; i < count; ++i) {
      for (size_t j = i; j >= gap; j -= gap) {
        if (CDtkTopo_CoEdge::CompareForChaining(*coedges[j - gap], *coedges[j]) <= 0) break;
        std::swap(coedges[j - gap], coedges[j]);
      }
    }
  }
}

// Coedges by the vertices at which they end.
class EndIndex {
 public:
  // Coedges without an end vertex are filed under null, which Find never looks up.
  explicit EndIndex(std::span<CDtkTopo_CoEdge* const> coedges) : m_places(BoxesOf(coedges)) {
    for (size_t i = 0; i < coedges.size(); ++i) m_atVertex[coedges[i]->GetEndVertex()].push_back(i);
  }

  // Of those that end at the vertex, at one linked with it or nearer than the reach; rising.
  std::vector<size_t> Find(const CDtkTopo_Vertex& vertex, double reach) const {
    // The box is a cube, so a point off by the reach along all three axes is let in too;
    // FindPreviousCoEdge tests the vertices again.
    std::vector<size_t> found = m_places.Meeting(BoxAround(vertex.Point(), reach));
    const CDtkTopo_Vertex* at = &vertex;
    do {
      const auto here = m_atVertex.find(at);
      if (here != m_atVertex.end())
        found.insert(found.end(), here->second.begin(), here->second.end());
      at = &at->NextCoincident();
    } while (at != &vertex);
    // The same coedge may turn up by place and by vertex. Rising order also matters because the
    // choice between candidates depends on how they stand in the array.
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
  }

 private:
  static AxisBox BoxAround(const Dtk_pnt& p, double reach) {
    return {{p.x - reach, p.y - reach, p.z - reach}, {p.x + reach, p.y + reach, p.z + reach}};
  }
  static std::vector<AxisBox> BoxesOf(std::span<CDtkTopo_CoEdge* const> coedges) {
    constexpr AxisBox kEmpty{{1, 1, 1}, {0, 0, 0}};
    std::vector<AxisBox> boxes;
    for (const CDtkTopo_CoEdge* coedge : coedges) {
      const CDtkTopo_Vertex* end = coedge->GetEndVertex();
      // Every coedge gets a box, if only an inverted one, so that the numbers from the tree are
      // also places in the array.
      boxes.push_back(end ? BoxAround(end->Point(), 0) : kEmpty);
    }
    return boxes;
  }

  BoxTree m_places;
  std::unordered_map<const CDtkTopo_Vertex*, std::vector<size_t>> m_atVertex;
};

CDtkTopo_CoEdge& FirstOf(const CDtkTopo_Wire& chain) {
  return chain.IsReversed() ? *chain.CoEdges().Last() : *chain.CoEdges().First();
}

// Coedges that are moved here get their surface and sense from this face, so it has to match the
// one they came from.
std::unique_ptr<CDtkTopo_Face> ScratchFaceFor(const CDtkTopo_Face& face) {
  auto scratch = std::make_unique<CDtkTopo_Face>(face.Model(), face.SharedSurface());
  scratch->flags = face.flags;
  return scratch;
}

// Builds each loop from its last coedge to its first.
class Chainer {
 public:
  Chainer(CDtkTopo_Wire& source, std::vector<CDtkTopo_CoEdge*> coedges, double tolerance)
      : m_source(source),
        m_coedges(std::move(coedges)),
        m_ends(m_coedges),
        m_tolerance(tolerance),
        m_scratch(ScratchFaceFor(*source.Face())) {}

  std::unique_ptr<CDtkTopo_Face> Run() && {
    // A coedge that begins a chain keeps its entry, so it can be found again to close its loop or
    // to join the chain to a later one.
    for (size_t i = 0; i < m_coedges.size(); ++i) {
      if (m_coedges[i]) BuildLoop(*m_coedges[i]);
    }
    return std::move(m_scratch);
  }

 private:
  void BuildLoop(CDtkTopo_CoEdge& last) {
    // Open until its last coedge turns up as a predecessor.
    CDtkTopo_Wire* loop = &m_scratch->AddWire(std::make_unique<CDtkTopo_Wire>(
        m_scratch->Model(),
        (last.flags & WireFlag::kInLoops) | WireFlag::kReversed | WireFlag::kOpen));
    loop->AddCoEdge(m_source.RemoveCoEdge(last));
    CDtkTopo_CoEdge *current = &last, *arrivesAtPole = nullptr;
    while (CDtkTopo_CoEdge* previous = TakePrevious(*current, last)) {
      // Neither vertex is null: TakePrevious needs the start, and the index finds only coedges
      // with an end.
      current->GetStartVertex()->LinkCoincident(*previous->GetEndVertex());
      if (previous == &last) {
        loop->Clear(WireFlag::kOpen);
        if (arrivesAtPole) loop->SetFirstCoEdge(*arrivesAtPole);
        return;
      }
      // Remembers the one nearest to the loop's beginning that runs into a pole from elsewhere; a
      // closed loop is then made to start with it.
      if (IsAtPole(previous->GetEndPoint2d()) && !IsAtPole(previous->GetStartPoint2d()))
        arrivesAtPole = previous;
      // Has to be asked before the join, which takes `previous` out of the source.
      const bool isLoose = previous->Wire() == &m_source;
      loop = CDtkTopo_TrimTools::JoinCoEdges(m_scratch, current, previous, m_source);
      // The end of an earlier chain has its own predecessors: what comes next goes before these.
      current = isLoose ? previous : &FirstOf(*loop);
    }
  }

  CDtkTopo_CoEdge* TakePrevious(const CDtkTopo_CoEdge& current, const CDtkTopo_CoEdge& last) {
    const CDtkTopo_Vertex *start = current.GetStartVertex(), *end = last.GetEndVertex();
    if (!start || !end) return nullptr;
    // Once the chain is back within the tolerance of its end, the reach becomes 0.001.
    const bool isClosing = Distance(start->Point(), end->Point()) < m_tolerance;
    const double reach = isClosing ? kClosingTolerance : m_tolerance;
    const std::vector<size_t> indices = m_ends.Find(*start, reach);
    std::vector<CDtkTopo_CoEdge*> candidates;
    // Used coedges stay in as null, so that the answer also fits `indices`: with {2, 5, 9} an
    // answer of 1 means coedge 5.
    for (const size_t index : indices) candidates.push_back(m_coedges[index]);
    const auto found = CDtkTopo_TrimTools::FindPreviousCoEdge(current, last, candidates, reach);
    if (!found) return nullptr;
    // Clearing the entry lets a coedge precede only one other, and makes the loop in BuildLoop
    // end.
    return std::exchange(m_coedges[indices[*found]], nullptr);
  }

  bool IsAtPole(const Dtk_2dpnt& uv) const {
    return m_scratch->Surface() && m_scratch->Surface()->IsSingular(uv, m_tolerance);
  }

  CDtkTopo_Wire& m_source;
  std::vector<CDtkTopo_CoEdge*> m_coedges;  // null once another one follows them
  // Must stay declared after m_coedges, from which it is built.
  EndIndex m_ends;
  double m_tolerance;
  std::unique_ptr<CDtkTopo_Face> m_scratch;
};

}  // namespace

std::unique_ptr<CDtkTopo_Face> RechainByConnectivity(CDtkTopo_Wire& wire, double tolerance) {
  std::vector<CDtkTopo_CoEdge*> coedges = wire.Loop();
  if (coedges.empty()) return nullptr;
  // Not undone by the sort, since the order that goes in affects how equal coedges come out.
  std::ranges::reverse(coedges);
  tolerance = ChainingTolerance(coedges, tolerance);
  SortForChaining(coedges);
  return Chainer(wire, std::move(coedges), tolerance).Run();
}

std::unique_ptr<CDtkTopo_Face> RebuildLoopsInTempFace(CDtkTopo_Face& face, double tolerance) {
  CDtkTopo_Wire* merged = face.MergeWires();
  if (!merged) return nullptr;
  auto rebuilt = RechainByConnectivity(*merged, tolerance);
  // Only after the coedges have moved out, as the merged wire owns them until then.
  face.RemoveWire(*merged);
  return rebuilt;
}

void TakeWires(CDtkTopo_Face& face, std::unique_ptr<CDtkTopo_Face> other) {
  // RebuildLoopsInTempFace gives null for a face without coedges, and that can be passed straight
  // on.
  if (!other) return;
  for (CDtkTopo_Wire& wire : other->Wires()) face.AddWire(other->RemoveWire(wire));
}

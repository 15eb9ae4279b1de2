#include "cdtk/loops/CoEdgePairs.h"

#include <unordered_map>
#include <unordered_set>

#include "cdtk/base/SearchBox.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/faces/EdgeConvexity.h"
#include "cdtk/faces/EdgeJoining.h"
#include "cdtk/loops/LoopWalk.h"

namespace {

using cdtk::Coordinate;
using CoEdges = std::vector<CDtkTopo_CoEdge*>;

constexpr double kSmoothSine = 0.02;
constexpr double kSamePlace = 0.1;  // in (u, v)

void Delete(CDtkTopo_CoEdge& a, CDtkTopo_CoEdge& b) {
  for (CDtkTopo_CoEdge* coedge : {&a, &b}) coedge->Wire()->RemoveCoEdge(*coedge);
}

// Seams

constexpr double kStraightness = 0.001;

bool RunsAlongSeam(const CDtkTopo_CoEdge& coedge, const CDtk3d_Surf& surface, Along fixed) {
  if (!coedge.PCurve()) return false;
  const auto line = surface.MakeIsoLinePCurve(*coedge.PCurve(), kStraightness);
  const auto iso = line ? line->IsIsoLine() : std::nullopt;
  return iso && iso->constantU == (fixed == kU);
}

bool GoesRound(const CDtk2d_Box& box, const CDtk3d_Surf& surface, Along along) {
  constexpr double kMostOfPeriod = 0.95, kNoWidth = 1e-6;
  const double width = Coordinate(box.max, along) - Coordinate(box.min, along);
  return width < kNoWidth || width >= kMostOfPeriod * surface.GetPeriod(along).length;
}

bool AreSidesOfSeam(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b, bool goesRound,
                    double tolerance) {
  if (a.Edge() == b.Edge()) return true;
  return goesRound && a.Edge()->CountCoEdges() + b.Edge()->CountCoEdges() < 3 &&
         a.Curve()->IsCoincident(*b.Curve(), tolerance, cdtk::kCoarseTolerance);
}

int RemoveSeamPairs(const CoEdges& sides, bool goesRound, double tolerance) {
  std::vector<AxisBox> boxes;
  for (const CDtkTopo_CoEdge* side : sides)
    boxes.push_back(cdtk::SearchBox(side->Curve()->GetBoundingBox(), tolerance));
  int count = 0;
  std::vector<bool> gone(sides.size());
  for (const auto [i, j] : BoxPairs(boxes)) {
    if (gone[i] || gone[j] || !AreSidesOfSeam(*sides[i], *sides[j], goesRound, tolerance)) continue;
    gone[i] = gone[j] = true;
    Delete(*sides[i], *sides[j]);
    count += 2;
  }
  return count;
}

// One edge

// The coedges of one edge in a wire, as they are stored.
void ResolvePairs(CoEdges& uses, DistanceTest test) {
  const auto startOf = [](const CDtkTopo_CoEdge& coedge) {
    return coedge.PCurve() ? coedge.PCurve()->StartPoint() : Dtk_2dpnt();
  };
  const auto cancel = [&](const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b) {
    return a.IsReversed() != b.IsReversed() &&
           (test == DistanceTest::kSkip || cdtk::Distance(startOf(a), startOf(b)) < kSamePlace);
  };
  for (size_t i = 0; i < uses.size(); ++i) {
    for (size_t j = i + 1; uses[i] && j < uses.size(); ++j) {
      if (!uses[j]) continue;
      CDtkTopo_CoEdge &a = *uses[i], &b = *uses[j];
      const bool bothAlone = a.IsAlone() && b.IsAlone();
      if (cancel(a, b)) {
        if (!bothAlone && a.OnlyPartner() != &b) continue;
        Delete(a, b);
        uses[i] = uses[j] = nullptr;
      } else if (bothAlone) {
        a.SetRingPartner(b);
        if (a.Edge()->IsUnused()) a.Edge()->SetFirstCoEdge(a);
      }
    }
  }
}

// Slits

class SlitRemoval {
 public:
  SlitRemoval(CDtkTopo_Face& face, EdgesAtSlits edges)
      : m_face(face), m_solid(face.GetSolid()), m_merges(edges == EdgesAtSlits::kMerge) {}

  void Run() {
    for (CDtkTopo_CoEdge* coedge : m_face.CoEdges()) {
      if (!m_gone.contains(coedge) && IsSlit(*coedge)) Remove(*coedge, coedge->Partner());
    }
  }

 private:
  // Two coedges that will meet where the slit ended.
  using Joint = std::array<CDtkTopo_CoEdge*, 2>;

  bool IsSlit(const CDtkTopo_CoEdge& coedge) const {
    const CDtkTopo_CoEdge* partner = coedge.OnlyPartner();
    if (!partner || partner->Face() != &m_face || !coedge.Edge() || !coedge.PCurve() ||
        !partner->PCurve())
      return false;
    const Dtk_2ddir apart = partner->PCurve()->ComputeBoundingBox().Center() -
                            coedge.PCurve()->ComputeBoundingBox().Center();
    return std::abs(apart.x) < kSamePlace && std::abs(apart.y) < kSamePlace;
  }

  void Remove(CDtkTopo_CoEdge& coedge, CDtkTopo_CoEdge& partner) {
    std::vector<Joint> joints;
    if (m_merges && m_solid && coedge.Wire() == partner.Wire()) {
      const CDtkTopo_Wire& wire = *coedge.Wire();
      joints = {{&wire.GetNextCoEdge(coedge), &wire.GetPreviousCoEdge(partner)},
                {&wire.GetNextCoEdge(partner), &wire.GetPreviousCoEdge(coedge)}};
    }
    Drop(coedge, partner);
    for (const Joint& joint : joints) {
      if (!m_gone.contains(joint[0]) && !m_gone.contains(joint[1])) Merge(joint);
    }
  }

  void Merge(const Joint& joint) {
    const auto [kept, other] = joint;
    if (!kept->Edge() || !other->Edge() || kept->Edge() == other->Edge() || !kept->OnlyPartner() ||
        !other->OnlyPartner() || !kept->Partner().Face() ||
        kept->Partner().Face() != other->Partner().Face())
      return;
    constexpr double kSmoothJoin = 1e-4;
    CDtkTopo_Vertex* vertex =
        JoinEdgePair({{kept->Edge(), other->Edge()}, {kept, other}}, kSmoothJoin);
    if (!vertex) return;
    kept->Edge()->Clear(EdgeFlag::kSelected);
    Drop(*other, other->Partner());
    m_solid->RemoveVertex(*vertex);
  }

  // The only two coedges of an edge, and that edge.
  void Drop(CDtkTopo_CoEdge& coedge, CDtkTopo_CoEdge& partner) {
    CDtkTopo_Edge& edge = *coedge.Edge();
    m_gone.insert({&coedge, &partner});
    Delete(coedge, partner);
    if (m_solid) m_solid->RemoveEdge(edge);
  }

  CDtkTopo_Face& m_face;
  CDtkTopo_Solid* m_solid;
  bool m_merges;
  std::unordered_set<const CDtkTopo_CoEdge*> m_gone;
};

}  // namespace

void Reclassify(CDtkTopo_Edge& edge) {
  if (const CDtkTopo_CoEdge* first = edge.GetCoEdge())
    ClassifyConvexity(edge, first, &first->Partner(), kSmoothSine);
}

void RemoveCancellingPairs(CDtkTopo_Wire& wire) {
  VisitJoints(wire, [](CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
    CDtkTopo_Edge* edge = next.Edge();
    if (previous.Edge() != edge || !previous.IsOppositeOnSamePCurve(next)) return false;
    Delete(previous, next);
    if (edge) Reclassify(*edge);
    return true;
  });
}

int RemovePartnerPairs(CDtkTopo_Wire& wire) {
  int count = 0;
  for (CDtkTopo_CoEdge* coedge = wire.CoEdges().First(); coedge;) {
    CDtkTopo_CoEdge *next = wire.CoEdges().Next(coedge), *partner = coedge->OnlyPartner();
    if (partner && partner->Wire() == &wire) {
      if (next == partner) next = wire.CoEdges().Next(next);
      Delete(*coedge, *partner);
      count += 2;
    }
    coedge = next;
  }
  return count;
}

int RemoveSeamPairs(CDtkTopo_Wire& wire, double tolerance) {
  const CDtk3d_Surf* surface = wire.Face() ? wire.Face()->Surface() : nullptr;
  if (!surface || !surface->HasSeam() || wire.CountCoEdgesWithCurve() < wire.CountCoEdges())
    return 0;
  const CDtk2d_Box box = wire.GetUVBox();
  int count = 0;
  for (const Along fixed : kBothDirections) {
    if (!surface->Range(fixed).HasSeam()) continue;
    CoEdges sides;
    for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
      if (RunsAlongSeam(coedge, *surface, fixed)) sides.push_back(&coedge);
    }
    count += RemoveSeamPairs(sides, GoesRound(box, *surface, fixed), tolerance);
  }
  return count;
}

void ResolveEdgePairs(CDtkTopo_Wire& wire, DistanceTest test) {
  std::unordered_map<const CDtkTopo_Edge*, CoEdges> usesOf;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (coedge.Edge()) usesOf[coedge.Edge()].push_back(&coedge);
  }
  for (auto& [edge, uses] : usesOf) ResolvePairs(uses, test);
}

std::unique_ptr<CDtkTopo_Wire> SplitOffUnflagged(CDtkTopo_Wire& wire, uint32_t mask) {
  std::unique_ptr<CDtkTopo_Wire> rest;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (coedge.HasAll(mask)) continue;
    if (!rest) rest = std::make_unique<CDtkTopo_Wire>(wire.Face()->Model(), WireFlag::kReversed);
    rest->AddCoEdge(wire.RemoveCoEdge(coedge));
  }
  return rest;
}

void RemoveSlitEdges(CDtkTopo_Face& face, EdgesAtSlits edges) { SlitRemoval(face, edges).Run(); }

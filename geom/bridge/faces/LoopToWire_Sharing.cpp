// The new coedge joins those of other faces on its edge. An edge holds two: when three or more
// loops use one, it gets twins.
#include "cdtk/faces/EdgePairing.h"
#include "geom/bridge/faces/LoopToWire.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace {

constexpr size_t kManifold = 2, kDoubled = 4;  // uses of an edge

CDtkTopo_Edge* TwinOf(const CDtkTopo_Edge& edge) {
  CDtkTopo_Edge& next = edge.NextSameEdge();
  return &next == &edge ? nullptr : &next;
}

bool LiesWithin(const CDtkTopo_Edge& edge, const CDtkTopo_Face& face) {
  const auto uses = edge.GetAdjacentFaces();
  return uses && uses->front().face == &face && uses->back().face == &face;
}

bool Touches(const CDtkTopo_Edge& edge, const CDtkTopo_Face& face) {
  const auto uses = edge.GetAdjacentFaces();
  return uses && (uses->front().face == &face || uses->back().face == &face);
}

}  // namespace

std::unique_ptr<CDtkTopo_CoEdge> LoopToWire::MakeCoEdge(const Use& use, CDtkTopo_Edge* edge,
                                                        const PCurve& pcurve) const {
  if (pcurve) pcurve->SetPeriods(Surface().GetPeriods());
  auto coedge =
      std::make_unique<CDtkTopo_CoEdge>(edge, pcurve, CoEdgeFlag::kActive | CoEdgeFlag::kInLoop);
  coedge->Set(CoEdgeFlag::kReversed, use.reversed);
  coedge->sourceEntityId = static_cast<int32_t>(use.source->GetID());
  return coedge;
}

void LoopToWire::AddToWire(const Use& use) {
  const Room room = FindRoom(use);
  if (!room.edge) return Face().Set(FaceFlag::kToRework);
  const CDtkTopo_CoEdge* first = use.edge->GetCoEdge();
  const bool isSeam = Has(kUVCurveMode) && !room.isSplit && first && first->Wire() == m_loop.wire;
  auto coedge = MakeCoEdge(use, room.edge, use.pcurve);
  if (isSeam) coedge->Set(CoEdgeFlag::kReversed, !first->IsReversed());
  m_loop.wire->AddCoEdge(std::move(coedge));
  if (room.isSplit && TwinOf(*use.edge)) SeparateFaces(use);
}

// No edge for a third use by the same face.
LoopToWire::Room LoopToWire::FindRoom(const Use& use) {
  CDtkTopo_Edge& edge = *use.edge;
  if (Has(kKeepNonManifoldEdges) || !use.sourceEdge) return {&edge, false};
  const size_t uses = use.sourceEdge->GetNumCoedges();
  const bool isFull = edge.CountCoEdges() == kManifold;
  bool isSplit = uses == kDoubled && !Has(kUVCurveMode);
  if (uses <= kManifold || edge.IsUnused()) return {&edge, isSplit};
  if (uses >= kDoubled || isFull) {
    edge.Set(EdgeFlag::kBranching);
    isSplit = true;
  }
  if (!isSplit || (!isFull && edge.GetCoEdge()->IsReversed() != use.reversed))
    return {&edge, isSplit};
  if (CDtkTopo_Edge* twin = TwinOf(edge)) return {twin, true};
  if (isFull && uses < kDoubled && Touches(edge, Face())) return {nullptr, true};
  return {&MakeTwin(edge, *use.sourceEdge,
                    uses < kDoubled ? uint32_t{VertexFlag::kAtBranchingEdge} : 0),
          true};
}

CDtkTopo_Edge& LoopToWire::MakeTwin(CDtkTopo_Edge& edge, const Dtk_Edge& source,
                                    uint32_t vertexFlags) {
  const auto copyOf = [&](const CDtkTopo_Vertex* vertex) -> CDtkTopo_Vertex* {
    if (!vertex) return nullptr;
    CDtkTopo_Vertex& copy = Solid().MakeVertex(vertex->Point());
    copy.flags = vertex->flags | vertexFlags;
    copy.sourceEntityId = vertex->sourceEntityId;
    copy.tolerance = vertex->tolerance;
    return &copy;
  };
  CDtkTopo_Vertex* start = copyOf(edge.StartVertex());
  CDtkTopo_Vertex* end = edge.EndVertex() == edge.StartVertex() ? start : copyOf(edge.EndVertex());
  CDtkTopo_Edge& twin =
      Solid().MakeEdge(start, end, edge.Curve() ? edge.Curve()->Clone() : nullptr, edge.flags);
  twin.sourceEntityId = static_cast<int32_t>(source.GetID());
  if (const Dtk_Result<double> tolerance = source.GetTolerance()) twin.tolerance = *tolerance;
  edge.LinkSameEdge(twin);
  return twin;
}

void LoopToWire::SeparateFaces(const Use& use) {
  CDtkTopo_Edge &edge = *use.edge, &twin = *TwinOf(edge);
  const bool isFull = edge.CountCoEdges() == kManifold;
  if (isFull && twin.CountCoEdges() == kManifold) {
    CDtk_RepairEdgePairing(edge, twin);
    const CDtkTopo_Edge* slit = LiesWithin(edge, Face())   ? &edge
                                : LiesWithin(twin, Face()) ? &twin
                                                           : nullptr;
    if (!slit) return;
    for (CDtkTopo_CoEdge* coedge : slit->CoEdges()) coedge->Wire()->RemoveCoEdge(*coedge);
    Face().Set(FaceFlag::kToRework);
    return;
  }
  // Each of three faces gets an edge of its own.
  CDtkTopo_Edge& shared = isFull ? edge : twin;
  if (use.sourceEdge->GetNumCoedges() >= kDoubled || shared.CountCoEdges() != kManifold) return;
  CDtkTopo_Edge& third = MakeTwin(shared, *use.sourceEdge, VertexFlag::kAtBranchingEdge);
  CDtkTopo_CoEdge& moved = *shared.GetCoEdge();
  moved.DetachFromEdge();
  moved.SetEdge(&third);
  dtk_TraceMessage(" Warning : Link unstitched between 3 faces");
}

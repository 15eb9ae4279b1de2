#include "geom/bridge/faces/CoedgeChain.h"

#include <algorithm>

#include "cdtk/topology/CDtkTopo_Face.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace {

std::vector<CDtkTopo_CoEdge*> Gather(CDtkTopo_CoEdge& from, LoopSide side) {
  std::vector<CDtkTopo_CoEdge*> coedges{&from};
  const CDtkTopo_Wire& wire = *from.Wire();
  const bool forwards = side == LoopSide::kAfter;
  const CDtkTopo_CoEdge* stop = forwards ? wire.GetLastCoEdge() : wire.GetFirstCoEdge();
  while (from.Has(CoEdgeFlag::kPiece) && coedges.back() != stop) {
    CDtkTopo_CoEdge& next =
        forwards ? wire.GetNextCoEdge(*coedges.back()) : wire.GetPreviousCoEdge(*coedges.back());
    if (next.sourceEntityId != from.sourceEntityId) break;
    coedges.push_back(&next);
  }
  if (!forwards) std::ranges::reverse(coedges);
  return coedges;
}

CoedgeChain ChainOf(std::vector<CDtkTopo_CoEdge*> coedges) {
  CoedgeChain chain{std::move(coedges), {}, {}};
  chain.UpdateEnds();
  return chain;
}

bool HasPartnerOfSameSense(const CDtkTopo_CoEdge& coedge) {
  return !coedge.IsAlone() && coedge.RunsLikePartner();
}

void MoveToCopyOfEdge(CDtkTopo_CoEdge& coedge, CDtkTopo_Solid& solid) {
  CDtkTopo_Edge& edge = *coedge.Edge();
  CDtkTopo_Edge& copy = solid.AddEdge(edge.Copy());
  edge.Set(EdgeFlag::kSplitApart);
  copy.Set(EdgeFlag::kSplitApart);
  coedge.DetachFromEdge();
  coedge.SetEdge(&copy);
}

}  // namespace

CoedgeChain CoedgeChain::StartingWith(CDtkTopo_CoEdge& first) {
  return ChainOf(Gather(first, LoopSide::kAfter));
}

CoedgeChain CoedgeChain::EndingWith(CDtkTopo_CoEdge& last) {
  return ChainOf(Gather(last, LoopSide::kBefore));
}

bool CoedgeChain::IsClosedConic() const {
  const CDtk3d_Curve* curve = First().Curve();
  return IsSingle() && curve && curve->IsClosed() && curve->Kind() <= CDtk3d_Kind::kEllipse;
}

void CoedgeChain::UpdateEnds() {
  start = First().GetStartPoint2d();
  end = Last().GetEndPoint2d();
}

void CoedgeChain::Shift(const Dtk_2ddir& vector) {
  for (CDtkTopo_CoEdge* coedge : coedges) {
    if (coedge->PCurve()) coedge->EditPCurve()->Translate(vector);
  }
  start += vector;
  end += vector;
}

void CoedgeChain::Reverse(CDtkTopo_Solid& solid, SameSensePartner rule) {
  CDtkTopo_Wire& wire = *First().Wire();
  wire.ReverseChain(Last(), First());
  std::ranges::reverse(coedges);
  std::swap(start, end);
  for (CDtkTopo_CoEdge* coedge : coedges) {
    coedge->ToggleReversed();
    if (!coedge->Edge() || !HasPartnerOfSameSense(*coedge)) continue;
    CDtkTopo_CoEdge& partner = coedge->Partner();
    if (partner.Wire() != &wire || rule == SameSensePartner::kLeave) {
      MoveToCopyOfEdge(partner, solid);
    } else if (rule == SameSensePartner::kTurnInLoop) {
      partner.ToggleReversed();
    } else {
      wire.RemoveCoEdge(partner);
      dtk_TraceMessage(" Warning : Delete invalid duplicated coedege ");
    }
  }
}

void TurnOnCopyOfEdge(CDtkTopo_CoEdge& coedge, CDtkTopo_Solid& solid) {
  coedge.ToggleReversed();
  if (HasPartnerOfSameSense(coedge)) MoveToCopyOfEdge(coedge, solid);
}

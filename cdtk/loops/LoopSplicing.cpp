#include "cdtk/loops/LoopSplicing.h"

#include <algorithm>

void SpliceLoop(CDtkTopo_CoEdge& neighbour, LoopSide side, CDtkTopo_CoEdge& nearest) {
  CDtkTopo_Wire &wire = *neighbour.Wire(), &other = *nearest.Wire();
  std::vector<CDtkTopo_CoEdge*> moved = other.Loop();
  if (side == LoopSide::kBefore) std::ranges::reverse(moved);
  std::ranges::rotate(moved, std::ranges::find(moved, &nearest));
  CDtkTopo_CoEdge* beside = &neighbour;
  for (CDtkTopo_CoEdge* coedge : moved)
    beside = &wire.AddCoEdge(other.RemoveCoEdge(*coedge), side, *beside);
}

// Putting one loop into another.
#pragma once

#include "cdtk/topology/CDtkTopo_Wire.h"

// All coedges of another wire come to stand on that side of the neighbour, the nearest one right
// beside it, and keep their order and senses. The other wire is left empty.
void SpliceLoop(CDtkTopo_CoEdge& neighbour, LoopSide side, CDtkTopo_CoEdge& nearest);

// Places where a loop runs out along an edge and straight back along another one.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// What runs out and back goes; the longer of two such edges is cut first. The faces on its far
// sides then share one edge. The lengths say how far the two may lie apart. A loop of one or three
// coedges keeps its spikes.
void RemoveSpikes(CDtkTopo_Wire& wire, double shortestEdge, double tolerance);
// The same for all loops. Those of which nothing is left go.
void RemoveWireSpikes(CDtkTopo_Face& face, double shortestEdge, double tolerance);

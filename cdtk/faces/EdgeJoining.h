// Edges that go on smoothly at a vertex where nothing else ends become one, if they lie between the
// same two faces.
#pragma once

#include <array>

#include "cdtk/topology/CDtkTopo_Solid.h"

// The tolerance is one on the sine between the edges. Below 0.005, edges are only joined with their
// like. The classes of the edges have to be known.
void MergeEdges(CDtkTopo_Solid& solid, double tolerance);

// Two edges with their coedges on one face. The first edge takes the whole length, and the vertex
// that they shared is returned: that, the second edge and its coedges are the caller's to delete.
// Null, and nothing changed, when they don't make one edge.
struct EdgePair {
  std::array<CDtkTopo_Edge*, 2> edges;
  std::array<CDtkTopo_CoEdge*, 2> coedges;
};
CDtkTopo_Vertex* JoinEdgePair(const EdgePair& pair, double tolerance);

// Edges after their faces have come together: coincident vertices merge, and edges are classified,
// cleaned up and named by source ids.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// How the faces come into shells.
enum class ShellOrder {
  kKeep,
  kByOppositeUse,   // where two faces use an edge the same way, it and their shells part
  kConnectedFirst,  // the same, after all faces were put together by their edges
  kOpenOnesApart,   // what hangs on closed shells leaves them
};

struct EdgeConsolidation {
  ShellOrder shells = ShellOrder::kKeep;
  bool mergesEdges = false;
  bool mergesFaces = false;  // neighbours on one plane
  double tolerance = 0.0001;
};
void ConsolidateEdges(CDtkTopo_Solid& solid, const EdgeConsolidation& how);

// Where two coedges of an edge run the same way, one gets an edge of its own. Returns how many did.
int SeparateSameSenseCoEdges(CDtkTopo_Solid& solid);
// Edges between two loops lose their ids. The others keep theirs, or get that of their face with a
// new second half.
void AssignEdgeSourceIds(CDtkTopo_Solid& solid);

// Two edges that lie on each other, each between two faces, may have been sewn crosswise.
#pragma once

#include "cdtk/topology/CDtkTopo_Edge.h"

// Exchanges a coedge of each, so that an edge joins faces which follow each other around it. Both
// have two coedges; their curves may run opposite ways.
void CDtk_RepairEdgePairing(CDtkTopo_Edge& edge, CDtkTopo_Edge& other);

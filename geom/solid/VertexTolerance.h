// Every vertex gets a tolerance that covers the ends of its edges, every edge one that its vertices
// cover.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// The spheres at the two ends of an edge don't overlap afterwards. An edge shorter than 0.05 that
// would need that, and is small beside its faces, collapses into one vertex.
void FitVertexTolerances(CDtkTopo_Solid& solid);

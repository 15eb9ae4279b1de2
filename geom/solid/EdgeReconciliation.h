// An edge's curve and its pcurves on both faces, made to agree.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Where a NURBS edge runs along u or v of a surface, curve and pcurves become exact. Where the two
// pcurves of an edge lie more than 0.05 apart in space, one of them is made anew from the other,
// and curve and vertices follow. Only edges with a flag of the mask are looked at, for 0 all. Faces
// and edges lose kVisited.
void FixEdgePCurves(CDtkTopo_Solid& solid, uint32_t mask, double tolerance);

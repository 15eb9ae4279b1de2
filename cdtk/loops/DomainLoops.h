// Loops along the boundary of a closed surface's domain.
#pragma once

#include "cdtk/loops/LoopClassification.h"
#include "cdtk/loops/LoopRebuilding.h"

// One coedge along fixed = value, over the natural bounds. Edges and vertices join the face's
// solid; without one there is no edge.
void AddIsoLoop(CDtkTopo_Face& face, Along fixed, double value, uint32_t coedgeFlags = 0);
// Two of them on one edge, for the two sides of a seam. The second runs against the first.
void AddIsoSeam(CDtkTopo_Face& face, Along fixed, double value, double otherSide, bool reversed);

// Adds what loops that close only across a seam, or enclose the wrong side, need to bound the face;
// on spheres, tori, cones, surfaces of revolution and NURBS surfaces. True when it did, or when it
// turned the face instead, as kRetrim allows. The status tells which seams are still to be cut.
bool RetrimAgainstDomain(CDtkTopo_Face& face, LoopModes mode, LoopStatus& status);

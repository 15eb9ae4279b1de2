// The loops of a solid's faces, rebuilt and rid of what bounds nothing.
#pragma once

#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

// Faces with a flag of the mask are rebuilt. With kRetrim, small gaps that are left are closed, and
// the other faces lose their spikes and are turned by their areas. With kBridgeLoosely, a face of
// two or three edges that encloses nothing loses its loop, and its neighbours come to share an
// edge. In the end every surface gets the ranges of its face.
//
// Returns how many faces were rebuilt and have no gap.
int RebuildFaceLoops(CDtkTopo_Solid& solid, uint32_t mask, LoopModes options, double tolerance);

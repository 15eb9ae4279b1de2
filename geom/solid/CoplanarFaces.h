// Neighbours on one plane become one face.
#pragma once

#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

// Faces that look the same way, lie on planes within the tolerance (at most 0.01) and have a flag
// of the mask; all for 0. The first of them stays, with its loops rebuilt. So do faces that are
// linked as one, whatever they lie on.
void MergeCoplanarFaces(CDtkTopo_Solid& solid, LoopModes mode, uint32_t faceMask, double tolerance);

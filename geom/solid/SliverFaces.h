// Faces narrower than the tolerance go, and their neighbours close the gap.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Looks at faces with a single loop of two or three edges and an area below 1 in (u, v). The last
// face of a solid stays. Vertices move by half the tolerance at most, and curves stay as they are.
void RemoveSliverFaces(CDtkTopo_Solid& solid, double tolerance);

// Notes a face whose two sides lie on each other in space, with nothing but a gap between them.
void NoteIfWithoutArea(const CDtkTopo_Face& face);

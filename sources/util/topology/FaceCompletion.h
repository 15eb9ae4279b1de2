// Makes the curves that a face lacks from those that it has, within 0.001. Curves that are there
// stay, and a coedge whose curve can't be made stays without one.
#pragma once

#include "sources/util/Handles.h"

// Curves in space, from those in (u, v). A coedge without edge gets one, with vertices and their
// points. Where the curve would be a single point, as at a pole, there is none.
void Dtk_CompleteFaceEdgeCurves(const Dtk_Face& face);

// Curves in (u, v), from those in space. On a closed surface each goes on where the one before it
// ends, so the two uses of a seam lie a period apart. A coedge at a pole gets the line between its
// neighbours.
void Dtk_CompleteFaceUVCurves(const Dtk_Face& face);

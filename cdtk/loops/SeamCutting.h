// Loops that cross the seam of their surface are cut there, and closed along it.
#pragma once

#include "cdtk/loops/LoopClassification.h"
#include "cdtk/loops/LoopRebuilding.h"

// kStillOpen also when the face is left without loops. New shapes join the solid, and without one
// nothing can be cut.
LoopState CutLoopsAtSeams(CDtkTopo_Face& face, CDtkTopo_Solid* solid, LoopStatus status,
                          double tolerance);

// The new coedges wait in the face's separate wire. With kMadeOnly, all other coedges but those of
// earlier seams are deleted first.
enum class SeamInput { kAllCoEdges, kMadeOnly };
void InsertSeamEdges(CDtkTopo_Face& face, CDtkTopo_Solid* solid, SeamInput input, LoopStatus status,
                     double tolerance);

// Changes the surface's parameters so that the seam lies at the value. Returns where it lies in the
// new ones; the value itself when the surface can't do that.
double MoveSeamTo(CDtkTopo_Face& face, Along fixed, double value);

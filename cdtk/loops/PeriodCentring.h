// Seams go where the loops aren't, and of loops that go round the surface one becomes the outer
// one. Surfaces turn or get other knots, and the pcurves follow: nothing moves in space.
#pragma once

#include "cdtk/loops/LoopClassification.h"

// With 0 or kAny, the face is centred between its seams if it fills less than `ratio` of the
// period; with kAny, one on a NURBS surface that fills more than one and a half gets kInvalidLoops.
// With the status of loops that were classified, those that close only across a seam are brought
// together, and NURBS surfaces are cut or get their seam elsewhere.
void CentreInPeriod(CDtkTopo_Face& face, LoopStatus status, double ratio);

// Turns and moves the loops, so that the face lies between the two that close only across a seam.
// All others there become holes.
void CloseSeamLoops(CDtkTopo_Face& face);
// The same for loops that run from pole to pole. The surface's ranges become the box of the loops.
void RepairPoleLoops(CDtkTopo_Face& face);

// A loop passes well through a pole of a NURBS surface only when it has a vertex there.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Cuts one edge that passes a pole within the tolerance, at least the margin inside its range.
// Nothing happens when an edge of the face ends at a pole already.
void SplitEdgeAtPole(CDtkTopo_Face& face, double parameterMargin, double tolerance);

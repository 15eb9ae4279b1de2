// Other parameters for a face that stays where it is: its surface is turned about its own axis, or
// its profile along itself, and all pcurves follow.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// What had the value comes to lie at 0. False, and nothing changed, where the surface can't turn
// that way: along straight lines, on NURBS curves and surfaces, and round a tube that ends on its
// axis. The surface's ranges keep their numbers, and an arc as profile becomes a whole turn.
bool MoveParameterOrigin(CDtkTopo_Face& face, Along along, double value);

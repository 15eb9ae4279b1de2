// Edges that wind round a surface many times, cut where they pass its seam. Whoever then cuts the
// face there finds them in pieces of one turn, and no longer searches and copies the whole edge for
// each of its turns.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// At `seam` and whole periods from there. Edges of a few turns stay whole. New shapes join the
// solid.
void CutWindingEdges(CDtkTopo_Face& face, CDtkTopo_Solid& solid, Along fixed, double seam);

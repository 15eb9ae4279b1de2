// Whether loops cross themselves or each other in (u, v). Only coedges with kInLoop count. Where
// they do cross, their edges are cut, so that the loops can be rebuilt; the wires get kCrossing.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// True for a loop free of crossings that hasn't kCrossing from before. Neighbours that run out and
// back over one pcurve go first, and those that overshoot their corner are shortened. The tolerance
// is at least 0.001.
bool CheckSelfIntersection(CDtkTopo_Wire& wire, double tolerance);
// True when the two don't cross. Touching counts as crossing.
bool CheckWireIntersection(CDtkTopo_Wire& wire, CDtkTopo_Wire& other, double tolerance);

// The same for the loops of a face that have kInLoops. False for a face with kCrossingLoops, which
// it gets here, and where there is nothing to check: without loops, for the second also with one.
// The first makes one loop of those that share a vertex.
bool CheckWireSelfIntersections(CDtkTopo_Face& face, double tolerance);
bool CheckWireIntersections(CDtkTopo_Face& face, double tolerance);

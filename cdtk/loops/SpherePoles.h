// A pcurve has no place for an edge that runs through a pole of its sphere.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Turns the wire's sphere until none of its edges does; the pcurves are left to the caller, who
// renews them. Before the first turn, coedges that have no pcurve and lie far off the sphere are
// deleted. True when the sphere was turned.
bool FixSpherePoles(CDtkTopo_Wire& wire, double parameterTolerance);

// Faces around a vertex follow each other from edge to edge. Where they form several such fans,
// each gets a vertex of its own.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Also where two edges lie on each other without being one. First, loops of one face that touch in
// a vertex are merged.
void SplitNonManifoldVertices(CDtkTopo_Solid& solid);

// A vertex that the loop passes twice, once it has jumped to another place in (u, v), is split if
// one of the passes runs along smooth edges.
void SplitPinchedVertices(CDtkTopo_Wire& wire);

// Faces that go all the way round, and edges that end where they start, are cut.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Returns how many faces were made. A face that can't be cut is named in the log file.
int SplitPeriodicFaces(CDtkTopo_Solid& solid, double tolerance);

// These two return how many closed edges were cut, each in the middle of its range.
int SplitClosedEdges(CDtkTopo_Solid& solid);
// Looks at polynomial NURBS curves of order 3 and more. First it smooths away inner knots that occur
// as often as the degree, where the curve has no real corner, also in pcurves. Other edges are cut
// when a pcurve closes with a corner.
int FixNurbsEdges(CDtkTopo_Solid& solid);

// Moving the seam of a face's surface to another place on it. Nothing moves in space. Each answers
// false, and changes nothing, where there is no seam that it could move.
#pragma once

#include "cdtk/faces/ParameterOrigin.h"

// Turns the surface (see MoveParameterOrigin) until the box of the pcurves lies in the middle
// between two seams.
bool CentreBetweenSeams(CDtkTopo_Face& face, Along along);

// For periodic NURBS surfaces and profiles. The knots begin at t, or at a knot next to it; t lies
// between the old ends. Points keep their parameters, but for whole periods.
bool MoveNurbsSeam(CDtkTopo_Face& face, Along along, double t);
// The knots of a NURBS surface begin at 0 afterwards, and the pcurves follow.
bool StartKnotsAtZero(CDtkTopo_Face& face, Along along);

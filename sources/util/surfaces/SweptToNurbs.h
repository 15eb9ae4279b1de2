// NURBS forms of what is straight along v: planes, extrusions and ruled surfaces.
#pragma once

#include "sources/util/Handles.h"

// Gives both curves the same degree and knots, the second one in the range of the first. Their
// shapes stay. dtkErrorCannotCompute when a knot can't be inserted.
int Dtk_MakeCompatibleNurbsCurves(Dtk_NurbsCurve& first, Dtk_NurbsCurve& second);

// Curves without weights, for those who can't use them.
#pragma once

#include "sources/util/Handles.h"

// A cubic NURBS curve within the tolerance of the curve as trimmed, at the same parameters as its
// NURBS form, with a copy of its attribute set. Null when the curve has no such form.
Dtk_NurbsCurvePtr Dtk_ApproximateNonRational(const Dtk_Curve& curve, double tolerance);

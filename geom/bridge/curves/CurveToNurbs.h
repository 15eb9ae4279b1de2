// Curves of the model as NURBS curves, through the geometry library.
#pragma once

#include "sources/util/curves/Dtk_NurbsCurve.h"

// A cubic within the tolerance. It starts and ends at the curve's own parameters, and shares its
// attribute set. Null for an unbounded curve, and when there is no such form.
Dtk_NurbsCurvePtr Dtk_CurveToNurbsViaCDtk(const Dtk_CurvePtr& curve, double tolerance);

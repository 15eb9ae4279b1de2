// NURBS forms of conics and of circles on surfaces.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

// How many polynomial pieces an ellipse of that size needs over so many radians.
int Dtk_ConicSegmentCount(double radius, const Dtk_Range& range);

// A polynomial curve of degree 5 through 3 n + 3 points of the given one, at the same parameters:
// n pieces of equal length over the rising range. Where its ends meet, they do so smoothly.
Dtk_NurbsCurvePtr Dtk_InterpolateCurve(const Dtk_Curve& curve, const Dtk_Range& range,
                                       int segments);

// The ellipse as trimmed, exactly. The form runs over the same angles, at another speed.
Dtk_NurbsCurvePtr Dtk_EllipseToRationalNurbs(const Dtk_Ellipse& ellipse);

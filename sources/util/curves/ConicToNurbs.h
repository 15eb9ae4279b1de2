// NURBS forms of conics and of circles on surfaces.
#pragma once

#include <vector>

#include "sources/util/curves/Dtk_Curve.h"

// How many polynomial pieces an ellipse of that size needs over so many radians.
int Dtk_ConicSegmentCount(double radius, const Dtk_Range& range);

// The last point becomes the first, and the points next to that seam come to lie opposite each
// other.
void Dtk_CloseSmoothly(Dtk_NurbsCurve& form);

// A polynomial curve of degree 5 through 3 n + 3 points of the given one, at the same parameters:
// n pieces of equal length over the rising range. Where its ends meet, they do so smoothly.
Dtk_NurbsCurvePtr Dtk_InterpolateCurve(const Dtk_Curve& curve, const Dtk_Range& range,
                                       int segments);

// Where a conic is interpolated, for a surface that has it as its profile.
struct Dtk_ConicInterpolation {
  int segments = 0;
  std::vector<double> parameters;  // 3 n + 3
  std::vector<double> knots;       // in full, of degree 5
};

// For the range times the scale. Without a number of segments the conic's size decides; hyperbolas
// and parabolas get twice as many. dtkErrorNullPointer for null, dtkTypeNotSupported for no conic.
Dtk_Result<Dtk_ConicInterpolation> Dtk_ConicInterpolationSetup(const Dtk_Curve* conic,
                                                               const Dtk_Range& range,
                                                               double scale = 1, int segments = 0);

// The ellipse as trimmed, exactly. The form runs over the same angles, at another speed.
Dtk_NurbsCurvePtr Dtk_EllipseToRationalNurbs(const Dtk_Ellipse& ellipse);

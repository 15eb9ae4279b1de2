#pragma once

#include <optional>

#include "numeric/BSpline.h"
#include "numeric/CubicSpline.h"

// The B-spline that has just as many points as the samples set conditions: a line for two, a
// parabola for three, else a cubic. Closed samples without tangents add two conditions, the same
// first and second derivative at both ends. The knots are the parameters, double where each has a
// tangent; open samples without tangents get means of parameters.
//
// The samples must be in order, with two points at least and one of the usual numbers of tangents.
// Nothing comes back when a pivot or the determinant of the system is below 1e-13. Time and memory
// grow with the number of points.
std::optional<BSpline> SplineByCollocation(const SplineSamples& samples);

#pragma once

#include "numeric/BSpline.h"

// An arc of the unit circle as a rational curve of degree 2, with the points (w*x, w*y, w). It runs
// counter-clockwise from the angle `start` over `sweep` > 0 (radians) in `pieces` equal parts, each
// of less than half a turn. The knots are the angles at which the parts begin and end, and the
// weights are 1 there. After a whole turn the last point equals the first one exactly.
//
// An ellipse comes out when each point (w*x, w*y, w) becomes w*x * p + w*y * q + w * centre.
BSpline RationalArc(double start, double sweep, int pieces);

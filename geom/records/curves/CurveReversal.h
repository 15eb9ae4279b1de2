// Turning curves round in place: the same points, passed from the other end. A curve underneath
// that has other holders is copied first, so they see no change.
#pragma once

#include "geom/records/CurveRecords.h"

namespace records {

// The point that had the parameter t has L - t afterwards. L is pi for a circle, 2 pi for an
// ellipse, 0 for a hyperbola or parabola, the last knot for a B-spline, and else the sum of the
// ends of the range.
void reverse_curve(curve_entity& curve);
void reverse_trimmed_curve(trimmed_curve& curve);  // its sense flag stays
// The order of the segments, and if asked their curves too.
void reverse_composite_curve(segment_list& chain, bool reverse_segments);

// Knots on [a, b] come to lie on [0, b - a].
void reverse_uniform_curve(uniform_curve& curve);
void reverse_quasi_uniform_curve(quasi_uniform_curve& curve);
void reverse_bezier_curve(bezier_curve& curve);
void reverse_b_spline_curve_with_knots(b_spline_curve_with_knots& curve);
void reverse_rational_b_spline_curve(rational_b_spline_curve& curve);
void reverse_rational_b_spline_curve_with_knots(rational_b_spline_curve_with_knots& curve);

}  // namespace records

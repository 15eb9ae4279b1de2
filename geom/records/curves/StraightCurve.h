// Lines and polylines as B-splines of degree 1, and curves that are straighter than they say.
// A curve that runs back along its own line doesn't count as straight.
#pragma once

#include "geom/records/conversion/GeneralForm.h"

namespace records {

// Without a header. The line's knots are 0 and 1, and each point of the polyline has its index.
nurbs_curve_ptr line_to_b_spline(const line& curve);
nurbs_curve_ptr polyline_to_b_spline(const polyline& curve);  // null for fewer than two points
// Degree and points only.
void polyline_to_b_spline_points(const polyline& curve, b_spline_curve_block& filled);
// The straight way from one point to the other, over a rising range.
nurbs_curve_ptr segment_to_b_spline(const Dtk_pnt& from, const Dtk_pnt& to,
                                    const Dtk_Range& range = {0, 1});

// The vector follows, and `pnt`, if there is one, comes to lie at the start.
void set_line_ends(line& curve, const Dtk_pnt& start, const Dtk_pnt& end);

// Leaves a general B-spline its two ends, if its control points are collinear (points_collinear).
bool straighten_b_spline_curve(curve_entity& curve, double tolerance);
// The same within 1e-4 for one of more than 5,000 points, also under trims, which keep their
// places.
void simplify_straight_b_spline(curve_entity& curve);

// Of a run of collinear points, every second one goes.
void remove_collinear_polyline_points(polyline& curve, double tolerance);
bool insert_polyline_point(polyline& curve, const Dtk_pnt& p,
                           size_t index);  // false beyond the end

}  // namespace records

// Taking knots out of B-spline records where the shape doesn't need them. Weights go with their
// points, a knot without copies leaves the list, and a record whose counts don't fit stays as it
// is.
#pragma once

#include <span>

#include "geom/records/SurfaceRecords.h"

namespace records {

// Both remove the inner knot within 1e-7 of u up to `count` times, and answer how often they did.
// The tolerance holds for each weighted coordinate of a control point, and for its weight, both as
// parts of that weight.
int remove_b_spline_knot(rational_b_spline_curve_with_knots& curve, double u, int count,
                         double tolerance);
// No control point moves by more than 1e-4.
int remove_curve_knot(b_spline_curve_with_knots& curve, double u, int count);

// For each distinct knot of one direction: the multiplicity wanted, and its place in a
// parametrisation of the caller's choice.
struct knot_targets {
  std::span<const int> multiplicities;
  std::span<const double> knots;
};
enum class knot_reduction {
  done = 0,  // the only one that changes the surface
  bad_input = 1,
  disagreement_in_u = 2,  // these two are reported
  disagreement_in_v = 3,
  nothing_removed = 4,
};
// For the two kinds of B-spline surface that have knots. The parameter range stays.
knot_reduction reduce_surface_knots(entity& surface, const knot_targets& u, const knot_targets& v);

// Drops a first and a last span that is shorter in parameter than the tolerance, unless the curve
// goes anywhere in it. End points and range stay. For clamped curves.
void remove_short_end_spans(rational_b_spline_curve_with_knots& curve, double tolerance);

}  // namespace records

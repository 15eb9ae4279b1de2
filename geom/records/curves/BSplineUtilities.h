// Small questions to B-spline records, and changes that keep their shape.
#pragma once

#include "geom/records/SurfaceRecords.h"

namespace records {

// The line from the first control point to the last, if all legs point the same way within 1e-8.
std::shared_ptr<line> b_spline_as_line(const b_spline_curve_block& curve);
// For the general form, also under trims, which are not applied.
std::shared_ptr<line> curve_as_line(const curve_entity& curve);

// Also under trims, offsets, and at the head of a chain.
bool surface_has_revolution_basis(const surface_entity& surface);

// With the knots that the kind implies. Null where the counts don't fit it.
std::shared_ptr<b_spline_curve_with_knots> quasi_uniform_curve_to_b_spline_with_knots(
    const quasi_uniform_curve& source);
std::shared_ptr<b_spline_surface_with_knots> bezier_surface_to_b_spline_with_knots(
    const bezier_surface& source);
std::shared_ptr<b_spline_surface_with_knots> quasi_uniform_surface_to_b_spline_with_knots(
    const quasi_uniform_surface& source);
std::shared_ptr<b_spline_surface_with_knots> uniform_surface_to_b_spline_with_knots(
    const uniform_surface& source);

// Exchanges u and v. False, and the surface unchanged, when its rows differ in length.
bool transpose_b_spline_surface(rational_b_spline_surface_with_knots& surface);

// A bilinear patch of the plane that reaches well beyond the box. Null for a plane without normal.
std::shared_ptr<rational_b_spline_surface_with_knots> plane_to_b_spline_patch(const plane& source,
                                                                              const Dtk_pnt& low,
                                                                              const Dtk_pnt& high);

}  // namespace records

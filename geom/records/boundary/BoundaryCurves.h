// The boundaries of a curve-bounded surface as composite curves, in space or in the parameter
// plane. The results share their curves with the surface, or are one of its own composites. Null
// where the boundary doesn't exist or has no such curves.
#pragma once

#include "geom/records/SetRecords.h"

namespace records {

using composite_ptr = std::shared_ptr<composite_curve>;

int boundary_count(const curve_bounded_surface& surface);
int inner_boundary_count(const curve_bounded_surface& surface);  // -1 without any boundary

// Segments of surface curves without a curve in space are left out; so are the outer boundary's
// pcurves. The index counts the inner boundaries.
composite_ptr outer_boundary_curve_3d(const curve_bounded_surface& surface);
composite_ptr inner_boundary_curve_3d(const curve_bounded_surface& surface, int index);

// With QUASIC_TO_BSPLINE, after split_quasi_uniform_segments.
composite_ptr outer_boundary_curve_2d(const curve_bounded_surface& surface);
composite_ptr inner_boundary_curve_2d(const curve_bounded_surface& surface, int index);

// A segment for each Bezier piece; the chain itself where nothing is to be split.
composite_ptr split_quasi_uniform_segments(const composite_ptr& chain);
// With the segments of composites in place of these; null where there are none to expand.
composite_ptr flatten_composite_curve(const composite_curve& chain);

// The items that hold the surface's own curves in the parameter plane.
std::vector<std::shared_ptr<representation_item>> parameter_curve_items(
    const boundary_curve& boundary);
// The select that the item holds, or a new one around its curve; null where it has no curve.
std::shared_ptr<curve_entity> curve_of_item(const representation_item& item);

}  // namespace records

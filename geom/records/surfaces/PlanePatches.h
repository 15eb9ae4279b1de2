// Square bilinear patches of a plane. Null for a plane without a placement.
#pragma once

#include "geom/records/conversion/GeneralForm.h"

namespace records {

// Over the rising range in both of the plane's coordinates, which are its parameters.
nurbs_surface_ptr plane_to_b_spline_surface(const plane& flat, const Dtk_Range& range);

// Its diagonal runs along that from a to b and is six times as long; its middle is twice as far
// from the plane's origin as theirs. The knots are 0 and 1.
nurbs_surface_ptr plane_square_patch(const plane& flat, const Dtk_pnt& a, const Dtk_pnt& b);

}  // namespace records

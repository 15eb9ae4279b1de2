// Trimmed curves as B-splines that run with their basis. Null where the basis has no form.
#pragma once

#include "geom/records/conversion/CurveToBSpline.h"

namespace records {

// The basis's exact form, cut. Trims that leave nothing of it, or less than 1e-8, give all of it.
nurbs_curve_ptr trimmed_curve_to_b_spline(const trimmed_curve& curve);

// Fitted (restrict_b_spline_curve), for a basis that is a line, polyline, conic, B-spline or
// parametric curve.
fitted_curve trimmed_curve_to_b_spline_tol(const trimmed_curve& curve,
                                           const fit_options& options = {});

// Moves a form of the replica's parent to where the replica has it, and hands it back.
nurbs_curve_ptr placed_like(const curve_replica& replica, nurbs_curve_ptr form);

}  // namespace records

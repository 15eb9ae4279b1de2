// Offset curves as B-splines, within 1e-6. A positive distance lies to the right of the basis, seen
// from the tip of the reference direction. Null for what can't be offset, and without a session.
#pragma once

#include "geom/records/CurveRecords.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace records {

// For a basis without corners.
std::shared_ptr<rational_b_spline_curve_with_knots> offset_curve_to_b_spline(
    const offset_curve_3d& curve);
// From a fit of the basis, and span by span where it can't be offset whole.
std::shared_ptr<rational_b_spline_curve_with_knots> offset_curve_to_b_spline_tol(
    const offset_curve_3d& curve);

// An arc leads round the outside of a corner; on its inside the two spans end where they cross.
// What neither closes is bridged by a straight piece. Fails with dtkErrorNullPointer.
Dtk_Result<Dtk_NurbsCurvePtr> offset_dtk_curve_by_spans(const Dtk_NurbsCurve& basis,
                                                        double distance, const Dtk_dir& reference);

}  // namespace records

// B-spline records cut by the kernel. A range is put in order and clipped to the knots; one that
// leaves all of the curve, or nothing, gives all of it. Cutting needs a session.
#pragma once

#include "geom/records/CurveRecords.h"

namespace records {

// Exact. Null when the kernel refuses the curve or the range.
std::shared_ptr<rational_b_spline_curve_with_knots> cut_in_kernel(
    const rational_b_spline_curve_with_knots& curve, double start, double end);

// Replaces a general B-spline basis by the trimmed part of its approximation with cubic spans.
// dtkErrorNullPointer, and no change, when that fails.
int trim_b_spline_basis(trimmed_curve& curve);
// That part as a new record; null also for any other kind of basis.
std::shared_ptr<rational_b_spline_curve_with_knots> trimmed_b_spline_curve_to_b_spline(
    const trimmed_curve& curve);

}  // namespace records

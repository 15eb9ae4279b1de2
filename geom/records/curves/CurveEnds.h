// Where a curve record begins and ends. dtkTypeNotSupported for a curve without ends, and for one
// that lacks a member. With a clear sense flag a trimmed curve begins at its second trim.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

Dtk_Result<Dtk_pnt> curve_start_point(const curve_entity& curve);
Dtk_Result<Dtk_pnt> curve_end_point(const curve_entity& curve);

// In each coordinate.
inline bool points_equal(const Dtk_pnt& a, const Dtk_pnt& b) { return a == b; }  // within 1e-8
inline bool points_equal_tol(const Dtk_pnt& a, const Dtk_pnt& b, double tolerance) {
  return a.IsEqual(b, tolerance);
}
inline constexpr auto& points_equal_within = points_equal_tol;

}  // namespace records

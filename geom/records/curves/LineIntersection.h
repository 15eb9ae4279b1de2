// Where two lines meet. Lines have no ends here.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

inline constexpr int kLinesDontMeet = 1;
inline constexpr int kParallelInPlane = -1;

// At the first line's start and along it, in the plane that also holds the common perpendicular.
axis2_placement_3d line_pair_placement(const line& a, const line& b);

// The point of b that is nearest to a, if their nearest points agree within the tolerance in each
// coordinate. A common end point is answered as it is.
Dtk_Result<Dtk_pnt> intersect_line_entities_tol(const line& a, const line& b, double tolerance);
Dtk_Result<Dtk_pnt> intersect_line_entities(const line& a, const line& b);  // within 1e-6

// For lines in one plane within 1e-8.
Dtk_Result<Dtk_pnt> intersect_lines_3d(const line& a, const line& b);

// Each through two points, of which x and y count. Slopes within 1e-5 are parallel.
using point_pair = std::array<Dtk_pnt, 2>;
Dtk_Result<Dtk_pnt> intersect_lines_2d(const point_pair& a, const point_pair& b);

}  // namespace records

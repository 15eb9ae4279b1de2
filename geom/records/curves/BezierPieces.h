// B-spline records as Bezier pieces. A piece is a bezier_curve or bezier_surface; with weights
// other than 1 it is a rational_b_spline_curve or rational_b_spline_surface of one span.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "numeric/BSpline.h"

namespace records {

// For a B-spline record of any kind whose inner knots all occur degree times. The pieces get its
// header. Points beyond the last whole piece are left out; other records give no pieces.
std::vector<std::shared_ptr<entity>> split_curve_into_bezier_segments(const entity& curve);
grid_of<std::shared_ptr<entity>> split_surface_into_bezier_patches(const entity& surface);

// One piece for each span of the domain. Knots within 1e-6 count as one, unless the curve goes
// anywhere between them.
struct bezier_segments {
  static constexpr int kOrderTooHigh = -2;  // above 22
  static constexpr int kBadSpans = -3;      // counts that don't fit the knots
  int status = 0;                           // failures are reported too
  std::vector<std::shared_ptr<entity>> segments;
};
bezier_segments nurbs_curve_to_bezier(const rational_b_spline_curve_with_knots& curve);

// Its steps, for a valid curve.
std::vector<double> find_breakpoints(const BSpline& curve);
BSpline decompose_to_bezier(const BSpline& curve);  // degree + 1 points for each piece
inline constexpr auto& insert_knot_span = InsertKnot;
void insert_values(std::span<const double> values, size_t position, std::vector<double>& array);

}  // namespace records

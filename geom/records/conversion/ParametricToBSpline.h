// Parametric curves as Bezier pieces of one degree, exactly, and back. A piece begins where the one
// before it ends, whatever its segment says. The results have the curve's header. Null for a curve
// without segments, or with constant ones only.
#pragma once

#include "geom/records/conversion/GeneralForm.h"

namespace records {

// With `keep`, each polynomial is taken from 0 to 1 whatever its interval is.
enum class segment_parameters { rescale, keep };

size_t order_of(const parametric_curve& curve);                     // the highest of its segments
std::vector<double> breakpoints_of(const parametric_curve& curve);  // the first start, and all ends

// Segment i lies between the knots i and i + 1.
nurbs_curve_ptr fill_b_spline_from_parametric_curve(const parametric_curve& curve,
                                                    segment_parameters parameters = {});
inline nurbs_curve_ptr parametric_curve_to_b_spline_default(const parametric_curve& curve) {
  return fill_b_spline_from_parametric_curve(curve);
}
std::shared_ptr<quasi_uniform_curve> parametric_curve_to_quasi_uniform_curve(
    const parametric_curve& curve, segment_parameters parameters = {});
inline std::shared_ptr<quasi_uniform_curve> parametric_curve_to_quasi_uniform_curve_default(
    const parametric_curve& curve) {
  return parametric_curve_to_quasi_uniform_curve(curve);
}

// On the segments' own knots; null too unless these rise.
nurbs_curve_ptr parametric_curve_on_own_knots(const parametric_curve& curve,
                                              segment_parameters parameters = {});
// The same with `keep`.
std::shared_ptr<b_spline_curve_with_knots> parametric_curve_to_b_spline_with_knots(
    const parametric_curve& curve);
// Trimmed to the curve's range. Its basis says whether it is closed.
std::shared_ptr<trimmed_curve> parametric_curve_to_trimmed_curve(
    const parametric_curve& curve, segment_parameters parameters = {});

// These take the polynomial of segment i as one in t - i.

std::shared_ptr<quasi_uniform_curve> parametric_curve_to_quasi_uniform_curve_indexed(
    const parametric_curve& curve);
struct bezier_points {
  int degree = 0;
  std::vector<Dtk_pnt> points;
};
bezier_points parametric_curve_bezier_points(const parametric_curve& curve);
// Each segment is drawn in the unit square of one pair of knot spans of the surface. A surface that
// is no b_spline_surface_with_knots is reported and taken to have the knots 0, 1, 2 ...
struct knot_cell {
  int u = 0, v = 0;
};
std::shared_ptr<quasi_uniform_curve> parametric_pcurve_to_quasi_uniform_curve(
    const parametric_curve& curve, std::span<const knot_cell> cells, const surface_entity& surface);

// For a polynomial curve in Bezier pieces; piece i becomes the segment from i to i + 1.
std::shared_ptr<parametric_curve> b_spline_to_parametric_curve(const nurbs_curve& curve);

}  // namespace records

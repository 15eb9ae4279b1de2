// Parametric curves as B-splines whose curvature is continuous, with the same parameters and the
// segments' degree, at least 3. A curve that no such spline follows (fit_follows) comes in its
// exact form. The curve's own range isn't looked at.
#pragma once

#include "geom/records/fits/Refit.h"

namespace records {

// Linear segments keep the degree 1. Null without segments, for constant ones, and for over 4,000.
nurbs_curve_ptr parametric_curve_to_b_spline(const parametric_curve& curve);

// A curve and a companion with the same segments, over a range, with one degree and one knot
// vector. Both are null, or none is.
using curve_pair = std::array<nurbs_curve_ptr, 2>;
curve_pair parametric_curve_pair_to_b_splines(const parametric_curve& curve,
                                              const parametric_curve& companion,
                                              const Dtk_Range& range);
// The same by way of their B-splines, with a degree of 5 at least for a part of them.
curve_pair refit_curve_pair_on_range(const parametric_curve& curve,
                                     const parametric_curve& companion, const Dtk_Range& range);

// How finely the curve's length and tightest bend ask it to be sampled. -1 for a radius below 10,
// a single straight segment, and what parametric_curve_to_b_spline refuses.
int parametric_curve_sample_count(const parametric_curve& curve);

// The steps of these fits. Lists are empty where a curve lacks a segment that is needed.

// With t kept within the curve's range.
std::optional<Dtk_pnt> parametric_curve_point(const parametric_curve& curve, size_t segment,
                                              double t);

FitPlan parametric_curve_fit_plan(const parametric_curve& curve);
inline std::vector<double> parametric_curve_fit_parameters(const parametric_curve& curve) {
  return parametric_curve_fit_plan(curve).parameters;
}
inline std::vector<double> parametric_curve_knot_vector(const parametric_curve& curve) {
  return parametric_curve_fit_plan(curve).knots;
}
// Each rising parameter / scale in its segment; a break belongs to the segment that begins there.
std::vector<Dtk_pnt> sample_parametric_curve_points(const parametric_curve& curve,
                                                    std::span<const double> parameters,
                                                    double scale = 1);

span_range segment_range_indices(const parametric_curve& curve, const Dtk_Range& range);
// A part of a curve, for a fit of degree 3 or more.
struct fit_window {
  int degree = 0;
  Dtk_Range range;
  span_range segments;
};
std::vector<double> parametric_curve_range_knots(const parametric_curve& curve,
                                                 const fit_window& window);

// Several curves at the places of the first one's fit.
struct joint_samples {
  FitPlan plan;
  std::vector<std::vector<Dtk_pnt>> points;  // for each curve
};
joint_samples sample_parametric_curve_triple(const parametric_curve& first,
                                             const parametric_curve& second,
                                             const parametric_curve& third);
joint_samples sample_parametric_curve_pair_on_range(const parametric_curve& first,
                                                    const parametric_curve& second,
                                                    const fit_window& window);
joint_samples sample_parametric_curve_triple_on_range(const parametric_curve& first,
                                                      const parametric_curve& second,
                                                      const parametric_curve& third,
                                                      const fit_window& window);
inline constexpr auto& parametric_curve_pair_fit_samples = sample_parametric_curve_pair_on_range;

}  // namespace records

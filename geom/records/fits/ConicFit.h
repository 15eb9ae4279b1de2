// Conics as polynomial B-splines of degree 5 with n equal spans, through 3 n + 3 of their points.
// The form's parameter is the conic's times the scale. There is none where arc_range has none.
#pragma once

#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Trims.h"
#include "geom/records/fits/FitKernel.h"

namespace records {

fitted_curve circle_to_b_spline_approx(const circle& curve, const trim_pair& trims = {},
                                       const fit_options& options = {});
fitted_curve ellipse_to_b_spline_approx(const ellipse& curve, const trim_pair& trims = {},
                                        const fit_options& options = {});
// These two take twice the number of segments, also of a given one.
fitted_curve hyperbola_to_b_spline_approx(const hyperbola& curve, const trim_pair& trims,
                                          const fit_options& options = {});
fitted_curve parabola_to_b_spline_approx(const parabola& curve, const trim_pair& trims,
                                         const fit_options& options = {});

// The steps of these fits.

int arc_segment_count(double radius, const Dtk_Range& angles);
FitPlan arc_fit_parameters_and_knots(double radius, const Dtk_Range& angles,
                                     const fit_options& options);
inline std::vector<double> circle_fit_parameters(int segments, const Dtk_Range& angles,
                                                 double scale) {
  return arc_fit_parameters_and_knots(1, angles, {segments, scale}).parameters;
}
inline std::vector<double> circle_fit_knot_vector(int segments, const Dtk_Range& angles,
                                                  double scale) {
  return arc_fit_parameters_and_knots(1, angles, {segments, scale}).knots;
}

// The points at parameter / scale.
template <class Conic>
Dtk_Result<std::vector<Dtk_pnt>> sample_conic_points(const Conic& curve,
                                                     std::span<const double> parameters,
                                                     double scale) {
  return sample_points(conic_function(curve), parameters, scale);
}
inline constexpr auto& sample_circle_points = sample_conic_points<circle>;
inline constexpr auto& sample_ellipse_points = sample_conic_points<ellipse>;
inline constexpr auto& sample_hyperbola_points = sample_conic_points<hyperbola>;
inline constexpr auto& sample_parabola_points = sample_conic_points<parabola>;

}  // namespace records

/*
 * Fits B-splines of degree 5 through points sampled on conics. Each conversion has arc_range turn
 * the trims into a parameter range, settles the open options with Decided, and lets Fit plan,
 * sample and interpolate. Circles and ellipses go through FitAngles, hyperbolas and parabolas
 * through FitOpenArc. Without a range the form is null and the segment count comes back as given.
 */
#include "geom/records/fits/ConicFit.h"

#include <algorithm>

#include "sources/util/curves/ConicToNurbs.h"

namespace records {
namespace {

constexpr int kDegree = 5;

// Less than one segment asks for a count from size and range, a negative scale for 1. Values
// already settled pass through unchanged, so a second call does no harm.
fit_options Decided(const fit_options& options, double radius, const Dtk_Range& range) {
  return {options.segments < 1 ? arc_segment_count(radius, range) : options.segments,
          options.scale < 0 ? 1 : options.scale};
}

template <class Conic>
fitted_curve Fit(const Conic& curve, const Dtk_Range& range, const fit_options& decided) {
  // The radius of 1 has no effect once the segment count is settled, as it only serves to choose
  // one.
  const FitPlan plan = arc_fit_parameters_and_knots(1, range, decided);
  return {fit_through(plan, sample_conic_points(curve, plan.parameters, decided.scale).value),
          decided.segments};
}

template <class Conic>
fitted_curve FitAngles(const Conic& curve, double radius, const std::optional<Dtk_Range>& angles,
                       const fit_options& options) {
  if (!angles) return {nullptr, options.segments};
  fitted_curve fit = Fit(curve, *angles, Decided(options, radius, *angles));
  if (fit.form && is_full_turn(*angles)) fit.form->closed_curve = 1;
  return fit;
}

template <class Conic>
fitted_curve FitOpenArc(const Conic& curve, double size, const trim_pair& trims,
                        const fit_options& options) {
  const std::optional<Dtk_Range> range = arc_range(curve, trims, trim_reading::parameter);
  if (!range) return {nullptr, options.segments};
  const fit_options decided = Decided(options, size, *range);
  // The count is chosen on the range as read, then doubled. For 4 segments the fit has 8 spans,
  // and 8 is also what the result reports.
  return Fit(curve, range->Rising(), {2 * decided.segments, decided.scale});
}

}  // namespace

fitted_curve circle_to_b_spline_approx(const circle& curve, const trim_pair& trims,
                                       const fit_options& options) {
  return FitAngles(curve, curve.radius, arc_range(curve, trims, trim_reading::parameter), options);
}

fitted_curve ellipse_to_b_spline_approx(const ellipse& curve, const trim_pair& trims,
                                        const fit_options& options) {
  // The longer semi-axis sets the segment count, whichever of the two it is.
  return FitAngles(curve, std::max(curve.semi_axis_1, curve.semi_axis_2),
                   arc_range(curve, trims, trim_reading::first_slot), options);
}

fitted_curve hyperbola_to_b_spline_approx(const hyperbola& curve, const trim_pair& trims,
                                          const fit_options& options) {
  return FitOpenArc(curve, curve.semi_axis, trims, options);
}

fitted_curve parabola_to_b_spline_approx(const parabola& curve, const trim_pair& trims,
                                         const fit_options& options) {
  return FitOpenArc(curve, curve.focal_dist, trims, options);
}

// A size of 0 counts like any other below 10.
int arc_segment_count(double radius, const Dtk_Range& angles) {
  return Dtk_ConicSegmentCount(std::max(1.0, radius), angles);
}

FitPlan arc_fit_parameters_and_knots(double radius, const Dtk_Range& angles,
                                     const fit_options& options) {
  const auto [segments, scale] = Decided(options, radius, angles);
  // The breaks lie in the form's scaled parameter. A range from 0 to 2 with scale 3 and 4 segments
  // gives 0, 1.5, 3, 4.5 and 6; sampling divides by the scale again, so 1.5 takes the conic's
  // point at 0.5.
  const double ends[] = {scale * angles.start, scale * angles.end};
  return PlanAtBreaks(Subdivided(ends, segments), kDegree);
}

}  // namespace records

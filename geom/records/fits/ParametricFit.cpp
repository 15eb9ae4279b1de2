/*
 * Turns piecewise polynomial curves into B-splines by a fit through samples, falling back on the
 * exact form when the fit strays. A pair must come out on one knot vector, so both curves are
 * sampled at the parameters of one plan and solved with one system; if either fit fails, both
 * exact forms are cut to the range and made compatible instead. The plans come from the breaks of
 * the first curve. Besides this, a sample count is estimated from length and curvature.
 */
#include "geom/records/fits/ParametricFit.h"

#include <algorithm>

#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/SweptToNurbs.h"

namespace records {
namespace {

constexpr size_t kMostSegments = 4000;
constexpr int kLeastDegree = 3;

// An order of 3 still gives degree 3, an order of 6 gives 5.
int FitDegree(const parametric_curve& curve) {
  return std::max(static_cast<int>(order_of(curve)) - 1, kLeastDegree);
}

FitPlan PlanOf(const parametric_curve& curve, const fit_window& window) {
  if (window.degree < kLeastDegree) return {};
  const std::vector<double> breaks = breakpoints_of(curve);
  // A window marked whole stands for all segments, so it is replaced by their actual indices
  // before the breaks are picked.
  const span_range all{0, static_cast<int>(curve.segments.size())};
  return PlanAtBreaks(
      breaks_within(breaks, window.range, window.segments.is_whole() ? all : window.segments),
      window.degree);
}

joint_samples SampleAll(FitPlan plan, std::initializer_list<const parametric_curve*> curves) {
  // The plan is moved into the samples, so its parameters must be read from there afterwards.
  // Equal indices in the point lists belong to the same parameter.
  joint_samples samples{std::move(plan), {}};
  for (const parametric_curve* curve : curves)
    samples.points.push_back(sample_parametric_curve_points(*curve, samples.plan.parameters));
  return samples;
}

// Pairs

curve_pair ExactForms(const parametric_curve& curve, const parametric_curve& companion) {
  const curve_pair forms{parametric_curve_on_own_knots(curve),
                         parametric_curve_on_own_knots(companion)};
  // Both or neither, so callers need to test only the first.
  return forms[0] && forms[1] ? forms : curve_pair{};
}

curve_pair CutToOneKnotVector(const curve_pair& exact, const Dtk_Range& range) {
  std::array<Dtk_NurbsCurvePtr, 2> curves;
  for (size_t i = 0; i < curves.size(); ++i) {
    BSpline spline = *to_spline(*exact[i]);
    // The range is limited to each curve's own domain: 1 to 9 on a domain from 2 to 6 cuts to 2 to
    // 6.
    if (!CutToRange(spline, std::max(range.start, DomainStart(spline)),
                    std::min(range.end, DomainEnd(spline))))
      return {};
    curves[i] = Dtk_NurbsCurve::Create(std::move(spline));
  }
  if (!curves[0] || !curves[1] ||
      Dtk_MakeCompatibleNurbsCurves(*curves[0], *curves[1]) != dtkNoError)
    return {};
  const curve_pair forms{to_record(curves[0]->Spline()), to_record(curves[1]->Spline())};
  if (!forms[0] || !forms[1]) return {};
  // The second form takes over the first one's values, so the two lists agree to the last bit.
  forms[1]->knots = forms[0]->knots;
  return forms;
}

curve_pair FitBothOrCut(const joint_samples& samples, const curve_pair& exact,
                        const Dtk_Range& range) {
  // The system depends on the plan alone, so it is factored once and solved for each curve.
  const std::optional<Interpolation> system = interpolation_matrix(samples.plan);
  curve_pair fits;
  for (size_t i = 0; i < fits.size(); ++i) {
    if (system && samples.points[i].size() == samples.plan.parameters.size())
      fits[i] = b_spline_from_interpolation(samples.points[i], *system);
    // One failure drops both fits, even a first one already accepted, because a fit and a cut form
    // would not share their knots. A fit that was never made is null and fails here too.
    if (!fit_follows(fits[i], *exact[i], samples.plan)) return CutToOneKnotVector(exact, range);
    compress_knot_vector(*fits[i]);
  }
  return fits;
}

bool HaveOneKnotVector(const curve_pair& forms) {
  // Compared exactly: knots that differ by rounding count as different.
  return forms[0]->degree == forms[1]->degree && forms[0]->knots == forms[1]->knots &&
         forms[0]->knot_multiplicities == forms[1]->knot_multiplicities;
}

// Bends

parametric_curve Derivative(parametric_curve curve) {
  // Coefficients rise with the power, so 3, 2, 5 become 2, 10. A constant leaves an empty list.
  // The segments keep their ranges, so the derivative can be sampled at the curve's own
  // parameters.
  for (parametric_segment& segment : curve.segments)
    for (std::vector<double>* list : {&segment.x, &segment.y, &segment.z}) {
      for (size_t k = 1; k < list->size(); ++k)
        (*list)[k - 1] = static_cast<double>(k) * (*list)[k];
      if (!list->empty()) list->pop_back();
    }
  return curve;
}

// The cube of the speed over the length of the cross product: speed 2 and a product of 4 give 8 /
// 4 = 2. A standstill counts as straight too, since no radius can be had there.
double RadiusOfCurvature(const Dtk_dir& first, const Dtk_dir& second) {
  constexpr double kZero = 1e-8, kStraight = 1e50;
  const double bend = first.CrossProduct(second).Norm(), speedCubed = std::pow(first.Norm(), 3);
  return speedCubed > kZero && bend > kZero ? speedCubed / bend : kStraight;
}

// Counts whole powers of ten, so 250 gives 2. Anything below 10 gives 0, as do infinity and NaN.
int Magnitude(double size) {
  return size > 1 && std::isfinite(size) ? static_cast<int>(std::log10(size)) : 0;
}

}  // namespace

nurbs_curve_ptr parametric_curve_to_b_spline(const parametric_curve& curve) {
  if (curve.segments.size() > kMostSegments) return nullptr;
  const nurbs_curve_ptr exact = parametric_curve_on_own_knots(curve);
  // Without an exact form there is nothing to measure a fit against, so the direct conversion is
  // returned as it comes.
  if (!exact) return fill_b_spline_from_parametric_curve(curve);
  // Degree 1 is returned at once, as a fit would have at least degree 3.
  if (exact->degree == 1) return exact;
  const FitPlan plan = parametric_curve_fit_plan(curve);
  const nurbs_curve_ptr fit =
      fit_through(plan, sample_parametric_curve_points(curve, plan.parameters));
  return fit_follows(fit, *exact, plan) ? fit : exact;
}

curve_pair parametric_curve_pair_to_b_splines(const parametric_curve& curve,
                                              const parametric_curve& companion,
                                              const Dtk_Range& range) {
  fit_window window{FitDegree(curve), range.Rising(), segment_range_indices(curve, range.Rising())};
  if (window.segments.is_whole()) return refit_curve_pair_on_range(curve, companion, range);
  const curve_pair exact = ExactForms(curve, companion);
  if (!exact[0]) return {};
  joint_samples samples = sample_parametric_curve_pair_on_range(curve, companion, window);
  // When the window's segments have moved, the old samples no longer belong to it and both curves
  // are sampled again. If no segment would be left, the first samples stay in use.
  if (skip_coincident_end_samples(samples.points[0], window.segments, window.degree) &&
      window.segments.first <= window.segments.last)
    samples = sample_parametric_curve_pair_on_range(curve, companion, window);
  return FitBothOrCut(samples, exact, window.range);
}

curve_pair refit_curve_pair_on_range(const parametric_curve& curve,
                                     const parametric_curve& companion, const Dtk_Range& range) {
  const curve_pair exact = ExactForms(curve, companion);
  const curve_pair whole{parametric_curve_to_b_spline(curve),
                         parametric_curve_to_b_spline(companion)};
  // One test covers both exact forms, as ExactForms gives both or none.
  if (!exact[0] || !whole[0] || !whole[1]) return {};
  const Dtk_Range part = range.Rising();
  const span_range spans = knot_span_range(*whole[0], part);
  // With no spans to pick out, the two whole forms can serve as they are, but only if they happen
  // to share their knots.
  if (spans.is_whole()) return HaveOneKnotVector(whole) ? whole : CutToOneKnotVector(exact, part);
  joint_samples samples{refit_parameters_and_knots(*whole[0], part, spans), {}};
  // The samples come from the converted forms, while FitBothOrCut still measures the result
  // against the exact ones. A list of the wrong length leads it to the cut forms.
  for (const nurbs_curve_ptr& form : whole)
    samples.points.push_back(sample_b_spline_points(*form, samples.plan.parameters).value);
  return FitBothOrCut(samples, exact, part);
}

int parametric_curve_sample_count(const parametric_curve& curve) {
  constexpr int kUndecided = -1;
  constexpr double kNearlyStraight = 500;  // a radius
  const size_t count = curve.segments.size();
  if (count == 0 || count > kMostSegments || (count == 1 && order_of(curve) == 2))
    return kUndecided;
  const parametric_curve first = Derivative(curve);
  // The three lists hold positions, first and second derivatives at the same parameters, taken
  // from the plan of the curve itself.
  const auto points = sample_parametric_curve_triple(curve, first, Derivative(first)).points;
  double length = 0, radius = std::numeric_limits<double>::max();
  for (size_t i = 0; i < points[0].size(); ++i) {
    if (i > 0) length += (points[0][i] - points[0][i - 1]).Norm();
    radius = std::min(radius, RadiusOfCurvature(Dtk_dir(points[1][i]), Dtk_dir(points[2][i])));
  }
  if (radius > kNearlyStraight) return 1;
  // A least radius of 250 and a length of 3000 give 2 * max(2 * 3, 1) = 12; 20 and 5 give 1 * 1 =
  // 1. A radius below 10 leaves the count undecided.
  return Magnitude(radius) > 0 ? Magnitude(radius) * std::max(2 * Magnitude(length), 1)
                               : kUndecided;
}

std::optional<Dtk_pnt> parametric_curve_point(const parametric_curve& curve, size_t segment,
                                              double t) {
  if (segment >= curve.segments.size()) return std::nullopt;
  // The parameter is held to the range of the whole curve, not of the segment, so a segment's
  // polynomial may be evaluated beyond its own ends.
  return segment_point(curve.segments[segment], std::min(std::max(t, curve.t_start), curve.t_end));
}

FitPlan parametric_curve_fit_plan(const parametric_curve& curve) {
  if (curve.segments.empty()) return {};
  return PlanBetweenBreaks(breakpoints_of(curve), FitDegree(curve));
}

std::vector<Dtk_pnt> sample_parametric_curve_points(const parametric_curve& curve,
                                                    std::span<const double> parameters,
                                                    double scale) {
  if (curve.segments.empty()) return {};
  std::vector<Dtk_pnt> points;
  points.reserve(parameters.size());
  // The index only moves forward, so the parameters must rise. With segments from 0 to 1 and 1 to
  // 2, a parameter of 1 falls to the second, and so does 2.5, as the last segment takes whatever
  // lies beyond.
  size_t segment = 0;
  for (const double parameter : parameters) {
    const double t = parameter / scale;
    while (segment + 1 < curve.segments.size() && t >= curve.segments[segment].t_end) ++segment;
    points.push_back(segment_point(curve.segments[segment], t));
  }
  return points;
}

span_range segment_range_indices(const parametric_curve& curve, const Dtk_Range& range) {
  return enclosing_breaks(breakpoints_of(curve), range);
}

std::vector<double> parametric_curve_range_knots(const parametric_curve& curve,
                                                 const fit_window& window) {
  return PlanOf(curve, window).knots;
}

joint_samples sample_parametric_curve_triple(const parametric_curve& first,
                                             const parametric_curve& second,
                                             const parametric_curve& third) {
  return SampleAll(parametric_curve_fit_plan(first), {&first, &second, &third});
}

joint_samples sample_parametric_curve_pair_on_range(const parametric_curve& first,
                                                    const parametric_curve& second,
                                                    const fit_window& window) {
  // The window and its segment indices refer to the first curve. The second is sampled at the same
  // parameters, wherever its own breaks lie.
  return SampleAll(PlanOf(first, window), {&first, &second});
}

joint_samples sample_parametric_curve_triple_on_range(const parametric_curve& first,
                                                      const parametric_curve& second,
                                                      const parametric_curve& third,
                                                      const fit_window& window) {
  return SampleAll(PlanOf(first, window), {&first, &second, &third});
}

}  // namespace records

/*
 * Fits smooth polynomial curves to B-splines and polylines by sampling them and interpolating. A
 * curve is first clamped, then enclosing_breaks finds the spans that a range touches,
 * breaks_within turns them into fit breaks, and a plan made from those gives the sample parameters
 * and the knots. Span indexes refer to the clamped curve's knots, so the two must be kept
 * together. A whole range is marked by -1 and has to become explicit indexes before a plan is
 * made.
 */
#include "geom/records/fits/Refit.h"

#include <algorithm>

#include "geom/records/curves/StraightCurve.h"

namespace records {
namespace {

int RefitDegree(const nurbs_curve& curve) {
  constexpr int kLeastDegree = 5;
  return std::max(curve.degree, kLeastDegree);
}

span_range AllSpans(std::span<const double> breaks) {
  return {0, static_cast<int>(breaks.size()) - 1};
}

Dtk_Range KnotRange(const nurbs_curve& curve) { return {curve.knots.front(), curve.knots.back()}; }

nurbs_curve_ptr Clamped(const nurbs_curve& curve) {
  const std::optional<BSpline> spline = to_clamped_spline(curve);
  return spline ? to_record(*spline) : nullptr;
}

// Too few knots, a degree below 3 or no subdivision gives an empty plan, which the callers pass on
// as empty lists.
FitPlan PlanBySpan(const nurbs_curve& curve, int degree, int subdivisions) {
  if (curve.knots.size() < 2 || degree < 3 || subdivisions < 1) return {};
  return PlanBetweenBreaks(Subdivided(curve.knots, subdivisions), degree);
}

struct Attempt {
  FitPlan plan;
  nurbs_curve_ptr fit;
};

Attempt Refit(const nurbs_curve& curve, const Dtk_Range& range, span_range spans) {
  FitPlan plan = refit_parameters_and_knots(curve, range, spans);
  std::vector<Dtk_pnt> points = sample_b_spline_points(curve, plan.parameters).value;
  // The samples depend on the breaks, so a dropped break calls for a new plan and new points. This
  // is done once only. With a single span, dropping at both ends turns {0, 1} into {1, 0}, and
  // there is no fit.
  if (skip_coincident_end_samples(points, spans, plan.degree)) {
    if (spans.last < spans.first) return {};
    plan = refit_parameters_and_knots(curve, range, spans);
    points = sample_b_spline_points(curve, plan.parameters).value;
  }
  return {plan, fit_through(plan, points)};
}

}  // namespace

nurbs_curve_ptr restrict_b_spline_curve(const nurbs_curve& curve, const Dtk_Range& range) {
  const nurbs_curve_ptr clamped = Clamped(curve);
  if (!clamped) return nullptr;
  // A falling range is taken as a rising one, so the result runs the curve's way. It is then cut
  // down to the domain: 5 to -1 on a domain of 0 to 3 becomes 0 to 3.
  const Dtk_Range wanted = range.Rising(), domain = KnotRange(*clamped);
  const Dtk_Range part{std::max(wanted.start, domain.start), std::min(wanted.end, domain.end)};
  if (!(part.Length() > 0)) return nullptr;
  const span_range spans = knot_span_range(*clamped, part);
  // A rational curve can't be copied even when all of it is wanted, since the result should be
  // polynomial if a fit follows it.
  if (spans.is_whole() && !b_spline_curve_is_rational(curve)) return clone_of(curve);
  // With the -1 of a whole range, breaks_within would return the two ends alone and the fit would
  // lose every inner break.
  const Attempt attempt =
      Refit(*clamped, part, spans.is_whole() ? AllSpans(clamped->knots) : spans);
  return fit_follows(attempt.fit, *clamped, attempt.plan) ? attempt.fit
                                                          : cut_b_spline_curve(*clamped, part);
}

nurbs_curve_ptr polyline_to_smooth_b_spline(const polyline& curve) {
  const nurbs_curve_ptr corners = polyline_to_b_spline(curve);
  return corners ? Refit(*corners, KnotRange(*corners), AllSpans(corners->knots)).fit : nullptr;
}

Dtk_Result<polyline> b_spline_to_polyline(const nurbs_curve& curve) {
  const nurbs_curve_ptr clamped = Clamped(curve);
  if (!clamped) return {kNotEvaluated};
  polyline made;
  // The control points of degree 1 are the corners themselves, so nothing is sampled. They come
  // from the curve as given, not from its clamped form.
  if (curve.degree == 1) {
    made.header = curve.header;
    made.points = curve.control_points_list;
    return {dtkNoError, std::move(made)};
  }
  const FitPlan plan =
      refit_parameters_and_knots(*clamped, KnotRange(*clamped), AllSpans(clamped->knots));
  auto samples = sample_b_spline_points(*clamped, plan.parameters);
  made.points = std::move(samples.value);
  return {samples.status, std::move(made)};
}

span_range enclosing_breaks(std::span<const double> breaks, const Dtk_Range& range) {
  constexpr double kAtEnd = 1e-4, kAtBreak = 1e-6;
  if (breaks.empty()) return {};
  // On a short curve, 1e-4 may be most of it.
  const double atEnd = kAtEnd * std::min(1.0, std::abs(breaks.back() - breaks.front()));
  if (std::abs(range.start - breaks.front()) <= atEnd &&
      std::abs(range.end - breaks.back()) <= atEnd)
    return {};
  const auto [low, high] = range.Rising();
  const auto indexOf = [&](auto found) { return static_cast<int>(found - breaks.begin()); };
  span_range spans = AllSpans(breaks);
  const auto first = std::ranges::find_if(breaks, [low](double b) { return b >= low - kAtBreak; });
  // Steps back to the break before the range unless the range begins at a break. With breaks 0, 1,
  // 2, 3, a start of 1.2 finds 2 and steps back to 1, while a start of 1 stays at 1.
  if (first != breaks.end())
    spans.first = std::max(indexOf(first) - (*first > low + kAtBreak ? 1 : 0), 0);
  // Walks down from the last break and keeps the lowest one that isn't below the range's end. For
  // an end of 1.8 in the same breaks it passes 3 and stops with 2.
  for (auto last = breaks.end(); last != breaks.begin() && last[-1] >= high - kAtBreak;) {
    const bool isAtBreak = *--last <= high + kAtBreak;
    if (isAtBreak || high > breaks.front()) spans.last = indexOf(last);
    if (isAtBreak) break;
  }
  return spans;
}

span_range knot_span_range(const nurbs_curve& curve, const Dtk_Range& range) {
  // At this degree a sliver of a first span makes the fit swing.
  constexpr int kTouchyDegree = 11;
  constexpr double kSliver = 0.001;
  span_range spans = enclosing_breaks(curve.knots, range);
  const size_t next = static_cast<size_t>(spans.first + 1);
  // A start of 0.9995 just before a break at 1 moves first on by one, so breaks_within leaves that
  // break out and the first span runs on to the next.
  if (curve.degree == kTouchyDegree && !spans.is_whole() && next < curve.knots.size() &&
      std::abs(range.Rising().start - curve.knots[next]) < kSliver)
    ++spans.first;
  return spans;
}

std::vector<double> breaks_within(std::span<const double> breaks, const Dtk_Range& range,
                                  span_range spans) {
  std::vector<double> within{range.start};
  // The enclosing breaks are themselves left out, as the range's ends take their place: breaks 0,
  // 1, 2, 3 with the range 0.5 to 2.5 give 0.5, 1, 2, 2.5.
  for (int i = std::max(spans.first, 0) + 1; i < spans.last && i < std::ssize(breaks); ++i)
    within.push_back(breaks[static_cast<size_t>(i)]);
  within.push_back(range.end);
  return within;
}

bool skip_coincident_end_samples(std::span<const Dtk_pnt> points, span_range& spans, int degree) {
  constexpr double kCoincident = 1e-5;
  const auto hasPair = [](std::span<const Dtk_pnt> near) {
    return std::ranges::adjacent_find(near, [](const Dtk_pnt& a, const Dtk_pnt& b) {
             return (a - b).Norm() < kCoincident;
           }) != near.end();
  };
  const size_t p = static_cast<size_t>(std::max(degree, 0));
  const bool atStart = hasPair(points.first(std::min(p, points.size())));
  const bool atEnd = hasPair(points.last(std::min(p + 1, points.size())));
  // The range keeps its ends, and only the neighbouring inner break goes: breaks 0, 1, 2, 3 become
  // 0, 2, 3.
  if (atStart) ++spans.first;
  if (atEnd) --spans.last;
  return atStart || atEnd;
}

FitPlan refit_parameters_and_knots(const nurbs_curve& curve, const Dtk_Range& range,
                                   span_range spans) {
  return PlanAtBreaks(breaks_within(curve.knots, range, spans), RefitDegree(curve));
}

FitPlan refit_parameters_and_knots(const nurbs_curve& curve, int subdivisions) {
  return PlanBySpan(curve, RefitDegree(curve), subdivisions);
}

std::vector<double> refit_parameters_by_span(const nurbs_curve& curve, int degree, int subdivisions,
                                             bool inner) {
  if (curve.knots.empty()) return {};
  // The degree and the subdivisions aren't looked at here, and a single knot is returned twice.
  if (!inner || curve.knots.size() < 2) return {curve.knots.front(), curve.knots.back()};
  return PlanBySpan(curve, degree, subdivisions).parameters;
}

std::vector<double> refit_knots_by_span(const nurbs_curve& curve, int degree, int subdivisions) {
  return PlanBySpan(curve, degree, subdivisions).knots;
}

}  // namespace records

/*
 * Checks knot vectors and answers questions about their spans. The searches and the span count
 * look only at the domain, which leaves out the first and last degree knots, and then shift
 * indices back to the whole vector. The functions named check return true when something is wrong.
 * The searches themselves check nothing, so the knots must have passed a check before.
 */
#include "numeric/KnotVector.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

// The knots from the domain's start to its end.
gw_knot_array Domain(gw_knot_array knots, int degree) {
  const auto outside = static_cast<size_t>(degree);
  return knots.subspan(outside, knots.size() - 2 * outside);
}

bool RiseOverADomain(gw_knot_array knots, int degree) {
  // Halving the count demands at least 2 * degree + 2 knots, so the domain holds two or more. The
  // finite test is needed besides the order, since NaN can slip through a sort check.
  return degree >= 0 && std::ssize(knots) / 2 > degree && std::ranges::is_sorted(knots) &&
         std::ranges::all_of(knots, [](double knot) { return std::isfinite(knot); });
}

}  // namespace

bool gw_knots_check_clamped(gw_knot_array knots, int degree) {
  if (!RiseOverADomain(knots, degree)) return true;
  const std::vector<int> counts = ToDistinctKnots(knots).multiplicities;
  // Only the two ends may have more than degree copies. With degree 3, 0 0 0 0 1 1 1 1 gives
  // counts 4 and 4 and passes.
  return counts.front() != degree + 1 || counts.back() != degree + 1 ||
         std::ranges::count_if(counts, [&](int count) { return count > degree; }) > 2;
}

bool gw_knots_check_domain(gw_knot_array knots, int degree, IwExtent1d interval) {
  if (!RiseOverADomain(knots, degree)) return true;
  const gw_knot_array domain = Domain(knots, degree);
  // Negating the whole condition makes an interval with NaN fail as well.
  return !(domain.front() <= interval.min && interval.min < interval.max &&
           interval.max <= domain.back());
}

bool gw_param_not_inside(gw_knot_array knots, double t) {
  return !(knots.front() < t && t < knots.back());
}

gw_result<size_t> gw_find_span(gw_knot_array knots, int degree, double t, IwSide side) {
  const gw_knot_array domain = Domain(knots, degree);
  const auto first = static_cast<size_t>(degree);
  if (side == IwSide::kFromRight) return {ok, first + FindSpan(domain, t)};
  if (side == IwSide::kFromLeft) return {ok, first + FindSpanBefore(domain, t)};
  return {gw_fail(gw_error::variant, iw_site::kSpanSide)};
}

gw_result<gw_span_mult> gw_find_span_mult(gw_knot_array knots, int degree, double t, IwSide side) {
  const gw_result<size_t> span = gw_find_span(knots, degree, t, side);
  const gw_knot_array domain = Domain(knots, degree);
  // Looking right from the domain's end, or left from its start, no span is left, so the
  // multiplicity is taken as degree + 1 without counting copies.
  const double farEnd = side == IwSide::kFromRight ? domain.back() : domain.front();
  return {span.status, {*span, t == farEnd ? degree + 1 : KnotMultiplicity(knots, t)}};
}

size_t gw_count_spans(gw_knot_array knots, int degree) {
  return ToDistinctKnots(Domain(knots, degree)).values.size() - 1;
}

void gw_knots_remap(std::span<double> knots, IwExtent1d interval) {
  if (interval != IwExtent1d{knots.front(), knots.back()}) {
    MapKnots(knots, interval.min, interval.max);
  }
}

void gw_knots_snap(std::span<double> knots, double tolerance) {
  for (size_t i = 1; i < knots.size(); ++i) {
    // Each knot is compared with its predecessor after snapping, so a chain cannot creep: with
    // tolerance 0.1, 0, 0.06, 0.12 becomes 0, 0, 0.12.
    if (std::abs(knots[i] - knots[i - 1]) < tolerance) knots[i] = knots[i - 1];
  }
}

gw_distinct_knots gw_knots_distinct(gw_knot_array knots) {
  std::vector<double> snapped(knots.begin(), knots.end());
  gw_knots_snap(snapped, kIwZero);
  DistinctKnots distinct = ToDistinctKnots(snapped);
  return {std::move(distinct.values),
          {distinct.multiplicities.begin(), distinct.multiplicities.end()}};
}

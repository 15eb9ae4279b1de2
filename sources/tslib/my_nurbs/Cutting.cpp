/*
 * Cuts curves to an interval, closes up knots that occur too often and splits curves into Bezier
 * segments. These operations rest on EffectiveRows, which copies rows with their knots and drops
 * the ones without effect. ClampedPart and Connected work on rows of one or more poles, and the
 * curve functions wrap them and carry the planar flag along. A curve changed in place is replaced
 * after success, so a failure leaves it as it was.
 */
#include "numeric/KnotVector.h"
#include "sources/tslib/my_nurbs/Clamping.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

constexpr double kWidestGap = 0.001;  // between two poles that are merged
constexpr double kSameWeight = 1e-9;  // as a part of the weight

size_t Order(const BSpline& spline) { return static_cast<size_t>(spline.degree) + 1; }

std::span<const double> RowOf(const BSpline& spline, size_t i) {
  const auto dimension = static_cast<size_t>(spline.dimension);
  return std::span(spline.points).subspan(i * dimension, dimension);
}

// The rows first to last with their knots, but for those that a knot occurring too often keeps from
// having any effect.
BSpline EffectiveRows(const BSpline& spline, size_t first, size_t last) {
  BSpline part{spline.degree, spline.dimension, {}, {}};
  for (size_t i = first; i <= last + Order(spline); ++i) {
    // Row i acts between knot i and knot i + order, so equal knots leave it no room. Its knot goes
    // with it, which keeps the knots at rows plus order: for degree 1, the knots 0, 0, 1, 1, 1, 2,
    // 2 lose one 1 and five rows become four.
    if (i <= last && spline.knots[i] == spline.knots[i + Order(spline)]) continue;
    part.knots.push_back(spline.knots[i]);
    if (i <= last) std::ranges::copy(RowOf(spline, i), std::back_inserter(part.points));
  }
  return part;
}

// Makes `before` the mean of both, whose weights agree once `after` is multiplied by the factor.
bool MergeRows(std::span<double> before, std::span<const double> after, double factor,
               size_t poleSize) {
  for (size_t i = 0; i < before.size(); i += poleSize) {
    const gw_hpoint a = gw_hpoint_get(before.subspan(i, poleSize));
    const gw_hpoint b = gw_hpoint_scale(factor, gw_hpoint_get(after.subspan(i, poleSize)));
    // Negated so that a NaN distance fails as well. Earlier poles of the row may have changed by
    // then, but Connected drops its whole result on false.
    if (!(gw_hpoint_to_point(a).DistanceTo(gw_hpoint_to_point(b)) <= kWidestGap)) return false;
    if (std::abs(a.w - b.w) > kSameWeight * std::abs(a.w)) return false;
    gw_hpoint_set(before.subspan(i, poleSize), gw_hpoint_combine(0.5, a, 0.5, b));
  }
  return true;
}

gw_status Replace(gw_curve& curve, std::optional<BSpline> spline) {
  if (!spline) return failed;
  curve = {std::move(*spline), curve.planar};
  return ok;
}

}  // namespace

std::optional<BSpline> my_nurbs::ClampedPart(const BSpline& spline, IwExtent1d interval) {
  const auto [start, end] = interval;
  // Written as a negation, so that a NaN at either end gives none.
  if (!(DomainStart(spline) <= start && start < end && end <= DomainEnd(spline))) {
    return std::nullopt;
  }
  // The first row that acts at the start is span - degree. The end uses the span before it, so
  // rows that begin at that knot stay out.
  BSpline part = EffectiveRows(spline, FindSpan(spline.knots, start) + 1 - Order(spline),
                               FindSpanBefore(spline.knots, end));
  if (part.knots.front() != start || part.knots.back() != end) CutToRange(part, start, end);
  return part;
}

std::optional<BSpline> my_nurbs::Connected(const BSpline& spline, int poleSize) {
  const BSpline parts = EffectiveRows(spline, 0, PointCount(spline) - 1);
  BSpline whole{parts.degree, parts.dimension, {}, {}};
  double factor = 1;  // brings a part's weights to those of the part before, and moves no point
  for (size_t i = 0; i < PointCount(parts); ++i) {
    const std::span<const double> row = RowOf(parts, i);
    // Equal knots from i to i + degree mean that the spline breaks here: row i - 1 ends one part
    // and row i starts the next. Merging them leaves out one knot, so in a cubic four equal knots
    // become three.
    if (i > 0 && parts.knots[i] == parts.knots[i + Order(parts) - 1]) {
      const std::span<double> before = std::span(whole.points).last(row.size());
      // The weight before is already scaled and this one isn't, so the new factor replaces the old
      // one instead of multiplying it. It comes from the row's first pole, and MergeRows checks
      // that it suits the others.
      if (poleSize == 4) factor = before[3] / row[3];
      if (!MergeRows(before, row, factor, static_cast<size_t>(poleSize))) return std::nullopt;
    } else {
      whole.knots.push_back(parts.knots[i]);
      for (const double number : row) whole.points.push_back(factor * number);
    }
  }
  // The loop handled one knot for each row, so the closing degree + 1 knots are still to come.
  std::ranges::copy(std::span(parts.knots).last(Order(parts)), std::back_inserter(whole.knots));
  return whole;
}

gw_status gw_curve_clamp_to_domain(gw_curve& curve, IwExtent1d interval) {
  return Replace(curve, my_nurbs::ClampedPart(curve, interval));
}

gw_status gw_curve_reduce_multiplicity(gw_curve& curve) {
  return Replace(curve, my_nurbs::Connected(curve, curve.dimension));
}

gw_result<gw_curve> gw_curve_trim(const gw_curve& curve, double start, double end) {
  // A NaN gets past this comparison and is turned away by ClampedPart.
  if (start >= end) return {empty_range};
  std::optional<BSpline> part = my_nurbs::ClampedPart(curve, {start, end});
  if (!part) return {failed};
  return {ok, {std::move(*part), curve.planar}};
}

gw_result<gw_curve> gw_curve_extract(const gw_curve& curve, double start, double end) {
  if (start >= end) return {gw_fail(gw_error::empty, iw_site::kExtractRange)};
  return gw_curve_trim(curve, start, end);
}

gw_result<std::pair<gw_curve, gw_curve>> my_N_toocsp(const gw_curve& curve, double t) {
  // Each trim needs a range that isn't empty; t is tested first because the values below are taken
  // without a look at their status.
  if (gw_param_not_inside(curve.knots, t)) return {failed};
  return {ok,
          {gw_curve_trim(curve, DomainStart(curve), t).value,
           gw_curve_trim(curve, t, DomainEnd(curve)).value}};
}

std::vector<gw_curve> gw_curve_decompose(const gw_curve& curve) {
  const BSpline pieces = ToBezierPieces(curve);
  std::vector<gw_curve> segments;
  // Neighbouring pieces share no rows but do share knots: in a cubic the first takes rows 0 to 3
  // with knots 0 to 7, the second rows 4 to 7 with knots 4 to 11.
  for (size_t first = 0; first < PointCount(pieces); first += Order(pieces)) {
    segments.push_back({EffectiveRows(pieces, first, first + Order(pieces) - 1), curve.planar});
  }
  return segments;
}

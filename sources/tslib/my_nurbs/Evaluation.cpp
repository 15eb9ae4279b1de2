/*
 * Evaluates curves and finds the foot of a point on them. gw_curve_derivs does the numeric work:
 * it finds the span, evaluates the stored numbers there and, for a rational curve, divides the
 * weight out. Points inside the curve and each Newton step of the projection go through it.
 */
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

constexpr int kMostNewtonSteps = 50;

double WrappedInto(IwExtent1d range, double t) {
  if (range.Contains(t)) return t;
  // The floor also handles values below the range: over 2 to 5, 6 becomes 3 and 1 becomes 4.
  return t - std::floor((t - range.min) / range.GetLength()) * range.GetLength();
}

}  // namespace

gw_status gw_curve_derivs(const gw_curve& curve, double t, IwSide side, std::span<gw_vec3> out) {
  constexpr size_t kMostRows = kGwMostDerivatives + 1;
  if (out.empty() || out.size() > kMostRows || gw_curve_is_unset(curve)) return failed;
  const gw_result<size_t> span = gw_find_span(curve.knots, curve.degree, t, side);
  if (!span) return failed;

  // The size of the output sets the order: one vector asks for the point alone, three for the
  // point and two derivatives.
  const int order = static_cast<int>(out.size()) - 1;
  std::array<double, kMostRows * 4> stored;
  std::array<double, kMostRows * 3> divided;
  EvaluateInSpan(curve, *span, t, order, stored);
  if (gw_curve_is_rational(curve)) DivideByWeight(stored, 4, order, divided);
  const double* numbers = gw_curve_is_rational(curve) ? divided.data() : stored.data();
  for (gw_vec3& vector : out) {
    vector = {numbers[0], numbers[1], numbers[2]};
    numbers += 3;
  }
  return ok;
}

gw_result<gw_vec3> gw_curve_point(const gw_curve& curve, double t, IwSide side) {
  if (gw_curve_is_unset(curve)) return {failed};
  // A clamped curve starts and ends on its outer poles, so both ends come out without the rounding
  // of an evaluation, whichever side is asked for.
  if (t == curve.knots.front()) return {ok, curve.Point(0)};
  if (t == curve.knots.back()) return {ok, curve.Point(PointCount(curve) - 1)};
  gw_vec3 point;
  const gw_status status = gw_curve_derivs(curve, t, side, {&point, 1});
  return {status, point};
}

gw_result<std::vector<gw_vec3>> gw_curve_cartesian_poles(const gw_curve& curve, size_t first,
                                                         size_t last) {
  if (first > last || gw_curve_is_unset(curve) || last >= PointCount(curve)) {
    return {gw_error_hook(gw_error::index, "Evaluate")};
  }
  std::vector<gw_vec3> points;
  for (size_t i = first; i <= last; ++i) points.push_back(curve.Point(i));
  return {ok, std::move(points)};
}

gw_result<gw_curve_foot> gw_curve_project_point(const gw_curve& curve, const gw_vec3& point,
                                                double start, double pointTolerance,
                                                double angleTolerance) {
  const bool isClosed = gw_curve_is_closed(curve);
  const IwExtent1d range{curve.knots.front(), curve.knots.back()};
  double t = start;
  for (int step = 0; step < kMostNewtonSteps; ++step) {
    std::array<gw_vec3, 3> c;
    if (gw_curve_derivs(curve, t, IwSide::kFromRight, c) != ok) return {failed};
    const gw_vec3 away = c[0] - point;
    if (away.Length() <= pointTolerance) return {ok, {t, c[0]}};

    const double along = c[1].Dot(away);
    const double lengths = c[1].Length() * away.Length();
    // A vanishing tangent makes lengths zero, and no angle can be tested then.
    if (gw_op_overflows(along, lengths, gw_op::divide)) {
      return {gw_fail(gw_error::no_convergence, iw_site::kFootCosine)};
    }
    if (std::abs(along) / lengths <= angleTolerance) return {ok, {t, c[0]}};

    // Newton seeks the zero of C' · (C - P), whose derivative this is. On a unit segment along x
    // with P = (0.25, 1, 0) and t = 0, along is -0.25 and slope 1, so the next t is 0.25, where
    // along is 0.
    const double slope = c[1].LengthSquared() + c[2].Dot(away);
    if (gw_op_overflows(along, slope, gw_op::divide)) {
      return {gw_fail(gw_error::no_convergence, iw_site::kFootStep)};
    }
    const double next =
        isClosed ? WrappedInto(range, t - along / slope) : range.Clamp(t - along / slope);
    // A step clamped back to the same end has length zero and so ends the search there. The result
    // is t, not next, because c[0] belongs to t.
    if (std::abs(next - t) * c[1].Length() <= pointTolerance) return {ok, {t, c[0]}};
    t = next;
  }
  return {gw_fail(gw_error::no_convergence, iw_site::kFootNotFound)};
}

/*
 * Evaluates B-spline basis functions with their derivatives, finds the peak of a single one and
 * bounds its values on each span of its support. A single function's numbers are picked out of the
 * rows computed for a whole span, and the rational form divides such rows by the weighted sum. The
 * search for a peak and the bounds are built on the single function. The bounds need the peak
 * first, because a basis function rises up to it and falls behind it, so that knot values alone
 * don't bound the span holding it.
 */
#include "sources/tslib/my_nurbs/BasisFunctions.h"

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

constexpr int kBracketSteps = 10;
constexpr int kMostPasses = 20;  // of narrowing the bracket, and of Newton's method within each

size_t Count(int highest) { return static_cast<size_t>(highest) + 1; }
bool IsSide(IwSide side) { return side == IwSide::kFromRight || side == IwSide::kFromLeft; }

// Takes the value without a look at the status, so the function has to exist; gw_basis_fun_max
// tests that before it comes here.
std::vector<double> Derivatives(const gw_basis_fun& function, double t, int order) {
  return gw_ders_one_basis_fun(function, t, IwSide::kFromRight, order).value;
}

// The knots 1 to degree are the inner ones of the support. Where they coincide the function
// reaches 1, with no smooth peak to search for. Degree 1 has a single inner knot, so the answer is
// true for it.
bool PeaksAtAKnot(const gw_basis_fun& function) {
  return function.Support()[1] == function.Support()[static_cast<size_t>(function.degree)];
}

// The first of so many equal steps at whose end the function falls, or else the last.
IwExtent1d StepOverPeak(const gw_basis_fun& function, IwExtent1d range, int steps) {
  const auto at = [&](int step) { return range.Evaluate(static_cast<double>(step) / steps); };
  // A slope of exactly 0 doesn't count as falling: with ten steps from 0 to 1 and the peak right
  // at 0.5, the answer is 0.5 to 0.6.
  int step = 1;
  while (step < steps && Derivatives(function, at(step), 1)[1] >= 0) ++step;
  return {at(step - 1), at(step)};
}

}  // namespace

gw_result<gw_basis> gw_ders_basis_funs(gw_knot_array knots, int degree, double t, IwSide side,
                                       int order) {
  const gw_result<size_t> span = gw_find_span(knots, degree, t, side);
  if (!span) return {failed};
  gw_basis basis{*span, std::vector<double>(Count(order) * Count(degree))};
  BasisDerivatives(knots, degree, *span, t, order, basis.rows);
  return {ok, std::move(basis)};
}

gw_result<gw_basis> gw_rat_basis_derivs(const gw_curve& curve, double t, IwSide side, int order) {
  gw_result<gw_basis> basis = gw_ders_basis_funs(curve.knots, curve.degree, t, side, order);
  if (!basis) return basis;
  // Each row is a point whose coordinates are the weighted functions, and whose weight is their
  // sum.
  const size_t count = Count(curve.degree);
  std::vector<double> weighted(Count(order) * (count + 1));
  for (size_t k = 0; k < Count(order); ++k) {
    const std::span<double> row(&weighted[k * (count + 1)], count + 1);
    for (size_t j = 0; j < count; ++j) {
      // The functions that aren't zero start at span - degree, which is span + 1 - count.
      row[j] = basis->rows[k * count + j] * curve.Weight(basis->span + 1 - count + j);
      row.back() += row[j];
    }
  }
  // The weight sum is the last coordinate, hence degree + 2 numbers in a row: for degree 3, four
  // weighted functions and their sum. Its derivatives are needed for those of the quotient.
  DivideByWeight(weighted, curve.degree + 2, order, basis.value.rows);
  return basis;
}

gw_result<double> gw_one_basis_fun(const gw_basis_fun& function, double t, IwSide side) {
  if (!function.Exists()) return {gw_fail(gw_error::index, iw_site::kBasisIndex)};
  // At the ends of clamped knots just the first or the last function is 1 and the others are 0.
  // These answers come before the test of the side, which therefore doesn't matter there.
  if (t == function.knots.front()) return {ok, function.index == 0 ? 1.0 : 0.0};
  // The last function is the one whose support has the end knot from its second place on.
  if (t == function.knots.back()) return {ok, function.Support()[1] == t ? 1.0 : 0.0};
  if (!IsSide(side)) return {gw_fail(gw_error::variant, iw_site::kBasisSide)};
  return {ok, gw_ders_one_basis_fun(function, t, side, 0)->front()};
}

gw_result<std::vector<double>> gw_ders_one_basis_fun(const gw_basis_fun& function, double t,
                                                     IwSide side, int order) {
  if (!function.Exists()) return {gw_fail(gw_error::index, iw_site::kBasisDerivativesIndex)};
  if (!IsSide(side)) return {gw_fail(gw_error::variant, iw_site::kBasisDerivativesSide)};
  const auto& [knots, degree, index] = function;
  const gw_basis basis = gw_ders_basis_funs(knots, degree, t, side, order).value;
  const size_t count = Count(degree);
  std::vector<double> derivatives(Count(order));
  // The rows cover the functions span - degree to span; others are zero here. A t outside the
  // knots is sorted out first, before any row is read.
  if (t < knots.front() || t > knots.back() || index > basis.span || index + count <= basis.span) {
    return {ok, derivatives};
  }
  for (size_t k = 0; k < derivatives.size(); ++k) {
    // Adds before it subtracts, so the unsigned index doesn't wrap. For degree 3 and span 5 the
    // rows start at function 2, so function 4 is in column 4 + 4 - 1 - 5 = 2.
    derivatives[k] = basis.rows[k * count + index + count - 1 - basis.span];
  }
  return {ok, derivatives};
}

gw_result<gw_peak> gw_basis_fun_max(const gw_basis_fun& function, double tolerance) {
  if (!function.Exists()) return {gw_fail(gw_error::index, iw_site::kPeakIndex)};
  const gw_knot_array support = function.Support();
  if (PeaksAtAKnot(function)) return {ok, {1, support[1]}};

  IwExtent1d bracket =
      StepOverPeak(function, {support.front(), support.back()}, kBracketSteps * function.degree);
  // Newton's method looks for a zero of the slope from the middle of the bracket. When it leaves
  // the support or runs out of steps, the bracket shrinks to a tenth and it starts again.
  for (int pass = 0; pass < kMostPasses; ++pass) {
    double t = bracket.GetMid();
    for (int step = 0; step < kMostPasses && !gw_param_not_inside(support, t); ++step) {
      const std::vector<double> n = Derivatives(function, t, 2);
      const bool isFlat = std::abs(n[1]) < tolerance;  // as the ends of the support are, too
      // The value has to exceed the tolerance because the function and its slope can both vanish
      // at the ends of the support.
      if (isFlat && n[0] > tolerance && bracket.Contains(t)) return {ok, {n[0], t}};
      if (n[2] == 0) return {gw_fail(gw_error::overflow, iw_site::kFlatPeak)};
      t -= n[1] / n[2];
    }
    bracket = StepOverPeak(function, bracket, kBracketSteps);
  }
  return {failed};
}

gw_result<gw_bounds> gw_basis_fun_bounds(const gw_basis_fun& function, double tolerance) {
  if (!function.Exists()) return {gw_fail(gw_error::index, iw_site::kBoundsIndex)};
  const gw_knot_array support = function.Support();
  gw_bounds bounds{std::vector<IwExtent1d>(Count(function.degree)), support[1]};
  if (PeaksAtAKnot(function)) {
    for (size_t j = 0; j < bounds.values.size(); ++j) {
      // An empty span among the coinciding knots holds nothing but the peak. Degree 2 with the
      // support 0, 1, 1, 2 gives 0 to 1, then 1 to 1, then 0 to 1.
      bounds.values[j] = {function.degree > 1 && support[j] == support[j + 1] ? 1.0 : 0.0, 1};
    }
    return {ok, bounds};
  }

  const gw_result<gw_peak> peak = gw_basis_fun_max(function, tolerance);
  if (!peak) return {peak.status};
  if (gw_param_not_inside(support, peak->t)) {
    return {gw_fail(gw_error::no_convergence, iw_site::kPeakSpan)};
  }
  bounds.peak = peak->t;
  // Each inner knot closes one span and opens the next, so its value goes to both.
  for (size_t j = 0; j < support.size(); ++j) {
    const double value = *gw_one_basis_fun(function, support[j], IwSide::kFromRight);
    if (j > 0) bounds.values[j - 1].AddValue(value);
    if (j < bounds.values.size()) bounds.values[j].AddValue(value);
  }
  bounds.values[FindSpan(support, peak->t)].AddValue(peak->value);
  return {ok, bounds};
}

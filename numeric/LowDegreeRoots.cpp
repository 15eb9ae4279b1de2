/*
 * Solves polynomials up to degree four, each solver handing over to the next lower one when its
 * leading coefficient is negligible. Linear and quadratic equations are solved by formula, while
 * cubic and quartic ones go to RootsWithMultiplicity, whose rising roots are then put into the
 * order that callers expect.
 */
#include "numeric/LowDegreeRoots.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "numeric/PolynomialRoots.h"

namespace {

// What counts as 0.
constexpr double kNegligibleInQuadratic = 1e-6;  // coefficients and the discriminant
constexpr double kNegligibleInCubic = 1e-8;      // the first and the last coefficient
constexpr double kNegligibleInQuartic = 1e-4;    // the leading coefficient

// Two sums of roots that differ by less than this part of the roots' size are equal.
constexpr double kEqualSums = 1e-9;

// Lets the absolute limits work for tiny coefficients: 1e-9 and 2e-9 become 0.5 and 1 instead of
// passing for 0. Coefficients that are all 0 stay so.
template <size_t kCount>
std::array<double, kCount> ScaledUp(std::array<double, kCount> coefficients) {
  double largest = 0;
  for (const double coefficient : coefficients) largest = std::max(largest, std::abs(coefficient));
  if (largest == 0 || largest >= 1) return coefficients;
  for (double& coefficient : coefficients) coefficient /= largest;
  return coefficients;
}

LowDegreeRoots EachOnce(const std::vector<MultipleRoot>& found) {
  LowDegreeRoots roots;
  for (const MultipleRoot& root : found) roots.Append(root.x);
  return roots;
}

// The order in which the two quadratic factors of Ferrari's method give them.
LowDegreeRoots InPairs(const std::array<double, 4>& rising) {
  const auto [a, b, c, d] = rising;
  if (b == c) return {4, {d, c, b, a}};
  // Roots 1, 2, 3, 10 have the sums 5 and 11 and give 10, 1, 3, 2; roots 0, 5, 6, 7 have 11 and 7
  // and give 6, 5, 7, 0. For equal sums the outer pair comes first, and the tolerance keeps
  // rounding from deciding that.
  const bool innerFirst = (b + c) - (a + d) > kEqualSums * (std::abs(a) + std::abs(d));
  return innerFirst ? LowDegreeRoots{4, {c, b, d, a}} : LowDegreeRoots{4, {d, a, c, b}};
}

}  // namespace

// The root whose terms would cancel follows from the product of both.
std::array<double, 2> QuadraticRoots(const std::array<double, 3>& coefficients,
                                     double discriminant) {
  const auto [a0, a1, a2] = coefficients;
  // Both terms have the same sign, so nothing cancels. For x^2 - 3x + 2 the sum is 4, which gives
  // 2 directly and 2 * 2 / 4 = 1 as the other root.
  const double sum = a1 < 0 ? std::sqrt(discriminant) - a1 : -a1 - std::sqrt(discriminant);
  const double direct = sum / (2 * a2);
  // The sum is 0 only if a1 and the discriminant are; then both roots are 0, and dividing would
  // give 0 / 0.
  const double other = sum == 0 ? 0 : 2 * a0 / sum;
  return a1 < 0 ? std::array{direct, other} : std::array{other, direct};
}

LowDegreeRoots solve_linear(const std::array<double, 2>& coefficients) {
  const auto [a0, a1] = ScaledUp(coefficients);
  if (std::abs(a1) >= kNegligibleInQuadratic) return {1, {-a0 / a1}};
  return {std::abs(a0) < kNegligibleInQuadratic ? LowDegreeRoots::kEveryValue : 0, {}};
}

LowDegreeRoots solve_quadratic(const std::array<double, 3>& coefficients) {
  const auto [a0, a1, a2] = ScaledUp(coefficients);
  if (std::abs(a2) < kNegligibleInQuadratic) return solve_linear({a0, a1});
  const double discriminant = a1 * a1 - 4 * a2 * a0;
  // A discriminant that is negative by no more than rounding counts as 0 and gives the double root
  // below, so QuadraticRoots never takes the root of a negative number. Not-a-number has no roots.
  if (!(discriminant >= -kRootRounding * a1 * a1)) return {};
  if (discriminant < kNegligibleInQuadratic) return {1, {-a1 / (2 * a2)}};
  const auto [plus, minus] = QuadraticRoots({a0, a1, a2}, discriminant);
  return {2, {plus, minus}};
}

LowDegreeRoots solve_cubic(const std::array<double, 4>& coefficients) {
  const auto [a0, a1, a2, a3] = ScaledUp(coefficients);
  if (std::abs(a3) < kNegligibleInCubic) return solve_quadratic({a0, a1, a2});
  if (std::abs(a0) < kNegligibleInCubic) {
    // Without a constant term x is a factor, and the other coefficients move down by one degree.
    LowDegreeRoots roots{1, {0}};
    for (const double root : solve_quadratic({a1, a2, a3})) roots.Append(root);
    return roots;
  }
  std::vector<MultipleRoot> found = RootsWithMultiplicity(coefficients);
  // For (x - 1)^2 (x - 3) the rising order is 1, 3, and the answer is 3, 1.
  if (found.size() == 2 && found[0].multiplicity == 2) std::swap(found[0], found[1]);
  return EachOnce(found);
}

LowDegreeRoots solve_quartic(const std::array<double, 5>& coefficients) {
  const auto [a0, a1, a2, a3, a4] = ScaledUp(coefficients);
  if (std::abs(a4) < kNegligibleInQuartic) return solve_cubic({a0, a1, a2, a3});
  std::vector<MultipleRoot> found = RootsWithMultiplicity(coefficients);
  LowDegreeRoots rising;
  for (const MultipleRoot& root : found) {
    rising.Append(root.x);
    // The count gets to 4 with four simple roots, with one double and two simple ones, or with two
    // double ones. A triple or fourfold root is listed once, so it leads to the falling order
    // below.
    if (root.multiplicity == 2) rising.Append(root.x);
  }
  if (rising.count == 4) return InPairs(rising.values);
  std::ranges::reverse(found);
  return EachOnce(found);
}

LowDegreeRoots solve_cubic_scaled(const std::array<double, 4>& coefficients, double) {
  return solve_cubic(coefficients);
}

LowDegreeRoots solve_quartic_scaled(const std::array<double, 5>& coefficients, double) {
  return solve_quartic(coefficients);
}

/*
 * Computes factorials, binomials and single B-spline basis functions directly, each call on its
 * own and without shared state.
 */
#include "numeric/BasisValues.h"

#include <algorithm>
#include <cmath>
#include <vector>

double factorial(int n) {
  double product = 1;
  for (int i = 2; i <= n && std::isfinite(product); ++i) product *= i;
  return product;
}

double binomial_coefficient(int n, int k) {
  if (k < 0 || k > n) return 0;
  double value = 1;
  // After step i the value is C(n, i), so each division comes out even: C(5, 3) takes two steps, 5
  // and 10.
  for (int i = 1; i <= std::min(k, n - k); ++i) value = value * (n - i + 1) / i;
  return value;
}

double b_spline_basis(int index, int order, double t, std::span<const double> knots) {
  constexpr double kSameKnot = 1e-10;
  if (index < 0 || order < 1 || index + order >= std::ssize(knots)) return 0;
  const size_t spans = static_cast<size_t>(order);
  const auto k = knots.subspan(static_cast<size_t>(index), spans + 1);
  const bool atEnd = knots.back() <= t && t <= knots.back() + kSameKnot;
  if (atEnd) t = knots.back();

  // By Cox and de Boor, from the functions of order 1 upwards.
  std::vector<double> values(spans);
  for (size_t i = 0; i < spans; ++i) {
    // At the last knot the spans hold their end instead of their start; otherwise every function
    // would be 0 there.
    values[i] = atEnd ? k[i] < t && t <= k[i + 1] : k[i] <= t && t < k[i + 1];
  }
  const auto share = [](double value, double part, double whole) {
    // Repeated knots make the whole 0, and such a term counts as 0.
    return value != 0 && std::abs(whole) > kSameKnot ? value * part / whole : 0;
  };
  for (size_t degree = 1; degree < spans; ++degree) {
    // Rising i lets values[i + 1] still be of the lower degree when it is read.
    for (size_t i = 0; i + degree < spans; ++i) {
      const double end = k[i + degree + 1];
      values[i] = share(values[i], t - k[i], k[i + degree] - k[i]) +
                  share(values[i + 1], end - t, end - k[i + 1]);
    }
  }
  return values[0];
}

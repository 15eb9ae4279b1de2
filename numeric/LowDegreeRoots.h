#pragma once

#include <array>
#include <cstddef>

// Real roots of a0 + a1 x + ... up to degree four, in a fixed order.
//
// A leading coefficient that is negligible lowers the degree: below 1e-6 up to degree two, 1e-8 for
// the cubic, 1e-4 for the quartic. These limits are absolute, but coefficients that all are smaller
// than 1 are first divided by the largest. PolynomialRoots.h has no such limits.

struct LowDegreeRoots {
  static constexpr int kEveryValue = -1;

  int count = 0;  // kEveryValue when all coefficients are 0
  std::array<double, 4> values{};

  void Append(double root) { values[static_cast<size_t>(count++)] = root; }
  const double* begin() const { return values.data(); }
  const double* end() const { return values.data() + (count > 0 ? count : 0); }
};

// The formula without limits, for a2 other than 0 and a discriminant that isn't negative. Neither
// root loses digits; that with +sqrt comes first.
std::array<double, 2> QuadraticRoots(const std::array<double, 3>& coefficients,
                                     double discriminant);

LowDegreeRoots solve_linear(const std::array<double, 2>& coefficients);

// The root with +sqrt first. A discriminant from 0 to 1e-6 gives one root.
LowDegreeRoots solve_quadratic(const std::array<double, 3>& coefficients);

// Rising, each root once, but a simple root comes before a double one. With a constant term below
// 1e-8 it is 0 and then the roots of the quadratic that remains.
LowDegreeRoots solve_cubic(const std::array<double, 4>& coefficients);

// Of four roots the outer and the inner pair, the one with the larger sum first, each falling; a
// double root among them comes twice, and where it lies between the others all four are falling.
// Otherwise falling, each root once.
LowDegreeRoots solve_quartic(const std::array<double, 5>& coefficients);

// For callers that know the size of the roots. The search doesn't depend on it: the answers are
// those above.
LowDegreeRoots solve_cubic_scaled(const std::array<double, 4>& coefficients, double hint);
LowDegreeRoots solve_quartic_scaled(const std::array<double, 5>& coefficients, double ratio);

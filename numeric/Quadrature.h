#pragma once

#include <functional>
#include <span>

// Integrals by Gauss and Legendre. A rule of n points is exact for polynomials up to the degree
// 2n - 1, and never asks for a value at an end of the range.

struct GaussPoint {
  double place = 0;   // in (0, 1)
  double weight = 0;  // their sum is 1
};

inline constexpr int kMostGaussPoints = 32;

// With rising places. The count is brought into 1 to kMostGaussPoints; the rules last for ever.
std::span<const GaussPoint> GaussRule(int count);

// One rule over the range, which may fall. The values can be of any type that has += and
// * double, and whose {} is zero.
template <class Function>
auto Integrate(const Function& function, double start, double end, int count) {
  decltype(function(start) * 1.0) sum{};
  const double length = end - start;
  for (const auto [place, weight] : GaussRule(count)) {
    sum += function(start + place * length) * (weight * length);
  }
  return sum;
}

struct Integral {
  double value = 0;
  double error = 0;  // estimated; above the tolerance when the halving had to give up
};

// Halves the piece with the largest error until all errors together are within the absolute
// tolerance, or within rounding. It gives up at 2,000 pieces.
Integral IntegrateToTolerance(const std::function<double(double)>& function, double start,
                              double end, double tolerance);

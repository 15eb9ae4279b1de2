/*
 * Checks the fixed rules on powers that they must integrate exactly, and the adaptive integration
 * by the error that it reports.
 */
#include "numeric/Quadrature.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

TEST(Quadrature, EachRuleIsExactUpToItsDegree) {
  for (int count = 1; count <= kMostGaussPoints; ++count) {
    for (int degree = 0; degree < 2 * count; ++degree) {
      // The antiderivative is 2 (x / 2)^(degree + 1), so the integral from 2 back to 0 is -2 for
      // every degree.
      const auto power = [degree](double x) { return (degree + 1) * std::pow(x / 2, degree); };
      EXPECT_NEAR(Integrate(power, 2, 0, count), -2, 1e-13) << count << " " << degree;
    }
  }
}

TEST(Quadrature, HalvesUntilTheToleranceHoldsOrSaysThatItDoesNot) {
  // The slope is infinite at both ends, which a single polynomial rule follows badly.
  const auto halfCircle = [](double x) { return std::sqrt(1 - x * x); };
  const Integral area = IntegrateToTolerance(halfCircle, -1, 1, 1e-10);
  EXPECT_LE(area.error, 1e-10);
  EXPECT_NEAR(area.value, std::numbers::pi / 2, 1e-10);
  // About 160 million periods, too many to resolve by halving.
  const auto noise = [](double x) { return std::sin(1e9 * x); };
  EXPECT_GT(IntegrateToTolerance(noise, 0, 1, 1e-10).error, 1e-10);
}

#include "numeric/BSplineBasis.h"

#include <gtest/gtest.h>

#include <cmath>

#include "numeric/KnotVector.h"
#include "tests/numeric/RandomSpline.h"

namespace {

// The k-th derivative of (y - t)^degree by t.
double PowerDerivative(double y, double t, int degree, int k) {
  double factor = 1;
  for (int i = 0; i < k; ++i) factor *= i - degree;
  return k > degree ? 0 : factor * std::pow(y - t, degree - k);
}

}  // namespace

// Three polynomials are known combinations of the basis functions: 1 has the factors 1, t the means
// of the knots inside each function's support, and (y - t)^degree the products of their distances
// from y. Derivatives have to follow.
TEST(BSplineBasis, ReproducesPolynomialsAndTheirDerivatives) {
  RandomSpline random(1);
  for (int degree = 1; degree <= 12; ++degree) {
    for (int round = 0; round < 40; ++round) {
      const bool clamped = round % 2 == 0;
      const std::vector<double> knots = random.Knots(degree, 4, degree + 1, clamped);
      const double t = random.Number(knots[degree], knots[knots.size() - degree - 1]);
      const double y = t + random.Number(-1, 1);
      const size_t span = FindSpan(knots, t);
      const int order = degree + 1;
      std::vector<double> rows((order + 1) * (degree + 1));
      BasisDerivatives(knots, degree, span, t, order, rows);

      for (int k = 0; k <= order; ++k) {
        double sum = 0, mean = 0, product = 0, scale = 1;
        for (int i = 0; i <= degree; ++i) {
          const double value = rows[k * (degree + 1) + i];
          double meanKnot = 0, distances = 1;
          for (int j = 1; j <= degree; ++j) {
            const double knot = knots[span - degree + i + j];
            meanKnot += knot / degree;
            distances *= y - knot;
          }
          sum += value;
          mean += value * meanKnot;
          product += value * distances;
          scale += std::abs(value) * (std::abs(meanKnot) + std::abs(distances));
        }
        const double tolerance = 1e-13 * scale;
        EXPECT_NEAR(sum, k == 0 ? 1 : 0, tolerance) << degree << " " << k;
        EXPECT_NEAR(mean, k == 0 ? t : k == 1 ? 1 : 0, tolerance) << degree << " " << k;
        EXPECT_NEAR(product, PowerDerivative(y, t, degree, k), tolerance) << degree << " " << k;
      }
    }
  }
}

TEST(BSplineBasis, ContinuesTheLastIntervalBeyondItsEnd) {
  const std::vector<double> knots{0, 0, 0, 1, 1, 1};
  std::vector<double> values(3);
  BasisValues(knots, 2, FindSpan(knots, 2), 2, values);
  EXPECT_EQ(values, (std::vector<double>{1, -4, 4}));  // (1 - t)^2, 2 t (1 - t), t^2
}

// The functions over the first intervals of open ends equal those over any other ones, shifted.
TEST(BSplineBasis, OuterIntervalsOfOpenEndsHoldTheFunctionsThatExist) {
  const std::vector<double> knots{0, 1, 2, 3, 4, 5, 6, 7};
  for (int span : {0, 1, 2, 3, 4, 5, 6}) {
    std::vector<double> values(4);
    BasisValues(knots, 3, span, span + 0.5, values);
    const double expected[] = {1 / 48.0, 23 / 48.0, 23 / 48.0, 1 / 48.0};
    for (int i = 0; i < 4; ++i) {
      const int function = span - 3 + i;
      if (function < 0 || function > 3) continue;
      EXPECT_NEAR(values[i], expected[i], 1e-15) << span;
    }
  }
}

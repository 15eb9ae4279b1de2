/*
 * Checks the change from power coefficients to Bézier values and the joining of segments into one
 * B-spline, by evaluating the results in another way. The first test takes a polynomial's value
 * from its power coefficients, converts them in place and evaluates again from the Bézier values.
 * The second gives random data at uneven parameters to JoinSegments and asks the curve for them
 * again. Fixed seeds make a failure repeatable.
 */
#include "numeric/PowerBasis.h"

#include <gmock/gmock.h>

#include "tests/numeric/RandomSpline.h"

using testing::DoubleNear;
using testing::Pointwise;

TEST(PowerBasis, BezierValuesGiveTheSamePolynomial) {
  RandomSpline random(1);
  for (size_t degree = 0; degree <= 7; ++degree) {
    std::vector<double> coefficients(degree + 1);
    std::ranges::generate(coefficients, [&] { return random.Number(-1, 1); });
    const double length = random.Number(0.1, 3);
    const double s = random.Number(0, length);
    double expected = 0;
    // Horner's rule, which has to run before PowerToBezier overwrites the coefficients.
    for (size_t j = degree + 1; j-- > 0;) expected = expected * s + coefficients[j];

    PowerToBezier(coefficients, length);
    // De Casteljau's scheme: a round leaves one value fewer, until coefficients[0] is the
    // polynomial at s. Degree 0 needs no round.
    for (size_t left = degree; left > 0; --left) {
      for (size_t j = 0; j < left; ++j) {
        coefficients[j] += s / length * (coefficients[j + 1] - coefficients[j]);
      }
    }
    EXPECT_NEAR(coefficients[0], expected, 1e-12 * (1 + std::abs(expected)));
  }
}

// Points and derivatives at both ends determine each segment.
TEST(PowerBasis, JoinedSegmentsHaveThePointsAndDerivativesOfTheirJunctions) {
  RandomSpline random(2);
  const std::vector<double> parameters{-1, 0, 0.5, 4, 4.2};
  const auto randomData = [&] {
    std::vector<double> numbers(3 * parameters.size());
    std::ranges::generate(numbers, [&] { return random.Number(-1, 1); });
    return numbers;
  };
  const std::vector<double> data[] = {randomData(), randomData(), randomData()};
  for (const int degree : {3, 5}) {
    // Cubic segments take up first derivatives (order 1), quintic ones second derivatives too
    // (order 2).
    const int order = degree / 2;
    JunctionData junctions{3, parameters, data[0], data[1], {}};
    if (degree == 5) junctions.secondDerivatives = data[2];
    const BSpline curve = JoinSegments(junctions);
    ASSERT_TRUE(IsValid(curve));
    EXPECT_EQ(curve.degree, degree);
    // A junction accounts for (degree + 1) / 2 points: the five here give 10 for cubics and 15 for
    // quintics.
    EXPECT_EQ(PointCount(curve), parameters.size() * (degree + 1) / 2);
    for (size_t i = 0; i < parameters.size(); ++i) {
      std::vector<double> found((order + 1) * 3);
      Evaluate(curve, parameters[i], order, found);
      for (int k = 0; k <= order; ++k) {
        EXPECT_THAT(std::span(found).subspan(3 * k, 3),
                    Pointwise(DoubleNear(1e-11), std::span(data[k]).subspan(3 * i, 3)));
      }
    }
  }
}

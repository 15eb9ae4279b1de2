/*
 * Checks interpolation by sampling a known spline at given parameters and asking for the spline
 * through these points. Create() sets up the problem from degree, knots and parameters and yields
 * nothing if they don't determine a curve; Through() then takes the points, one for each parameter
 * and in the same order. Further tests measure how well a circle is approximated, solve a system
 * of thousands of points and try parameters that have to be refused.
 */
#include "numeric/Interpolation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "numeric/KnotVector.h"

namespace {

// Where the basis functions have their weight: the means of `degree` successive knots.
std::vector<double> MeansOfKnots(const std::vector<double>& knots, int degree) {
  std::vector<double> means;
  // The first and last knot are left out, which gives as many means as the curve has control
  // points. For degree 1 and the knots 2, 2, 3, 3 they are 2 and 3.
  for (size_t i = 1; i + degree < knots.size(); ++i) {
    double sum = 0;
    for (int k = 0; k < degree; ++k) sum += knots[i + k];
    means.push_back(sum / degree);
  }
  return means;
}

std::vector<double> Sample(const BSpline& curve, const std::vector<double>& parameters) {
  std::vector<double> points;
  std::vector<double> point(curve.dimension);
  for (const double t : parameters) {
    Evaluate(curve, t, 0, point);
    points.insert(points.end(), point.begin(), point.end());
  }
  return points;
}

TEST(Interpolation, GivesBackTheCurveItsPointsAreFrom) {
  const struct {
    const char* what;
    int degree;
    std::vector<double> knots;
  } cases[] = {
      {"a line", 1, {2, 2, 3, 3}},
      {"a polyline", 1, {0, 0, 1, 5, 6, 6}},
      {"a cubic with uneven knots", 3, {0, 0, 0, 0, 0.001, 1, 1, 7, 7, 7, 7}},
      {"ends that aren't clamped", 3, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}},
      {"degree 7", 7, {-1, -1, -1, -1, -1, -1, -1, -1, 0, 0, 0, 3, 4, 4, 4, 4, 4, 4, 4, 4}},
  };
  for (const auto& one : cases) {
    BSpline curve{one.degree, 2, one.knots, {}};
    std::vector<double> parameters = MeansOfKnots(one.knots, one.degree);
    // The control points are arbitrary. They come back because the curve in this spline space
    // through the samples is unique.
    for (size_t i = 0; i < parameters.size(); ++i) {
      curve.points.push_back(std::sin(3.0 * i));
      curve.points.push_back(i * i);
    }
    for (const bool reversed : {false, true}) {
      // The parameters needn't ascend. The samples are taken in the reversed order too, so the
      // same control points are expected.
      if (reversed) std::reverse(parameters.begin(), parameters.end());
      const auto interpolation = Interpolation::Create(one.degree, one.knots, parameters);
      ASSERT_TRUE(interpolation) << one.what;
      const BSpline found = interpolation->Through(Sample(curve, parameters), 2);
      EXPECT_EQ(found.knots, curve.knots);
      for (size_t i = 0; i < curve.points.size(); ++i) {
        EXPECT_NEAR(found.points[i], curve.points[i], 1e-10) << one.what << " " << i;
      }
    }
  }
}

TEST(Interpolation, AQuarterOfACircleInDegreeFive) {
  constexpr double kStep = std::numbers::pi / 6;
  const std::vector<double> parameters = {0, kStep / 2, kStep, 2 * kStep, 2.5 * kStep, 3 * kStep};
  std::vector<double> points;
  for (const double t : parameters) points.insert(points.end(), {std::cos(t), std::sin(t)});
  // Two knots sixfold in degree 5 make a single polynomial piece with 6 control points, one for
  // each parameter.
  const BSpline arc = Interpolation::Create(5, ToFullKnots({{0, 3 * kStep}, {6, 6}}), parameters)
                          ->Through(points, 2);

  double farthest = 0;
  std::vector<double> point(2);
  for (int i = 0; i <= 1000; ++i) {
    Evaluate(arc, 3 * kStep * i / 1000, 0, point);
    farthest = std::max(farthest, std::abs(std::hypot(point[0], point[1]) - 1));
  }
  // The bound is two-sided: the error of the quintic itself is known, so a much smaller one would
  // also be wrong.
  EXPECT_NEAR(farthest, 1.6e-5, 1e-6);
}

TEST(Interpolation, AQuinticThroughThousandsOfPoints) {
  constexpr int kSegments = 1000;  // a screw line, 3 points for each segment
  std::vector<double> parameters;
  for (int i = 0; i <= 3 * kSegments; ++i) parameters.push_back(i / 3.0);
  // Thirds from 0 to 1000 are 3001 parameters, but the curve has 12 + 999 * 3 - 6 = 3003 control
  // points. One more near each end fills the gap, inserted so that the order is kept.
  parameters.insert(parameters.begin() + 1, 1 / 6.0);
  parameters.insert(parameters.end() - 1, kSegments - 1 / 6.0);
  DistinctKnots knots;
  for (int i = 0; i <= kSegments; ++i) {
    knots.values.push_back(i);
    knots.multiplicities.push_back(i == 0 || i == kSegments ? 6 : 3);
  }
  std::vector<double> points;
  for (const double t : parameters) {
    points.insert(points.end(), {500 * std::cos(t), 500 * std::sin(t), t});
  }

  const auto interpolation = Interpolation::Create(5, ToFullKnots(knots), parameters);
  ASSERT_TRUE(interpolation);
  const std::vector<double> reached = Sample(interpolation->Through(points, 3), parameters);
  ASSERT_EQ(reached.size(), 3 * 3003);
  // Stops at the first deviation, as a failure here could otherwise print thousands of lines.
  for (size_t i = 0; i < points.size(); ++i) ASSERT_NEAR(reached[i], points[i], 1e-11 * 1000) << i;
}

TEST(Interpolation, RefusesParametersThatDontDetermineTheCurve) {
  // Ten knots in degree 3 make 6 control points, so 6 parameters are needed. They must also be
  // spread out: the last basis function is zero up to 2, so parameters that end at 0.9 say nothing
  // about its point.
  const std::vector<double> knots = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3};
  const std::vector<double> cases[] = {
      {0, 0.5, 0.5, 2, 2.5, 3},      // twice the same
      {0, 0.2, 0.4, 0.6, 0.8, 0.9},  // none behind the first interval
      {0, 0.5, 1, 2, 3},             // too few
      {0, 0.5, 1, 1.5, 2, 2.5, 3},   // too many
      {0, 0.5, std::nan(""), 2, 2.5, 3},
      {},
  };
  for (const std::vector<double>& parameters : cases) {
    EXPECT_FALSE(Interpolation::Create(3, knots, parameters)) << testing::PrintToString(parameters);
  }
  // Unlike the refused sets, this one has a parameter inside the reach of each basis function in
  // turn, though they aren't the means of the knots.
  EXPECT_TRUE(Interpolation::Create(3, knots, std::vector<double>{0, 0.5, 1, 2, 2.5, 3}));
}

}  // namespace

/*
 * Checks the search for the nearest point on polynomial and rational curves. Random curves are
 * compared with dense sampling, which can't prove the answer but exposes a search that settled on
 * the wrong part of the curve. Known places with corners, cusps and seams test the parameter too,
 * and centres of arcs test the case in which no point is preferred. Subject hides whether a curve
 * is rational, so that the same tests run on both kinds.
 */
#include "numeric/NearestPoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "numeric/RationalArc.h"
#include "tests/numeric/RandomSpline.h"

namespace {

// Some curves are closed, some run through the same points twice.
BSpline RandomCurve(RandomSpline& random, int dimension) {
  BSpline curve = random.Curve(random.Integer(1, 5), dimension, random.Integer(0, 3) > 0);
  const int kind = random.Integer(0, 2);
  // Counted in numbers but rounded to whole points, so coordinates keep their places. With 5
  // points of dimension 2 it is 4, and the two copied ranges don't overlap.
  const size_t half = PointCount(curve) / 2 * dimension;
  if (kind == 1) std::copy_n(curve.points.begin(), dimension, curve.points.end() - dimension);
  if (kind == 2) std::copy_n(curve.points.begin(), half, curve.points.end() - half);
  return curve;
}

// The last coordinate becomes the weight, which is negative all along some curves.
BSpline RandomRationalCurve(RandomSpline& random, int dimension) {
  BSpline curve = RandomCurve(random, dimension);
  // One sign for the whole curve: weights of mixed sign could add up to zero and send the curve to
  // infinity.
  const double sign = random.Integer(0, 3) > 0 ? 1 : -1;
  for (size_t i = 0; i < curve.points.size(); i += dimension) {
    const double weight = sign * std::pow(10, random.Number(-1, 1));
    // Rational control points are stored multiplied by their weight, which lies between 0.1 and 10
    // in size.
    for (int k = 0; k + 1 < dimension; ++k) curve.points[i + k] *= weight;
    curve.points[i + dimension - 1] = weight;
  }
  return curve;
}

struct Subject {
  BSpline curve;
  bool rational;

  // The weight is stored as a dimension of the curve but isn't a coordinate of its points, so
  // targets have one number less.
  size_t Coordinates() const { return curve.dimension - (rational ? 1 : 0); }
  std::vector<double> At(double t) const {
    std::vector<double> point(Coordinates());
    rational ? EvaluateRational(curve, t, 0, point) : Evaluate(curve, t, 0, point);
    return point;
  }
  double Distance(double t, const std::vector<double>& target) const {
    const std::vector<double> point = At(t);
    double square = 0;
    for (size_t i = 0; i < point.size(); ++i) square += std::pow(point[i] - target[i], 2);
    return std::sqrt(square);
  }
  CurveLocation Nearest(const std::vector<double>& target) const {
    return rational ? NearestPointRational(curve, target) : NearestPoint(curve, target);
  }
  double NearestSample(const std::vector<double>& target) const {
    double nearest = 1e300;
    // These are the knot intervals of the domain. Those without length are skipped, the others are
    // sampled at 201 places including both ends.
    for (size_t i = curve.degree; i < PointCount(curve); ++i) {
      const double length = curve.knots[i + 1] - curve.knots[i];
      for (int k = 0; k <= 200 && length > 0; ++k) {
        nearest = std::min(nearest, Distance(curve.knots[i] + length * k / 200, target));
      }
    }
    return nearest;
  }
};

class RandomCurves : public testing::TestWithParam<bool> {
 protected:
  Subject Next() {
    const int dimension = random.Integer(2, 3);
    // One dimension more makes room for the weight.
    if (GetParam()) return {RandomRationalCurve(random, dimension + 1), true};
    return {RandomCurve(random, dimension), false};
  }

  RandomSpline random{3};
};
INSTANTIATE_TEST_SUITE_P(, RandomCurves, testing::Bool(),
                         [](const auto& test) { return test.param ? "Rational" : "Polynomial"; });

TEST_P(RandomCurves, NoSampleIsNearer) {
  for (int round = 0; round < 400; ++round) {
    const Subject subject = Next();
    std::vector<double> target(subject.Coordinates());
    for (double& coordinate : target) coordinate = random.Number(-1.5, 1.5);
    const CurveLocation nearest = subject.Nearest(target);
    // The first check finds a nearer point that was overlooked, the second a distance that doesn't
    // belong to the returned parameter.
    EXPECT_LE(nearest.distance, subject.NearestSample(target) + 1e-12) << round;
    EXPECT_NEAR(subject.Distance(nearest.parameter, target), nearest.distance, 1e-12) << round;
  }
}

TEST_P(RandomCurves, PointsOnTheCurveAreFound) {
  for (int round = 0; round < 4000; ++round) {
    const Subject subject = Next();
    // The target lies on the curve by construction, so a distance above rounding means that the
    // search missed its part of the curve.
    const double t = random.Number(DomainStart(subject.curve), DomainEnd(subject.curve));
    EXPECT_LE(subject.Nearest(subject.At(t)).distance, 1e-13) << round;
  }
}

// On the polyline (1, -2) is nearest to (1, 0), a quarter along the segment from 0 to 4, hence
// parameter 0.25 and distance 2. Where several parameters are equally good, on the curve without
// length and at the seam, the start of the domain is expected.
TEST(NearestPoint, KnownPlaces) {
  const BSpline polyline{1, 2, {0, 0, 1, 2, 2}, {0, 0, 4, 0, 4, 3}};
  const BSpline cusp{3, 2, {0, 0, 0, 0, 1, 1, 1, 1}, {0, 0, 3, 3, 0, 3, 3, 0}};  // at (1.5, 2.25)
  const BSpline still{2, 2, {0, 0, 0, 1, 1, 1}, {5, 5, 5, 5, 5, 5}};
  const BSpline circle = RationalArc(0, 2 * std::numbers::pi, 4);
  // The middle control point has no place of its own, as its weight is 0. At 0.5 the sums are (0,
  // 0.5) with weight 0.5, which is the point (0, 1).
  const BSpline halfCircle{2, 3, {0, 0, 0, 1, 1, 1}, {1, 0, 1, 0, 1, 0, -1, 0, 1}};
  const struct {
    const char* what;
    const BSpline& curve;
    std::vector<double> target;
    CurveLocation known;
  } cases[] = {
      {"inside a segment", polyline, {1, -2}, {0.25, 2}},
      {"a corner", polyline, {4, 0}, {1, 0}},
      {"beyond the end", polyline, {4, 5}, {2, 2}},
      {"a cusp", cusp, {1.5, 2.25}, {0.5, 0}},
      {"before a cusp", cusp, {1.5, 3.25}, {0.5, 1}},
      {"a curve without length", still, {5, 6}, {0, 1}},
      {"a circle's seam", circle, {1, 0}, {0, 0}},
      {"a circle's lowest point", circle, {0, -4}, {1.5 * std::numbers::pi, 3}},
      {"a half circle with an inner weight of 0", halfCircle, {0, 0.75}, {0.5, 0.25}},
  };
  for (const auto& one : cases) {
    // The cases hold references, so comparing addresses tells which curves carry weights.
    const bool rational = &one.curve == &circle || &one.curve == &halfCircle;
    const CurveLocation nearest = Subject{one.curve, rational}.Nearest(one.target);
    EXPECT_NEAR(nearest.parameter, one.known.parameter, 1e-7) << one.what;
    EXPECT_NEAR(nearest.distance, one.known.distance, 1e-13) << one.what;
  }
}

// All points are equally near there, but for rounding: nothing to search for, however long.
TEST(NearestPoint, TheCentresOfArcs) {
  RandomSpline random(5);
  for (int round = 0; round < 1000; ++round) {
    const double radius = std::pow(10, random.Number(-2, 3));
    // Odd rounds move the centre away from the origin, where coordinates are rounded more coarsely
    // compared with a small radius.
    const double reach = round % 2 ? 1000 : 0;
    const std::vector<double> centre = {random.Number(-reach, reach), random.Number(-reach, reach)};
    BSpline arc = RationalArc(random.Number(0, 6), random.Number(0.1, 6), 4);
    RaiseDegree(arc, random.Integer(2, 9));
    for (size_t i = 0; i < arc.points.size(); i += 3) {
      for (size_t k = 0; k < 2; ++k) {
        // The shift is multiplied by the weight because the coordinates already are. Dividing by
        // the weight then gives radius * x + centre.
        arc.points[i + k] = radius * arc.points[i + k] + centre[k] * arc.points[i + 2];
      }
    }
    EXPECT_NEAR(NearestPointRational(arc, centre).distance, radius, 1e-10);
  }
}

}  // namespace

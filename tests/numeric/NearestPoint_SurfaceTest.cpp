/*
 * Checks the nearest point on surfaces, and the bounded search on a curve. A search object is
 * built once from its surface and then asked for many targets. Random surfaces are compared with a
 * grid of samples, while spheres and tori have exact distances to compare with. FoundDistance()
 * ties these tests together: it also evaluates the surface at the returned parameters and checks
 * that the reported distance belongs to them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "numeric/NearestPoint.h"
#include "numeric/RationalArc.h"
#include "tests/numeric/RandomSurface.h"

namespace {

using std::numbers::pi;
using Point = std::array<double, 3>;

double Distance(std::span<const double> a, const Point& b) {
  return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

// An arc about (major, 0, 0) in the XZ plane, turned about Z.
BSplineSurface Turned(double major, double minor, double start, double sweep) {
  const BSpline turn = RationalArc(0, 2 * pi, 4);
  const BSpline arc = RationalArc(start, sweep, 3);
  BSplineSurface surface{2, 2, 4, turn.knots, arc.knots, {}};
  for (size_t i = 0; i < turn.points.size(); i += 3) {
    for (size_t j = 0; j < arc.points.size(); j += 3) {
      const double *t = &turn.points[i], *a = &arc.points[j];
      // Still multiplied by the weight a[2]; divided by it, this is major + minor * cosine, the
      // distance from the Z axis. The product t[2] * a[2] below is the weight of the surface
      // point.
      const double radius = major * a[2] + minor * a[0];
      surface.points.insert(surface.points.end(),
                            {t[0] * radius, t[1] * radius, t[2] * minor * a[1], t[2] * a[2]});
    }
  }
  return surface;
}

double FoundDistance(const NearestPointOnSurface& search, const BSplineSurface& surface,
                     const Point& target) {
  const SurfaceLocation found = search.Find(target).value();
  EXPECT_NEAR(Distance(PointAt(surface, found.u, found.v), target), found.distance, 1e-11);
  return found.distance;
}

}  // namespace

TEST(NearestPointOnSurface, IsNeverFartherThanTheBestSample) {
  constexpr int kSamples = 150;
  RandomSpline random(3);
  for (int round = 0; round < 8; ++round) {
    // Odd rounds are rational, and the search in the next line has to be told the same.
    const BSplineSurface surface = RandomSurface(random, round % 2, round % 4 < 3);
    const NearestPointOnSurface search(surface, Rational{round % 2 == 1});
    std::vector<Point> samples;
    for (int i = 0; i <= kSamples; ++i) {
      for (int j = 0; j <= kSamples; ++j) {
        const auto [u, v] = InDomain(surface, 1.0 * i / kSamples, 1.0 * j / kSamples);
        const std::vector<double> point = PointAt(surface, u, v);
        // Kept for the whole round, since evaluating 151 * 151 points anew for 15 targets would be
        // slow.
        samples.push_back({point[0], point[1], point[2]});
      }
    }
    for (int count = 0; count < 15; ++count) {
      const Point target{random.Number(-1, 1), random.Number(-1, 1), random.Number(-1, 1)};
      double best = kAnyDistance;
      for (const Point& sample : samples) best = std::min(best, Distance(sample, target));
      const double distance = FoundDistance(search, surface, target);
      EXPECT_LE(distance, best + 1e-12);
      // The bound is tried closely on both sides of the distance: just below it nothing may be
      // found, just above it the point must be.
      EXPECT_FALSE(search.Find(target, distance * 0.999999));
      EXPECT_TRUE(search.Find(target, distance * 1.000001));
      // A target on the surface itself has to give a distance of nearly 0.
      const Point& own = samples[random.Integer(0, samples.size() - 1)];
      EXPECT_LT(FoundDistance(search, surface, own), 1e-11);
    }
  }
}

TEST(NearestPointOnSurface, KnowsSpheresAndToriAlsoWhereWholeCirclesAreEquallyFar) {
  // A half circle from pole to pole turned about its own axis. Its ends lie on that axis, so a
  // whole edge of the parameter range falls into one point at each pole.
  const BSplineSurface sphere = Turned(0, 10, -pi / 2, pi);
  const BSplineSurface torus = Turned(10, 3, 0, 2 * pi);
  const NearestPointOnSurface onSphere(sphere, Rational::kYes), onTorus(torus, Rational::kYes);
  // The origin is equally far from the whole sphere, and for the torus points on the axis have
  // whole circles of nearest points. (1e-4, 0, 10) is just beside a pole. (6, 8, 0) lies on the
  // sphere and in the middle of the tube, 3 from the torus.
  std::vector<Point> targets{{0, 0, 0}, {0, 0, 4}, {0, 0, -10}, {1e-4, 0, 10}, {6, 8, 0}};
  RandomSpline random(4);
  while (targets.size() < 100) {
    targets.push_back({random.Number(-15, 15), random.Number(-15, 15), random.Number(-15, 15)});
  }
  for (const Point& target : targets) {
    const auto [x, y, z] = target;
    EXPECT_NEAR(FoundDistance(onSphere, sphere, target), std::abs(std::hypot(x, y, z) - 10), 1e-10);
    EXPECT_NEAR(FoundDistance(onTorus, torus, target),
                std::abs(std::hypot(std::hypot(x, y) - 10, z) - 3), 1e-10);
  }
}

TEST(NearestPointOnCurve, AnswersOnlyWithinTheBound) {
  const NearestPointOnCurve circle(RationalArc(0, 2 * pi, 5), Rational::kYes);
  // 5 from the centre of the unit circle, so 4 from the circle itself.
  const std::array target{-3.0, 4.0};
  EXPECT_FALSE(circle.Find(target, 3.999));
  EXPECT_NEAR(circle.Find(target, 4.001).value().distance, 4, 1e-14);
  // A target that is no number gives no location instead of an arbitrary one.
  EXPECT_FALSE(circle.Find(std::array<double, 2>{NAN, 0}));
  EXPECT_FALSE(circle.HasPointWithin(target, 3.999));
  EXPECT_TRUE(circle.HasPointWithin(target, 4.001));
  EXPECT_FALSE(circle.HasPointWithin(target, 0));
}

/*
 * Checks arcs of the unit circle, built as rational splines, for their radius, direction, sweep
 * and closure. The first test walks along the arc in small steps and adds up the angles between
 * neighbouring points; the second compares the end points of a full circle.
 */
#include "numeric/RationalArc.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using std::numbers::pi;

TEST(RationalArc, RunsAlongTheCircleFromStartToEnd) {
  struct {
    double start, sweep;
    int pieces;
  } const cases[] = {{0, 2 * pi, 4}, {0, pi / 2, 1}, {-1, 0.001, 4}, {5, 2, 1}, {1, 2 * pi, 3}};
  for (const auto& [start, sweep, pieces] : cases) {
    const BSpline arc = RationalArc(start, sweep, pieces);
    ASSERT_TRUE(IsValid(arc));
    EXPECT_EQ(PointCount(arc), 2 * pieces + 1);
    double reached = 0;
    constexpr int kSteps = 1000;
    // Steps 0 and 1002 are the ends, 1 and 1001 lie a millionth of the sweep inside them, and any
    // other step i is at (i - 1) / 1000.
    for (int i = 0; i <= kSteps + 2; ++i) {
      // Also very near to both ends.
      const double part = i == 1            ? 1e-6
                          : i == kSteps + 1 ? 1 - 1e-6
                                            : std::clamp(i - 1, 0, kSteps) / double(kSteps);
      double point[2];
      EvaluateRational(arc, start + part * sweep, 0, point);
      EXPECT_NEAR(std::hypot(point[0], point[1]), 1, 1e-14);
      const double cosine =
          point[0] * std::cos(start + reached) + point[1] * std::sin(start + reached);
      const double sine =
          point[1] * std::cos(start + reached) - point[0] * std::sin(start + reached);
      // The point is first turned back by the angle reached so far, so atan2 sees a small step and
      // never jumps at pi, even in a whole turn.
      const double step = std::atan2(sine, cosine);
      // Step 0 compares the start with itself, where rounding may give 0 or less.
      ASSERT_TRUE(i == 0 || step > 0) << i;
      reached += step;
    }
    EXPECT_NEAR(reached, sweep, 1e-12);
  }
}

TEST(RationalArc, ClosesAWholeTurnExactly) {
  // The sine and cosine of 100 degrees aren't exact in doubles, so a last point computed from its
  // own angle could differ in the last bits. The comparison of all three numbers allows no
  // difference.
  const BSpline circle = RationalArc(100 * pi / 180, 2 * pi, 4);
  EXPECT_TRUE(
      std::equal(circle.points.begin(), circle.points.begin() + 3, circle.points.end() - 3));
}

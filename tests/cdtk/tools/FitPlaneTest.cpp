#include <gtest/gtest.h>

#include <vector>

#include "cdtk/tools/CDtkTools_FitPlane.h"

TEST(FitPlane, FindsTheAxesOfARaisedRectangle) {
  const Dtk_dir x(0.6, 0, 0.8), y(0, 1, 0), z(-0.8, 0, 0.6);
  const Dtk_pnt centre{1, 2, 3};
  std::vector<Dtk_pnt> points{centre + 0.4 * z};
  for (const double a : {-5, 5}) {
    for (const double b : {-2, 2}) points.push_back(centre + a * x + b * y - 0.1 * z);
  }
  const auto plane = CDtkTools_FitPlaneToPoints(points);
  EXPECT_EQ(plane.centroid, centre);
  EXPECT_NEAR(std::abs(plane.axis1.DotProduct(x)), 1, 1e-12);
  EXPECT_NEAR(std::abs(plane.normal.DotProduct(z)), 1, 1e-12);
  EXPECT_NEAR(plane.maxDistance, 0.4, 1e-12);
  EXPECT_NEAR(plane.meanDistance, 0.16, 1e-12);
  EXPECT_EQ(CDtkTools_FitPlaneToPoints(std::span(points).first(2)).maxDistance, kUnbounded);
}

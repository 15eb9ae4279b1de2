/*
 * Checks the derivatives of a surface's unit normal, computed from the derivatives of the surface.
 * On the unit sphere the normal equals the point, so its derivatives must equal those of the
 * surface.
 */
#include "sources/util/BaseTypes/geometry/SurfaceNormal.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

TEST(SurfaceNormal, OnTheUnitSphereItIsThePoint) {
  for (const double u : {0.0, 1.0, 4.0}) {
    for (const double v : {-1.5, 0.0, 0.7}) {
      const double cu = std::cos(u), su = std::sin(u), cv = std::cos(v), sv = std::sin(v);
      // Index 3 * i + j holds the derivative taken i times along u and j times along v, so 4 is
      // the mixed one. The places left at their defaults are not needed for the result.
      Dtk_dir derivatives[9];
      derivatives[1] = {-cu * sv, -su * sv, cv};
      derivatives[2] = {-cu * cv, -su * cv, -sv};
      derivatives[3] = {-su * cv, cu * cv, 0};
      derivatives[4] = {su * sv, -cu * sv, 0};
      derivatives[6] = {-cu * cv, -su * cv, 0};
      const auto normal = ComputeNormalDerivatives(derivatives);
      ASSERT_EQ(normal.status, dtkNoError);
      EXPECT_THAT(normal->alongU, IsNear(derivatives[3], 1e-14));
      EXPECT_THAT(normal->alongV, IsNear(derivatives[1], 1e-14));
    }
  }
}

TEST(SurfaceNormal, VanishesWhereTheDerivativesAreParallel) {
  Dtk_dir derivatives[9];
  derivatives[3] = {1, 0, 0};
  derivatives[1] = {2, 0, 0};
  EXPECT_EQ(ComputeNormalDerivatives(derivatives).status, dtkWarningDegeneratePoint);
  // A cross product of length 1e-20 is still enough for a normal, so only derivatives closer to
  // parallel than this may count as degenerate.
  derivatives[1] = {2, 1e-20, 0};
  EXPECT_EQ(ComputeNormalDerivatives(derivatives).status, dtkNoError);
}

}  // namespace

#include "numeric/BSplineSurface.h"

#include <gmock/gmock.h>

#include "tests/numeric/RandomSurface.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

TEST(BSplineSurface, IsACurveOfCurvesInEitherDirection) {
  RandomSpline random(1);
  for (int round = 0; round < 100; ++round) {
    const BSplineSurface surface = RandomSurface(random, false, round % 2);
    ASSERT_TRUE(IsValid(surface));
    // Also in the outer intervals of ends that aren't clamped.
    const double u = random.Number(surface.uKnots.front(), surface.uKnots.back());
    const double v = random.Number(surface.vKnots.front(), surface.vKnots.back());
    const BSpline rows = AsCurve(surface, Along::kU);
    BSpline row{surface.vDegree, 3, surface.vKnots, std::vector<double>(rows.dimension)};
    Evaluate(rows, u, 0, row.points);
    std::vector<double> expected(3), found(3);
    Evaluate(row, v, 0, expected);

    const auto isExpected = Pointwise(DoubleNear(1e-13), expected);
    EXPECT_THAT(PointAt(surface, u, v), isExpected);
    EXPECT_THAT(PointAt(Transposed(surface), v, u), isExpected);
    Evaluate(IsoCurve(surface, Along::kU, v), u, 0, found);
    EXPECT_THAT(found, isExpected);
    Evaluate(IsoCurve(surface, Along::kV, u), v, 0, found);
    EXPECT_THAT(found, isExpected);
  }
}

TEST(BSplineSurface, DerivativesAreTheRatesOfLowerOnes) {
  constexpr DerivativeOrders kOrders{.u = 2, .v = 3};
  constexpr double kStep = 1e-6;
  RandomSpline random(2);
  for (int round = 0; round < 40; ++round) {
    const BSplineSurface surface = RandomSurface(random, round % 2, true);
    const auto [u, v] = InDomain(surface, random.Number(0, 1), random.Number(0, 1));
    const SurfacePlace place = Locate(surface, u, v);
    const auto beside = [&, u = u, v = v](double du, double dv) {
      return DerivativesAt(surface, {u + du, v + dv, place.uSpan, place.vSpan}, kOrders);
    };
    const std::vector<double> table = beside(0, 0);
    const std::vector<double> limited = DerivativesAt(surface, place, {2, 3, 2});
    for (size_t k = 0; k < table.size(); ++k) {
      const size_t i = k / 3 / 4, j = k / 3 % 4;
      EXPECT_EQ(limited[k], i + j <= 2 ? table[k] : 0);
      if (i + j == 0) continue;
      const double rate = j > 0 ? beside(0, kStep)[k - 3] - beside(0, -kStep)[k - 3]
                                : beside(kStep, 0)[k - 12] - beside(-kStep, 0)[k - 12];
      EXPECT_NEAR(rate / (2 * kStep), table[k], 1e-4 * (1 + std::abs(table[k]))) << i << j;
    }
  }
}

TEST(BSplineSurface, ACreaseHasTwoSides) {
  const BSplineSurface roof{1, 1, 1, {0, 0, 1, 2, 2}, {0, 0, 1, 1}, {0, 0, 1, 1, 0, 0}};
  std::array<double, 2> heightAndSlope;
  Evaluate(roof, Locate(roof, 1, 0), {.u = 1}, heightAndSlope);
  EXPECT_THAT(heightAndSlope, ElementsAre(1, -1));
  Evaluate(roof, LocateBefore(roof, 1, 0), {.u = 1}, heightAndSlope);
  EXPECT_THAT(heightAndSlope, ElementsAre(1, 1));
}

/*
 * Checks rounding to 32-bit integers, conversion between angle units and scaling by powers of ten.
 * Values too large for the result end at its limits, and NaN becomes 0.
 */
#include "sources/util/BaseTypes/Numbers.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Numbers, RoundsHalvesAwayFromZero) {
  const struct {
    double value;
    int32_t rounded;
  } cases[] = {
      {2.5, 3},         {-2.5, -3}, {2.49, 2}, {1e12, 2147483647}, {-kInfinity, -2147483648},
      {std::nan(""), 0}};
  for (const auto& c : cases) EXPECT_EQ(dtk_Round(c.value), c.rounded) << c.value;
}

TEST(Numbers, AnglesInOtherUnits) {
  const double angle = std::numbers::pi / 4;
  EXPECT_DOUBLE_EQ(dtk_RadToDeg(angle), 45);
  EXPECT_DOUBLE_EQ(dtk_RadToGrad(angle), 50);
  EXPECT_DOUBLE_EQ(dtk_DegToRad(45), angle);
  const struct {
    double angle;
    int degrees, minutes, seconds;
  } cases[] = {{45, 45, 0, 0}, {12.5, 12, 30, 0}, {1 + 2 / 60. + 3 / 3600., 1, 2, 3}};
  for (const auto& c : cases) {
    const Dtk_DegreesMinutesSeconds parts = dtk_RadToDMS(dtk_DegToRad(c.angle));
    EXPECT_EQ(parts.degrees, c.degrees);
    EXPECT_EQ(parts.minutes, c.minutes);
    EXPECT_EQ(parts.seconds, c.seconds);
    EXPECT_NEAR(parts.fraction, 0, 1e-4);
  }
}

TEST(Numbers, ScaleByPowerOf10) {
  EXPECT_DOUBLE_EQ(dtk_ScaleByPowerOf10(2.5, 3), 2500);
  EXPECT_DOUBLE_EQ(dtk_ScaleByPowerOf10(2.5, 0), 2.5);
  EXPECT_DOUBLE_EQ(dtk_ScaleByPowerOf10(2.5, -3), 0.0025);
}

}  // namespace

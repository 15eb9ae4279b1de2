/*
 * Checks how values are shifted into a range whose length is the period.
 */
#include "numeric/PeriodicValue.h"

#include <gtest/gtest.h>

TEST(PeriodicValue, ComesIntoTheRangeByWholePeriods) {
  // Both ends are allowed: values from below that fit both land on the high end, those from above
  // on the low one. An empty range changes nothing.
  struct {
    double value, low, high, expected;
  } const cases[] = {
      {0.4, 0, 1, 0.4},  {0, 0, 1, 0},     {1, 0, 1, 1},         {-0.3, 0, 1, 0.7},
      {-1, 0, 1, 1},     {1.3, 0, 1, 0.3}, {2, 0, 1, 0},         {-7, 2, 5, 5},
      {11.5, 2, 5, 2.5}, {1e10, 0, 4, 0},  {-1e10 - 1, 0, 4, 3}, {7, 3, 3, 7},
  };
  for (const auto& [value, low, high, expected] : cases) {
    EXPECT_NEAR(PeriodicValue(value, low, high), expected, 1e-15) << value;
  }
  const double wrapped = PeriodicValue(1e300, 0.1, 0.7);
  EXPECT_TRUE(0.1 <= wrapped && wrapped <= 0.7);
}

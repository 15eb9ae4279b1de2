/*
 * Checks that PeriodicModulo folds a parameter into the range from 0 to 1, and that it hands 1e12
 * back unchanged with a warning while 1e11 still folds to 0.
 */
#include "sources/util/curves/PeriodicParameter.h"

#include <gtest/gtest.h>

TEST(PeriodicParameterTest, RefusesParametersThatLostTheirPlace) {
  const struct {
    double parameter;
    int status;
    double result;
  } cases[] = {{-0.25, dtkNoError, 0.75},
               {1e11, dtkNoError, 0},
               {1e12, dtkWarningDegeneratePoint, 1e12},
               {-1e12, dtkWarningDegeneratePoint, -1e12}};
  for (const auto& [parameter, status, result] : cases) {
    const Dtk_Result<double> found = PeriodicModulo(parameter, {0, 1});
    EXPECT_EQ(found.status, status) << parameter;
    EXPECT_EQ(found.value, result) << parameter;
  }
}

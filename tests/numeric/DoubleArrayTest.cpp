/*
 * Checks that the arrays are contiguous with the last index running fastest, and that impossible
 * sizes throw.
 */
#include "numeric/DoubleArray.h"

#include <gtest/gtest.h>

TEST(DoubleArray, LiesInOneBlockRowByRow) {
  DoubleArray<3> small = alloc_double_array_3d(2, 3, 4);
  EXPECT_EQ(&small[1][0][0], &small.Numbers()[12]);
  EXPECT_EQ(&small[1][2][3], &small.Numbers().back());
  const DoubleArray<5> large = alloc_double_array_5d(2, 5, 3, 4, 4);
  // 1 * 240 + 4 * 48 + 2 * 16 + 3 * 4 + 3 = 479, the last of 480.
  EXPECT_EQ(&large[1][4][2][3][3], &large.Numbers()[479]);
}

TEST(DoubleArray, RefusesSizesThatAreNone) {
  EXPECT_THROW(alloc_double_array_3d(0, 3, 4), std::length_error);
  // The product is positive, 24, so signs must be checked singly.
  EXPECT_THROW(alloc_double_array_3d(2, -3, -4), std::length_error);
  EXPECT_THROW(alloc_double_array_4d(65536, 65536, 65536, 65536), std::length_error);
}

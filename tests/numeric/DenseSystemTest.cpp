/*
 * Checks the determinant, inverse and solution of small dense systems against values known in
 * closed form, then where the line between singular and regular is drawn. Matrices are passed row
 * by row in one vector together with their size. IsSingular(), Determinant() and SmallestPivot()
 * have to agree on each case: a singular system has exactly 0 for the last two.
 */
#include "numeric/DenseSystem.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

std::vector<double> Hilbert(size_t size) {
  std::vector<double> rows;
  for (size_t i = 0; i < size; ++i) {
    for (size_t j = 0; j < size; ++j) rows.push_back(1.0 / (i + j + 1));
  }
  return rows;
}

TEST(DenseSystem, HilbertMatricesHaveTheirKnownDeterminantsAndInverses) {
  // The determinants are 1/2160 and 1/6048000. Multiplying them up to 1 turns the tolerance into a
  // relative one.
  EXPECT_NEAR(DenseSystem(Hilbert(3), 3).Determinant() * 2160, 1, 1e-12);
  EXPECT_NEAR(DenseSystem(Hilbert(4), 4).Determinant() * 6048000, 1, 1e-12);

  const std::vector<double> inverse = DenseSystem(Hilbert(4), 4).Inverse();
  const std::vector<double> known = {16,  -120,  240,  -140,  -120, 1200, -2700, 1680,
                                     240, -2700, 6480, -4200, -140, 1680, -4200, 2800};
  for (size_t i = 0; i < known.size(); ++i) EXPECT_NEAR(inverse[i], known[i], 1e-9) << i;
}

TEST(DenseSystem, RowExchangesTurnTheSign) {
  // The rows are (0, 0, 2), (3, 0, 0) and (0, 4, 0). Two exchanges bring them onto the diagonal,
  // so the sign stays and the determinant is 2 * 3 * 4 = 24. The 2 x 2 matrix below needs one
  // exchange and gets -1.
  const DenseSystem swapped(std::vector<double>{0, 0, 2, 3, 0, 0, 0, 4, 0}, 3);
  EXPECT_DOUBLE_EQ(swapped.Determinant(), 24);
  EXPECT_DOUBLE_EQ(DenseSystem(std::vector<double>{0, 1, 1, 0}, 2).Determinant(), -1);

  // Stored by rows: the first equation, 2z, has the right sides 2 and 20, which gives z = 1 and
  // 10.
  std::vector<double> sides = {2, 20, 3, 30, 4, 40};  // two right sides at once
  swapped.Solve(sides, 2);
  EXPECT_EQ(sides, (std::vector<double>{1, 10, 1, 10, 1, 10}));
}

TEST(DenseSystem, TellsSingularFromBadlyScaled) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const double infinite = std::numeric_limits<double>::infinity();
  const struct {
    const char* what;
    size_t size;
    std::vector<double> rows;
    bool singular;
  } cases[] = {
      {"zero", 1, {0}, true},
      {"proportional rows", 2, {0.1, 0.3, 0.7, 2.1}, true},
      {"rows in arithmetic progression", 3, {1, 2, 3, 4, 5, 6, 7, 8, 9}, true},
      {"the same with thirds", 3, {1. / 3, 2. / 3, 1, 4. / 3, 5. / 3, 2, 7. / 3, 8. / 3, 3}, true},
      {"4 x 4 of rank 3", 4, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 6, 8, 10, 12}, true},
      {"not a number", 2, {1, nan, 2, 1}, true},
      {"infinite", 2, {infinite, 1, 2, 1}, true},
      {"tiny but regular", 2, {1e-20, 0, 0, 1e-20}, false},
      {"columns of very different size", 2, {1e-15, 1e15, 2e-15, 1e15}, false},
  };
  // Size alone doesn't decide: 1e-20 on the diagonal is regular, and the columns of very different
  // size have the determinant 1 - 2 = -1. Thirds and tenths are rounded, so their elimination
  // can't be relied on to end in an exact zero.
  for (const auto& one : cases) {
    const DenseSystem system(one.rows, one.size);
    EXPECT_EQ(system.IsSingular(), one.singular) << one.what;
    EXPECT_EQ(system.Determinant() == 0, one.singular) << one.what;
    EXPECT_EQ(system.SmallestPivot() == 0, one.singular) << one.what;
  }
}

}  // namespace

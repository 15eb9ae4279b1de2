/*
 * Builds banded matrices whose solutions are chosen beforehand and checks that factoring and
 * solving give them back. Factor() has to succeed before Solve() is called, and Solve() replaces
 * the right sides with the solution in the same vector. A second test covers matrices without a
 * unique solution, which Factor() reports by returning false.
 */
#include "numeric/BandedMatrix.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace {

struct Band {
  size_t size, below, above;
};

TEST(BandedMatrix, SolvesWhatWasMultiplied) {
  // The entry {5, 20, 9} asks for more diagonals than the matrix has rows, so a band may reach
  // past the matrix.
  const Band bands[] = {{1, 0, 0},  {2, 1, 1},  {7, 0, 2},  {7, 2, 0},    {9, 3, 1},  {9, 1, 3},
                        {12, 4, 4}, {12, 6, 5}, {12, 6, 6}, {12, 11, 11}, {5, 20, 9}, {300, 5, 5}};
  std::mt19937 random(7);
  std::uniform_real_distribution<double> entry(-1, 1);
  for (const Band& band : bands) {
    constexpr size_t kSides = 3;
    BandedMatrix matrix(band.size, band.below, band.above);
    std::vector<double> solution(band.size * kSides);
    for (double& number : solution) number = entry(random);
    std::vector<double> sides(solution.size());
    for (size_t row = 0; row < band.size; ++row) {
      const size_t end = std::min(band.size, row + band.above + 1);
      // The subtraction is cut to row so that the unsigned index can't wrap: row 1 with 3
      // diagonals below starts at column 0.
      for (size_t column = row - std::min(row, band.below); column < end; ++column) {
        // A weak diagonal makes nearly every step exchange rows.
        const double value = entry(random) * (row == column ? 0.1 : 1) + (band.below ? 0 : 2);
        matrix(row, column) = value;
        for (size_t i = 0; i < kSides; ++i) {
          sides[row * kSides + i] += value * solution[column * kSides + i];
        }
      }
    }
    ASSERT_TRUE(matrix.Factor()) << band.size << " " << band.below << " " << band.above;
    matrix.Solve(sides, kSides);
    for (size_t i = 0; i < sides.size(); ++i) {
      EXPECT_NEAR(sides[i], solution[i], 1e-10) << band.size << " " << band.below << " " << i;
    }
  }
}

TEST(BandedMatrix, SaysWhenItIsSingular) {
  BandedMatrix empty(3, 1, 1);
  EXPECT_FALSE(empty.Factor());

  // A chain of springs with free ends can be shifted as a whole, one with fixed ends can't.
  for (const bool free : {true, false}) {
    constexpr size_t kSize = 50;
    BandedMatrix differences(kSize, 1, 1);
    for (size_t i = 0; i < kSize; ++i) {
      const bool end = i == 0 || i + 1 == kSize;
      // With free ends the first row is 1/3, -1/3 and the inner ones -1/3, 2/3, -1/3. They add up
      // to zero, so a constant vector is mapped to zero and the matrix is singular.
      differences(i, i) = (free && end ? 1 : 2) / 3.0;
      if (i > 0) differences(i, i - 1) = -1 / 3.0;
      if (i + 1 < kSize) differences(i, i + 1) = -1 / 3.0;
    }
    EXPECT_EQ(differences.Factor(), !free);
  }
}

}  // namespace

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "cdtk/tools/CDtkTools_Solve.h"

namespace {

using Numbers = std::vector<double>;

auto Near(const Numbers& expected, double tolerance = 1e-9) {
  return testing::Pointwise(testing::DoubleNear(tolerance), expected);
}

TEST(Solve, TheInverseKnowsItsDeterminantAndItsPivotLimit) {
  const Numbers matrix{0, 2, 1, 3};
  const auto inverse = CDtkTools_GaussJordan(matrix, 2, 1e-10).value();
  EXPECT_EQ(inverse.determinant, -2);
  EXPECT_THAT(CDtkTools_MatVecMul(inverse.matrix, Numbers{10, 19}, 2), Near({4, 5}));

  const Numbers tiny{1e-7, 0, 0, 1e-7};
  EXPECT_FALSE(CDtkTools_GaussJordan(tiny, 2, 1e-10));
  EXPECT_DOUBLE_EQ(CDtkTools_GaussJordan(tiny, 2, 1e-20).value().determinant, 1.1e-13);
}

TEST(Solve, PointsAndScalarsAreSolvedTogether) {
  const Numbers matrix{0, 2, 1, 1};
  std::vector<Dtk_pnt> points{{2, 4, 6}, {5, 7, 9}};
  Numbers scalars{8, 5}, tooFew{8};
  EXPECT_EQ(CDtkTools_GaussSolve(2, matrix, points, scalars), -2);
  EXPECT_THAT(points, testing::ElementsAre(Dtk_pnt{4, 5, 6}, Dtk_pnt{1, 2, 3}));
  EXPECT_THAT(scalars, Near({1, 4}));

  std::vector<Dtk_2dpnt> flat{{2, 4}, {5, 7}};
  EXPECT_EQ(CDtkTools_GaussSolve2d(2, Numbers{1, 2, 2, 4}, flat), 0);
  EXPECT_NE(CDtkTools_GaussSolve2d(2, matrix, flat, tooFew), 0);
  EXPECT_THAT(flat, testing::ElementsAre(Dtk_2dpnt{4, 5}, Dtk_2dpnt{1, 2}));
  EXPECT_EQ(tooFew[0], 8);
  EXPECT_EQ(CDtkTools_GaussSolvePoints(2, Numbers{1e150, 0, 0, 1e150}, points), 1e200);
}

TEST(Solve, EigenvectorsFollowTheirValues) {
  const Numbers triangle{2, 0, 5, 1, 0, 2};  // x + z is stretched by 3, x - z by 1
  const auto falling = CDtkTools_JacobiEigen(triangle, 3);
  EXPECT_THAT(falling.values, Near({5, 3, 1}));
  EXPECT_NEAR(std::abs(falling.vectors[1]), 1, 1e-12);
  EXPECT_NEAR(falling.vectors[6] * falling.vectors[8], -0.5, 1e-12);
  EXPECT_THAT(CDtkTools_JacobiEigen(triangle, 3, EigenOrder::kRising).values, Near({1, 3, 5}));
}

TEST(Solve, RootsComeInTheirOrder) {
  const std::pair<Numbers, Numbers> cases[] = {
      {{0, 0, 1, -3, 2}, {1, 2}},        {{0, 0, -1, 3, -2}, {2, 1}},
      {{0, 0, 1, -2, 1}, {1}},           {{0, 0, 1, 0, 1}, {}},
      {{0, 0, 1e-9, 2, -4}, {2}},        {{0, 0, 0, 0, 1}, {}},
      {{0, 1, -6, 11, -6}, {1, 2, 3}},   {{0, 1, -3, 3, -1}, {1, 1, 1}},
      {{0, 1, -4, 5, -2}, {1, 1, 2}},    {{1e-9, 1, 0, 0, -8}, {2}},
      {{1, 0, 0, 0, -16}, {-2, 2}},      {{1, -10, 35, -50, 24}, {1, 2, 3, 4}},
      {{1, 0, -2, 0, 1 + 1e-8}, {-1, 1}}};
  for (const auto& [c, roots] : cases) {
    EXPECT_THAT(CDtkTools_SolveQuartic(std::span(c).first<5>(), 1e-7), Near(roots));
  }
}

TEST(Solve, RootsOfAnySizeAreFound) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> jitter(0, 0.3);
  for (int i = 0; i < 200; ++i) {
    const double size = 0.03 * std::pow(1000 / 0.03, i / 199.0);
    Numbers roots, c{1};
    for (int k = 0; k < 3 + i % 2; ++k) roots.push_back(size * (0.5 * k - 1 + jitter(random)));
    if (i % 3 == 0) roots[1] = roots[0];
    for (const double root : roots) {
      c.push_back(0);
      for (size_t k = c.size() - 1; k > 0; --k) c[k] -= root * c[k - 1];
    }
    if (c.size() == 4) {
      EXPECT_THAT(CDtkTools_SolveCubic(std::span(c).first<4>(), 1e-7), Near(roots, 1e-9 * size));
    } else {
      roots.erase(std::unique(roots.begin(), roots.end()), roots.end());
      EXPECT_THAT(CDtkTools_SolveQuartic(std::span(c).first<5>(), 1e-7), Near(roots, 1e-9 * size));
    }
  }
}

}  // namespace

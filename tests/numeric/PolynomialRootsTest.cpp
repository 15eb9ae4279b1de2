/*
 * Checks the general root finder and the closed formulas up to degree 4 on polynomials built from
 * chosen roots. Coefficients run from the constant term upwards, so {-2, 1} is x - 2. The general
 * finder lists roots in ascending order and reports turning points that nearly touch zero;
 * RootsWithMultiplicity() decides with a tolerance whether these count. The closed formulas have
 * an order of their own, which the tests pin down.
 */
#include "numeric/PolynomialRoots.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "numeric/LowDegreeRoots.h"
#include "tests/numeric/RandomSpline.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;
using testing::Pointwise;

namespace {

using Numbers = std::vector<double>;

// Multiplies the factor by x - root for one root after another. The inserted 0 shifts the
// coefficients up, then the old ones times the root are subtracted. This must go upwards, so that
// factor[i + 1] still has its shifted value: {1} with the root 2 becomes {0, 1} and then {-2, 1}.
Numbers WithRoots(const Numbers& roots, Numbers factor = {1}) {
  for (const double root : roots) {
    factor.insert(factor.begin(), 0);
    for (size_t i = 0; i + 1 < factor.size(); ++i) factor[i] -= root * factor[i + 1];
  }
  return factor;
}

// Picks the formula by the number of coefficients, so c needs 2 to 5 of them.
Numbers Solve(const Numbers& c) {
  const LowDegreeRoots roots = c.size() == 2   ? solve_linear({c[0], c[1]})
                               : c.size() == 3 ? solve_quadratic({c[0], c[1], c[2]})
                               : c.size() == 4 ? solve_cubic({c[0], c[1], c[2], c[3]})
                                               : solve_quartic({c[0], c[1], c[2], c[3], c[4]});
  return {roots.begin(), roots.end()};
}

}  // namespace

TEST(PolynomialRoots, FindsKnownRootsAtAnyScale) {
  RandomSpline random(5);
  for (int round = 0; round < 300; ++round) {
    const double size = std::pow(10, random.Integer(-8, 8));
    Numbers roots{random.Number(-3, 0) * size};
    while (roots.size() <= round % 7u) roots.push_back(roots.back() + random.Number(0.2, 1) * size);
    // x * x + size * size has no real root, so in odd rounds it raises the degree without adding
    // to the expected list.
    const Numbers noRealRoots{size * size, 0, 1};
    const RealRoots found =
        PolynomialRoots(WithRoots(roots, round % 2 ? noRealRoots : Numbers{-3}));
    EXPECT_THAT(found.roots, Pointwise(DoubleNear(1e-9 * size), roots));
  }
  EXPECT_THAT(PolynomialRoots(Numbers{-2, 1, 0, 0}).roots, ElementsAre(2));
  // The tiny leading term isn't dropped here, it brings a second root near -1e200. The closed
  // formulas do drop such terms.
  EXPECT_THAT(PolynomialRoots(Numbers{-2, 1, 1e-200}).roots,
              ElementsAre(DoubleNear(-1e200, 1e186), DoubleNear(2, 1e-15)));
  for (const Numbers& none : {Numbers{}, {0, 0}, {1, NAN}, {1, 0, 1}}) {
    EXPECT_THAT(PolynomialRoots(none).roots, IsEmpty());
  }
}

TEST(PolynomialRoots, LeavesANearMissToTheCaller) {
  // This is (x - 1)^2 + 1e-9, which misses zero by 1e-9 at its lowest point, 1. The terms there
  // have the sizes 1, 2 and 1, together 4. Without a tolerance there is no root, with 1e-7 a
  // double one.
  const Numbers almost{1 + 1e-9, -2, 1};
  EXPECT_THAT(PolynomialRoots(almost).turningPoints,
              ElementsAre(FieldsAre(1, DoubleNear(1e-9, 1e-15), DoubleNear(4, 1e-8))));
  EXPECT_THAT(RootsWithMultiplicity(almost), IsEmpty());
  EXPECT_THAT(RootsWithMultiplicity(almost, 1e-7), ElementsAre(FieldsAre(1, 2)));
  EXPECT_THAT(RootsWithMultiplicity(WithRoots({-0.7, -0.7, -0.7, 0, 0, 1.3})),
              ElementsAre(FieldsAre(DoubleNear(-0.7, 1e-12), 3), FieldsAre(0, 2),
                          FieldsAre(DoubleNear(1.3, 1e-12), 1)));
}

TEST(LowDegreeRoots, ComeInTheirFixedOrder) {
  const Numbers cases[] = {{3},          {2, 1},       {1, 2, 3},     {0, 1, -1},    {4, 1, 3, 2},
                           {5, 4, 6, 1}, {9, 1, 3, 2}, {1, 0, 0, -1}, {2, -2, 1, -1}};
  // Repeated roots are mostly listed once, and their place can change: 1.1 twice and 4 gives 4
  // first. The last case is different, it keeps 3 twice with 2 in between.
  const std::pair<Numbers, Numbers> merged[] = {
      {{0.3, 0.3}, {0.3}},      {{1.1, 1.1, 4}, {4, 1.1}}, {{1.1, 4, 4}, {1.1, 4}},
      {{0.7, 0.7, 0.7}, {0.7}}, {{1, 1, 1, 2}, {2, 1}},    {{3, 3, 2, 1}, {3, 2, 3, 1}}};
  for (const double scale : {1.0, 1e-9, 1e9}) {
    for (const Numbers& roots : cases) {
      EXPECT_THAT(Solve(WithRoots(roots, {scale})), Pointwise(DoubleNear(1e-9), roots)) << scale;
    }
    for (const auto& [roots, expected] : merged) {
      EXPECT_THAT(Solve(WithRoots(roots, {scale})), Pointwise(DoubleNear(1e-9), expected)) << scale;
    }
  }
}

TEST(LowDegreeRoots, NegligibleLeadingTermsLowerTheDegree) {
  // 0 = 0 holds for any x and has its own count, while 5 = 0 in the next line has no solution.
  EXPECT_EQ(solve_quadratic({0, 0, 0}).count, LowDegreeRoots::kEveryValue);
  EXPECT_EQ(solve_quadratic({5, 0, 0}).count, 0);
  // The result is exactly 2, the root of x - 2, so the quadratic term was left out rather than
  // solved for.
  EXPECT_THAT(Solve({-2, 1, 1e-7}), ElementsAre(2));
  // What remains is -6x^2 + 11x - 6 with the discriminant 121 - 144, which is negative.
  EXPECT_THAT(Solve({-6, 11, -6, 1e-9}), IsEmpty());
  EXPECT_THAT(Solve({-6, 11, -6, 1, 1e-5}), Pointwise(DoubleNear(1e-12), {1, 2, 3}));
  EXPECT_THAT(Solve({1, 0, 0, 0, 1}), IsEmpty());
  // Close to x^4 - 5x^2 + 4 with the roots -2, -1, 1 and 2, so the small cubic term mustn't cost a
  // root.
  EXPECT_EQ(Solve({4, 0, -5, 0.001, 1}).size(), 4u);
}

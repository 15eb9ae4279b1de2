/*
 * Covers the helpers on knot vectors: finding the interval of a parameter, grouping equal knots
 * and expanding them again, and mapping knots onto another range.
 */
#include "numeric/KnotVector.h"

#include <gmock/gmock.h>

#include <limits>

using testing::ElementsAre;

TEST(KnotVector, FindsTheIntervalOfAParameter) {
  // The span is the index of the knot where a non-empty interval begins. With repeated knots it is
  // the last of them: 2 gives 5 in the clamped vector. The end of the range belongs to the last
  // non-empty interval, and parameters outside are treated like the nearest end.
  const std::vector<double> clamped{0, 0, 0, 1, 2, 2, 5, 5, 5};
  const std::vector<double> open{0, 1, 2, 2, 3, 4};
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  struct {
    const std::vector<double>& knots;
    double t;
    size_t span;
  } const cases[] = {
      {clamped, -1, 2},  {clamped, 0, 2},      {clamped, 0.9, 2},     {clamped, 1, 3},
      {clamped, 1.5, 3}, {clamped, 2, 5},      {clamped, 4.9, 5},     {clamped, 5, 5},
      {clamped, 9, 5},   {open, -1, 0},        {open, 0, 0},          {open, 2, 3},
      {open, 4, 4},      {open, kInfinity, 4}, {open, -kInfinity, 0},
  };
  for (const auto& [knots, t, span] : cases) EXPECT_EQ(FindSpan(knots, t), span) << t;
}

TEST(KnotVector, GroupsEqualKnotsAndBack) {
  const std::vector<double> knots{0, 0, 0, 0.5, 0.5, 0.75, 1, 1, 1};
  const DistinctKnots distinct = ToDistinctKnots(knots);
  EXPECT_THAT(distinct.values, ElementsAre(0, 0.5, 0.75, 1));
  EXPECT_THAT(distinct.multiplicities, ElementsAre(3, 2, 1, 3));
  EXPECT_EQ(ToFullKnots(distinct), knots);
  EXPECT_EQ(KnotMultiplicity(knots, 0.5), 2);
  EXPECT_EQ(KnotMultiplicity(knots, 0.6), 0);
}

TEST(KnotVector, MapsKnotsOntoARangeAndMeetsItsEnds) {
  std::vector<double> knots{0, 0, 0.5, 1, 1};
  MapKnots(knots, 10, 20);
  EXPECT_THAT(knots, ElementsAre(10, 10, 15, 20, 20));
  MapKnots(knots, 0.1, 0.7);
  // Compared exactly, since scaling and shifting could miss the ends by a rounding error.
  EXPECT_EQ(knots.front(), 0.1);
  EXPECT_EQ(knots.back(), 0.7);

  const std::vector<double> before = knots;
  // A target range without length leaves the knots as they are, and so does a source without
  // length, where the scale would be a division by zero.
  MapKnots(knots, 3, 3);
  EXPECT_EQ(knots, before);
  std::vector<double> empty{2, 2, 2, 2};
  MapKnots(empty, 0, 1);
  EXPECT_THAT(empty, ElementsAre(2, 2, 2, 2));
}

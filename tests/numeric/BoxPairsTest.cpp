/*
 * Compares BoxPairs, within one list of boxes and between two, with a plain test of the possible
 * pairs. The expected pairs are pushed in the order of the loops, and since vectors are compared,
 * the order of the result counts as well as its content.
 */
#include "numeric/BoxPairs.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/numeric/RandomSpline.h"

namespace {

// On whole numbers, so that many only touch; a few are empty or have no end.
std::vector<AxisBox> RandomBoxes(RandomSpline& random, size_t count) {
  std::vector<AxisBox> boxes(count);
  for (AxisBox& box : boxes) {
    for (size_t k = 0; k < 3; ++k) {
      box.low[k] = random.Integer(0, 15);
      box.high[k] = box.low[k] + random.Integer(0, 3);
      const int oddity = random.Integer(0, 60);
      // Oddities 0 and 1 open the box downwards, and 1 also upwards; 2 and 3 make boxes that share
      // no point with another.
      if (oddity < 2) box.low[k] = -INFINITY;
      if (oddity == 1) box.high[k] = INFINITY;
      if (oddity == 2) box.high[k] = NAN;
      if (oddity == 3) box.high[k] = box.low[k] - 1;
    }
  }
  return boxes;
}

bool ShareAPoint(const AxisBox& a, const AxisBox& b) {
  for (size_t k = 0; k < 3; ++k) {
    const double place = std::max(a.low[k], b.low[k]);
    // The comparison is negated so that a NaN bound counts as no contact. Equal bounds do count:
    // [0, 2] and [2, 3] share the point 2.
    if (!(place <= a.high[k] && place <= b.high[k])) return false;
  }
  return true;
}

}  // namespace

TEST(BoxPairs, AreThoseOfTwoNestedLoops) {
  RandomSpline random(6);
  for (const size_t count : {0, 1, 2, 300}) {
    const std::vector<AxisBox> first = RandomBoxes(random, count);
    // Half as many, so that the lists differ in length, and for a count of 1 the second is empty.
    const std::vector<AxisBox> second = RandomBoxes(random, count / 2);
    std::vector<BoxPair> within, between;
    for (size_t i = 0; i < count; ++i) {
      for (size_t j = 0; j < count; ++j) {
        if (i < j && ShareAPoint(first[i], first[j])) within.push_back({i, j});
        if (j < second.size() && ShareAPoint(first[i], second[j])) between.push_back({i, j});
      }
    }
    EXPECT_EQ(BoxPairs(first), within);
    EXPECT_EQ(BoxPairs(first, second), between);
  }
}

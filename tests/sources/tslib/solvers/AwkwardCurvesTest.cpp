// Curves on which Newton's method alone loses the nearest and the farthest point.
#include "tests/sources/tslib/curves/CurveTable.h"

namespace curve_table {
namespace {

using KernelAwkwardCurves = CurveTest;

// Draws forty random curves of each awkward kind and lets dense sampling judge the global solver.
TEST_F(KernelAwkwardCurves, NoSampleIsNearerOrFartherThanWhatIsFound) {
  const struct {
    const char* name;
    int degree;
    std::vector<size_t> repeatedPoles;  // each lies on the one before it
    double fromOrigin;
  } cases[] = {{"resting ends", 3, {1, 6}, 0}, {"cusp", 2, {3}, 0}, {"far away", 3, {}, 1e5}};
  std::mt19937 random(1);
  for (const auto& [name, degree, repeatedPoles, fromOrigin] : cases) {
    // Far from the origin, coordinates near 1e5 leave fewer digits for distances of ordinary size.
    std::uniform_real_distribution coordinate(fromOrigin, fromOrigin + kSize);
    const auto anyPoint = [&] { return V{coordinate(random), coordinate(random), 0}; };
    for (int round = 0; round < 40; ++round) {
      std::vector<V> poles(7);
      std::ranges::generate(poles, anyPoint);
      // Two equal poles make the derivative vanish: at both ends for the cubic with 1 and 6, and
      // at an inner knot for the quadratic. Newton's method gets no direction there.
      for (const size_t i : repeatedPoles) poles[i] = poles[i - 1];
      const auto curve =
          Must(IwBSplineCurve::CreateUniform(&context, 3, degree, {poles}, IwClosure::kOpen));
      const V point = anyPoint();
      IwExtent1d sampled;
      for (const double t : Steps({0, 1})) sampled.AddValue(At(*curve, t).DistanceTo(point));

      const auto nearest = curve->GlobalPointSolve({0, 1}, point, {IwSolveMode::kMinimum, 1e-6});
      const auto farthest = curve->GlobalPointSolve({0, 1}, point, {IwSolveMode::kMaximum, 1e-6});
      ASSERT_EQ(nearest->size() + farthest->size(), 2u) << name;
      // Samples can only fall short of the true extreme, so the comparison goes one way, with the
      // solver's own tolerance as slack.
      EXPECT_LE((*nearest)[0].start.value, sampled.min + 1e-6) << name;
      EXPECT_GE((*farthest)[0].start.value, sampled.max - 1e-6) << name;
    }
  }
}

}  // namespace
}  // namespace curve_table

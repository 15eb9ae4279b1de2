// Lines and circles, where they need no search.
#include "tests/sources/tslib/curves/CurveTable.h"

namespace curve_table {
namespace {

using KernelClosedForms = CurveTest;
using enum IwSolveMode;

std::vector<double> ParametersOf(const IwSolutions& solutions) {
  std::vector<double> parameters;
  for (const IwSolution& s : Must(solutions))
    parameters.push_back(std::round(s.start.parameters[0] * 1e9) / 1e9);
  return parameters;
}

TEST_F(KernelClosedForms, PointsAndALine) {
  const IwBSplinePtr line = Segment({}, {3, 4, 0}, IwLineClass::kAnalytic);
  const V point{0, 1, 0};
  EXPECT_EQ(ParametersOf(line->AnalyticPointSolve({0, 1}, point, {kWithinTolerance, 0.7})),
            std::vector{0.16});
  EXPECT_TRUE(Must(line->AnalyticPointSolve({0, 1}, point, {kWithinTolerance, 0.5})).empty());
  EXPECT_TRUE(Must(line->AnalyticPointSolve({0, 1}, point, {kMinimum, 0.1, 0.4})).empty());
  EXPECT_EQ(line->AnalyticPointSolve({0, 1}, point, {kMaximum}).status, kError);
  EXPECT_EQ(ParametersOf(line->PointSolve({-1, 1}, {4, -3, 0}, {kMaximum, 1e-6})),
            (std::vector{-1., 1.}));
  EXPECT_EQ(ParametersOf(line->PointSolve({1, 2}, point, {kMinimum})), std::vector{1.});
  EXPECT_TRUE(Must(line->PointSolve({1, 2}, point, {kStationary})).empty());
  ASSERT_EQ(line->SetEndControlPoint(point, IwEnd::kStart), kSuccess);
  EXPECT_AT(At(*line, 1.5), {3, 4.5, 0});
  EXPECT_FALSE(IwLine(nullptr, {{}, {0, 0, 2}}, 3, IwLine::Record::kAtOnce).IsBounded());
}

TEST_F(KernelClosedForms, TwoLines) {
  const IwBSplinePtr line = Segment({}, {10, 0, 0}, IwLineClass::kAnalytic);
  const auto with = [&](V from, V to) {
    return Must(line->AnalyticCurveIntersect({0, 1}, *Segment(from, to, IwLineClass::kAnalytic),
                                             {0, 1}, 1e-6))
        .value();
  };
  EXPECT_TRUE(with({0, 1, 0}, {9, 1, 0}).empty());
  const IwSolutionArray crossing = with({2, -1, 0}, {2, 3, 0});
  ASSERT_EQ(crossing.size(), 1u);
  EXPECT_NEAR(crossing[0].start.parameters[0], 0.2, 1e-12);
  EXPECT_NEAR(crossing[0].start.parameters[1], 0.25, 1e-12);
  const IwSolutionArray overlap = with({14, 0, 0}, {6, 0, 0});
  ASSERT_EQ(overlap.size(), 1u);
  EXPECT_EQ(overlap[0].type, IwSolutionType::kRangeOfValues);
  EXPECT_NEAR(overlap[0].start.parameters[0], 0.6, 1e-12);
  EXPECT_NEAR(overlap[0].end.parameters[1], 0.5, 1e-12);
  EXPECT_FALSE(Must(line->AnalyticCurveIntersect({0, 1}, *Segment({}, {1, 1, 0}), {0, 1}, 1e-6)));
}

TEST_F(KernelClosedForms, NoPointOfAnArcIsNearerThanTheNearest) {
  for (double sweep : {90.0, 200.0, 349.0, 355.0, 360.0}) {
    const IwCircle arc(nullptr, Slanted().GetAxes(), {0, sweep}, 10);
    for (const IwExtent1d asked : {IwExtent1d{0, 1}, {0.02, 0.6}, {0.5, 1}}) {
      for (double angle = 0; angle < 360; angle += 3.51) {
        const V point = Slanted().MapPointToGlobal(
            {14 * std::cos(IwRadians(angle)), 14 * std::sin(IwRadians(angle)), 3});
        double least = kIwHuge;
        for (double t : Steps(asked, 50)) least = std::min(least, At(arc, t).DistanceTo(point));
        const auto nearest =
            Must(arc.AnalyticPointSolve(asked, point, {.tolerance = 1e-10, .keepAll = true}));
        ASSERT_FALSE(nearest.empty());
        for (const IwSolution& s : nearest) {
          ASSERT_TRUE(asked.Contains(s.start.parameters[0]));
          ASSERT_LT(At(arc, s.start.parameters[0]).DistanceTo(point), least + kExact)
              << sweep << " " << angle;
        }
      }
    }
  }
}

TEST_F(KernelClosedForms, ArcsOfOneCircleMayOverlapAtBothEnds) {
  const auto first = Arc(10, 0, 270);
  const IwSolutionArray overlaps =
      Must(first->GlobalCurveIntersect({0, 1}, *Arc(10, 180, 90), {0, 1}, 1e-6));
  ASSERT_EQ(overlaps.size(), 2u);
  EXPECT_AT(At(*first, overlaps[0].end.parameters[0]), {0, 10, 0});
  EXPECT_AT(At(*first, overlaps[1].start.parameters[0]), {-10, 0, 0});
}

TEST_F(KernelClosedForms, AnglesOfACircle) {
  IwCircle circle(nullptr, {}, {0, 360}, 100);
  IwArcAngleMap map;
  ASSERT_EQ(map.Build(circle, {}), kSuccess);
  for (double t : {0.0, 1e-7, 0.1, 0.25 + 1e-7, 0.5, 0.9}) {
    const double angle = Must(circle.GetParameterOfPoint(At(circle, t)));
    EXPECT_NEAR(Must(map.ParameterToAngle(t)).value, angle, 1e-11);
    EXPECT_NEAR(Must(map.AngleToParameter(angle)).value, t, 1e-13);
  }
  EXPECT_EQ(map.AngleToParameter(361).status, kError);
  EXPECT_EQ(circle.GetParameterOfPoint({0, 101, 0}).status, kError);

  const IwQuestion all{.tolerance = 1e-6, .keepAll = true};
  EXPECT_EQ(ParametersOf(circle.AnalyticPointSolve({0, 1}, {0, 0, 5}, all)), (std::vector{0., 1.}));
  EXPECT_EQ(ParametersOf(circle.AnalyticPointSolve({0, 1}, {100, 0, 0}, all)),
            (std::vector{0., 1.}));
  ASSERT_EQ(circle.TrimWithinBounds({-90, 90}), kSuccess);
  EXPECT_EQ(circle.AnalyticPointSolve({0, 1}, {1, 0, 0}, all).status, kError);
  Must(circle.Trim({0.25, 0.75}));
  EXPECT_NEAR(circle.GetAnalyticInterval().min, 315, 1e-9);
  EXPECT_NEAR(circle.GetAnalyticInterval().max, 405, 1e-9);
}

}  // namespace
}  // namespace curve_table

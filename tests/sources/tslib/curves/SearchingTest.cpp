// Operations on curves that rest on the solvers.
#include "sources/tslib/curves/CurveParameters.h"
#include "tests/sources/tslib/curves/CurveTable.h"

namespace curve_table {
namespace {

// Supplies cutters and circles for the searches. An upright line crosses y = 0 at its parameter
// 0.5. The circles take their zero direction from the slanted hint (1, 2, 3), which must not be
// parallel to the axis, so their parameter 0 lies on no coordinate axis and the tests compare
// points instead.
class KernelSearches : public CurveTest {
 protected:
  IwBSplinePtr Upright(double x) { return Segment({x, -50, 0}, {x, 50, 0}); }
  IwBSplinePtr Circle(V centre, V axis, double radius) {
    IwAxis2Placement frame;
    frame.SetFromZAxis(centre, axis, V{1, 2, 3});
    return Must(IwCircle::CreateFullCircle(&context, frame, radius));
  }
};

TEST_F(KernelSearches, TheDeviationOfTwoCurves) {
  const IwBSplinePtr arc = Arc(10, 0, 200);
  const IwBSplinePtr wider = Arc(11, 0, 200);
  EXPECT_NEAR(Must(arc->GetMaxDeviation({0, 1}, *wider, 0, 1, 9)), 1, 1e-9);
  const IwBSplinePtr backwards = Arc(11, 0, 200);
  ASSERT_TRUE(backwards->Reverse({0, 1}));
  // After the reversal, parameter 0 of the arc faces parameter 1 of the other curve, so the range
  // is passed as 1 to 0. Passed as 0 to 1, opposite ends would be compared.
  EXPECT_NEAR(Must(arc->GetMaxDeviation({0, 1}, *backwards, 1, 0, 1)), 1, 1e-9);
  // With a limit of 0.5 the search may stop once the limit is passed, so the test asks for a value
  // above it and not for the full deviation of 1.
  EXPECT_GT(Must(arc->GetMaxDeviation({0, 1}, *wider, 0, 1, 9, 0.5)), 0.5);
  // 27 t (1 - t)^2 has its maximum at a third, between two samples.
  const auto bump = Make(BezierChain(3, {{}, {10, 9, 0}, {20, 0, 0}, {30, 0, 0}}, {0, 1}));
  // The poles are evenly spaced in x, so both curves have x = 30 t and differ in y alone. At a
  // third that is 27 * 1/3 * 4/9 = 4.
  EXPECT_NEAR(Must(Segment({}, {30, 0, 0})->GetMaxDeviation({0, 1}, *bump, 0, 1, 0)), 4, 1e-9);
}

TEST_F(KernelSearches, ThePointsOfEveryCurveAreFoundOnIt) {
  ForAllCurves([](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    const double t = whole.Evaluate(0.37);
    // The search runs once without a hint and once from a start close to the answer; both have to
    // find the same parameter.
    for (const auto start : {std::optional<double>(), std::optional(whole.Evaluate(0.36))}) {
      EXPECT_NEAR(
          Must(curve.FindPointParameter(whole, At(curve, t), 1e-6, start)).value().parameter, t,
          1e-6);
      // Not finding the point is a successful result holding no value, which is why Must is
      // applied before the test for emptiness.
      EXPECT_FALSE(Must(curve.FindPointParameter(whole, At(curve, t) + V{0, 0, 1}, 1e-6, start)));
    }
  });
  const IwBSplinePtr arc = Arc(10, 0, 90);
  // The arc leaves (10, 0, 0) in the direction +y. The same point is rejected when the wanted
  // direction is the opposite one.
  EXPECT_TRUE(Must(arc->FindPointParameterOriented({0, 1}, {10, 0, 0}, V{0, 1, 0}, 1e-6)));
  EXPECT_FALSE(Must(arc->FindPointParameterOriented({0, 1}, {10, 0, 0}, V{0, -1, 0}, 1e-6)));
}

TEST_F(KernelSearches, ATrimmedCircleAndAnEllipseAnswerInTheirParameters) {
  const IwCurvePtr piece = Must(Arc(10, 0, 360)->RecognizeAnalyticCurve(&context, {0.1, 0.6}));
  // The point (9, 12, 0) is 15 from the centre, and pulling it in to the radius 10 gives (6, 8,
  // 0). The farthest point, opposite at (-6, -8, 0), lies outside the trimmed range.
  const auto nearest = Must(piece->AnalyticPointSolve({0.1, 0.6}, {9, 12, 0}, {}));
  ASSERT_EQ(nearest.size(), 1u);
  EXPECT_LT(At(*piece, nearest[0].start.parameters[0]).DistanceTo({6, 8, 0}), 1e-8);

  IwEllipse ellipse(&context, {}, {0, 360}, 20, 10);
  // The nearest point (0, -10, 0) could be called 270 or -90 degrees. The answer must lie in the
  // range asked for, -120 to 60, even though the ellipse was made with 0 to 360.
  const auto angles = Must(ellipse.PointSolve({-120, 60}, {0, -15, 0}, {.tolerance = 1e-9}));
  ASSERT_EQ(angles.size(), 1u);
  EXPECT_NEAR(angles[0].start.parameters[0], -90, 1e-6);
}

TEST_F(KernelSearches, CirclesMeetLinesAndCirclesInClosedForm) {
  const IwBSplinePtr circle = Circle({}, {0, 0, 1}, 1);
  const auto line = [&](V from, V to) { return Segment(from, to, IwLineClass::kAnalytic); };
  const struct {
    IwBSplinePtr other;
    // No value means that no closed form applies, as for the two tilted concentric circles; a
    // count of 0 means that the curves were solved and do not meet.
    std::optional<size_t> count;
  } cases[] = {{Circle({1.5, 0, 0}, {0, 0, 1}, 1), 2},   {Circle({3, 0, 0}, {0, 0, 1}, 1), 0},
               {Circle({0.2, 0, 0}, {0, 0, 1}, 0.1), 0}, {Circle({}, {1, 0, 0}, 1), 2},
               {Circle({}, {0.3, 0, 1}, 1), {}},         {line({0, 1, -1}, {0, 1, 2}), 1},
               {line({-3, 0.5, 0}, {3, 0.5, 0}), 2},     {line({0, 0.5, 0}, {3, 0.5, 0}), 1},
               {line({-3, 0.5, 1}, {3, 0.5, 1}), 0}};
  for (const auto& [other, count] : cases) {
    const auto meetings = Must(other->AnalyticCurveIntersect({0, 1}, *circle, {0, 1}, 1e-6));
    ASSERT_EQ(meetings ? std::optional(meetings->size()) : std::nullopt, count);
    for (const IwSolution& s : meetings.value_or(IwSolutionArray())) {
      // The first parameter belongs to the curve the call is made on, the second to the argument.
      EXPECT_AT(At(*other, s.start.parameters[0]), At(*circle, s.start.parameters[1]));
    }
  }
  // Both circles share one frame and so one parametrization. The ranges 0.1 to 0.5 and 0.3 to 0.8
  // overlap from 0.3 to 0.5, and this comes back as one solution with a start and an end rather
  // than as separate points.
  const auto common =
      Must(circle->AnalyticCurveIntersect({0.1, 0.5}, *Circle({}, {0, 0, 1}, 1), {0.3, 0.8}, 1e-6))
          .value();
  ASSERT_EQ(common.size(), 1u);
  EXPECT_NEAR(common[0].start.parameters[0], 0.3, 1e-6);
  EXPECT_NEAR(common[0].end.parameters[0], 0.5, 1e-6);
}

TEST_F(KernelSearches, APlaneClipsACircle) {
  const IwBSplinePtr circle = Arc(10, 0, 360);
  // The side the normal points to is kept. The plane x = 5 cuts at 60 degrees either side of the x
  // axis, and the seam at (10, 0, 0) splits this part into two arcs of 60 degrees, each 10 pi / 3
  // long.
  const auto pieces = Must(circle->ClipByPlane(&context, {{5, 0, 0}, {1, 0, 0}}));
  ASSERT_EQ(pieces.size(), 2u);
  for (const IwCurvePtr& piece : pieces) EXPECT_NEAR(LengthOf(*piece), 10 * kIwPi / 3, 1e-8);
  // A circle lying in the plane is kept whole, and one entirely on the far side gives an empty
  // list, not an error.
  EXPECT_EQ(Must(circle->ClipByPlane(&context, {{}, {0, 0, 1}})).size(), 1u);
  EXPECT_TRUE(Must(circle->ClipByPlane(&context, {{11, 0, 0}, {1, 0, 0}})).empty());
}

TEST_F(KernelSearches, CrossingsAreSortedAndAligned) {
  const IwBSplinePtr left = Upright(2), right = Upright(7);
  const IwBSplinePtr forward = Segment({}, {10, 0, 0}), backward = Segment({20, 5, 0}, {-5, 9, 0});
  std::array<const IwCurve*, 2> cutters{right.get(), left.get()};
  // The line has x = 10 t, so it meets the cutters at 0.2 and 0.7. The call also reorders the
  // cutter array to match, and the alignments below use it in that order.
  EXPECT_NEAR(Must(IwSortCrossingParameters(*forward, cutters)).front(), 0.2, 1e-9);
  ASSERT_EQ(cutters[0], left.get());

  // The second curve runs from x = 20 down to -5 and meets the cutters in the opposite order. It
  // has to be turned round before x = 2 can fall on 0.25 and x = 7 on 0.5.
  const auto aligned =
      Must(IwBSplineCurve::AlignCurveCrossings(&context, std::array{forward.get(), backward.get()},
                                               cutters, {0.25, 0.5}, IwCrossingEnds::kFree));
  ASSERT_EQ(aligned.size(), 2u);
  for (const IwBSplinePtr& curve : aligned) {
    EXPECT_EQ(curve->GetNaturalInterval(), (IwExtent1d{0, 1}));
    EXPECT_NEAR(At(*curve, 0.25).x, 2, 1e-8);
    EXPECT_NEAR(At(*curve, 0.5).x, 7, 1e-8);
  }
  const IwBSplinePtr between = Segment({7, 1, 0}, {2, 3, 0});
  // This curve begins and ends on the outer cutters and runs against their order, so its old end
  // (2, 3, 0) becomes the start, at parameter 3.
  const auto pinned = Must(IwBSplineCurve::AlignCurveCrossings(
      &context, std::array{between.get()}, cutters, {3, 4}, IwCrossingEnds::kOnOuterCutters));
  EXPECT_AT(At(*pinned[0], 3), {2, 3, 0});
}

TEST_F(KernelSearches, ASeamMovesToTheCrossing) {
  IwCurveList curves;
  curves.push_back(Arc(10, 0, 360));
  curves.push_back(Arc(5, 0, 300));
  // The line crosses the full circle at (-6, 8, 0), and the seam goes there. It also crosses the
  // arc of 300 degrees, but that one is open and keeps its start.
  ASSERT_EQ(Segment({}, {-12, 16, 0})->MoveSeamsToCrossings(&context, curves), kSuccess);
  EXPECT_LT(At(*curves[0], curves[0]->GetNaturalInterval().min).DistanceTo({-6, 8, 0}), 1e-6);
  EXPECT_AT(At(*curves[1], 0), {5, 0, 0});
}

TEST_F(KernelSearches, AStepCountIsKept) {
  const IwBSplinePtr arc = Arc(10, 0, 90);
  // Eight steps need nine points, hence more than 8.
  EXPECT_GT(Must(arc->Tessellate({0, 1}, {5, 90, 8})).points.size(), 8u);
  EXPECT_EQ(arc->Tessellate({0, 1}, {0, 0, 3}).status, kDegenerate);
}

TEST(KernelBlendWeights, FallFromOneToZero) {
  using enum IwBlendKind;
  for (const IwBlendKind kind : {kLinear, kCosine, kCubic, kDoubleCosine}) {
    for (double t : {0.0, 0.5, 1.0}) EXPECT_NEAR(IwBlendWeight(t, kind), 1 - t, 1e-9);
    // At a quarter a straight fall gives 0.75, while an eased one stays higher, such as (1 + cos
    // 45°) / 2 = 0.854 for a raised cosine. The bound 0.8 tells them apart.
    EXPECT_EQ(IwBlendWeight(0.25, kind) > 0.8, kind != kLinear);
  }
}

}  // namespace
}  // namespace curve_table

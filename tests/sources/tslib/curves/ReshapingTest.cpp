/*
 * Checks operations that rebuild or change B-spline curves: joining, reparametrizing, splitting,
 * warping, shaping ends and blending. The tests build small curves whose poles or radii give round
 * numbers, run one operation, and compare the result with a formula or with points worked out by
 * hand. Some operations return a new curve inside a result, which Must unwraps; others change the
 * curve in place and return a status. Refusals are tested beside the successes, in places together
 * with a check that the refused curve kept its shape.
 */
#include "tests/sources/tslib/curves/CurveTable.h"

namespace curve_table {
namespace {

using KernelReshaping = CurveTest;
using Spline = IwBSplineCurve;
using enum IwEnd;

TEST_F(KernelReshaping, JoinLeavesItsCurvesAlone) {
  const IwBSplinePtr arc = Arc(10, 0, 90);
  const IwBSplinePtr line = Segment({-5, 10, 0}, {0, 10, 0}, IwLineClass::kAnalytic);
  const std::array<const Spline*, 2> curves{arc.get(), line.get()};
  // The arc ends at (0, 10, 0), which is where the line ends too, so the line has to be run
  // backwards. The joined curve uses 0 to 1 for the arc and 1 to 2 for the line; at 1.5 it is at
  // the line's own 0.5, the point (-2.5, 10, 0).
  const auto joined = Must(
      Spline::Join(&context, curves, std::array{IwOrientation::kKept, IwOrientation::kReversed}));
  EXPECT_LT(Gap(*joined, [&](double t) { return t < 1 ? At(*arc, t) : At(*line, 2 - t); }), kExact);
  // The joined curve needs one degree for both pieces, but raising it must happen on a copy and
  // not on the caller's line.
  EXPECT_EQ(line->GetCurveData()->degree, 1);
  // Without orientations the line would have to begin where the arc ends, but its start lies 5
  // away at (-5, 10, 0).
  EXPECT_EQ(Spline::Join(&context, curves).status, kDegenerate);
}

TEST_F(KernelReshaping, AnyEndJoinsAnyEnd) {
  const V joint{10, 0, 0};
  for (const IwLineClass kind : {IwLineClass::kBSpline, IwLineClass::kAnalytic}) {
    // The first far point continues the line, the second turns a corner at the joint. Both lie 15
    // from the joint, so a successful join has length 10 + 15 = 25 either way.
    for (const V far : {V{25, 0, 0}, V{10, 15, 0}}) {
      for (const auto& [end, otherEnd] :
           {std::pair{kEnd, kStart}, {kEnd, kEnd}, {kStart, kStart}, {kStart, kEnd}}) {
        // Both curves are drawn so that the end named in the call is the one lying on the joint.
        const auto curve = end == kEnd ? Segment({}, joint, kind) : Segment(joint, {}, kind);
        const auto other = otherEnd == kEnd ? Segment(far, joint) : Segment(joint, far);
        const bool staysStraight = far.y == 0;
        // An analytic line can grow along itself but cannot hold a corner, so it refuses the
        // second far point and must keep its length of 10.
        const bool refused = curve->IsAnalytic() && !staysStraight;
        ASSERT_EQ(curve->JoinWithCurve(end, *other, otherEnd), refused ? kError : kSuccess);
        const IwEndPoles ends = Must(curve->GetEndPoints());
        EXPECT_AT((end == kEnd ? ends.end : ends.start).point, refused ? joint : far);
        EXPECT_NEAR(LengthOf(*curve), refused ? 10 : 25, 1e-12);
        // A straight join drops the pole at the joint and keeps two; a corner needs that pole as a
        // third.
        EXPECT_EQ(curve->GetControlPointCount(), staysStraight || refused ? 2u : 3u);
      }
    }
  }
  // The ends at x = 10 and x = 11 leave a gap of 1, which is not bridged.
  EXPECT_EQ(Segment({}, joint)->JoinWithCurve(kEnd, *Segment({11, 0, 0}, {12, 0, 0}), kStart),
            kError);
}

TEST_F(KernelReshaping, PiecesGetTheirNewParameters) {
  const IwBSplinePtr line = Segment({}, {10, 0, 0}, IwLineClass::kAnalytic);
  const std::array old{0., 0.3, 1.};
  // New parameters 0, 0.5, 1 stand for old 0, 0.3, 1, linearly in between. New 0.75 is halfway
  // through the second piece, so old 0.65 and x = 6.5, which is 14 * 0.75 - 4.
  const auto mapped =
      Must(line->ReparametrizePiecewise(&context, std::array{0., 0.5, 1.}, old, 1e-6));
  EXPECT_LT(Gap(*mapped, [](double t) { return V{t < 0.5 ? 6 * t : 14 * t - 4, 0, 0}; }), kExact);
  // The new parameters have to rise; 0.4 after 0.5 is refused.
  EXPECT_EQ(line->ReparametrizePiecewise(&context, std::array{0., 0.5, 0.4}, old, 1e-6).status,
            kError);

  const IwBSplinePtr circle = Arc(10, 0, 360);
  // The moved curve keeps the old parameter values and runs on past 1, so what it has at 1.2 is
  // compared with the circle at 0.2.
  EXPECT_LT(Gap(*Must(circle->MoveStart(&context, 0.3)),
                [&](double t) { return At(*circle, std::fmod(t, 1)); }),
            kExact);
  EXPECT_EQ(circle->MoveStart(&context, 1).status, kError);

  // The cut at 4e-7 is too close to the start to make a piece of its own, and 0.2500004 is drawn
  // to 0.25. That leaves 0 to 0.25, 0.25 to 0.6 and 0.6 to 1.
  const auto pieces = Must(circle->SplitAtParameters(&context, std::array{4e-7, 0.2500004, 0.6}));
  ASSERT_EQ(pieces.size(), 3u);
  EXPECT_EQ(pieces[1]->GetNaturalInterval(), (IwExtent1d{0.25, 0.6}));
  EXPECT_EQ(circle->SplitAtParameters(&context, std::array{0.6, 0.3}).status, kError);
}

TEST_F(KernelReshaping, WarpedEndsArriveWhereTheyWereSent) {
  const IwCircle half(&context, {}, {0, 180}, 10);
  for (const bool scales : {false, true}) {
    const auto warped =
        Must(half.WarpEnds(&context, {{10, 0, 0}, {-10, 0, 0}, {{{}, {3, 0, 0}}, 90}, scales}));
    EXPECT_FALSE(warped->IsAnalytic());
    EXPECT_AT(At(*warped, 0), {20, 0, 0});
    EXPECT_AT(At(*warped, 0.5), {0, 0, scales ? 20. : 10.});
    EXPECT_AT(At(*warped, 1), {-20, 0, 0});
    // Both ends are sent to (0, 1, 0). With no chord left, the whole curve shrinks to that point,
    // whether it scales or not.
    const auto collapsed = Must(half.WarpEnds(&context, {{-10, 1, 0}, {10, 1, 0}, {}, scales}));
    EXPECT_LT(Gap(*collapsed, [](double) { return V{0, 1, 0}; }), kExact);
  }
}

TEST_F(KernelReshaping, ShapedEndsArriveAndLeaveAsTheyWereTold) {
  const V target{-3, 4, 5};
  for (const IwEnd end : {kStart, kEnd}) {
    for (const V given : {V{1, 2, -2}, V{3, 0, 0}, V{-3, 0, 0}}) {
      const auto curve = Make(BezierChain(3, {{}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}}, {0, 1}));
      ASSERT_EQ(curve->ShapeEnd(IwEndShape::kTangent, {end, 2}, target, {&given, 1}, 2), kSuccess);
      const double t = end == kStart ? 0 : 1;
      EXPECT_AT(At(*curve, t), target);
      // The given tangent points out of the curve and is multiplied by the last argument. At the
      // start, outwards is against the direction of travel, hence the minus: (1, 2, -2) becomes a
      // derivative of (-2, -4, 4).
      EXPECT_AT(curve->EvaluateSample(t)->derivative, (end == kStart ? -2 : 2) * given);
      // Shaping one end must leave the opposite end where it was, at x = 30 or at x = 0.
      EXPECT_AT(At(*curve, 1 - t), {30 * (1 - t), 0, 0});

      const V wall{1, 1, 0};
      ASSERT_EQ(curve->ShapeEnd(IwEndShape::kPerpendicular, {end, 0, true}, {}, {&wall, 1}),
                kSuccess);
      EXPECT_NEAR(curve->EvaluateSample(t)->derivative.Dot(wall), 0, kExact);
      EXPECT_AT(At(*curve, 1 - t), {30 * (1 - t), 0, 0});
      EXPECT_EQ(curve->ShapeEnd(IwEndShape::kSecondDerivative, {end}, {}, {}), kError);
    }
  }
  const IwBSplinePtr rail = Segment({1, 0, 0}, {0, 2, 5});
  // Poles move 3 away from the z axis and keep their height: (1, 0, 0) goes to (4, 0, 0) and (0,
  // 2, 5) to (0, 5, 5), with the middle at (2, 2.5, 2.5). The axis direction has length 2, which
  // does not change the distance.
  ASSERT_EQ(rail->OffsetControlPointsFromAxis(3, {{}, {0, 0, 2}}), kSuccess);
  EXPECT_AT(At(*rail, 0.5), {2, 2.5, 2.5});
}

TEST_F(KernelReshaping, LinesAndConicsRefuseWhatTheirDataCannotFollow) {
  const IwBSplinePtr curves[] = {Segment({}, {1, 1, 1}, IwLineClass::kAnalytic),
                                 Must(IwCircle::CreateFullCircle(&context, Slanted(), 5))};
  for (const IwBSplinePtr& curve : curves) {
    const IwCurvePtr before = Must(curve->Copy(&context));
    EXPECT_EQ(curve->SetControlPoint(IwPoleLayout::kCartesian, 0, {{9, 9, 9}}), kError);
    EXPECT_EQ(curve->MoveEndControlPoints({}, 0, {1, 0, 0}), kError);
    EXPECT_EQ(curve->OffsetControlPointsFromAxis(1, {{}, {0, 0, 1}}), kError);
    EXPECT_EQ(curve->ElevateDegree(3), kError);
    EXPECT_EQ(curve->SetFromData(LShape()), kError);
    EXPECT_EQ(curve->Transform({}, {2, 2, 3}), kError);
    // Copying into a plain spline drops the line or circle type, so this compares the stored poles
    // with the copy taken before the refusals.
    EXPECT_LT(Gap(Spline(nullptr, *curve), PointsOf(*before)), kExact);
  }
  EXPECT_EQ(curves[1]->MakeTwoDimensional(), kError);
}

TEST_F(KernelReshaping, HermiteTangentsGiveEqualLegs) {
  const IwHermiteEnds quarter{
      {{{1, 0, 0}, {0, 1, 0}}}, {{{0, 5, 0}, {-1, 0, 0}}}, {{1, 0, 0}, {1, 0, 0}}};
  const auto [points, tangents, higher] =
      Must(Spline::ScaleHermiteTangents(quarter, IwTangentLimit::kNone));
  // The inner Bezier points lie a third of a tangent from the ends. Equal legs L need sqrt(2) * (1
  // - L) = L here, so L is about 0.586 and both tangents get length 1.757.
  const double middleLeg = (points[0] + tangents[0] / 3).DistanceTo(points[1] - tangents[1] / 3);
  EXPECT_AT(tangents[0], {0, 3 * middleLeg, 0});
  EXPECT_AT(tangents[1], {-3 * middleLeg, 0, 0});
  // Scaling a first derivative by 3L scales the second derivative by its square, 9 L^2.
  EXPECT_NEAR(higher[1].x, 9 * middleLeg * middleLeg, 1e-12);

  const IwHermiteEnds hook{{{{10, 0, 0}, {0, 1, 0}}}, quarter.tangents};
  // The end tangents' lines meet at (10, 1, 0), just 1 above the start. Equal legs would be about
  // 6.5 long and overshoot that corner, so the start leg is held to 1 and its tangent to 3.
  EXPECT_AT(Spline::ScaleHermiteTangents(hook, IwTangentLimit::kAvoidInflection)->tangents[0],
            {0, 3, 0});
}

TEST_F(KernelReshaping, SetsAreBlendedOnlyWhereOneCurveIsMissing) {
  const IwBSplinePtr arc = Arc(1, 0, 90);
  const std::array<const Spline*, 3> first{arc.get(), arc.get(), arc.get()};
  const std::array<const Spline*, 3> second{nullptr, arc.get(), arc.get()};
  std::array<IwBSplinePtr, 3> blends;
  EXPECT_EQ(Spline::BlendSets(&context, {0, 1}, first, second, IwBlendKind::kCosine,
                              std::array{0., 2., 0.5}, blends),
            kError);
  // The slot with one curve missing is filled although the call as a whole returns kError, so the
  // status alone does not tell which slots hold a curve.
  EXPECT_TRUE(blends[0] && !blends[1] && !blends[2]);
}

}  // namespace
}  // namespace curve_table

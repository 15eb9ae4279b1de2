// What the table can't see: limits, refusals, events and single constructions.
#include "sources/tslib/base/IwMemory.h"
#include "sources/tslib/curves/IwHermiteCurve.h"
#include "sources/tslib/curves/IwProjectedCurve.h"
#include "sources/tslib/curves/Tessellation.h"
#include "tests/sources/tslib/Listening.h"
#include "tests/sources/tslib/curves/CurveTable.h"

namespace curve_table {
namespace {

using KernelSplines = CurveTest;
using Spline = IwBSplineCurve;

TEST_F(KernelSplines, ATrimSnapsOrIsRefusedWhole) {
  // The last column is the interval the curve must have after Trim. An end 5e-11 outside snaps to
  // 0, while one 1e-9 outside is refused. A piece 1e-11 wide is accepted, one 1e-13 wide is
  // degenerate. NAN needs its own care, since each ordered comparison with it is false.
  const struct {
    IwExtent1d asked;
    IwStatus status;
    IwExtent1d left;
  } cases[] = {
      {{1e-13, 2 - 1e-13}, kSuccess, {0, 2}}, {{-5e-11, 0.5}, kSuccess, {0, 0.5}},
      {{1 - 1e-10, 2}, kSuccess, {1, 2}},     {{0.3, 0.3 + 1e-11}, kSuccess, {0.3, 0.3 + 1e-11}},
      {{-1e-9, 0.5}, kError, {0, 2}},         {{0.3, 0.3 + 1e-13}, kDegenerate, {0, 2}},
      {{0.7, 0.3}, kError, {0, 2}},           {{NAN, 1}, kError, {0, 2}}};
  for (const auto& [asked, status, left] : cases) {
    const IwBSplinePtr curve = Make(LShape());
    EXPECT_EQ(curve->CopyPiece(&context, asked).status, status) << asked.min;
    EXPECT_EQ(curve->Trim(asked).status, status) << asked.min;
    EXPECT_EQ(curve->GetNaturalInterval(), left) << asked.min;
  }
}

TEST_F(KernelSplines, BadDataGetAStatusAndChangeNothing) {
  const std::pair<std::function<void(IwBSplineData&)>, IwStatus> cases[] = {
      {[](auto& d) { d.dimension = 4; }, kDegenerate},
      {[](auto& d) { d.degree = 33; }, kDegenerate},
      {[](auto& d) {
         d.poles.weights = {1, 2};
       },
       kDegenerate},
      {[](auto& d) { d.poles.points.pop_back(); }, kDegenerate},
      {[](auto& d) { d.knots.values.pop_back(); }, kDegenerate},
      {[](auto& d) {
         // The first two add up to 2^32, so a 32-bit sum of all three would wrap to 5 and could
         // pass for a plausible knot count.
         d.knots.multiplicities = {4000000000, 294967296, 5};
       },
       kDegenerate},
      {[](auto& d) {
         // From here on the counts fit and a value is bad, a zero weight or knots out of order,
         // which gives kError instead of kDegenerate.
         d.poles.weights = {1, 0, 1};
       },
       kError},
      {[](auto& d) {
         d.knots.values = {0, 3, 2};
       },
       kError}};
  // All refused calls below share this one segment, and the Gap check after them expects it to be
  // exactly (t, 0, 0) still, so a setter that changes something before it refuses is caught there.
  const IwBSplinePtr curve = Segment({}, {1, 0, 0});
  for (const auto& [spoil, status] : cases) {
    IwBSplineData data = LShape();
    spoil(data);
    EXPECT_EQ(curve->SetFromData(data), status);
  }
  std::array<double, 8> room{};
  EXPECT_EQ(curve->SetDataFromArrays({.degree = 1, .knots = room, .coordinates = room}),
            kDegenerate);
  const std::array unclamped{0., 1., 2., 3.};
  EXPECT_EQ(curve->SetDataFromArrays({.degree = 1, .knots = unclamped, .coordinates = room}),
            kDegenerate);
  EXPECT_EQ(curve->CopyKnots(0, 4, room), kError);
  EXPECT_EQ(curve->CopyControlPoints(IwPoleLayout::kCartesian, 0, 1, 6, room), kError);
  EXPECT_EQ(curve->CopyControlPoints(IwPoleLayout::kWeighted, 0, 1, 4, room), kDegenerate);
  EXPECT_EQ(curve->SetEndControlPoint({5, 5, 5}, IwEnd::kEnd, 2), kError);
  EXPECT_EQ(curve->Reparametrize({1, 1}), kError);
  EXPECT_EQ(curve->SplitAt(&context, 1).status, kDegenerate);
  // On Linux this device opens normally and fails on writing for lack of space, so the error shows
  // up only if the result of the writing itself is checked.
  EXPECT_EQ(curve->WriteToFile("/dev/full", IwFileHeader::kWith), kError);
  EXPECT_EQ(Spline::ReadFromFile(&context, "/", 0).status, kError);
  EXPECT_EQ(Spline::CreateUniform(&context, 3, 2, {{{}, {1, 0, 0}}}, IwClosure::kOpen).status,
            kDegenerate);
  EXPECT_EQ(Spline::CreateArc(&context, 3, {{}, 1, 0, 361}).status, kDegenerate);
  // The ends lie opposite each other across the centre, so they don't determine the plane of the
  // arc.
  EXPECT_EQ(Spline::CreateArcThroughEnds(&context, {}, {{1, 0, 0}, {-1, 0, 0}}).status, kError);
  EXPECT_EQ(Gap(*curve, [](double t) { return V{t, 0, 0}; }), 0);

  // A spline without any curve data still has to answer each query, with false or kError.
  const Spline empty(nullptr, 3);
  EXPECT_FALSE(empty.IsDegenerate(1));
  EXPECT_EQ(empty.IsLinear(5, 1).status, kError);
  EXPECT_EQ(empty.ClassifyShape(1).status, kError);
}

TEST_F(KernelSplines, ArraysGoInAndComeOutInEachLayout) {
  const double w = std::sqrt(0.5);
  Spline curve(&context, 3);
  // A quarter circle of radius 2 with each end knot given twice, where the full clamped form of a
  // quadratic repeats it three times. Halfway it is at 45 degrees, 2 * sqrt(0.5) along both axes.
  ASSERT_EQ(curve.SetDataFromArrays({2, 2, IwCurveForm::kCircularArc, std::array{0., 0., 1., 1.},
                                     true, IwPoleLayout::kCartesianAndWeight, 3,
                                     std::array{2., 0., 1., 2., 2., w, 0., 2., 1.}}),
            kSuccess);
  EXPECT_AT(At(curve, 0.5), {2 * w, 2 * w, 0});
  std::array<double, 3> out{};
  ASSERT_EQ(curve.CopyControlPoints(IwPoleLayout::kWeighted, 1, 1, 3, out), kSuccess);
  EXPECT_EQ(out, (std::array{2 * w, 2 * w, w}));
  ASSERT_EQ(curve.SetControlPoint(IwPoleLayout::kCartesianAndWeight, 2, {{1, 3, 9}, 2}), kSuccess);
  // No weight is passed, so the 2 set on this pole just before has to stay. The curve is planar,
  // which is why the 6 is lost and z reads 0.
  ASSERT_EQ(curve.SetEndControlPoint({4, 5, 6}, IwEnd::kEnd), kSuccess);
  EXPECT_AT(At(curve, 1), {4, 5, 0});
  EXPECT_EQ(curve.GetEndPoints()->end.weight, 2);
}

TEST_F(KernelSplines, SplinesThroughPoints) {
  const std::vector<V> square{{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
  const auto cardinal =
      Must(Spline::CreateCardinalSpline(&context, square, {0, 0, 0, 0}, IwClosure::kClosed));
  for (int i = 0; i <= 4; ++i) {
    EXPECT_AT(At(*cardinal, i), square[i % 4]);
    // The tangent at a point is half the way from its predecessor to its successor. On this square
    // the two are opposite, so at (1, 0) it is ((0, 1) - (0, -1)) / 2 = (0, 1), the next corner
    // itself.
    EXPECT_AT(cardinal->EvaluateSample(i)->derivative, square[(i + 1) % 4]);
  }
  // With all tensions at 1 the spline runs straight between its points, and open it has three
  // sides of sqrt(2).
  EXPECT_NEAR(LengthOf(*Must(
                  Spline::CreateCardinalSpline(&context, square, {1, 1, 1, 1}, IwClosure::kOpen))),
              3 * std::sqrt(2), 1e-12);
  IwControlPoints ring{square};
  // Unlike the cardinal spline above, this closed one is given its first point again at the end.
  ring.points.push_back(square[0]);
  const auto periodic = Must(Spline::CreateUniform(&context, 3, 3, ring, IwClosure::kClosed));
  EXPECT_TRUE(periodic->IsClosedSmooth(periodic->GetNaturalInterval()));
  // The first end sets the radius, 2, and the second only a direction: the arc stops at (1, -1,
  // 1), not at (1, -4, 1). A quarter turn of radius 2 is pi long.
  const auto arc = Must(Spline::CreateArcThroughEnds(&context, {1, 1, 1}, {{1, 1, 3}, {1, -4, 1}}));
  EXPECT_AT(At(*arc, 1), {1, -1, 1});
  EXPECT_NEAR(LengthOf(*arc), kIwPi, 1e-9);
}

TEST_F(KernelSplines, ConicsMeetTheirEquations) {
  // The sign of b * b - 4 * a * c decides the kind: 1 - 24 < 0 makes the second an ellipse, 16 - 4
  // > 0 makes {1, 4, 1, ...} a hyperbola, and 4 - 4 = 0 makes {1, 2, 1, ...} a parabola.
  const std::pair<IwConicEquation, IwType> cases[] = {
      {{1, 0, 1, 0, 0, -4}, IwType::kCircle},     {{2, 1, 3, -4, 5, -9}, IwType::kEllipse},
      {{1, 0, -1, 0, 0, -1}, IwType::kHyperbola}, {{1, 4, 1, 2, -3, 5}, IwType::kHyperbola},
      {{0, 1, 0, 0, 0, 1}, IwType::kHyperbola},   {{0, 0, 1, -4, 0, 4}, IwType::kParabola},
      {{0, 0, 1, 4, 3, 4}, IwType::kParabola},    {{1, 2, 1, 3, -5, 1}, IwType::kParabola},
      {{1, 0, 0, 2, 3, 1}, IwType::kParabola}};
  for (const auto& [q, type] : cases) {
    const IwBSplinePtr conic = Must(Spline::CreateConic(&context, q));
    EXPECT_EQ(conic->GetType(), type);
    for (double t : Steps(conic->GetNaturalInterval(), 10)) {
      const auto [x, y, z] = At(*conic, t);
      EXPECT_NEAR(q.a * x * x + q.b * x * y + q.c * y * y + q.d * x + q.e * y + q.f, 0,
                  1e-12 * (1 + x * x + y * y));
    }
  }
  EXPECT_EQ(Spline::CreateConic(&context, {1, 0, 1, 0, 0, 4}).status, kError);
  // x * x - y * y = 0 is a pair of crossing lines, and the equation above has no real points at
  // all.
  EXPECT_EQ(Spline::CreateConic(&context, {1, 0, -1, 0, 0, 0}).status, kError);
}

TEST_F(KernelSplines, ContinuityAtAJoint) {
  using enum IwContinuityType;
  const struct {
    V next, last;
    double end;
    IwContinuityType expected;
  } cases[] = {{{2, 1, 0}, {3, 1, 0}, 2, kG0},   {{3, 0, 0}, {4, 2, 0}, 3, kG1},
               {{3, 0, 0}, {4, 1, 0}, 3, kG2},   {{3, 0, 0}, {4, 2, 0}, 2, kC1},
               {{3, 0, 0}, {7, 1, 0}, 2, kC1G2}, {{3, 0, 0}, {4, 1, 0}, 2, kC2}};
  // The first piece arrives at (2, 0) with velocity (2, 0) and curvature 0.5. For {3, 0}, {4, 1}
  // over a span of 2 the second leaves with velocity (1, 0) and curvature 0.5, hence kG2; over a
  // span of 1 velocity and second derivative agree too, hence kC2. Passing kG2 to the split still
  // cuts a joint that is exactly kG2.
  for (const auto& [next, last, end, expected] : cases) {
    const auto curve =
        Make(BezierChain(2, {{0, 1, 0}, {1, 0, 0}, {2, 0, 0}, next, last}, {0, 1, end}));
    EXPECT_EQ(curve->GetContinuityAtKnots()->atKnots, (std::vector{kNone, expected, kNone}));
    EXPECT_EQ(curve->SplitAtDiscontinuities(&context, kG2)->size(), expected <= kG2 ? 2u : 1u);
  }
}

TEST_F(KernelSplines, ACornerIsOneAtAnySpeed) {
  const auto corner = Make(LShape());
  // The long interval makes the derivatives tiny, and with them the jump at the corner, so a fixed
  // tolerance on their difference would take it for smooth.
  corner->Reparametrize({0, 1e5});
  EXPECT_EQ(corner->GetContinuityAtKnots()->lowest, IwContinuityType::kG0);
  EXPECT_EQ(IwApproximateOffsetCurve(*corner, &context, 1e-6, {0, 0, 1}, 1).status, kDegenerate);
}

TEST_F(KernelSplines, ASegmentWithUnequalWeightsIsNoLine) {
  // The points lie on a line, but the weights make the speed uneven: halfway the curve is at 0.5 *
  // 3 * 10 / (0.5 + 1.5) = 7.5, not at 5.
  const auto segment = Make({3, 1, {{{}, {10, 0, 0}}, {1, 3}}, {{0, 1}, {2, 2}}});
  EXPECT_FALSE(Must(segment->RecognizeAnalyticCurve(&context, {0, 1})));
}

TEST_F(KernelSplines, ShapesThatFewSamplesMistake) {
  // It meets its first tangent at every knot.
  const auto bump =
      Make(BezierChain(1, {{}, {1, 0, 0}, {2, 1, 0}, {3, 0, 0}, {4, 0, 0}}, {0, 1, 1.1, 1.2, 4}));
  // Looking at 0, 1, 2, 3 and 4 would find y = 0 each time, since the rise to (2, 1) and back
  // takes place between 1 and 1.2.
  EXPECT_FALSE(Must(bump->IsLinear(5, 1e-6)));
  EXPECT_FALSE(Must(bump->IsLinearOnInterval({0, 4}, 3, 1e-6)));
  EXPECT_FALSE(Make(LobedOutline())->IsCircularArc(11, 1e-8));
  EXPECT_FALSE(
      Make(BezierChain(3, {{}, {1, 0, 0}, {100, 0, 0.1}, {100, 50, 0}}, {0, 1}))->IsPlanar(0.01));

  const auto resting = Make(BezierChain(1, {{}, {1, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {0, 1, 2, 3}));
  EXPECT_EQ(Must(resting->GetDegenerateSpans()), (std::vector<IwExtent1d>{{1, 2}}));
  // The curve rests at (1, 0, 0) from 1 to 2, so 1.5 is the same point as the end of the interval,
  // though outside it by parameter. At 2.5 it has moved on.
  EXPECT_TRUE(Must(resting->ClassifyParameter({0, 1}, 1e-6, 1.5)).atEnd);
  EXPECT_FALSE(Must(resting->ClassifyParameter({0, 1}, 1e-6, 2.5)).inside);
  const auto point = Must(Spline::CreateCollapsedLine(&context, {1, 2, 3}));
  EXPECT_EQ(point->ClassifyShape(1)->kind, IwShapeKind::kPoint);
  EXPECT_EQ(point->Tessellate({0, 1}, {0.1, 10})->points.size(), 1u);
}

TEST_F(KernelSplines, StepsAlongACurve) {
  const IwBSplinePtr circle = Arc(10, 0, 360);
  // A chord as long as the radius spans 60 degrees, so going back from 180 leads to 120 degrees.
  // From 0, a tenth of the turn is too short for such a chord.
  const double t =
      Must(circle->StepByChordLength({0, 1}, 0.5, IwTravel::kBackward, 10, 1e-12)).parameter;
  EXPECT_AT(At(*circle, t), {-5, std::sqrt(75), 0});
  EXPECT_TRUE(circle->StepByChordLength({0, 0.1}, 0, IwTravel::kForward, 10, 1e-9)->leftInterval);

  const IwPolyline limited =
      Must(IwProjectedCurve(nullptr, *circle, {{}, {0, 0, 1}}).Tessellate({0, 1}, {0, 0, 10}));
  for (size_t i = 1; i < limited.points.size(); ++i) {
    // The circle is 20 pi long, so this is a tenth of it, and a chord is never longer than its
    // arc.
    EXPECT_LE(limited.points[i].DistanceTo(limited.points[i - 1]), 2 * kIwPi);
  }
  EXPECT_EQ(Segment({}, {1, 0, 0})->Tessellate({0, 1}, {0.1, 10})->parameters,
            (std::vector{0., 1.}));
  EXPECT_EQ(circle->Tessellate({0.5, 0.5}, {0.1, 10})->parameters, (std::vector{0.5, 0.5}));
  EXPECT_EQ(IwGetStepTestParameters({0, 1}, std::array{0.5}), (std::vector{0.25, 0.5, 0.75}));

  const auto bent = Make(BezierChain(1, {{}, {100, 0, 0}, {100, 100, 0}}, {0, 0.3, 1}));
  const std::vector<double> stops = bent->Tessellate({0, 1}, {1e-6})->parameters;
  // The corner ends one span and starts the next, yet may appear just once.
  EXPECT_EQ(std::ranges::count(stops, 0.3), 1);
}

TEST_F(KernelSplines, EveryChangeIsAnnouncedWhileTheOldShapeIsThere) {
  struct Witness : IwAttribute {
    Witness() : IwAttribute(nullptr, 1) {}
    void HandleEvent3(IwAObject& owner) override {
      seen.push_back(At(dynamic_cast<IwCurve&>(owner), 0.5));
    }
    std::vector<V> seen;
  };
  const std::function<void(Spline&)> edits[] = {
      [](Spline& c) {
        Must(c.Trim({0, 0.25}));
      },
      [](Spline& c) {
        Must(c.Reverse({0, 1}));
      },
      [](Spline& c) {
        c.Reparametrize({0, 2});
      },
      [](Spline& c) { c.Transform(Slanted()); },
      [](Spline& c) { c.MakeTwoDimensional(); },
      [](Spline& c) { c.MakeThreeDimensional(); },
      [](Spline& c) {
        c.TrimWithinBounds({0, 0.25});
      },
      [](Spline& c) { c.SetEndControlPoint({}, IwEnd::kEnd); }};
  for (const IwLineClass kind : {IwLineClass::kBSpline, IwLineClass::kAnalytic}) {
    for (const auto& edit : edits) {
      // Declared ahead of the curve, so that the curve goes first and never refers to a dead
      // attribute.
      Witness witness;
      const IwBSplinePtr curve = Segment({}, {0, 0, 2}, kind);
      curve->AddAttribute(witness);
      edit(*curve);
      // A single entry means one announcement per edit, and (0, 0, 1), the old midpoint, means
      // that it came before the change.
      EXPECT_EQ(witness.seen, (std::vector<V>{{0, 0, 1}})) << &edit - edits;
    }
  }
}

TEST_F(KernelSplines, AnotherRecordIsAnotherShapeForTheSolversToo) {
  const V far{20, 0, 0};
  const gw_curve lent = gw_make_segment(far, {0, 1, 0});
  const std::function<void(Spline&)> edits[] = {
      [&](Spline& c) { c.SetCurveData(lent); }, [&](Spline& c) { c.AttachCurveData(lent); },
      [&](Spline& c) { c.AttachCurveData(IwBorrowed{lent}); },
      [&](Spline& c) {
        EXPECT_EQ(c.SetFromData({3, 1, {{far, {20, 1, 0}}}, {{0, 1}, {2, 2}}}), kSuccess);
      },
      [&](Spline& c) {
        EXPECT_EQ(c.SetDataFromArrays({.degree = 1,
                                       .knots = std::array{0., 0., 1., 1.},
                                       .coordinates = std::array{20., 0., 0., 20., 1., 0.}}),
                  kSuccess);
      }};
  for (const auto& edit : edits) {
    const IwBSplinePtr curve = Segment({}, {1, 0, 0});
    const auto distance = [&] {
      return (*curve->GlobalPointSolve({0, 1}, far, {IwSolveMode::kMinimum, 1e-9}))[0].start.value;
    };
    // Solving before the edit matters: anything the curve keeps from this first solve would give
    // 19 again, although the new shape starts at the queried point.
    EXPECT_EQ(distance(), 19);
    edit(*curve);
    EXPECT_EQ(distance(), 0) << &edit - edits;
  }
}

TEST_F(KernelSplines, KnotsThatNearlyAgreeBecomeOne) {
  const IwBSplinePtr curve = Make(BezierChain(1, {{}, {1, 0, 0}, {2, 0, 0}}, {0, 1, 1 + 1e-7}));
  ASSERT_EQ(curve->SnapKnots(1e-6), kSuccess);
  EXPECT_EQ(curve->GetNaturalInterval(), (IwExtent1d{0, 1}));
}

TEST_F(KernelSplines, ABorrowedRecordStaysAsItIs) {
  const gw_curve record = gw_make_segment({}, {1, 0, 0});
  Spline curve(nullptr, 3, IwBorrowed{record});
  // The record is only lent, so the reversal must not write through to it: the curve now starts at
  // (1, 0, 0), the record still at the origin.
  Must(curve.Reverse({0, 1}));
  EXPECT_AT(At(curve, 0), {1, 0, 0});
  EXPECT_AT(record.Point(0), {});
}

TEST(KernelCurveMemory, NoBlockIsLeft) {
  IwContext context(IwMemPoolCreate(), {});
  // Started after the context is made, so the context's own blocks don't count. The rows live
  // until their loop ends, which is before the tracker stops.
  IwMemTrackStart(context.GetMemPool());
  for (const Row& row : AllCurves(&context)) {
    Must(row.curve->SplitAt(&context, row.curve->GetNaturalInterval().GetMid()));
  }
  EXPECT_TRUE(IwMemTrackStop(context.GetMemPool()).empty());
}

TEST_F(KernelSplines, DumpsAndDrawings) {
  const Listening listening;
  Must(Spline::CreateLine(&context, 2, {{}, {1, 2, 0}}))->Dump();
  EXPECT_TRUE(Listening::dump.ends_with("    [1] = [1.0000000000000000,2.0000000000000000]\n"));
  Listening::dump.clear();
  IwCircle(nullptr, {}, {0, 90}, 2).Dump();
  EXPECT_TRUE(
      Listening::dump.starts_with("IwCircle - Radius = 2.0000000000000000\nIwEllipse - Radius1"));

  const IwHermiteCurve cubic(nullptr, {{}, {0, 3, 0}}, {{1, 0, 0}, {0, -3, 0}});
  cubic.DebugDraw();
  ASSERT_EQ(Listening::drawings.size(), 1u);
  EXPECT_GT(Listening::drawings[0].size(), 90u);  // half a turn in steps of 2 degrees
  cubic.DebugDrawControlPolygon();
  EXPECT_EQ(cubic.Copy(&context).status, kError);
  EXPECT_EQ(Listening::reports, (std::vector<Listening::Report>{{1001, 682}, {1001, 0}}));

  Listening::drawings.clear();
  const auto circle = Arc(10, 0, 360);
  // Curvature 1/10 times the scale of 100 gives teeth of length 10, the radius, and six steps have
  // seven teeth.
  circle->DebugDrawCurvatureComb(100, 6);  // each tooth reaches the centre
  ASSERT_EQ(Listening::drawings.size(), 7u);
  for (const auto& tooth : Listening::drawings) EXPECT_LT(tooth.back().Length(), kExact);
  circle->DebugDrawControlPolygon();
  // Four quadratic quarters that share their end poles have 4 * 2 + 1 = 9.
  EXPECT_EQ(Listening::drawings.back().size(), 9u);
}

}  // namespace
}  // namespace curve_table

// What every curve of the table has to keep.
#include "tests/sources/tslib/curves/CurveTable.h"

#include <filesystem>

#include "sources/tslib/curves/IwHermiteCurve.h"
#include "sources/tslib/curves/IwProjectedCurve.h"
#include "tests/TemporaryFolder.h"

namespace curve_table {
namespace {

using KernelCurves = CurveTest;

// The analytic data of a line or conic describe the same piece as its record.
void ExpectEndsAgree(const IwCurve& curve) {
  const auto& spline = dynamic_cast<const IwBSplineCurve&>(curve);
  const IwExtent1d own = spline.GetAnalyticInterval();
  const IwControlPoints poles = spline.GetControlPointsAndWeights();
  std::array<V, 1> point;
  ASSERT_EQ(curve.EvaluateAnalytic(own.min, IwSide::kFromRight, point), kSuccess);
  EXPECT_AT(point[0], poles.points.front());
  ASSERT_EQ(curve.EvaluateAnalytic(own.max, IwSide::kFromLeft, point), kSuccess);
  EXPECT_AT(point[0], poles.points.back());
}

TEST_F(KernelCurves, PointsFollowTheFormulaAndDerivativesThePoints) {
  ForAllCurves([](Row& row, IwBSplineCurve& curve, IwExtent1d whole) {
    EXPECT_EQ(curve.PassesValidityCheck(1), IwValidity::kValid);
    if (row.formula) {
      EXPECT_LT(Gap(curve, row.formula), kExact);
    }
    if (row.ends) {
      EXPECT_LT(At(curve, whole.min).DistanceTo(row.ends->start), row.endTolerance);
      EXPECT_LT(At(curve, whole.max).DistanceTo(row.ends->end), row.endTolerance);
    }
    const double h = 1e-7 * whole.GetLength();
    for (double t : Steps({whole.Evaluate(0.0013), whole.Evaluate(0.9913)})) {
      if (row.distance) {
        EXPECT_LT(row.distance(At(curve, t)), kExact);
      }
      const V derivative = Must(curve.EvaluateSample(t)).derivative;
      EXPECT_LT(derivative.DistanceTo((At(curve, t + h) - At(curve, t - h)) / (2 * h)),
                1e-6 * (derivative.Length() + 1));
    }
    ExpectEndsAgree(curve);
  });
}

TEST_F(KernelCurves, TrimmingReversingRemappingAndMovingKeepThePoints) {
  ForAllCurves([&](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    const IwCurvePtr copy = Must(curve.Copy(&context));
    EXPECT_EQ(copy->GetType(), curve.GetType());
    const auto expect = [&](const char* edit, const Formula& formula) {
      SCOPED_TRACE(edit);
      EXPECT_LT(Gap(*copy, formula), kExact);
      ExpectEndsAgree(*copy);
    };
    const IwExtent1d part = Must(copy->Trim({whole.Evaluate(0.21), whole.Evaluate(0.83)}));
    EXPECT_EQ(copy->GetNaturalInterval(), part);
    expect("trimmed", PointsOf(curve));

    EXPECT_NEAR(Must(copy->Reverse({part.min, part.GetMid()})).min, part.GetMid(), 1e-12);
    expect("reversed", [&](double t) { return At(curve, part.min + part.max - t); });

    ASSERT_EQ(copy->Reparametrize({-3, 5}), kSuccess);
    const Formula remapped = [&](double t) { return At(curve, part.Evaluate((5 - t) / 8)); };
    expect("remapped", remapped);

    ASSERT_EQ(copy->MakeThreeDimensional(), kSuccess);
    ASSERT_EQ(copy->Transform(Slanted(), {-2, -2, -2}), kSuccess);
    expect("moved", [&](double t) { return Slanted().MapPointToGlobal(-2 * remapped(t)); });
    copy->Transform(Slanted().Invert());
    copy->Transform({}, {-0.5, -0.5, -0.5});
    expect("moved back", remapped);
  });
}

TEST_F(KernelCurves, OtherFormsHaveTheSamePoints) {
  const TemporaryFolder folder;
  ForAllCurves([&](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    const auto expect = [&](const char* form, const IwCurve& other, double tolerance = kExact) {
      EXPECT_NEAR(other.GetNaturalInterval().max, whole.max, 1e-12) << form;
      EXPECT_LT(Gap(other, PointsOf(curve)), tolerance) << form;
    };
    const IwBSplinePtr plain = Make(Must(curve.GetData()));
    expect("data", *plain);
    ASSERT_EQ(plain->ElevateDegree(curve.GetDegree() + 2), kSuccess);
    expect("raised", *plain);

    const auto pieces = Must(curve.SplitAtDiscontinuities(&context, IwContinuityType::kC2));
    EXPECT_EQ(pieces.size() + 1, curve.GetBreakPointCount());
    const IwBSplinePtr joined = Must(IwBSplineCurve::Join(&context, pieces));
    expect("joined", *joined);
    ASSERT_EQ(joined->RemoveKnots(1e-10), kSuccess);
    EXPECT_LE(joined->GetKnotCount(), curve.GetKnotCount());
    expect("without spare knots", *joined);

    const std::string path = folder / "curve.txt";
    std::filesystem::remove(path);
    ASSERT_EQ(curve.WriteToFile(path, IwFileHeader::kWith), kSuccess);
    expect("file",
           *Must(IwBSplineCurve::ReadFromFile(&context, path, strlen("Curve Type: 14033\n"))));

    const IwBSplinePtr polynomial = Must(curve.CreatePolynomialBSpline(&context, 1e-5));
    EXPECT_FALSE(polynomial->IsRational());
    expect("polynomial", *polynomial, 2e-5);
  });
}

TEST_F(KernelCurves, MirrorImagesAndShadowsAreThoseOfThePoints) {
  ForAllCurves([&](Row&, IwBSplineCurve& curve, IwExtent1d) {
    curve.MakeThreeDimensional();
    EXPECT_LT(Gap(*Must(curve.CopyMirrored(&context, Slanted())),
                  [&](double t) { return Slanted().MirrorPoint(At(curve, t)); }),
              kExact);
    const IwPlane3d floor{{}, {0, 0, 2}};
    const Formula flat = [&](double t) { return V{At(curve, t).x, At(curve, t).y, 0}; };
    EXPECT_LT(
        Gap(*Must(curve.ProjectOntoPlane(&context, IwProjection::kParallel, floor, {0, 0, 1})),
            flat),
        kExact);
    EXPECT_LT(Gap(IwProjectedCurve(nullptr, curve, floor), flat), kExact);
    EXPECT_LT(
        Gap(*Must(curve.ProjectOntoPlane(&context, IwProjection::kCentral, floor, {0, 0, 500})),
            [&](double t) { return flat(t) * 500 / (500 - At(curve, t).z); }),
        kExact);
  });
}

void ExpectBoxesHold(const IwCurve& curve, IwExtent1d interval) {
  const IwCurveBoxes boxes = Must(curve.CalculateBoundingBox(interval, IwBoxKinds::kBoth));
  for (double t : Steps(interval)) {
    const V point = At(curve, t);
    ASSERT_FALSE(boxes.aligned.Widened(kExact).IsDisjoint({point, point})) << t;
    ASSERT_LT(Must(boxes.oriented.DistanceToPoint(point)), kExact) << t;
  }
}

TEST_F(KernelCurves, BoxesHoldEveryPoint) {
  ForAllCurves([](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    ExpectBoxesHold(curve, whole);
    ExpectBoxesHold(curve, {whole.Evaluate(0.3), whole.Evaluate(0.4)});
    ExpectBoxesHold(curve, {whole.GetMid(), whole.GetMid()});
    ExpectBoxesHold(IwProjectedCurve(nullptr, curve, {{}, {0, 0, 1}}), whole);
  });
  ExpectBoxesHold(*Make(BezierChain(2, {{}, {2, 0, 0}, {1, 0, 0}}, {0, 1})), {0, 1});
  ExpectBoxesHold(IwHermiteCurve(nullptr, {{}, {0, 30, 9}}, {{10, 0, 0}, {0, 30, 0}}), {0, 1});
}

TEST_F(KernelCurves, TheLengthIsThatOfManyChords) {
  ForAllCurves([](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    // The error of chords falls with their square, so two counts tell the limit.
    const std::vector<double> knots = curve.GetKnotsAndMultiplicities().values;
    double chords = 0;
    for (size_t i = 1; i < knots.size(); ++i) {
      const IwExtent1d span{knots[i - 1], knots[i]};
      chords += (4 * curve.ApproximateLength(span, 400) - curve.ApproximateLength(span, 200)) / 3;
    }
    EXPECT_NEAR(LengthOf(curve), chords, 1e-7 * chords);
    const double third = Must(curve.GetParameterAtLength(whole.max, -chords / 3));
    EXPECT_NEAR(Must(curve.GetLength({third, whole.max}, 1e-9)), chords / 3, 1e-6 * (chords + 1));
  });
}

TEST_F(KernelCurves, TheTessellationKeepsItsTolerance) {
  ForAllCurves([](Row&, IwBSplineCurve& curve, IwExtent1d whole) {
    const auto [parameters, points] = Must(curve.Tessellate(whole, {0.05, 20}));
    EXPECT_EQ(parameters.front(), whole.min);
    EXPECT_EQ(parameters.back(), whole.max);
    EXPECT_LT(points.size(), 300u);
    for (size_t i = 1; i < points.size(); ++i) {
      EXPECT_AT(points[i], At(curve, parameters[i]));
      for (double t : Steps({parameters[i - 1], parameters[i]}, 7)) {
        ASSERT_LT(Must(IwPointSegmentDistance({points[i - 1], points[i]}, At(curve, t))).distance,
                  0.05);
      }
    }
  });
}

TEST_F(KernelCurves, ShapesAreToldApart) {
  ForAllCurves([&](Row& row, IwBSplineCurve& curve, IwExtent1d whole) {
    const auto isA = [&](const char* word) { return row.name.find(word) != std::string::npos; };
    const bool straight = isA("segment") || row.name == "line";
    const bool round = isA("circle") || isA("quadratic") || isA("quintic");
    const auto shape = curve.ClassifyShape(1e-7);
    EXPECT_EQ(shape->kind == IwShapeKind::kStraight, straight);
    EXPECT_EQ(Must(curve.IsLinearOnInterval(whole, 5, 1e-7)).has_value(), straight);
    EXPECT_EQ(shape->kind == IwShapeKind::kRationalArc, round);
    EXPECT_EQ(shape.status, straight || round ? kSuccess : kError);
    if (round) {
      EXPECT_NEAR(IwRadians(curve.IsCircularArc(5, 1e-7)->end) * shape->radius, LengthOf(curve),
                  1e-7);
    }
    EXPECT_EQ(curve.IsPlanar(1e-9), !isA("spline") || curve.GetDimension() == 2);
    EXPECT_EQ(curve.IsClosedSmooth(whole), isA(" 360,") || isA("square") || isA("outline"));
    EXPECT_FALSE(curve.IsDegenerate(1e-6) || Must(curve.HasDegeneratePoint()));

    if (const IwCurvePtr analytic = Must(curve.RecognizeAnalyticCurve(&context, whole))) {
      EXPECT_EQ(analytic->GetType(), straight ? IwType::kLine : IwType::kCircle);
      EXPECT_LT(Gap(*analytic, PointsOf(curve)), kExact);
      ExpectEndsAgree(*analytic);
    } else {
      EXPECT_FALSE(row.name == "segment" || (round && curve.GetDegree() == 2 && isA(" 91,")));
    }
  });
}

}  // namespace
}  // namespace curve_table

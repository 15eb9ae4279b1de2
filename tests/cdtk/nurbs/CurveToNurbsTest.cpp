#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/nurbs/ConicArcs.h"
#include "cdtk/tools/CDtkTools_RevolutionArc.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

constexpr double kDegree = cdtk::kPi / 180;
const Dtk_pnt kCentre{3, -2, 7};
const Dtk_dir kX(0.6, 0, 0.8), kY(0, 1, 0), kZ = kX.CrossProduct(kY);

template <class Curve>
Curve Over(Curve curve, double t1, double t2) {
  curve.SetRange(t1, t2);
  return curve;
}

TEST(CurveToNurbs, ArcsHaveAsManyPolesAsTheirSweepAsksFor) {
  const struct {
    double degrees;
    int smooth, bySegments, inPlane;
  } cases[] = {{1, 5, 3, 3},   {120, 5, 5, 3}, {171, 5, 5, 5}, {180, 5, 5, 5}, {185, 5, 5, 5},
               {200, 5, 5, 5}, {250, 7, 7, 5}, {270, 7, 7, 7}, {359, 7, 7, 7}, {360, 9, 9, 9}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.degrees);
    const auto circle = Over(CDtk3d_Circle(-4, kCentre, kX, kY), 5, 5 + c.degrees * kDegree);
    CDtk3d_CNurbs bySegments;
    ASSERT_TRUE(bySegments.SetFromCircleBySegments(circle));
    const auto smooth = CDtk3d_CNurbs::FromCurve(circle);
    EXPECT_EQ(smooth->PoleCount(), c.smooth);
    EXPECT_EQ(smooth->End(), c.smooth);
    EXPECT_EQ(KnotMultiplicity(smooth->GetKnots(), smooth->GetKnots()[3]), c.degrees < 186 ? 1 : 2);
    EXPECT_EQ(bySegments.PoleCount(), c.bySegments);
    for (const CDtk3d_CNurbs& curve : {*smooth, bySegments}) {
      EXPECT_SAME_POINT(curve.StartPoint(), circle.StartPoint());
      EXPECT_SAME_POINT(curve.PointAt(curve.End() / 2), circle.PointAt(ParamAt(circle, 0.5)));
      EXPECT_LT(Deviation(curve,
                          [&](double t) {
                            return kCentre + 4 * (curve.PointAt(t) - kCentre).GetNormalized();
                          }),
                1e-12);
      EXPECT_EQ(curve.IsPeriodic(), c.degrees == 360);
    }
    EXPECT_EQ(CDtk2d_CNurbs::FromCurve(Over(CDtk2d_Circle(4, {1, 2}), 5, 5 + c.degrees * kDegree))
                  ->PoleCount(),
              c.inPlane);
  }
}

TEST(CurveToNurbs, ALargeArcKeepsTheGapBetweenItsEnds) {
  const auto arc = Over(CDtk3d_Circle(1000, kCentre, kX, kY), 0, cdtk::kTwoPi - 5e-8);
  const auto curve = CDtk3d_CNurbs::FromCurve(arc);
  EXPECT_SAME_POINT(curve->EndPoint(), arc.EndPoint());
  EXPECT_FALSE(curve->IsClosed());
}

TEST(CurveToNurbs, ALineKeepsItsParametersInSpaceOnly) {
  ExpectNumbers(CDtk3d_CNurbs::FromCurve(Over(CDtk3d_Line(kCentre, kX), 2, 5))->GetKnots(),
                {2, 2, 5, 5});
  ExpectNumbers(CDtk2d_CNurbs::FromCurve(Over(CDtk2d_Line({1, 2}, {1, 0}), 2, 5))->GetKnots(),
                {0, 0, 2, 2});
}

TEST(CurveToNurbs, NoneWithoutEndsOrRadius) {
  EXPECT_EQ(CDtk3d_CNurbs::FromCurve(CDtk3d_Line(kCentre, kX)), nullptr);
  EXPECT_EQ(CDtk3d_CNurbs::FromCurve(CDtk3d_Parabola(2, kCentre, kX, kY)), nullptr);
  EXPECT_EQ(CDtk3d_CNurbs::FromCurve(CDtk3d_Circle(std::nan(""), kCentre, kX, kY)), nullptr);
  EXPECT_EQ(CDtk2d_CNurbs::FromCurve(CDtk2d_Line({1, 2}, {1, 0})), nullptr);
  EXPECT_EQ(CDtk2d_CNurbs::FromCurve(CDtk2d_Hyperbola(1, 2, {})), nullptr);
  EXPECT_EQ(CDtk2d_CNurbs::FromCurve(CDtk2d_Circle(0, {})), nullptr);
}

TEST(CurveToNurbs, AnEllipticArcRunsBetweenItsPoints) {
  const auto onEllipse = [](double degrees) {
    return kCentre + (50 * std::cos(degrees * kDegree) * kX + 2 * std::sin(degrees * kDegree) * kY);
  };
  for (const auto& [from, to] :
       {std::pair(350.0, 380.0), {100, 260}, {80, 400}, {40, 400}, {40, 400 - 3e-6}}) {
    CDtk3d_CNurbs curve;
    ASSERT_TRUE(curve.SetFromEllipse({kCentre, onEllipse(from), onEllipse(to), kZ, kX, 50, 2}));
    double reached = from - 1e-9;
    for (int i = 0; i <= 200; ++i) {
      const Dtk_dir radius = curve.PointAt(ParamAt(curve, i / 200.0)) - kCentre;
      const double x = radius.DotProduct(kX) / 50, y = radius.DotProduct(kY) / 2;
      EXPECT_NEAR(std::hypot(x, y), 1, 1e-12);
      const double step = std::remainder(std::atan2(y, x) / kDegree - reached, 360);
      EXPECT_GT(step, 0);
      reached += step;
    }
    EXPECT_NEAR(reached, to, 1e-9);
  }
}

TEST(CurveToNurbs, AnOffsetIsApproximatedWithoutOne) {
  CDtk3d_CNurbs curve;
  ASSERT_TRUE(curve.SetFullEllipse(kCentre, 10 * kX, 10 * kY));
  EXPECT_EQ(curve.ApproximateOffset(1e-4), nullptr);
  curve.SetOffset(2, kZ);
  curve.GetSamplePoints();  // too coarse for what follows
  const auto plain = curve.ApproximateOffset(1e-4);
  EXPECT_TRUE(plain->IsClosed() && !plain->HasOffset());
  EXPECT_LT(Deviation(*plain,
                      [&](double t) {
                        return kCentre + 8 * (plain->PointAt(t) - kCentre).GetNormalized();
                      }),
            1e-4);
}

TEST(CurveToNurbs, APieceOfACircleIsExtractedBetweenItsDoubleKnots) {
  const auto circle = CDtk2d_CNurbs::FromCurve(CDtk2d_Circle(3, {1, 2}));
  ASSERT_TRUE(circle->ExtractPiece(2, 6, 2.25, 6.75));
  ExpectNumbers(circle->GetKnots(), {2.25, 2.25, 2.25, 4.5, 4.5, 6.75, 6.75, 6.75});
  EXPECT_SAME_POINT(circle->StartPoint(), (Dtk_2dpnt{1, 5}));
  EXPECT_SAME_POINT(circle->PointAt(4.5), (Dtk_2dpnt{-2, 2}));
  EXPECT_FALSE(circle->IsClosed());
}

TEST(ConicArcs, ApexAndWeightInEveryQuadrant) {
  for (const double start : {0, 90, 160, 300}) {
    const auto at = [&](double degrees, double a, double b) {
      return Dtk_2dpnt{a * std::cos((start + degrees) * kDegree),
                       b * std::sin((start + degrees) * kDegree)};
    };
    const double weight = std::cos(30 * kDegree);
    const Chord2d round{at(0, 2, 2), at(60, 2, 2)}, flat{at(0, 5, 2), at(60, 5, 2)};
    EXPECT_SAME_POINT(CDtkTools_ArcApex2d(round), at(30, 2, 2) / weight);
    EXPECT_NEAR(CDtkTools_ArcMiddleWeight2d(CDtkTools_ArcApex2d(round), round, 2), weight, 1e-12);
    const Dtk_2ddir apex = CDtkTools_EllipseArcApex2d(flat, 5, 2);
    EXPECT_SAME_POINT(apex, at(30, 5, 2) / weight);
    EXPECT_NEAR(CDtkTools_EllipseArcMiddleWeight2d(apex, flat, 5, 2), weight, 1e-12);

    const Chord2d none{flat.from, flat.from};
    EXPECT_SAME_POINT(CDtkTools_EllipseArcApex2d(none, 5, 2), flat.from);
    EXPECT_EQ(CDtkTools_EllipseArcMiddleWeight2d(Dtk_2ddir(flat.from), none, 5, 2), 1);
  }
}

TEST(RevolutionArc, IsTheWayOfTheTurnedPoint) {
  const Dtk_Axis axis{kCentre, kZ};
  const Dtk_pnt onAxis = kCentre + 2 * kZ, point = onAxis + 3 * kY;
  const struct {
    double degrees;
    size_t smooth, bySegments;
  } cases[] = {{0.01, 5, 3}, {90, 5, 3}, {173, 5, 5}, {200, 0, 5}, {240, 0, 7}, {360, 9, 9}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.degrees);
    const double angle = c.degrees * kDegree;
    const auto smooth = CDtkTools_RevolutionArc(point, axis, angle);
    const auto bySegments = CDtkTools_RevolutionArcBySegments(point, axis, angle).value();
    EXPECT_EQ(smooth ? smooth->poles.size() : 0, c.smooth);
    EXPECT_EQ(bySegments.weights.size(), c.bySegments);
    for (const CDtk3d_NurbsData& data : {smooth.value_or(bySegments), bySegments}) {
      const auto curve = CDtk3d_CNurbs::Make(data);
      for (const double t : {0.0, 0.5, 1.0})
        EXPECT_SAME_POINT(curve->PointAt(t), point.RotateAroundAxis(axis, t * angle));
      EXPECT_NEAR(cdtk::Distance(curve->PointAt(0.2), onAxis), 3, 1e-12);
    }

    EXPECT_EQ(CDtkTools_RevolutionArc(onAxis, axis, angle).has_value(), c.degrees == 360);
    const auto still = CDtkTools_RevolutionArcBySegments(onAxis, axis, angle).value();
    EXPECT_EQ(still.poles, std::vector(c.bySegments, onAxis));
    ExpectNumbers(still.weights, bySegments.weights);
  }
}

}  // namespace

#include <gtest/gtest.h>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/tools/CDtk2d_CurveSplit.h"
#include "cdtk/tools/CDtkTools_IntersectLines2d.h"
#include "cdtk/tools/CDtkTools_SplitCurve.h"

namespace {

std::shared_ptr<CDtk2d_Curve> Over(const CDtk2d_Curve& carrier, double from, double to) {
  auto curve = carrier.Clone();
  curve->SetRange(from, to);
  return curve;
}

template <class Curve>
void ExpectPiecesCover(const Curve& curve, const typename Curve::Point& cut, const Curve* first,
                       const Curve* second) {
  ASSERT_TRUE(first && second);
  EXPECT_TRUE(first->StartPoint().IsEqual(curve.StartPoint(), 1e-6));
  EXPECT_TRUE(first->EndPoint().IsEqual(cut, 1e-5));
  EXPECT_TRUE(second->StartPoint().IsEqual(cut, 1e-5));
  EXPECT_TRUE(second->EndPoint().IsEqual(curve.EndPoint(), 1e-6));
  EXPECT_NEAR(first->GetLength(1e-4) + second->GetLength(1e-4), curve.GetLength(1e-4), 0.05);
}

TEST(CurveSplit, ThePiecesOfEveryKindCoverIt) {
  const std::vector<Dtk_2dpnt> points{{0, 0}, {1, 0.5}, {2, 0.7}, {3, 0.5}, {4, 0}};
  const CDtk2d_Circle circle(2, {1, 1});
  const CDtk2d_Ellipse ellipse(1, 3, {1, 1}, {1, 0}, {0, 1});
  const std::shared_ptr<CDtk2d_Curve> curves[] = {
      CDtk2d_Line::Through({1, 2}, {4, 6}),
      circle.Clone(),
      Over(circle, 5, 2),
      ellipse.Clone(),
      Over(ellipse, 5, 2),
      Over(CDtk2d_Hyperbola(1, 2, {}, {1, 0}, {0, 1}), -1, 1),
      Over(CDtk2d_Parabola(1, {}), -1, 2),
      CDtk2d_CNurbs::FromPoles(4, points),
      CDtk2d_Polygon::Make(points),
      CDtk2d_Hermite::Resample(*Over(circle, 0, 3))};
  for (const auto& curve : curves) {
    for (const double share : {0.2, 0.7}) {
      SCOPED_TRACE(testing::Message() << "row " << &curve - curves << " at " << share);
      const Dtk_2dpnt cut = curve->PointAt(std::lerp(curve->Start(), curve->End(), share));
      const CDtk2d_CurveSplit split(*curve, cut);
      ExpectPiecesCover(*curve, cut, split.firstPiece.get(), split.secondPiece.get());

      const auto inSpace = curve->Make3d();
      const CDtk3d_Kind kind = inSpace->Kind();
      const Dtk_pnt point = inSpace->PointAt(std::lerp(inSpace->Start(), inSpace->End(), share));
      const auto pieces = CDtkTools_SplitCurveAtPoint(*inSpace, point);
      EXPECT_EQ(CDtkTools_SplitCurveAtPoint(*inSpace, inSpace->StartPoint()).Count(), 0);
      if (kind == CDtk3d_Kind::kHyperbola || kind == CDtk3d_Kind::kParabola) {
        EXPECT_EQ(pieces.Count(), 0);
        continue;
      }
      if (kind == CDtk3d_Kind::kLine) pieces.first->Reverse();
      ExpectPiecesCover(*inSpace, point, pieces.first.get(), pieces.second.get());
    }
  }
}

TEST(CurveSplit, ALineCutAtItsEndGivesAHundredth) {
  const auto line = CDtk2d_Line::Through({0, 0}, {100, 0});
  EXPECT_EQ(CDtk2d_CurveSplit(*line, {0, 0}).firstPiece->EndPoint(), (Dtk_2dpnt{1, 0}));
  EXPECT_EQ(CDtk2d_CurveSplit(*line, {100, 3}).secondPiece->StartPoint(), (Dtk_2dpnt{99, 0}));
}

TEST(CurveSplit, APeriodicSplineGetsItsSeamAtThePoint) {
  const auto spline = CDtk3d_CNurbs::FromCurve(CDtk3d_Circle(5, {}, {1, 0, 0}, {0, 1, 0}));
  const auto pieces = CDtkTools_SplitCurveAtPoint(*spline, {-3, 4, 0});
  ASSERT_EQ(pieces.Count(), 1);
  EXPECT_TRUE(pieces.first->StartPoint().IsEqual({-3, 4, 0}, 1e-6));
  EXPECT_TRUE(pieces.first->EndPoint().IsEqual({-3, 4, 0}, 1e-6));
  EXPECT_NEAR(pieces.first->GetLength(1e-4), 10 * cdtk::kPi, 0.01);
}

TEST(CurveSplit, LinesCrossBeyondTheirPoints) {
  EXPECT_EQ(CDtkTools_IntersectLines2d({{0, 1}, {1, 2}}, {{4, 0}, {4, 1}}, 1e-7),
            (Dtk_2dpnt{4, 5}));
  EXPECT_FALSE(CDtkTools_IntersectLines2d({{0, 0}, {1e-4, 0}}, {{4, 0}, {4, 1e-4}}, 1e-7));
}

}  // namespace

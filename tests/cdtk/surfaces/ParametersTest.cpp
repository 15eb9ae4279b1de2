#include <gtest/gtest.h>

#include "cdtk/surfaces/SampleGrid.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "tests/cdtk/surfaces/Patches.h"

namespace {

using namespace cdtk;

// A cylinder of radius 1 whose turn starts anywhere, with the rules that all kinds share.
class Tube : public CDtk3d_Surf {
 public:
  Tube(double start, bool periodic) {
    InitRange(kU, start, start + kTwoPi, 20);
    InitRange(kV, 0, 3, 1);
    SetParamBounds(kU, start, start + kTwoPi);
    SetPeriodic(kU, periodic ? kTwoPi : 0);
    m_ranges[kU].closed = true;
  }

  CDtk3d_Kind Kind() const override { return CDtk3d_Kind::kSMesh; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override { return std::make_unique<Tube>(*this); }
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order, double extra) const override {
    const bool evaluated = m_shape.Evaluate(at, uv, order, extra);
    at.uv = uv;
    return evaluated;
  }
  CDtk2d_Box GetParamBox(bool) const override {
    return {{{Range(kU).min, Range(kV).min}, {Range(kU).max, Range(kV).max}, true}};
  }
  void Translate(const Dtk_dir& vector) override {
    m_shape.Translate(vector);
    TranslateSampleGrid(vector);
  }
  void Scale(const Dtk_pnt& centre, double factor) override { ScaleSampleGrid(centre, factor); }
  void Rotate(const Dtk_Axis& axis, double angle) override { RotateSampleGrid(axis, angle); }
  void Mirror(const Dtk_Plane& plane) override { MirrorSampleGrid(plane); }
  void Transform(const CDtk3d_Matrix& matrix) override { TransformSampleGrid(matrix); }
  std::optional<CDtk3d_Axis3> GetPosition() const override { return {}; }
  std::optional<double> IsOffsetOf(const CDtk3d_Surf&, double) const override { return {}; }
  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along, double, double, double) const override {
    return {};
  }

 private:
  CDtk3d_Cylinder m_shape{1, kWorld};
};

TEST(SurfaceSeams, ParametersFoldWhereverTheTurnStarts) {
  for (const double start : {0.0, -kPi, 5.0}) {
    for (const bool periodic : {true, false}) {
      SCOPED_TRACE(testing::Message() << start << ' ' << periodic);
      const Tube tube(start, periodic);
      for (const double into : {0.5, 3.0, 6.0}) {
        const double u = start + into;
        for (const double given : {u - kTwoPi, u, u + kTwoPi}) {
          EXPECT_NEAR(tube.FoldParamIntoRange(kU, given, {}, 1e-7), u, 1e-12);
          EXPECT_NEAR(tube.FoldParamIntoRange(kU, given, u + 9, 1e-7), u + kTwoPi, 1e-12);
          EXPECT_EQ(tube.FoldUVIntoRange({given, 1}).uv, (Dtk_2dpnt{u, 1}));
          EXPECT_EQ(tube.FoldSurfPointIntoBounds({given, 1}, 1e-7), (Dtk_2dpnt{u, 1}));
          for (const double periods : {-0.45, 0.1, 0.45}) {
            const Dtk_2dpnt reference{u + periods * kTwoPi, 2};
            EXPECT_EQ(tube.AdjustParamNear({given, 1}, reference, 0.001), (Dtk_2dpnt{u, 1}));
          }
        }
        const auto foot = tube.ProjectPoint({1.2 * std::cos(u), 1.2 * std::sin(u), 1}, {}, 1e-9);
        ASSERT_TRUE(foot);
        EXPECT_TRUE(foot->uv.IsEqual({u, 1}, 1e-6)) << foot->uv;
      }
      EXPECT_EQ(tube.SnapUVToRangeEnds({start + 1e-5, 2.99999}, 1e-4), (Dtk_2dpnt{start, 3}));
      EXPECT_EQ(tube.SnapUVToRangeEnds({start + 1e-3, 2}, 1e-4), (Dtk_2dpnt{start + 1e-3, 2}));
    }
  }
}

TEST(SurfaceSeams, AtAPoleTheFreeParameterIsTheReferences) {
  const CDtk3d_Sphere sphere(2, kWorld);
  EXPECT_EQ(sphere.AdjustParamNear({kPi / 2, 0}, {1.4, 2}, 0.001), (Dtk_2dpnt{kPi / 2, 2}));
  const CDtk3d_Cone cone(kPi / 4, kWorld, 2);
  EXPECT_EQ(cone.AdjustParamNear({0, -2}, {2, -1}, 0.001), (Dtk_2dpnt{2, -2}));

  // A triangle without a seam.
  CDtk3d_NetData net;
  net.directions.fill({2, 2, {0, 0, 1, 1}});
  net.poles = {{0, 0, 0}, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}};
  const auto fan = CDtk3d_SNurbs::Make(net);
  fan->DetectDegenerateBoundaries(kV, 0.001);
  EXPECT_TRUE(fan->IsBoundaryDegenerate(kV, false));
  EXPECT_FALSE(fan->IsBoundaryDegenerate(kV, true));
  EXPECT_EQ(fan->AdjustParamNear({0, 0}, {0.7, 0.2}, 0.001), (Dtk_2dpnt{0.7, 0}));
  EXPECT_EQ(fan->AdjustParamNear({0, 0.04}, {0.7, 0.2}, 0.001), (Dtk_2dpnt{0, 0.04}));
  EXPECT_EQ(fan->IsSingularPoint({0.3, 0.0005}, 0.001), Singularity::kAnyU);
  EXPECT_EQ(fan->IsSingularPoint({0.3, 0.5}, 0.001), Singularity::kNone);
  EXPECT_EQ(fan->Normal({0.5, 0}), fan->Normal({0.5, 0.5}));
}

// On a large net the parameters of a pole reach far.
TEST(SurfaceSeams, BesideAPoleAPlaceIsSnappedOnlyWhileItsPointStays) {
  const auto ball = NurbsBall(500);
  for (const Dtk_2dpnt& uv : {Dtk_2dpnt{0.03, 0.009}, {3.97, 1.995}, {0.03, 1e-5}}) {
    const Dtk_2dpnt snapped = ball->SnapUVToRangeEnds(uv, 1e-7);
    EXPECT_LT(Distance(ball->PointAt(snapped), ball->PointAt(uv)), 0.01) << uv;
  }
}

TEST(SurfaceRanges, ANewRangeKeepsTheGridsStepWithinLimits) {
  Tube tube(0, true);
  const SampleGrid* grid = tube.BuildSampleGrid();
  tube.SetRange(kU, 1, 1 + 5e-8);
  tube.SetRange(kU, 0, kTwoPi);
  EXPECT_TRUE(tube.HasSampleGrid());
  EXPECT_EQ(tube.BuildSampleGrid(), grid);

  for (const auto& [end, intervals] : {std::pair{kPi, 10}, {0.1, 3}, {1e9, 10'000}}) {
    tube.SetRange(kU, 0, end);
    EXPECT_FALSE(tube.HasSampleGrid());
    EXPECT_EQ(tube.Range(kU).intervals, intervals);
  }
  tube.SetRange(kU, 0, kUnbounded);
  EXPECT_FALSE(tube.BuildSampleGrid());
  EXPECT_FALSE(tube.GetBoundingBox().valid);
}

TEST(SurfaceRanges, MarginsThatOvertakeEachOtherAreExchangedAndThoseThatMeetIgnored) {
  const Tube tube(0, true);
  const auto overtaken = tube.CloneExtended({{0, -2}, {0, -2}}, {});
  EXPECT_EQ(overtaken->Range(kV).min, 1);
  EXPECT_EQ(overtaken->Range(kV).max, 2);
  EXPECT_FALSE(overtaken->IsEqual(tube, 1));
  EXPECT_TRUE(tube.CloneExtended({{0, -1.5}, {0, -1.5}}, {})->IsEqual(tube, 1e-9));
}

TEST(SampleGrid, WhatARangeHasBeyondTheKnotsIsOneInterval) {
  const auto lines = GridLines::Of({.min = -0.2, .max = 1.3, .intervals = 7}, Dtk_Range{0, 1});
  const std::vector expected{-0.2, 0.0, 0.2, 0.4, 0.6, 0.8, 1.0, 1.3};
  ASSERT_EQ(lines.params.size(), expected.size());
  for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(lines.params[i], expected[i], 1e-15);
  EXPECT_EQ(GridLines::Of({.min = 2, .max = 4, .intervals = 2}, Dtk_Range{0, 1}).params,
            (std::vector<double>{2, 3, 4}));
}

TEST(SampleGrid, PointsAndBoxFollowTheMovesOfTheirOwnSurfaceOnly) {
  Tube tube(0, true);
  EXPECT_TRUE(tube.GetBoundingBox().max.IsEqual({1.2, 1.2, 3.3}, 1e-6));
  const Tube copy = tube;
  const auto expectFirstPoint = [](const Tube& of, const Dtk_pnt& point) {
    EXPECT_TRUE(of.BuildSampleGrid()->At({0, 0}).Widened().IsEqual(point, 1e-5)) << point;
  };
  tube.OffsetSampleGrid(2);
  expectFirstPoint(tube, {3, 0, 0});
  tube.Translate({0, 0, 5});
  expectFirstPoint(tube, {3, 0, 5});
  EXPECT_NEAR(tube.GetBoundingBox().max.z, 8.3, 1e-6);
  tube.Rotate({{1, 0, 0}, {0, 0, 1}}, kPi / 2);
  expectFirstPoint(tube, {1, 2, 5});
  tube.Mirror({{0, 0, 1}, {0, 0, 1}});
  expectFirstPoint(tube, {1, 2, -3});
  tube.Scale({1, 1, 1}, 2);
  expectFirstPoint(tube, {1, 3, -7});
  tube.Transform({{0, 1, 0}, {0, 0, 1}, {1, 0, 0}});
  expectFirstPoint(tube, {-7, 1, 3});
  expectFirstPoint(copy, {1, 0, 0});
}

TEST(SampleGrid, ACircleHasChordsThatStrayByATwentieth) {
  for (const auto& [radius, count] :
       {std::pair{0.39, 6}, {1.0, 9}, {10.0, 31}, {300.0, 172}, {300.5, 180}})
    EXPECT_EQ(CDtkTools_CircleSegmentCount(radius), count);
}

TEST(FloatPoints, AnglesFeetAndProjections) {
  using Pnt = CDtkTools_FloatPnt;
  EXPECT_FLOAT_EQ(Pnt::OrientedAngle({1, 0, 0}, {0, 1, 0}, {0, 0, -1}, 0), 3 * kPi / 2);
  EXPECT_EQ(Pnt::OrientedAngle({1, 0, 0}, {1, -1e-4f, 0}, {0, 0, 1}, 1e-3f), 0);
  EXPECT_TRUE(Pnt(0, 0, 5).Perpendicular().IsEqual({0, -1, 0}, 1e-7));
  for (const Pnt p : {Pnt(1, 2, 3), Pnt(3, 1, 2), Pnt(2, 3, 1)})
    EXPECT_NEAR(p.Perpendicular().Dot(p), 0, 1e-6);
  EXPECT_EQ(Pnt(1, 2, 0).DistanceToSegment({}, {2, 0, 0}).value, 2);
  EXPECT_EQ(Pnt(3, 0, 0).SquaredDistanceToSegment({}, {2, 0, 0}).t, 1);
  Pnt p(1, 2, 3);
  EXPECT_EQ(p.ProjectOnPlaneAlong({0, 0, 1}, {0, 0, 1}, {1, 0, 0}), 0);
  EXPECT_EQ(p.ProjectOnPlaneAlong({0, 0, 1}, {0, 0, 1}, {1, 0, 1}), 2);
  EXPECT_TRUE(p.IsEqual({-1, 2, 1}, 1e-7));
}

}  // namespace

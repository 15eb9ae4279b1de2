#include "cdtk/nurbs/fit/SweptCurves.h"

#include <gtest/gtest.h>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "tests/cdtk/RandomCurves.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

using namespace cdtk;

const Dtk_dir kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

TEST(SweptCurves, HelicesAndSpiralsPassTheirPoints) {
  const Dtk_Axis axis{{1, 2, 3}, Dtk_dir(2, -1, 2) / 3};
  const Dtk_dir outwards = Dtk_dir(1, 2, 0).GetNormalized();
  const struct {
    double rise, growth, angle, tolerance;
  } cases[] = {{0, 0, 2, 1e-7},  {4, 0, 15, 0.02},      {4, 0, -kPi, 0.02},
               {0, 2, -7, 0.04}, {-4, 2, kTwoPi, 0.04}, {4, 0, kPi / 2, 0.02}};
  for (const auto& [rise, growth, angle, tolerance] : cases) {
    SCOPED_TRACE(testing::PrintToString(std::tuple(rise, growth, angle)));
    std::vector<Dtk_pnt> points;
    for (int i = 0; i <= 40; ++i) {
      const double turns = std::abs(angle) / kTwoPi * i / 40;
      const Dtk_pnt unturned =
          axis.point + (10 + growth * turns) * outwards + rise * turns * axis.direction;
      points.push_back(unturned.RotateAroundAxis(axis, angle * i / 40));
    }
    const auto curve = CDtk_HelicalCurve({axis, points[0], rise, growth, angle});
    ASSERT_TRUE(curve);
    EXPECT_AT(curve->StartPoint(), points.front());
    EXPECT_AT(curve->EndPoint(), points.back());
    EXPECT_LT(LargestDistance(points, *curve), tolerance);
  }
  const Dtk_pnt start = axis.point + outwards;
  EXPECT_NEAR(CDtk_HelicalCurve({axis, start, 0, 0, 3 * kPi})->GetLength(1e-5), kTwoPi, 1e-3);
  EXPECT_FALSE(CDtk_HelicalCurve({axis, start, 1, 0, 0}));
  EXPECT_FALSE(CDtk_HelicalCurve({axis, start, 1, 0, 1e30}));
  EXPECT_FALSE(CDtk_HelicalCurve({axis, axis.point, 1, 0, 1}));
}

TEST(SweptCurves, APointBesideTheMiddleOfACircleTracesAnArc) {
  const CDtk3d_Circle path(10, {}, kX, kY);
  const auto across = [&](double t) {
    return Dtk_Plane{path.PointAt(t), path.DerivativeAt(t).GetNormalized()};
  };
  CDtk_Trace trace{{2, 4}, {1, 0.5, 0}, kX, across(2), across(4)};
  const auto arc = CDtk_TracedCurve(path, trace);
  ASSERT_TRUE(arc);
  EXPECT_NEAR(arc->Range().Length(), 2, 1e-12);
  const auto expected = [](double t) {
    return Dtk_pnt{11 * std::cos(t + 2), 11 * std::sin(t + 2), -0.5};
  };
  EXPECT_LT(Deviation(*arc, expected), 1e-4);

  // One end goes straight on to its plane; the other turns towards its plane's point.
  trace.startPlane.point -= 2 * trace.startPlane.normal;
  trace.endPlane.point += 2 * trace.endPlane.normal + kZ;
  const auto bent = CDtk_TracedCurve(path, trace);
  EXPECT_AT(bent->StartPoint(), arc->StartPoint() - 2 * trace.startPlane.normal);
  EXPECT_NEAR(bent->EndPoint().ProjectOnPlane(trace.endPlane).distance, 0, 1e-9);
  EXPECT_GT(bent->EndPoint().z, 0);
  EXPECT_LT(Deviation(*arc, [&](double t) { return bent->PointAt(t + 0.1 * kTwoPi); }), 1e-9);
}

TEST(SweptCurves, ParallelPolygonsKeepTheirDistance) {
  const std::vector<Dtk_pnt> poles{{}, {}, {4, 0, 0}, {4, 0, 0}, {4, 3, 0}, {4, 5, 0}, {4, 5, 0}};
  const std::vector<Dtk_pnt> expected{{0, -1, 0}, {0, -1, 0}, {5, -1, 0}, {5, -1, 0},
                                      {5, 3, 0},  {5, 5, 0},  {5, 5, 0}};
  EXPECT_EQ(CDtk_MakeParallelPoles({0, -1, 0}, poles), expected);

  const CDtk3d_Circle circle(10, {}, kX, kY);
  const auto wider = CDtk_CurveThroughPoint({12, 0, 0}, circle, CDtk_Carried::kParallel);
  EXPECT_LT(Largest(*wider, [](auto p) { return p.Norm() - 12; }), 1e-9);
  const auto moved = CDtk_CurveThroughPoint({12, 0, 0}, circle, CDtk_Carried::kTranslated);
  EXPECT_LT(Largest(*moved, [](auto p) { return Distance(p, {2, 0, 0}) - 10; }), 1e-9);
  EXPECT_FALSE(CDtk_CurveThroughPoint({}, Wave<CDtk3d_CNurbs>(), CDtk_Carried::kParallel));
}

}  // namespace

/*
 * Projects points onto surfaces and checks that the foot found is the one the point was made from.
 * The targets are evaluated at known parameters, in places moved along the normal, and are then
 * handed to the whole projection, to a single strategy, or to the grid that supplies a first seed.
 * One problem object carries the target and flags in and the foot out, so a test can add a seed to
 * it and run it again.
 */
#include "sources/util/projection/UVSurfaceStrategies.h"

#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/AmorceSrfGrid.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "tests/numeric/RandomSpline.h"
#include "tests/sources/util/surfaces/ShapeTable.h"

using namespace Dtk_GeometricalTools;
using namespace ProjectionFlag;

namespace {

const Dtk_RevolutionFrame kAboutZ{.origin = {}, .axis = {0, 0, 1}, .x = {1, 0, 0}};

// The tests hold the feet and distances against the same 1e-4 that is passed here as the
// tolerance.
Dtk_PointProjSurf2 Problem(const Dtk_Surface& surface, const Dtk_pnt& target,
                           ProjectionFlags flags = kAll) {
  return {surface, target, 1e-4, flags, Dtk_Extension::kOffset};
}

// 25 x 4 points, on the unit square.
Dtk_SurfacePtr WavySheet() {
  BSplineSurface sheet{3, 3, 3, {0, 0, 0}, {0, 0, 0, 0, 1, 1, 1, 1}, {}};
  // 25 cubic points need 29 knots: three zeros are there already and 26 follow. i = 0 gives the
  // fourth zero, and i = 22 to 25 give the four ones.
  for (int i = 0; i <= 25; ++i) sheet.uKnots.push_back(std::min(i / 22.0, 1.0));
  for (int i = 0; i < 25; ++i)
    for (int j = 0; j < 4; ++j)
      sheet.points.insert(sheet.points.end(), {4.0 * i, 10.0 * j, 3 * std::sin(0.3 * i + j)});
  return Dtk_NurbsSurface::Create(sheet);
}

// The normal is Y, so the circle lies in the XZ plane and can serve as a profile to turn about Z.
Dtk_CurvePtr Circle(const Dtk_pnt& centre, double radius) {
  return Dtk_Ellipse::CreateCircle({centre, {0, 1, 0}, {1, 0, 0}}, radius);
}

Dtk_SurfacePtr Turned(const Dtk_CurvePtr& profile) {
  return Dtk_StandardRevolutionSurface::Create(profile, kAboutZ);
}

// Each can be evaluated on the unit square.
std::vector<std::pair<const char*, Dtk_SurfacePtr>> SurfacesWithGrids() {
  // One quadratic span whose points have x from 10 to 16, so the curve keeps clear of the Z axis
  // and the turned spline has no pole.
  const Dtk_CurvePtr bow =
      Dtk_NurbsCurve::Create(2, {0, 0, 0, 1, 1, 1}, {{10, 0, 0}, {16, 0, 5}, {12, 0, 20}}, {});
  return {{"net", WavySheet()},
          {"extruded line",
           Dtk_LinearExtrusionSurface::Create(Dtk_Line::Create({1, 0, 0}, {4, 0, 4}), {0, 3, 1})},
          {"extruded circle", Dtk_LinearExtrusionSurface::Create(Circle({}, 10), {0, 3, 0})},
          {"extruded spline", Dtk_LinearExtrusionSurface::Create(bow, {1, 30, 0})},
          {"cylinder", Turned(Dtk_Line::Create({10, 0, 0}, {10, 0, 5}))},
          {"cone", Turned(Dtk_Line::Create({10, 0, 0}, {12, 0, 5}))},
          {"flat ring", Turned(Dtk_Line::Create({10, 0, 0}, {15, 0, 0}))},
          {"torus", Turned(Circle({10, 0, 0}, 3))},
          {"turned spline", Turned(bow)}};
}

}  // namespace

TEST(UVSurfaceStrategies, FindTheFeetOnNetsExtrusionsAndTurnedCurves) {
  RandomSpline random(10);
  for (const auto& [name, surface] : SurfacesWithGrids()) {
    for (int round = 0; round < 12; ++round) {
      const double u = random.Number(0.05, 0.95), v = random.Number(0.05, 0.95);
      // The rounds go by threes: 0 puts the target on the surface, 1 puts it 0.2 beside the
      // surface, and 2 puts it on the offset surface at 0.5.
      const double offset = round % 3 == 2 ? 0.5 : 0, beside = round % 3 == 1 ? 0.2 : 0;
      const Dtk_dir normal = surface->EvaluateNormal(u, v).value;
      const Dtk_pnt foot = surface->EvaluatePoint(u, v).value + offset * normal;
      // The offset of a flat ring has two sheets, and a foot on each.
      const bool checked = round % 2 || offset != 0;
      // Moving the target along the normal leaves its foot where it was, which is why the result
      // can be compared with foot and not with the target.
      Dtk_PointProjSurf2 problem =
          Problem(*surface, foot + beside * normal, kAll | (checked ? kOnSurface : 0));
      EXPECT_EQ(Project3DPointOnUVSurface(problem, offset), dtkNoError) << name;
      EXPECT_LT((problem.m_Point - foot).Norm(), 1e-4) << name << " " << round;
    }
  }
}

TEST(UVSurfaceStrategies, PointsOfEveryShapeWithAGridComeBack) {
  RandomSpline random(11);
  int shapes = 0;
  for (const ShapeRow& row : AllShapes()) {
    // The bounded form is needed because At maps numbers between 0 and 1 onto the ranges of the
    // shape; 0.05 to 0.95 keeps the points off the borders.
    const Dtk_SurfacePtr surface = row.MakeBounded();
    const Dtk_TypeId type = surface->GetType();
    if (type != DTK_TYPE_NURBS_SURFACE && type != DTK_TYPE_LINEAR_EXTRUSION_SURFACE &&
        type != DTK_TYPE_STANDARD_REVOLUTION_SURFACE)
      continue;
    ++shapes;
    for (int round = 0; round < 10; ++round) {
      const auto [u, v] = row.At(random.Number(0.05, 0.95), random.Number(0.05, 0.95));
      Dtk_PointProjSurf2 problem =
          Problem(*surface, surface->EvaluatePoint(u, v).value, kAll | kOnSurface);
      EXPECT_EQ(Project3DPointOnUVSurface(problem, 0), dtkNoError) << row.name;
      EXPECT_LT(problem.Distance(), 1e-4) << row.name;
    }
  }
  // Guards against a table or a filter that leaves the loop with hardly a shape to test.
  EXPECT_GT(shapes, 10);
}

TEST(UVSurfaceStrategies, EachFindsAFootByItself) {
  const Dtk_SurfacePtr sheet = WavySheet();
  const Dtk_pnt target = sheet->EvaluatePoint(0.62, 0.4).value;
  for (int index = 0; index < 6; ++index) {
    Dtk_PointProjSurf2 problem = Problem(*sheet, target);
    const auto strategy = static_cast<ProjSurfStrategy>(index);
    // Without a seed the first two strategies return 216 while the other four succeed, so a change
    // in the order of the enumerators breaks this line.
    EXPECT_EQ(RunProjSurfStrategy(problem, 0, strategy), index < 2 ? 216 : 0);
    // The foot is at (0.62, 0.4), so this seed is close but not exact. The problem is the one
    // already run, now with a seed and one more flag.
    problem.SetSeed(Dtk_2dVector{0.6, 0.5});
    problem.m_Flags |= kCheckDistance;
    EXPECT_EQ(RunProjSurfStrategy(problem, 0, strategy), dtkNoError);
    EXPECT_LT(problem.Distance(), 1e-4);
  }
}

TEST(UVSurfaceStrategies, ASurfaceWithoutGridNeedsASeed) {
  const Dtk_SurfacePtr torus = Dtk_ToroidalSurface::Create(kAboutZ, {.major = 10, .minor = 3});
  Dtk_PointProjSurf2 problem = Problem(*torus, torus->EvaluatePoint(1, 2).value);
  // A torus of its own type has no grid to start from, and the projection reports that with a
  // warning. The same problem succeeds once it has a seed 0.1 away in both parameters.
  EXPECT_EQ(Project3DPointOnUVSurface(problem, 0), dtkWarningDegeneratePoint);
  problem.SetSeed(Dtk_2dVector{1.1, 1.9});
  EXPECT_EQ(Project3DPointOnUVSurface(problem, 0), dtkNoError);
  EXPECT_LT(problem.Distance(), 1e-4);
}

TEST(AmorceSrfGrid, GrowsWithItsModeAndItsSeedGetsNearer) {
  using enum AmorceGridMode;
  const Dtk_SurfacePtr sheet = WavySheet();
  const Dtk_PointProjSurf2 problem = Problem(*sheet, sheet->EvaluatePoint(0.62, 0.4).value);
  struct Case {
    AmorceGridMode mode;
    size_t columns;
    double error;
  };
  // The error is a distance in the parameter plane, not in space. It may be 0.15 with kClamp but
  // just 0.002 with kFinest.
  for (const auto& [mode, columns, error] : {Case{kClamp, 4, 0.15},
                                             {kInterpolate, 4, 0.02},
                                             {kExtended, 6, 0.02},
                                             {kFine, 6, 0.02},
                                             {kFinest, 21, 0.002}}) {
    AmorceSrfGrid grid(problem, 0, mode);
    // Stops here on a failure, because the next line reads the first row.
    ASSERT_EQ(grid.AmorceSwitchSrf(), dtkNoError);
    EXPECT_EQ(grid.Rows()[0].size(), columns);
    // Relies on the order of the enumerators: kFine and what comes after it must have more than 12
    // rows, and the modes before it must not.
    EXPECT_EQ(grid.Rows().size() > 12, mode >= kFine);
    const Dtk_2dVector seed = grid.AmorceSrfFindSeed().value;
    EXPECT_LT(std::hypot(seed.u - 0.62, seed.v - 0.4), error);
  }
}

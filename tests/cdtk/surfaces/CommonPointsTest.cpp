#include <gtest/gtest.h>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/intersect/CDtkIntCvSf_CurveSurface.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "tests/cdtk/surfaces/Patches.h"

namespace {

using namespace cdtk;

CDtk3d_ParamPair StartAt(const CDtk3d_Surf& a, const CDtk3d_Surf& b, const Dtk_pnt& point) {
  return {a.ParamOfPoint(point), b.ParamOfPoint(point)};
}

// By the parameters, whatever points came with them.
double GapOf(const CDtk3d_Surf& a, const CDtk3d_Surf& b, const CDtk3d_PointPair& found) {
  return Distance(a.PointAt(found[0].uv), b.PointAt(found[1].uv));
}

Dtk_dir RandomWay(std::mt19937& generator, double size) {
  const Dtk_pnt way{Random(generator, -1, 1), Random(generator, -1, 1), Random(generator, -1, 1)};
  return size * Dtk_dir(way);
}

TEST(CommonPoints, AreFoundFromRoughStartsAlsoOnATinyPatch) {
  const CDtk3d_Sphere left(1, kWorld), right(1, {1, 0, 0}, {1, 0, 0}, {0, 1, 0});
  const auto tiny = Quadric{3, -2, 4, 0.025, 0.025, {0, 10}}.Patch();
  const CDtk3d_Plan wall(CDtk3d_Axis3({0.005, 0, 0}, {1, 0.2, 0.3}));
  std::mt19937 generator(3);
  for (int i = 0; i < 20; ++i) {
    const Dtk_pnt near =
        Dtk_pnt{0.5, 0.8 * std::cos(i), 0.8 * std::sin(i)} + RandomWay(generator, 0.1);
    const auto onSpheres = left.RefineSurfSurfPoint(right, StartAt(left, right, near), 1e-10);
    ASSERT_TRUE(onSpheres) << i;
    EXPECT_NEAR((*onSpheres)[0].P.x, 0.5, 1e-9);
    EXPECT_LT(Distance((*onSpheres)[1].P, near), 0.3);

    const auto start = StartAt(*tiny, wall, RandomWay(generator, 0.015));
    const auto onPatch = tiny->RefineSurfSurfPoint(wall, start, 1e-10);
    ASSERT_TRUE(onPatch) << i;
    EXPECT_LT(GapOf(*tiny, wall, *onPatch), 1e-9);
  }
  const auto moved = left.RefineSurfSurfPoint(right, StartAt(left, right, {0.7, 1, 0}), 1e-10,
                                              {.offsets = CDtk3d_OffsetPair{0.2, 0}});
  EXPECT_NEAR(moved.value()[1].P.x, 0.72, 1e-9);
}

// A plane along the common tangent doesn't hold the point: the second attempt has to find it.
TEST(CommonPoints, AreFoundWhenTheGivenPlaneIsUseless) {
  const CDtk3d_Plan floor(kWorld);
  const CDtk3d_Sphere ball(1, {0, 0, 0.5}, {1, 0, 0}, {0, 1, 0});
  const auto found = floor.RefineSurfSurfPoint(ball, StartAt(floor, ball, {1, 0, 0.1}), 1e-10,
                                               {.planeNormal = Dtk_dir(0, 0, 1)});
  EXPECT_EQ(found.value()[0].P, (Dtk_pnt{std::sqrt(0.75), 0, 0}));
}

TEST(CommonPoints, NoSolverClaimsPointsThatLieApart) {
  std::mt19937 generator(4);
  const auto randomSurface = [&](int kind) -> std::unique_ptr<CDtk3d_Surf> {
    const Dtk_pnt origin = RandomWay(generator, 2);
    const CDtk3d_Axis3 frame(origin, RandomWay(generator, 1));
    switch (kind % 5) {
      case 0:
        return std::make_unique<CDtk3d_Plan>(frame);
      case 1:
        return std::make_unique<CDtk3d_Cylinder>(1, frame);
      case 2:
        return std::make_unique<CDtk3d_Sphere>(1.5, frame);
      case 3:
        return std::make_unique<CDtk3d_Torus>(0.5, 2, frame);
      default:
        return Quadric{origin.x, origin.y, origin.z}.Patch();
    }
  };
  int crossings = 0, onBoundary = 0;
  for (int i = 0; i < 200; ++i) {
    SCOPED_TRACE(i);
    const auto a = randomSurface(i), b = randomSurface(i / 5);
    const auto start = StartAt(*a, *b, RandomWay(generator, 1));
    if (const auto found = a->RefineSurfSurfPoint(*b, start, 1e-7)) {
      EXPECT_LT(GapOf(*a, *b, *found), 1e-5);
      ++crossings;
    }
    if (const auto found = a->SolveSurfSurfPoint(*b, start, 1e-7)) {
      EXPECT_LT(GapOf(*a, *b, *found), 0.01);
    }
    const CDtk3d_PairParam held{i % 2 ? 0u : 1u, i % 4 < 2 ? kU : kV};
    if (const auto found = a->SolveSurfSurfPointOnBoundary(*b, start, held, 1e-7)) {
      EXPECT_LT(GapOf(*a, *b, found->points), 1e-5);
      ++onBoundary;
    }
  }
  EXPECT_GT(crossings, 100);
  EXPECT_GT(onBoundary, 50);
}

TEST(CommonPoints, HeldParametersKeepTheirValues) {
  const auto bowl = Quadric{1, 1}.Patch();
  CDtk3d_Plan level(CDtk3d_Axis3({0, 0, 1.25}, {1, 0, 0}, {0, 1, 0}));
  const auto onRim =
      bowl->SolveSurfSurfPointOnBoundary(level, {{{1, 0.3}, {0.9, 0.7}}}, {0, kU}, 1e-9);
  EXPECT_EQ(onRim.value().points[1].P, (Dtk_pnt{1, 0.5, 1.25}));

  level.SetRange(kV, -2, 0.5);
  const CDtk3d_ParamPair start{{{1, 0.3}, {0.9, 0.5}}};
  const auto corner = bowl->SolveSurfSurfPointOnTwoIsoLines(level, start, {kU, kV}, 1e-10);
  EXPECT_EQ(corner.value()[0].P, (Dtk_pnt{1, 0.5, 1.25}));
  EXPECT_FALSE(
      bowl->SolveSurfSurfPointOnTwoIsoLines(level, {{{1, 0.3}, {0.9, 0.6}}}, {kU, kV}, 1e-10));
}

// From poor starts the steps may wander without end. Given offsets, even zeros, nothing follows.
TEST(CommonPoints, ASearchThatWandersTriesTheEndsOfTheRanges) {
  const auto wavy = WavyPatch(8, 2);
  int rescued = 0;
  for (int i = 0; i < 960; ++i) {
    const Dtk_pnt centre{1.0 * (i / 3 % 8), 1.0 * (i / 24 % 8), i / 192 - 2.0};
    const CDtk3d_Sphere ball(1 + i % 3, centre, {1, 0, 0}, {0, 1, 0});
    const Dtk_2dpnt uv{i % 7 / 6.0, i % 11 / 10.0};
    const CDtk3d_ParamPair start{uv, ball.ParamOfPoint(wavy->PointAt(uv))};
    if (wavy->RefineSurfSurfPoint(ball, start, 1e-7, {.offsets = CDtk3d_OffsetPair{}})) continue;
    const auto found = wavy->RefineSurfSurfPoint(ball, start, 1e-7);
    if (!found) continue;
    EXPECT_LT(GapOf(*wavy, ball, *found), 1e-5) << i;
    ++rescued;
  }
  EXPECT_GT(rescued, 0);
}

// Newton's steps on x^2 + 1 swing between the roots of 3 x^2 - 1 for ever.
TEST(CommonPoints, StepsThatSwingToAndFroAreNoMeeting) {
  const CDtk3d_Plan below(CDtk3d_Axis3({0, 0, -1}, {1, 0, 0}, {0, 1, 0}));
  const Dtk_2dpnt start{1 / std::sqrt(3.0), 0};
  const auto bowl = Quadric{1, 1}.Patch();
  EXPECT_FALSE(bowl->SolveSurfSurfPointOnBoundary(below, {start, start}, {0, kV}, 1e-7));
}

// The normals are parallel from the start, so no Newton step is taken.
TEST(CommonPoints, AHeldIsoLineFindsWhereItTouchesTheOtherSurface) {
  const CDtk3d_Plan floor(kWorld);
  const auto bowl = Quadric{0.01, 0.01}.Patch();
  const CDtk3d_ParamPair start{{{0, 0.03}, {0.01, 0.02}}};
  for (const size_t side : {0u, 1u}) {
    const auto found =
        side == 0 ? floor.SolveSurfSurfPointOnBoundary(*bowl, start, {0, kU}, 1e-7)
                  : bowl->SolveSurfSurfPointOnBoundary(floor, {start[1], start[0]}, {1, kU}, 1e-7);
    ASSERT_TRUE(found) << side;
    EXPECT_EQ(found->points[side].uv.x, 0);
    EXPECT_LT(
        Distance(floor.PointAt(found->points[side].uv), bowl->PointAt(found->points[1 - side].uv)),
        1e-7);
  }
}

TEST(CommonPoints, SurfacesThatTouchMeetOnlyWithTheSolverForThat) {
  const CDtk3d_Sphere ball(1, {0, 0, 1}, {0, 0.6, 0.8}, {1, 0, 0});
  const CDtk3d_Plan floor(kWorld);
  const CDtk3d_Sphere below(2, {0, 0, -2}, {0.6, 0, 0.8}, {0, 1, 0});
  const auto dome = Quadric{-0.3, -0.1, 0.1}.Patch();
  for (const CDtk3d_Surf* other : std::array<const CDtk3d_Surf*, 3>{&floor, &below, dome.get()}) {
    const auto found =
        ball.SolveSurfSurfPoint(*other, StartAt(ball, *other, {0.05, 0.03, 0}), 1e-7);
    ASSERT_TRUE(found);
    EXPECT_LT((*found)[0].P.Norm(), 1e-5);
    EXPECT_LT(GapOf(ball, *other, *found), 1e-6);
  }
  const CDtk3d_Plan through(CDtk3d_Axis3({0, 0, 1}, {1, 0, 0}, {0, 1, 0}));
  EXPECT_FALSE(ball.SolveSurfSurfPoint(through, StartAt(ball, through, {1, 0, 1}), 1e-7));
}

TEST(TangentContact, BranchesLeaveWhereBothSurfacesBendAlike) {
  using enum ContactKind;
  const auto pipe = [](double radius, double angle) {
    const Dtk_dir axis(std::cos(angle), std::sin(angle), 0);
    return std::make_shared<CDtk3d_Cylinder>(radius, Dtk_pnt{0, 0, -radius}, axis);
  };
  const auto ball = [](double height) {
    return std::make_shared<CDtk3d_Sphere>(1, Dtk_pnt{0, 0, height}, Dtk_dir(0, 0, 1),
                                           Dtk_dir(1, 0, 0));
  };
  const auto floor = std::make_shared<CDtk3d_Plan>(kWorld);
  const struct {
    const char* name;
    std::shared_ptr<CDtk3d_Surf> a, b;
    ContactKind kind;
    std::vector<double> degrees;  // of the branches, from the x axis
  } cases[] = {
      {"pipes at 60 degrees", pipe(1, 0), pipe(1, kPi / 3), kTwoBranches, {30, 120}},
      {"z = xy", floor, Quadric{0, 0, 1}.Patch(), kTwoBranches, {0, 90}},
      {"a shallow saddle", Quadric{1e-5, -3e-5}.Patch(), floor, kTwoBranches, {30, 150}},
      {"saddle and trough",
       Quadric{2, -1}.Patch(),
       Quadric{1, 0, 0}.Patch(),
       kTwoBranches,
       {45, 135}},
      {"ball in a narrower pipe", ball(-1), pipe(0.5, 0), kTwoBranches, {45, 135}},
      {"ball in its pipe", ball(-1), pipe(1, 0.5), kOneBranch, {90 + 90 / kPi}},
      {"bowls nearly alike in x",
       Quadric{2, 1}.Patch(),
       Quadric{2.04, 0.5}.Patch(),
       kOneBranch,
       {0}},
      {"the same, crosswise", Quadric{1, 0.5}.Patch(), Quadric{1.02, 2}.Patch(), kOneBranch, {0}},
      {"crosswise, in y", Quadric{2, 1}.Patch(), Quadric{0.3, 1.02}.Patch(), kOneBranch, {90}},
      {"pipe on a floor", floor, pipe(1, kPi / 4), kOneBranch, {45}},
      {"ball on a floor", ball(1), floor, kIsolated, {}},
      {"ball on a ball", ball(1), ball(-1), kIsolated, {}},
      {"one ball twice", ball(1), ball(1), kOsculating, {}},
  };
  for (const auto& [name, a, b, kind, degrees] : cases) {
    SCOPED_TRACE(name);
    const CDtk3d_Contact contact = a->TangentContactDirections(*b, StartAt(*a, *b, {}));
    EXPECT_EQ(contact.kind, kind);
    EXPECT_EQ(contact.directions.size(), 2 * degrees.size());
    for (const double angle : degrees) {
      const Dtk_dir way(std::cos(angle * kPi / 180), std::sin(angle * kPi / 180), 0);
      for (const Dtk_dir& branch : {way, -way}) {
        const auto isBranch = [&](const Dtk_dir& found) { return found.IsEqual(branch, 1e-6); };
        EXPECT_TRUE(std::ranges::any_of(contact.directions, isBranch)) << branch;
      }
    }
  }
}

TEST(CurveSurface, CurvesCrossAndTouchACylinder) {
  const CDtk3d_Cylinder cylinder(2, kWorld);
  const auto circle = [](double centreY) {
    return std::make_shared<CDtk3d_Circle>(2, Dtk_pnt{0, centreY, 1}, Dtk_dir(1, 0, 0),
                                           Dtk_dir(0, 1, 0));
  };
  const auto parabola = [](double apexY) {
    return CDtk3d_CNurbs::FromPoles(3, {{-1, apexY + 1, 0}, {0, apexY - 1, 1}, {1, apexY + 1, 2}});
  };
  const double root3 = std::sqrt(3.0);
  const struct {
    std::shared_ptr<CDtk3d_Curve> curve;
    Dtk_pnt point;
    double within;
  } cases[] = {
      {CDtk3d_Line::Through({0, 1, 0}, {5, 1, 5}), {root3, 1, root3}, 1e-7},
      {CDtk3d_Line::Through({-3, 2, -2}, {3, 2, 4}), {0, 2, 1}, 1e-3},
      {circle(2), {root3, 1, 1}, 1e-7},
      {circle(4), {0, 2, 1}, 1e-3},
      {parabola(std::sqrt(3.75) - 0.25), {0.5, std::sqrt(3.75), 1.5}, 1e-7},
      {parabola(2), {0, 2, 1}, 1e-3},
  };
  for (const auto& [curve, point, within] : cases) {
    SCOPED_TRACE(testing::Message() << point);
    const Dtk_pnt near = point + Dtk_dir(0.1, 0.05, 0.1);
    const CDtkIntCvSf_CurveSurface hit(*curve, cylinder, cylinder.ParamOfPoint(near),
                                       curve->ParamOfPoint(near), 1e-7);
    ASSERT_TRUE(hit.Found());
    EXPECT_LT(Distance(curve->PointAt(hit.Param()), point), within);
    EXPECT_LT(Distance(curve->PointAt(hit.Param()), cylinder.PointAt(hit.UV())), 1e-6);
  }
  const CDtkIntCvSf_CurveSurface miss(*parabola(2.1), cylinder, {3, 1}, 1.4, 1e-7);
  EXPECT_FALSE(miss.Found());
  EXPECT_NEAR(miss.Distance(), 0.1, 1e-6);
  // Only the last search, that for a contact, allows a hundred times the tolerance.
  const CDtkIntCvSf_CurveSurface graze(*parabola(2 + 5e-6), cylinder, {3, 1}, 1.4, 1e-7);
  EXPECT_TRUE(graze.Found());
  EXPECT_NEAR(graze.Distance(), 5e-6, 1e-7);

  const CDtk2d_Line diagonal({}, {1, 1});
  const CDtkIntCvSf_CurveSurface onBowl(diagonal, *Quadric{0.1, 0, 0, 3, 3}.Patch(), cylinder,
                                        {1.4, 0}, 0.5, 1e-7);
  EXPECT_TRUE(onBowl.Found());
  EXPECT_TRUE(onBowl.UV().IsEqual({kPi / 2, 0.2}, 1e-6));
}

}  // namespace

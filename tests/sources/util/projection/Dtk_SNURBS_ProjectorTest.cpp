#include "sources/util/projection/Dtk_SNURBS_Projector.h"

#include <gtest/gtest.h>

#include <random>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "tests/sources/util/projection/SurfaceSamples.h"

using namespace Dtk_GeometricalTools;
using namespace ProjectionFlag;
using namespace samples;
using enum ProjectorStep;

namespace {

constexpr double kTolerance = 0.001;

struct Answer {
  Dtk_PointProjSurf2 foot;
  int status;
  ProjectorStep step;
};

Answer Project(const Dtk_SurfacePtr& surface, const Dtk_pnt& target, ProjectionFlags flags,
               double offset = 0, const ProjectionStart& seed = {}) {
  Dtk_PointProjSurf2 foot(*surface, target, kTolerance, kAll | flags, Dtk_Extension::kOffset);
  foot.SetSeed(seed);
  Dtk_SNURBS_Projector projector(foot, offset);
  const int status = projector.Proj();
  return {foot, status, projector.AnsweringStep()};
}

Dtk_pnt PointOf(const Dtk_SurfacePtr& surface, const Dtk_2dVector& place, double offset = 0) {
  Dtk_ExtendedUVSurf2 at(*surface, place, kPoint, Dtk_Extension::kOffset);
  EvaluateExtendedSurface(at, offset);
  return at.m_Point;
}

// A curve over the first half of u, then a fan.
Dtk_SurfacePtr Needle() {
  return NetOf({1, 5}, {1, 2}, [](double s, double t) {
    return Dtk_pnt{40 * s, s > 0.6 ? (s - 0.5) * 20 * t : 0, s > 0.2 ? 5.0 : 0.0};
  });
}

TEST(SNURBSProjector, EachStepFindsItsFoot) {
  const Dtk_SurfacePtr strip = NetOf({3, 60}, {1, 2}, [](double s, double t) {
    return Dtk_pnt{100 * s, 5 * std::sin(40 * s), 3 * t};
  });
  const struct {
    ProjectorStep step;
    Dtk_SurfacePtr surface;
    Dtk_2dVector place;
    ProjectionFlags flags = kOnSurface;
    double offset = 0;
    ProjectionStart seed{};
  } cases[] = {
      {kClued, Spiral(), {0.8, 0.5}, kOnSurface, 0, {0.81, 0.6}},
      {kStrip, strip, {0.37, 0.6}},
      {kHelix, Ramp(30), {0.61, 0.3}},
      {kRevolOnAxis, Disc(), {0, 0}, kOnSurface, 0.3},
      {kRevolWithLine, Disc(), {0.6, 4}, kOnSurface, 0.3},
      {kOffsetDegen, Needle(), {0, 0}, kOnSurface, 0.3},
      {kQuickPlane, Wavy(), {0.3, 0.6}},
      {kCluedOnDegen, Dome(), {0, 0}},
      {kQuickPeriodic, Dome(), {0.6, 0.3}},
      {kCloseVertexQuickKnots, Spiral(), {1, 0.9}},
      {kHugeDegen, Needle(), {0.4, 0}},
      {kAffineQuads, Spiral(), {0.8, 1}},
      {kMultipleCandidateQuickKnots, Spiral(), {-0.9, 0.1}},
      {kCloseVertexOutCorner, Spiral(), {-0.9, -0.9}},
      {kNearestPoint, Spiral(), {0.8, 1}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(int(c.step));
    const Dtk_pnt target = PointOf(c.surface, c.place, c.offset);
    const Answer answer = Project(c.surface, target, c.flags, c.offset, c.seed);
    EXPECT_EQ(answer.status, dtkNoError);
    EXPECT_EQ(answer.step, c.step);
    EXPECT_LT(answer.foot.Distance(), 1e-5);
    EXPECT_NEAR(answer.foot.m_U, c.place.u, 1e-6);
    EXPECT_NEAR(answer.foot.m_V, c.place.v, 1e-6);
    EXPECT_EQ(HasAny(answer.foot.m_Flags, kArbitraryV), c.step == kRevolOnAxis);
  }
}

TEST(SNURBSProjector, AnOffsetHasItsOwnPointAboveAPole) {
  const Answer answer = Project(Dome(), {0, 0, 12}, kOnSurface, 2);
  EXPECT_EQ(answer.step, kOffsetDegen);
  EXPECT_EQ(answer.foot.m_Point, (Dtk_pnt{0, 0, 12}));
}

// After a half or whole turn the curves that leave the pole do so along one line.
TEST(SNURBSProjector, TheOffsetsPoleLiesStraightAboveAnyPartOfADome) {
  for (const double turn : {0.5, 0.99, 1.0, 1.2, 2.0}) {
    const Dtk_SurfacePtr dome = NetOf({3, 12}, {3, 12}, [&](double s, double t) {
      const double radius = 8 * s, angle = turn * pi * t;
      return Dtk_pnt{radius * std::cos(angle), radius * std::sin(angle), s < 0.1 ? 10 : 10 - s * s};
    });
    const Answer answer = Project(dome, {0, 0, 12}, kOnSurface, 2);
    EXPECT_EQ(answer.status, dtkNoError) << turn;
    EXPECT_TRUE(answer.foot.m_Point.IsEqual({0, 0, 12}, 1e-6)) << turn;
  }
}

TEST(SNURBSProjector, ASearchThatRunsOutOfNormalsKeepsItsLastPlace) {
  const Dtk_SurfacePtr fan = NetOf({2, 4}, {1, 2}, [](double s, double t) {
    return Dtk_pnt{30 * s, s > 0.9 ? 10 * t : 0, 0};
  });
  const Dtk_pnt target{12, -2, 1};
  const Answer answer = Project(fan, target, kOnSurface, 1, {0.9, 0.5});
  EXPECT_EQ(answer.step, kExtremeFarOffsetClued);
  EXPECT_EQ(answer.foot.m_Point, PointOf(fan, answer.foot.UV(), 1));
  EXPECT_LT(answer.foot.Distance(), (PointOf(fan, {0.9, 0.5}, 1) - target).Norm());
}

TEST(SNURBSProjector, PointsOfARolledSheetComeBackOnTheirOwnTurn) {
  const Dtk_NurbsSurfacePtr sheet = Spiral();
  Dtk_tab<Dtk_pnt> profile;
  for (size_t i = 0; i < sheet->GetNumUPoints(); ++i) profile.PushBack(sheet->GetPoint(i, 0));
  const Dtk_SurfacePtr extruded =
      Dtk_LinearExtrusionSurface::Create(SplineOf(3, profile), {0.1, 0, 20});
  std::mt19937 generator;
  std::uniform_real_distribution<double> unit;
  for (const Dtk_SurfacePtr& surface : {Dtk_SurfacePtr(sheet), extruded}) {
    for (int i = 0; i < 200; ++i) {
      const Dtk_2dVector place{unit(generator), unit(generator)};
      const double offset = i < 150 ? 0 : 0.3;
      const Answer answer = Project(surface, PointOf(surface, place, offset), 0, offset);
      ASSERT_EQ(answer.status, dtkNoError);
      ASSERT_LT(answer.foot.Distance(), kTolerance) << place.u << ", " << place.v;
    }
  }
}

TEST(SNURBSProjector, AFootFromTheCallersSeedStandsThoughAnotherIsNearer) {
  const Answer answer =
      Project(Spiral(), PointOf(Spiral(), {0.8, 0.5}), 0, 0, {0.8 - 1.0 / 3, 0.5});
  EXPECT_EQ(answer.step, kClued);
  EXPECT_NEAR(answer.foot.Distance(), 2, 0.3);
}

TEST(SNURBSProjector, FarTargetsAndEndlessSurfaces) {
  const auto turnedLine = [](const Dtk_dir& direction) {
    return Turned(Dtk_Line::CreateFromPointDirection({{10, 0, 0}, direction}));
  };
  const struct {
    Dtk_SurfacePtr surface;
    Dtk_pnt target, foot;
  } cases[] = {
      {turnedLine({0, 0, 1}), {300, 400, 7}, {6, 8, 7}},
      {turnedLine({1, 0, 0}), {30, 40, 7}, {30, 40, 0}},
      {Dtk_LinearExtrusionSurface::Create(Ring(10, 0), {0, 0, 3}), {-300, 400, 1e4}, {-6, 8, 1e4}},
  };
  for (const auto& c : cases) {
    const Answer answer = Project(c.surface, c.target, 0);
    EXPECT_EQ(answer.status, dtkNoError) << c.target;
    EXPECT_TRUE(answer.foot.m_Point.IsEqual(c.foot, 1e-5)) << answer.foot.m_Point;
  }
}

TEST(SNURBSProjector, ATargetThatIsNotOnTheSurfaceFailsWithItsNearestPlace) {
  const Dtk_SurfacePtr sheet = Spiral();
  const Dtk_pnt above = PointOf(sheet, {0.8, 0.5}, 0.5);
  const Answer answer = Project(sheet, above, kOnSurface);
  EXPECT_EQ(answer.status, dtkErrorNullPointer);
  EXPECT_NEAR(answer.foot.m_U, 0.8, 1e-6);
  EXPECT_EQ(Project(sheet, above, kOnSurface | kAcceptEarly).status, dtkNoError);
}

TEST(SNURBSProjector, WhatIsKeptGoesWhenTheSurfaceMoves) {
  const Dtk_SurfacePtr sheet = Spiral();
  Project(sheet, PointOf(sheet, {0.8, 1}), 0);
  sheet->Transform({{0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {5, 0, 0}});
  EXPECT_NEAR(Project(sheet, PointOf(sheet, {0.8, 1}), 0).foot.m_U, 0.8, 1e-6);
}

TEST(SNURBSProjector, AHelixWindsInOneSense) {
  EXPECT_EQ(Dtk_SNURBS_Projector::IsHelixLike(*Ramp(30)), 3);
  EXPECT_FALSE(Dtk_SNURBS_Projector::IsHelixLike(*NetOf({3, 40}, {1, 2}, [](double s, double t) {
    return Dtk_pnt{100 * s, 9 * std::sin(40 * s), t};
  })));
}

}  // namespace

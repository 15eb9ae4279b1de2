#include "sources/util/projection/DegenerateSides.h"

#include <gtest/gtest.h>

#include "sources/util/projection/TangentToUV.h"
#include "tests/sources/util/projection/SurfaceSamples.h"

using namespace samples;

namespace {

SurfaceSides SidesOf(const Dtk_SurfacePtr& surface) {
  return Dtk_GetSurfaceDegenerateSides(*surface, 0.001, Dtk_Extension::kOffset);
}

TEST(DegenerateSides, AreThoseThatAreOnePoint) {
  const struct {
    const char* name;
    Dtk_SurfacePtr surface;
    DegenerateSideFlags collapsed;
    Dtk_Range v;
  } cases[] = {
      {"cylinder", Bounded(Cylinder(), {0, 1, 0, 1}), {}, {-1e51, 1e51}},
      {"ball", Sphere(), {{false, false, true, true}}, {-pi / 2, pi / 2}},
      {"half ball",
       Bounded(Sphere(), {0, 2 * pi, 0, pi / 2}),
       {{false, false, false, true}},
       {0, pi / 2}},
      {"its offset",
       Dtk_OffsetSurface::Create(Bounded(Sphere(), {0, 2 * pi, 0, pi / 2}), 1),
       {{false, false, false, true}},
       {0, pi / 2}},
      {"cone", Bounded(Cone(), {0, 1, 0, 5}), {{false, false, true, false}}, {-20, 5}},
      {"cone beyond its apex",
       Bounded(Cone(), {0, 1, -40, -30}),
       {{false, false, false, true}},
       {-40, -20}},
      {"cone without slope",
       Bounded(Dtk_ConicalSurface::Create({}, {10, 0}), {0, 1, 0, 5}),
       {},
       {0, 5}},
      {"torus", Torus(), {}, {0, 2 * pi}},
      {"torus without hole", Torus(3, 3), {{false, false, true, true}}, {-pi, pi}},
      {"disc", Disc(), {{true, false, false, false}}, {0, 2 * pi}},
      {"dome", Dome(), {{true, false, false, false}}, {0, 1}},
      {"sheet", Wavy(), {}, {0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const SurfaceSides sides = SidesOf(c.surface);
    EXPECT_EQ(sides.collapsed, c.collapsed);
    EXPECT_EQ(sides.degenerate, c.collapsed);
    EXPECT_NEAR(sides.box.vMin, c.v.start, 1e-12);
    EXPECT_NEAR(sides.box.vMax, c.v.end, 1e-12);
  }
}

TEST(DegenerateSides, AStraightCornerIsDegenerateButNotCollapsed) {
  const SurfaceSides sides = SidesOf(NetOf({1, 2}, {1, 2}, [](double s, double t) {
    return Dtk_pnt{s - t, s * t, 0};
  }));
  EXPECT_EQ(sides.degenerate, (DegenerateSideFlags{{true, false, false, false}}));
  EXPECT_FALSE(sides.collapsed.Any());
}

TEST(TangentToUV, KeepsItsSenseAlsoAtPoles) {
  const struct {
    Dtk_dir tangent;
    SurfaceTangents surface;
    int status;
    Dtk_2dVector expected;
  } cases[] = {
      {{5, 3, 0}, {{1, 0, 0}, {1, 1, 0}}, dtkNoError, {2, 3}},
      {{0, 2, -1}, {{0, 1, 0}, {0, 0, 1}}, dtkNoError, {2, -1}},
      {{4, 0, 3}, {{2, 0, 0}, {0, 0, 1}}, dtkNoError, {2, 3}},
      {{0x2p-17, 0x3p-17, 0}, {{0x1p-17, 0, 0}, {0, 0x1p-17, 0}}, dtkNoError, {2, 3}},
      {{0, -5, 0}, {{0, 0, 0}, {0, 1, 0}}, dtkNoError, {0, -5}},
      {{-3, 0, 0}, {{1, 0, 0}, {2, 0, 0}}, dtkNoError, {-3, 0}},
      {{5, 0, 0}, {{0, 0, 0}, {0, 1, 0}}, dtkWarningDegeneratePoint, {0, 0}},
  };
  for (const auto& c : cases) {
    const Dtk_Result<Dtk_2dVector> found = Dtk_Tang3Dto2D(c.tangent, c.surface);
    EXPECT_EQ(found.status, c.status) << c.tangent;
    EXPECT_DOUBLE_EQ(found->u, c.expected.u) << c.tangent;
    EXPECT_DOUBLE_EQ(found->v, c.expected.v) << c.tangent;
  }
}

}  // namespace

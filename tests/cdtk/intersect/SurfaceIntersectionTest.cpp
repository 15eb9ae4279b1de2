// What the intersection of surfaces does around its closed forms: offsets, the reference point, the
// tracer, and the circle's shortcut to a surface.
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/intersect/CDtkIntCvSf_CurveSurface.h"
#include "cdtk/intersect/pairs/Section.h"
#include "tests/cdtk/intersect/SurfacePairs.h"

namespace {

using namespace pairs;
using cdtk::kPi;
using cdtk::kTwoPi;

TEST(SurfaceIntersection, OffsetsMoveCopiesOfTheSurfaces) {
  const Shape thick = Cylinder(3, At()), thin = Cylinder(2, At({}, {0, 1, 0}));
  const CDtkIntSf_Intersection found(
      {.surfaces = {thick.surface.get(), thin.surface.get()}, .offsets = {1, -0.5}});
  EXPECT_EQ(thick.surface->OffsetDistance(), 0);
  EXPECT_EQ(thin.surface->OffsetDistance(), 0);
  thick.surface->SetOffset(1);
  thin.surface->SetOffset(-0.5);
  const Shape a{thick.surface, Cylinder(4, At()).distance};
  const Shape b{thin.surface, Cylinder(1.5, At({}, {0, 1, 0})).distance};
  ExpectOnBoth(found.Results(), a, b);
  ExpectNothingMissing(found.Results(), b, a);
}

TEST(SurfaceIntersection, MarksTheSurfacesThatRefuseTheirOffsets) {
  const Shape ball = Sphere(2, At()), ring = Torus(2, 1, At());
  const std::pair<CDtk3d_OffsetPair, uint32_t> rows[] = {
      {{-3, 0}, 32}, {{1, -2}, 64}, {{-3, -2}, 96}};
  for (const auto& [offsets, mark] : rows) {
    const CDtkIntSf_Intersection found(
        {.surfaces = {ball.surface.get(), ring.surface.get()}, .offsets = offsets});
    EXPECT_EQ(found.Status(), CDtkIntSf_Status::kOffsetRefused);
    EXPECT_EQ(found.FailureMark(), mark);
    EXPECT_EQ(found.Count(), 0);
  }
}

TEST(SurfaceIntersection, FullSurfacesReachBeyondTheRanges) {
  const Shape cone = Cone(kPi / 4, 0, At(), {1, 5}), plane = Plane(At({0, 0, 2}));
  cone.surface->SetRange(kU, 1, 2);
  for (const bool full : {false, true}) {
    const CDtkIntSf_Intersection found(
        {.surfaces = {cone.surface.get(), plane.surface.get()}, .fullSurfaces = full});
    EXPECT_NEAR(Length(found.Results()), full ? 2 * kTwoPi : 2, 1e-3);
  }
}

TEST(SurfaceIntersection, TheNearestResultComesFirst) {
  const Shape ring = Torus(3, 1, At()), plane = Plane(At({0, 0, 0.6}));
  for (const double radius : {2.2, 3.8}) {
    const Dtk_pnt reference = kPosition.FromLocal({0, radius + 0.1, 0.6});
    const CDtkIntSf_Intersection found(
        {.surfaces = {ring.surface.get(), plane.surface.get()}, .reference = &reference});
    ASSERT_EQ(found.Count(), 2);
    EXPECT_NEAR(DistanceTo(Polyline(*found.Results()[0].curve), reference), 0.1, 1e-3);
  }
}

TEST(SurfaceIntersection, AClosedResultEndsFarFromTheReference) {
  const std::pair<Shape, Shape> rows[] = {
      {Sphere(5, At()), Plane(At({0, 4, 0}, {0, 1, 0}))},
      {Sphere(2, At({-4, 0, 0}, {0, 0, 1}, {-1, 0, 0})), Cylinder(3, At())},
  };
  for (const auto& [a, b] : rows) {
    IntersectionRequest request{.surfaces = {a.surface.get(), b.surface.get()}};
    const CDtkIntSf_Intersection plain(request);
    ASSERT_EQ(plain.Count(), 1);
    const Dtk_pnt reference = plain.Results()[0].curve->StartPoint();
    request.reference = &reference;
    const CDtkIntSf_Intersection found(request);
    EXPECT_GT(cdtk::Distance(found.Results()[0].curve->StartPoint(), reference), 2.5);
    EXPECT_NEAR(Length(found.Results()), Length(plain.Results()), 0.01);
    EXPECT_EQ(found.Results()[0].pcurves[0]->Periods(), a.surface->GetPeriods());
    ExpectOnBoth(found.Results(), a, b);
  }
}

// The saddle curve in which a pin of radius 6 along y enters a cylinder of radius 10 about z.
class Tracer : public testing::Test {
 protected:
  cdtk::section::Seeds Seeds(std::initializer_list<double> angles) const {
    std::vector<Dtk_pnt> points;
    for (const double angle : angles) {
      const double x = 6 * std::cos(angle);
      points.push_back(kPosition.FromLocal({x, std::sqrt(100 - x * x), 6 * std::sin(angle)}));
    }
    return cdtk::section::Section({.surfaces = setting.surfaces}).SeedsAt(points);
  }
  void ExpectBranch(CDtkIntSf_Tracer tracer, const cdtk::section::Seeds& seeds) const {
    ASSERT_TRUE(tracer.Succeeded());
    EXPECT_LT(cdtk::Distance(tracer.Result().curve->StartPoint(), seeds.front().point), 1e-6);
    EXPECT_LT(cdtk::Distance(tracer.Result().curve->EndPoint(), seeds.back().point), 1e-6);
    Results results;
    results.push_back(std::move(tracer).TakeResult());
    ExpectOnBoth(results, thick, pin);
  }

  const Shape thick = Cylinder(10, At()), pin = Cylinder(6, At({}, {0, 1, 0}));
  const CDtkIntSf_Tracer::Setting setting{{thick.surface.get(), pin.surface.get()}};
};

TEST_F(Tracer, FillsInBetweenFewSeeds) {
  for (const auto& seeds :
       {Seeds({0.2, 2}), Seeds({0.2, 0.25}), Seeds({-1, -0.9, 1}), Seeds({-2, -0.5, 1, 2.5})})
    ExpectBranch({setting, seeds}, seeds);
}

TEST_F(Tracer, FollowsARoughGuideOverASeam) {
  using namespace cdtk::section;
  const auto seeds = Seeds({-2, -1.1, -0.2, 0.7, 1.6, 2.5, 3.4});
  const auto first = PolygonThrough(seeds, kMinor), second = PolygonThrough(seeds, kMajor);
  const auto guide = CubicThrough(seeds);
  ExpectBranch({setting, *guide, {first.get(), second.get()}}, seeds);
  guide->Translate(0.5 * kPosition.Y);
  EXPECT_FALSE(CDtkIntSf_Tracer(setting, *guide, {first.get(), second.get()}).Succeeded());
}

TEST_F(Tracer, NeedsTwoSeedsAndFourOnALine) {
  EXPECT_FALSE(CDtkIntSf_Tracer(setting, Seeds({})).Succeeded());
  EXPECT_FALSE(CDtkIntSf_Tracer(setting, Seeds({1})).Succeeded());
  const Shape floor = Plane(At()), wall = Plane(At({}, {0, 1, 0}));
  const std::array<const CDtk3d_Surf*, 2> planes{floor.surface.get(), wall.surface.get()};
  std::vector<Dtk_pnt> points{kPosition.origin};
  for (const bool succeeds : {false, false, true}) {
    points.push_back(points.back() + kPosition.X);
    const auto seeds = cdtk::section::Section({.surfaces = planes}).SeedsAt(points);
    EXPECT_EQ(CDtkIntSf_Tracer({planes}, seeds).Succeeded(), succeeds);
  }
}

TEST(Sampling, HasALimitOnHugeCircles) {
  EXPECT_EQ(cdtk::section::StepCount(1e15, kPi / 2), 10'000);
}

// From these starts Newton's method has no step, or one to the other point.
TEST(CircleOnSurface, GivesTheCommonPointNearestToTheStart) {
  const CDtk3d_Circle circle(2, At());
  for (const Shape& target :
       {Plane(At({1, 0, 0}, {1, 0, 0}, {0, 1, 0})), Cylinder(2, At({2, 0, 0}))}) {
    for (const auto& [start, expected] :
         {std::pair(0.01, kPi / 3), std::pair(kPi + 0.01, 5 * kPi / 3)}) {
      const CDtkIntCvSf_CurveSurface hit(circle, *target.surface, {1, 1}, start, 1e-7);
      ASSERT_TRUE(hit.Found());
      EXPECT_NEAR(hit.Param(), expected, 1e-9);
      EXPECT_LT(cdtk::Distance(target.surface->PointAt(hit.UV()), circle.PointAt(expected)), 1e-9);
    }
  }
}

}  // namespace

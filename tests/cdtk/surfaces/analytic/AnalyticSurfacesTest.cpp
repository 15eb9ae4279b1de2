/*
 * Checks planes, cylinders, cones, spheres, tori and triangle meshes against results worked out by
 * hand. Most tests build a few surfaces, list cases that refer to them, and run one loop over the
 * list, so the surfaces must outlive it. Places are written with At, in the local coordinates of
 * the tilted kFrame, and the frame from Overturned describes the same axis upside down. The tests
 * go from ranges and construction to points, curves and outlines, and end with the written records
 * and the mesh. None depends on another.
 */
#include <iterator>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/CDtk3d_SMesh.h"
#include "tests/cdtk/surfaces/Records.h"
#include "tests/cdtk/surfaces/analytic/AnalyticRows.h"

namespace {

using namespace table;
using cdtk::kPi;
using cdtk::kTwoPi;

// References to the axes inside the shared frame, not copies.
const Dtk_dir &kX = kFrame.X, &kY = kFrame.Y, &kZ = kFrame.Z;

// Takes the surface by value, so the caller's own is left alone and the result can initialise a
// constant.
template <class Surface>
Surface WithOffset(Surface surface, double offset) {
  surface.SetOffset(offset);
  return surface;
}

// Looks at the two ends only; `closed` and the bounds are compared separately where they matter.
void ExpectRange(const CDtk3d_ParamRange& range, double min, double max) {
  EXPECT_NEAR(range.min, min, 1e-9);
  EXPECT_NEAR(range.max, max, 1e-9);
}

// --- Ranges ---

TEST(AnalyticRanges, AreHeldWithinWhatTheKindCovers) {
  const CDtk3d_Cylinder cylinder(2, kFrame);
  const CDtk3d_Cone widening(0.5, kFrame), narrowing(-0.5, kFrame);
  const CDtk3d_Sphere sphere(1, kFrame);
  const CDtk3d_Torus ring(1, 3, kFrame), spindle(2, 1, kFrame);
  const CDtk3d_Torus swollen = WithOffset(ring, 5);  // crosses the axis, with its seam outside
  // `asked` goes to SetRange and `held` is what Range must answer. The cylinder's u is a length,
  // so a turn at radius 2 is 4 pi, and the empty request 5 to 5 opens the whole turn. The cones
  // end at their apex, v = 0, and keep the side on which most of the request lies: -5 to 1e-6
  // becomes -5 to 0. The spindle's u stops at pi / 3, where 1 - 2 cos u = 0.
  const struct {
    const CDtk3d_Surf& surface;
    Along along;
    Dtk_Range asked, held;
    bool closed = false;
  } cases[] = {
      {cylinder, kU, {5, 5}, {0, 4 * kPi}, true},
      {cylinder, kU, {-1, 3}, {0, 3}},
      {cylinder, kU, {4 * kPi + 1, 4 * kPi + 2}, {1, 2}},
      {widening, kU, {-3, -1}, {kTwoPi - 3, kTwoPi - 1}},
      {widening, kV, {-5, 5}, {0, 5}},
      {narrowing, kV, {-5, 5}, {-5, 0}},
      {widening, kV, {-5, 1e-6}, {-5, 0}},
      {sphere, kU, {0, 2}, {0, kPi / 2}},
      {sphere, kU, {2, 3}, {-kPi / 2, kPi / 2}},
      {sphere, kV, {-1, 0}, {kTwoPi - 1, kTwoPi}},
      {ring, kU, {-1, 7}, {0, kTwoPi}, true},
      {ring, kV, {5, 8}, {5, 8}},
      {ring, kV, {1, 7}, {1, kTwoPi}},
      {ring, kV, {-1, 0.5}, {kTwoPi - 1, kTwoPi + 0.5}},
      {ring, kV, {-100, 100}, {0, kTwoPi}, true},
      {spindle, kU, {0, kTwoPi}, {kPi / 3, 5 * kPi / 3}},
      {swollen, kU, {0.5, 1}, {0.5, 1}},
      {swollen, kU, {0, kTwoPi}, {0, kTwoPi}, true},
  };
  for (const auto& [surface, along, asked, held, closed] : cases) {
    SCOPED_TRACE(testing::Message() << asked.start << " to " << asked.end);
    // A clone, because several cases share one surface and must each start from its full range.
    const auto changed = surface.Clone();
    changed->SetRange(along, asked.start, asked.end);
    ExpectRange(changed->Range(along), held.start, held.end);
    EXPECT_EQ(changed->Range(along).closed, closed);
  }
}

TEST(AnalyticRanges, OfTheFourFormsOfATorus) {
  // `start` solves major = minor * cos(start). For 2 and 1 the cosine is 1/2, which gives pi / 3;
  // for 2 and -1 it is -1/2, which gives 2 pi / 3. Where no such angle exists the tube misses the
  // axis and u begins at 0.
  const struct {
    double minor, major, start, period;
    bool endsOnAxis;
  } forms[] = {{1, 3, 0, kTwoPi, false},
               {1, 1, 0, kTwoPi, true},
               {2, 1, kPi / 3, 0, true},
               {2, -1, 2 * kPi / 3, 0, true}};
  for (const auto& [minor, major, start, period, endsOnAxis] : forms) {
    const CDtk3d_Torus torus(minor, major, kFrame);
    const CDtk3d_ParamRange& u = torus.Range(kU);
    ExpectRange(u, start, kTwoPi - start);
    EXPECT_NEAR(u.boundMin, start, 1e-12);
    EXPECT_EQ(u.period, period);
    EXPECT_EQ(u.startIsPoint && u.endIsPoint, endsOnAxis);
    // On the axis a line of constant u shrinks to a point, so there is no curve to return.
    EXPECT_EQ(torus.IsoCurve(kU, u.min, 0, 1) == nullptr, endsOnAxis);
    // Periodic keeps the full period in u even for the forms that meet the axis.
    EXPECT_EQ(CDtk3d_Torus::Periodic(minor, major, kFrame).Range(kU).period, kTwoPi);
  }
}

TEST(AnalyticRanges, TheApexStaysMarkedUnderMirrorAndScale) {
  // With radius 2 at v = 0 and 45 degrees the apex starts out at v = -2, the lower end. The mirror
  // moves it to the upper end, and the scaling must carry the bound along.
  const CDtk3d_Cone cone = CDtk3d_Cone(kPi / 4, kFrame, 2.0).Mirrored({{}, kX}).Scaled({}, 3);
  const CDtk3d_ParamRange& v = cone.Range(kV);
  EXPECT_TRUE(v.endIsPoint && !v.startIsPoint);
  // u = 1 is arbitrary: at the apex every u gives the same point.
  EXPECT_LT(Distance(cone.PointAt({1, v.boundMax}), cone.GetApex()), 1e-12);
  EXPECT_EQ(cone.Range(kU).intervals, 360);
  // An endless range must stay endless, however small the factor.
  EXPECT_FALSE(CDtk3d_Cylinder(1, kFrame).Scaled({}, 0.001).Range(kV).IsFinite());
}

TEST(AnalyticRanges, ExtendedClonesGrowByLengthsAndKeepTheirFace) {
  const CDtk3d_Cylinder cylinder(2, kFrame);
  const CDtk3d_Cone cone(kPi / 3, kFrame);
  const CDtk3d_Sphere sphere(2, kFrame);
  const CDtk3d_Torus torus(1, 3, kFrame);
  // The height at which the 60 degree cone has radius 2.
  const double radius2 = 2 / std::tan(kPi / 3);
  // Each side grows by a length of 1, converted to parameters at the place `at`. On the cone,
  // radius 2 makes that 0.5 in u, and the slope of 60 degrees makes it 0.5 in v, so 3 becomes 3.5
  // while 0.2 stops at the apex, 0. On the torus, u = 0 is the inner equator with radius 2, and
  // 0.5 at both ends of v closes the turn.
  const struct {
    const CDtk3d_Surf& surface;
    Dtk_Domain from;
    Dtk_2dpnt at;
    Dtk_Domain to;
  } cases[] = {
      {cylinder, {2, 4, 0, 1}, {}, {1, 5, -1, 2}},
      {cylinder, {10, 12, 0, 1}, {}, {9, 4 * kPi, -1, 2}},
      {cone, {1, 2, 0.2, 3}, {1, radius2}, {0.5, 2.5, 0, 3.5}},
      {sphere, {0, 1.2, 2, 3}, {kPi / 3, 0}, {-0.5, kPi / 2, 1, 4}},
      {torus, {2, 3, 0.1, 6.1}, {0, 0}, {1, 4, 0, kTwoPi}},
  };
  for (const auto& [surface, from, at, to] : cases) {
    CDtk2d_Box box;
    box.Set({from.uMin, from.vMin}, {from.uMax, from.vMax});
    const auto grown = surface.CloneOnRange(box)->CloneExtended({{1, 1}, {1, 1}}, at);
    ExpectRange(grown->Range(kU), to.uMin, to.uMax);
    ExpectRange(grown->Range(kV), to.vMin, to.vMax);
  }
}

TEST(AnalyticRanges, ExtendedBoxes) {
  const CDtk3d_Plan plane(kFrame);
  const CDtk3d_Cylinder small(150, kFrame), large(151, kFrame);
  const CDtk3d_Cone cone = WithOffset(CDtk3d_Cone(kPi / 4, kFrame), 2);
  const CDtk3d_Sphere sphere(1, kFrame);
  // A plane grows by half its range at each end: 0 to 2 becomes -1 to 3. A cylinder of radius 150
  // opens to the whole turn, 300 pi, while one of 151 grows like the plane. The cone's lower end,
  // -sqrt 2, is its apex: the offset of 2 adds 2 cos 45 degrees to every radius.
  const struct {
    const CDtk3d_Surf& surface;
    CDtk2d_Box from, to;
  } cases[] = {
      {plane, {{{0, 0}, {2, 3}}}, {{{-1, -1.5}, {3, 4.5}}}},
      {small, {{{10, 0}, {20, 2}}}, {{{0, -1}, {300 * kPi, 3}}}},
      {large, {{{10, 0}, {20, 2}}}, {{{5, -1}, {25, 3}}}},
      {cone, {{{1, 0}, {2, 1}}}, {{{0, -M_SQRT2}, {kTwoPi, 1 + M_SQRT2}}}},
      {sphere, {{{0, 1}, {kPi / 2, 3}}}, {{{-kPi / 4, 0}, {kPi / 2, 2 + kPi}}}},
  };
  for (const auto& [surface, from, to] : cases)
    EXPECT_TRUE(surface.CloneOnRange(from)->GetExtendedParamBox().IsEqual(to, 1e-9)) << to.min;
}

TEST(AnalyticRanges, BoxesWithAMargin) {
  // Takes any class by value and gives them all the same ranges. On the plane the margin of 4
  // turns 1 to 2 into -3 to 6, and 3 to 8 into -1 to 12; on a cylinder of radius 1 it reaches
  // round the whole turn.
  const auto boxOf = [](auto surface) {
    surface.SetRange(kU, 1, 2);
    surface.SetRange(kV, 3, 8);
    return surface.GetParamBoxWithMargin(4);
  };
  const std::pair<CDtk2d_Box, CDtk2d_Box> cases[] = {
      {boxOf(CDtk3d_Plan(kFrame)), {{{-3, -1}, {6, 12}}}},
      {boxOf(CDtk3d_Cylinder(1, kFrame)), {{{0, -1}, {kTwoPi, 12}}}},
      {boxOf(CDtk3d_Cylinder(151, kFrame)), {{{0, 3}, {5, 8}}}},
      {boxOf(CDtk3d_Cone(0.5, kFrame)), {{{0, -1}, {kTwoPi, 12}}}}};
  for (const auto& [box, expected] : cases) EXPECT_TRUE(box.IsEqual(expected, 1e-9)) << box.max;
}

TEST(AnalyticRanges, SamplesMeasureTheWidestCircle) {
  const CDtk3d_Cylinder cylinder(10, kFrame, 4);
  const CDtk3d_Cone cone({.startRadius = 7, .endRadius = 10, .height = 4}, kFrame);
  const CDtk3d_Sphere sphere(10, kFrame);
  const CDtk3d_Torus torus(3, 7, kFrame);
  // All four have a widest radius of 10: the cone at its end, the torus at 7 + 3. The last number
  // is the length across, such as half a great circle for the sphere.
  const std::tuple<const CDtk3d_Surf&, Along, double> cases[] = {
      {cylinder, kU, 4}, {cone, kU, 4}, {sphere, kV, 10 * kPi}, {torus, kV, 6 * kPi}};
  for (const auto& [surface, round, across] : cases) {
    const auto [counts, lengths, measured] = surface.GetSampleCounts({3, 500, 0.01});
    EXPECT_NEAR(lengths[round], 10 * kTwoPi, 1e-9);
    EXPECT_NEAR(lengths[Across(round)], across, 1e-9);
    // A chord over the half angle a sags by 10 (1 - cos a). For 0.01 that gives cos a = 0.999, a =
    // 0.0447, and pi / a = 70 chords round the circle.
    EXPECT_NEAR(counts[round], kPi / std::acos(0.999), 2);  // chords that sag by 0.01
  }
}

TEST(AnalyticRanges, AnUnboundedPlaneHasABoxOnlyAcrossAnAxis) {
  // The normal is the z axis, so the box has no thickness at z = 5 and no limit in x. A tilted
  // plane without ends reaches infinity in all three coordinates and has no box.
  const CDtk3d_Box slab = WithOffset(CDtk3d_Plan({{}, {0, 0, 1}}), 5).GetBoundingBox();
  EXPECT_TRUE(slab.valid && slab.min.z == 5 && slab.max.z == 5 && slab.max.x == kUnbounded);
  EXPECT_FALSE(CDtk3d_Plan(kFrame).GetBoundingBox().valid);
}

// --- Making ---

TEST(AnalyticMaking, ThroughWhatItIsGiven) {
  const auto plane = CDtk3d_Plan::Through(At(0, 0, 0), At(2, 0, 0), At(3, 3, 0));
  // u spans the second and third points, at 2 and 3 along X.
  ExpectRange(plane->Range(kU), 2, 3);
  EXPECT_EQ(plane->PointAt({3, 3}), At(3, 3, 0));
  // Three points on one line fix no plane.
  EXPECT_FALSE(CDtk3d_Plan::Through({}, {1, 1, 1}, {2, 2, 2}));

  const CDtk3d_Cone frustum({.startRadius = 3, .endRadius = 1, .height = 2}, kFrame);
  EXPECT_EQ(frustum.PointAt(Place(frustum, 0, 0)), At(3, 0, 0));
  EXPECT_EQ(frustum.PointAt(Place(frustum, 0, 1)), At(1, 0, 2));

  // A quarter turn about Z from X: the seam lies opposite its middle.
  const CDtk3d_Circle path({At(0, 0, 0), At(10, 0, 0), At(0, 10, 0), kZ});
  const CDtk3d_Circle meridian({At(0, 0, 0), At(0, 0, 10), At(0, 0, -10), kY});
  const CDtk3d_Circle a({At(0, 0, 0), At(0, 0, 10), At(10, 0, 0), kY});
  const CDtk3d_Circle b({At(0, 0, 0), At(0, 10, 0), At(0, 0, 10), kX});
  const Dtk_pnt middle = At(10 * M_SQRT1_2, 10 * M_SQRT1_2, 0);
  // The path's middle is at 45 degrees, so the seam is at 225 and the middle has v = pi.
  EXPECT_EQ(CDtk3d_Sphere(meridian, path).PointAt({0, kPi}), middle);
  EXPECT_EQ(CDtk3d_Sphere(path, a, b).PointAt({0, kPi}), middle);

  // An arc over the outer equator starts at u = 0.
  const CDtk3d_Circle tube({At(10, 0, 0), At(10, 0, 3), At(10, 0, -3), kY});
  // With the seam at 225 degrees, the X axis lies 135 degrees further on, which is 3 pi / 4.
  EXPECT_EQ(CDtk3d_Torus(tube, path).PointAt({0, 3 * kPi / 4}), tube.StartPoint());
  // The first angle, 1, is centred on the outer equator u = pi, half of it on each side.
  const CDtk3d_Torus part(2, 1, kFrame, {1, 2});
  ExpectRange(part.Range(kU), kPi - 0.5, kPi + 0.5);
  ExpectRange(CDtk3d_Sphere(1, kFrame, 2).Range(kV), 0, 2);
}

// --- Points ---

TEST(AnalyticPoints, OnAxesAndBetweenApexes) {
  const CDtk3d_Cone cone(kPi / 4, kFrame, 2.0), thick = WithOffset(CDtk3d_Cone(kPi / 6, kFrame), 1);
  const CDtk3d_Sphere sphere(1, kFrame);
  const CDtk3d_Torus spindle(2, 1, kFrame);
  const CDtk3d_Cylinder inverted = WithOffset(CDtk3d_Cylinder(1, kFrame), -3);
  // `start` settles what the point leaves open. On the cone's axis every u is equally near, so the
  // start's 1 is kept, and from the origin the foot is at v = -1, where the radius is 1. A start
  // of 6.2 gives 2 pi and not 0. The inverted cylinder has radius 1 - 3 = -2, so a point on the
  // side of X is found at u = pi.
  const struct {
    const CDtk3d_Surf& surface;
    Dtk_pnt point;
    Dtk_2dpnt start, foot;
  } cases[] = {
      {cone, At(0, 0, -2), {1, 0}, {1, -2}},
      {cone, At(0, 0, 0), {1, 0}, {1, -1}},
      {cone, At(4, 0, -2), {0.1, 0}, {0, 0}},
      {cone, At(2, 0, 0), {6.2, 0}, {kTwoPi, 0}},
      {thick, thick.PointAt({1, -1}), {1, 0}, {1, -1}},
      {sphere, At(0, 0, 3), {0, 2}, {-kPi / 2, 2}},
      {spindle, At(0, 0, 5), {1, 2}, {kPi / 3, 2}},
      {spindle, At(0, 0, 0), {1, 2}, {kPi / 3, 2}},
      {inverted, At(2, 0, 1), {3, 0}, {kPi, 1}},
  };
  for (const auto& [surface, point, start, foot] : cases) {
    const auto found = surface.ProjectPoint(point, start, 1e-7);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->uv, foot);
    // Even at an apex or pole the two derivatives must span a plane, so that a normal can be taken
    // from them.
    EXPECT_GT(found->Du.CrossProduct(found->Dv).Norm(), 1e-8);
  }
  // Points on a cylinder's axis or at a sphere's centre are equally far from a whole circle or
  // from the whole surface, so there is no foot. The offset of -2 shrinks the spindle's tube to
  // nothing.
  EXPECT_FALSE(inverted.ProjectPoint(At(0, 0, 4), {}, 1e-7));
  EXPECT_FALSE(sphere.ProjectPoint(At(0, 0, 0), {}, 1e-7));
  EXPECT_FALSE(WithOffset(spindle, -2).ProjectPoint(At(1, 0, 0), {}, 1e-7));
}

TEST(AnalyticPoints, BesideTheSeamOfALargeSurfaceKeepTheirPlace) {
  // At a radius of 1e5 the angle 8e-8 is a way of 0.008. Pulling such a point onto the seam would
  // move it by 800 times the allowed 1e-5.
  constexpr double kBeside = 8e-8, kNoWay = 1e-5;
  const CDtk3d_Cone cone(0.5, kFrame, 1e5);
  const CDtk3d_Sphere sphere(1e5, kFrame);
  const CDtk3d_Torus torus(1e4, 1e5, kFrame);
  const struct {
    const CDtk3d_Surf& surface;
    Dtk_2dpnt onSeam;
    Along across;
  } cases[] = {{cone, {0, 7}, kU}, {sphere, {0, 0}, kV}, {torus, {1, 0}, kV}, {torus, {0, 1}, kU}};
  for (const auto& [surface, onSeam, across] : cases) {
    for (const double angle : {kBeside, -kBeside}) {
      Dtk_2dpnt uv = onSeam;
      cdtk::Coordinate(uv, across) += angle;
      const Dtk_pnt point = surface.PointAt(uv);
      EXPECT_LT(cdtk::Distance(surface.PointAt(surface.ParamOfPoint(point)), point), kNoWay);
    }
  }
}

TEST(AnalyticPoints, GoOverToAnotherSurfaceOfTheSameShape) {
  // The height at which the cone of radius 10 and half angle 0.5 meets the axis, about -18.3. A
  // cone without a radius has to be placed there to coincide.
  const double apex = -10 / std::tan(0.5);
  const auto bounded = [](auto surface) {
    surface.SetRange(kV, 1, 5);
    return surface.Clone();
  };
  // Both members of a pair are the same shape described differently: a radius of 9 with an offset
  // of 1 is 10, and a tube of 2 offset by -5 is 3 again, turned inside out.
  const std::array<std::unique_ptr<CDtk3d_Surf>, 2> pairs[] = {
      {bounded(CDtk3d_Plan(kFrame)), CDtk3d_Plan::Through(At(1, 2, 0), At(4, 1, 0), At(0, -3, 0))},
      {bounded(CDtk3d_Cylinder(10, kFrame)),
       bounded(WithOffset(CDtk3d_Cylinder(9, Overturned(4)), 1))},
      {CDtk3d_Cone(0.5, kFrame, 10.0).Clone(),
       bounded(CDtk3d_Cone(-0.5, Overturned(2), 10 + 2 * std::tan(0.5)))},
      {bounded(CDtk3d_Cone(0.5, kFrame, 10.0)), bounded(CDtk3d_Cone(0.5, Overturned(apex)))},
      {CDtk3d_Sphere(10, kFrame).Clone(), WithOffset(CDtk3d_Sphere(9, Overturned()), 1).Clone()},
      {CDtk3d_Torus(3, 10, kFrame).Clone(), CDtk3d_Torus(2, 10, Overturned()).OffsetExact(-5)},
      {CDtk3d_Torus(5, 3, kFrame).Clone(), CDtk3d_Torus(5, 3, Overturned()).Clone()},
  };
  for (const auto& [first, second] : pairs) {
    EXPECT_TRUE(ExpectMapCarriesPoints(*first, *second));
    // The map back is probed at places of the first surface, which needs finite ranges. The plane
    // was bounded in v alone.
    if (first->Range(kU).IsFinite()) {
      EXPECT_TRUE(ExpectMapCarriesPoints(*second, *first));
    }
  }
  const CDtk3d_Sphere sphere(10, kFrame);
  // The turned sphere covers the same points, but its poles have moved, and no map of the
  // parameters can follow that.
  EXPECT_FALSE(sphere.GetParamMapTo(sphere.Rotated({At(0, 0, 0), kX}, 0.1)).Exists());
  EXPECT_FALSE(CDtk3d_Plan(kFrame).GetParamMapTo(sphere).Exists());
  // The turn looks tiny, but 1000 from the centre it moves points by 0.5, far beyond the tolerance
  // of 0.001.
  const CDtk3d_Torus hoop(1, 1000, kFrame);
  EXPECT_FALSE(hoop.IsEqual(hoop.Rotated({At(0, 0, 0), kX}, 5e-4), 0.001));
}

TEST(AnalyticPoints, AnOffsetThroughTheMiddleKeepsThePart) {
  CDtk3d_Sphere cap(2, kFrame);
  cap.SetRange(kU, -1.5, -1);
  const auto turned = cap.OffsetExact(-5);
  // An offset of -5 takes radius 2 through the centre to the far side. The end of the new u range
  // then matches the start of the old one, while the share of v stays.
  EXPECT_EQ(turned->PointAt(Place(*turned, 1, 0.2)), cap.PointAt(Place(cap, 0, 0.2), -5));
  const CDtk3d_Cylinder cylinder(2, kFrame);
  EXPECT_EQ(cylinder.OffsetExact(-5)->PointAt({1, 1}), cylinder.PointAt({1, 1}, -5));
  // An offset equal to the radius leaves a point, a line or a circle in place of a surface.
  EXPECT_FALSE(cap.CanOffset(-2) || cylinder.CanOffset(-2) ||
               CDtk3d_Torus(2, 9, kFrame).CanOffset(-2));
}

// The axes are compared where the cylinder is in use: origins say little.
TEST(AnalyticPoints, CylindersBesideEachOtherAreNoOffsets) {
  const CDtk3d_Cylinder pin(2, kFrame, 10);
  const auto isOffset = [&](const Dtk_dir& move, double tilt) {
    // At gives a point, so the frame's origin is taken off to leave the move as a vector in world
    // coordinates.
    auto other = pin.Translated(At(move.x, move.y, move.z) - kFrame.origin);
    // Tilted about the middle of the pin, which runs from 0 to 10. A tilt of 5e-4 moves the axis
    // by 0.0025 at the pin's ends, within 0.01, but by about 0.5 at an origin 1000 away. In the
    // last case the shift of 0.5 cancels that at the origin and leaves it at the pin.
    other = other.Rotated({At(0, 0, 5), kX}, tilt);
    other.SetOffset(1);
    return pin.IsOffsetOf(other, 0.01) == 1;
  };
  EXPECT_TRUE(isOffset({0, 0, 1000}, 0));
  EXPECT_FALSE(isOffset({5, 0, 1000}, 0));
  EXPECT_TRUE(isOffset({0, 0, 1000}, 5e-4));
  EXPECT_FALSE(isOffset({0, 0.5, 1000}, 5e-4));
}

// --- Curves ---

TEST(AnalyticCurves, AlongAParameterGiveLines) {
  const CDtk3d_Cylinder cylinder(1, kFrame);
  const CDtk3d_Cone cone(kPi / 4, kFrame, 1.0);
  const CDtk3d_Sphere sphere(1, kFrame);
  // Runs against the direction of u, so its image must go from 2 pi down to 0.
  const CDtk3d_Circle backwards(1, At(0, 0, 0), kX, -kY);
  // Begins at 5 and passes the seam to 1. The image has to be one unbroken line, so its start
  // becomes 5 - 2 pi.
  const auto overSeam = cylinder.IsoCurve(kV, 0, 5, 1 + kTwoPi);
  // Begins 7e-6 before the seam, which is within the tolerance of 1e-5 used below, so the image
  // starts on the seam at 0.
  const auto tiny = cylinder.IsoCurve(kV, 0, -7e-6, 8e-6);
  // Crosses the seam by 4e-7 to either side. Taking each end by itself would put one near 2 pi and
  // the other near 0.
  const auto onSeam = CDtk3d_Line::Through(At(1, -4e-7, 0), At(1, 4e-7, 3));
  // The apex has no u of its own; it must take pi / 2 from the rest of the line.
  const auto fromApex = CDtk3d_Line::Through(At(0, 0, -1), At(0, 2, 1));
  const auto poleToPole = sphere.IsoCurve(kV, 2, -kPi / 2, kPi / 2);
  const struct {
    const CDtk3d_Surf& surface;
    const CDtk3d_Curve& curve;
    Dtk_2dpnt start, end;
  } cases[] = {
      {cylinder, backwards, {kTwoPi, 0}, {0, 0}},
      {cone, backwards, {kTwoPi, 0}, {0, 0}},
      {sphere, backwards, {0, kTwoPi}, {0, 0}},
      {cylinder, *overSeam, {5 - kTwoPi, 0}, {1, 0}},
      {cone, *overSeam, {5 - kTwoPi, 0}, {1, 0}},
      {cylinder, *tiny, {0, 0}, {8e-6, 0}},
      {cylinder, *onSeam, {0, 0}, {0, 3}},
      {cone, *fromApex, {kPi / 2, -1}, {kPi / 2, 1}},
      {sphere, *poleToPole, {-kPi / 2, 2}, {kPi / 2, 2}},
  };
  for (const auto& [surface, curve, start, end] : cases) {
    const auto pcurve = surface.ProjectCurve(curve, 0.01, 1e-5);
    ASSERT_TRUE(pcurve && pcurve->As<CDtk2d_Line>());
    EXPECT_EQ(pcurve->StartPoint(), start);
    EXPECT_EQ(pcurve->EndPoint(), end);
  }
  // This great circle passes over both poles, where v jumps by half a turn, so no single line can
  // be its image.
  EXPECT_FALSE(sphere.ProjectCurve(CDtk3d_Circle(1, At(0, 0, 0), kX), 0.01, 1e-5));
}

TEST(PlaneCurves, GoThereAndBackExactly) {
  // Offset by 1, which is why the curves below lie at height 1 in the frame.
  const CDtk3d_Plan plane = WithOffset(CDtk3d_Plan(kFrame), 1);
  CDtk3d_Ellipse ellipse(2, 5, At(1, 2, 1), kY, kX);
  CDtk3d_Ellipse whole = ellipse;
  // A full turn that does not begin at 0, to see that the start is kept.
  whole.SetRange(1, 1 + kTwoPi);
  ellipse.SetRange(1, 4);
  const CDtk3d_Circle clockwise({At(3, 4, 1), At(5, 4, 1), At(3, 6, 1), -kZ});
  const auto beside =
      CDtk3d_CNurbs::FromPoles(3, {At(0, 0, 1), At(4, 3, 1), At(8, -1, 1), At(12, 2, 1)});
  beside->SetOffset(0.5, -kZ);
  for (const CDtk3d_Curve* curve :
       std::initializer_list<const CDtk3d_Curve*>{&ellipse, &whole, &clockwise, beside.get()}) {
    const auto pcurve = plane.ProjectCurve(*curve, 0.01, 1e-7);
    const auto back = plane.Make3dCurve(*pcurve, 0.01);
    // Only the circle has a simple form in the plane's parameters to be checked for.
    EXPECT_EQ(pcurve->As<CDtk2d_Circle>() != nullptr, curve == &clockwise);
    EXPECT_EQ(back->StartPoint(), curve->StartPoint());
    EXPECT_EQ(back->EndPoint(), curve->EndPoint());
    // Equal ends do not tell which way round a curve went, so a point from the middle must lie on
    // the curve and on its copy.
    const Dtk_pnt inside = plane.PointAt(pcurve->PointAt((pcurve->Start() + pcurve->End()) / 2));
    for (const CDtk3d_Curve* each : {curve, static_cast<const CDtk3d_Curve*>(back.get())})
      EXPECT_LT(Distance(each->ProjectPoint(inside, {}, 1e-9).P, inside), 1e-6);
  }
}

TEST(PlaneCurves, AnUnboundedLineHasToBeNear) {
  const CDtk3d_Plan plane(kFrame);
  // The line lies 1.5 above the plane and is still accepted, with its parameter kept: 3 along X
  // from 1 gives 4. At height 5, or square to the plane, it is refused.
  const auto near = plane.ProjectCurve(CDtk3d_Line(At(1, 2, 1.5), kX), 0.01, 1e-7);
  EXPECT_EQ(near->PointAt(3), (Dtk_2dpnt{4, 2}));
  EXPECT_FALSE(plane.ProjectCurve(CDtk3d_Line(At(1, 2, 5), kX), 0.01, 1e-7));
  EXPECT_FALSE(plane.ProjectCurve(CDtk3d_Line(At(1, 2, 0), kZ), 0.01, 1e-7));
}

TEST(PlaneCurves, PointsGiveTheSimplestCurve) {
  // Points on a unit circle about (1, 2), an eleventh of a turn apart and running clockwise.
  // Twelve close the circle, 13 go one step too far. `second` pushes the second point off it.
  const auto onCircle = [](int count, double second = 0) {
    std::vector<Dtk_2dpnt> points;
    for (int i = 0; i < count; ++i)
      points.push_back({1 + std::cos(i * kTwoPi / 11), 2 - std::sin(i * kTwoPi / 11)});
    points[1].x += second;
    return points;
  };
  // Nine points cover 8/11 of a turn and give a circle, while 7 cover 6/11 and give a spline. A
  // push of 0.1 is ten times the tolerance, so that circle is rejected too.
  const std::pair<std::vector<Dtk_2dpnt>, CDtk3d_Kind> cases[] = {
      {onCircle(12), CDtk3d_Kind::kCircle},      {onCircle(9), CDtk3d_Kind::kCircle},
      {onCircle(12, 0.1), CDtk3d_Kind::kCNurbs}, {onCircle(7), CDtk3d_Kind::kCNurbs},
      {onCircle(4), CDtk3d_Kind::kCNurbs},       {{{0, 0}, {1, 1}, {4, 4}}, CDtk3d_Kind::kLine}};
  const CDtk3d_Plan plane = WithOffset(CDtk3d_Plan(kFrame), 1);
  for (const auto& [points, kind] : cases) {
    const auto curve = plane.Make3dCurve(*CDtk2d_Polygon::Make(points), 0.01);
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->Kind(), kind);
    const Dtk_pnt second = plane.PointAt(points[1]);
    const CDtk3d_Foot foot = curve->ProjectPoint(second, {}, 1e-7);
    EXPECT_LT(Distance(foot.P, second), 0.02);
    // The second point must lie in the first half of the curve, which fails if the circle runs the
    // other way.
    EXPECT_LT(foot.t, (curve->Start() + curve->End()) / 2);
    EXPECT_EQ(curve->EndPoint(), plane.PointAt(points.back()));
  }
  // These run back, or more than once round.
  for (const auto& points : {std::vector<Dtk_2dpnt>{{0, 0}, {3, 3}, {-1, -1}}, onCircle(13)}) {
    const auto curve = plane.Make3dCurve(*CDtk2d_Polygon::Make(points), 0.01);
    EXPECT_EQ(curve->Kind(), CDtk3d_Kind::kCNurbs);
  }
}

// Each curve of an outline is the shadow of points of the surface.
TEST(AnalyticOutlines, PassTheShadowsOfTheirPoints) {
  const CDtk3d_Plan plane(kFrame);
  const CDtk3d_Cylinder cylinder = WithOffset(CDtk3d_Cylinder(9, kFrame), 1);
  const CDtk3d_Cone cone(kPi / 4, kFrame, 2.0);
  const CDtk3d_Sphere sphere(2, kFrame);
  const CDtk3d_Torus torus(1, 3, kFrame);
  const Dtk_dir slant = (kX + kZ).GetNormalized();
  // An empty list means that the view gives no outline. The plane has one only when seen along its
  // surface. The cylinder of radius 10 shows two lines from the side but a single circle along its
  // axis, and the torus shows the radii 3 + 1 and 3 - 1 from above.
  const struct {
    const CDtk3d_Surf& surface;
    Dtk_dir view;
    std::vector<Dtk_pnt> points;
  } cases[] = {
      {plane, kX, {At(5, 7, 0)}},
      {plane, slant, {}},
      {cylinder, slant, {At(0, 10, 4), At(0, -10, 1)}},
      {cylinder, -kZ, {At(6, 8, 3)}},
      {cone, kY, {At(-3, 0, 1), At(3, 0, 1)}},
      {cone, kZ, {}},
      {sphere, kZ, {At(0, 2, 0)}},
      {sphere, -kX, {At(0, 0, 2)}},
      {sphere, slant, {At(0, 2, 0)}},
      {torus, kZ, {At(4, 0, 0), At(0, 2, 0)}},
      {torus, kY, {At(0, 3, -1), At(0, 3, 1), At(-4, 0, 0), At(4, 0, 0)}},
      {torus, slant, {}},
  };
  for (const auto& [surface, view, points] : cases) {
    const Dtk_Plane screen{{1, 1, 1}, view};
    const auto outline = surface.ProjectOnPlane(screen, false, 1e-6);
    ASSERT_EQ(outline.size(), points.size());
    // The order of the curves counts: curve i must pass the shadow of point i.
    for (size_t i = 0; i < points.size(); ++i) {
      const Dtk_pnt shadow = points[i].ProjectOnPlane(screen).point;
      EXPECT_EQ(outline[i]->ProjectPoint(shadow, {}, 1e-9).P, shadow) << points[i];
    }
  }
}

TEST(AnalyticOutlines, KeepTheRangeFromEitherSide) {
  const CDtk3d_Cylinder cylinder(1, kFrame);
  const CDtk3d_Sphere sphere(1, kFrame);
  const CDtk3d_Torus torus(1, 3, kFrame);
  const std::pair<const CDtk3d_Surf&, Along> cases[] = {{cylinder, kU}, {sphere, kV}, {torus, kV}};
  for (const auto& [whole, round] : cases) {
    const auto part = whole.Clone();
    part->SetRange(round, 1, 2);
    // Seen from the other side the same arc must run backwards, from 2 to 1, so the expected ends
    // are swapped.
    for (const double sense : {1, -1}) {
      const auto outline = part->ProjectOnPlane({kFrame.origin, sense * kZ}, true, 1e-6);
      EXPECT_EQ(outline[0]->StartPoint(), part->PointAt(cdtk::Uv(round, sense > 0 ? 1 : 2, 0)));
      EXPECT_EQ(outline[0]->EndPoint(), part->PointAt(cdtk::Uv(round, sense > 0 ? 2 : 1, 0)));
    }
  }
}

TEST(AnalyticOutlines, OfABoundedPlaneIsItsShadow) {
  CDtk3d_Plan plane(kFrame);
  plane.SetRange(kU, 10, 14);
  plane.SetRange(kV, -3, 5);
  const Dtk_dir diagonal = (kX + kY).GetNormalized();
  // Edge on, the rectangle's shadow is a line between its two outermost corners. Along the
  // diagonal these are the corners with the largest and smallest x - y: 14 + 3 = 17 and 10 - 5 =
  // 5.
  for (const auto& [view, ends] : {std::pair{kX, std::pair{At(0, -3, 0), At(0, 5, 0)}},
                                   {kY, {At(14, 0, 0), At(10, 0, 0)}},
                                   {diagonal, {At(14, -3, 0), At(10, 5, 0)}}}) {
    const Dtk_Plane screen{kFrame.origin, view};
    const auto outline = plane.ProjectOnPlane(screen, true, 1e-6);
    ASSERT_EQ(outline.size(), 1u);
    EXPECT_LT(Distance(outline[0]->StartPoint(), ends.first.ProjectOnPlane(screen).point), 1e-9);
    EXPECT_LT(Distance(outline[0]->EndPoint(), ends.second.ProjectOnPlane(screen).point), 1e-9);
  }
}

TEST(AnalyticDrafts, TiltAboutTheSectionAtThePull) {
  const CDtk3d_Axis1 pull(At(7, 7, 3), kZ);
  const CDtk3d_Plan wall({At(10, 0, 0), kY, kZ});
  const CDtk3d_Cylinder cylinder = WithOffset(CDtk3d_Cylinder(9, Overturned()), 1);
  const CDtk3d_Cone cone(kPi / 4, kFrame, 7.0), narrowing(-kPi / 4, kFrame, 13.0);
  // Lies on all four surfaces at the height 3 of the pull: the cylinder has 9 + 1, the cones 7 + 3
  // and 13 - 3. The section there must stay in place while the rest tilts.
  const Dtk_pnt hinge = At(10, 0, 3);
  for (const CDtk3d_Surf* surface :
       std::initializer_list<const CDtk3d_Surf*>{&wall, &cylinder, &cone, &narrowing}) {
    const auto draft = surface->MakeDraftSurface(pull, 0.1);
    const Dtk_2dpnt uv = draft->ParamOfPoint(hinge);
    EXPECT_EQ(draft->PointAt(uv), hinge);
    // The angle between the old and new normals is the draft angle; the next check tells to which
    // side it went.
    EXPECT_NEAR(draft->Normal(uv).DotProduct(surface->Normal(surface->ParamOfPoint(hinge))),
                std::cos(0.1), 1e-12);
    EXPECT_GT((draft->Normal(uv) - surface->Normal(surface->ParamOfPoint(hinge))).DotProduct(kZ),
              0);
    // The same surfaces must refuse a pull along X.
    EXPECT_FALSE(surface->MakeDraftSurface({pull.origin, kX}, 0.1));
  }
}

// --- Records, and the mesh ---

TEST(AnalyticRecords, HoldSizesAndThenThePlacement) {
  const std::pair<std::string, std::vector<double>> cases[] = {
      {RecordOf(CDtk3d_Plan(kFrame)), {}},
      {RecordOf(CDtk3d_Cylinder(2, kFrame)), {2}},
      {RecordOf(CDtk3d_Cone(0.5, kFrame, 2.0)), {0.5, std::tan(0.5), 2}},
      {RecordOf(CDtk3d_Sphere(2, kFrame)), {2}},
      {RecordOf(CDtk3d_Torus(2, 1, kFrame)), {2, 1, -kPi}}};
  for (const auto& [record, sizes] : cases) {
    // After the common part come the sizes and then 12 numbers of 8 bytes for the placement, so a
    // plane has nothing but those 12.
    ASSERT_EQ(record.size(), kBaseRecord + 8 * (sizes.size() + 12));
    for (size_t i = 0; i < sizes.size(); ++i)
      EXPECT_DOUBLE_EQ(NumberAt<double>(record, kBaseRecord + 8 * i), sizes[i]);
  }
  // A byte position within the common part. In memory the u of this cylinder ends at 4 pi, a
  // length at radius 2, but the record must hold 2 pi.
  constexpr size_t kUMax = 92;
  EXPECT_DOUBLE_EQ(NumberAt<double>(cases[1].first, kUMax), kTwoPi) << "a cylinder's u is an angle";
}

TEST(MeshSurface, RefusesSpoiltTablesAndWritesEachCornerWithANormal) {
  const std::vector<Dtk_pnt> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  // In order: indices that do not fill a triangle, a corner index past the last point, a normal
  // index past the only normal, and a coordinate that is not a number.
  const CDtk3d_SMesh::Tables spoilt[] = {{points, {0, 1}},
                                         {points, {0, 1, 3}},
                                         {points, {0, 1, 2}, {{0, 0, 1}}, {0, 0, 1}},
                                         {{{NAN, 0, 0}}, {0, 0, 0}}};
  for (const CDtk3d_SMesh::Tables& tables : spoilt) EXPECT_FALSE(CDtk3d_SMesh::Make(tables));

  // One normal index stands for the whole triangle here, against one for each corner in `given`.
  // The record must show +1, the normal of the corners' own order, not the -1 in the table.
  const auto flat = CDtk3d_SMesh::Make({points, {0, 1, 2}, {{0, 0, -1}}, {0}});
  const auto given = CDtk3d_SMesh::Make({points, {0, 1, 2}, {{0, 0, 1}}, {0, 0, 0}});
  // Asked for before the mirror, so that a box left over from the old place would show. The mirror
  // plane at z = 1 takes 0 to 2.
  EXPECT_EQ(given->GetBoundingBox().max.z, 0);
  given->Mirror({{0, 0, 1}, {0, 0, 1}});
  EXPECT_EQ(given->GetBoundingBox().max.z, 2);
  // The corners start 8 bytes after the common part as floats, the position before the normal, so
  // five of them precede the normal's z.
  constexpr size_t kFirstNormalZ = kBaseRecord + 8 + 5 * 4;
  // Three corners with six floats each make the 18.
  EXPECT_EQ(RecordOf(*flat).size(), kBaseRecord + 8 + 18 * 4 + 4 * 4);
  EXPECT_EQ(NumberAt<float>(RecordOf(*flat), kFirstNormalZ), 1);
  EXPECT_EQ(NumberAt<float>(RecordOf(*given), kFirstNormalZ), -1);
  EXPECT_FALSE(flat->ProjectPoint({}, {}, 1e-7));
}

TEST(MeshSurface, PointsAndNormalsMoveTogether) {
  const std::vector<Dtk_pnt> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 2}};
  // Square to both edges from the first point: (1, 0, 0) times (0, 1, 2) is (0, -2, 1).
  const Dtk_dir normal = Dtk_dir(0, -2, 1).GetNormalized();
  const auto mesh = CDtk3d_SMesh::Make({points, {0, 1, 2}, {normal}, {0, 0, 0}});
  for (const Motion& motion : Motions()) {
    SCOPED_TRACE(motion.name);
    const auto clone = mesh->Clone();
    motion.apply(*clone);
    const auto& moved = *clone->As<CDtk3d_SMesh>();
    const auto imageOf = [&](const Dtk_pnt& point) {
      CDtk3d_Axis1 image(point, {0, 0, 1});
      motion.apply(image);
      return image.origin;
    };
    for (size_t i = 0; i < points.size(); ++i)
      EXPECT_LT(Distance(moved.GetPoints()[i], imageOf(points[i])), 1e-12);
    // Taking the difference of two images drops the translation. The motions keep angles, so the
    // normal moves like any other vector and only its length has to be set back to 1.
    const Dtk_dir image = imageOf(Dtk_pnt() + normal) - imageOf({});
    EXPECT_LT((moved.GetNormals()[0] - image.GetNormalized()).Norm(), 1e-12);
    EXPECT_TRUE(moved.GetBoundingBox().ContainsPoint(imageOf(points[2]), 1e-9));
  }
  // The clones were moved, so the original must still have its points where they were.
  EXPECT_EQ(mesh->GetPoints(), points);
}

}  // namespace

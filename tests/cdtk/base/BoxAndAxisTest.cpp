/*
 * Pins down boxes and coordinate frames with small numbers that can be checked by hand. The box
 * tests go from growing by points through tolerances, motions and missing sides to periodic tests
 * and clipping. The placement tests cover how axes are chosen, mirrored and compared. Each test
 * builds its own values, so their order doesn't matter.
 */
#include <gtest/gtest.h>

#include "cdtk/base/CDtk2d_Axis.h"
#include "cdtk/base/CDtk2d_Box.h"
#include "cdtk/base/CDtk3d_Axis.h"
#include "cdtk/base/CDtk3d_Box.h"
#include "cdtk/base/Tolerances.h"

namespace {

using cdtk::kPi;
using cdtk::kTwoPi;

CDtk3d_Box Box3(const Dtk_pnt& min, const Dtk_pnt& max) { return {{min, max, true}}; }
CDtk2d_Box Box2(const Dtk_2dpnt& min, const Dtk_2dpnt& max) { return {{min, max, true}}; }

TEST(Box, SaysWhichSidesAPointPushed) {
  CDtk3d_Box box;
  // One bit for each of the six sides, and the first point sets them all.
  EXPECT_EQ(box.AddPoint({1, 2, 3}), 63u);
  EXPECT_EQ(box.AddPoint({1, 2, 3}), 0u);
  // x falls to 0 (1), y rises to 5 (8) and z rises to 4 (32). The box then measures 1 by 3 by 1.
  EXPECT_EQ(box.AddPoint({0, 5, 4}), 1u | 8u | 32u);
  EXPECT_EQ(box.Volume(), 3);
  EXPECT_EQ(box.Center(), (Dtk_pnt{0.5, 3.5, 3.5}));
  EXPECT_EQ(CDtk2d_Box().AddPoint({1, 2}), 15u);
}

TEST(Box, OneThatIsNotValidRejectsNothing) {
  CDtk3d_Box none;
  // Enlarging a box without points must not make a valid one of it.
  none.Enlarge(5);
  const CDtk3d_Box far = Box3({10, 10, 10}, {11, 11, 11});
  EXPECT_TRUE(none.Intersects(far, 0) && far.Intersects(none, 0));
  EXPECT_TRUE(none.Contains(far, 0) && far.Contains(none, 0));
  EXPECT_FALSE(none.IsBounded());
  EXPECT_EQ(none.Diagonal(), 0);

  const CDtk3d_Box beside = Box3({10, 10, 11.5}, {11, 11, 12});
  // The gap in z is 11.5 - 11 = 0.5, and a tolerance of just that size counts as touching.
  EXPECT_FALSE(far.Intersects(beside, 0.4));
  EXPECT_TRUE(far.Intersects(beside, 0.5));
  // `beside` reaches up to 12, which is 1 beyond `far`, so containing it takes a tolerance of 1.
  EXPECT_FALSE(far.Contains(beside, 0.5));
  EXPECT_TRUE(far.Contains(beside, 1));
}

TEST(Box, HoldsTheImagesOfItsPoints) {
  const CDtk3d_Box box = Box3({1, 2, 3}, {2, 4, 6});
  const Dtk_Axis axis{{1, 0, 0}, {1, 1, 0}};
  const Dtk_pnt::ScalingFrame frame{{}, {0.6, 0.8, 0}, {-0.8, 0.6, 0}, {1, 5, 1}};
  CDtk3d_Box scaled = box, turned = box, stretched = box;
  scaled.ScaleAbout({1, 1, 1}, -2);
  turned.Rotate(axis, 1);
  stretched.ScaleInFrame(frame);
  // Corners are the extreme points, so a box that holds their images holds those of the whole box
  // under these linear maps.
  for (const Dtk_pnt& p : box.GetCorners()) {
    EXPECT_TRUE(scaled.ContainsPoint(p.ScaleAbout({1, 1, 1}, -2), 1e-9));
    EXPECT_TRUE(turned.ContainsPoint(p.RotateAroundAxis(axis, 1), 1e-9));
    EXPECT_TRUE(stretched.ContainsPoint(p.ScaleInFrame(frame), 1e-9));
  }
  // Sides of 1, 2 and 3 double to 2, 4 and 6. The negative factor swaps minimum and maximum, which
  // must be put in order again.
  EXPECT_EQ(scaled.Volume(), 48);
}

TEST(Box, MissingSidesStayMissing) {
  CDtk3d_Box box = Box3({0, -kUnbounded, 0}, {2, 1, 1});
  // x from 0 to 2 grows about 1 to -2 and 4. In y there is no centre without a lower side, so the
  // upper one stays at 1.
  box.ScaleAboutCenter(3);
  EXPECT_EQ(box.min, (Dtk_pnt{-2, -kUnbounded, -1}));
  EXPECT_EQ(box.max, (Dtk_pnt{4, 1, 2}));
  // Even a tiny factor must not turn a missing side into a real one.
  box.ScaleAbout({}, 0.001);
  EXPECT_FALSE(box.IsBounded());
}

TEST(Box, PeriodicTestsLookAcrossTheSeam) {
  // One period back, `next` covers -0.1 to 0 and so lies within `box`.
  const CDtk2d_Box box = Box2({-0.2, 0}, {0.2, 1}), next = Box2({kTwoPi - 0.1, 0}, {kTwoPi, 1});
  const Dtk_2ddir periods(kTwoPi, 0);
  EXPECT_TRUE(box.ContainsPeriodic(next, periods, 1e-7));
  EXPECT_FALSE(box.ContainsPeriodic(next, {}, 1e-7));
  // 6.1 - 2 pi is about -0.18 and reaches the box from -0.2 on; 6 - 2 pi is about -0.28 and
  // doesn't.
  EXPECT_TRUE(box.IntersectsPeriodic(Box2({5, 0}, {6.1, 1}), periods, 1e-7));
  EXPECT_FALSE(box.IntersectsPeriodic(Box2({5, 0}, {6, 1}), periods, 1e-7));
  EXPECT_TRUE(box.ContainsPointPeriodic({-3 * kTwoPi, 0.5}, periods, 1e-7));
  // A period of 0 in y means that no shift is made there.
  EXPECT_FALSE(box.ContainsPointPeriodic({0, 0.5 + kTwoPi}, periods, 1e-7));
}

TEST(Box, ClipsSegmentsAndMeetsLines) {
  const CDtk2d_Box box = Box2({0, 0}, {10, 10});
  using Segment = std::array<Dtk_2dpnt, 2>;
  // The third segment has slope 2 and enters at (2.5, 0), leaving at (7.5, 10). The last one ends
  // outside the box, but its line y = 5 goes through it.
  const struct {
    Segment given;
    std::optional<Segment> inside;
    bool lineMeets;
  } cases[] = {{{{{15, 5}, {-5, 5}}}, Segment{{{10, 5}, {0, 5}}}, true},
               {{{{2, 3}, {2, 30}}}, Segment{{{2, 3}, {2, 10}}}, true},
               {{{{-1, -7}, {11, 17}}}, Segment{{{2.5, 0}, {7.5, 10}}}, true},
               {{{{-5, 6}, {4, 15}}}, std::nullopt, false},
               {{{{20, 5}, {30, 5}}}, std::nullopt, true}};
  for (const auto& [given, inside, lineMeets] : cases) {
    EXPECT_EQ(box.ClipSegment(given[0], given[1]), inside);
    EXPECT_EQ(box.IntersectsLine({given[0], given[1] - given[0]}), lineMeets);
  }
}

TEST(Placement, FramesAreMadeRightHanded) {
  // The normal is brought to length 1, and X x Y points along it.
  const CDtk3d_Axis3 byNormal({1, 2, 3}, {0, 0, 2});
  EXPECT_EQ(byNormal.X, Dtk_dir(0, -1, 0));
  EXPECT_EQ(byNormal.Y, Dtk_dir(1, 0, 0));
  // (2, 0, 7) less the origin is (1, -2, 4), which is 2 along X, 1 along Y and 4 along Z.
  EXPECT_EQ(byNormal.ToLocal({2, 0, 7}), Dtk_dir(2, 1, 4));
  EXPECT_EQ(byNormal.FromLocal({2, 1, 4}), (Dtk_pnt{2, 0, 7}));

  // The second point gives the direction of X, the third the side of Y. Points on one line, or two
  // that coincide, give no frame.
  const auto byPoints = CDtk3d_Axis3::Through({1, 2, 3}, {1, 0, 3}, {5, 9, 3});
  EXPECT_TRUE(byPoints.value().IsEqual(byNormal, 1e-7));
  EXPECT_FALSE(CDtk3d_Axis3::Through({}, {1, 1, 1}, {3, 3, 3}));
  EXPECT_FALSE(CDtk3d_Axis3::Through({}, {}, {3, 3, 3}));

  const CDtk3d_Axis3 mirrored = byNormal.Mirrored({{}, {0, 0, 1}});
  EXPECT_EQ(mirrored.origin, (Dtk_pnt{1, 2, -3}));
  // Mirroring isn't followed by a correction: the frame becomes left-handed.
  EXPECT_EQ(Dtk_dir::TripleProduct(mirrored.X, mirrored.Y, mirrored.Z), -1);
}

TEST(Placement, DirectionsAreComparedMoreFinelyThanOrigins) {
  const CDtk3d_Axis1 axis({}, {1, 0, 0});
  EXPECT_TRUE(axis.IsEqual(CDtk3d_Axis1({0, 5e-4, 0}, {1, 0, 0}), 1e-3));
  // An origin may be off by 5e-4 at this tolerance, but a direction may not be off by 2e-6.
  EXPECT_FALSE(axis.IsEqual(CDtk3d_Axis1({}, {1, 2e-6, 0}), 1e-3));
  EXPECT_FALSE(axis.IsEqual(CDtk3d_Axis3(), 10));

  CDtk2d_Axis1 flat({2, 0}, {1, 0});
  // A quarter turn about (1, 0) takes the origin (2, 0) to (1, 1) and the direction to (0, 1), one
  // period beside the other axis.
  flat.Rotate({1, 0}, kPi / 2);
  const CDtk2d_Axis1 aPeriodOn({1 + kTwoPi, 1}, {0, 1});
  EXPECT_TRUE(flat.IsSameAxis(aPeriodOn, {kTwoPi, 0}, 1e-7));
  EXPECT_FALSE(flat.IsEqual(aPeriodOn, 1e-7));
}

}  // namespace

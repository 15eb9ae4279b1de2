/*
 * Checks the transform in two ways: exact comparisons on one fixed quarter turn whose results can
 * be worked out by hand, and tolerant comparisons on random transforms where rounding enters. A
 * point goes through the three axes, then the scale, then the origin, while a direction skips the
 * origin. Inversion works in place and reports through its status, so the tests copy a transform
 * before inverting it.
 */
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "sources/util/BaseTypes/geometry/Dtk_matrix.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

// A quarter turn about Z, twice the size, moved along X.
const Dtk_transfo kQuarterTurn({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {10, 0, 0}, 2);

// Draws again, by recursion, while the three unit vectors span a volume below 0.1. Nearly flat
// axes would magnify rounding on inversion beyond the 1e-9 that the callers allow. The axes are
// generally not perpendicular, and the scale stays well away from zero.
Dtk_transfo RandomTransform(RandomGeometry& random) {
  const Dtk_dir x = random.UnitVector(), y = random.UnitVector(), z = random.UnitVector();
  if (std::abs(Dtk_dir::TripleProduct(x, y, z)) < 0.1) return RandomTransform(random);
  return {x, y, z, random.Vector(), random.Number(0.1, 3)};
}

TEST(Transform, PlacesPointsAndVectors) {
  // The X axis (0, 1, 0) times 2 plus the origin (10, 0, 0) gives (10, 2, 0); the direction below
  // leaves out the origin.
  EXPECT_EQ(kQuarterTurn.TransformPoint({1, 0, 0}), (Dtk_pnt{10, 2, 0}));
  EXPECT_EQ(kQuarterTurn.TransformDir({1, 0, 0}), (Dtk_pnt{0, 2, 0}));
  Dtk_transfo back = kQuarterTurn;
  EXPECT_EQ(back.Invert(), 0);
  // The inverse maps (10, 0, 0) back to zero: half of 10 times (0, -1, 0) is (0, -5, 0), which the
  // new origin (0, 5, 0) cancels.
  EXPECT_EQ(back, Dtk_transfo({0, -1, 0}, {1, 0, 0}, {0, 0, 1}, {0, 5, 0}, 0.5));
}

TEST(Transform, ProductsAndInverses) {
  RandomGeometry random;
  for (int round = 0; round < 1000; ++round) {
    const Dtk_transfo a = RandomTransform(random), b = RandomTransform(random);
    const Dtk_pnt p = random.Vector();
    // The right factor acts first, so a * b means b and then a.
    EXPECT_THAT((a * b).TransformPoint(p), IsNear(a.TransformPoint(b.TransformPoint(p)), 1e-9));
    Dtk_transfo inverse = a;
    ASSERT_EQ(inverse.Invert(), 0);
    EXPECT_THAT(inverse.TransformPoint(a.TransformPoint(p)), IsNear(p, 1e-9));
    EXPECT_TRUE((inverse * a).HasUniformAxes(1e-9));
  }
}

TEST(Transform, WithoutFiniteInverseStays) {
  const Dtk_dir x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // No inverse exists for a zero axis, two equal axes or a zero scale. The last case has a nonzero
  // volume, but 1 / 1e-310 exceeds the range of a double.
  const Dtk_transfo cases[] = {{{0, 0, 0}, y, z, {1, 2, 3}},
                               {x, x, z, {1, 2, 3}},
                               {x, y, z, {1, 2, 3}, 0},
                               {x, y, 1e-310 * z, {1, 2, 3}}};
  for (const Dtk_transfo& one : cases) {
    Dtk_transfo inverse = one;
    EXPECT_EQ(inverse.Invert(), -1);
    // A failed inversion must leave all values as they were, not half overwritten.
    EXPECT_EQ(inverse, one);
  }
}

TEST(Transform, SurvivesItsMatrix) {
  const Dtk_matrix matrix = kQuarterTurn.ToMatrix();
  // The columns, not the rows, hold the axes times the scale, and the fourth column holds the
  // origin: the Y axis (-1, 0, 0) times 2 puts -2 in row 0, column 1.
  const double rows[4][4] = {{0, -2, 0, 10}, {2, 0, 0, 0}, {0, 0, 2, 0}, {0, 0, 0, 1}};
  for (size_t i = 0; i < 16; ++i) EXPECT_EQ(matrix(i / 4, i % 4), rows[i / 4][i % 4]) << i;

  const Dtk_pnt p{1, 2, 3};
  EXPECT_EQ(Dtk_transfo(matrix).TransformPoint(p), kQuarterTurn.TransformPoint(p));
  // The bounds are inclusive, so this takes rows and columns 0 to 2. A transform built from such a
  // 3 by 3 matrix has no translation and places a point as if it were a direction.
  const Dtk_matrix linear = *matrix.SubMatrix({0, 2, 0, 2});
  EXPECT_EQ(Dtk_transfo(linear).TransformPoint(p), kQuarterTurn.TransformDir(p - Dtk_pnt{}));
}

TEST(Transform, RotationsAgree) {
  RandomGeometry random;
  for (int round = 0; round < 100; ++round) {
    const Dtk_dir axis = random.UnitVector();
    const double angle = random.Number(-3, 3);
    const Dtk_dir v = random.Vector();
    Dtk_transfo aboutAxis, quaternion;
    aboutAxis.SetAxisRotation(axis, angle);
    // A unit quaternion carries the sine of half the angle along the axis and the cosine of half
    // the angle as its last number.
    const Dtk_dir q = std::sin(angle / 2) * axis;
    quaternion.SetRotationFromQuaternion(q.x, q.y, q.z, std::cos(angle / 2));
    EXPECT_THAT(aboutAxis.TransformDir(v), IsNear(v.Rotate(axis, angle), 1e-12));
    EXPECT_THAT(quaternion.TransformDir(v), IsNear(v.Rotate(axis, angle), 1e-12));

    Dtk_transfo inPlane = aboutAxis;
    // This turns X and Y about the transform's own Z axis, not the global one, hence the
    // comparison with a rotation about GetZdir().
    inPlane.RotateInXYPlane(angle);
    EXPECT_THAT(inPlane.GetXdir(),
                IsNear(aboutAxis.GetXdir().Rotate(inPlane.GetZdir(), angle), 1e-12));
    EXPECT_THAT(inPlane.GetYdir(),
                IsNear(aboutAxis.GetYdir().Rotate(inPlane.GetZdir(), angle), 1e-12));
  }
}

// The limit for the deviation of the scale from 1 lies between 5e-11, which still passes as
// identity, and 2e-10, which doesn't.
TEST(Transform, ComparesTheScaleMoreNarrowly) {
  Dtk_transfo nearly, off;
  nearly.SetScale(1 + 5e-11);
  off.SetScale(1 + 2e-10);
  EXPECT_TRUE(nearly.IsIdentity());
  EXPECT_FALSE(off.IsIdentity());
}

// A scale of -1 reverses three axes and so mirrors; reversing Z as well makes an even number of
// reversals, which is right-handed again.
TEST(Transform, TellsMirrorImages) {
  Dtk_transfo transform;
  EXPECT_TRUE(transform.IsRightHanded());
  transform.SetScale(-1);
  EXPECT_FALSE(transform.IsRightHanded());
  transform.SetZdir({0, 0, -1});
  EXPECT_TRUE(transform.IsRightHanded());
}

TEST(Transform, MovesWithoutTheScale) {
  Dtk_transfo moved = kQuarterTurn;
  moved.TranslateInLocalAxes({1, 2, 3});
  // The step is 1 * (0, 1, 0) + 2 * (-1, 0, 0) + 3 * (0, 0, 1) = (-2, 1, 3), added to (10, 0, 0).
  // Applying the scale of 2 would give (6, 2, 6).
  EXPECT_EQ(moved.GetOrigin(), (Dtk_pnt{8, 1, 3}));
}

TEST(Transform, BlendsNumberByNumberWithoutTheScales) {
  // The order is X axis, Y axis, Z axis, origin and scale, thirteen numbers in all.
  const double numbers[] = {0, 1, 0, -1, 0, 0, 0, 0, 1, 10, 0, 0, 2};
  EXPECT_EQ(Dtk_transfo(numbers), kQuarterTurn);
  // Each number is averaged on its own, so the X axis becomes (0.5, 0.5, 0) with a length of about
  // 0.71: the blend is no rotation. The scale of 2 has no influence on it.
  const Dtk_transfo halfway({0.5, 0.5, 0}, {-0.5, 0.5, 0}, {0, 0, 1}, {5, 0, 0});
  EXPECT_EQ((kQuarterTurn + Dtk_transfo()) / 2, halfway);
  EXPECT_EQ(halfway * 2 - kQuarterTurn, Dtk_transfo());
}

}  // namespace

/*
 * Checks points and directions: comparison, printing, normalizing, derivatives, projections,
 * rotations, angles and perpendicular vectors. Fixed cases have results that can be worked out by
 * hand, while random ones test a property, such as an angle coming back or seven sevenths of a
 * turn leading to the start. Random values come from a generator with a fixed seed, so a failure
 * can be repeated.
 */
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>
#include <sstream>

#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

constexpr double kPi = std::numbers::pi;

TEST(Point, EqualsWithinTheToleranceOfEachCoordinate) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // The tolerance lies between 1e-8 and 2e-8, so EXPECT_EQ on points elsewhere in these tests is
  // not an exact comparison either.
  EXPECT_EQ((Dtk_pnt{0, 2, 3}), (Dtk_pnt{1e-8, 2, 3}));
  EXPECT_NE((Dtk_pnt{0, 2, 3}), (Dtk_pnt{2e-8, 2, 3}));
  // NaN must make points unequal, even to a point with the same content.
  EXPECT_NE((Dtk_pnt{0, 2, nan}), (Dtk_pnt{0, 2, nan}));
}

TEST(Point, PrintsAsAnElement) {
  std::ostringstream text;
  text << Dtk_pnt{1, 2.5, 0} << Dtk_dir(0, 0, 1);
  EXPECT_EQ(text.str(),
            "<Dtk_pnt><X>1</X><Y>2.5</Y><Z>0</Z></Dtk_pnt>\n"
            "<Dtk_dir><X>0</X><Y>0</Y><Z>1</Z></Dtk_dir>\n");
}

TEST(Direction, NormalizesWhatHasALength) {
  // The two functions have different limits. Normalize scales even a length of 1e-12 and returns
  // the old length, while TryNormalize refuses 1e-9 and leaves the vector alone. The square of
  // 1e300 overflows to infinity, so that vector is refused as well.
  Dtk_dir zero, tiny(0, 0, 1e-12), small(0, 0, 1e-9), usual(3, 0, 4), endless(1e300, 0, 0);
  EXPECT_EQ(zero.Normalize(), 0);
  EXPECT_EQ(zero.Norm(), 0);
  EXPECT_EQ(tiny.Normalize(), 1e-12);
  EXPECT_THAT(tiny, IsNear(Dtk_pnt{0, 0, 1}, 1e-15));
  EXPECT_FALSE(small.TryNormalize());
  EXPECT_EQ(small.z, 1e-9);
  EXPECT_FALSE(endless.TryNormalize());
  EXPECT_TRUE(usual.TryNormalize());
  EXPECT_THAT(usual, IsNear(Dtk_pnt{0.6, 0, 0.8}, 1e-15));
}

TEST(Direction, MultipliesByAMatrixAsRowAndAsColumn) {
  const CDtk3d_Matrix matrix({1, 2, 3}, {4, 5, 6}, {7, 8, 9});
  // The powers of ten show which elements were added: 741 = 1 + 10 * 4 + 100 * 7 uses the first
  // column, 321 = 1 + 10 * 2 + 100 * 3 the first row.
  const Dtk_dir v(1, 10, 100);
  EXPECT_EQ(v.MultiplyByMatrix3(matrix.Elements()), (Dtk_pnt{741, 852, 963}));
  EXPECT_EQ(v.MultiplyByMatrix3Rows(matrix.Elements()), (Dtk_pnt{321, 654, 987}));
  EXPECT_EQ(v.MultiplyByMatrix(matrix), (Dtk_pnt{321, 654, 987}));
  // Picks the row (1, 2, 3) twice over, and normalizing divides by its length, the root of 1 + 4 +
  // 9.
  EXPECT_THAT(Dtk_dir(2, 0, 0).RotateAndNormalize(matrix.Elements()),
              IsNear(Dtk_dir(1, 2, 3) / std::sqrt(14), 1e-15));
}

// A curve in space, nowhere 0, with its derivatives.
Dtk_dir::Varying Spiral(double t) {
  // The value, the first and the second derivative, in this order. The last component of the value
  // is at least 1, so normalizing always works.
  return {{std::cos(t), std::sin(t), t * t + 1},
          {-std::sin(t), std::cos(t), 2 * t},
          {-std::cos(t), -std::sin(t), 2}};
}

Dtk_dir::Varying Parabola(double t) { return {{t, 2 - t * t, 1}, {1, -2 * t, 0}, {0, -2, 0}}; }

TEST(Direction, DerivativesAgreeWithDifferences) {
  const auto cross = [](double t) { return Spiral(t).value.CrossProduct(Parabola(t).value); };
  const auto unit = [](double t) { return Spiral(t).value.GetNormalized(); };
  const auto norm = [](double t) { return Spiral(t).value.Norm(); };
  // The differences are wrong by about h * h = 1e-8. Rounding adds about 1e-16 / (h * h) = 1e-8 to
  // the second ones. A much smaller h would push that error above the tolerance of 1e-6.
  constexpr double h = 1e-4;
  for (const double t : {-2.0, -0.3, 0.0, 1.1}) {
    const auto slope = [=](const auto& f) { return (f(t + h) - f(t - h)) / (2 * h); };
    // The second difference f(t + h) - 2 f(t) + f(t - h), written with subtractions only, so that
    // it serves vectors and numbers alike.
    const auto bend = [=](const auto& f) {
      return ((f(t + h) - f(t)) - (f(t) - f(t - h))) / (h * h);
    };
    EXPECT_THAT(Dtk_dir::CrossProductDerivative(Spiral(t), Parabola(t)),
                IsNear(slope(cross), 1e-6));
    EXPECT_THAT(Dtk_dir::CrossProductSecondDerivative(Spiral(t), Parabola(t)),
                IsNear(bend(cross), 1e-6));
    EXPECT_THAT(Dtk_dir::NormalizedDerivative(Spiral(t)), IsNear(slope(unit), 1e-6));
    EXPECT_THAT(Dtk_dir::NormalizedSecondDerivative(Spiral(t)), IsNear(bend(unit), 1e-6));
    EXPECT_NEAR(Dtk_dir::NormSecondDerivative(Spiral(t)), bend(norm), 1e-6);
  }
  // For a vector this short there is no derivative of the direction, and the x of the value itself
  // comes back.
  const Dtk_dir tooShort(1e-5, 0, 0);
  EXPECT_EQ(Dtk_dir::NormalizedDerivative({tooShort, {1, 1, 1}}).x, 1e-5);
  EXPECT_EQ(Dtk_dir::NormalizedSecondDerivative({tooShort, {1, 1, 1}, {1, 1, 1}}).x, 1e-5);
}

TEST(PointGeometry, PointsArriveWhereTheyBelong) {
  const Dtk_pnt p{1, 2, 3};
  // A plane is given by a point and its normal, an axis by a point and its direction.
  const Dtk_Plane xy{{5, 5, 0}, {0, 0, 1}};
  const Dtk_Axis xAxis{{}, {1, 0, 0}};
  const struct {
    const char* what;
    // Some results by hand: from (1, 2, 3), three steps of (1, 0, -1) reach z = 0 at (4, 2, 0).
    // The skew line meets the x axis in XY where 5 + s = 0, and there x = 2 - 5 and z = 7 - 5, so
    // z comes from the second line. A direction along the plane leaves the point where it is.
    Dtk_pnt result, expected;
  } cases[] = {
      {"projected on a plane", p.ProjectOnPlane(xy).point, {1, 2, 0}},
      {"on a plane z = 2", p.ProjectOnPlaneEquation({0, 0, 1}, -2).point, {1, 2, 2}},
      {"along a slope", p.ProjectOnPlaneAlong(xy, {1, 0, -1}).point, {4, 2, 0}},
      {"along the plane", p.ProjectOnPlaneAlong(xy, {1, 0, 0}).point, p},
      {"along a slope on z = 2",
       p.ProjectOnPlaneEquationAlong({0, 0, 1}, -2, {1, 0, -1}).point,
       {2, 2, 2}},
      {"on a line", p.ProjectOnLine({{0, 0, 1}, {0, 1, 0}}), {0, 2, 1}},
      {"mirrored", p.MirrorAboutPlane({{0, 0, 1}, {0, 0, 1}}), {1, 2, -1}},
      {"mirrored as a vector", p.MirrorAboutDirection({0, 0, 1}), {1, 2, -3}},
      {"scaled", p.ScaleAbout({1, 1, 1}, 3), {1, 4, 7}},
      {"turned", p.RotateAroundAxis({{1, 0, 0}, {0, 0, 1}}, kPi / 2), {-1, 0, 3}},
      {"with a matrix",
       p.TransformAbout({1, 1, 1}, CDtk3d_Matrix::Scalar(2).Elements()),
       {1, 3, 5}},
      {"crossing lines", Dtk_pnt::IntersectLinesInXY(xAxis, {{2, 5, 0}, {0, 1, 0}}), {2, 0, 0}},
      {"skew lines", Dtk_pnt::IntersectLinesInXY(xAxis, {{2, 5, 7}, {1, 1, 1}}), {-3, 0, 2}},
      {"parallel lines", Dtk_pnt::IntersectLinesInXY(xAxis, {{2, 5, 7}, {3, 0, 0}}), {0, 0, 0}},
      {"foot on a line", p.PerpendicularFootInXY({{0, 1, 0}, {1, 1, 0}}), {1, 2, 3}},
  };
  for (const auto& one : cases) EXPECT_THAT(one.result, IsNear(one.expected, 1e-15)) << one.what;

  EXPECT_EQ(p.ProjectOnPlane(xy).distance, 3);
  // The sign is opposite to that of ProjectOnPlane, and the size is the distance to the plane, not
  // the path of 3 * sqrt(2) along the slope.
  EXPECT_EQ(p.ProjectOnPlaneAlong(xy, {1, 0, -1}).distance, -3);
  EXPECT_EQ(p.ProjectOnPlaneAlong(xy, {1, 0, 0}).distance, 0);
}

TEST(PointGeometry, SevenSeventhsOfATurnLeadBack) {
  RandomGeometry random;
  for (const double length : {1.0, 3.0, 1e-9}) {
    for (int round = 0; round < 100; ++round) {
      // The axis direction may have any length, even 1e-9, without changing the angle.
      const Dtk_Axis axis{random.Vector(), length * random.UnitVector()};
      const Dtk_pnt start = random.Vector();
      Dtk_pnt turned = start.RotateAroundAxis(axis, 2 * kPi / 7);
      // Rules out a rotation that does nothing, which would pass the comparison at the end.
      EXPECT_FALSE(turned.IsEqual(start, 1e-3));
      for (int i = 1; i < 7; ++i) turned = turned.RotateAroundAxis(axis, 2 * kPi / 7);
      EXPECT_THAT(turned, IsNear(start, 1e-12));
    }
  }
  // An axis without a direction leaves the point unchanged.
  EXPECT_EQ((Dtk_pnt{1, 2, 3}.RotateAroundAxis({}, 1)), (Dtk_pnt{1, 2, 3}));
}

TEST(PointGeometry, AnglesComeBack) {
  RandomGeometry random;
  for (int round = 0; round < 1000; ++round) {
    const Dtk_dir axis = random.Vector();
    // Perpendicular to the axis and of any length, since only the direction should influence the
    // angle.
    const Dtk_dir from = random.Number(0.1, 10) * axis.AnyPerpendicular();
    const double angle = random.Number(0, 2 * kPi);
    EXPECT_NEAR(AngleAroundAxis({from, from.Rotate(axis, angle), axis}), angle, 1e-12);
  }
  const Dtk_dir x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  EXPECT_NEAR(AngleAroundAxis({y, -x, z}), kPi / 2, 1e-15);
  EXPECT_NEAR(AngleAroundAxis({y, x, z}), 1.5 * kPi, 1e-15);
  // The angle is just below 0, and adding a full turn rounds to exactly 2 * pi. The result must
  // stay below that.
  EXPECT_LT(AngleAroundAxis({x, {1, -1e-17, 0}, z}), 2 * kPi);
  EXPECT_EQ(AngleAroundAxis({x, {1, 1e-12, 0}, z}, 1e-9), 0);
  // Within the tolerance an angle just short of a full turn counts as 0 too, not as nearly 2 * pi.
  EXPECT_EQ(AngleAroundAxis({x, {1, -1e-12, 0}, z}, 1e-9), 0);

  EXPECT_NEAR(Dtk_dir(1, -1, 5).PolarAngle(), 1.75 * kPi, 1e-15);
  // The angle is measured in XY alone. There this vector is too short to have a direction, so the
  // result is 0 instead of pi.
  EXPECT_EQ(Dtk_dir(-1e-9, 0, 5).PolarAngle(), 0);

  EXPECT_NEAR(SignedAcuteAngle({x, x + y, z}), kPi / 4, 1e-15);
  EXPECT_NEAR(SignedAcuteAngle({x, x + y, -z}), -kPi / 4, 1e-15);
  // Opposite vectors give a quarter turn, not a half.
  EXPECT_NEAR(SignedAcuteAngle({x, -x, z}), kPi / 2, 1e-15);
}

TEST(PointGeometry, ScalesAlongTheAxesOfAnyFrame) {
  RandomGeometry random;
  for (int round = 0; round < 100; ++round) {
    const Dtk_dir x = random.UnitVector();
    // Turning a perpendicular vector about x gives every possible second axis, still at a right
    // angle.
    const Dtk_dir y = x.AnyPerpendicular().Rotate(x, random.Number(0, 6));
    const Dtk_pnt origin = random.Vector();
    const Dtk_dir before = random.Vector();
    const Dtk_dir after = (origin + before).ScaleInFrame({origin, x, y, {2, 1, 1}}) - origin;
    EXPECT_NEAR(after.DotProduct(x), 2 * before.DotProduct(x), 1e-12);
    EXPECT_NEAR(after.DotProduct(y), before.DotProduct(y), 1e-12);
    // The frame names only two axes, and the third follows from them.
    const Dtk_dir z = x.CrossProduct(y);
    EXPECT_NEAR(after.DotProduct(z), before.DotProduct(z), 1e-12);
  }
  // The frame's first axis is the global y. From the origin (1, 0, 0) the point is one unit along
  // it, which is doubled to (1, 2, 0).
  const Dtk_pnt scaled =
      Dtk_pnt{1, 1, 0}.ScaleInFrame({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {2, 1, 1}});
  EXPECT_EQ(scaled, (Dtk_pnt{1, 2, 0}));
}

TEST(PointGeometry, PerpendicularVectors) {
  // These fix which of the many perpendicular vectors is returned. Here AnyPerpendicular scales
  // (0, -z, y), while the unscaled one is (0, z, -y) and so points the other way.
  EXPECT_EQ(Dtk_dir(0, 0, 5).AnyPerpendicular(), (Dtk_pnt{0, -1, 0}));
  EXPECT_EQ(Dtk_dir(1, 1, 1).AnyPerpendicular(), Dtk_dir(0, -1, 1) / std::sqrt(2));
  EXPECT_EQ(Dtk_dir(1, 2, 3).AnyPerpendicularUnscaled(), (Dtk_pnt{0, 3, -2}));

  // Neither may come out short when a component or two are small.
  for (const double a : {0.0, 1e-3, -2.0}) {
    for (const double b : {0.0, -1e-6, 2.0}) {
      // The 1 takes each place in turn. For (1, 0, 0) the pattern (0, -z, y) would be a zero
      // vector, so other components have to be chosen.
      for (const Dtk_dir& v : {Dtk_dir(1, a, b), Dtk_dir(a, 1, b), Dtk_dir(a, b, 1)}) {
        EXPECT_NEAR(v.DotProduct(v.AnyPerpendicular()), 0, 1e-15) << v;
        EXPECT_NEAR(v.AnyPerpendicular().Norm(), 1, 1e-15) << v;
        // Exactly 0, because the two products that remain are equal and cancel without rounding.
        EXPECT_EQ(v.DotProduct(v.AnyPerpendicularUnscaled()), 0) << v;
        EXPECT_GE(v.AnyPerpendicularUnscaled().Norm(), 1) << v;
      }
    }
  }
}

}  // namespace

/*
 * Checks geometric helpers on vectors, frames, extents, boxes, polynomials, matrices,
 * intersections, arcs, polygons and sorted lists. Inputs are chosen so that the answers can be
 * worked out by hand; where many cases matter, random input with a fixed seed is compared with a
 * simple rule instead. Failures show up as a status, an empty value or a report. Tests that look
 * at reports, dumps or drawings first create a Listening object, then make the calls, and read its
 * shared lists afterwards, clearing them where an earlier call has already written.
 */
#include <gmock/gmock.h>

#include <random>

#include "sources/tslib/geometry/Arcs.h"
#include "sources/tslib/geometry/IwMatrix.h"
#include "sources/tslib/geometry/IwPeriodicExtent1d.h"
#include "sources/tslib/geometry/IwPseudoBox.h"
#include "sources/tslib/geometry/Polygons.h"
#include "sources/tslib/geometry/PolynomialSolvers.h"
#include "sources/tslib/geometry/SegmentHalving.h"
#include "sources/tslib/geometry/SegmentIntersections.h"
#include "sources/tslib/geometry/Sorting.h"
#include "tests/sources/tslib/Listening.h"

using enum IwStatus;
using testing::ElementsAre;

namespace {

constexpr IwVector3d kX{1, 0, 0}, kY{0, 1, 0}, kZ{0, 0, 1};

// The factor 1.0 turns whole-number arguments into doubles, since a braced list does not accept an
// int variable where a double is wanted.
MATCHER_P3(IsAt, x, y, z, "") { return arg.DistanceTo({1.0 * x, 1.0 * y, 1.0 * z}) < 1e-12; }

// Pointwise compares in order and also fails when the lengths differ, so the order of the answers
// is part of what is tested.
auto AreNear(const std::vector<double>& expected) {
  return testing::Pointwise(testing::DoubleNear(1e-12), expected);
}
std::vector<double> Listed(const auto& values) { return {values.begin(), values.end()}; }

TEST(IwVector3d, AnglesLinesAndPlanes) {
  const Listening listening;
  EXPECT_EQ((IwVector3d{1e-13, 0, 0}.Unitize()), kDegenerate);
  EXPECT_EQ(IwACos(1.0000001), 0);
  // The reports come in the order of the calls: first the vector too short to unitize, then the
  // cosine just above 1, which is still answered with the angle 0.
  EXPECT_THAT(Listening::reports, ElementsAre(std::pair{1007, 0}, std::pair{1001, 82}));
  // With z as the axis, kY + kZ counts as kY, and from there to kX is a quarter turn clockwise,
  // hence the minus.
  EXPECT_DOUBLE_EQ(*IwSignedAngle(kZ, kY + kZ, kX), -kIwPi / 2);
  EXPECT_FALSE(IwAnglesNotPerpendicular({}, 0, kX, 0));
  EXPECT_EQ(IwLinePlaneIntersection({kZ, kX}, {{}, kZ}).status, kError);
  // The nearest point is the segment's end (1, 0, 0), 3 and 4 away, so 5. The unbounded line would
  // give 4.
  EXPECT_DOUBLE_EQ(IwPointSegmentDistance({{}, kX}, {4, 4, 0})->distance, 5);
  // Parameters count in lengths of the given directions. The lines come closest at x = 1, which is
  // half of 2 * kX, and at y = 0, which is 3 steps back from y = 3.
  const IwParameterPair skew = *IwClosestPointsOfLines({{}, 2 * kX}, {{1, 3, 5}, kY});
  EXPECT_THAT((std::vector{skew.s, skew.t}), AreNear({0.5, -3}));
  // The planes x = 1 and y = 2 leave z free; the point returned lies midway between the heights 4
  // and 0 of the two given points.
  EXPECT_THAT(IwIntersectTwoPlanes({{1, 0, 4}, kX}, {{0, 2, 0}, kY})->point, IsAt(1, 2, 2));
  EXPECT_THAT(IwProjectPointToPlane({1, 2, 3}, {kZ, 5 * kZ}), IsAt(1, 2, 1));
}

TEST(IwAxis2Placement, MovesPoints) {
  IwAxis2Placement frame;
  EXPECT_EQ(frame.Set({}, kX, kX), kDegenerate);
  EXPECT_EQ(frame.Set({}, 2 * kX, kY), kSuccess);
  // The turn is about a vertical axis through (1, 0, 0), so the origin moves too, to (1, -1, 0).
  // Local (1, 0, 2) then lands at (1, 0, 2), which also shows that the x axis given with length 2
  // was brought to length 1.
  frame.RotateAboutAxis(kIwPi / 2, {kX, kZ});
  EXPECT_THAT(frame.MapPointToGlobal({1, 0, 2}), IsAt(1, 0, 2));
  EXPECT_THAT(frame.GetOrigin(), IsAt(1, -1, 0));
  frame = {};
  // The Euler angles are read back as turns about x, then y, then z; another order of these calls
  // would give other angles.
  frame.Rotate(0.1, kX);
  frame.Rotate(0.2, kY);
  frame.Rotate(0.3, kZ);
  EXPECT_THAT(frame.GetEulerAngles(), IsAt(0.1, 0.2, 0.3));
  frame.SetFromZAxis({1, 2, 3}, {1, 1, 1}, kX);
  EXPECT_THAT(frame.Invert().MapPointToGlobal(frame.MapPointToGlobal({4, 5, 6})), IsAt(4, 5, 6));
  gw_curve segment = gw_make_segment(frame.MapPointToGlobal({4, 5, 6}), kX);
  // The mirror is the frame's own xy plane, so in local coordinates just the sign of z changes.
  gw_curve_transform(segment, frame.GetMirrorMatrix());
  EXPECT_THAT(frame.MapPointToLocal(segment.Point(0)), IsAt(4, 5, -6));
}

// Whole ends, so that extents often touch, also at the seam.
TEST(IwPeriodicExtent1d, UnionIsOrAndIntersectionIsAnd) {
  std::mt19937 random(2);
  const auto any = [&] {
    const double start = random() % 10, end = start + 1 + random() % 10;
    // A length of 10 would wrap to equal ends and look like a single point, so the full period has
    // its own constructor. Other ends beyond 10 are wrapped: 8 to 13 becomes 8 to 3.
    return end - start == 10 ? IwPeriodicExtent1d(10)
                             : IwPeriodicExtent1d(start, end > 10 ? end - 10 : end, 10);
  };
  for (int i = 0; i < 2000; ++i) {
    const IwPeriodicExtent1d a = any(), b = any();
    SCOPED_TRACE(
        testing::PrintToString(std::array{a.GetMin(), a.GetMax(), b.GetMin(), b.GetMax()}));
    const auto both = a.Intersect(b);
    const auto either = a.Union(b);
    // Extents that do not meet, such as 0 to 2 and 5 to 7, have no intersection, and their union
    // is not one extent either, so both answers are missing together.
    ASSERT_EQ(bool(both), bool(either));
    const bool hasTwo = both->kind >= IwPeriodicOverlap::Kind::kTwoPoints;
    for (double t = 0; t <= 10; t += 0.5) {
      // On a circle two extents can meet at both ends: 0 to 6 and 5 to 1 share 5 to 6 and 0 to 1.
      // Steps of a half reach the whole-number ends as well as the points between them.
      ASSERT_EQ(both && (both->first.Contains(t) || (hasTwo && both->second.Contains(t))),
                a.Contains(t) && b.Contains(t))
          << t;
      ASSERT_TRUE(!either || either->Contains(t) == (a.Contains(t) || b.Contains(t))) << t;
    }
  }
}

TEST(IwPeriodicExtent1d, TheWholePeriodIsMoreThanItsSeam) {
  // Both extents begin and end at the seam, so the ends alone cannot tell the full period from a
  // single point.
  const IwPeriodicExtent1d whole(10), seam(0, 0, 10);
  EXPECT_TRUE(whole.Union(seam)->IsFull());
  EXPECT_EQ(whole.Intersect(seam)->first.GetLength(), 0);
}

TEST(IwPeriodicExtent1d, RoundingChangesNoAnswer) {
  const double bit = 4e-13;
  // The first two extents start 8e-13 apart but on opposite sides of the seam. They must count as
  // the same extent, not as one that covers the whole period or meets the other twice.
  const IwPeriodicExtent1d a(bit, 7, 10), same(10 - bit, 7, 10), next(7 - bit, 9, 10);
  EXPECT_EQ(a.Intersect(same)->kind, IwPeriodicOverlap::Kind::kOnePiece);
  EXPECT_FALSE(a.Union(same)->Contains(8));
  // The gap between 7 - 8e-13 and 7 - 4e-13 is rounding, so the extents touch in one point. Taken
  // the wrong way round, the contact would cover nearly the whole period and contain 5.
  const IwPeriodicOverlap contact = *IwPeriodicExtent1d(1, 7 - 2 * bit, 10).Intersect(next);
  EXPECT_EQ(contact.kind, IwPeriodicOverlap::Kind::kOnePoint);
  EXPECT_FALSE(contact.first.Contains(5));
}

TEST(IwPeriodicExtent1d, ChangesAcrossTheSeam) {
  IwPeriodicExtent1d extent(8, 2, 10);
  EXPECT_EQ(extent.Evaluate(0.5), 0);
  // From 8 to 2 the shift gives 1 to 5, reversing gives -5 to -1, which is 5 to 9, and growing by
  // 2 on both sides gives 3 to 11, which wraps to 3 to 1.
  extent.Shift(3);
  extent.Reverse();
  extent.Expand(2);
  EXPECT_EQ(std::pair(extent.GetMin(), extent.GetMax()), std::pair(3.0, 1.0));
  // The length is 8 now; another 1.5 on both sides makes 11, more than the period, so the extent
  // becomes full.
  extent.Expand(1.5);
  EXPECT_TRUE(extent.IsFull());
}

TEST(IwExtent, Boxes) {
  const IwExtent2d unit{{0, 0}, {1, 1}};
  EXPECT_EQ(unit.IntersectLine({-1, 0.5}, {1, 0}), (IwExtent1d{1, 2}));
  // This line touches the box at the corner (0, 0) alone, which does not count as an intersection.
  EXPECT_FALSE(unit.IntersectLine({-1, 1}, {1, -1}));
  // From the middle, y reaches the edge after 0.5 / 2 = 0.25, before x does, and the step of 2 is
  // cut to that.
  EXPECT_EQ(unit.ClipStep({0.5, 0.5}, {1, 2}, 2), 0.25);
  EXPECT_TRUE(unit.TouchesAtCorner({{1, 1}, {2, 2}}));
  EXPECT_FALSE(unit.TouchesAtCorner({{1, 0}, {2, 1}}));
  EXPECT_EQ(IwExtent3d({0, 0, 5}, {1, 1, 4}).min, 4 * kZ);
  // The gaps between the boxes are 1 in x, 0 in y and 2 in z, so the square is 1 + 4 = 5.
  EXPECT_EQ(IwExtent3d({}, {1, 1, 1}).SquaredDistance({{2, 0, 3}, {3, 1, 4}}), 5);
}

TEST(IwPseudoBox, DistancesAndSeparation) {
  const auto cubeAt = [](const IwVector3d& corner) {
    IwPseudoBox box;
    box.AddPoint(corner);
    box.AddPoint(corner + IwVector3d{1, 1, 1});
    return box;
  };
  IwPseudoBox cube = cubeAt({});
  EXPECT_DOUBLE_EQ(*cube.DistanceToPoint({2, 2, 0.5}), std::sqrt(2));
  EXPECT_DOUBLE_EQ(*cube.DistanceToPoint({2, 2, -1}), std::sqrt(3));
  EXPECT_FALSE(IwPseudoBox().DistanceToPoint({}));
  EXPECT_EQ(cube.DistanceToPlane({3 * kZ, kZ}), 2);
  // Boxes that share a face are not disjoint.
  EXPECT_FALSE(cube.Disjoint(cubeAt(kX)));
  EXPECT_TRUE(cube.Disjoint(cubeAt(3 * kZ)));
  // With a direction given, the boxes are compared as seen along it: one above the other they
  // cover each other, side by side they stay apart.
  EXPECT_FALSE(cube.Disjoint(cubeAt(3 * kZ), kZ));
  EXPECT_TRUE(cube.Disjoint(cubeAt(3 * kX), kZ));
  EXPECT_EQ(cube.SetBasis({kX, kY, kX}), kDegenerate);
  EXPECT_EQ(cube.SetBasis({kX, kY, {0.6, 0, 0.8}}), kSuccess);
  // The basis may be skew but not dependent. Along (0.6, 0, 0.8) the old cube reaches from 0 to
  // 1.4; the corner with x = 1 and the lowest value 0 there needs 0.6 + 0.8 z = 0, so z = -0.75.
  EXPECT_THAT(cube.GetCorners()[1], IsAt(1, 0, -0.75));
  const Listening listening;
  cube.DebugDraw();
  EXPECT_EQ(Listening::drawings.size(), 13u);
}

TEST(PolynomialSolvers, KnownRoots) {
  // Coefficients start with the constant term and the rest of the five are zero, so lower degrees
  // go through the quartic solver too. The roots come largest first and a repeated root once. In
  // the row with 1 + 5e-7 the discriminant is -2e-6, which is taken as zero and gives the double
  // root 1.
  const std::pair<std::array<double, 5>, std::vector<double>> rows[] = {
      {{1, 0, 0}, {}},          {{-4, 0, 1}, {2, -2}},
      {{1 + 5e-7, -2, 1}, {1}}, {{1, 0, 1}, {}},
      {{0, 3, 1}, {0, -3}},     {{-6e-9, 11e-6, -6e-3, 1}, {0.003, 0.002, 0.001}},
      {{0, 0, 0, 0, 1}, {0}},   {{24, -50, 35, -10, 1}, {4, 3, 2, 1}}};
  for (const auto& [coefficients, roots] : rows)
    EXPECT_THAT(Listed(IwSolveQuartic(coefficients, 1e-12)), AreNear(roots));
}

TEST(IwMatrix, SolvesAndInverts) {
  std::mt19937 random(3);
  for (const size_t size : {1, 3, 9}) {
    IwMatrix a(size, size);
    std::vector<double> x(size), found(size);
    // The values are odd halves from -9.5 to 8.5, so no entry is zero. x is overwritten along each
    // row and keeps the row's last value.
    for (size_t i = 0; i < size * size; ++i)
      a[i / size][i % size] = x[i / size] = random() % 19 - 9.5;
    const std::vector<double> b = *a.MultiplyVector(x);
    // Solve has to leave the matrix as it was, because the same one is inverted next.
    EXPECT_EQ(a.Solve(b, found), kSuccess);
    EXPECT_THAT(found, AreNear(x));
    EXPECT_EQ(a.Invert(), kSuccess);
    EXPECT_THAT(*a.MultiplyVector(b), AreNear(x));
  }
  IwMatrix singular({1, 2, 0}, {2, 4, 0}, kZ);
  std::vector<double> b{1, 2, 3};
  // The second row is twice the first, and so is its right side, 2 against 1. The system is
  // solvable but not uniquely, which gives a warning; inverting the same matrix is an error. The
  // right side may also serve as the output.
  EXPECT_EQ(singular.Solve(b, b), kWarning);
  EXPECT_EQ(singular.Invert(), kError);
  EXPECT_EQ(IwMatrix(kX, {}, kZ).Solve(b, b), kError);
}

TEST(IwMatrix, SymmetricMatricesHaveThreeEigenvectors) {
  std::mt19937 random(4);
  double size = 1;
  const auto any = [&] { return size * std::uniform_real_distribution(-5.0, 5.0)(random); };
  for (int i = 0; i < 100; ++i) {
    size = i < 50 ? 1 : 1e5;
    // The remainders set xy to zero for even i, xz for multiples of 3 and yz for multiples of 5.
    // This mixes full, partly coupled and, at multiples of 30, diagonal matrices, where equal
    // treatment of the axes is hardest to get right.
    const double xy = i % 2 * any(), xz = i % 3 * any(), yz = i % 5 * any();
    const auto found =
        *IwMatrix({any(), xy, xz}, {xy, any(), yz}, {xz, yz, any()}).Eigenvectors3x3();
    ASSERT_EQ(found.size(), 3u) << i;
    EXPECT_NEAR(found[0].vector.Dot(found[2].vector), 0, 1e-9);
  }
}

TEST(SegmentIntersections, KnownAnswers) {
  const IwSegment base{{}, 2 * kX}, across{{1, -1, 0}, {1, 3, 0}};
  EXPECT_THAT((*IwSegmentIntersections(base, across, 1e-6))[0].point, IsAt(1, 0, 0));
  // Segments that overlap on a stretch, here from x = 1 to 2, give its two ends.
  EXPECT_EQ(IwSegmentIntersections(base, {kX, 3 * kX}, 1e-6)->size(), 2u);
  EXPECT_TRUE(IwSegmentIntersections(base, {{3, -1, 0}, {3, 1, 0}}, 1e-6)->empty());
  const IwSegment above{across.start + kZ, across.end + kZ};
  // The segments pass 1 apart in height. The closest pair and the crossing seen along z both lie
  // at x = 1, y = 0, which is 0.5 along the first and a quarter along the second, as y runs from
  // -1 to 3.
  for (const auto& pairs : {*IwSegmentSegmentClosest(base, above, 1e-6),
                            *IwPlanarSegmentIntersections(base, above, kZ, 1e-6)}) {
    ASSERT_EQ(pairs.size(), 1u);
    EXPECT_THAT((std::vector{pairs[0].s, pairs[0].t}), AreNear({0.5, 0.25}));
  }
  EXPECT_EQ(*IwPointSideOfLine(base, -kY), IwLineSide::kRight);
  EXPECT_NEAR(IwSegmentEndAngleDeviation(base, {3, 1, 0})->degrees, 45, 1e-12);
  EXPECT_EQ(IwSegmentEndAngleDeviation({kX, kX}, kY).status, kDegenerate);
  EXPECT_TRUE(IwDirectionInSector(-kX, {kX, kY, -kY}));
  EXPECT_FALSE(IwDirectionInSector(kX - kY, {kX, kY, -kY}));
  const IwLine3d slanted{kZ, {1, 2, 0}};
  const auto equallyFar = *IwEqualDistancePoints(base.Line(), slanted, 3);
  // The parameters belong to unbounded lines, so they need not lie between 0 and 1.
  for (const auto& [s, t] : equallyFar) EXPECT_NEAR(base.At(s).DistanceTo(slanted.At(t)), 3, 1e-12);
  // The offsets go to the left of each direction: 1 left of +x is y = 1, and 2 left of +y is x =
  // -2.
  EXPECT_THAT((*IwCornerOffset(kX, kY, 1, 2))[1], IsAt(-2, 1, 0));
}

TEST(CircleIntersections, KnownAnswers) {
  const IwCircle3d circle{{}, kZ, 5};
  // The line runs 1 above the circle's plane and is treated as if it lay in it. At y = 3 the
  // circle has x = 4 and -4, and with a direction of length 2 that is 2 and -2.
  EXPECT_THAT(Listed(*IwLineCircleIntersection({3 * kY + kZ, 2 * kX}, circle, 1e-6)),
              AreNear({-2, 2}));
  EXPECT_THAT(Listed(*IwLineSphereIntersection({5 * kY - kX, kX}, {}, 5, 1e-6)), AreNear({1}));
  // The line meets the sphere at x = -4 and 4. The middle value 0.5 is its point nearest the
  // centre, at x = 0.
  EXPECT_THAT(Listed(*IwLineSphereIntersection({3 * kY - kX, 2 * kX}, {}, 5, 1e-6)),
              AreNear({-1.5, 0.5, 2.5}));
  // That nearest point is 3 from the centre, no more than this tolerance, and is left out.
  EXPECT_THAT(Listed(*IwLineSphereIntersection({3 * kY - kX, 2 * kX}, {}, 5, 3)),
              AreNear({-1.5, 2.5}));
  EXPECT_TRUE(IwCirclePlaneIntersection(circle, {kX, kZ}, 1e-6)->everywhere);
  EXPECT_THAT(IwCirclePlaneIntersection(circle, {3 * kX, kX}, 1e-6)->points[1], IsAt(3, 4, 0));
  EXPECT_THAT(IwCircleCircleIntersection(circle, 6 * kX, 5, 1e-6)->points[0], IsAt(3, -4, 0));
  // The centres are 1 apart and the radii differ by 1, so the circles touch from inside at (-5, 0,
  // 0).
  EXPECT_THAT(IwCircleCircleIntersection(circle, kX, 6, 1e-6)->points[0], IsAt(-5, 0, 0));
  EXPECT_TRUE(IwCircleCircleIntersection({{}, kZ, 10}, 2 * kX, 1, 1e-6)->points.empty());
}

TEST(Arcs, KnownAnswers) {
  EXPECT_EQ(IwCircleThrough3Points2d({-1, 0}, {1, 0}, {0, 1}), (IwVector2d{0, 0}));
  // The corner at (0, 0) is a right angle, so the centre is the middle of the opposite side.
  EXPECT_EQ(IwCircleThrough3Points2d({0, 0}, {0, 2}, {4, 0}), (IwVector2d{2, 1}));
  EXPECT_FALSE(IwCircleThrough3Points2d({0, 0}, {1, 1}, {2, 2}));
  // The exact end fits a quarter circle of radius 2 about (1, 1, 0). The rough one is about 0.57
  // degrees off, which a tolerance of 1 degree accepts and one of 0.1 refuses.
  const IwLine3d start{{3, 1, 0}, kY}, end{{1, 3, 0}, -kX}, rough{end.point, {-1, 0.01, 0}};
  for (const IwArc& arc :
       {*IwArcFromTangents(start, end, 1), **IwArcFromPointTangent(start, rough, 1)}) {
    EXPECT_THAT(arc.placement.GetOrigin(), IsAt(1, 1, 0));
    EXPECT_THAT((std::vector{arc.radius, arc.end}), AreNear({2, 90}));
  }
  const IwArc near = *IwArcFromTangents(start, rough, 1);
  const double angle = IwRadians(near.end);
  // Even with the slightly wrong tangent the arc must arrive at the given end point.
  EXPECT_THAT(
      near.placement.MapUVToGlobal({near.radius * std::cos(angle), near.radius * std::sin(angle)}),
      IsAt(1, 3, 0));
  EXPECT_FALSE(IwArcFromTangents(start, rough, 0.1));
  // The point is 5 from the centre and the radius is 3, so the contact lies 9 / 5 = 1.8 along the
  // axis and 3 * 4 / 5 = 2.4 beside it.
  EXPECT_THAT((*IwCircleTangentPoints({kX, kZ, 3}, IwTangentMode::kPoint, 6 * kX))[0],
              IsAt(2.8, 2.4, 0));
  EXPECT_THAT((*IwCircleTangentPoints({kX, kZ, 3}, IwTangentMode::kDirection, 6 * kX))[0],
              IsAt(1, 3, 0));
  EXPECT_EQ(IwRoundNearDecimal(2.4999999999999), 2.5);
  EXPECT_EQ(IwRoundNearDecimal(0.12345), 0.12345);
}

TEST(Polygons, KnownAnswers) {
  const std::vector<IwVector3d> square{{}, kX, kX + kY, kY};
  // On the unit square the weights are the bilinear ones: 0.75 * 0.5 = 0.375 for the first corner
  // and 0.25 * 0.5 = 0.125 for the second. On an edge the corners not on it get 0.
  EXPECT_THAT(*IwPolygonWeights({0.25, 0.5, 0}, square), AreNear({0.375, 0.125, 0.125, 0.375}));
  EXPECT_THAT(*IwPolygonWeights({0.25, 0, 0}, square), AreNear({0.75, 0.25, 0, 0}));
  // The normal sets the sign; its length of 2 does not scale the area.
  EXPECT_EQ(IwPolygonArea(square, -2 * kZ), -1);
  EXPECT_EQ(IwPlanarFrameOfPolygon(square, kZ)->box.max, (IwVector2d{0.5, 0.5}));
  const auto halves =
      IwHalveQuadraticSegment({{{0, 0, GW_NO_Z, 1}, {2, 4, GW_NO_Z, 3}, {4, 0, GW_NO_Z, 1}}});
  // Weights are averaged like the coordinates, with no division: the middle is (first + 2 * second
  // + third) / 4, so y = 8 / 4 and weight = 8 / 4.
  EXPECT_EQ(halves[2], (gw_hpoint{2, 2, GW_NO_Z, 2}));
  EXPECT_EQ(halves[3], (gw_hpoint{3, 2, GW_NO_Z, 2}));
}

TEST(Sorting, ResortsSearchesAndBalances) {
  std::mt19937 random(5);
  std::vector<unsigned long> values(9);
  for (int i = 0; i < 200; ++i) {
    const size_t index = random() % values.size();
    values[index] = random() % 20;
    // One element of a sorted list has changed, which is all that this call has to repair; the
    // list starts as nine zeros and is sorted again after each round.
    IwResortElement(std::span(values), index);
    ASSERT_TRUE(std::ranges::is_sorted(values));
  }
  std::vector<double> breaks{0, 1, 5}, knots = breaks;
  EXPECT_EQ(IwBalanceBreakpoints(1.4, 2, breaks, knots), kDegenerate);
  EXPECT_EQ(IwBalanceBreakpoints(2, 2, breaks, knots), kSuccess);
  // The span from 1 to 5 is four times its neighbour, more than the allowed ratio of 2. Halving it
  // at 3 leaves spans 1, 2 and 2, and the new knot is entered twice.
  EXPECT_THAT(knots, ElementsAre(0, 1, 3, 3, 5));
  // With the lists swapped, the repeated 3 stands among the breakpoints, which is refused.
  EXPECT_EQ(IwBalanceBreakpoints(2, 2, knots, breaks), kDegenerate);
  EXPECT_EQ(IwBisectionSearch(std::span(breaks), 4), 2u);
}

TEST(IwMatrix, SumsAndProducts) {
  IwMatrix row(1, 2), column(2, 1);
  row[0][0] = 2, row[0][1] = 3;
  column[0][0] = 5, column[1][0] = 7;
  EXPECT_EQ((*row.Multiply(column))[0][0], 31);
  EXPECT_EQ((*column.Multiply(row))[1][0], 14);
  EXPECT_EQ((*row.Add(row))[0][1], 6);
  EXPECT_EQ(row.Multiply(row).status, kError);
  EXPECT_EQ(row.Add(column).status, kError);
  EXPECT_EQ(row.SetIdentity(), kError);

  const IwMatrix quarterTurn(-1 * kY, kX, kZ);
  IwMatrix turned(kX, kY, kX);
  ASSERT_EQ(turned.SetIdentity(), kSuccess);
  // The constructor's vectors are rows. Three quarter turns equal one turn back, so the first row
  // (0, -1, 0) becomes (0, 1, 0).
  for (int i = 0; i < 3; ++i) turned = *turned.Multiply(quarterTurn);
  EXPECT_THAT(Listed(turned[0]), ElementsAre(0, 1, 0));
  EXPECT_THAT(Listed(turned[2]), ElementsAre(0, 0, 1));
}

TEST(IwExtent, BadEndsAreReportedAndGoodOnesStored) {
  const Listening listening;
  IwExtent3d box;
  EXPECT_EQ(box.Init({1, 2, 3}, {3, 6, 4}), kSuccess);
  EXPECT_EQ(box.Init({1, 0, 0}, {0, 1, 1}), kDegenerate);
  // The refused Init has left the earlier box in place, so this still evaluates 1 to 3, 2 to 6 and
  // 3 to 4.
  EXPECT_THAT(box.Evaluate(0.5, 0.25, 1), IsAt(2, 3, 4));

  IwPeriodicExtent1d part(2, 4, 10);
  // The answer tells whether the value was inside already. 3 is, and nothing changes; 10 is the
  // seam, so the start moves from 2 to 0 and the length becomes 4.
  EXPECT_TRUE(part.ExtendTo(3, IwPeriodicExtent1d::End::kEnd));
  EXPECT_FALSE(part.ExtendTo(10, IwPeriodicExtent1d::End::kStart));
  EXPECT_EQ(part.GetLength(), 4);
  EXPECT_TRUE(part.IsBeforeMidpoint(2));
  EXPECT_FALSE(part.IsBeforeMidpoint(2.1));
  EXPECT_TRUE(part.ExtendTo(0, IwPeriodicExtent1d::End::kEnd));
  EXPECT_EQ(part.Set(3, 12), kDegenerate);
  // Unlike the box above, this extent takes over the ends even though Set reports them as
  // degenerate.
  EXPECT_EQ(part.GetMax(), 12);
  EXPECT_THAT(Listening::reports, ElementsAre(std::pair{1007, 0}, std::pair{1007, 0}));
}

TEST(Arcs, MoreThanHalfACircle) {
  const IwLine3d start{{3, 1, 0}, kY}, end{{1, -1, 0}, kX};
  // The centre is (1, 1, 0). Starting upwards from (3, 1, 0), the arc heads in direction +x at (1,
  // -1, 0) only after three quarters of the circle.
  EXPECT_NEAR(IwArcFromTangents(start, end, 1)->end, 270, 1e-12);
  EXPECT_NEAR((*IwArcFromPointTangent(start, end, 1))->end, 270, 1e-12);
}

TEST(Arcs, EndsThatNoArcJoinsAreRefused) {
  const IwLine3d start{{}, kY};
  const IwLine3d ends[] = {{4 * kX, kY},          // half a circle arrives there downwards
                           {{4, 1, 0}, -1 * kY},  // and lies across the chord
                           {4 * kX, kX},          // leaves the start well, but arrives askew
                           {{4, 4, 1}, kX}};      // lies beside the tangents' plane
  for (const IwLine3d& end : ends) {
    EXPECT_FALSE(IwArcFromTangents(start, end, 1)) << &end - ends;
  }
  // The call itself succeeds and holds an empty value, so the refusal is found after the result
  // has been unwrapped.
  EXPECT_FALSE(*IwArcFromPointTangent(start, ends[3], 90));
}

TEST(Arcs, OppositeTangentsMakeHalfACircle) {
  // Parallel tangents have no meeting point to build from, so the centre is the middle of the
  // chord, (2, 0, 0). The local x axis points to the start and the local y axis to the top of the
  // arc.
  const IwResult<IwArc> arc = IwArcFromTangents({{}, kY}, {{4, 0, 0}, -1 * kY}, 0.01);
  ASSERT_TRUE(arc);
  EXPECT_EQ(std::tuple(arc->radius, arc->start, arc->end), std::tuple(2, 0, 180));
  EXPECT_THAT(arc->placement.MapPointToGlobal({2, 0, 0}), IsAt(0, 0, 0));
  EXPECT_THAT(arc->placement.MapPointToGlobal({0, 2, 0}), IsAt(2, 2, 0));
}

TEST(KernelGeometry, DumpsAndDrawings) {
  const Listening listening;
  const IwExtent2d box{{1, 2}, {3, 4}};
  box.Dump();
  EXPECT_EQ(Listening::dump,
            "IwExtent2d Min = [1.000000, 2.000000],  Max = [3.000000, 4.000000] \n");
  box.DebugDraw();
  ASSERT_EQ(Listening::drawings.size(), 5u);  // a corner and four edges
  EXPECT_THAT(Listening::drawings[2], ElementsAre(IsAt(3, 2, 0), IsAt(3, 4, 0)));
  // Dumps are appended to one text, so the extent's line is removed before the matrix writes its
  // own.
  Listening::dump.clear();
  IwMatrix(1, 2).Dump();
  EXPECT_TRUE(Listening::dump.ends_with(
      ",  # Rows = 1,  # Columns = 2\n      [0] = 0.0000000000000000   0.0000000000000000   \n"));

  IwAxis2Placement frame;
  ASSERT_EQ(frame.Set({1, 2, 3}, kY, -1 * kX), kSuccess);
  // The columns are the x axis, the y axis, their cross product and the origin, each followed by 0
  // or, for the origin, by 1.
  EXPECT_THAT(Listed(frame.GetColumnMajorMatrix()),
              ElementsAre(0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1));
  Listening::drawings.clear();
  frame.DebugDraw();
  ASSERT_EQ(Listening::drawings.size(), 4u);  // the origin and three axes
  // The third axis is kY x -kX = kZ, drawn with length 1 from the origin.
  EXPECT_THAT(Listening::drawings[3], ElementsAre(IsAt(1, 2, 3), IsAt(1, 2, 4)));
}

}  // namespace

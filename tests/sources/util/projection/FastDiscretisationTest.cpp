/*
 * Checks how curves are cut into parameters by their kind, how trimming points become a range, and
 * which knots lie within a range. Small closed splines, circles and trimmed curves are built by
 * the helpers, and the results are compared with values worked out by hand. Trims may be given
 * back to front, yet the results ascend. On a closed curve a range may begin below the first knot.
 */
#include "sources/util/projection/FastDiscretisation.h"

#include <gmock/gmock.h>

#include <cmath>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

// Closed, on [0, 1].
Dtk_NurbsCurvePtr Loop(uint32_t degree, const Dtk_tab<double>& innerKnots) {
  // With degree 3 and one inner knot there are 4 + 1 + 4 = 9 knots, which call for 9 - 4 = 5
  // points, so last is 4 and the last point falls on the first, up to rounding.
  Dtk_tab<double> knots(degree + 1, 0);
  knots.Append(innerKnots);
  knots.Resize(knots.Count() + degree + 1, 1);
  Dtk_tab<Dtk_pnt> points;
  const size_t last = innerKnots.Count() + degree;
  for (size_t i = 0; i <= last; ++i)
    points.PushBack({std::cos(2 * M_PI * i / last), std::sin(2 * M_PI * i / last), 0});
  return Dtk_NurbsCurve::Create(degree, knots, points, {});
}

Dtk_CurvePtr Trimmed(const Dtk_CurvePtr& curve, double start, double end) {
  EXPECT_EQ(curve->TrimByParameters(start, end), dtkNoError);
  return curve;
}

Dtk_CurvePtr Circle(double radius) {
  return Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, radius);
}

}  // namespace

TEST(FastDiscretisation, FollowsTheKindOfCurve) {
  const Dtk_NurbsCurvePtr sampled = Loop(3, {0.5});
  sampled->SetKind(DTK_TYPE_INTERSECTION_CURVE);
  // The cubic loop gets three steps in each knot span, but as an intersection curve it keeps to
  // its knots. Knots 0.0005 away from a kept knot or an end are dropped. Trimmed from -0.3 to 0.3,
  // the closed curve meets its knot 0.8 at -0.2 and its seam at 0.
  const std::pair<Dtk_CurvePtr, std::vector<double>> cases[] = {
      {Trimmed(Dtk_Line::Create({}, {1, 0, 0}), 5, 2), {2, 5}},
      {Trimmed(Circle(0.5), 0, 0.8), {0, 0.4, 0.8}},
      {Trimmed(Circle(5), 2, 1), {1, 4 / 3., 5 / 3., 2}},
      {Loop(3, {0.6}), {0, 0.2, 0.4, 0.6, 0.6 + 0.4 / 3, 1 - 0.4 / 3, 1}},
      {sampled, {0, 0.5, 1}},
      {Loop(1, {0.0005, 0.5, 0.5005, 0.9995}), {0, 0.5, 1}},
      {Trimmed(Loop(1, {0.2, 0.5, 0.8}), 0.7, 0.1), {0.1, 0.2, 0.5, 0.7}},
      {Trimmed(Loop(1, {0.2, 0.5, 0.8}), -0.3, 0.3), {-0.3, -0.2, 0, 0.2, 0.3}},
      {Dtk_Polyline::Create({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), {0, 1, 2}}};
  for (const auto& [curve, expected] : cases)
    EXPECT_THAT(Dtk_FastDiscretisation(*curve), Pointwise(DoubleNear(1e-12), expected));
  for (const auto& [radius, count] : {std::pair{0.5, 9u}, {10, 21u}, {11, 81u}})
    EXPECT_EQ(Dtk_FastDiscretisation(*Circle(radius)).Count(), count);
}

TEST(FastDiscretisation, TrimPointsDecideAndAClosedCurveRunsForwardsOverItsSeam) {
  const struct {
    double start, end;
    Dtk_Range range;
  } cases[] = {{0.3, 0.6, {0.3, 0.6}}, {0.8, 0.1, {-0.2, 0.1}}, {0.8, 0, {0.8, 1}}};
  // From 0.8 to 0.1 the curve crosses its seam, so the start moves back one period to -0.2. The
  // points at 0 and 1 are the same, and after 0.8 the end has to be read as 1.
  for (const auto& c : cases) {
    const Dtk_NurbsCurvePtr loop = Loop(3, {0.25, 0.5, 0.75});
    loop->SetTrimmingPoints(*loop->EvaluatePoint(c.start), *loop->EvaluatePoint(c.end));
    const Dtk_Range range = Dtk_RangeOfTrim(*loop);
    EXPECT_NEAR(range.start, c.range.start, 1e-6) << c.start;
    EXPECT_NEAR(range.end, c.range.end, 1e-6) << c.start;
  }
}

TEST(KnotQueries, ListTheKnotsWithinARange) {
  const Dtk_NurbsCurvePtr curve = Loop(2, {0.5, 0.5, 0.5000001});
  const Dtk_KnotQuery query{.range = {0.9, 0.2}, .includeEnds = true, .minimumGap = 1e-3};
  EXPECT_THAT(Dtk_UV3D_Convert::CollectCurveKnots(*curve, query), ElementsAre(0.2, 0.5, 0.9));
  // The list passed in is carried on: 0.1 stays in front and the knot 0 below it is left out. The
  // double knot is listed once, and without the wide gap 0.5000001 counts as a knot of its own.
  EXPECT_THAT(Dtk_UV3D_Convert::CollectCurveKnots(*curve, {{0, 1}}, {0.1}),
              ElementsAre(0.1, 0.5, 0.5000001, 1));
  // A curve without knots gives nothing, even though the query asks for the ends.
  EXPECT_TRUE(Dtk_UV3D_Convert::CollectCurveKnots(*Circle(1), query).IsEmpty());

  const Dtk_SurfacePtr wall =
      Dtk_OffsetSurface::Create(Dtk_LinearExtrusionSurface::Create(curve, {0, 0, 1}), 0.1);
  EXPECT_THAT(Dtk_UV3D_Convert::CollectSurfaceKnots(*wall, Along::kU, query),
              ElementsAre(0.2, 0.5, 0.9));
  // The extrusion has no inner knots along V, but unlike the circle above it still gives the ends.
  EXPECT_THAT(Dtk_UV3D_Convert::CollectSurfaceKnots(*wall, Along::kV, query),
              ElementsAre(0.2, 0.9));
}

TEST(KnotQueries, OnlyPointsMayDifferInTheSameStructure) {
  const Dtk_NurbsCurvePtr a = Loop(2, {0.5}), b = Loop(2, {0.5});
  b->SetPoint(1, {9, 9, 9});
  EXPECT_TRUE(Dtk_UV3D_Convert::IsSameNurbsStructure(*a, *b));
  EXPECT_FALSE(Dtk_UV3D_Convert::IsSameNurbsStructure(*a, *Loop(2, {0.4})));
  // Equal weights would pass; the third pair, 2 and 3, makes the structures differ.
  a->SetWeights({1, 2, 2, 1});
  b->SetWeights({1, 2, 3, 1});
  EXPECT_FALSE(Dtk_UV3D_Convert::IsSameNurbsStructure(*a, *b));
}

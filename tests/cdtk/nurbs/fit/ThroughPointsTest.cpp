#include "cdtk/nurbs/fit/ThroughPoints.h"

#include <gtest/gtest.h>

#include "cdtk/nurbs/fit/ApproximatePoints.h"
#include "cdtk/nurbs/fit/BezierChain.h"
#include "tests/cdtk/ConicRows.h"
#include "tests/cdtk/RandomCurves.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

using namespace cdtk;
using Points = std::vector<Dtk_pnt>;
using CurvePtr = std::unique_ptr<CDtk3d_Curve>;

const Dtk_dir kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Unevenly spaced on an ellipse of 30 x 20, with the tangents there.
struct OnEllipse {
  OnEllipse(int count, double sweep) {
    for (int i = 0; i < count; ++i) {
      const double t = sweep * (i + (i % 2 && i + 1 < count ? 0.2 : 0)) / (count - 1);
      points.push_back({30 * std::cos(t), 20 * std::sin(t), 0});
      tangents.push_back(Dtk_dir(-30 * std::sin(t), 20 * std::cos(t), 0).GetNormalized());
      params.push_back(t);
    }
  }

  Points WithPlaces() const {
    Points places = points;
    places.insert(places.begin(), points.front());
    places.push_back(points.back());
    return places;
  }
  CDtk_EndTangents<Dtk_dir> Ends() const { return {tangents.front(), tangents.back()}; }

  void ExpectPassed(const CurvePtr& curve, bool alongTangents, double tolerance = 1e-6) const {
    ASSERT_TRUE(curve);
    EXPECT_LT(LargestDistance(points, *curve), tolerance);
    EXPECT_LT(Largest(*curve, [](auto p) { return std::hypot(p.x / 30, p.y / 20) - 1; }), 0.1);
    if (!curve->IsPeriodic() || curve->Start() != 0) {
      EXPECT_AT(curve->StartPoint(), points.front());
    }
    if (!alongTangents) return;
    EXPECT_AT(curve->DerivativeAt(curve->Start()).GetNormalized(), tangents.front());
    EXPECT_AT(curve->DerivativeAt(curve->End()).GetNormalized(), tangents.back());
  }

  Points points;
  std::vector<Dtk_dir> tangents;
  std::vector<double> params;
};

TEST(ThroughPoints, EveryWayPassesItsPointsAlongItsTangents) {
  for (const int count : {4, 9, 50, 51, 68}) {
    const OnEllipse on(count, count < 9 ? 1.5 : 4);
    on.ExpectPassed(CDtk_PiecewiseCubic(on.points, on.tangents), true);
    on.ExpectPassed(CDtk_PiecewiseCubic(on.points, on.tangents, on.params), true);
    for (const int order : {3, 4, 5}) {
      SCOPED_TRACE(testing::PrintToString(std::pair(count, order)));
      const int lowered = std::min(order, count);
      const CDtk_Collocation where = CDtk_AveragedKnots(on.params, lowered, false);
      on.ExpectPassed(CDtk_Interpolate(on.points, order), false);
      on.ExpectPassed(CDtk_Interpolate(on.WithPlaces(), order, on.Ends()), true);
      on.ExpectPassed(CDtk_InterpolateOnKnots(on.points, where), false);
      on.ExpectPassed(CDtk_InterpolateWithKnots(on.points, order, where.knots), false);
      EXPECT_AT(CDtk_InterpolateAtParams({on.points, on.params}, order)->PointAt(on.params[2]),
                on.points[2]);
      on.ExpectPassed(CDtk2d_CNurbs::Interpolate(InPlane(on.points), order)->Make3d(), false);
      const CDtk2d_CNurbs::EndTangents ends{InPlane(on.tangents[0]), InPlane(on.tangents.back())};
      on.ExpectPassed(CDtk2d_CNurbs::Interpolate(InPlane(on.WithPlaces()), order, ends)->Make3d(),
                      true);
    }
  }
  const OnEllipse few(3, 1);
  few.ExpectPassed(CDtk_InterpolateAtParams({few.points, few.params}, 4, few.Ends()), true);
}

TEST(ThroughPoints, RingsPassEachPointOnce) {
  for (const int count : {9, 12, 61}) {
    for (const int order : {3, 4}) {
      SCOPED_TRACE(testing::PrintToString(std::pair(count, order)));
      OnEllipse on(count, kTwoPi);
      on.points.pop_back();
      on.params.pop_back();
      on.ExpectPassed(CDtk_Interpolate(on.points, order, {}, true), false);
      on.ExpectPassed(CDtk2d_CNurbs::Interpolate(InPlane(on.points), order, {}, true)->Make3d(),
                      false);
      const auto atParams = CDtk_InterpolateAtParams({on.points, on.params}, order, {}, true);
      EXPECT_TRUE(atParams->IsPeriodic());
      for (const size_t i : {0, 5}) EXPECT_AT(atParams->PointAt(on.params[i]), on.points[i]);
    }
  }
}

TEST(ThroughPoints, LongListsBecomePolesAndBadOnesNothing) {
  for (const int count : {70, 71}) {
    const Points points = OnEllipse(count, 4).points;
    const auto curve = CDtk_Interpolate(points, 4);
    EXPECT_EQ(LargestDistance(points, *curve) < 1e-6, count == 70);
    EXPECT_EQ(curve->GetPole(30) == points[30], count == 71);
  }
  for (const Points& points : {Points{}, {kX}, {kX, kY, kY, kZ}, {kX, {NAN, 0, 0}, kZ}}) {
    EXPECT_FALSE(CDtk_Interpolate(points, 4));
    EXPECT_FALSE(CDtk2d_CNurbs::Interpolate(InPlane(points), 4));
  }
  EXPECT_FALSE(CDtk_Interpolate({kX, kY}, 4, {}, true));
}

TEST(ThroughPoints, ASingularSystemGetsASecondTry) {
  const OnEllipse on(6, 2);
  const CDtk_Collocation crowded{4, false, {0, 0, 0, 0, 8, 9, 10, 10, 10, 10}, {0, 1, 2, 3, 4, 10}};
  EXPECT_FALSE(CDtk_InterpolatePoints3dNoTangent({on.points}, crowded));
  const auto curve = CDtk_InterpolateOnKnots(on.points, crowded);
  EXPECT_LT(LargestDistance(on.points, *curve), 1e-6);
  EXPECT_EQ(curve->End(), 10);
}

TEST(ThroughPoints, UnevenPointsDontMakeTheCurveSwingOut) {
  RandomCurves random;
  for (int i = 0; i < 100; ++i) {
    Points points;
    for (double t = 0; t < 6; t += std::pow(10, random.Number(-1.5, 0)))
      points.push_back({30 * std::cos(t), 20 * std::sin(t), 0});
    const auto ring = CDtk_Interpolate(points, 3 + i % 2, {}, true);
    EXPECT_LT(ring->GetLength(0.01), 2 * 159) << i;  // twice round the ellipse
  }
}

TEST(ThroughPoints, WeightsGiveAConicBack) {
  const auto quarter = QuarterCircle<CDtk3d_CNurbs>();
  const CDtk_Collocation where{3, false, {0, 0, 0, 1, 1, 1}, {0, 0.3, 1}};
  const Points points{kX, quarter.PointAt(0.3), kY};
  EXPECT_AT(CDtk_InterpolatePoints3dNoTangent({points, {1, std::sqrt(0.5), 1}}, where)->at(1),
            kX + kY);
  const auto both = CDtk_InterpolatePoints3d({points, {1, quarter.WeightAt(0.3), 1}}, where, {},
                                             CDtk_Shortcut::kNo);
  EXPECT_AT(both->points[1], kX + kY);
  EXPECT_NEAR(both->weights[1], std::sqrt(0.5), 1e-12);

  const Points row{{}, kX, 4 * kX};
  ExpectNumbers(*CDtkTools_ParametrizePoints(row, false), {0, 1 / (1 + std::sqrt(3)), 1});
  ExpectNumbers(*CDtkTools_ParametrizePoints(row, true), {0, 0.125, 0.5});
}

TEST(ThroughPoints, ArcsAndBlendsCanBeCircles) {
  const CurvePtr arcs[] = {
      CDtk_ThreePointArc(kX, kX + kY, kY),
      CDtk_TangentArc({kX, kY}, {kY, -kX}, {}),
      CDtk_TangentArc({kX, kY}, {-kX, -kY}, {}),
      CDtk_RationalBlend({kX, kY}, {-kX, kY}),
      CDtk_RationalBlend({kX, kY, 1, std::sqrt(2)}, {kY, {}}),
      CDtk_NurbsOnRange(QuarterCircle<CDtk3d_CNurbs>().Shape().Tables(), 0, 0.5)};
  for (const CurvePtr& arc : arcs) {
    ASSERT_TRUE(arc);
    EXPECT_LT(Largest(*arc, [](auto p) { return p.Norm() - 1; }), 1e-9);
    EXPECT_AT(arc->DerivativeAt(0).GetNormalized(), kY);
  }
  const auto bent = CDtk_TangentArc({kX, kY}, {2 * kY, {-0.6, 0.8, 0}}, {});
  EXPECT_AT(bent->EndPoint(), 2 * kY);
  EXPECT_AT(bent->DerivativeAt(bent->End()).GetNormalized(), {-0.6, 0.8, 0});
}

TEST(SimplestCurve, IsALineAnArcOrANurbsCurve) {
  Points dented = PointsOnArc(10, 4, 10);
  dented[5].z = 1e-4;
  const struct {
    Points points;
    CDtk3d_Kind kind;
  } cases[] = {{{{}, kX, 5 * kX}, CDtk3d_Kind::kLine},
               {{{}, kX, 2 * kX, 3 * kX, {}}, CDtk3d_Kind::kCNurbs},
               {{{}, 5 * kX, 2 * kX}, CDtk3d_Kind::kCNurbs},
               {PointsOnArc(10, 4, 10), CDtk3d_Kind::kCircle},
               {PointsOnArc(10, kTwoPi, 10), CDtk3d_Kind::kCircle},
               {PointsOnArc(10, 4, 7), CDtk3d_Kind::kCNurbs},
               {PointsOnArc(10, 9, 12), CDtk3d_Kind::kCNurbs},
               {dented, CDtk3d_Kind::kCNurbs}};
  for (const auto& [points, kind] : cases) {
    const CurvePtr curves[] = {
        CDtk3d_Curve::MakeThroughPoints(points, std::vector<Dtk_dir>(points.size()), true),
        CDtk3d_Curve::MakeThroughPointsWithEndTangents(points, 4, true, {}, {})};
    for (const CurvePtr& curve : curves) {
      ASSERT_TRUE(curve);
      EXPECT_EQ(curve->Kind(), kind);
      EXPECT_LT(LargestDistance(points, *curve), 1e-6);
      EXPECT_AT(curve->EndPoint(), points.back());
    }
  }
  EXPECT_EQ(CDtk2d_Curve::MakeThroughPoints(InPlane(cases[0].points), true)->Kind(),
            CDtk2d_Kind::kLine);
  EXPECT_EQ(CDtk2d_Curve::MakeThroughPoints(InPlane(cases[1].points), true)->Kind(),
            CDtk2d_Kind::kPolygon);
  EXPECT_FALSE(CDtk3d_Curve::MakeThroughPoints(Points{kX, kX}, std::vector{kY, kY}, true));
}

TEST(SimplestCurve, PassesAllPointsWhicheverTangentsAreMissing) {
  for (const double sweep : {4.0, kTwoPi}) {
    SCOPED_TRACE(sweep);
    const OnEllipse on(11, sweep), many(80, sweep);
    std::vector<Dtk_dir> tangents = on.tangents;
    tangents[0] *= 50;
    on.ExpectPassed(CDtk3d_Curve::MakeThroughPoints(on.points, tangents, true), true);
    tangents[4] = {};
    on.ExpectPassed(CDtk3d_Curve::MakeThroughPoints(on.points, tangents, true), true);
    tangents[0] = {};
    const CurvePtr free = CDtk3d_Curve::MakeThroughPoints(on.points, tangents, true);
    on.ExpectPassed(free, false);
    EXPECT_AT(free->StartPoint(), on.points[0]);
    on.ExpectPassed(CDtk3d_Curve::MakeThroughPointsWithEndTangents(
                        on.WithPlaces(), 4, true, on.tangents[0], on.tangents.back()),
                    true);

    const CurvePtr near = CDtk3d_Curve::MakeThroughPoints(many.points, many.tangents, true);
    many.ExpectPassed(near, sweep == kTwoPi, 0.01);
    EXPECT_LT(near->As<CDtk3d_CNurbs>()->PoleCount(), 80);
    many.ExpectPassed(CDtk3d_Curve::MakeThroughPoints(many.points, many.tangents, true, false),
                      true);
  }
}

TEST(Approximation, OfAnyCurveKeepsItsParameters) {
  for (const auto& row : ConicRowsInSpace()) {
    const auto cubic = row.curve->ApproximateNurbs(1e-3);
    ASSERT_TRUE(cubic) << row.name;
    EXPECT_FALSE(cubic->HasOffset());
    EXPECT_LT(DeviationFrom<CDtk3d_Curve>(*cubic, *row.curve), 1e-3) << row.name;
  }
  EXPECT_FALSE(CDtk3d_CNurbs().ApproximateNurbs(0.01));
  EXPECT_FALSE(CDtk3d_Line({}, kX).ApproximateNurbs(0.01));
}

TEST(Approximation, HasTheCornersOfTheCurve) {
  auto bracket = CurveOf<CDtk3d_CNurbs>(2, {{0, 0, 0}, {100, 0, 0}, {100, 50, 0}});
  EXPECT_LT(DeviationFrom<CDtk3d_Curve>(*bracket.ApproximateNurbs(0.01), bracket), 0.01);
  bracket.SetOffset(20, kZ);  // it jumps there
  const auto beside = bracket.ApproximateOffset(0.01);
  ASSERT_TRUE(beside);
  EXPECT_LT(DeviationFrom<CDtk3d_Curve>(*beside, bracket), 0.01);
}

TEST(Approximation, EndsAlsoWhereNoCubicIsCloseEnough) {
  auto wave = Wave<CDtk3d_CNurbs>();
  wave.SetOffset(0.5, kZ);
  const auto closest = wave.ApproximateOffset(0);
  EXPECT_LT(DeviationFrom<CDtk3d_Curve>(*closest, wave), 1e-6);
  EXPECT_LT(closest->PoleCount(), 30'000);
}

TEST(Approximation, OfManyPointsHasFewPolesAndTellsItsTrueError) {
  const Points points = PointsOnArc(10, 0.9 * kTwoPi, 200);
  const struct {
    CDtk_ApproximationGoal goal;
    double error;
    int poles;
  } cases[] = {{{}, 0.0044, 21},
               {{.smoothing = 0}, 0.001, 34},
               {{.smoothing = 2}, 0.005, 24},
               {{.degree = 2}, 0.005, 30},
               {{.degree = 4, .smoothing = 3}, 0.005, 50},
               {{.degree = 5}, 0.005, 40},
               {{.rational = true, .tolerance = 1e-4}, 0.003, 21}};
  for (const auto& [goal, error, poles] : cases) {
    const auto [curve, maxError] = CDtk_ApproximatePoints(points, goal);
    SCOPED_TRACE(testing::PrintToString(std::tuple(goal.degree, goal.smoothing, goal.rational)));
    ASSERT_TRUE(curve);
    EXPECT_LT(maxError, error);
    EXPECT_LE(curve->PoleCount(), poles);
    EXPECT_EQ(curve->IsRational(), goal.rational);
    EXPECT_NEAR(LargestDistance(points, *curve), maxError, 1e-6);
    EXPECT_AT(curve->EndPoint(), points.back());
  }
  for (const Points& none : {Points{}, {kX}, {kX, kX, kX}, {kX, {NAN, 0, 0}, kY}}) {
    const CDtk_Approximation nothing = CDtk_ApproximatePoints(none);
    EXPECT_TRUE(!nothing.curve && nothing.maxError == 1);
  }
}

TEST(Approximation, SmoothingLeavesASmoothCurveAsItIs) {
  const auto wave = CurveOf<CDtk3d_CNurbs>(4, kWave, {0, 0, 0, 0, 0.2, 0.7, 1, 1, 1, 1});
  const auto pieces = wave.Refined(CDtk_MakeKnotsFromBreaks(3, 0, std::vector{0.0, 0.2, 0.7, 1.0}));
  for (const auto& [smooth, poles] :
       {std::pair{&CDtk_MakeBezierChainC1, 8u}, {&CDtk_MakeBezierChainC2, 6u}}) {
    CDtk_BezierChain chain{3, pieces->Shape().Tables().poles, {}};
    ASSERT_TRUE(smooth(chain));
    EXPECT_EQ(chain.poles.size(), poles);
    EXPECT_LT(DeviationFrom(CurveOf<CDtk3d_CNurbs>(4, chain.poles, chain.knots), wave), 1e-9);

    chain = {3, {{}, kX, kY, kY, kY, kZ, 2 * kZ}, {}};  // a joint without legs
    ASSERT_TRUE(smooth(chain));
    EXPECT_EQ(chain.knots[4], 0.5);
  }
}

}  // namespace

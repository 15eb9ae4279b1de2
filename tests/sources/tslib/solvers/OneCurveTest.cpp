/*
 * Checks the global point and property solvers on single curves, along with the cache of spans and
 * the debug output. Random curves are judged by sampling: zeros must match in place, and no sample
 * may beat a best value. Curves with simple equations, such as parabolas, cubics and circles, are
 * judged by geometry worked out by hand. Most solves run over the whole domain and are reduced to
 * parameters or to a best value before comparison.
 */
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCurveCache.h"
#include "tests/sources/tslib/Listening.h"
#include "tests/sources/tslib/solvers/SolverShapes.h"

namespace {

using namespace solver_shapes;
using enum IwProperty;
using OneCurve = Shapes;

constexpr int kCurves = 200;

TEST_F(OneCurve, FeetAndExtremeDistancesAreThoseOfASampling) {
  for (int i = 0; i < kCurves; ++i) {
    SCOPED_TRACE(i);
    const IwBSplinePtr curve = Random(i, i % 4 < 2);
    const V point = Point();
    const auto solve = [&](IwSolveMode mode) {
      return curve->GlobalPointSolve(kWhole, point, {mode, kTolerance, {}, {}, {}, true});
    };
    // At a foot the tangent is square to the line towards the point, so the feet are the zeros of
    // this product.
    auto feet =
        SampledZeros([&](double t) { return Tangent(*curve, t).Dot(At(*curve, t) - point); });
    ExpectSame(Parameters(solve(kStationary)), feet);
    // The extreme distances may also lie at the ends, which need not be feet. They are added only
    // now because the stationary solutions above were compared without them.
    feet.insert(feet.end(), {0, 1});
    IwExtent1d distances;
    for (double t : feet) distances.AddValue(At(*curve, t).DistanceTo(point));
    EXPECT_NEAR(Best(solve(kMinimum)), distances.min, 1e-9);
    EXPECT_NEAR(Best(solve(kMaximum)), distances.max, 1e-9);
    // Distance varies continuously along the curve, so the value midway between least and greatest
    // is reached somewhere and a solution must exist.
    const IwSolutions middle =
        curve->GlobalPointSolve(kWhole, point, {kAtDistance, kTolerance, distances.GetMid()});
    EXPECT_NEAR(Best(middle), distances.GetMid(), 1e-9);
  }
}

TEST_F(OneCurve, ZerosOfPropertiesAreThoseOfASampling) {
  const V normal{0.6, 0.8, 0};
  for (int i = 0; i < kCurves; ++i) {
    SCOPED_TRACE(i);
    const IwBSplinePtr curve = Random(i, i % 4 < 2);
    const auto solve = [&](IwProperty property, double value) {
      return Parameters(
          curve->GlobalPropertySolve(kWhole, {property, kTolerance, value, {normal}}));
    };
    ExpectSame(solve(kTangentPerpendicular, 0),
               SampledZeros([&](double t) { return Tangent(*curve, t).Dot(normal); }));
    ExpectSame(solve(kSpeed, 200),
               SampledZeros([&](double t) { return Tangent(*curve, t).Length() - 200; }));
    // The value is added to the dot product with the normal, so -70 asks for the points where that
    // product is 70.
    ExpectSame(solve(kPlaneCrossing, -70),
               SampledZeros([&](double t) { return At(*curve, t).Dot(normal) - 70; }));
  }
}

// Samples nine measures and expects the solver's best to be at least as good. Measures to be made
// as large as possible are turned into ones to be made small, by reciprocal or by sign, so that
// one minimum serves for them too.
TEST_F(OneCurve, NoSampleBeatsTheBestValueOfAProperty) {
  const IwReference axis{{0, 0, 1}, {50, 50, 0}, {1, 0, 0}};
  for (int i = 0; i < kCurves; ++i) {
    const IwBSplinePtr curve = Random(i, false);
    std::map<IwProperty, double> least;
    for (double t : Steps(kWhole, 500)) {
      const IwJet jet = Must(IwEvaluateJet(*curve, t, 2));
      // Here speed is the squared length of the derivative. The radius below is squared as well:
      // |d1|^6 over the squared cross product.
      const double speed = jet.d1.LengthSquared();
      const double radius = std::pow(speed, 3) / jet.d1.CrossProduct(jet.d2).LengthSquared();
      const double x = jet.point.x - 50, y = jet.point.y - 50, angle = std::atan2(y, x);
      // The signed angle runs from minus half a turn to half a turn, whereas the plain one is
      // shifted to lie between 0 and a full turn, so their least values can lie at different
      // points.
      for (auto [property, value] : {std::pair{kLeastSpeed, speed},
                                     {kGreatestSpeed, 1 / speed},
                                     {kLeastRadius, radius},
                                     {kGreatestRadius, 1 / radius},
                                     {kLeastElevation, std::atan(std::abs(x / y))},
                                     {kLeastSignedAngle, angle},
                                     {kLeastAngle, angle < 0 ? angle + 2 * kIwPi : angle},
                                     {kNearestToAxis, std::hypot(x, y)},
                                     {kFarthestFromAxis, -std::hypot(x, y)}}) {
        least[property] = least.contains(property) ? std::min(least[property], value) : value;
      }
    }
    for (auto [property, value] : least) {
      const double best = Best(curve->GlobalPropertySolve(kWhole, {property, 1e-12, {}, axis}));
      // The solver gives the farthest distance as a positive number while the samples hold it
      // negated, so its sign is turned before comparing.
      EXPECT_LE(property == kFarthestFromAxis ? -best : best, value + 1e-9 * std::abs(value))
          << "curve " << i << ", property " << static_cast<int>(property);
    }
  }
}

TEST_F(OneCurve, PropertiesHoldWhereGeometrySays) {
  // (x, x^2) and (x, x^3) for x = 3t - 1.
  const IwBSplinePtr parabola = Bezier({{-1, 1, 0}, {0.5, -2, 0}, {2, 4, 0}});
  const IwBSplinePtr cubic = Bezier({{-1, -1, 0}, {0, 2, 0}, {1, -4, 0}, {2, 8, 0}});
  // Here x and z are both (3t - 1)^2 while y is 2t, so the extremes in x and z fall at t = 1/3.
  const IwBSplinePtr upright = Bezier({{1, 0, 1}, {-2, 1, -2}, {4, 2, 4}});
  const double diagonal = std::sqrt(0.5);
  // The expected places are given in x. At x = 0.5 the parabola has radius (1 + 1)^1.5 / 2 =
  // sqrt(2), its tangent passes through (0, -0.25), and its squared distance from the axis is 0.25
  // + 0.0625 = 0.3125. It lies above y = 0.25 in two ranges, which start at -1 and 0.5.
  const struct {
    const IwCurve& curve;
    IwPropertyQuestion question;
    std::vector<double> x;
  } rows[] = {
      {*cubic, {kInflection}, {0}},
      {*parabola, {kRadius, 0, std::sqrt(2)}, {-0.5, 0.5}},
      {*parabola, {kTangentParallel, 0, {}, {{diagonal, diagonal, 0}}}, {0.5}},
      {*parabola, {kNormalPerpendicular, 0, {}, {{diagonal, diagonal, 0}}}, {0.5}},
      {*parabola, {kNormalAcrossPoint, 0, {}, {{}, {0, -0.25, 0}}}, {-0.5, 0.5}},
      {*upright, {kExtremeX}, {0}},
      {*parabola, {kExtremeY}, {0}},
      {*upright, {kExtremeZ}, {0}},
      {*parabola, {kExtremeCoordinate}, {0}},
      {*parabola, {kAbovePlane, 0, -0.25, {{0, 1, 0}}}, {-1, 0.5}},
      {*parabola, {kPlaneCrossing, 0, -1e-4, {{0, 1, 0}}}, {-0.01, 0.01}},
      {*parabola, {kPlaneCrossing, 0, 0, {{0, 1, 0}}}, {0}},
      {*parabola, {kDistanceFromAxis, 0, std::sqrt(0.3125), {{0, 0, 1}}}, {-0.5, 0.5}},
      {*parabola, {kThroughPoint, 0, {}, {{}, {1.5, 2.25, 0}}}, {1.5}},
  };
  // Each row is copied, so that its tolerance can be set and its x turned into parameters by t =
  // (x + 1) / 3.
  for (auto [curve, question, x] : rows) {
    SCOPED_TRACE(static_cast<int>(question.property));
    question.tolerance = kTolerance;
    for (double& t : x) t = (t + 1) / 3;
    ExpectSame(Parameters(curve.GlobalPropertySolve(kWhole, question)), x, 1e-6);
  }
  // A radius has to be asked for with a value, and without one the question is refused.
  EXPECT_EQ(parabola->GlobalPropertySolve(kWhole, {kRadius}).status, kNoObject);
}

TEST_F(OneCurve, ACurveMayTurnBackTwiceBesideTheAxis) {
  // y = -x^2 / 10, seen from 0.001 above its top. The least angle is that of the left tangent.
  const IwBSplinePtr arch = Bezier({{-10.5, -11.025, 0}, {-0.25, 10.5, 0}, {10, -10, 0}});
  // Seen from there, the left tangent touches at x = -0.1, where y is -0.001. That is a drop of
  // 0.002 over 0.1, hence the slope of 0.02. The curve turns back there and again at x = 0.1, so
  // both turns lie close together.
  const IwReference axis{{0, 0, 1}, {0, 0.001, 0}, {1, 0, 0}};
  EXPECT_NEAR(Best(arch->GlobalPropertySolve(kWhole, {kLeastAngle, 1e-12, {}, axis})),
              kIwPi + std::atan(0.02), 1e-9);
}

TEST_F(OneCurve, ACornerIsAsGoodAsItsBetterSide) {
  // At the corner the speed is 2 * 500 = 1000 from the left and 2 * 1000 = 2000 from the right.
  // The answer is the reciprocal of its square, 1 / 4e6, and is found only if the right side is
  // looked at too.
  const IwBSplinePtr corner = Must(IwBSplineCurve::CreateFromData(
      &context, BezierChain(2, {{}, {500, 0, 0}, {1000, 0, 0}, {1000, 1000, 0}, {1000, 1500, 0}},
                            {0, 1, 2})));
  EXPECT_NEAR(Best(corner->GlobalPropertySolve({0, 2}, {kGreatestSpeed, 1e-12})), 1 / 4e6, 1e-12);
}

TEST_F(OneCurve, WhatLiesInAPlaneIsOneRange) {
  const IwBSplinePtr level = Bezier({{-1, 0, 0}, {0, 0, 3}, {1, 0, -4}, {2, 0, 8}});
  // Five poles of degree 2 make three spans. The middle one depends only on the three poles with y
  // = 0, so it lies in the plane from 1/3 to 2/3.
  const IwBSplinePtr landing =
      Spline(2, {{0, 90, 0}, {20, 0, 0}, {40, 0, 0}, {60, 0, 0}, {90, 50, 0}});
  for (const auto& [curve, common] :
       {std::pair<const IwCurve&, IwExtent1d>{*level, kWhole}, {*landing, {1 / 3., 2 / 3.}}}) {
    const IwSolutions found =
        curve.GlobalPropertySolve(kWhole, {kPlaneCrossing, kTolerance, 0, {{0, 1, 0}}});
    ASSERT_EQ(found->size(), 1u);
    EXPECT_NEAR((*found)[0].start.parameters[0], common.min, 1e-12);
    EXPECT_NEAR((*found)[0].Last().parameters[0], common.max, 1e-12);
  }
}

TEST_F(OneCurve, ModesMeasureFromAPointToACircle) {
  const IwBSplinePtr circle = Arc({10, 3, 0}, 5);
  const V x{1, 0, 0}, z{0, 0, 1};
  // The circle meets the x axis at 6 and 14. From x = 8 a ray only looks ahead and finds 14, 6
  // away, while the mode along a direction also looks back and finds -2. From x = 13 the crossings
  // are 1 and 7 away, with the height ignored. The point (16, 11) is 10 from the centre, so its
  // distances are 10 - 5 and 10 + 5.
  const struct {
    IwSolveMode mode;
    V point;
    IwReference reference;
    double best;
  } rows[] = {
      {kWithinTolerance, {6, 0, 0}, {}, 0},
      {kRayHit, {}, {x}, 6},
      {kRayHit, {8, 0, 0}, {x}, 6},
      {kAlongDirection, {8, 0, 0}, {x}, -2},
      {kPlaneSigned, {13, 0, 7}, {z, {}, x}, -7},
      {kPlaneNearest, {13, 0, 7}, {z, {}, x}, 1},
      {kPlaneFarthest, {13, 0, 7}, {z, {}, x}, 7},
      {kLineNearest, {16, 11, 7}, {z}, 5},
      {kLineFarthest, {16, 11, 7}, {z}, 15},
      {kRotationAngle, {0, -6, 0}, {z, {}, x}, kIwPi / 2},
  };
  for (const auto& [mode, point, reference, best] : rows) {
    EXPECT_NEAR(
        Best(circle->GlobalPointSolve(kWhole, point, {mode, kTolerance, {}, {}, reference})), best,
        1e-7)
        << static_cast<int>(mode);
  }
  // Seen from its centre the whole circle is equally far, so the answers must merge into one range
  // over the full domain.
  const IwSolutions all =
      circle->GlobalPointSolve(kWhole, {10, 3, 0}, {kMaximum, kTolerance, {}, {}, {}, true});
  ASSERT_EQ(all->size(), 1u);
  EXPECT_EQ((*all)[0].Last().parameters[0] - (*all)[0].start.parameters[0], 1);
  // A distance mode without a distance and a ray without a direction are both refused, each with
  // its own status.
  EXPECT_EQ(circle->GlobalPointSolve(kWhole, {}, {kAtDistance}).status, kNoObject);
  EXPECT_EQ(circle->GlobalPointSolve(kWhole, {}, {kRayHit, 0, {}, {}, IwReference{}}).status,
            kDegenerate);
}

TEST_F(OneCurve, TheNearestPointMayLieInASlightKink) {
  // At the kink the product of tangent and offset jumps from -0.5 to 0.1, taking tangents with x =
  // 1, without passing through zero. A search for feet inside the pieces alone would miss the
  // nearest point.
  const IwBSplinePtr roof =
      Spline(1, {{-20, -0.3, 0}, {-10, -0.1, 0}, {0, 0, 0}, {10, -0.02, 0}, {20, -0.1, 0}});
  EXPECT_NEAR(Best(roof->GlobalPointSolve(kWhole, {0, 50, 0}, {kMinimum, kTolerance})), 50, 1e-9);
}

TEST_F(OneCurve, ACacheCoversItsIntervalWithFlatSpans) {
  // Two inner knots lie only 1e-13 apart, which must not yield a span of its own that breaks the
  // chain.
  IwBSplineData data{3,
                     3,
                     {{{0, 0, 0}, {1, 4, 0}, {2, -3, 0}, {5, 5, 1}, {7, 0, 0}, {9, 9, 0}}},
                     {{0, 0.5, 0.5 + 1e-13, 1}, {4, 1, 1, 4}}};
  const IwBSplinePtr curve = Must(IwBSplineCurve::CreateFromData(&context, data));
  IwCurveCache cache(nullptr, *curve, {0.1, 1}, {.useContinuity = true, .degrees = 15});
  ASSERT_EQ(cache.Build(), kSuccess);
  double reached = 0.1;
  for (size_t i = 0; i < cache.GetSpanCount(); ++i) {
    const auto [start, end] = cache.GetSpan(i).GetInterval();
    // Each span has to begin where the one before ended. The exchange hands back the old end and
    // stores the new one for the next round.
    EXPECT_NEAR(std::exchange(reached, end), start, 1e-12);
    EXPECT_LE(IwDegrees(*Tangent(*curve, start).AngleBetween(Tangent(*curve, end))), 15);
  }
  EXPECT_EQ(reached, 1);
  EXPECT_EQ(cache.GetSpan(cache.GetSpanCount() - 1).endContinuity, IwContinuityType::kNone);
  // Without any limit on the spans there is nothing to build by, so the cache refuses.
  EXPECT_EQ(IwCurveCache(nullptr, *curve, kWhole, {}).Build(), kDegenerate);

  // A span that is kept for being short still knows how far it turns.
  const IwBSplinePtr hook = Bezier({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
  // With a minimum fraction of 1 the whole curve counts as too short to split, although it turns
  // from +x to -x, which is 180 degrees.
  IwCurveCache coarse(nullptr, *hook, kWhole, {.degrees = 15, .minimumFraction = 1});
  ASSERT_EQ(coarse.Build(), kSuccess);
  EXPECT_NEAR(coarse.GetSpan(0).degrees, 180, 1e-9);

  const IwBSplinePtr corner = Spline(1, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}});
  // The knots at 0.25 and 0.75 lie within straight runs and need no vertex, but the corner at 0.5
  // does.
  EXPECT_EQ(Must(corner->Tessellate(kWhole, {0, 10, 1})).parameters, (std::vector{0.0, 0.5, 1.0}));
}

TEST_F(OneCurve, ACurveAndItsCacheShowThemselves) {
  const Listening listening;
  IwVector3dAttribute red(&context, 100, {1, 0, 0});
  // These poles give (t, t^2, t^3), so the second derivative at 0 is (0, 2, 0), and its drawing
  // ends there because the curve starts at the origin.
  const auto cubic = Bezier({{0, 0, 0}, {1 / 3., 0, 0}, {2 / 3., 1 / 3., 0}, {1, 1, 1}});
  cubic->DebugDrawDerivatives(0, 2);
  ASSERT_EQ(Listening::drawings.size(), 3u);
  EXPECT_LT(Listening::drawings[2].back().DistanceTo({0, 2, 0}), 1e-12);
  // Drawings pile up until cleared, and the counts below rely on an empty list.
  Listening::drawings.clear();
  cubic->DebugDrawWithKnots();
  ASSERT_EQ(Listening::drawings.size(), 3u);
  EXPECT_EQ(Listening::drawings[2], std::vector({V{1, 1, 1}}));

  cubic->AddAttribute(red);
  cubic->DebugDraw();
  // The vector held by the attribute comes back here, which shows that drawing took it from the
  // curve.
  EXPECT_EQ(IwDebugGetPoint(), V(1, 0, 0));

  const auto segment = Bezier({{0, 0, 0}, {2, 0, 0}});
  const IwCacheLock<IwCurveCache> ofSegment = IwCurveCache::Of(*segment);
  // The copy is reached through the cache of the segment, so that lock is kept in scope for as
  // long as the line is used.
  const IwCurve& line = *ofSegment->GetAnalyticCopy();
  const IwCacheLock<IwCurveCache> cache = IwCurveCache::Of(line);
  cache->Dump();
  EXPECT_TRUE(Listening::dump.starts_with("IwCurveCache = "));
  EXPECT_NE(Listening::dump.find("   Span[0], CH=0.000000, Ang=0.000000, Dist=2.000000  Ivl=  "),
            std::string::npos);
  Listening::drawings.clear();
  cache->DebugShow();
  EXPECT_EQ(Listening::drawings.back(), std::vector({V{0, 0, 0}, V{2, 0, 0}}));
  Listening::dump.clear();
  line.Dump();
  EXPECT_TRUE(Listening::dump.starts_with("\n\nIwLine Dump - Point = "));
}

}  // namespace

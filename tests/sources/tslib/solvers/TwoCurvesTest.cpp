/*
 * Checks the solvers for pairs of curves against dense samplings, closed formulas and copies of
 * curve pieces. Most tests build curves with the shared fixture, run them through Solve or
 * Intersect, and compare the parameters and values that come back. The sampled tests work in both
 * directions: what the sampling finds must be among the solutions, and each solution must satisfy
 * the geometric condition itself. Later tests turn to overlaps, memory after an interruption, and
 * the derivatives that the numeric solvers rely on.
 */
#include "sources/tslib/base/IwCache.h"
#include "sources/tslib/base/IwMemory.h"
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/LeafSpan.h"
#include "sources/tslib/solvers/Overlaps.h"
#include "tests/sources/tslib/solvers/SolverShapes.h"

namespace {

using namespace solver_shapes;
using TwoCurves = Shapes;

constexpr int kPairs = 50;

IwSolutions Solve(const IwCurve& a, const IwCurve& b, IwSolveMode mode,
                  std::optional<double> value = {}, IwReference reference = {}) {
  return a.GlobalCurveSolve(kWhole, b, kWhole, {mode, kTolerance, value, {}, reference, true});
}

// Takes the natural intervals, so a piece cut from a curve is searched over its own range and not
// over 0 to 1.
IwSolutions Intersect(const IwCurve& a, const IwCurve& b) {
  return a.GlobalCurveIntersect(a.GetNaturalInterval(), b, b.GetNaturalInterval(), kTolerance);
}

std::vector<IwCurveSample> Samples(const IwCurve& curve, int count) {
  std::vector<IwCurveSample> samples;
  for (double t : Steps(kWhole, count)) samples.push_back(Must(curve.EvaluateSample(t)));
  return samples;
}

// The common zeros of two functions of a pair of samples: cells in which both change their sign are
// quartered down to 1e-9.
template <class F>
std::vector<IwParameterPair> SampledZeros(const IwCurve& a, const IwCurve& b, const F& f) {
  constexpr int kCount = 150;
  // p and q each point at two neighbouring samples, and i / 2 and i % 2 pair them into the four
  // corners of a cell. Zero within the range of both values makes the cell a candidate but is no
  // proof of a common zero. That is why the cell is divided further.
  const auto changes = [&](const IwCurveSample* p, const IwCurveSample* q) {
    IwExtent1d first, second;
    for (int i = 0; i < 4; ++i) {
      const IwVector2d values = f(p[i / 2], q[i % 2]);
      first.AddValue(values.x);
      second.AddValue(values.y);
    }
    return first.Contains(0) && second.Contains(0);
  };
  std::vector<IwParameterPair> zeros;
  const std::function<void(double, double, double)> refine = [&](double u, double v, double size) {
    const IwCurveSample p[] = {*a.EvaluateSample(u), *a.EvaluateSample(u + size)};
    const IwCurveSample q[] = {*b.EvaluateSample(v), *b.EvaluateSample(v + size)};
    const auto isHere = [&](IwParameterPair z) { return std::hypot(z.s - u, z.t - v) < 1e-5; };
    // A zero on the border of two cells shows up in both, so small cells near a recorded zero are
    // dropped. The test waits until the size is below 1e-6, which lets larger cells be searched in
    // full even if they also hold a zero already known.
    if (!changes(p, q) || (size < 1e-6 && std::ranges::any_of(zeros, isHere))) return;
    // Starting from 1/150, a cell is halved 23 times before its size falls below 1e-9. Its lower
    // corner then stands for the zero.
    if (size < 1e-9) return zeros.push_back({u, v});
    // The integer operations come first: i = 2 gives the offsets size / 2 and 0, and i = 3 gives
    // size / 2 for both.
    for (int i = 0; i < 4; ++i) refine(u + i / 2 * size / 2, v + i % 2 * size / 2, size / 2);
  };
  // The coarse pass reads entries 0 to kCount of both lists, so the curves are evaluated once per
  // sample and not once for each of the 22500 cells.
  const auto p = Samples(a, kCount), q = Samples(b, kCount);
  for (int i = 0; i < kCount; ++i) {
    for (int j = 0; j < kCount; ++j) {
      if (changes(&p[i], &q[j])) refine(1.0 * i / kCount, 1.0 * j / kCount, 1.0 / kCount);
    }
  }
  return zeros;
}

// The radius is the one within which SampledZeros treats two zeros as the same, so a count of 2
// means a solution reported twice.
size_t CountAt(const IwSolutions& solutions, IwParameterPair at) {
  return std::ranges::count_if(*solutions, [&](const IwSolution& s) {
    return std::hypot(s.start.Pair().s - at.s, s.start.Pair().t - at.t) < 1e-5;
  });
}

TEST_F(TwoCurves, EachCrossingOfASamplingIsFoundOnce) {
  for (int i = 0; i < kPairs; ++i) {
    // Halving the index for b runs through all four pairings of degrees: for i from 0 to 3 they
    // are 5 with 5, 3 with 5, 5 with 3, and 3 with 3.
    const IwBSplinePtr a = Random(i, true), b = Random(i / 2, true);
    const IwSolutions found = Intersect(*a, *b);
    for (const auto at : SampledZeros(*a, *b, [](const auto&p, const auto&q) {
           return IwVector2d{p.point.x - q.point.x, p.point.y - q.point.y};
         })) {
      EXPECT_EQ(CountAt(found, at), 1u) << i;
    }
    // The converse check: a solution that the sampling missed is accepted if the two curves really
    // meet there.
    for (const IwSolution& s : *found) {
      EXPECT_FALSE(s.IsRange()) << i;
      EXPECT_LT(At(*a, s.start.Pair().s).DistanceTo(At(*b, s.start.Pair().t)), kTolerance);
    }
    // At a common point the gap vanishes however it is measured, so the least distance and both
    // projected distances must be zero as well.
    if (!found->empty()) {
      EXPECT_LT(Best(Solve(*a, *b, kMinimum)), kTolerance) << i;
      for (IwSolveMode mode : {kLineNearest, kPlaneNearest}) {
        EXPECT_LT(Best(Solve(*a, *b, mode, {}, {{0, 0, 1}, {}, {1, 0, 0}})), kTolerance) << i;
      }
    }
  }
}

TEST_F(TwoCurves, DistancesAndCommonNormalsAreThoseOfASampling) {
  // These totals run over all pairs. A duplicate fails at once, while up to one percent of the
  // sampled normals may be absent from the solutions.
  double normals = 0, found = 0;
  for (int i = 0; i < kPairs; ++i) {
    const IwBSplinePtr a = Random(i, false), b = Random(i / 2, false);
    const IwSolutions stationary = Solve(*a, *b, kStationary);
    IwExtent1d distances;
    for (const auto at : SampledZeros(*a, *b, [&](const auto&p, const auto&q) {
           const V gap = p.point - q.point;
           // The function is called for every corner that SampledZeros visits, so the range of
           // distances is gathered along the way and includes the refined cells.
           distances.AddValue(gap.Length());
           // A distance is stationary where the gap is perpendicular to both tangents, which makes
           // both products zero.
           return IwVector2d{gap.Dot(p.derivative), gap.Dot(q.derivative)};
         })) {
      ++normals;
      found += CountAt(stationary, at);
      EXPECT_LE(CountAt(stationary, at), 1u) << i;
    }
    const auto gapOf = [&](const IwSolution& s) {
      return At(*a, s.start.Pair().s) - At(*b, s.start.Pair().t);
    };
    for (const IwSolution& s : *stationary) {
      EXPECT_NEAR(gapOf(s).Dot(Tangent(*a, s.start.Pair().s)), 0, kTolerance);
      EXPECT_NEAR(gapOf(s).Dot(Tangent(*b, s.start.Pair().t)), 0, kTolerance);
    }
    const IwSolutions least = Solve(*a, *b, kMinimum), most = Solve(*a, *b, kMaximum);
    // The solver may do better than the samples, so the bounds are one-sided. The gap recomputed
    // below from the reported parameters then rules out a value that is too good to be true. The
    // assertions also stop the test before an empty result is indexed.
    ASSERT_LE(Best(least), distances.min + 1e-9) << i;
    ASSERT_GE(Best(most), distances.max - 1e-9) << i;
    EXPECT_NEAR(gapOf((*least)[0]).Length(), Best(least), 1e-9);
    EXPECT_NEAR(gapOf((*most)[0]).Length(), Best(most), 1e-9);
  }
  EXPECT_GE(found, 0.99 * normals) << normals;
}

TEST_F(TwoCurves, NoSampleBeatsTheBestDistanceFromAnUnevenSegment) {
  const V view{0.6, 0, 0.8};
  for (int i = 0; i < 60; ++i) {
    const IwBSplinePtr curve = Random(i, false);
    // The two poles have weights 1 and 6, so equal steps of the parameter are not equal steps
    // along the segment.
    const IwBSplinePtr segment = Must(IwBSplineCurve::CreateFromData(
        &context, {3, 1, {{Point(), Point()}, {1, 6}}, {{0, 1}, {2, 2}}}));
    IwExtent1d distances, seen;
    for (const IwCurveSample& p : Samples(*curve, 80)) {
      for (const IwCurveSample& q : Samples(*segment, 40)) {
        distances.AddValue(p.point.DistanceTo(q.point));
        // As view has length 1, the length of the cross product is the distance between the points
        // as seen along view.
        seen.AddValue((q.point - p.point).CrossProduct(view).Length());
      }
    }
    // Each pair is solved in both orders, since exchanging the curves must not change the
    // distances.
    for (const auto& [a, b] :
         {std::pair<const IwCurve&, const IwCurve&>{*curve, *segment}, {*segment, *curve}}) {
      EXPECT_LE(Best(Solve(a, b, kMinimum)), distances.min + kTolerance) << i;
      EXPECT_GE(Best(Solve(a, b, kMaximum)), distances.max - kTolerance) << i;
      EXPECT_LE(Best(Solve(a, b, kLineNearest, {}, {view})), seen.min + kTolerance) << i;
      EXPECT_GE(Best(Solve(a, b, kLineFarthest, {}, {view})), seen.max - kTolerance) << i;
    }
  }
}

// The axis rises 45 degrees from the xy plane, so the half angle of 10 degrees grows to asin(sin
// 10 / cos 45), about 14.2 degrees, when the cone is projected along z.
TEST_F(TwoCurves, AConeIsWiderWhenSeenFromNearItsDirection) {
  const IwTangentCone cone{{{}, {1, 0, 1}}, 10};
  const V along = cone.Direction() / cone.Direction().Length(), side{0, 1, 0};
  double widest = 0;
  for (double turn : Steps({0, 2 * kIwPi}, 10000)) {
    // side and along x side are unit vectors perpendicular to the axis, so radial goes once round
    // it and tangent runs through the lines of the cone's surface. The axis projects onto x, which
    // lets atan2 measure the opening directly.
    const V radial = std::cos(turn) * side + std::sin(turn) * along.CrossProduct(side);
    const V tangent = along + std::tan(IwRadians(10)) * radial;
    widest = std::max(widest, IwDegrees(std::atan2(tangent.y, tangent.x)));
  }
  EXPECT_NEAR(cone.ProjectedOn({{}, {0, 0, 2}}).degrees, widest, 1e-5);
  // This axis is about 6.3 degrees from z, less than the half angle. The viewing direction lies
  // inside the cone, so its projection reaches all round.
  EXPECT_GE((IwTangentCone{{{}, {1, 0, 9}}, 10}.ProjectedOn({{}, {0, 0, 1}}).degrees), 90);
}

TEST_F(TwoCurves, ModesMeasureBetweenTwoCircles) {
  const IwBSplinePtr a = Arc({0, 0, 0}, 2), b = Arc({12, 3, 0}, 3), above = Arc({4, 1, 7}, 3);
  const V x{1, 0, 0}, z{0, 0, 1};
  const double apart = std::hypot(12, 3);
  // Points of a and b at the same y are nearest along x at y = 1.2, where the gap is 12 - 1.6 -
  // 2.4 = 8, and farthest apart at 12 + 1.6 + 2.4 = 16. Seen along z, the centres are the root of
  // 153 apart, and the radii add or take away 5. The least angle and the projected stationary
  // value belong to the tangent line that passes between the circles, hence the 5 in both
  // formulas.
  const struct {
    const IwCurve& other;
    IwSolveMode mode;
    IwReference reference;
    double best;
  } rows[] = {
      {*above, kRayHit, {z}, 7},
      {*above, kAlongDirection, {-z}, -7},
      {*b, kAlongDirection, {x}, 8},
      {*b, kRayHit, {x}, 8},
      {*b, kPlaneSigned, {z, {}, -x}, -16},
      {*b, kPlaneNearest, {z, {}, x}, 8},
      {*b, kPlaneFarthest, {z, {}, x}, 16},
      {*b, kLineNearest, {z}, apart - 5},
      {*b, kLineFarthest, {z}, apart + 5},
      {*above, kProjectedIntersect, {z}, 0},
      {*b, kLeastAngle, {z, {}, x}, std::atan2(3, 12) - std::asin(5 / apart)},
      {*b, kProjectedStationary, {z}, std::sqrt(apart * apart - 25)},
  };
  for (const auto& [other, mode, reference, best] : rows) {
    EXPECT_NEAR(Best(Solve(*a, other, mode, {}, reference)), best, 1e-6) << static_cast<int>(mode);
  }
  // The second circle lies above the first, so a ray pointing down misses it. That is a successful
  // solve with an empty result, not an error.
  EXPECT_TRUE(Must(Solve(*a, *above, kRayHit, {}, {-z})).empty());

  // Both centres lie 10 from the axis, a quarter turn apart; they touch when 5 apart.
  EXPECT_NEAR(
      Best(Solve(*Arc({10, 0, 0}, 2), *Arc({0, 10, 0}, 3), kRotationAngle, {}, {z, {}, {0, 1, 0}})),
      kIwPi / 2 - 2 * std::asin(0.25), 1e-6);

  // A circle of radius 5 touching both from outside has its centre 2 + 5 = 7 from one centre and 3
  // + 5 = 8 from the other. Two such points exist because 7 + 8 exceeds the distance of about
  // 12.4. The centre follows the two curve parameters in the solution.
  const IwSolutions circles = Solve(*a, *b, kTangentCircle, 5);
  ASSERT_EQ(circles->size(), 2u);
  for (const IwSolution& s : *circles) {
    const V centre{s.start.parameters[2], s.start.parameters[3], s.start.parameters[4]};
    EXPECT_NEAR(centre.Length(), 7, 1e-6);
    EXPECT_NEAR(centre.DistanceTo({12, 3, 0}), 8, 1e-6);
  }
  // This mode needs the radius as its value, and leaving it out is reported through the status.
  EXPECT_EQ(Solve(*a, *b, kTangentCircle).status, kNoObject);
  EXPECT_NEAR(Best(Solve(*Bezier({{-9, 0, 0}, {9, 0, 0}}), *Bezier({{0, -8, 1}, {0, 9, 1}}),
                         kAtDistance, 3)),
              3, 1e-6);
}

// From (5, 0) the tangent to the circle falls at asin(3 / 5), but from (9, 0) at only asin(3 / 9).
// The angle therefore has its minimum at the start of the stub, where no derivative need vanish.
TEST_F(TwoCurves, TheLeastAngleMayStartAtAnEndOfTheSecondCurve) {
  const IwBSplinePtr circle = Arc({}, 3), stub = Bezier({{5, 0, 0}, {9, 0, 0}});
  EXPECT_NEAR(Best(Solve(*circle, *stub, kLeastAngle, {}, {{0, 0, 1}, {}, {1, 0, 0}})),
              -std::asin(0.6), 1e-7);
}

TEST_F(TwoCurves, ALoopMeetsItselfOnce) {
  // (t^2 - 1, t^3 - t) from -1.2 to 1.2.
  const IwBSplinePtr loop =
      Bezier({{0.44, -0.528, 0}, {-1.48, 2.128, 0}, {-1.48, -2.128, 0}, {0.44, 0.528, 0}});
  // The curve passes the origin at t = -1 and t = 1, which map to (t + 1.2) / 2.4. The pair must
  // be listed once, not again with its parameters exchanged.
  const IwSolutions found = loop->GlobalSelfIntersect(kWhole, kTolerance);
  ExpectSame(Parameters(found, 0), {0.2 / 2.4});
  ExpectSame(Parameters(found, 1), {2.2 / 2.4});
  // The ends of this arc are 60 degrees apart, so it does not meet itself.
  EXPECT_TRUE(Must(Arc({}, 5, 0, 300)->GlobalSelfIntersect(kWhole, kTolerance)).empty());
}

TEST_F(TwoCurves, SharedPiecesGiveOneRangeAndSharedEndsOnePoint) {
  for (int i = 0; i < 10; ++i) {
    // The pieces are expected to keep the parameters of the curve they were cut from, so the
    // common extent can be compared with either of them. For the shared end at 0.5 the extent has
    // no length and a single point must come back.
    const IwBSplinePtr curve = Random(i, false);
    const auto piece = [&](double from, double to) {
      return Must(curve->CopyPiece(&context, {from, to}));
    };
    const struct {
      IwBSplinePtr a, b;
      IwExtent1d common;
    } rows[] = {{piece(0, 1), piece(1.0 / 3, 2.0 / 3), {1.0 / 3, 2.0 / 3}},
                {piece(0, 0.7), piece(0.3, 1), {0.3, 0.7}},
                {piece(0, 0.5), piece(0.5, 1), {0.5, 0.5}}};
    for (const auto& [a, b, common] : rows) {
      const IwSolutionArray found = Must(Intersect(*a, *b));
      ASSERT_EQ(found.size(), 1u) << i << " from " << common.min;
      EXPECT_EQ(found[0].IsRange(), common.GetLength() > 0);
      EXPECT_NEAR(found[0].start.Pair().t, common.min, 1e-9);
      EXPECT_NEAR(found[0].Last().Pair().s, common.max, 1e-9);
    }
  }
}

TEST_F(TwoCurves, APieceThatRunsBackIsOneRange) {
  for (int i = 0; i < 100; ++i) {
    const IwBSplinePtr curve = Random(i, true);
    const IwBSplinePtr piece = Must(curve->CopyPiece(&context, {0.3, 0.7}));
    ASSERT_TRUE(piece->Reverse(piece->GetNaturalInterval()));
    const IwSolutionArray found = Must(Intersect(*curve, *piece));
    // A random plane curve may also cross itself, which adds separate points, so only ranges are
    // counted. The assertion guards the dereference of the search below.
    ASSERT_EQ(std::ranges::count_if(found, &IwSolution::IsRange), 1) << i;
    const IwSolution& range = *std::ranges::find_if(found, &IwSolution::IsRange);
    // Although the piece was reversed, the range still rises along the first curve, from 0.3 to
    // 0.7.
    EXPECT_NEAR(range.start.Pair().s, 0.3, 1e-9);
    EXPECT_NEAR(range.end.Pair().s, 0.7, 1e-9);
  }
}

// Restricting a solver to an interval must give the same answers as cutting the curve there first,
// because both use the same parameters.
TEST_F(TwoCurves, PartsOfCurvesAnswerAsTheirCopiesDo) {
  constexpr IwExtent1d kFirst{0.13, 0.77};
  constexpr IwExtent1d kSecond{0.31, 0.94};
  for (int i = 0; i < 20; ++i) {
    const IwBSplinePtr a = Random(i, true);
    // Every fourth second curve leaves the plane, so pairs in space are covered too. Their
    // crossing lists may be empty, and these must agree as well.
    const IwBSplinePtr b = Random(i / 2, i % 4 < 3);
    const IwBSplinePtr aCut = Must(a->CopyPiece(&context, kFirst));
    const IwBSplinePtr bCut = Must(b->CopyPiece(&context, kSecond));
    ExpectSame(Parameters(a->GlobalCurveIntersect(kFirst, *b, kSecond, kTolerance)),
               Parameters(Intersect(*aCut, *bCut)));
    const IwPropertyQuestion level{IwProperty::kPlaneCrossing, kTolerance, -50, {{0, 1, 0}}};
    ExpectSame(Parameters(a->GlobalPropertySolve(kFirst, level)),
               Parameters(aCut->GlobalPropertySolve(kFirst, level)));
    const V point = Point();
    // The values are compared rather than the parameters, since two places can be equally near or
    // far.
    for (const IwSolveMode mode : {kMinimum, kMaximum}) {
      const IwQuestion question{mode, kTolerance};
      EXPECT_NEAR(Best(a->GlobalPointSolve(kFirst, point, question)),
                  Best(aCut->GlobalPointSolve(kFirst, point, question)), kTolerance);
      EXPECT_NEAR(Best(a->GlobalCurveSolve(kFirst, *b, kSecond, question)),
                  Best(aCut->GlobalCurveSolve(kFirst, *bCut, kSecond, question)), kTolerance);
    }
  }
}

TEST_F(TwoCurves, AnOverlapIsSplitWhereTheCurvesCross) {
  const IwBSplinePtr a = Spline(1, {{0, 0, 0}, {0.4, 0, 0}, {1, 0, 0}});
  // The line stays within the tolerance of a for its whole length but passes through it where
  // -3e-7 + 1e-6 t = 0, at t = 0.3.
  const IwBSplinePtr b = Bezier({{0, -3e-7, 0}, {1, 7e-7, 0}});
  const auto contacts = Must(a->FindEndOverlaps(kWhole, *b, kWhole, kTolerance));
  ASSERT_EQ(contacts.size(), 2u);
  // The crossing is so flat that an error of 1e-9 in height moves it by 1e-3 along t, hence the
  // loose bound.
  EXPECT_NEAR(contacts[0].end.Pair().t, 0.3, 1e-3);
  // The two parts must share exactly the same parameters at the joint, leaving neither a gap nor a
  // double stretch.
  EXPECT_EQ(contacts[1].start.parameters, contacts[0].end.parameters);
}

TEST_F(TwoCurves, AnOverlapBetweenTwoForksIsOneRange) {
  // Five corners put the knots at steps of 0.25. The paths run together from (0, 0) to (3, 1),
  // that is from 0.25 to 0.75, and the corner they share at 0.5 must not split the range.
  const IwBSplinePtr a = Spline(1, {{-1, 1, 0}, {0, 0, 0}, {2, 0, 0}, {3, 1, 0}, {4, 3, 0}});
  const IwBSplinePtr b = Spline(1, {{-1, -1, 0}, {0, 0, 0}, {2, 0, 0}, {3, 1, 0}, {4, -1, 0}});
  const IwSolutionArray found = Must(Intersect(*a, *b));
  ASSERT_EQ(found.size(), 1u);
  EXPECT_NEAR(found[0].start.Pair().s, 0.25, 1e-9);
  EXPECT_NEAR(found[0].Last().Pair().s, 0.75, 1e-9);
}

// All against one segment, by the parameters of the other curve: overlaps, and one crossing.
TEST_F(TwoCurves, ASharedStretchMayBeMetAgain) {
  const IwBSplinePtr segment = Spline(1, {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}});
  // Each leg of a path takes an equal share of its parameter. In the first row the last of four
  // legs crosses the segment halfway, at 0.75 + 0.125 = 0.875. The second row returns to the
  // segment on the last of five legs, and the third runs back over it, which must give two ranges
  // and not one.
  const struct {
    std::vector<V> corners;
    std::vector<IwExtent1d> overlaps;
    std::optional<double> crossing{};
  } rows[] = {
      {{{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {2, 1, 0}, {2, -1, 0}}, {{0, 0.25}}, 0.875},
      {{{0, 0, 0}, {3, 0, 0}, {4, 4, 0}, {-1, 4, 0}, {0, 0, 0}, {3, 0, 0}}, {{0, 0.2}, {0.8, 1}}},
      {{{0, 0, 0}, {3, 0, 0}, {0, 0, 0}}, {{0, 0.5}, {0.5, 1}}},
  };
  for (const auto& [corners, overlaps, crossing] : rows) {
    SCOPED_TRACE(corners.size());
    const IwBSplinePtr path = Spline(1, corners);
    for (const bool pathFirst : {true, false}) {
      const auto found = pathFirst ? Intersect(*path, *segment) : Intersect(*segment, *path);
      std::vector<IwExtent1d> ranges;
      std::vector<double> points;
      for (const IwSolution& s : *found) {
        // Selects the parameter that belongs to the path, whichever position it was passed in.
        const size_t i = pathFirst ? 0 : 1;
        const double start = s.start.parameters[i];
        // On a leg that runs back, the path's parameter can fall from start to end, so the extent
        // is formed from both ends without assuming their order.
        if (s.IsRange())
          ranges.push_back(IwExtent1d::Spanning(start, s.end.parameters[i]));
        else
          points.push_back(start);
      }
      // The solver's order depends on which curve came first, so the ranges are sorted before they
      // are matched with the expected ones.
      std::ranges::sort(ranges, {}, &IwExtent1d::min);
      ASSERT_EQ(ranges.size(), overlaps.size());
      for (size_t i = 0; i < ranges.size(); ++i) {
        EXPECT_NEAR(ranges[i].min, overlaps[i].min, 1e-9);
        EXPECT_NEAR(ranges[i].max, overlaps[i].max, 1e-9);
      }
      ExpectSame(points, crossing ? std::vector{*crossing} : std::vector<double>());
    }
  }
}

TEST_F(TwoCurves, RoundingKeepsNoOverlapsApart) {
  const IwBSplinePtr line = Bezier({{90, 0, 0}, {110, 0, 0}});
  const auto at = [](double t, double distance) { return IwSolution::At({t, t}, distance); };
  IwSolutionArray records;
  records.Add(IwSolution::Between(at(0, 0), at(0.5, 0)));
  // This record starts where the first one ends. Its far distance of 4e-12 is well below the
  // tolerance and must not keep the two from merging.
  records.Add(IwSolution::Between(at(0.5, 0), at(1, 4e-12)));
  const IwCurveMeeting meeting{{*line, kWhole}, {*line, kWhole}, kTolerance};
  ASSERT_EQ(meeting.MergeNeighbours(records), kSuccess);
  EXPECT_EQ(records.size(), 1u);
}

TEST_F(TwoCurves, TouchingCirclesMeetOnlyAtTheContact) {
  // Centres 15 apart make the circles touch from outside (10 + 5), and 5 apart from inside (10 -
  // 5). In both cases the contact is at (6, 8), 10 along the direction (0.6, 0.8).
  for (double centre : {15, 5}) {
    const IwBSplinePtr a = Arc({}, 10), b = Arc({0.6 * centre, 0.8 * centre, 0}, 5);
    ASSERT_EQ(b->ElevateDegree(3), kSuccess);
    const IwSolutionArray found = Must(Intersect(*a, *b));
    EXPECT_FALSE(found.empty());
    for (const IwSolution& s : found) {
      // Near a contact the gap grows with the square of the offset d. For the inner circle it is
      // about d * d / 20, so it stays within 1e-6 up to d = 0.0045. A point or short range inside
      // that stretch is acceptable.
      EXPECT_LT(At(*a, s.start.Pair().s).DistanceTo({6, 8, 0}), 0.01);
      EXPECT_LT(At(*a, s.Last().Pair().s).DistanceTo({6, 8, 0}), 0.01);
    }
  }
}

TEST_F(TwoCurves, AnInterruptedIntersectionLeavesNoBlock) {
  IwContext pooled(std::make_unique<IwMemPool>(false), {});
  const auto intersectUntilInterrupted = [&] {
    // The copies are made before the handler is set, so an interruption strikes the intersection
    // and not the setup. They are released when the lambda returns and so do not count as left
    // over.
    const IwCurvePtr a = Must(Random(0, true)->Copy(&pooled)),
                     b = Must(Random(1, true)->Copy(&pooled));
    IwSetInterruptHandler([](std::uintptr_t, std::uintptr_t, std::uintptr_t) { return 1; });
    EXPECT_THROW(
        for (int i = 0; i < 10000; ++i) {
          // Dropping the cached data of a makes later rounds build it again, giving the
          // interruption a chance to fall in that work. The loop only sets a limit, as the
          // exception is expected to end it.
          IwCacheFlush(IwCacheType::kCurve, *a);
          Must(Intersect(*a, *b));
        },
        std::bad_alloc);
    // The handler is global, so leaving it in place would interrupt later work too.
    IwSetInterruptHandler(nullptr);
  };
  intersectUntilInterrupted();  // the context's own tables grow once
  IwMemTrackStart(pooled.GetMemPool());
  for (int i = 0; i < 5; ++i) intersectUntilInterrupted();
  EXPECT_EQ(IwMemTrackStop(pooled.GetMemPool()).size(), 0u);
}

TEST_F(TwoCurves, JacobiansAreThoseOfDifferences) {
  const IwBSplinePtr a = Random(0, false), b = Random(1, false);
  std::vector<std::unique_ptr<IwEvalNFunctionsObject>> objects;
  objects.push_back(std::make_unique<IwCCTangentIntENFO>(*a, *b, 1));
  for (auto mode : {kStationary, kAtDistance, kPlaneSigned, kLineNearest, kProjectedStationary,
                    kRotationAngle}) {
    objects.push_back(std::make_unique<IwFindCCNormalENFO>(
        *a, *b, IwQuestion{mode, 1e-24, 30, {}, IwReference{{0, 0.6, 0.8}, {1, 2, 3}, {1, 0, 0}}}));
  }
  for (const auto& object : objects) {
    for (size_t variable : {0, 1}) {
      // Here after only receives the values that come with the Jacobian. It is overwritten before
      // the differences are taken.
      std::array x{0.3, 0.55}, before = x, after = x;
      IwMatrix jacobian(2, 2);
      ASSERT_TRUE(object->Evaluate(x, after, &jacobian));
      x[variable] -= 1e-6;
      ASSERT_TRUE(object->Evaluate(x, before, nullptr));
      // x was already lowered by 1e-6, so this puts it 1e-6 above the start. The two values then
      // lie 2e-6 apart around the point of the Jacobian.
      x[variable] += 2e-6;
      ASSERT_TRUE(object->Evaluate(x, after, nullptr));
      for (size_t row : {0, 1}) {
        // The quotient makes the error relative, which suits functions of very different size but
        // needs every entry to be nonzero.
        EXPECT_NEAR((after[row] - before[row]) / 2e-6 / jacobian[row][variable], 1, 1e-6);
      }
    }
  }
}

TEST_F(TwoCurves, LinesMeetInTheirProjection) {
  const auto level = Bezier({{0, 0, 0}, {4, 0, 0}});
  const auto solve = [&](const IwCurve& other) {
    return level->GlobalCurveSolve(kWhole, other, kWhole,
                                   {.mode = kProjectedIntersect,
                                    .tolerance = kTolerance,
                                    .reference = IwReference{{0, 0, 1}}});
  };
  // Seen along z, this line crosses the first at x = 1, a quarter of the way along both, although
  // it runs 5 above it.
  const auto above = solve(*Bezier({{1, -1, 5}, {1, 3, 5}}));
  ASSERT_EQ(above->size(), 1u);
  EXPECT_NEAR((*above)[0].start.parameters[0], 0.25, 1e-9);
  EXPECT_NEAR((*above)[0].start.parameters[1], 0.25, 1e-9);
  // This line climbs, but its projection covers x from 3 to 7. It shares x from 3 to 4 with the
  // first, the last quarter of that one and the first quarter of its own.
  const auto along = solve(*Bezier({{3, 0, 5}, {7, 0, 9}}));
  ASSERT_EQ(along->size(), 1u);
  ASSERT_TRUE((*along)[0].IsRange());
  EXPECT_NEAR((*along)[0].start.parameters[0], 0.75, 1e-9);
  EXPECT_NEAR((*along)[0].end.parameters[0], 1, 1e-9);
  EXPECT_NEAR((*along)[0].end.parameters[1], 0.25, 1e-9);
  // At x = 5 the line passes beyond the end of the first one, which must not be extended.
  EXPECT_EQ(solve(*Bezier({{5, -1, 5}, {5, 3, 5}}))->size(), 0u);
}

TEST_F(TwoCurves, ATwistedCubicHasItsCurvatureAndTorsion) {
  // These poles give (t, t^2, t^3). At t = 0 the curvature is 2 towards y and the torsion is 3
  // about z, and the vectors carry these sizes as their lengths.
  const auto cubic = Bezier({{0, 0, 0}, {1 / 3., 0, 0}, {2 / 3., 1 / 3., 0}, {1, 1, 1}});
  std::array<V, 4> frenet;
  ASSERT_EQ(cubic->EvaluateGeometric(0, IwSide::kFromRight, frenet), IwStatus::kSuccess);
  EXPECT_LT(frenet[2].DistanceTo({0, 2, 0}), 1e-12);
  EXPECT_LT(frenet[3].DistanceTo({0, 0, 3}), 1e-12);
  const auto line = Bezier({{0, 0, 0}, {1, 0, 0}});
  // A straight line has no curvature and so no principal normal, which must be reported as an
  // error.
  EXPECT_EQ(line->EvaluateGeometric(0, IwSide::kFromRight, frenet), IwStatus::kError);
}

}  // namespace

// Places on curves in space where the tangent meets a condition, and where two curves face each
// other.
#include <algorithm>
#include <cmath>
#include <vector>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves/NewtonOnCurve.h"

namespace {

using namespace cdtk;

// --- One curve ---

std::optional<double> Quotient(double value, double derivative) {
  // A derivative near zero would throw the parameter far away. None makes RunNewton stop as lost.
  if (std::abs(derivative) < kSingular) return std::nullopt;
  return value / derivative;
}

// The tangent is square to a direction.
struct AcrossProblem {
  Dtk_dir direction;

  // Neither vector is brought to unit length here, so the residual also grows with the speed of
  // the curve.
  double Residual(const CDtk3d_CurvePoint& at) const {
    return std::abs(direction.DotProduct(at.D1));
  }
  bool IsSolved(const CDtk3d_CurvePoint&, double residual) const { return residual < kTolerance; }
  std::optional<double> Step(const CDtk3d_CurvePoint& at) const {
    return Quotient(direction.DotProduct(at.D1), direction.DotProduct(at.D2));
  }
};

// The tangent runs through a point, or along a direction.
struct AlongProblem {
  Dtk_pnt target;
  bool isDirection = false;
  double tolerance = 0;

  Dtk_dir Wanted(const CDtk3d_CurvePoint& at) const {
    return isDirection ? Dtk_dir(target) : at.P - target;
  }
  double Residual(const CDtk3d_CurvePoint& at) const { return CrossNorm(Wanted(at), at.D1); }
  // A place within the tolerance of the target point counts as solved whatever its tangent, since
  // there the wanted direction shrinks to nothing.
  bool IsSolved(const CDtk3d_CurvePoint& at, double residual) const {
    return residual < kTolerance || (!isDirection && Distance(at.P, target) < tolerance);
  }
  // Newton's step for the length of the miss m = W x D1, which is m.m / (m'.m). The derivative m'
  // is W x D2 alone: for a point W changes by D1, and D1 x D1 is null; a direction doesn't change.
  std::optional<double> Step(const CDtk3d_CurvePoint& at) const {
    const Dtk_dir miss = Wanted(at).CrossProduct(at.D1);
    return Quotient(miss.SquareNorm(), Wanted(at).CrossProduct(at.D2).DotProduct(miss));
  }
};

// A line has no second derivative, and so no step.
template <class Problem>
CDtk3d_Foot Solve(const CDtk3d_Curve& curve, Problem problem, double start, double tolerance) {
  // Only the rule for swinging steps is on; `tinyStep` stays 0.
  const NewtonRun run = RunNewton(curve, problem, start, tolerance, {.swing = kTolerance});
  // A decided run answers with its last place, found or not. Any other gives its best place, which
  // counts as found only when the points had stopped moving.
  if (run.end == NewtonRun::End::kDecided) return run.last;
  return {run.best.t, run.best.P, run.end == NewtonRun::End::kStalled};
}

// --- Two curves ---

using Meets = CDtk3d_Curve::Meets;
using Conditions = CDtk3d_Curve::PairConditions;
using PointPair = CDtk3d_Curve::PointPair;

constexpr double kNoResidual = 1e-10;

bool HaveEquations(const Conditions& conditions) {
  return conditions.first == Meets::kTangent || conditions.second == Meets::kPerpendicular;
}

// The condition at one curve's point, and how it changes with the two parameters.
struct Equation {
  double value, byOwn, byOther;
};

// Moving along the own curve changes the link by own.D1, along the other by -other.D1; the
// derivatives follow from that. The perpendicular condition is a plain dot product, the other one
// a squared length: a miss of 0.01 has the value 0.0001.
Equation EquationAt(Meets meets, const CDtk3d_CurvePoint& own, const CDtk3d_CurvePoint& other) {
  const Dtk_dir link = own.P - other.P;
  if (meets == Meets::kPerpendicular)
    return {link.DotProduct(own.D1), link.DotProduct(own.D2) + own.D1.SquareNorm(),
            -own.D1.DotProduct(other.D1)};
  const Dtk_dir miss = link.CrossProduct(own.D1);
  return {miss.SquareNorm(), 2 * link.CrossProduct(own.D2).DotProduct(miss),
          2 * own.D1.CrossProduct(other.D1).DotProduct(miss)};
}

struct System {
  Dtk_2ddir values;
  CDtk2d_Matrix derivatives;
};

// The second equation is taken with the points swapped, so its `byOwn` belongs to the second
// parameter. Each vector of the matrix holds the changes of both equations with one parameter, the
// first parameter's first.
System SystemAt(const Conditions& conditions, const CDtk3d_CurvePoint& a,
                const CDtk3d_CurvePoint& b) {
  const Equation first = EquationAt(conditions.first, a, b);
  const Equation second = EquationAt(conditions.second, b, a);
  return {{first.value, second.value},
          {Dtk_2ddir(first.byOwn, second.byOther), Dtk_2ddir(first.byOther, second.byOwn)}};
}

std::vector<CDtk3d_CurvePoint> Grid(const CDtk3d_Curve& curve) {
  constexpr int kFewestSteps = 4;
  const int steps = std::max(curve.SampleCount(), kFewestSteps);
  std::vector<CDtk3d_CurvePoint> grid;
  for (int i = 0; i <= steps; ++i) {
    const double t = EvenParam(curve.Range(), i, steps);
    // First derivatives are enough, because the guess reads only the values of the equations and
    // not their derivatives.
    curve.Evaluate(grid.emplace_back(), t, 1);
    // The guess hands this parameter back as its answer, so it is set here whatever the evaluation
    // did.
    grid.back().t = t;
  }
  return grid;
}

// The middle of the range; of one that lacks an end, the parameter nearest to 0.
double MiddleParam(const CDtk3d_Curve& curve) {
  // A range from 5 without an end gives 5, one from -3 without an end gives 0.
  return curve.IsBounded() ? curve.Range().Middle() : std::clamp(0.0, curve.Start(), curve.End());
}

PointPair Found(PointPair pair, bool found) {
  pair.found = found;
  return pair;
}

// Half of each step that turns back.
Dtk_2ddir Damped(const Dtk_2ddir& step, const Dtk_2ddir& previous) {
  // Each parameter is judged by itself: a step of (4, 3) after one of (-6, 2) becomes (2, 3).
  return {step.x * previous.x < 0 ? step.x / 2 : step.x,
          step.y * previous.y < 0 ? step.y / 2 : step.y};
}

}  // namespace

CDtk3d_Foot CDtk3d_Curve::ProjectPointOrDirection(double start, const Dtk_pnt& target,
                                                  bool isDirection, double tolerance) const {
  // For a point the start has no influence: the projection gets none.
  if (!isDirection) return ProjectPoint(target, std::nullopt, tolerance);
  return Solve(*this, AcrossProblem{Dtk_dir(target)}, start, tolerance);
}

CDtk3d_Foot CDtk3d_Curve::TangentPoint(double start, const Dtk_pnt& target, bool isDirection,
                                       double tolerance) const {
  if (const auto* circle = As<CDtk3d_Circle>(); circle && !isDirection) {
    const double outside =
        Distance(circle->Centre(), target) - std::abs(circle->GetEffectiveRadius());
    // No tangent of a circle runs through a point inside it, so the start comes back as not found.
    // On the circle the target is its own tangent point, and only from outside does the iteration
    // below run. With radius 5, a target 3 from the centre is at -2 and ends here.
    if (outside < -tolerance) return {start, PointAt(start), false};
    if (outside < tolerance) return {ParamOfPoint(target), target, true};
  }
  return Solve(*this, AlongProblem{target, isDirection, tolerance}, start, tolerance);
}

// Compares each grid point of this curve with each of the other and keeps the pair with the
// smallest residual; on a tie the first one stays. The result is a start for SolvePointPair, not a
// solution.
CDtk3d_Curve::ParamPair CDtk3d_Curve::GuessPointPair(const CDtk3d_Curve& other,
                                                     PairConditions conditions) const {
  ParamPair best{MiddleParam(*this), MiddleParam(other)};
  // The grids need finite ranges.
  if (!IsBounded() || !other.IsBounded()) return best;
  const std::vector<CDtk3d_CurvePoint> columns = Grid(other);
  double smallest = kUnbounded;
  for (const CDtk3d_CurvePoint& a : Grid(*this)) {
    for (const CDtk3d_CurvePoint& b : columns) {
      const double distance = Distance(a.P, b.P);
      // Without equations the distance itself ranks the pairs.
      const double residual = HaveEquations(conditions) ? SystemAt(conditions, a, b).values.Norm()
                                                        : std::sqrt(2.0) * distance * distance;
      if (distance < kTolerance || residual < kNoResidual) return {a.t, b.t};
      if (residual < smallest) {
        smallest = residual;
        best = {a.t, b.t};
      }
    }
  }
  return best;
}

// Newton's iteration on both parameters at once. The pair is found when the points meet, the
// equations hold or the points stop moving. After a failed evaluation or a singular matrix the
// current pair comes back as not found.
CDtk3d_Curve::PointPair CDtk3d_Curve::SolvePointPair(const CDtk3d_Curve& other,
                                                     PairConditions conditions,
                                                     std::optional<ParamPair> start,
                                                     double tolerance) const {
  constexpr int kMostIterations = 40, kFirstDampedIteration = 16;
  if (!HaveEquations(conditions)) return {};
  // The residual has to fall below 1e-10 even when the caller's tolerance on distances is coarser.
  const double negligible = std::min(tolerance, kNoResidual);
  ParamPair t = start ? *start : GuessPointPair(other, conditions);
  PointPair best, previous;
  double smallest = 0;
  Dtk_2ddir step;
  for (int i = 0; i < kMostIterations; ++i) {
    CDtk3d_CurvePoint a, b;
    const bool evaluated = Evaluate(a, t.first, 2) && other.Evaluate(b, t.second, 2);
    const PointPair pair{{a.t, b.t}, a.P, b.P};
    if (!evaluated) return pair;
    System system = SystemAt(conditions, a, b);
    const double residual = system.values.Norm();
    if (Distance(a.P, b.P) < tolerance || residual < negligible) return Found(pair, true);
    // The first round always sets the best pair, so the 0 in `smallest` is never compared.
    if (i == 0 || residual < smallest) {
      smallest = residual;
      best = pair;
    }
    // Both points must stand still, as one may rest while the other still moves. The best pair is
    // returned, which needn't be the current one.
    if (i > 0 && Distance(a.P, previous.first) < negligible &&
        Distance(b.P, previous.second) < negligible)
      return Found(best, true);

    // The matrix is inverted in place for the next line. The negated test also stops on a value
    // that is not a number.
    if (!(std::abs(system.derivatives.Invert()) >= kSingular)) return pair;
    const Dtk_2ddir full = system.values.Transformed(system.derivatives);
    // From the 17th round on, a parameter that swings to and fro gets half its step, measured
    // against the step really taken before.
    step = i < kFirstDampedIteration ? full : Damped(full, step);
    // Nothing holds the parameters inside the ranges of the curves.
    t = {a.t - step.x, b.t - step.y};
    previous = pair;
  }
  return Found(best, smallest < tolerance);
}

// Walks over the coarse samples and compares each with its own foot on the line, then also the
// chords between them. There is no iteration after that, so the parameter is as close as samples
// and chords allow. A curve without an end is not searched at all.
CDtk3d_Curve::ParamPair CDtk3d_Curve::ParamNearestToLine(const CDtk3d_Line& line) const {
  if (!IsBounded()) return {MiddleParam(*this), 0};
  const Dtk_Axis axis = line.Axis().AsLine();
  CDtk3d_Samples buffer;
  const CDtk3d_Samples& samples = CoarseSamples(*this, FollowPoles::kNo, buffer);
  const auto footOf = [&](size_t i) { return samples.points[i].ProjectOnLine(axis); };

  NearestSample nearest{samples.params[0], Distance(samples.points[0], footOf(0))};
  for (size_t from = 0, i = 1; i < samples.points.size() && nearest.distance >= kTolerance; ++i) {
    nearest.Offer(samples.params[i], Distance(samples.points[i], footOf(i)));
    // The chord's target is the middle between the feet of its two ends. `from` moves on only
    // after a chord longer than the margin, so shorter ones are joined until they are long enough.
    if (nearest.distance >= kTolerance &&
        nearest.OfferChord(samples, from, i, Midpoint(footOf(from), footOf(i)), kTolerance))
      from = i;
  }
  const double t = nearest.distance < kTolerance
                       ? nearest.t
                       : nearest.ParamAtSeam(*this, samples, footOf(0), kTolerance);
  // The line's parameter is taken from the curve's point at t and not from the chord, so that the
  // two belong together.
  return {t, line.ParamOfPoint(PointAt(t).ProjectOnLine(axis))};
}

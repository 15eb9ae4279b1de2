// What the searches for a place on a curve in space share. Not for callers of the library.
#pragma once

#include <cmath>
#include <optional>

#include "cdtk/curves/CDtk3d_Curve.h"

namespace cdtk {

// Late in a search, steps that cancel each other within `swing` end it half way between their
// places, and one below `tinyStep` ends it where it is. 0 switches a rule off.
struct LateRules {
  double swing = 0, tinyStep = 0;
};

struct NewtonRun {
  enum class End {
    kDecided,  // `last` is the answer: it solves the problem, or the evaluation failed there
    kStalled,  // the points no longer move
    kLost,     // there was no step to take, or too many were taken
  };

  End end = End::kLost;
  CDtk3d_Foot last, best;
  std::optional<Dtk_pnt> previous;  // where the last step started
  double previousStep = 0;
};

// Newton's iteration on the parameter, which may leave the range. The problem has
//   double Residual(const CDtk3d_CurvePoint&);  the smaller the better
//   bool IsSolved(const CDtk3d_CurvePoint&, double residual);
//   std::optional<double> Step(const CDtk3d_CurvePoint&);  what is taken off the parameter
template <class Problem>
NewtonRun RunNewton(const CDtk3d_Curve& curve, Problem& problem, double t, double tolerance,
                    LateRules late) {
  constexpr int kMostIterations = 15, kFirstLateIteration = 11;
  NewtonRun run;
  CDtk3d_CurvePoint at;
  const auto finish = [&](NewtonRun::End end, bool found) {
    run.end = end;
    run.last = {at.t, at.P, found};
    return run;
  };

  double smallest = 0;
  for (int i = 0; i < kMostIterations; ++i) {
    if (!curve.Evaluate(at, t, 2)) return finish(NewtonRun::End::kDecided, false);
    const double residual = problem.Residual(at);
    if (problem.IsSolved(at, residual)) return finish(NewtonRun::End::kDecided, true);
    if (i == 0 || residual < smallest) {
      smallest = residual;
      run.best = {at.t, at.P, false};
    }
    if (run.previous && Distance(*run.previous, at.P) < tolerance)
      return finish(NewtonRun::End::kStalled, true);

    const std::optional<double> step = problem.Step(at);
    if (!step || !std::isfinite(*step)) break;
    if (i >= kFirstLateIteration) {
      if (*step * run.previousStep < 0 && std::abs(*step + run.previousStep) < late.swing)
        return finish(NewtonRun::End::kDecided, curve.Evaluate(at, at.t - *step / 2, 0));
      if (std::abs(*step) < late.tinyStep) return finish(NewtonRun::End::kStalled, true);
    }
    t = at.t - *step;
    run.previous = at.P;
    run.previousStep = *step;
  }
  return finish(NewtonRun::End::kLost, false);
}

// The points that coarse searches look at: the sampling that a NURBS curve keeps of its knot range,
// else even steps, which are put into the buffer. A NURBS curve whose poles outnumber these points
// more than twice can be given one for each pole.
enum class FollowPoles : bool { kNo, kYes };
const CDtk3d_Samples& CoarseSamples(const CDtk3d_Curve& curve, FollowPoles follow,
                                    CDtk3d_Samples& buffer);

// The nearest place seen so far on a polyline of samples.
struct NearestSample {
  double t = 0, distance = 0;

  void Offer(double param, double itsDistance) {
    if (itsDistance < distance) *this = {param, itsDistance};
  }
  // The foot of the target on the chord from `from` to sample i, when it lies more than the margin
  // inside. False for a chord that is no longer than the margin.
  bool OfferChord(const CDtk3d_Samples& samples, size_t from, size_t i, const Dtk_pnt& target,
                  double margin);
  // The start of a closed curve stands for its end when the target lies behind it.
  double ParamAtSeam(const CDtk3d_Curve& curve, const CDtk3d_Samples& samples,
                     const Dtk_pnt& target, double tolerance) const;
};

}  // namespace cdtk

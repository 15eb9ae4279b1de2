// Newton's method for a zero of one function, kept inside an interval. A change of sign that it has
// seen is finished by bisection; in two modes it turns to an extreme that it has enclosed.
#pragma once

#include <optional>

#include "include/tslib/IwExtent.h"
#include "numeric/BracketedRoot.h"

struct IwFunctionValue {
  double value = 0;
  double derivative = 0;
  bool converged = false;  // the parameter is to be taken as the solution
};

class IwEvalFunctionObject {
 public:
  virtual ~IwEvalFunctionObject() = default;
  virtual IwResult<IwFunctionValue> Evaluate(double t);  // reports an error
};

enum class IwSolveEnding : std::uint32_t {
  kOnTheWay = 0,  // accepted before the final test
  kConverged = 1,
  kAtBoundary = 2,  // not converged, and held back by the interval
  kNotConverged = 4,
};

enum class IwSearch1d : std::uint32_t {
  kZero = 0,
  kAnyFinalPoint = 1,
  kZeroOrMaximum = 2,
  kZeroOrMinimum = 3,
};

struct IwLocalSolve1d {
  struct Outcome {
    double t = 0;
    double value = 0;
    bool accepted = false;
    IwSolveEnding ending = IwSolveEnding::kNotConverged;
  };

  IwEvalFunctionObject& function;
  IwExtent1d interval;  // no step is longer than half of it
  bool bounded = true;
  bool periodic = false;
  IwSearch1d mode = IwSearch1d::kZero;
  double functionTolerance = 0;  // a smaller value ends the search at once
  std::uint32_t iterationLimit = 100;

  // The last point is accepted when its value is below the acceptance. A start outside the interval
  // is degenerate, a failed evaluation an error.
  IwResult<Outcome> Solve(double start, double acceptance) const;
};

// Where a function, which answers an optional number, changes its sign: to the last digit, or as
// near as it answers.
template <class Function>
double IwBisect(const Function& function, double negativeAt, double positiveAt) {
  const double rising = negativeAt < positiveAt ? 1 : -1;
  const IwExtent1d bracket = IwExtent1d::Spanning(negativeAt, positiveAt);
  double answered = negativeAt;
  BracketedRoot(
      [&](double t) {
        const std::optional<double> value = function(t);
        if (value) answered = t;
        return ValueAndSlope{rising * value.value_or(0), std::numeric_limits<double>::quiet_NaN()};
      },
      bracket.min, bracket.max);
  return answered;
}

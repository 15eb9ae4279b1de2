// Newton's method for n functions of n variables, kept inside a box. Residuals and steps are
// measured as sums of absolute values. Up to six variables it allocates nothing.
#pragma once

#include <span>

#include "sources/tslib/geometry/IwMatrix.h"
#include "sources/tslib/solvers/IwLocalSolve1d.h"

class IwEvalNFunctionsObject {
 public:
  virtual ~IwEvalNFunctionsObject() = default;
  // Fills the values and, unless it is null, the derivative of value i by variable j. Answers
  // whether x is to be taken as the solution. This one reports an error.
  virtual IwResult<bool> Evaluate(std::span<const double> x, std::span<double> values,
                                  IwMatrix* jacobian);
};

// An interval for each variable; those beyond the last are free.
struct IwExtentNd {
  std::span<const IwExtent1d> intervals{};
  std::span<const bool> periodic{};  // none, or one for each interval

  IwExtent1d GetInterval(size_t i) const {
    return i < intervals.size() ? intervals[i] : IwExtent1d{-kIwHuge, kIwHuge};
  }
  // Wraps or clamps. The counters, if any, count for each variable that was clamped.
  void Clamp(std::span<double> point, std::span<std::uint32_t> counters = {}) const;
};

// When an iteration counts as stuck against the box.
enum class IwClampRule : std::uint32_t {
  kWithoutProgress = 0,  // more long steps were clamped than the limit, and the last gained nothing
  kAllVariables = 1,     // three times all variables were clamped
};

struct IwLocalSolveNd {
  struct Outcome {
    IwSolveEnding ending = IwSolveEnding::kNotConverged;

    bool Converged() const { return ending <= IwSolveEnding::kConverged; }
  };

  IwEvalNFunctionsObject& functions;
  double residualTolerance = 0;  // a start below it is accepted; its square is the least step
  std::uint32_t iterationLimit = 100;
  IwExtentNd domain{};
  IwClampRule clampRule = IwClampRule::kAllVariables;
  std::uint32_t clampLimit = 3;
  bool damping = false;  // a step that doesn't lower the residual is tried shorter

  // Moves x from the start to the final point, which has converged when its residual is below the
  // target. It never ends on a point that can't be evaluated, unless it starts there.
  Outcome Solve(std::span<double> x, double target) const;
};

#include "sources/tslib/solvers/IwLocalSolveNd.h"

#include <memory_resource>

#include "numeric/PeriodicValue.h"
#include "sources/tslib/solvers/SolverStatistics.h"

namespace {

constexpr std::array kStepFactors{1.0, 0.1, 0.01, 0.001, -1.0};
constexpr double kLongStep = 1e-3;   // of a variable's interval
constexpr double kLeastShare = 0.1;  // of a step that is taken when the box cuts it short
constexpr double kShortOfBox = 0.9999;
constexpr double kLeastProgress = 0.01;  // of the residual
constexpr double kFarBelowTarget = 0.01;
constexpr std::uint32_t kFirstSteps = 3;  // which are taken whatever they gain
constexpr std::uint32_t kMostStalls = 3;
constexpr size_t kScratchBytes = 1024;

using Vector = std::pmr::vector<double>;

double SumOfSizes(std::span<const double> values) {
  double sum = 0;
  for (double value : values) sum += std::abs(value);
  return sum;
}

class NewtonIteration {
 public:
  NewtonIteration(const IwLocalSolveNd& settings, std::span<double> x, double target,
                  std::pmr::memory_resource* memory)
      : m_settings(settings),
        m_target(target),
        m_x(x),
        m_trial(x.begin(), x.end(), memory),
        m_values(x.size(), memory),
        m_step(x.size(), memory),
        m_best(memory),
        m_clamps(x.size(), memory),
        m_jacobian(x.size(), x.size()) {}

  IwSolveEnding Run() {
    if (!EvaluateTrial()) return IwSolveEnding::kNotConverged;
    m_residual = m_trialResidual;
    if (m_done || m_residual < m_settings.residualTolerance) return IwSolveEnding::kOnTheWay;
    while (m_steps < m_settings.iterationLimit && !IsStuck() && FindStep() && FindTrial()) {
      if (m_done) {
        std::ranges::copy(m_trial, m_x.begin());
        return IwSolveEnding::kOnTheWay;
      }
      if (HasSettled() || !MoveToTrial()) break;
    }
    return Finish();
  }

 private:
  bool EvaluateTrial() {
    ++IwGetSolverStatistics().evaluationsNd;
    const IwResult<bool> done = m_settings.functions.Evaluate(m_trial, m_values, &m_jacobian);
    m_trialResidual = SumOfSizes(m_values);
    m_done = done && *done;
    return done && std::isfinite(m_trialResidual);
  }

  bool IsStuck() {
    if (m_settings.clampRule == IwClampRule::kAllVariables) {
      const auto free = std::ranges::find(m_clamps, 0u);
      std::fill(m_clamps.begin(), free, 0u);
      return free == m_clamps.end() && ++m_clampEvents >= kMostStalls;
    }
    for (size_t i = 0; i < m_clamps.size(); ++i) {
      const double longStep = kLongStep * m_settings.domain.GetInterval(i).GetLength();
      if (std::exchange(m_clamps[i], 0u) != 0 && m_step[i] > longStep) ++m_clampEvents;
    }
    return !m_madeProgress && m_clampEvents > m_settings.clampLimit;
  }

  bool FindStep() {
    for (double& value : m_values) value = -value;
    const IwStatus status = m_jacobian.Solve(m_values, m_step);
    return (status == IwStatus::kSuccess || status == IwStatus::kWarning) &&
           std::isfinite(SumOfSizes(m_step));
  }

  // False when the step is too short to matter, or leads nowhere that can be evaluated.
  bool FindTrial() {
    const double leastStep = m_settings.residualTolerance * m_settings.residualTolerance;
    const bool damps = m_settings.damping && m_residual > m_target;
    for (double factor : kStepFactors) {
      if (std::abs(factor) * SumOfSizes(m_step) < leastStep || (factor < 0 && !damps)) break;
      PlaceTrial(factor);
      if (!EvaluateTrial()) continue;
      if (m_done || m_trialResidual < m_residual || !damps || factor < 0) return true;
    }
    return false;
  }

  void StepAndClamp(double factor) {
    for (size_t i = 0; i < m_x.size(); ++i) m_trial[i] = m_x[i] + factor * m_step[i];
    m_settings.domain.Clamp(m_trial, m_clamps);
  }

  // A step that leaves the box is shortened as a whole, so that it keeps its direction.
  void PlaceTrial(double factor) {
    StepAndClamp(factor);
    m_wasClamped = false;
    double share = 1;
    for (size_t i = 0; i < m_x.size(); ++i) {
      if (m_clamps[i] == 0 || std::abs(m_step[i]) <= kIwZero) continue;
      m_wasClamped = true;
      const double taken = std::abs((m_trial[i] - m_x[i]) / m_step[i]);
      if (taken < share) share = std::max(taken, kLeastShare);
    }
    if (share < 1 - kIwZero) StepAndClamp(std::copysign(kShortOfBox * share, factor));
  }

  bool HasSettled() const {
    if (m_steps < kFirstSteps) return false;
    if (m_residual < m_target * kFarBelowTarget) return m_trialResidual >= m_residual;
    return std::abs(m_trialResidual - m_residual) < kIwZero;
  }

  // False when that was no move.
  bool MoveToTrial() {
    if (m_residual < std::min({m_trialResidual, m_bestResidual, m_target})) {
      m_best.assign(m_x.begin(), m_x.end());
      m_bestResidual = m_residual;
    }
    m_madeProgress = std::abs(m_residual - m_trialResidual) > kLeastProgress * m_residual;
    double moved = 0;
    for (size_t i = 0; i < m_x.size(); ++i) {
      moved += std::abs(std::exchange(m_x[i], m_trial[i]) - m_trial[i]);
    }
    m_residual = m_trialResidual;
    ++m_steps;
    return moved >= kIwZeroSquared;
  }

  IwSolveEnding Finish() {
    if (!m_best.empty() && m_bestResidual < m_residual) {
      std::ranges::copy(m_best, m_x.begin());
      m_residual = m_bestResidual;
    }
    if (m_residual < m_target) return IwSolveEnding::kConverged;
    return m_wasClamped ? IwSolveEnding::kAtBoundary : IwSolveEnding::kNotConverged;
  }

  const IwLocalSolveNd& m_settings;
  double m_target;
  std::span<double> m_x;
  Vector m_trial, m_values, m_step, m_best;  // the values are the trial's, like the Jacobian
  std::pmr::vector<std::uint32_t> m_clamps;
  IwMatrix m_jacobian;
  double m_residual = 0;
  double m_trialResidual = 0;
  double m_bestResidual = kIwHuge;
  std::uint32_t m_steps = 0;
  std::uint32_t m_clampEvents = 0;
  bool m_done = false;
  bool m_madeProgress = false;
  bool m_wasClamped = false;
};

}  // namespace

IwResult<bool> IwEvalNFunctionsObject::Evaluate(std::span<const double>, std::span<double>,
                                                IwMatrix*) {
  return {IwReportStatus(IwStatus::kError)};
}

void IwExtentNd::Clamp(std::span<double> point, std::span<std::uint32_t> counters) const {
  for (size_t i = 0; i < intervals.size(); ++i) {
    const IwExtent1d& interval = intervals[i];
    if (!periodic.empty() && periodic[i] && interval.GetLength() > 0) {
      point[i] = PeriodicValue(point[i], interval.min, interval.max);
      continue;
    }
    const double inside = interval.Clamp(point[i]);
    if (!counters.empty() && std::abs(inside - point[i]) > kIwZero) ++counters[i];
    point[i] = inside;
  }
}

IwLocalSolveNd::Outcome IwLocalSolveNd::Solve(std::span<double> x, double target) const {
  ++IwGetSolverStatistics().newtonSolves;
  std::array<std::byte, kScratchBytes> scratch;
  std::pmr::monotonic_buffer_resource memory(scratch.data(), scratch.size());
  return {NewtonIteration(*this, x, target, &memory).Run()};
}

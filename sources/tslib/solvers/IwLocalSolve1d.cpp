#include "sources/tslib/solvers/IwLocalSolve1d.h"

#include "numeric/PeriodicValue.h"
#include "sources/tslib/solvers/SolverStatistics.h"

namespace {

using Outcome = IwLocalSolve1d::Outcome;

constexpr double kNudge = 1e-3;              // of the interval, off a start that can't be evaluated
constexpr double kStepDivisor = 1.98765432;  // not 2, so that steps don't fall into a cycle
constexpr int kMostStepDivisions = 100;
constexpr std::uint32_t kLateRun = 20;  // further steps, at half the length, before the limit
constexpr double kShortestLateStep = 1e-4;
constexpr int kMostClamps = 2;  // at one end
constexpr int kMostIdleSteps = 4;
constexpr int kRefinements = 20;

struct Sample : IwFunctionValue {
  double t = 0;

  double Size() const { return std::abs(value); }
};

std::optional<Sample> SampleAt(IwEvalFunctionObject& function, double t) {
  ++IwGetSolverStatistics().evaluations1d;
  const IwResult<IwFunctionValue> value = function.Evaluate(t);
  if (!value) return std::nullopt;
  return Sample{*value, t};
}

// Brent's search for a minimum with derivatives. With the sign -1 it finds a maximum.
class BrentSearch {
 public:
  BrentSearch(const IwLocalSolve1d& settings, double sign, IwExtent1d bracket, const Sample& start)
      : m_settings(settings), m_sign(sign), m_bracket(bracket) {
    m_best = m_second = m_third = Signed(start);
  }

  IwResult<Outcome> Run() {
    for (std::uint32_t i = 0; i < m_settings.iterationLimit; ++i) {
      const double least = m_settings.functionTolerance * std::abs(m_best.t) + kIwZero;
      const double offCentre = std::abs(m_best.t - m_bracket.GetMid());
      if (offCentre <= 2 * least - m_bracket.GetLength() / 2) return Found();
      ChooseStep(least);
      const bool isMinimal = std::abs(m_step) < least;
      const auto trial = SampleAt(m_settings.function,
                                  m_best.t + (isMinimal ? std::copysign(least, m_step) : m_step));
      if (!trial) break;
      if (isMinimal && Signed(*trial).value > m_best.value) return Found();
      Narrow(Signed(*trial));
    }
    return {IwStatus::kError};
  }

 private:
  Sample Signed(const Sample& s) const { return {{m_sign * s.value, m_sign * s.derivative}, s.t}; }
  IwResult<Outcome> Found() const { return {.value = {m_best.t, m_sign * m_best.value, true}}; }

  // The shorter of the secant steps to a zero of the derivative that go downhill and stay inside.
  std::optional<double> SecantStep() const {
    std::optional<double> shortest;
    for (const Sample& other : {m_second, m_third}) {
      if (other.derivative == m_best.derivative) continue;
      const double step =
          (other.t - m_best.t) * m_best.derivative / (m_best.derivative - other.derivative);
      const double t = m_best.t + step;
      if (t <= m_bracket.min || t >= m_bracket.max || step * m_best.derivative > 0) continue;
      if (!shortest || std::abs(step) < std::abs(*shortest)) shortest = step;
    }
    return shortest;
  }

  void ChooseStep(double least) {
    const auto secant = std::abs(m_stepBefore) > least ? SecantStep() : std::nullopt;
    if (!secant || std::abs(*secant) > std::abs(m_stepBefore) / 2) {
      m_stepBefore = (m_best.derivative >= 0 ? m_bracket.min : m_bracket.max) - m_best.t;
      m_step = m_stepBefore / 2;
      return;
    }
    m_stepBefore = std::exchange(m_step, *secant);
    const double t = m_best.t + m_step;
    if (t - m_bracket.min < 2 * least || m_bracket.max - t < 2 * least) {
      m_step = std::copysign(least, m_bracket.GetMid() - m_best.t);
    }
  }

  void Narrow(const Sample& trial) {
    if (trial.value <= m_best.value) {
      (trial.t >= m_best.t ? m_bracket.min : m_bracket.max) = m_best.t;
      m_third = std::exchange(m_second, std::exchange(m_best, trial));
      return;
    }
    (trial.t < m_best.t ? m_bracket.min : m_bracket.max) = trial.t;
    if (trial.value <= m_second.value || m_second.t == m_best.t) {
      m_third = std::exchange(m_second, trial);
    } else if (trial.value < m_third.value || m_third.t == m_best.t || m_third.t == m_second.t) {
      m_third = trial;
    }
  }

  const IwLocalSolve1d& m_settings;
  double m_sign;
  IwExtent1d m_bracket;
  Sample m_best, m_second, m_third;
  double m_step = 0;
  double m_stepBefore = 0;
};

class NewtonSearch {
 public:
  NewtonSearch(const IwLocalSolve1d& settings, double acceptance, const Sample& start)
      : m_settings(settings), m_acceptance(acceptance), m_current(start), m_least(start.Size()) {}

  IwResult<Outcome> Run() {
    if (m_current.converged) return EndOnTheWay(true);
    for (; m_steps < m_settings.iterationLimit; ++m_steps) {
      TrackSides();
      if (m_current.Size() < m_settings.functionTolerance) return EndOnTheWay(true);
      const std::optional<double> step = NextStep();
      if (!step) return {IwStatus::kError};
      const std::optional<double> t = KeptInside(m_current.t + *step);
      if (!t) return Finish(IwSolveEnding::kAtBoundary);
      if (!MoveTo(*t)) return {IwStatus::kError};
      if (m_idleSteps == kMostIdleSteps && IsAcceptable(m_current)) break;
      if (m_current.converged) return EndOnTheWay(true);
      if (const std::optional<double> sign = EnclosedExtreme()) {
        return BrentSearch(m_settings, *sign, LastBracket(), m_current).Run();
      }
      if (GotCloserOrCrossed()) continue;
      const bool hasMoved = m_current.value != m_previous.value && m_current.t != m_previous.t;
      if (hasMoved && HasBracket()) break;
      if (std::abs(*step) < kIwZero) return EndOnTheWay(IsAcceptable(m_current));
    }
    return Finish(IwSolveEnding::kNotConverged);
  }

 private:
  bool IsAcceptable(const Sample& sample) const { return sample.Size() < m_acceptance; }
  bool HasBracket() const { return m_negative && m_positive; }
  IwExtent1d LastBracket() const { return IwExtent1d::Spanning(m_previous.t, m_beforePrevious.t); }
  bool GotCloserOrCrossed() const {
    return m_current.Size() < m_previous.Size() || m_current.value * m_previous.value <= 0;
  }

  void TrackSides() {
    if (m_current.value == 0) return;
    std::optional<Sample>& side = m_current.value < 0 ? m_negative : m_positive;
    if (!side || m_current.Size() < side->Size()) side = m_current;
  }

  std::optional<double> NextStep() {
    double slope = m_current.derivative;
    if (std::abs(slope) < kIwZero) slope = slope < 0 ? -1 : 1;
    double step = -m_current.value / slope;
    const double longest = m_settings.interval.GetLength() / 2 + kIwZero;
    for (int divisions = 0; !(std::abs(step) <= longest); ++divisions) {
      if (divisions == kMostStepDivisions) return std::nullopt;
      step /= kStepDivisor;
    }
    if (m_steps <= kLateRun || m_steps + 1 != m_settings.iterationLimit) return step;
    m_lateFactor /= 2;
    if (m_lateFactor <= kShortestLateStep) return step;
    m_steps -= kLateRun;
    return step * m_lateFactor;
  }

  // None when the search keeps running into one end.
  std::optional<double> KeptInside(double t) {
    const IwExtent1d& interval = m_settings.interval;
    if (!m_settings.bounded || interval.Contains(t)) return t;
    if (m_settings.periodic && interval.GetLength() > 0) {
      return PeriodicValue(t, interval.min, interval.max);
    }
    if (++(t < interval.min ? m_lowClamps : m_highClamps) > kMostClamps) return std::nullopt;
    return interval.Clamp(t);
  }

  bool MoveTo(double t) {
    const std::optional<Sample> next = SampleAt(m_settings.function, t);
    if (!next) return false;
    m_beforePrevious = m_steps < 2 ? m_current : m_previous;
    m_previous = std::exchange(m_current, *next);
    m_idleSteps = m_current.Size() < m_least ? 0 : m_idleSteps + 1;
    m_least = std::min(m_least, m_current.Size());
    return true;
  }

  // 1 when the last three samples enclose a minimum that is wanted, -1 for a maximum.
  std::optional<double> EnclosedExtreme() const {
    if (m_steps <= 1 || !LastBracket().Contains(m_current.t)) return std::nullopt;
    const auto [lower, upper] = IwExtent1d::Spanning(m_previous.value, m_beforePrevious.value);
    if (m_settings.mode == IwSearch1d::kZeroOrMinimum && m_current.value < lower) return 1;
    if (m_settings.mode == IwSearch1d::kZeroOrMaximum && m_current.value > upper) return -1;
    return std::nullopt;
  }

  IwResult<Outcome> EndOnTheWay(bool accepted) const {
    return {.value = {m_current.t, m_current.value, accepted, IwSolveEnding::kOnTheWay}};
  }

  IwResult<Outcome> Finish(IwSolveEnding unlessAccepted) {
    TrackSides();
    std::optional<Sample> solution;
    if (IsAcceptable(m_current) || m_settings.mode == IwSearch1d::kAnyFinalPoint) {
      const Sample refined = HasBracket() ? Refined(*m_negative, *m_positive) : m_current;
      solution = refined.converged || refined.Size() <= m_current.Size() ? refined : m_current;
    } else if (HasBracket()) {
      solution = ZeroInBracket();
    }
    if (!solution) return {.value = {m_current.t, m_current.value, false, unlessAccepted}};
    return {.value = {solution->t, solution->value, true, IwSolveEnding::kConverged}};
  }

  // Halves for as long as that brings the values closer to zero.
  Sample Refined(Sample negative, Sample positive) const {
    for (int i = 0; i < kRefinements; ++i) {
      const auto middle = SampleAt(m_settings.function, (negative.t + positive.t) / 2);
      if (!middle) return m_current;
      if (middle->converged || middle->value == 0) return *middle;
      Sample& sameSide = middle->value < 0 ? negative : positive;
      if (middle->t == sameSide.t || middle->Size() > sameSide.Size()) break;
      sameSide = *middle;
    }
    return negative.Size() < positive.Size() ? negative : positive;
  }

  std::optional<Sample> ZeroInBracket() const {
    const auto value = [&](double t) {
      const std::optional<Sample> sample = SampleAt(m_settings.function, t);
      return sample ? std::optional(sample->value) : std::nullopt;
    };
    const auto zero = SampleAt(m_settings.function, IwBisect(value, m_negative->t, m_positive->t));
    return zero && (zero->converged || IsAcceptable(*zero)) ? zero : std::nullopt;
  }

  const IwLocalSolve1d& m_settings;
  double m_acceptance;
  Sample m_current, m_previous, m_beforePrevious;
  std::optional<Sample> m_negative, m_positive;  // the nearest to zero on each side
  double m_least;
  double m_lateFactor = 1;
  std::uint32_t m_steps = 0;
  int m_idleSteps = 0;
  int m_lowClamps = 0;
  int m_highClamps = 0;
};

}  // namespace

IwResult<IwFunctionValue> IwEvalFunctionObject::Evaluate(double) {
  return {IwReportStatus(IwStatus::kError)};
}

IwResult<Outcome> IwLocalSolve1d::Solve(double start, double acceptance) const {
  ++IwGetSolverStatistics().newtonSolves;
  if (bounded && !interval.Contains(start)) return {IwStatus::kDegenerate};
  std::optional<Sample> first = SampleAt(function, start);
  if (!first && bounded) {
    const double nudge = interval.GetLength() * kNudge;
    first = SampleAt(function, interval.Contains(start + nudge) ? start + nudge : start - nudge);
  }
  if (!first) return {IwStatus::kError};
  return NewtonSearch(*this, acceptance, *first).Run();
}

#include "include/tslib/IwGlobalSolver.h"

namespace {

using enum IwSolutionPlace;

constexpr double kSameParameter = 1e-9;   // seeds that reach one solution differ by less
constexpr double kCloseParameter = 1e-6;  // closer ones leave the order to the next parameter
constexpr size_t kMostToMerge = 99;
constexpr double kMuchCloser = 100;  // two overlaps that meet where the gap closes so stay two

bool HaveSameParameters(const IwSolutionEnd& a, const IwSolutionEnd& b, size_t count) {
  return std::equal(
      a.parameters.begin(), a.parameters.begin() + count, b.parameters.begin(),
      [](double x, double y) { return std::abs(x - y) <= (std::abs(x) + 1) * kSameParameter; });
}

bool HasLowerParameters(const IwSolution& solution, const IwSolution& held) {
  const auto& own = solution.start.parameters;
  const auto& others = held.start.parameters;
  for (size_t i = 0; i < solution.parameterCount; ++i) {
    if (std::abs(own[i] - others[i]) > (std::abs(others[i]) + 1) * kCloseParameter) {
      return own[i] < others[i];
    }
  }
  const size_t count = solution.parameterCount;
  return std::lexicographical_compare(own.begin(), own.begin() + count, others.begin(),
                                      others.begin() + count);
}

bool Holds(const IwSolution& range, const IwSolution& other) {
  const IwSolutionPlace place = range.LocateEnd(other, &IwSolution::start);
  return place >= kAtStart && place <= kAtEnd;
}

bool ClosesFrom(const IwSolutionEnd& outer, const IwSolutionEnd& inner) {
  return outer.value > kIwZero && outer.value > kMuchCloser * inner.value;
}

std::optional<IwSolution> MergeRanges(IwSolveMode mode, IwSolution a, const IwSolution& b) {
  const IwSolutionPlace start = a.LocateEnd(b, &IwSolution::start);
  const IwSolutionPlace end = a.LocateEnd(b, &IwSolution::end);
  if (start > kAtEnd || end < kAtStart || end == kNotComparable) return std::nullopt;
  if (mode == IwSolveMode::kWithinTolerance && end > kAtEnd &&
      (ClosesFrom(a.start, a.end) || ClosesFrom(b.end, b.start))) {
    return std::nullopt;
  }
  if (start < kAtStart) a.start = b.start;
  if (end > kAtEnd) a.end = b.end;
  return a;
}

}  // namespace

bool IwGlobalSolver::IsSameSolution(const IwSolution& a, const IwSolution& b) const {
  return a.type == b.type && std::abs(a.start.value - b.start.value) <= kIwSameValue &&
         a.IsComparableTo(b) && HaveSameParameters(a.start, b.start, a.parameterCount) &&
         HaveSameParameters(a.Last(), b.Last(), a.parameterCount);
}

std::optional<IwSolution> IwGlobalSolver::MergeSolutions(IwSolveMode mode, const IwSolution& a,
                                                         const IwSolution& b) {
  if (a.IsRange() && b.IsRange()) return MergeRanges(mode, a, b);
  if (a.IsRange() && Holds(a, b)) return a;
  if (b.IsRange() && Holds(b, a)) return b;
  return std::nullopt;
}

void IwGlobalSolver::Record(IwSolution solution, const IwNodeGroup& group, IwSolutionOrder order) {
  solution.nodes = {group[0], group[1]};
  AddSolution(solution, order);
}

void IwGlobalSolver::AddSolution(const IwSolution& solution, IwSolutionOrder order) {
  IwSolutionArray& solutions = *m_solutions;
  if (!TightenBound(solution.start.value)) return;
  for (size_t i = 0; i < solutions.size(); ++i) {
    if (!IsSameSolution(solution, solutions[i])) continue;
    // At a corner the two sides may differ by less than one solution from another.
    const bool isBetter = IwExtremumKindOf(GetMode()) != IwExtremumKind::kNone &&
                          GoesBefore(solution, solutions[i], IwSolutionOrder::kByValue);
    if (!isBetter) return;
    solutions.RemoveAt(i--);
  }
  size_t place = 0;
  while (place < solutions.size() && !GoesBefore(solution, solutions[place], order)) ++place;
  solutions.InsertAt(place, solution);
  while (solutions.size() <= kMostToMerge && MergeOnePair()) {
  }
  DropWorseSolutions();
}

bool IwGlobalSolver::TightenBound(double value) {
  const double best = std::copysign(std::sqrt(std::abs(m_bound)), m_bound);
  switch (IwExtremumKindOf(GetMode())) {
    case IwExtremumKind::kMinimum:
      m_bound = std::min(m_bound, value * value);
      return value <= best + GetTolerance() || m_bound == value * value;
    case IwExtremumKind::kSignedMinimum:
      m_bound = std::min(m_bound, IwSignedSquare(value));
      return value <= best + GetTolerance() || m_bound == IwSignedSquare(value);
    case IwExtremumKind::kMaximum:
      m_bound = std::max(m_bound, value * value);
      return value >= best - GetTolerance() || m_bound == value * value;
    default:
      return true;
  }
}

bool IwGlobalSolver::GoesBefore(const IwSolution& solution, const IwSolution& held,
                                IwSolutionOrder order) const {
  const bool greatestFirst = IwExtremumKindOf(GetMode()) == IwExtremumKind::kMaximum;
  const double lead = (greatestFirst ? -1 : 1) * (held.start.value - solution.start.value);
  const IwParameterPair own = solution.start.Pair();
  const IwParameterPair others = held.start.Pair();
  switch (order) {
    case IwSolutionOrder::kByValue:
      return lead > 0;
    case IwSolutionOrder::kByFirstParameter:
      return others.s > own.s || (held.IsRange() && IwAreEqual(others.s, own.s));
    case IwSolutionOrder::kByValueThenParameters:
      return std::abs(lead) >= kIwZero ? lead > 0 : HasLowerParameters(solution, held);
    case IwSolutionOrder::kByBothParameters:
      return others.s > own.s && others.t > own.t;
    case IwSolutionOrder::kByParameters:
      return HasLowerParameters(solution, held);
  }
  IwReportStatus(IwStatus::kError, iw_site::kUnknownOrder);
  return false;
}

bool IwGlobalSolver::MergeOnePair() {
  IwSolutionArray& solutions = *m_solutions;
  if (std::ranges::none_of(solutions, &IwSolution::IsRange)) return false;
  for (size_t i = 0; i < solutions.size(); ++i) {
    for (size_t j = i + 1; j < solutions.size(); ++j) {
      const auto merged = MergeSolutions(GetMode(), solutions[i], solutions[j]);
      if (!merged) continue;
      solutions[i] = *merged;
      solutions.RemoveAt(j);
      return true;
    }
  }
  return false;
}

void IwGlobalSolver::DropWorseSolutions() {
  IwSolutionArray& solutions = *m_solutions;
  if (!m_question.keepAll) solutions.ReSize(1);
  if (IwExtremumKindOf(GetMode()) == IwExtremumKind::kNone) return;
  while (solutions.size() > 1 &&
         std::abs(solutions.GetLast().start.value - solutions[0].start.value) > GetTolerance()) {
    solutions.RemoveLast();
  }
}

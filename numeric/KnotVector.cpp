/*
 * Checks, searches, converts and rescales knot vectors. The searches bisect, so they need rising
 * knots, which AreValidKnots tests and they don't. FindSpanBefore takes the answer of FindSpan and
 * corrects it only at a knot. Knots are compared exactly, without a tolerance.
 */
#include "numeric/KnotVector.h"

#include <algorithm>
#include <cmath>

bool AreValidKnots(std::span<const double> knots, int degree) {
  const size_t order = static_cast<size_t>(degree) + 1;
  if (degree < 1 || knots.size() < 2 * order) return false;
  if (!std::ranges::all_of(knots, [](double knot) { return std::isfinite(knot); })) return false;
  if (!std::ranges::is_sorted(knots)) return false;
  for (size_t i = 0; i + order < knots.size(); ++i) {
    // In rising knots, equal ones this far apart mean that all between are equal too: for degree
    // 3, knots[0] == knots[4] is a fivefold knot.
    if (knots[i] == knots[i + order]) return false;
  }
  return knots[order - 1] < knots[knots.size() - order];
}

size_t FindSpan(std::span<const double> knots, double t) {
  if (!(t < knots.back())) {  // not-a-number goes there too
    // In 0 0 1 2 2 the first copy of the last knot has index 3, so the answer is 2, the interval
    // from 1 to 2.
    const auto end = std::ranges::lower_bound(knots, knots.back());
    return end == knots.begin() ? 0 : static_cast<size_t>(end - knots.begin()) - 1;
  }
  t = std::max(t, knots.front());
  // The last knot that isn't above t. Adding a product costs less than a branch that nobody can
  // predict.
  size_t found = 0;
  // knots[found] <= t holds throughout, and the answer is among the next "left" knots. Of equal
  // knots the last is found.
  for (size_t left = knots.size(); left > 1;) {
    const size_t half = left / 2;
    found += static_cast<size_t>(knots[found + half] <= t) * half;
    left -= half;
  }
  return found;
}

size_t FindSpanBefore(std::span<const double> knots, double t) {
  const size_t span = FindSpan(knots, t);
  if (knots[span] != t || t == knots.front()) return span;
  // t is a knot above the first one here, so its first copy has a knot before it and the
  // subtraction can't wrap.
  return static_cast<size_t>(std::ranges::lower_bound(knots, t) - knots.begin()) - 1;
}

int KnotMultiplicity(std::span<const double> knots, double t) {
  const auto [first, last] = std::equal_range(knots.begin(), knots.end(), t);
  return static_cast<int>(last - first);
}

DistinctKnots ToDistinctKnots(std::span<const double> knots) {
  DistinctKnots distinct;
  for (const double knot : knots) {
    if (distinct.values.empty() || distinct.values.back() != knot) {
      distinct.values.push_back(knot);
      distinct.multiplicities.push_back(0);
    }
    ++distinct.multiplicities.back();
  }
  return distinct;
}

std::vector<double> ToFullKnots(const DistinctKnots& distinct) {
  std::vector<double> knots;
  for (size_t i = 0; i < distinct.values.size(); ++i) {
    knots.insert(knots.end(), static_cast<size_t>(distinct.multiplicities[i]), distinct.values[i]);
  }
  return knots;
}

void MapKnots(std::span<double> knots, double start, double end) {
  if (knots.empty()) return;
  const double first = knots.front();
  const double last = knots.back();
  if (!(first < last) || !(start < end)) return;
  for (double& knot : knots) {
    const double mapped = start + (knot - first) / (last - first) * (end - start);
    // Without these two cases rounding could leave the last knot beside end or carry another one
    // past it.
    knot = knot == last ? end : std::min(mapped, end);
  }
}

// Sorted arrays. A comparison answers below 0, 0 or above 0, as <=> does.
#pragma once

#include <algorithm>
#include <compare>
#include <span>
#include <vector>

#include "include/tslib/IwStatus.h"

// Not stable.
template <class T, class Compare = std::compare_three_way>
void IwSort(std::span<T> elements, Compare compare = {}) {
  std::ranges::sort(elements, [&](const T& a, const T& b) { return compare(a, b) < 0; });
}

// An element equal to the key, or else the one before its place. Never the last of several; the
// array isn't empty.
template <class T, class Compare = std::compare_three_way>
size_t IwBisectionSearch(std::span<T> elements, const std::type_identity_t<T>& key,
                         Compare compare = {}) {
  size_t low = 0;
  size_t high = elements.size() - 1;
  while (high - low > 1) {
    const size_t middle = (low + high) / 2;
    const auto order = compare(key, elements[middle]);
    if (order == 0) return middle;
    (order > 0 ? low : high) = middle;
  }
  return low;
}

struct IwIndexRange {
  size_t first = 0;
  size_t last = 0;
};

// Moves the one element that has changed to its place, and answers which places have changed.
template <class T, class Compare = std::compare_three_way>
IwIndexRange IwResortElement(std::span<T> elements, size_t index, Compare compare = {}) {
  if (index >= elements.size()) return {index, index};
  const auto less = [&](const T& a, const T& b) { return compare(a, b) < 0; };
  T* const begin = elements.data();
  T* const changed = begin + index;
  if (index > 0 && less(*changed, changed[-1])) {
    T* const place = std::upper_bound(begin, changed, *changed, less);
    std::rotate(place, changed, changed + 1);
    return {static_cast<size_t>(place - begin), index};
  }
  T* const behind = std::upper_bound(changed + 1, begin + elements.size(), *changed, less);
  std::rotate(changed, changed + 1, behind);
  return {index, static_cast<size_t>(behind - begin) - 1};
}

// Halves the intervals between the breaks until none is more than `ratio` times as long as a
// neighbour, and puts each new break into the knots so many times. Degenerate for a ratio below 1.5
// and for breaks that don't rise.
IwStatus IwBalanceBreakpoints(double ratio, size_t multiplicity, std::vector<double>& breaks,
                              std::vector<double>& knots);

// A first or last knot that occurs more than degree + 1 times brings, with each further copy, a
// point that has no part in the spline. Other systems write such splines; the model's have none.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"

struct IdleEnds {
  size_t atStart = 0, atEnd = 0;  // so many knots, and as many points

  bool Any() const { return atStart + atEnd > 0; }
  // Of the full knots, or of one row of points or weights.
  template <class T>
  Dtk_tab<T> TakenFrom(const Dtk_tab<T>& row) const {
    return Dtk_tab<T>(std::vector(row.data() + atStart, row.data() + row.Count() - atEnd));
  }
};

inline IdleEnds FindIdleEnds(std::span<const double> fullKnots, uint32_t degree) {
  if (fullKnots.empty() || fullKnots.front() == fullKnots.back()) return {};
  const auto idle = [&](auto first, auto last) {
    const auto copies = std::adjacent_find(first, last, std::not_equal_to()) - first + 1;
    return static_cast<size_t>(std::max<std::ptrdiff_t>(copies - degree - 1, 0));
  };
  return {idle(fullKnots.begin(), fullKnots.end()), idle(fullKnots.rbegin(), fullKnots.rend())};
}

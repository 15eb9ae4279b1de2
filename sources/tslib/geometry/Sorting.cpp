/*
 * Evens out the spacing of rising breaks by repeated halving, while a knot array beside them
 * receives the same new values.
 */
#include "sources/tslib/geometry/Sorting.h"

#include <cmath>

namespace {

constexpr double kLeastRatio = 1.5;  // below it, halving may never end

// Interval i ends at break i.
bool IsTooLong(const std::vector<double>& breaks, size_t i, double ratio) {
  const auto length = [&](size_t k) { return breaks[k] - breaks[k - 1]; };
  return (i >= 2 && length(i) / length(i - 1) > ratio) ||
         (i + 1 < breaks.size() && length(i) / length(i + 1) > ratio);
}

}  // namespace

IwStatus IwBalanceBreakpoints(double ratio, size_t multiplicity, std::vector<double>& breaks,
                              std::vector<double>& knots) {
  const auto failsToRise = [](double a, double b) { return !(a < b && std::isfinite(b - a)); };
  // The negated comparison turns away a ratio that is NaN, too.
  if (!(ratio >= kLeastRatio) || std::ranges::adjacent_find(breaks, failsToRise) != breaks.end()) {
    return IwStatus::kDegenerate;
  }
  // A new break can leave a neighbour too long, so passes repeat until one adds nothing. With
  // ratio 2, the breaks 0, 1, 8 gain 4.5, then 2.75.
  for (size_t before = 0; before != breaks.size();) {
    before = breaks.size();
    for (size_t i = 1; i < breaks.size(); ++i) {
      const double middle = (breaks[i - 1] + breaks[i]) / 2;
      if (!IsTooLong(breaks, i, ratio) || middle <= breaks[i - 1] || middle >= breaks[i]) continue;
      breaks.insert(breaks.begin() + static_cast<ptrdiff_t>(i), middle);
      knots.insert(std::ranges::upper_bound(knots, middle), multiplicity, middle);
    }
  }
  return IwStatus::kSuccess;
}

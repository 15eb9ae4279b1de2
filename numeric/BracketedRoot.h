#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

struct ValueAndSlope {
  double value = 0;
  double slope = 0;
};

// A zero of a function that is negative behind `low` and positive before `high`: Newton's steps, or
// half the bracket where they leave it or are slow. It is found to the last digit, or to the
// resolution if that is coarser. The function answers a ValueAndSlope.
template <class Function>
double BracketedRoot(const Function& function, double low, double high, double resolution = 0) {
  double x = low / 2 + high / 2;
  double step = high - low;
  while (low < x && x < high && high - low > resolution) {
    const auto [value, slope] = function(x);
    const double newton = -value / slope;
    const double enough =
        std::max(resolution, std::abs(x) * std::numeric_limits<double>::epsilon() / 2);
    if (value == 0 || (std::isfinite(slope) && std::abs(newton) < enough)) break;
    (value < 0 ? low : high) = x;
    const bool good = x + newton > low && x + newton < high && std::abs(newton) < step / 2;
    const double next = good ? x + newton : low / 2 + high / 2;
    step = std::abs(next - x);
    x = next;
  }
  return x;
}

#pragma once

#include <algorithm>
#include <cmath>

// The value brought into [low, high] by whole periods of high - low. A value inside stays, the ends
// included; one from below arrives in (low, high], one from above in [low, high). An empty range
// leaves it as it is.
inline double PeriodicValue(double value, double low, double high) {
  const double period = high - low;
  if (!(period > 0) || (low <= value && value <= high)) return value;
  const double periods = std::trunc(value < low ? (high - value) / period : (low - value) / period);
  return std::clamp(value + periods * period, low, high);
}

// By as few whole periods as it takes to be no higher than the limit, or no lower. The period is
// above 0.
inline double LoweredTo(double limit, double value, double period) {
  return value > limit ? value - period * std::ceil((value - limit) / period) : value;
}
inline double RaisedTo(double limit, double value, double period) {
  return value < limit ? value + period * std::ceil((limit - value) / period) : value;
}

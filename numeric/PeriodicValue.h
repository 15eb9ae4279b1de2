#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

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

// From 0 to below 2 pi, for an angle between -pi and pi. Less than the tolerance on either side of
// 0 is 0, and a hair less than 0 doesn't round to 2 pi.
inline double PositiveAngle(double angle, double tolerance = 0) {
  constexpr double kTurn = 2 * std::numbers::pi;
  if (angle < -tolerance) return std::min(angle + kTurn, std::nextafter(kTurn, 0.0));
  return angle < tolerance ? 0 : angle;
}

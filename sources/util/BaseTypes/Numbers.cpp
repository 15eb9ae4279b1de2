/*
 * Holds small calculations without shared state.
 */
#include "sources/util/BaseTypes/Numbers.h"

#include <algorithm>
#include <limits>
#include <numbers>

using std::numbers::pi;

bool dtk_AreBelow(std::span<const uint32_t> indices, size_t count) {
  // No indices at all pass, even for a count of 0.
  return std::ranges::all_of(indices, [count](uint32_t index) { return index < count; });
}

int32_t dtk_Round(double value) {
  // NaN would pass through the clamp, and its conversion to an integer is undefined.
  if (std::isnan(value)) return 0;
  using Limits = std::numeric_limits<int32_t>;
  // Clamped as a double, which holds both limits exactly, so the cast can't overflow: 3e9 gives
  // 2147483647.
  return static_cast<int32_t>(std::clamp<double>(std::round(value), Limits::min(), Limits::max()));
}

double dtk_ScaleByPowerOf10(double value, int power) {
  return value * (power >= 1 ? std::pow(10, power) : std::pow(0.1, -power));
}

double dtk_DegToRad(double degrees) { return (degrees + degrees) * pi / 360; }
double dtk_RadToDeg(double radians) { return radians * 0.5 / pi * 360; }
double dtk_RadToGrad(double radians) { return radians / pi * 200; }

Dtk_DegreesMinutesSeconds dtk_RadToDMS(double radians) {
  constexpr double kRoundingError = 1e-8;  // degrees: 45 degrees are not 44, 59 and 59
  const double degrees = dtk_RadToDeg(radians) + kRoundingError;
  // Each step scales the part behind the point by 60: 10.5125 degrees leave 30.75 minutes, and
  // these leave 45 seconds.
  const double minutes = (degrees - std::trunc(degrees)) * 60;
  const double seconds = (minutes - std::trunc(minutes)) * 60;
  return {static_cast<int>(degrees), static_cast<int>(minutes), static_cast<int>(seconds),
          seconds - std::trunc(seconds)};
}

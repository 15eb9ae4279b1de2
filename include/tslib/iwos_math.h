// The kernel's fixed tolerances, and elementary functions that report an argument outside their
// domain and answer for the nearest one inside.
#pragma once

#include <cmath>
#include <numbers>

#include "include/tslib/IwStatus.h"

inline constexpr double kIwZero = 1e-12;         // a length below it is none
inline constexpr double kIwZeroSquared = 1e-24;  // the same for a squared length
inline constexpr double kIwZeroAngle = 1e-6;     // radians; directions closer than this are one
inline constexpr double kIwHuge = 1e20;          // no bound
inline constexpr double kIwPi = std::numbers::pi;

constexpr double IwDegrees(double radians) { return radians * 180 / kIwPi; }
constexpr double IwRadians(double degrees) { return degrees * kIwPi / 180; }

// What counts as no difference beside a number of this size.
inline double IwZeroBeside(double x) { return (std::abs(x) + 1) * kIwZero; }
inline bool IwAreEqual(double x, double y) { return std::abs(x - y) < IwZeroBeside(x); }

inline double IwSqrt(double x) {
  if (!(x < 0)) return std::sqrt(x);
  IwReportStatus(IwStatus::kError, iw_site::kNegativeRoot);
  return 0;
}
double IwACos(double x);
double IwASin(double x);

// Small calculations with numbers: finite or not, rounding, angles in other units, indices.
#pragma once

#include <cmath>
#include <cstdint>
#include <span>

inline bool dtk_IsNanOrInfinite(double value) { return !std::isfinite(value); }

// Whether a table with so many entries has them all.
bool dtk_AreBelow(std::span<const uint32_t> indices, size_t count);

// The nearest integer, halves away from zero. Stays within 32 bits; 0 for NaN.
int32_t dtk_Round(double value);
double dtk_ScaleByPowerOf10(double value, int power);

double dtk_DegToRad(double degrees);
double dtk_RadToDeg(double radians);
double dtk_RadToGrad(double radians);

struct Dtk_DegreesMinutesSeconds {
  int degrees, minutes, seconds;
  double fraction;  // of a second
};
Dtk_DegreesMinutesSeconds dtk_RadToDMS(double radians);

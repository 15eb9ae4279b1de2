// The limits that the whole geometry library shares. Lengths are millimetres, angles radians.
#pragma once

#include <numbers>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"  // kUnbounded: a range's missing end

namespace cdtk {

// Points that are closer are one point; a shorter vector has no direction, and a smaller offset is
// none.
inline constexpr double kTolerance = 1e-7;

// How far a joined or prolonged curve may stray, and how closely a curve is sampled where only its
// rough length matters.
inline constexpr double kCoarseTolerance = 0.01;

// A smaller pivot or determinant makes a linear system singular.
inline constexpr double kSingular = 1e-13;

inline constexpr double kPi = std::numbers::pi;
inline constexpr double kTwoPi = 2 * std::numbers::pi;

}  // namespace cdtk

// What becomes of a surface's offset when all of its carrier's points move, and keep their (u, v).
#pragma once

#include <cmath>

#include "cdtk/base/Tolerances.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

namespace cdtk {

// The offset's factor. It is negative for a matrix that mirrors, which turns Du x Dv over.
inline double OffsetFactorOf(const CDtk3d_Matrix& matrix) {
  const double determinant = matrix.Determinant();
  const bool scales = std::abs(std::abs(determinant) - 1) > kTolerance;
  return scales ? std::cbrt(determinant) : std::copysign(1.0, determinant);
}

}  // namespace cdtk

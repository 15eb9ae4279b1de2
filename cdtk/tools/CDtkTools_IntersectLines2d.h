// Where two unbounded lines of a plane cross.
#pragma once

#include <cmath>
#include <optional>

#include "cdtk/base/Dtk_2dpnt.h"

struct CDtkTools_LinePoints {
  Dtk_2dpnt from, to;
};

// None when the cross product of the two steps, as long as they are, is below the tolerance.
inline std::optional<Dtk_2dpnt> CDtkTools_IntersectLines2d(const CDtkTools_LinePoints& first,
                                                           const CDtkTools_LinePoints& second,
                                                           double tolerance) {
  const Dtk_2ddir step1 = first.to - first.from, step2 = second.to - second.from;
  const double determinant = step1.CrossProduct(step2);
  if (std::abs(determinant) < tolerance || determinant == 0) return std::nullopt;
  return first.from + step1 * ((second.from - first.from).CrossProduct(step2) / determinant);
}

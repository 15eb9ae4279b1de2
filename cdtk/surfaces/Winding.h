// Which ways a surface closes, and how often a curve or face may go round it.
#pragma once

#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"

inline bool HasTwoSeams(const CDtk3d_Surf& surface) {
  return surface.Range(kU).HasSeam() && surface.Range(kV).HasSeam();
}
// Closed both ways, without a pole.
inline bool IsTorusLike(const CDtk3d_Surf& surface) {
  return HasTwoSeams(surface) && !surface.HasDegenerateBoundary();
}

// No sound face or curve goes round its surface more often than that.
inline constexpr double kMostTurns = 1000;

inline bool CDtk_WindsTooOften(const CDtk3d_Surf& surface, const CDtk2d_Box& box,
                               double mostTurns = kMostTurns) {
  return std::ranges::any_of(kBothDirections, [&](Along along) {
    const double turn = surface.Range(along).WrapLength();
    return turn != 0 && !(cdtk::Coordinate(box.max - box.min, along) <= mostTurns * turn);
  });
}

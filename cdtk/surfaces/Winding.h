#pragma once

#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"

// Whether a (u, v) box goes round the surface more often than any sound face or curve does.
inline bool CDtk_WindsTooOften(const CDtk3d_Surf& surface, const CDtk2d_Box& box) {
  constexpr double kMostTurns = 100;
  return std::ranges::any_of(kBothDirections, [&](Along along) {
    const double turn = surface.Range(along).WrapLength();
    return turn != 0 && !(cdtk::Coordinate(box.max - box.min, along) <= kMostTurns * turn);
  });
}

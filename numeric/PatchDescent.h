#pragma once

#include <array>

#include "numeric/BSplineSurface.h"

// The local half of the search for a surface's nearest point: Newton's method, kept inside a
// rectangle of parameters and made to go downhill.

using PatchPlace = std::array<double, 2>;  // (u, v), each from 0 to 1

// May have no width in a direction.
struct PatchRectangle {
  PatchPlace low, high;

  PatchPlace Middle() const { return {(low[0] + high[0]) / 2, (low[1] + high[1]) / 2}; }
  bool Holds(const PatchPlace& place) const {
    return low[0] <= place[0] && place[0] <= high[0] && low[1] <= place[1] && place[1] <= high[1];
  }
};

struct PatchMinimum {
  PatchPlace place{};
  double square = 0;       // of the distance
  bool converged = false;  // else it is the lowest place that was met
};

// A place where a Bezier patch is locally nearest to the origin. A fourth coordinate is the weight.
PatchMinimum DescendToOrigin(const BSplineSurfaceView& patch, const PatchRectangle& part,
                             const PatchPlace& start);

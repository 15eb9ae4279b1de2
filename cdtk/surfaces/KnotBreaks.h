// Where a surface changes abruptly from one span of its knots to the next. Spans shorter than 1e-8
// don't count, and the results rise.
#pragma once

#include <span>
#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace cdtk {

// The knots of the spans that hold the range. None when these are fewer than three spans.
std::span<const double> KnotsAround(std::span<const double> knots, const Dtk_Range& range);

// A knot between two spans, one of which is more than `ratio` times as long as the other.
struct SpacingJump {
  double knot = 0, before = 0, after = 0;
};
std::vector<SpacingJump> SpacingJumps(std::span<const double> knots, double ratio);

// Halfway between the middles of two spans of the direction `along` whose curvatures differ so,
// unless both are slight. These are taken on the line `across`, in the direction `bending`.
std::vector<double> CurvatureJumps(const CDtk3d_Surf& surface, Along along, double across,
                                   Along bending, std::span<const double> knots, double ratio);

}  // namespace cdtk

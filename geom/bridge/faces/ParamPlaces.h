// Places in (u, v), held against a surface's ranges and periods.
#pragma once

#include <cmath>

#include "cdtk/surfaces/CDtk3d_Surf.h"

// How many periods it takes to cover a distance; 0 unless it is positive. Numbers that aren't
// finite, as those of unbounded curves, and more than a million periods also give 0.
inline double PeriodsToCover(double distance, double period) {
  constexpr double kMost = 1e6;
  const double count = std::ceil(distance / period);
  return count > 0 && count <= kMost ? count : 0;
}

// The whole periods that bring a stretch into a range: up past its start, then down below its end.
inline double ShiftIntoRange(const Dtk_Range& stretch, const Dtk_Range& range, double period) {
  const double up = period * PeriodsToCover(range.start - stretch.start, period);
  return up - period * PeriodsToCover(stretch.end + up - range.end, period);
}

// By more than so many lengths of the range.
inline bool LeavesRange(const CDtk2d_Box& box, Along along, const Dtk_Range& range,
                        double lengths) {
  const double margin = lengths * range.Length();
  return cdtk::Coordinate(box.min, along) < range.start - margin ||
         cdtk::Coordinate(box.max, along) > range.end + margin;
}

inline bool SpansHalfOfRange(const CDtk3d_Surf& surface, const Dtk_2ddir& gap) {
  return std::abs(gap.x) > surface.Range(kU).Length() / 2 ||
         std::abs(gap.y) > surface.Range(kV).Length() / 2;
}

// A box as the search for pairs of boxes takes it.
#pragma once

#include <limits>

#include "cdtk/base/CDtk_Box.h"
#include "numeric/BoxPairs.h"

namespace cdtk {

// One that isn't valid meets all others.
template <class Pnt>
AxisBox SearchBox(const CDtk_Box<Pnt>& box, double margin) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  AxisBox result;
  for (int axis = 0; axis < kDimension<Pnt>; ++axis) {
    const auto i = static_cast<size_t>(axis);
    result.low[i] = box.valid ? Coordinate(box.min, axis) - margin : -kInfinity;
    result.high[i] = box.valid ? Coordinate(box.max, axis) + margin : kInfinity;
  }
  return result;
}

}  // namespace cdtk

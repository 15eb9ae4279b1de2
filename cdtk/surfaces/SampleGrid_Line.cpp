// The cells of a sample grid that a line may pass through.
#include <algorithm>

#include "cdtk/surfaces/SampleGrid.h"

namespace {

// The box is widened a little, since triangles are met with a tolerance.
bool Passes(const Dtk_Axis& line, const AxisBox& box) {
  constexpr double kMarginShare = 1e-6;
  double margin = 0;
  for (size_t k = 0; k < 3; ++k) margin += kMarginShare * (box.high[k] - box.low[k]);

  double enters = -kUnbounded, leaves = kUnbounded;
  for (size_t k = 0; k < 3; ++k) {
    const double from = cdtk::Coordinate(line.point, static_cast<int>(k));
    const double rate = cdtk::Coordinate(line.direction, static_cast<int>(k));
    const double toLow = box.low[k] - margin - from, toHigh = box.high[k] + margin - from;
    if (rate == 0) {
      if (toLow > 0 || toHigh < 0) return false;
    } else {
      enters = std::max(enters, std::min(toLow / rate, toHigh / rate));
      leaves = std::min(leaves, std::max(toLow / rate, toHigh / rate));
    }
  }
  return enters <= leaves;
}

}  // namespace

std::vector<SampleGrid::Index> SampleGrid::CellsNear(const Dtk_Axis& line) const {
  std::vector<Index> cells;
  for (const size_t index : m_blocks.Where([&](const AxisBox& box) { return Passes(line, box); })) {
    const auto [first, end] = BlockAt(index);
    for (size_t j = first[kV]; j < end[kV]; ++j) {
      for (size_t i = first[kU]; i < end[kU]; ++i) cells.push_back({i, j});
    }
  }
  return cells;
}

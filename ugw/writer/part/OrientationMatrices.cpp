/*
 * Lets records with the same orientation share one matrix. Each known matrix sits in a hash map
 * under its six axis values, rounded to cells. A search visits the cells that a match could have
 * been rounded to and compares the values there against the tolerance. What isn't found is listed
 * in the part and remembered for the next search.
 */
#include "ugw/writer/part/OrientationMatrices.h"

#include <algorithm>
#include <cmath>

#include "ugw/om/part/PartLists.h"

namespace Dtk_Ugw {
namespace {

using UGS::MATRIX;

// Wide enough for most searches to stay in one cell.
constexpr double kCellWidth = 100 * OrientationMatrices::kTolerance;

int64_t Rounded(double value) { return std::llround(value / kCellWidth); }

bool AreSame(const MATRIX& a, const MATRIX& b) {
  return std::ranges::equal(a.axes, b.axes, [](double first, double second) {
    return std::abs(first - second) <= OrientationMatrices::kTolerance;
  });
}

}  // namespace

OrientationMatrices::OrientationMatrices(UGS::RM_part& part) : m_part(part) {
  for (const auto& record : part.GetPartTabList(UGS::PartList::kMatrices)) {
    auto matrix = DynamicCast<MATRIX>(record);
    // Of matrices that are alike the first one listed wins; the others stay in the part but are
    // not handed out.
    if (matrix && !Find(*matrix)) Remember(std::move(matrix));
  }
}

ShaPtr<MATRIX> OrientationMatrices::FindOrCreateMatrix(const Dtk_transfo& frame) {
  auto matrix = MakeShared<MATRIX>(frame);
  if (auto known = Find(*matrix)) return known;
  m_part.AddToPartTab(UGS::PartList::kMatrices, matrix);
  Remember(matrix);
  return matrix;
}

size_t OrientationMatrices::CellHash::operator()(const Cell& cell) const {
  constexpr size_t kMultiplier = 0x9E3779B97F4A7C15;  // odd, with well-mixed bits
  size_t hash = 0;
  for (const int64_t value : cell) hash = hash * kMultiplier + static_cast<size_t>(value);
  return hash;
}

// Each value that lies at the border between two cells doubles their number.
auto OrientationMatrices::CellsWithinTolerance(const MATRIX& matrix) -> std::vector<Cell> {
  std::vector<Cell> cells(1);
  for (size_t i = 0; i < matrix.axes.size(); ++i) {
    // Cells are 1e-7 wide. A value of 0.5e-7 gives 0 for low and 1 for high, as a match may lie on
    // either side; a value of 0 gives 0 twice. With all six values at borders there are 64 cells.
    const int64_t low = Rounded(matrix.axes[i] - kTolerance);
    const int64_t high = Rounded(matrix.axes[i] + kTolerance);
    for (Cell& cell : cells) cell[i] = low;
    if (high == low) continue;
    // Runs over a copy, because push_back may move the cells that are being read.
    for (Cell cell : std::vector(cells)) {
      cell[i] = high;
      cells.push_back(cell);
    }
  }
  return cells;
}

ShaPtr<MATRIX> OrientationMatrices::Find(const MATRIX& wanted) const {
  for (const Cell& cell : CellsWithinTolerance(wanted)) {
    const auto inCell = m_matrices.find(cell);
    if (inCell == m_matrices.end()) continue;
    for (const auto& matrix : inCell->second) {
      if (AreSame(*matrix, wanted)) return matrix;
    }
  }
  return nullptr;
}

void OrientationMatrices::Remember(ShaPtr<MATRIX> matrix) {
  Cell cell;
  std::ranges::transform(matrix->axes, cell.begin(), Rounded);
  m_matrices[cell].push_back(std::move(matrix));
}

}  // namespace Dtk_Ugw

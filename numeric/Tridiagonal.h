#pragma once

#include <cstddef>
#include <vector>

// One equation: below * x[i - 1] + diagonal * x[i] + above * x[i + 1].
struct TridiagonalRow {
  double below = 0;
  double diagonal = 1;
  double above = 0;
};

// Thomas's algorithm, for systems whose diagonal dominates: no rows are exchanged, and no pivot is
// looked at. Several right sides are solved together; the numbers of one row stand side by side.
inline std::vector<double> solve_tridiagonal(std::vector<TridiagonalRow> rows,
                                             std::vector<double> rightSides) {
  if (rows.empty()) return rightSides;
  const size_t count = rightSides.size() / rows.size();
  for (size_t i = 0; i < rows.size(); ++i) {
    const double pivot = rows[i].diagonal - (i > 0 ? rows[i].below * rows[i - 1].above : 0);
    rows[i].above /= pivot;
    for (size_t k = i * count; k < (i + 1) * count; ++k) {
      if (i > 0) rightSides[k] -= rows[i].below * rightSides[k - count];
      rightSides[k] /= pivot;
    }
  }
  for (size_t i = rows.size() - 1; i-- > 0;) {
    for (size_t k = i * count; k < (i + 1) * count; ++k) {
      rightSides[k] -= rows[i].above * rightSides[k + count];
    }
  }
  return rightSides;
}

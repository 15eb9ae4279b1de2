#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "numeric/BandedMatrix.h"

// A small system of linear equations with a full matrix, solved by elimination with row exchange.
// The matrix is factored when the system is made; `rows` holds its size * size entries row by row
// and is left as it is.
class DenseSystem {
 public:
  DenseSystem(std::span<const double> rows, size_t size);

  // Also when nothing but rounding is left of a pivot, or an entry isn't finite.
  bool IsSingular() const { return singular_; }

  // Both are 0 for a singular matrix. Who holds a system to be unsolvable earlier compares the
  // magnitude of the smallest pivot with a limit of their own.
  double Determinant() const { return singular_ ? 0 : factors_.Determinant(); }
  double SmallestPivot() const { return singular_ ? 0 : factors_.SmallestPivot(); }

  // Replaces right sides by their solutions; the numbers of row i stand side by side, from
  // rightSides[i * count] on. For regular systems only, like the inverse.
  void Solve(std::span<double> rightSides, size_t count = 1) const {
    factors_.Solve(rightSides, count);
  }

  std::vector<double> Inverse() const;  // row by row

 private:
  BandedMatrix factors_;
  bool singular_;
};

/*
 * Solves banded linear systems by elimination with row exchange, inside one array. Factor
 * overwrites the matrix with the upper triangle and, below the diagonal, the multipliers, and
 * notes each exchange in exchangedWith_. Solve, Determinant and SmallestPivot read that result, so
 * they need a Factor that returned true.
 */
#include "numeric/BandedMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// A pivot this small beside the largest entry of its column has lost all its digits.
constexpr double kLostPivot = 64 * std::numeric_limits<double>::epsilon();

// a -= factor * b
void SubtractMultiple(double* a, const double* b, double factor, size_t count) {
  for (size_t i = 0; i < count; ++i) a[i] -= factor * b[i];
}

}  // namespace

// An exchange can lift a row by up to `below` places, and its entries then reach that much farther
// right of the diagonal; above_ includes this room.
BandedMatrix::BandedMatrix(size_t size, size_t below, size_t above) : size_(size) {
  const size_t widest = size > 0 ? size - 1 : 0;
  below_ = std::min(below, widest);
  above_ = std::min(below_ + above, widest);
  // Each row holds its part of the band only, unless whole rows take less room.
  const bool wholeRows = below_ + above_ >= size;
  // Rows are one entry longer than the stride, as the column index in Index moves on by one per
  // row as well. For size 10 with 2 diagonals on either side, above_ is 4, the stride 6, and row r
  // takes the entries 7r to 7r + 6.
  stride_ = wholeRows ? size : below_ + above_;
  offset_ = wholeRows ? 0 : below_;
  entries_.resize(wholeRows ? size * size : size * (stride_ + 1));
}

size_t BandedMatrix::LastRow(size_t pivot) const { return std::min(pivot + below_, size_ - 1); }

size_t BandedMatrix::LastColumn(size_t pivot) const { return std::min(pivot + above_, size_ - 1); }

// Has to run before elimination, which overwrites the entries that the pivots are measured
// against.
std::vector<double> BandedMatrix::LargestInColumns() const {
  std::vector<double> largest(size_);
  for (size_t row = 0; row < size_; ++row) {
    for (size_t column = row - std::min(row, below_); column <= LastColumn(row); ++column) {
      largest[column] = std::max(largest[column], std::abs(entries_[Index(row, column)]));
    }
  }
  return largest;
}

// Taking the largest entry keeps the multipliers at magnitude 1 or less. On a tie the upper row
// stays, which saves an exchange.
size_t BandedMatrix::PivotRow(size_t column) const {
  size_t best = column;
  for (size_t row = column + 1; row <= LastRow(column); ++row) {
    if (std::abs(entries_[Index(row, column)]) > std::abs(entries_[Index(best, column)]))
      best = row;
  }
  return best;
}

void BandedMatrix::Eliminate(size_t pivot) {
  const double* pivotRow = &entries_[Index(pivot, pivot)];
  const size_t others = LastColumn(pivot) - pivot;
  for (size_t row = pivot + 1; row <= LastRow(pivot); ++row) {
    double* entry = &entries_[Index(row, pivot)];
    if (*entry == 0) continue;
    *entry /= *pivotRow;  // kept for the right sides
    SubtractMultiple(entry + 1, pivotRow + 1, *entry, others);
  }
}

bool BandedMatrix::Factor() {
  const std::vector<double> largest = LargestInColumns();
  exchangedWith_.resize(size_);
  for (size_t k = 0; k < size_; ++k) {
    const size_t row = PivotRow(k);
    // Written so that a matrix with entries that aren't finite is singular, too.
    if (!(std::abs(entries_[Index(row, k)]) > kLostPivot * largest[k])) return false;
    exchangedWith_[k] = row;
    if (row != k) {
      // Only columns from k on are exchanged. Earlier multipliers stay in their rows, so Solve
      // must alternate exchanges and subtractions in the same order.
      double* from = &entries_[Index(row, k)];
      std::swap_ranges(from, from + LastColumn(k) - k + 1, &entries_[Index(k, k)]);
    }
    Eliminate(k);
  }
  return true;
}

// With rows (1, 2) and (4, 4) and right sides 5 and 12, the exchange gives 12 and 5, the
// multiplier 0.25 leaves 2, and going back up yields 2 and then (12 - 4 * 2) / 4 = 1.
void BandedMatrix::Solve(std::span<double> rightSides, size_t count) const {
  double* const sides = rightSides.data();
  for (size_t k = 0; k < size_; ++k) {
    double* const solved = sides + k * count;
    if (const size_t row = exchangedWith_[k]; row != k) {
      std::swap_ranges(solved, solved + count, sides + row * count);
    }
    for (size_t row = k + 1; row <= LastRow(k); ++row) {
      SubtractMultiple(sides + row * count, solved, entries_[Index(row, k)], count);
    }
  }
  for (size_t k = size_; k-- > 0;) {
    double* const solved = sides + k * count;
    for (size_t column = k + 1; column <= LastColumn(k); ++column) {
      SubtractMultiple(solved, sides + column * count, entries_[Index(k, column)], count);
    }
    for (size_t i = 0; i < count; ++i) solved[i] /= entries_[Index(k, k)];
  }
}

double BandedMatrix::Determinant() const {
  double product = 1;
  for (size_t k = 0; k < size_; ++k) {
    const double pivot = entries_[Index(k, k)];
    // Each row exchange flips the sign.
    product *= exchangedWith_[k] == k ? pivot : -pivot;
  }
  return product;
}

double BandedMatrix::SmallestPivot() const {
  double smallest = std::numeric_limits<double>::infinity();
  for (size_t k = 0; k < size_; ++k) smallest = std::min(smallest, std::abs(entries_[Index(k, k)]));
  return smallest;
}

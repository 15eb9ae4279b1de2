#pragma once

#include <cstddef>
#include <span>
#include <vector>

// A square matrix whose entries lie in a band about the diagonal, for systems of linear equations:
// fill it, factor it once, then solve for as many right sides as wanted. Time and memory grow with
// the width of the band, not with the square of the size.
class BandedMatrix {
 public:
  // `below` and `above` count the diagonals on either side of the main one. All entries are 0.
  BandedMatrix(size_t size, size_t below, size_t above);

  size_t Size() const { return size_; }

  // An entry inside the band. Entries can be read and changed until the matrix is factored.
  double& operator()(size_t row, size_t column) { return entries_[Index(row, column)]; }

  // Elimination with row exchange. False when the matrix is singular, which includes one where
  // nothing but rounding is left of a pivot; it can't be used any further then.
  [[nodiscard]] bool Factor();

  // Replaces right sides by their solutions. All of them are solved together: the numbers of
  // row i stand side by side, from rightSides[i * count] on.
  void Solve(std::span<double> rightSides, size_t count = 1) const;

  // Of the factored matrix.
  double Determinant() const;
  double SmallestPivot() const;  // its magnitude

 private:
  size_t Index(size_t row, size_t column) const { return row * stride_ + offset_ + column; }
  size_t LastRow(size_t pivot) const;
  size_t LastColumn(size_t pivot) const;
  std::vector<double> LargestInColumns() const;
  size_t PivotRow(size_t column) const;
  void Eliminate(size_t pivot);

  size_t size_;
  size_t below_;
  size_t above_;  // with the room that row exchanges need
  size_t stride_;
  size_t offset_;
  std::vector<double> entries_;
  std::vector<size_t> exchangedWith_;  // for each pivot the row that it came from
};

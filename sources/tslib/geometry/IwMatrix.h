// A small dense matrix, with the linear algebra of the solvers. Up to 36 elements it allocates
// nothing. Shapes that don't fit are an error and change nothing.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "include/tslib/IwVector3d.h"
#include "sources/tslib/geometry/IwFew.h"

struct IwEigenvector {
  double value = 0;
  IwVector3d vector;  // not of length 1
};

class IwMatrix {
 public:
  IwMatrix() = default;
  IwMatrix(size_t rows, size_t columns);  // zeros
  IwMatrix(const IwVector3d& row0, const IwVector3d& row1, const IwVector3d& row2);

  size_t GetRows() const { return m_rows; }
  size_t GetColumns() const { return m_columns; }
  std::span<double> operator[](size_t row) {
    return {(m_large.empty() ? m_small.data() : m_large.data()) + row * m_columns, m_columns};
  }
  std::span<const double> operator[](size_t row) const {
    return {(m_large.empty() ? m_small.data() : m_large.data()) + row * m_columns, m_columns};
  }

  IwResult<IwMatrix> Add(const IwMatrix& other) const;
  IwResult<IwMatrix> Multiply(const IwMatrix& other) const;
  IwResult<std::vector<double>> MultiplyVector(std::span<const double> x) const;
  void Scale(double factor);
  IwStatus SetIdentity();
  IwResult<double> Determinant3x3() const;

  // Replaces the matrix by its factors and notes each column's pivot row. A pivot of 0 becomes
  // 1e-12, and the answer a warning; a row of zeros is an error.
  IwStatus LUDecompose(std::span<size_t> pivotRows);
  IwStatus LUBackSubstitute(std::span<const size_t> pivotRows, std::span<const double> b,
                            std::span<double> x) const;  // x may be b
  // Fills x, also with the warning. Degenerate for sizes that don't fit, and beyond 1,000 rows.
  IwStatus Solve(std::span<const double> b, std::span<double> x) const;
  IwStatus Invert();

  // For a singular matrix, a vector that it takes to zero; empty when none was found.
  IwResult<std::vector<double>> NullVector() const;
  IwResult<IwFew<double, 4>> Eigenvalues3x3() const;  // the real ones, falling, each once
  IwResult<IwFew<IwEigenvector, 3>> Eigenvectors3x3() const;

  void Dump() const;

 private:
  bool HasShape(size_t rows, size_t columns) const {
    return m_rows == rows && m_columns == columns;
  }

  size_t m_rows = 0;
  size_t m_columns = 0;
  std::array<double, 36> m_small{};
  std::vector<double> m_large;
};

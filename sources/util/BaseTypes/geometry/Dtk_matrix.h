// A dense matrix of any size.
#pragma once

#include <optional>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Object.h"

// Stored by rows in one block. Indices aren't checked.
class Dtk_matrix : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_MATRIX;

  Dtk_matrix() : Dtk_matrix(Identity(4)) {}
  Dtk_matrix(size_t rows, size_t columns)  // all zero
      : m_rows(rows), m_columns(columns), m_elements(rows * columns) {}
  static Dtk_matrix Identity(size_t rows, size_t columns);  // ones on the diagonal
  static Dtk_matrix Identity(size_t size) { return Identity(size, size); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  size_t RowCount() const { return m_rows; }
  size_t ColumnCount() const { return m_columns; }
  bool IsEmpty() const { return m_elements.empty(); }
  double* operator[](size_t row) { return m_elements.data() + row * m_columns; }
  const double* operator[](size_t row) const { return m_elements.data() + row * m_columns; }
  double& operator()(size_t row, size_t column) { return (*this)[row][column]; }
  double operator()(size_t row, size_t column) const { return (*this)[row][column]; }

  // Sum and difference throw "Out Of Range" for a matrix of another size.
  Dtk_matrix operator+(const Dtk_matrix& other) const;
  Dtk_matrix operator-(const Dtk_matrix& other) const;
  Dtk_matrix operator*(double factor) const;

  // For sizes that don't fit the product is nothing; the other two give the 1x1 matrix [1].
  std::optional<Dtk_matrix> NewProduct(const Dtk_matrix& other) const;
  [[nodiscard]] Dtk_matrix Multiply(const Dtk_matrix& other) const;
  Dtk_matrix operator*(const Dtk_matrix& other) const { return Multiply(other); }

  void Negate();
  void SetZero();
  void Transpose();

  double Determinant() const;  // 0 unless it is square
  // False when there is no finite inverse, or none that is found with the rows in their order. Then
  // the matrix stays.
  enum class Rows { kMayChangePlaces, kInTheirOrder };
  bool Invert(Rows rows = Rows::kMayChangePlaces);
  bool Invert3x3();  // the block at the top left
  bool IsIdentity4() const;
  bool operator==(const Dtk_matrix& other) const;  // within 1e-8

  struct Block {
    size_t firstRow, lastRow, firstColumn, lastColumn;  // bounds included
  };
  std::optional<Dtk_matrix> SubMatrix(const Block& block) const;
  std::optional<Dtk_matrix> Minor(size_t row) const;  // without this row and the first column
  int Paste(const Dtk_matrix& source, size_t row, size_t column);  // 0, or -1 when it doesn't fit

 private:
  size_t m_rows, m_columns;
  std::vector<double> m_elements;
};

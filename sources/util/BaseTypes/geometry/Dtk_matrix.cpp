#include "sources/util/BaseTypes/geometry/Dtk_matrix.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "numeric/DenseSystem.h"
#include "sources/util/BaseTypes/Dtk_Exception.h"

namespace {

constexpr double kEqualElements = 1e-8;

// Systems with smaller pivots count as singular. The 3x3 matrices hold frames at any scale.
double LeastPivot(size_t size) {
  if (size == 1) return 1e-13;
  return size == 3 ? 0 : 1e-10;
}

// Without an exchange of rows, each pivot is the quotient of two determinants at the top left.
bool HasPivotsInOrder(const Dtk_matrix& matrix) {
  constexpr double kLeastPivot = 1e-10;
  double before = 1;
  for (size_t last = 0; last < matrix.RowCount(); ++last) {
    const double determinant = matrix.SubMatrix({0, last, 0, last})->Determinant();
    if (!(std::abs(determinant / std::exchange(before, determinant)) >= kLeastPivot)) return false;
  }
  return true;
}

}  // namespace

Dtk_matrix Dtk_matrix::Identity(size_t rows, size_t columns) {
  Dtk_matrix identity(rows, columns);
  for (size_t i = 0; i < std::min(rows, columns); ++i) identity(i, i) = 1;
  return identity;
}

Dtk_matrix Dtk_matrix::operator+(const Dtk_matrix& other) const {
  if (m_rows != other.m_rows || m_columns != other.m_columns) dtk_ThrowOutOfRange();
  Dtk_matrix sum = *this;
  for (size_t i = 0; i < m_elements.size(); ++i) sum.m_elements[i] += other.m_elements[i];
  return sum;
}

Dtk_matrix Dtk_matrix::operator-(const Dtk_matrix& other) const { return *this + other * -1; }

Dtk_matrix Dtk_matrix::operator*(double factor) const {
  Dtk_matrix product = *this;
  for (double& element : product.m_elements) element *= factor;
  return product;
}

Dtk_matrix Dtk_matrix::Multiply(const Dtk_matrix& other) const {
  return NewProduct(other).value_or(Identity(1));
}

std::optional<Dtk_matrix> Dtk_matrix::NewProduct(const Dtk_matrix& other) const {
  if (IsEmpty() || other.IsEmpty() || m_columns != other.m_rows) return std::nullopt;
  Dtk_matrix product(m_rows, other.m_columns);
  for (size_t row = 0; row < m_rows; ++row) {
    for (size_t inner = 0; inner < m_columns; ++inner) {
      const double factor = (*this)(row, inner);
      for (size_t column = 0; column < other.m_columns; ++column) {
        product(row, column) += factor * other(inner, column);
      }
    }
  }
  return product;
}

void Dtk_matrix::Negate() {
  for (double& element : m_elements) element = -element;
}

void Dtk_matrix::SetZero() { std::ranges::fill(m_elements, 0); }

void Dtk_matrix::Transpose() {
  Dtk_matrix transposed(m_columns, m_rows);
  for (size_t row = 0; row < m_rows; ++row) {
    for (size_t column = 0; column < m_columns; ++column) {
      transposed(column, row) = (*this)(row, column);
    }
  }
  *this = std::move(transposed);
}

double Dtk_matrix::Determinant() const {
  if (IsEmpty() || m_rows != m_columns) return 0;
  return DenseSystem(m_elements, m_rows).Determinant();
}

bool Dtk_matrix::Invert(Rows rows) {
  if (m_rows != m_columns) return false;
  if (rows == Rows::kInTheirOrder && m_rows > 1 && !HasPivotsInOrder(*this)) return false;
  const DenseSystem system(m_elements, m_rows);
  if (system.IsSingular() || system.SmallestPivot() < LeastPivot(m_rows)) return false;
  std::vector<double> inverse = system.Inverse();
  if (!std::ranges::all_of(inverse, [](double element) { return std::isfinite(element); })) {
    return false;
  }
  m_elements = std::move(inverse);
  return true;
}

bool Dtk_matrix::Invert3x3() {
  std::optional<Dtk_matrix> block = SubMatrix({0, 2, 0, 2});
  return block && block->Invert() && Paste(*block, 0, 0) == 0;
}

bool Dtk_matrix::IsIdentity4() const { return *this == Identity(4); }

bool Dtk_matrix::operator==(const Dtk_matrix& other) const {
  return m_rows == other.m_rows && m_columns == other.m_columns &&
         std::ranges::equal(m_elements, other.m_elements,
                            [](double a, double b) { return std::abs(a - b) <= kEqualElements; });
}

std::optional<Dtk_matrix> Dtk_matrix::SubMatrix(const Block& block) const {
  const auto [firstRow, lastRow, firstColumn, lastColumn] = block;
  if (lastRow < firstRow || lastRow >= m_rows) return std::nullopt;
  if (lastColumn < firstColumn || lastColumn >= m_columns) return std::nullopt;
  Dtk_matrix part(lastRow - firstRow + 1, lastColumn - firstColumn + 1);
  for (size_t row = 0; row < part.m_rows; ++row) {
    std::copy_n((*this)[firstRow + row] + firstColumn, part.m_columns, part[row]);
  }
  return part;
}

std::optional<Dtk_matrix> Dtk_matrix::Minor(size_t row) const {
  if (row >= m_rows || m_columns == 0) return std::nullopt;
  Dtk_matrix rest(m_rows - 1, m_columns - 1);
  for (size_t i = 0; i < rest.m_rows; ++i) {
    std::copy_n((*this)[i < row ? i : i + 1] + 1, rest.m_columns, rest[i]);
  }
  return rest;
}

int Dtk_matrix::Paste(const Dtk_matrix& source, size_t row, size_t column) {
  if (row > m_rows || source.m_rows > m_rows - row) return -1;
  if (column > m_columns || source.m_columns > m_columns - column) return -1;
  for (size_t i = 0; i < source.m_rows; ++i) {
    std::copy_n(source[i], source.m_columns, (*this)[row + i] + column);
  }
  return 0;
}

/*
 * Builds, inverts and combines linear maps of the plane, held as two columns. The compound
 * operators build a whole new matrix before they assign it, so an operand may be the matrix
 * itself. Subtraction and PreMultiply are put together from the other operators.
 */
#include "cdtk/base/CDtk2d_Matrix.h"

#include "cdtk/base/Tolerances.h"

CDtk2d_Matrix CDtk2d_Matrix::Rotation(double angle) {
  const Dtk_2ddir x(std::cos(angle), std::sin(angle));
  return {x, x.Normal()};
}

void CDtk2d_Matrix::SetSymmetry(const Dtk_2ddir& axis) {
  // A point p goes to 2 (p . axis) axis - p, and each column is this for one unit vector. The axis
  // (0, 1) gives the columns (-1, 0) and (0, 1).
  SetColumns(2 * axis.x * axis - Dtk_2ddir(1, 0), 2 * axis.y * axis - Dtk_2ddir(0, 1));
}

void CDtk2d_Matrix::SetRow(int i, const Dtk_2ddir& v) {
  CDtk2d_Matrix rows = Transposed();
  rows.SetColumn(i, v);
  *this = rows.Transposed();
}

void CDtk2d_Matrix::SetDiagonal(const Dtk_2ddir& v) {
  m_columns[0].x = v.x;
  m_columns[1].y = v.y;
}

bool CDtk2d_Matrix::IsSingular() const { return std::abs(Determinant()) < cdtk::kSingular; }

double CDtk2d_Matrix::Invert() {
  if (IsSingular()) return 0;
  const double determinant = Determinant();
  const auto [a, b] = m_columns;
  // The columns (2, 0) and (0, 4) have the determinant 8 and become (0.5, 0) and (0, 0.25).
  SetColumns(Dtk_2ddir(b.y, -a.y) / determinant, Dtk_2ddir(-b.x, a.x) / determinant);
  return determinant;
}

// A singular matrix comes back unchanged, and nothing in the result tells so. Test IsSingular
// first where it matters.
CDtk2d_Matrix CDtk2d_Matrix::Inverted() const {
  CDtk2d_Matrix inverse = *this;
  inverse.Invert();
  return inverse;
}

CDtk2d_Matrix CDtk2d_Matrix::Transposed() const {
  const auto& [a, b] = m_columns;
  return {Dtk_2ddir(a.x, b.x), Dtk_2ddir(a.y, b.y)};
}

CDtk2d_Matrix& CDtk2d_Matrix::operator+=(const CDtk2d_Matrix& other) {
  return *this = {m_columns[0] + other.m_columns[0], m_columns[1] + other.m_columns[1]};
}

CDtk2d_Matrix& CDtk2d_Matrix::operator-=(const CDtk2d_Matrix& other) { return *this += other * -1; }

CDtk2d_Matrix& CDtk2d_Matrix::operator*=(double factor) {
  return *this = {m_columns[0] * factor, m_columns[1] * factor};
}

CDtk2d_Matrix& CDtk2d_Matrix::operator/=(double divisor) {
  return *this = {m_columns[0] / divisor, m_columns[1] / divisor};
}

CDtk2d_Matrix& CDtk2d_Matrix::operator*=(const CDtk2d_Matrix& after) {
  return *this = {m_columns[0].Transformed(after), m_columns[1].Transformed(after)};
}

void CDtk2d_Matrix::PreMultiply(const CDtk2d_Matrix& before) { *this = before * *this; }

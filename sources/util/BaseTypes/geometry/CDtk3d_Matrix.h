// A 3x3 matrix of plain doubles, stored by rows.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// Points are rows: p * M. SetRotation stores its matrix for that form. Indices run from 0 to 2 and
// aren't checked.
class CDtk3d_Matrix {
 public:
  CDtk3d_Matrix() = default;  // all zero
  CDtk3d_Matrix(const Dtk_dir& row0, const Dtk_dir& row1, const Dtk_dir& row2) {
    SetRows(row0, row1, row2);
  }
  static CDtk3d_Matrix Identity() { return Scalar(1); }
  static CDtk3d_Matrix Scalar(double s) { return {{s, 0, 0}, {0, s, 0}, {0, 0, s}}; }
  // Right-handed about an axis of any length; the identity about a zero one.
  static CDtk3d_Matrix Rotation(const Dtk_dir& axis, double angle);

  double& operator()(int row, int column) { return m_elements[Index(row, column)]; }
  double operator()(int row, int column) const { return m_elements[Index(row, column)]; }
  std::span<const double, 9> Elements() const { return m_elements; }

  void Clear() { *this = {}; }
  void SetIdentity() { *this = Identity(); }
  void SetScalar(double s) { *this = Scalar(s); }
  void SetRows(const Dtk_dir& a, const Dtk_dir& b, const Dtk_dir& c);
  void SetRotation(const Dtk_dir& axis, double angle) { *this = Rotation(axis, angle); }
  void SetRotationFromAngles(double aboutY, double aboutX);
  Dtk_dir GetRow(int i) const;
  void SetRow(int i, const Dtk_dir& v);
  Dtk_dir GetColumn(int j) const;
  void SetColumn(int j, const Dtk_dir& v);
  Dtk_dir GetDiagonal() const;
  void SetDiagonal(const Dtk_dir& v);  // the other elements stay

  CDtk3d_Matrix& operator+=(const CDtk3d_Matrix& other);
  CDtk3d_Matrix& operator-=(const CDtk3d_Matrix& other);
  CDtk3d_Matrix& operator*=(double factor);
  CDtk3d_Matrix& operator/=(double divisor);
  CDtk3d_Matrix& operator*=(const CDtk3d_Matrix& other);  // this * other
  void PreMultiply(const CDtk3d_Matrix& other);           // other * this

  double Determinant() const;
  CDtk3d_Matrix Adjugate() const;  // the inverse times the determinant, also of a singular matrix
  // Returns the determinant. A matrix whose determinant is not above 1e-13 in size stays.
  double Invert();
  [[nodiscard]] CDtk3d_Matrix Inverse() const;
  bool IsSingular() const;
  bool IsIdentity(double tolerance) const;
  void Transpose();
  [[nodiscard]] CDtk3d_Matrix Transposed() const;

 private:
  static size_t Index(int row, int column) { return static_cast<size_t>(3 * row + column); }

  std::array<double, 9> m_elements{};
};

CDtk3d_Matrix operator+(CDtk3d_Matrix a, const CDtk3d_Matrix& b);
CDtk3d_Matrix operator-(CDtk3d_Matrix a, const CDtk3d_Matrix& b);
CDtk3d_Matrix operator*(CDtk3d_Matrix a, const CDtk3d_Matrix& b);
CDtk3d_Matrix operator*(CDtk3d_Matrix a, double factor);
CDtk3d_Matrix operator/(CDtk3d_Matrix a, double divisor);

// The x with matrix * x = rightSide, x as a column. Nothing when the determinant is not above 1e-13
// in size.
std::optional<Dtk_dir> dtk_Solve3x3(const CDtk3d_Matrix& matrix, const Dtk_dir& rightSide);
std::optional<Dtk_dir> dtk_Solve3x3Columns(const std::array<Dtk_dir, 3>& columns,
                                           const Dtk_dir& rightSide);

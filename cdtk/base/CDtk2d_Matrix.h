// A linear map of the plane. Points are columns: the first column is the image of (1, 0), the
// second that of (0, 1). Indices are 0 or 1 and aren't checked.
#pragma once

#include <array>
#include <cstddef>

#include "cdtk/base/Dtk_2dpnt.h"

class CDtk2d_Matrix {
 public:
  CDtk2d_Matrix() = default;  // all zero
  CDtk2d_Matrix(const Dtk_2ddir& firstColumn, const Dtk_2ddir& secondColumn)
      : m_columns{firstColumn, secondColumn} {}
  static CDtk2d_Matrix Identity() { return Scalar(1); }
  static CDtk2d_Matrix Scalar(double s) { return {Dtk_2ddir(s, 0), Dtk_2ddir(0, s)}; }
  static CDtk2d_Matrix Rotation(double angle);  // counter-clockwise

  void Clear() { *this = {}; }
  void SetIdentity() { *this = Identity(); }
  void SetScale(double s) { *this = Scalar(s); }
  void SetRotation(double angle) { *this = Rotation(angle); }
  void SetSymmetry(const Dtk_2ddir& axis);  // the reflection about an axis of length 1
  void SetColumns(const Dtk_2ddir& first, const Dtk_2ddir& second) { m_columns = {first, second}; }
  Dtk_2ddir GetColumn(int i) const { return m_columns[static_cast<size_t>(i)]; }
  void SetColumn(int i, const Dtk_2ddir& v) { m_columns[static_cast<size_t>(i)] = v; }
  Dtk_2ddir GetRow(int i) const { return Transposed().GetColumn(i); }
  void SetRow(int i, const Dtk_2ddir& v);
  Dtk_2ddir GetDiagonal() const { return {m_columns[0].x, m_columns[1].y}; }
  void SetDiagonal(const Dtk_2ddir& v);  // the other elements stay

  double Determinant() const { return m_columns[0].CrossProduct(m_columns[1]); }
  bool IsSingular() const;  // the determinant is below 1e-13 in size
  double Invert();          // returns the determinant; 0 for a singular matrix, which stays
  [[nodiscard]] CDtk2d_Matrix Inverted() const;
  [[nodiscard]] CDtk2d_Matrix Transposed() const;

  CDtk2d_Matrix& operator+=(const CDtk2d_Matrix& other);
  CDtk2d_Matrix& operator-=(const CDtk2d_Matrix& other);
  CDtk2d_Matrix& operator*=(double factor);
  CDtk2d_Matrix& operator/=(double divisor);
  CDtk2d_Matrix& operator*=(const CDtk2d_Matrix& after);  // applies this map first
  void PreMultiply(const CDtk2d_Matrix& before);          // applies this map last

 private:
  std::array<Dtk_2ddir, 2> m_columns{};
};

inline CDtk2d_Matrix operator+(CDtk2d_Matrix a, const CDtk2d_Matrix& b) { return a += b; }
inline CDtk2d_Matrix operator-(CDtk2d_Matrix a, const CDtk2d_Matrix& b) { return a -= b; }
inline CDtk2d_Matrix operator*(CDtk2d_Matrix a, double factor) { return a *= factor; }
inline Dtk_2ddir operator*(const Dtk_2ddir& v, const CDtk2d_Matrix& m) { return v.Transformed(m); }
inline CDtk2d_Matrix operator/(CDtk2d_Matrix a, double divisor) { return a /= divisor; }
inline CDtk2d_Matrix operator*(CDtk2d_Matrix first, const CDtk2d_Matrix& after) {
  return first *= after;
}

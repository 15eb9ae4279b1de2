#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

namespace {

constexpr double kSingularDeterminant = 1e-13;

}  // namespace

CDtk3d_Matrix CDtk3d_Matrix::Rotation(const Dtk_dir& axis, double angle) {
  Dtk_dir unit = axis;
  if (unit.Normalize() == 0) return Identity();
  const auto [x, y, z] = static_cast<const Dtk_pnt&>(unit);
  const double c = std::cos(angle);
  const double s = std::sin(angle);
  const double t = 1 - c;
  return {{t * x * x + c, t * x * y + s * z, t * x * z - s * y},
          {t * x * y - s * z, t * y * y + c, t * y * z + s * x},
          {t * x * z + s * y, t * y * z - s * x, t * z * z + c}};
}

void CDtk3d_Matrix::SetRotationFromAngles(double aboutY, double aboutX) {
  const double cosY = std::cos(aboutY), sinY = std::sin(aboutY);
  const double cosX = std::cos(aboutX), sinX = std::sin(aboutX);
  SetRows({cosY, 0, -sinY}, {-sinY * sinX, cosX, -cosY * sinX}, {sinY * cosX, sinX, cosY * cosX});
}

void CDtk3d_Matrix::SetRows(const Dtk_dir& a, const Dtk_dir& b, const Dtk_dir& c) {
  m_elements = {a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
}

Dtk_dir CDtk3d_Matrix::GetRow(int i) const { return {(*this)(i, 0), (*this)(i, 1), (*this)(i, 2)}; }

void CDtk3d_Matrix::SetRow(int i, const Dtk_dir& v) {
  (*this)(i, 0) = v.x;
  (*this)(i, 1) = v.y;
  (*this)(i, 2) = v.z;
}

Dtk_dir CDtk3d_Matrix::GetColumn(int j) const {
  return {(*this)(0, j), (*this)(1, j), (*this)(2, j)};
}

void CDtk3d_Matrix::SetColumn(int j, const Dtk_dir& v) {
  (*this)(0, j) = v.x;
  (*this)(1, j) = v.y;
  (*this)(2, j) = v.z;
}

Dtk_dir CDtk3d_Matrix::GetDiagonal() const { return {m_elements[0], m_elements[4], m_elements[8]}; }

void CDtk3d_Matrix::SetDiagonal(const Dtk_dir& v) {
  m_elements[0] = v.x;
  m_elements[4] = v.y;
  m_elements[8] = v.z;
}

CDtk3d_Matrix& CDtk3d_Matrix::operator+=(const CDtk3d_Matrix& other) {
  for (size_t i = 0; i < 9; ++i) m_elements[i] += other.m_elements[i];
  return *this;
}

CDtk3d_Matrix& CDtk3d_Matrix::operator-=(const CDtk3d_Matrix& other) {
  for (size_t i = 0; i < 9; ++i) m_elements[i] -= other.m_elements[i];
  return *this;
}

CDtk3d_Matrix& CDtk3d_Matrix::operator*=(double factor) {
  for (double& element : m_elements) element *= factor;
  return *this;
}

CDtk3d_Matrix& CDtk3d_Matrix::operator/=(double divisor) {
  for (double& element : m_elements) element /= divisor;
  return *this;
}

CDtk3d_Matrix& CDtk3d_Matrix::operator*=(const CDtk3d_Matrix& other) {
  return *this = {GetRow(0).MultiplyByMatrix3(other.m_elements),
                  GetRow(1).MultiplyByMatrix3(other.m_elements),
                  GetRow(2).MultiplyByMatrix3(other.m_elements)};
}

void CDtk3d_Matrix::PreMultiply(const CDtk3d_Matrix& other) { *this = other * *this; }

double CDtk3d_Matrix::Determinant() const {
  return Dtk_dir::TripleProduct(GetRow(0), GetRow(1), GetRow(2));
}

CDtk3d_Matrix CDtk3d_Matrix::Adjugate() const {
  const Dtk_dir a = GetRow(0), b = GetRow(1), c = GetRow(2);
  return CDtk3d_Matrix(b.CrossProduct(c), c.CrossProduct(a), a.CrossProduct(b)).Transposed();
}

double CDtk3d_Matrix::Invert() {
  const double determinant = Determinant();
  if (std::abs(determinant) > kSingularDeterminant) *this = Adjugate() / determinant;
  return determinant;
}

CDtk3d_Matrix CDtk3d_Matrix::Inverse() const {
  CDtk3d_Matrix inverse = *this;
  inverse.Invert();
  return inverse;
}

bool CDtk3d_Matrix::IsSingular() const { return std::abs(Determinant()) < kSingularDeterminant; }

bool CDtk3d_Matrix::IsIdentity(double tolerance) const {
  const CDtk3d_Matrix difference = *this - Identity();
  return std::ranges::all_of(difference.m_elements,
                             [=](double element) { return std::abs(element) < tolerance; });
}

void CDtk3d_Matrix::Transpose() { SetRows(GetColumn(0), GetColumn(1), GetColumn(2)); }

CDtk3d_Matrix CDtk3d_Matrix::Transposed() const {
  return {GetColumn(0), GetColumn(1), GetColumn(2)};
}

CDtk3d_Matrix operator+(CDtk3d_Matrix a, const CDtk3d_Matrix& b) { return a += b; }
CDtk3d_Matrix operator-(CDtk3d_Matrix a, const CDtk3d_Matrix& b) { return a -= b; }
CDtk3d_Matrix operator*(CDtk3d_Matrix a, const CDtk3d_Matrix& b) { return a *= b; }
CDtk3d_Matrix operator*(CDtk3d_Matrix a, double factor) { return a *= factor; }
CDtk3d_Matrix operator/(CDtk3d_Matrix a, double divisor) { return a /= divisor; }

std::optional<Dtk_dir> dtk_Solve3x3(const CDtk3d_Matrix& matrix, const Dtk_dir& rightSide) {
  return dtk_Solve3x3Columns({matrix.GetColumn(0), matrix.GetColumn(1), matrix.GetColumn(2)},
                             rightSide);
}

std::optional<Dtk_dir> dtk_Solve3x3Columns(const std::array<Dtk_dir, 3>& columns,
                                           const Dtk_dir& rightSide) {
  const auto& [a, b, c] = columns;
  const double determinant = Dtk_dir::TripleProduct(a, b, c);
  if (!(std::abs(determinant) > kSingularDeterminant)) return std::nullopt;
  return Dtk_dir(Dtk_dir::TripleProduct(rightSide, b, c), Dtk_dir::TripleProduct(a, rightSide, c),
                 Dtk_dir::TripleProduct(a, b, rightSide)) /
         determinant;
}

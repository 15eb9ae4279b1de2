#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

#include <algorithm>
#include <cmath>

#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"
#include "sources/util/BaseTypes/geometry/Dtk_matrix.h"

namespace {

// x X + y Y + z Z, without the scale.
Dtk_dir AlongAxes(const Dtk_transfo& frame, const Dtk_pnt& coordinates) {
  return coordinates.x * frame.GetXdir() + coordinates.y * frame.GetYdir() +
         coordinates.z * frame.GetZdir();
}

bool IsFinite(const Dtk_transfo& t) {
  return std::isfinite(t.GetXdir().Norm() + t.GetYdir().Norm() + t.GetZdir().Norm() +
                       t.GetOrigin().Norm() + t.GetScale());
}

}  // namespace

Dtk_transfo::Dtk_transfo(const Dtk_matrix& m)
    : m_x(m(0, 0), m(1, 0), m(2, 0)),
      m_y(m(0, 1), m(1, 1), m(2, 1)),
      m_z(m(0, 2), m(1, 2), m(2, 2)) {
  if (m.ColumnCount() > 3) m_origin = {m(0, 3), m(1, 3), m(2, 3)};
}

Dtk_transfo::Dtk_transfo(std::span<const double, 13> n)
    : Dtk_transfo({n[0], n[1], n[2]}, {n[3], n[4], n[5]}, {n[6], n[7], n[8]}, {n[9], n[10], n[11]},
                  n[12]) {}

Dtk_matrix Dtk_transfo::ToMatrix() const {
  const Dtk_pnt columns[] = {m_scale * m_x, m_scale * m_y, m_scale * m_z, m_origin};
  Dtk_matrix matrix;
  for (size_t column = 0; column < 4; ++column) {
    matrix(0, column) = columns[column].x;
    matrix(1, column) = columns[column].y;
    matrix(2, column) = columns[column].z;
  }
  return matrix;
}

void Dtk_transfo::SetLinearPartFrom(const Dtk_transfo& other) {
  m_x = other.m_x;
  m_y = other.m_y;
  m_z = other.m_z;
  m_scale = other.m_scale;
}

void Dtk_transfo::ResetDiagonal() { m_x.x = m_y.y = m_z.z = m_scale = 1; }

Dtk_pnt Dtk_transfo::TransformPoint(const Dtk_pnt& p) const {
  return m_origin + m_scale * AlongAxes(*this, p);
}

Dtk_dir Dtk_transfo::TransformDir(const Dtk_dir& v) const { return m_scale * AlongAxes(*this, v); }

Dtk_transfo operator*(const Dtk_transfo& a, const Dtk_transfo& b) {
  return {AlongAxes(a, b.m_x), AlongAxes(a, b.m_y), AlongAxes(a, b.m_z),
          a.TransformPoint(b.m_origin), a.m_scale * b.m_scale};
}

int Dtk_transfo::Invert() {
  // As rows, so that the rows of the inverse are the new axes.
  const CDtk3d_Matrix axes(m_x, m_y, m_z);
  const double determinant = axes.Determinant();
  if (determinant == 0) return -1;
  const CDtk3d_Matrix inverse = axes.Adjugate() / determinant;
  const double scale = 1 / m_scale;
  const Dtk_pnt origin =
      Dtk_pnt{} - scale * Dtk_dir(m_origin).MultiplyByMatrix3(inverse.Elements());
  const Dtk_transfo inverted(inverse.GetRow(0), inverse.GetRow(1), inverse.GetRow(2), origin,
                             scale);
  if (!IsFinite(inverted)) return -1;
  *this = inverted;
  return 0;
}

bool Dtk_transfo::operator==(const Dtk_transfo& other) const {
  constexpr double kScaleTolerance = 1e-10;
  return std::abs(m_scale - other.m_scale) <= kScaleTolerance && m_x == other.m_x &&
         m_y == other.m_y && m_z == other.m_z && m_origin == other.m_origin;
}

bool Dtk_transfo::IsRightHanded() const {
  return Dtk_dir::TripleProduct(m_x, m_y, m_z) * m_scale > 0;
}

bool Dtk_transfo::HasUniformAxes(double tolerance) const {
  const auto [least, greatest] =
      std::minmax({m_x.SquareNorm(), m_y.SquareNorm(), m_z.SquareNorm()});
  return greatest - least <= tolerance;
}

void Dtk_transfo::TranslateInLocalAxes(const Dtk_dir& v) { m_origin += AlongAxes(*this, v); }

void Dtk_transfo::SetRotationFromQuaternion(double x, double y, double z, double w) {
  m_x = {1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)};
  m_y = {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)};
  m_z = {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)};
  m_origin = {};
}

void Dtk_transfo::SetAxisRotation(const Dtk_dir& axis, double angle) {
  const CDtk3d_Matrix axes = CDtk3d_Matrix::Rotation(axis, angle);
  *this = {axes.GetRow(0), axes.GetRow(1), axes.GetRow(2), {}};
}

void Dtk_transfo::RotateInXYPlane(double angle) {
  m_x = std::cos(angle) * m_x + std::sin(angle) * m_y;
  m_y = m_z.CrossProduct(m_x);
}

Dtk_transfo operator+(const Dtk_transfo& a, const Dtk_transfo& b) {
  return {a.GetXdir() + b.GetXdir(), a.GetYdir() + b.GetYdir(), a.GetZdir() + b.GetZdir(),
          a.GetOrigin() + Dtk_dir(b.GetOrigin())};
}

Dtk_transfo operator-(const Dtk_transfo& a, const Dtk_transfo& b) { return a + b * -1; }

Dtk_transfo operator*(const Dtk_transfo& t, double factor) {
  return {factor * t.GetXdir(), factor * t.GetYdir(), factor * t.GetZdir(),
          factor * Dtk_dir(t.GetOrigin())};
}

Dtk_transfo operator/(const Dtk_transfo& t, double divisor) {
  return {t.GetXdir() / divisor, t.GetYdir() / divisor, t.GetZdir() / divisor,
          t.GetOrigin() / divisor};
}

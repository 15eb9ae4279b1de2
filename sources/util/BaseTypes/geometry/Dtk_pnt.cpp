#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

#include <ostream>

#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

namespace {

// Shorter vectors have no usable direction.
constexpr double kShortestVector = 1e-8;

// Below this squared length the derivatives of a unit vector aren't computed.
constexpr double kLeastSquareNorm = 1e-8;

std::ostream& WriteElement(std::ostream& stream, const char* name, const Dtk_pnt& p) {
  return stream << '<' << name << "><X>" << p.x << "</X><Y>" << p.y << "</Y><Z>" << p.z << "</Z></"
                << name << '>' << std::endl;
}

}  // namespace

Dtk_pnt Dtk_pnt::MultiplyByMatrix3(std::span<const double, 9> m) const {
  return {x * m[0] + y * m[3] + z * m[6], x * m[1] + y * m[4] + z * m[7],
          x * m[2] + y * m[5] + z * m[8]};
}

Dtk_pnt Dtk_pnt::MultiplyByMatrix3Rows(std::span<const double, 9> m) const {
  return {m[0] * x + m[1] * y + m[2] * z, m[3] * x + m[4] * y + m[5] * z,
          m[6] * x + m[7] * y + m[8] * z};
}

Dtk_pnt Dtk_pnt::MultiplyByMatrix(const CDtk3d_Matrix& matrix) const {
  return MultiplyByMatrix3Rows(matrix.Elements());
}

Dtk_dir Dtk_dir::MultiplyByMatrix3(std::span<const double, 9> matrix) const {
  return Dtk_dir(Dtk_pnt::MultiplyByMatrix3(matrix));
}

Dtk_dir Dtk_dir::MultiplyByMatrix3Rows(std::span<const double, 9> matrix) const {
  return Dtk_dir(Dtk_pnt::MultiplyByMatrix3Rows(matrix));
}

Dtk_dir Dtk_dir::MultiplyByMatrix(const CDtk3d_Matrix& matrix) const {
  return Dtk_dir(Dtk_pnt::MultiplyByMatrix(matrix));
}

Dtk_dir Dtk_dir::RotateAndNormalize(std::span<const double, 9> matrix) const {
  return MultiplyByMatrix3(matrix).GetNormalized();
}

double Dtk_dir::Normalize() {
  const double norm = Norm();
  if (norm != 0) *this *= 1 / norm;
  return norm;
}

bool Dtk_dir::TryNormalize() {
  const double norm = Norm();
  if (!(norm > kShortestVector && std::isfinite(norm))) return false;
  *this /= norm;
  return true;
}

Dtk_dir Dtk_dir::GetNormalized() const {
  Dtk_dir unit = *this;
  unit.Normalize();
  return unit;
}

double Dtk_dir::ComponentAlong(const Dtk_dir& axis) const {
  return axis.DotProduct(*this) / axis.Norm();
}

Dtk_dir Dtk_dir::CrossProductDerivative(const Varying& a, const Varying& b) {
  return a.first.CrossProduct(b.value) + a.value.CrossProduct(b.first);
}

Dtk_dir Dtk_dir::CrossProductSecondDerivative(const Varying& a, const Varying& b) {
  return a.second.CrossProduct(b.value) + 2 * a.first.CrossProduct(b.first) +
         a.value.CrossProduct(b.second);
}

Dtk_dir Dtk_dir::NormalizedDerivative(const Varying& v) {
  const double squareNorm = v.value.SquareNorm();
  if (squareNorm < kLeastSquareNorm) return v.value;
  const double norm = std::sqrt(squareNorm);
  return (norm * v.first - v.value.DotProduct(v.first) / norm * v.value) / squareNorm;
}

Dtk_dir Dtk_dir::NormalizedSecondDerivative(const Varying& v) {
  const double squareNorm = v.value.SquareNorm();
  if (squareNorm < kLeastSquareNorm) return v.value;
  const double norm = std::sqrt(squareNorm);
  const double cube = norm * squareNorm;
  const double slope = v.value.DotProduct(v.first);
  const double bend = v.first.SquareNorm() + v.value.DotProduct(v.second);
  return v.second / norm - 2 * slope / cube * v.first - bend / cube * v.value +
         3 * slope * slope / (cube * squareNorm) * v.value;
}

double Dtk_dir::NormSecondDerivative(const Varying& v) {
  const double norm = v.value.Norm();
  const double slope = v.value.DotProduct(v.first);
  return (v.value.DotProduct(v.second) + v.first.SquareNorm()) / norm -
         slope * slope / (norm * norm * norm);
}

std::ostream& operator<<(std::ostream& stream, const Dtk_pnt& point) {
  return WriteElement(stream, "Dtk_pnt", point);
}

std::ostream& operator<<(std::ostream& stream, const Dtk_dir& direction) {
  return WriteElement(stream, "Dtk_dir", direction);
}

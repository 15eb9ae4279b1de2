#include "framework/Maths.h"

#include <algorithm>
#include <cmath>

namespace ZEK {
namespace {

Vector operator-(const Position& to, const Position& from) {
  return {to.x - from.x, to.y - from.y, to.z - from.z};
}

double DotProduct(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

Vector Column(const Matrix3d& matrix, size_t column) {
  return {matrix(0, column), matrix(1, column), matrix(2, column)};
}

// The matrix whose upper rows are these, and which takes the origin to zero.
Matrix3d FromRows(const Vector& x, const Vector& y, const Vector& z, const Vector& origin) {
  return Matrix3d({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z},
                  {-DotProduct(x, origin), -DotProduct(y, origin), -DotProduct(z, origin)});
}

int ToByte(double component) {
  return static_cast<int>(std::lround(255 * std::clamp(component, 0.0, 1.0)));
}

}  // namespace

Position Position::TransformBy(const Matrix3d& m) const {
  return {m(0, 0) * x + m(0, 1) * y + m(0, 2) * z + m(0, 3),
          m(1, 0) * x + m(1, 1) * y + m(1, 2) * z + m(1, 3),
          m(2, 0) * x + m(2, 1) * y + m(2, 2) * z + m(2, 3)};
}

Matrix3d::Matrix3d(const Vector& x, const Vector& y, const Vector& z, const Position& origin)
    : elements_{x.x, y.x, z.x, origin.x,  //
                x.y, y.y, z.y, origin.y,  //
                x.z, y.z, z.z, origin.z,  //
                0,   0,   0,   1} {}

Color::Color(double red, double green, double blue)
    : red_(ToByte(red)), green_(ToByte(green)), blue_(ToByte(blue)) {}

bool MathUtil::IsEqual(double a, double b, double tolerance) {
  return std::abs(a - b) <= tolerance;
}

bool MathUtil::IsZero(const Vector& vector, double tolerance) {
  return VectorLength(vector) <= tolerance;
}

bool MathUtil::IsParallel(const Vector& a, const Vector& b, double tolerance) {
  return DotProduct(a, b) > 0 &&
         VectorLength(CrossProduct(Normalize(a), Normalize(b))) <= std::sin(tolerance);
}

bool MathUtil::IsAntiParallel(const Vector& a, const Vector& b, double tolerance) {
  return IsParallel(a, {-b.x, -b.y, -b.z}, tolerance);
}

double MathUtil::VectorLength(const Vector& vector) {
  return std::hypot(vector.x, vector.y, vector.z);
}

Vector MathUtil::Normalize(const Vector& vector) {
  const double length = VectorLength(vector);
  if (length == 0) return vector;
  return {vector.x / length, vector.y / length, vector.z / length};
}

Vector MathUtil::CrossProduct(const Vector& a, const Vector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

BoundingBox2D Util::ProjectBoundingBox(const Position& corner, const Position& opposite,
                                       const Position& origin, const Vector& normal,
                                       const Vector& xDirection) {
  const Matrix3d toPlane = TransformUtil::CoordChangeTransform(origin, xDirection, normal);
  const Position a = corner.TransformBy(toPlane);
  const Position b = opposite.TransformBy(toPlane);
  return {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)};
}

Matrix3d TransformUtil::CoordChangeTransform(const Position& origin, const Vector& xDirection,
                                             const Vector& normal) {
  const Vector z = MathUtil::Normalize(normal);
  const Vector y = MathUtil::Normalize(MathUtil::CrossProduct(z, xDirection));
  return FromRows(MathUtil::CrossProduct(y, z), y, z, origin - Position{});
}

std::optional<Matrix3d> TransformUtil::InverseMatrix(const Matrix3d& matrix) {
  const Vector x = Column(matrix, 0), y = Column(matrix, 1), z = Column(matrix, 2);
  const double determinant = DotProduct(x, MathUtil::CrossProduct(y, z));
  const auto row = [&](const Vector& a, const Vector& b) -> Vector {
    const Vector product = MathUtil::CrossProduct(a, b);
    return {product.x / determinant, product.y / determinant, product.z / determinant};
  };
  const Matrix3d inverse = FromRows(row(y, z), row(z, x), row(x, y), Column(matrix, 3));
  for (size_t i = 0; i < 3; ++i) {
    for (size_t j = 0; j < 4; ++j) {
      if (!std::isfinite(inverse(i, j))) return std::nullopt;
    }
  }
  return inverse;
}

}  // namespace ZEK

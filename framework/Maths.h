// Values of geometry and colour, and the tolerances that the framework compares with.
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numbers>
#include <optional>

#include "framework/Export.h"

namespace ZEK {

class Matrix3d;

struct Vector {
  double x = 0, y = 0, z = 0;
  bool operator==(const Vector&) const = default;
};

struct ZEK_API Position {
  double x = 0, y = 0, z = 0;
  bool operator==(const Position&) const = default;
  [[nodiscard]] Position TransformBy(const Matrix3d& matrix) const;
};

// A placement: 4 x 4 numbers that act on points as columns, so the first three columns hold the
// axes and the last one the origin. Element (3, 3) is 1.
class ZEK_API Matrix3d {
 public:
  Matrix3d() : Matrix3d({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}) {}
  Matrix3d(const Vector& x, const Vector& y, const Vector& z, const Position& origin);

  double operator()(size_t row, size_t column) const { return elements_[4 * row + column]; }
  double& operator()(size_t row, size_t column) { return elements_[4 * row + column]; }

 private:
  std::array<double, 16> elements_;
};

// A range of parameters, endless at first.
class Interval {
 public:
  Interval() = default;
  Interval(double start, double end) : start_(start), end_(end) {}

  bool IsFinite() const { return std::isfinite(start_) && std::isfinite(end_); }
  double StartPt() const { return start_; }
  double EndPt() const { return end_; }

 private:
  double start_ = -std::numeric_limits<double>::infinity();
  double end_ = std::numeric_limits<double>::infinity();
};

struct BoundingBox2D {
  double uMin = 0, uMax = 0, vMin = 0, vMax = 0;
};

struct RGBColor {  // from 0 to 1
  double red = 0, green = 0, blue = 0;
};

// A colour in whole numbers from 0 to 255.
class ZEK_API Color {
 public:
  Color(double red, double green, double blue);  // from 0 to 1
  explicit Color(const RGBColor& colour) : Color(colour.red, colour.green, colour.blue) {}

  int Red() const { return red_; }
  int Green() const { return green_; }
  int Blue() const { return blue_; }

 private:
  int red_, green_, blue_;
};

// Comparisons hold up to the tolerance itself. NaN is equal to nothing.
namespace MathUtil {
inline constexpr double kPI = std::numbers::pi;
inline constexpr double kLINEARTOLERANCE = 1e-8;
inline constexpr double kANGULARTOLERANCE = 1e-6;
inline constexpr double kPARAMTOLERANCE = 1e-10;
inline constexpr double kZEROTOLERANCE = 1e-12;

ZEK_API bool IsEqual(double a, double b, double tolerance);
ZEK_API bool IsZero(const Vector& vector, double tolerance);
// Zero vectors are parallel to nothing. The tolerance is an angle.
ZEK_API bool IsParallel(const Vector& a, const Vector& b, double tolerance);
ZEK_API bool IsAntiParallel(const Vector& a, const Vector& b, double tolerance);

ZEK_API double VectorLength(const Vector& vector);
[[nodiscard]] ZEK_API Vector Normalize(const Vector& vector);  // a zero vector stays one
[[nodiscard]] ZEK_API Vector CrossProduct(const Vector& a, const Vector& b);
}  // namespace MathUtil

namespace Util {
// The box, in a plane's own coordinates, of two opposite corners. V runs along normal x xDirection.
ZEK_API BoundingBox2D ProjectBoundingBox(const Position& corner, const Position& opposite,
                                         const Position& origin, const Vector& normal,
                                         const Vector& xDirection);
}  // namespace Util

namespace TransformUtil {
// Takes points of the model into a plane's own coordinates; the normal is their Z axis.
ZEK_API Matrix3d CoordChangeTransform(const Position& origin, const Vector& xDirection,
                                      const Vector& normal);
ZEK_API std::optional<Matrix3d> InverseMatrix(const Matrix3d& matrix);  // none when it flattens
}  // namespace TransformUtil

}  // namespace ZEK

// Points and directions: plain values of three doubles.
#pragma once

#include <cmath>
#include <iosfwd>
#include <span>

class CDtk3d_Matrix;
struct Dtk_dir;
struct Dtk_Axis;
struct Dtk_Plane;

// 24 bytes, so that an array of points can be read as flat triples. Equal means equal within 1e-8
// in each coordinate. What returns a value leaves the object alone.
struct Dtk_pnt {
  double x = 0, y = 0, z = 0;

  bool operator==(const Dtk_pnt& other) const { return IsEqual(other, 1e-8); }
  bool IsEqual(const Dtk_pnt& other, double tolerance) const {
    return std::abs(x - other.x) <= tolerance && std::abs(y - other.y) <= tolerance &&
           std::abs(z - other.z) <= tolerance;
  }
  double Norm() const { return std::sqrt(x * x + y * y + z * z); }

  Dtk_pnt& operator+=(const Dtk_dir& vector);
  Dtk_pnt& operator-=(const Dtk_dir& vector);
  Dtk_pnt& operator*=(double factor) { return *this = {x * factor, y * factor, z * factor}; }
  Dtk_pnt& operator/=(double divisor) { return *this = {x / divisor, y / divisor, z / divisor}; }

  // The coordinates as a row times the matrix, or the matrix times the coordinates as a column.
  [[nodiscard]] Dtk_pnt MultiplyByMatrix3(std::span<const double, 9> matrix) const;
  [[nodiscard]] Dtk_pnt MultiplyByMatrix3Rows(std::span<const double, 9> matrix) const;
  [[nodiscard]] Dtk_pnt MultiplyByMatrix(const CDtk3d_Matrix& matrix) const;  // column

  // Normals, axes and directions are used as given: unit vectors give the orthogonal images.
  struct Moved;
  [[nodiscard]] Moved ProjectOnPlane(const Dtk_Plane& plane) const;
  [[nodiscard]] Moved ProjectOnPlaneEquation(const Dtk_dir& normal, double constant) const;
  [[nodiscard]] Moved ProjectOnPlaneAlong(const Dtk_Plane& plane, const Dtk_dir& along) const;
  [[nodiscard]] Moved ProjectOnPlaneEquationAlong(const Dtk_dir& normal, double constant,
                                                  const Dtk_dir& along) const;
  [[nodiscard]] Dtk_pnt ProjectOnLine(const Dtk_Axis& line) const;
  // In the XY plane: the crossing takes its z from the second line, the foot from the point.
  // Parallel lines cross at the origin.
  static Dtk_pnt IntersectLinesInXY(const Dtk_Axis& first, const Dtk_Axis& second);
  [[nodiscard]] Dtk_pnt PerpendicularFootInXY(const Dtk_Axis& line) const;
  [[nodiscard]] Dtk_pnt MirrorAboutPlane(const Dtk_Plane& plane) const;
  [[nodiscard]] Dtk_pnt MirrorAboutDirection(const Dtk_dir& direction) const;
  [[nodiscard]] Dtk_pnt ScaleAbout(const Dtk_pnt& centre, double factor) const;
  struct ScalingFrame;
  [[nodiscard]] Dtk_pnt ScaleInFrame(const ScalingFrame& frame) const;
  [[nodiscard]] Dtk_pnt TransformAbout(const Dtk_pnt& centre,
                                       std::span<const double, 9> matrix) const;  // row
  // Right-handed about the axis, which may have any length; a zero axis turns nothing.
  [[nodiscard]] Dtk_pnt RotateAroundAxis(const Dtk_Axis& axis, double angle) const;
};

// A point as a vector, or a vector. Nothing keeps it at length 1.
struct Dtk_dir : Dtk_pnt {
  Dtk_dir() = default;
  Dtk_dir(double dx, double dy, double dz) : Dtk_pnt{dx, dy, dz} {}
  explicit Dtk_dir(const Dtk_pnt& point) : Dtk_pnt(point) {}

  Dtk_dir& operator*=(double factor) { return *this = Dtk_dir(x * factor, y * factor, z * factor); }
  Dtk_dir& operator/=(double divisor) {
    return *this = Dtk_dir(x / divisor, y / divisor, z / divisor);
  }
  Dtk_dir operator-() const { return {-x, -y, -z}; }
  void Reverse() { *this = -*this; }

  double DotProduct(const Dtk_dir& other) const { return x * other.x + y * other.y + z * other.z; }
  [[nodiscard]] Dtk_dir CrossProduct(const Dtk_dir& other) const {
    return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
  }
  static double TripleProduct(const Dtk_dir& a, const Dtk_dir& b, const Dtk_dir& c) {
    return a.DotProduct(b.CrossProduct(c));
  }
  double SquareNorm() const { return DotProduct(*this); }
  bool IsYPositive() const { return y > 0; }
  double ComponentAlong(const Dtk_dir& axis) const;  // an axis of any length but 0

  double Normalize();   // returns the length; a zero vector stays
  bool TryNormalize();  // only when longer than 1e-8, and of finite length
  [[nodiscard]] Dtk_dir GetNormalized() const;

  [[nodiscard]] Dtk_dir MultiplyByMatrix3(std::span<const double, 9> matrix) const;
  [[nodiscard]] Dtk_dir MultiplyByMatrix3Rows(std::span<const double, 9> matrix) const;
  [[nodiscard]] Dtk_dir MultiplyByMatrix(const CDtk3d_Matrix& matrix) const;
  [[nodiscard]] Dtk_dir RotateAndNormalize(std::span<const double, 9> matrix) const;  // row

  [[nodiscard]] Dtk_dir Rotate(const Dtk_dir& axis, double angle) const;
  [[nodiscard]] Dtk_dir AnyPerpendicular() const;  // of length 1
  [[nodiscard]] Dtk_dir AnyPerpendicularUnscaled() const;
  double PolarAngle(double tolerance = 0) const;  // of (x, y), from 0 to below 2 pi

  // Derivatives of a x b, of v / |v| and of |v|. For a v shorter than 1e-4 the derivatives of
  // v / |v| are v itself.
  struct Varying;
  static Dtk_dir CrossProductDerivative(const Varying& a, const Varying& b);
  static Dtk_dir CrossProductSecondDerivative(const Varying& a, const Varying& b);
  static Dtk_dir NormalizedDerivative(const Varying& v);
  static Dtk_dir NormalizedSecondDerivative(const Varying& v);
  static double NormSecondDerivative(const Varying& v);
};

inline Dtk_dir operator-(const Dtk_pnt& to, const Dtk_pnt& from) {
  return {to.x - from.x, to.y - from.y, to.z - from.z};
}
inline Dtk_pnt operator+(const Dtk_pnt& p, const Dtk_dir& v) {
  return {p.x + v.x, p.y + v.y, p.z + v.z};
}
inline Dtk_pnt operator-(const Dtk_pnt& p, const Dtk_dir& v) {
  return {p.x - v.x, p.y - v.y, p.z - v.z};
}
inline Dtk_pnt operator/(const Dtk_pnt& p, double d) { return {p.x / d, p.y / d, p.z / d}; }
inline Dtk_dir operator+(const Dtk_dir& a, const Dtk_dir& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Dtk_dir operator-(const Dtk_dir& a, const Dtk_dir& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Dtk_dir operator*(double k, const Dtk_dir& v) { return {k * v.x, k * v.y, k * v.z}; }
inline Dtk_dir operator*(const Dtk_dir& v, double k) { return k * v; }
inline Dtk_dir operator/(const Dtk_dir& v, double d) { return {v.x / d, v.y / d, v.z / d}; }

inline Dtk_pnt& Dtk_pnt::operator+=(const Dtk_dir& v) { return *this = *this + v; }
inline Dtk_pnt& Dtk_pnt::operator-=(const Dtk_dir& v) { return *this = *this - v; }

// A vector along a parameter: its value there and its derivatives, as far as they are needed.
struct Dtk_dir::Varying {
  Dtk_dir value{}, first{}, second{};
};

struct Dtk_pnt::Moved {
  Dtk_pnt point;
  double distance = 0;  // along the normal, or the step along the direction
};

struct Dtk_pnt::ScalingFrame {
  Dtk_pnt origin;
  Dtk_dir x, y;  // the third axis is their cross product
  double factors[3] = {1, 1, 1};
};

// For lines and rotations.
struct Dtk_Axis {
  Dtk_pnt point;
  Dtk_dir direction;
};

// For projections and mirror images.
struct Dtk_Plane {
  Dtk_pnt point;
  Dtk_dir normal;
};

struct Dtk_Turn {
  Dtk_dir from, to, axis;
};

// From 0 to below 2 pi, right-handed about the axis. Less than the tolerance on either side of 0 is
// 0.
double AngleAroundAxis(const Dtk_Turn& turn, double tolerance = 0);

// Negative against the right hand, and at most a right angle: wider turns count as one.
double SignedAcuteAngle(const Dtk_Turn& turn);

std::ostream& operator<<(std::ostream& stream, const Dtk_pnt& point);
std::ostream& operator<<(std::ostream& stream, const Dtk_dir& direction);

static_assert(sizeof(Dtk_pnt) == 24 && sizeof(Dtk_dir) == 24);

// Points and vectors of a plane, mostly a surface's (u, v): plain pairs of doubles.
//
// What they share with Dtk_pnt and Dtk_dir has the same name and meaning, so that one template
// serves space and plane. What returns a value leaves the object alone. "Within" a tolerance means
// strictly closer than it. Periods come as a vector; one of 0 or less says that its axis has none.
#pragma once

#include <cmath>
#include <iosfwd>
#include <optional>
#include <span>
#include <utility>

class CDtk2d_Matrix;
class CDtk3d_Surf;
struct Dtk_2ddir;
struct Dtk_2dAxis;

// a x + b y + c = 0, with (a, b) of length 1.
struct Dtk_2dLineEquation {
  double a = 0, b = 0, c = 0;
};

// How two (u, v) are one point of a surface.
enum SurfaceMatch : unsigned {
  kDifferentPoints = 0,
  kSameParams = 4,
  kPeriodsApartInU = 8,
  kPeriodsApartInV = 16,
  kAcrossSeam = kPeriodsApartInU | kPeriodsApartInV,
};

struct Dtk_2dpnt {
  double x = 0, y = 0;

  bool operator==(const Dtk_2dpnt& other) const { return IsEqual(other, 1e-8); }
  bool IsEqual(const Dtk_2dpnt& other, double tolerance) const {
    return std::abs(x - other.x) < tolerance && std::abs(y - other.y) < tolerance;
  }
  bool IsEqualPerAxis(const Dtk_2dpnt& other, const Dtk_2ddir& tolerances) const;
  bool IsEqualPeriodic(const Dtk_2dpnt& other, const Dtk_2ddir& periods, double tolerance) const;
  // Bits of SurfaceMatch. Without a surface all points are the same.
  unsigned CompareOnSurface(const CDtk3d_Surf* surface, const Dtk_2dpnt& other,
                            double tolerance) const;
  double SquareNorm() const { return x * x + y * y; }
  double Norm() const { return std::sqrt(SquareNorm()); }

  Dtk_2dpnt& operator+=(const Dtk_2ddir& vector);
  Dtk_2dpnt& operator-=(const Dtk_2ddir& vector);
  Dtk_2dpnt& operator*=(double factor) { return *this = {x * factor, y * factor}; }
  Dtk_2dpnt& operator/=(double divisor) { return *this = {x / divisor, y / divisor}; }
  void SetCoord(std::span<const double, 2> xy) { *this = {xy[0], xy[1]}; }
  void SwapXY() { std::swap(x, y); }
  void Translate(const Dtk_2ddir& vector) { *this += vector; }
  void Move(const Dtk_2dpnt& from, const Dtk_2dpnt& to) { *this = Moved(from, to); }
  void Transform(const CDtk2d_Matrix& matrix) { *this = Transformed(matrix); }
  void TransformByTranspose(const CDtk2d_Matrix& m) { *this = TransformedByTranspose(m); }

  [[nodiscard]] Dtk_2dpnt Translated(const Dtk_2ddir& vector) const;
  [[nodiscard]] Dtk_2dpnt Moved(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const;
  [[nodiscard]] Dtk_2dpnt Transformed(const CDtk2d_Matrix& matrix) const;
  [[nodiscard]] Dtk_2dpnt TransformedByTranspose(const CDtk2d_Matrix& matrix) const;
  [[nodiscard]] Dtk_2dpnt TransformAbout(const Dtk_2dpnt& centre, const CDtk2d_Matrix& m) const;
  [[nodiscard]] Dtk_2dpnt RotateAbout(const Dtk_2dpnt& centre, double angle) const;
  [[nodiscard]] Dtk_2dpnt ScaleAbout(const Dtk_2dpnt& centre, double factor) const;

  // The lines' directions have length 1. Distances are positive on the left.
  [[nodiscard]] Dtk_2dpnt ProjectOnLine(const Dtk_2dAxis& line) const;
  double SignedDistanceToLine(const Dtk_2dAxis& line) const;
  // Of the line from here to `other`; none when that lies within the tolerance.
  std::optional<Dtk_2dLineEquation> GetLineEquation(const Dtk_2dpnt& other, double tolerance) const;
  // A point within the tolerance of the line stays.
  [[nodiscard]] Dtk_2dpnt ProjectOnLineEquation(const Dtk_2dLineEquation& line,
                                                double tolerance) const;

  // Into the rectangle by whole widths of it, by at most 100 on each axis.
  [[nodiscard]] Dtk_2dpnt FoldIntoPeriod(const Dtk_2dpnt& min, const Dtk_2dpnt& max) const;
  // By whole periods to no more than `reach` periods from the target on each axis.
  [[nodiscard]] Dtk_2dpnt FoldNearPoint(const Dtk_2dpnt& target, const Dtk_2ddir& periods,
                                        double reach) const;
  // By whole periods to within half a period of the line, measured along each axis.
  [[nodiscard]] Dtk_2dpnt FoldNearLine(const Dtk_2dLineEquation& line,
                                       const Dtk_2ddir& periods) const;
};

// Nothing keeps it at length 1.
struct Dtk_2ddir : Dtk_2dpnt {
  Dtk_2ddir() = default;
  Dtk_2ddir(double dx, double dy) : Dtk_2dpnt{dx, dy} {}
  explicit Dtk_2ddir(const Dtk_2dpnt& point) : Dtk_2dpnt(point) {}
  Dtk_2ddir(const Dtk_2dpnt& from, const Dtk_2dpnt& to) : Dtk_2ddir(to.x - from.x, to.y - from.y) {}

  Dtk_2ddir& operator*=(double factor) { return *this = Dtk_2ddir(x * factor, y * factor); }
  Dtk_2ddir& operator/=(double divisor) { return *this = Dtk_2ddir(x / divisor, y / divisor); }
  Dtk_2ddir operator+() const { return *this; }
  Dtk_2ddir operator-() const { return {-x, -y}; }
  void Reverse() { *this = -*this; }
  static Dtk_2ddir Difference(const Dtk_2dpnt& a, const Dtk_2dpnt& b) { return {b, a}; }  // a - b

  bool IsNull(double tolerance) const { return IsEqual({}, tolerance); }
  double DotProduct(const Dtk_2ddir& other) const { return x * other.x + y * other.y; }
  // Positive when the other points to the left of this one.
  double CrossProduct(const Dtk_2ddir& other) const { return x * other.y - y * other.x; }
  [[nodiscard]] Dtk_2ddir Normal() const { return {-y, x}; }  // a quarter turn to the left

  double Normalize();  // returns the length; a zero vector stays
  [[nodiscard]] Dtk_2ddir Normalized() const;
  [[nodiscard]] Dtk_2ddir GetNormalized() const { return Normalized(); }  // as Dtk_dir calls it

  // The shortest vector that differs by whole periods: the difference of two points of a surface,
  // also across a seam. The three operations below it work on that vector.
  [[nodiscard]] Dtk_2ddir PeriodicShortest(const Dtk_2ddir& periods) const;
  double PeriodicNorm(const Dtk_2ddir& periods) const { return PeriodicShortest(periods).Norm(); }
  double PeriodicNormalize(const Dtk_2ddir& periods);
  [[nodiscard]] Dtk_2ddir PeriodicNormalized(const Dtk_2ddir& periods) const;
  // A component within its tolerance of one or more periods counts as 0.
  double PeriodicNorm(const Dtk_2ddir& periods, const Dtk_2ddir& tolerances) const;
  // Whole periods dropped, the signs kept: for the way from a conic's centre to one of its points,
  // which may be longer than half a period.
  [[nodiscard]] Dtk_2ddir WithoutWholePeriods(const Dtk_2ddir& periods) const;

  // Counter-clockwise, from 0 to below 2 pi. Less than the tolerance on either side of 0 is 0.
  double Angle(double tolerance) const;  // from the x axis; 0 for a vector without direction
  double AngleFrom(const Dtk_2ddir& reference, double tolerance) const;

  // Of v / |v|, where this is v. A v whose square is below 1e-7 comes back itself.
  [[nodiscard]] Dtk_2ddir NormalizedDerivative(const Dtk_2ddir& derivative) const;

  [[nodiscard]] Dtk_2ddir Transformed(const CDtk2d_Matrix& matrix) const;
  [[nodiscard]] Dtk_2ddir TransformedByTranspose(const CDtk2d_Matrix& matrix) const;
  double TransformAndNormalize(const CDtk2d_Matrix& matrix);  // returns the image's length
  [[nodiscard]] Dtk_2ddir TransformedAndNormalized(const CDtk2d_Matrix& matrix) const;

  // The (x, y) with x a + y b + c = 0; for a matrix, a and b are its rows. None when the
  // determinant is not above 1e-13 in size.
  struct Solution;
  static std::optional<Solution> SolveLinear(const Dtk_2ddir& a, const Dtk_2ddir& b,
                                             const Dtk_2ddir& c);
  static std::optional<Solution> SolveLinear(const CDtk2d_Matrix& rows, const Dtk_2ddir& c);
};

struct Dtk_2ddir::Solution {
  double x = 0, y = 0, determinant = 0;
};

struct Dtk_2dAxis {
  Dtk_2dpnt point;
  Dtk_2ddir direction;
};

inline Dtk_2ddir operator-(const Dtk_2dpnt& to, const Dtk_2dpnt& from) { return {from, to}; }
inline Dtk_2dpnt operator+(const Dtk_2dpnt& p, const Dtk_2ddir& v) {
  return {p.x + v.x, p.y + v.y};
}
inline Dtk_2dpnt operator-(const Dtk_2dpnt& p, const Dtk_2ddir& v) {
  return {p.x - v.x, p.y - v.y};
}
inline Dtk_2dpnt operator*(double k, const Dtk_2dpnt& p) { return {k * p.x, k * p.y}; }
inline Dtk_2dpnt operator*(const Dtk_2dpnt& p, double k) { return k * p; }
inline Dtk_2dpnt operator/(const Dtk_2dpnt& p, double d) { return {p.x / d, p.y / d}; }
inline Dtk_2ddir operator+(const Dtk_2ddir& a, const Dtk_2ddir& b) {
  return {a.x + b.x, a.y + b.y};
}
inline Dtk_2ddir operator-(const Dtk_2ddir& a, const Dtk_2ddir& b) {
  return {a.x - b.x, a.y - b.y};
}
inline Dtk_2ddir operator*(double k, const Dtk_2ddir& v) { return {k * v.x, k * v.y}; }
inline Dtk_2ddir operator*(const Dtk_2ddir& v, double k) { return k * v; }
inline Dtk_2ddir operator/(const Dtk_2ddir& v, double d) { return {v.x / d, v.y / d}; }

// With the number first, too, it is the coordinates that are divided.
inline Dtk_2dpnt operator/(double d, const Dtk_2dpnt& p) { return p / d; }
inline Dtk_2ddir operator/(double d, const Dtk_2ddir& v) { return v / d; }

inline Dtk_2dpnt& Dtk_2dpnt::operator+=(const Dtk_2ddir& v) { return *this = *this + v; }
inline Dtk_2dpnt& Dtk_2dpnt::operator-=(const Dtk_2ddir& v) { return *this = *this - v; }

inline void CDtkTools_Swap2dPoints(Dtk_2dpnt& a, Dtk_2dpnt& b) { std::swap(a, b); }

std::ostream& operator<<(std::ostream& stream, const Dtk_2dpnt& point);

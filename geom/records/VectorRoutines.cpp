/*
 * Small vector, point and angle calculations on plain values, with no state kept between calls.
 * Routines with a count work on that many leading coordinates, which lets the same code serve two
 * and three dimensions. Angles are in radians, and a fixed tolerance decides what counts as zero
 * in the angle and rounding routines.
 */
#include "geom/records/VectorRoutines.h"

#include <numbers>

namespace {

constexpr double kZero = 1e-8;  // of lengths, coordinates and angles
constexpr double kPi = std::numbers::pi;

// Coordinates beyond count become 0. A count above 3 acts as 3, and one of 0 or less gives the
// zero vector.
Dtk_dir Leading(const Dtk_dir& d, int count) {
  return {count > 0 ? d.x : 0, count > 1 ? d.y : 0, count > 2 ? d.z : 0};
}

Dtk_dir UnitIfPossible(Dtk_dir d) {
  d.TryNormalize();
  return d;
}

}  // namespace

// Directions

double direction_norm(const Dtk_dir& d, int count) { return Leading(d, count).Norm(); }

double dot_directions(const Dtk_dir& a, const Dtk_dir& b, int count) {
  return Leading(a, count).DotProduct(Leading(b, count));
}

std::optional<Dtk_dir> normalize_direction(const Dtk_dir& d, int count) {
  Dtk_dir unit = Leading(d, count);
  // The coordinates beyond count are set aside and put back unscaled: (3, 4, 5) with count 2
  // becomes (0.6, 0.8, 5).
  const Dtk_dir rest = d - unit;
  if (!unit.TryNormalize()) return std::nullopt;
  return unit + rest;
}

bool normalize_direction_in_place(Dtk_dir& d, int count) {
  const auto unit = normalize_direction(d, count);
  // On failure d keeps its value.
  if (unit) d = *unit;
  return unit.has_value();
}

// Drops the smallest coordinate, then swaps the other two and negates one, so the result vanishes
// only for a zero d. (1, 2, 3) gives (0, 3, -2). The length isn't 1 in general.
Dtk_dir orthogonal_direction(const Dtk_dir& d) {
  const double x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
  if (y <= x && y <= z) return (x > z ? -1 : 1) * Dtk_dir(d.z, 0, -d.x);
  if (x <= y && x <= z) return (y > z ? -1 : 1) * Dtk_dir(0, d.z, -d.y);
  return (x > y ? -1 : 1) * Dtk_dir(d.y, -d.x, 0);
}

// Points

double point_distance_nd(const Dtk_pnt& p, const Dtk_pnt& q, int count) {
  return direction_norm(q - p, count);
}

Dtk_dir point_difference_ratios(const Dtk_pnt& from, const Dtk_pnt& to, int count) {
  return Leading(to - from, count);
}

double point_line_distance(const Dtk_pnt& p, const Dtk_pnt& a, const Dtk_pnt& b) {
  return (p - a).CrossProduct(UnitIfPossible(b - a)).Norm();
}

// The tolerance applies to the cosine, not to a distance: 1e-6 admits an angle of about 0.0014.
bool points_collinear(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c, double tolerance) {
  if (a == b || b == c || a == c) return true;
  const double cosine = UnitIfPossible(b - a).DotProduct(UnitIfPossible(c - a));
  return std::abs(std::abs(cosine) - 1) < tolerance;
}

Dtk_dir plane_normal_through_points(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c) {
  return UnitIfPossible((b - a).CrossProduct(c - a));
}

// Bare coordinates

Dtk_dir get_xyz(const double* xyz) { return xyz ? Dtk_dir(xyz[0], xyz[1], xyz[2]) : Dtk_dir(); }

Dtk_dir cross_xyz(std::span<const double, 3> a, std::span<const double, 3> b) {
  return get_xyz(a.data()).CrossProduct(get_xyz(b.data()));
}

std::array<double, 2> unit_vector_2d(double x1, double y1, double x2, double y2) {
  const Dtk_dir unit = unit_vector_3d({x1, y1}, {x2, y2});
  return {unit.x, unit.y};
}

// Angles and rounding

double polar_angle(double x, double y) {
  // Nearly vertical directions skip atan2 and give 3π/2 when they point down, whereas atan2 gives
  // negative angles below the x axis.
  if (std::abs(x) >= kZero) return std::atan2(y, x);
  return y >= kZero ? kPi / 2 : 3 * kPi / 2;
}

double angle_of_xy(double x, double y) {
  // A tiny negative y is made positive. Results near 0 then become 2π: (1, 0) gives 2π and (1, -1)
  // gives 7π/4.
  const double angle = polar_angle(x, std::abs(y) < kZero ? std::abs(y) : y);
  return angle < kZero ? angle + 2 * kPi : angle;
}

double normalize_angle(double angle) {
  const double rest = fmod_trunc(std::abs(angle), 2 * kPi);
  // For example, -5π/2 leaves a rest of π/2 and gives 3π/2.
  if (angle < 0) return 2 * kPi - rest;
  return std::abs(rest - 2 * kPi) < kZero ? 0 : rest;
}

// The result takes the sign of a: -7 and 3 give -1.
double fmod_trunc(double a, double b) { return a - std::trunc(a / b) * b; }

double round_to_multiple(double value, double step) {
  // A step near 0 gives 0 instead of a division by it. 1.3 with step 0.25 becomes 1.25, and halves
  // round away from zero.
  return std::abs(step) < kZero ? 0 : std::round(value / step) * step;
}

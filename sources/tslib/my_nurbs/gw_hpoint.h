// Arithmetic on poles, through which their two markers survive, and on plain triples.
#pragma once

#include <optional>

#include "include/tslib/gw_curve.h"

// What the NURBS routines report.
enum class gw_error : std::int32_t {
  curve_layout = 1,
  surface_layout = 2,
  degree = 3,
  index = 7,
  overflow = 11,
  no_convergence = 12,
  variant = 13,
  empty = 14,
  no_file = 18,
};
inline gw_status gw_fail(gw_error error, IwSite site) {
  IwSignalStatus(static_cast<std::int32_t>(error), site);
  return gw_status::failed;
}
// A failure that no handler hears of; a place for a breakpoint.
inline gw_status gw_error_hook(gw_error, const char* /*routine*/) { return gw_status::failed; }

// Whether the result would leave the finite, normal numbers.
enum class gw_op { add = 1, subtract = 2, multiply = 3, divide = 4 };
bool gw_op_overflows(double a, double b, gw_op op);

// a * p + b * q; a marker in either stays.
gw_hpoint gw_hpoint_combine(double a, const gw_hpoint& p, double b, const gw_hpoint& q);
inline gw_hpoint gw_hpoint_scale(double s, const gw_hpoint& p) {
  return gw_hpoint_combine(s, p, 0, {});
}
inline void gw_hpoint_add_scaled(double s, const gw_hpoint& p, gw_hpoint& sum) {
  sum = gw_hpoint_combine(s, p, 1, sum);
}
gw_hpoint gw_hpoint_add(const gw_hpoint& p, const gw_hpoint& q);  // planar only when both are
gw_vec3 gw_hpoint_to_point(const gw_hpoint& p);
inline gw_hpoint gw_hpoint_from_point(const gw_vec3& p) { return {p.x, p.y, p.z, GW_NO_WEIGHT}; }
gw_hpoint gw_hpoint_from_weighted(const gw_vec3& p, double weight);  // which may be the marker
gw_hpoint gw_hpoint_transform(const gw_hpoint& p, const IwMatrix4& matrix);  // keeps its weight
double gw_hpoint_distance(const gw_hpoint& p, const gw_hpoint& q);           // as stored

// Between a pole and the three or four numbers that a record holds of it.
gw_hpoint gw_hpoint_get(std::span<const double> numbers);
void gw_hpoint_set(std::span<double> numbers, const gw_hpoint& p);

// Sums, products and lengths of triples are the operators and members of IwVector3d.
inline std::optional<gw_vec3> gw_vec_unit(const gw_vec3& v) {  // none for a zero vector
  if (v.IsZero()) return std::nullopt;
  return v / v.Length();
}

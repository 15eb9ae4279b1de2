/*
 * Finds where a line meets something as a distance along its unit direction, which ParameterAt
 * turns into the line's own parameter. Vectors are made unit first, so the tests for parallel
 * depend on the angle alone, and a zero vector fails before them.
 */
#include "sources/tslib/my_nurbs/gw_line.h"

#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

// The parameter at the distance numerator / denominator from the origin; none for an overflow.
std::optional<double> ParameterAt(const gw_line& line, double numerator, double denominator) {
  if (gw_op_overflows(numerator, denominator, gw_op::divide)) return std::nullopt;
  const double distance = numerator / denominator;
  // With a vector of length 2, a distance of 3 gives the parameter 1.5, which is off a bounded
  // line.
  if (gw_op_overflows(distance, line.vector.Length(), gw_op::divide)) return std::nullopt;
  return distance / line.vector.Length();
}

bool IsBeyond(const gw_line& line, double t) { return line.bounded && (t < 0 || t > 1); }
gw_vec3 PointAt(const gw_line& line, double t) { return line.origin + t * line.vector; }

}  // namespace

gw_meeting_result gw_line_line_intersect(const gw_line& first, const gw_line& second) {
  const auto a = gw_vec_unit(first.vector);
  const auto b = gw_vec_unit(second.vector);
  if (!a || !b) return {failed};
  const gw_vec3 normal = a->CrossProduct(*b);
  if (normal.LengthSquared() < kIwZero) return {};
  const gw_vec3 way = second.origin - first.origin;
  const auto s = ParameterAt(first, IwTripleProduct(way, *b, normal), normal.LengthSquared());
  const auto t = ParameterAt(second, IwTripleProduct(way, *a, normal), normal.LengthSquared());
  if (!s || !t) return {failed};
  if (IsBeyond(first, *s) || IsBeyond(second, *t)) return {};
  // Skew lines get here too, and then the point is on neither. To tell a true crossing, compare
  // the points at s and t.
  return {ok, gw_meeting{(PointAt(first, *s) + PointAt(second, *t)) / 2, *s, *t}};
}

gw_meeting_result gw_line_plane_intersect(const gw_line& line, const gw_plane& plane) {
  const auto direction = gw_vec_unit(line.vector);
  const auto normal = gw_vec_unit(plane.normal);
  if (!direction || !normal) return {failed};
  if (std::abs(direction->Dot(*normal)) < kIwZero) return {};
  const auto s = ParameterAt(line, normal->Dot(plane.point - line.origin), direction->Dot(*normal));
  if (!s) return {failed};
  if (IsBeyond(line, *s)) return {};
  return {ok, gw_meeting{PointAt(line, *s), *s}};
}

gw_meeting_result gw_line_project_point(const gw_line& line, const gw_vec3& point) {
  // The plane's normal is the line's own vector, so the parallel test can't stop it; a foot off a
  // bounded line gives nothing.
  return gw_line_plane_intersect(line, {point, line.vector});
}

/*
 * Does the arithmetic on single poles and guards against results that leave the normal range. A
 * pole may carry a marker in place of z, when it is planar, or of its weight, when it has none.
 * The functions test for these before calculating, because a marker that was scaled or added to
 * would no longer be recognised.
 */
#include "sources/tslib/my_nurbs/gw_hpoint.h"

bool gw_op_overflows(double a, double b, gw_op op) {
  switch (op) {
    case gw_op::add:
    case gw_op::subtract:
      // A sum can only overflow with equal signs, a difference only with opposite ones. 1e308 +
      // 1e308 is reported, 1e308 - 1e308 is not.
      return ((a > 0) == (b > 0)) == (op == gw_op::add) && DBL_MAX - std::abs(a) <= std::abs(b);
    case gw_op::multiply:
      return a != 0 && b != 0 && !std::isnormal(a * b);
    case gw_op::divide:
      // Zero divided by anything but zero is fine, while a quotient too small to be normal counts
      // as a failure.
      return b == 0 || (a != 0 && !std::isnormal(a / b));
  }
  return true;
}

gw_hpoint gw_hpoint_combine(double a, const gw_hpoint& p, double b, const gw_hpoint& q) {
  const auto unless = [&](double marker, double x, double y) {
    return x == marker || y == marker ? marker : a * x + b * y;
  };
  return {a * p.x + b * q.x, a * p.y + b * q.y, unless(GW_NO_Z, p.z, q.z),
          unless(GW_NO_WEIGHT, p.w, q.w)};
}

gw_hpoint gw_hpoint_add(const gw_hpoint& p, const gw_hpoint& q) {
  gw_hpoint sum = gw_hpoint_combine(1, p, 1, q);
  // The combination keeps a marker from either side, so the z of the pole that has one is put back
  // here.
  if (sum.z == GW_NO_Z) sum.z = p.z == GW_NO_Z ? q.z : p.z;
  return sum;
}

gw_vec3 gw_hpoint_to_point(const gw_hpoint& p) {
  const gw_vec3 stored{p.x, p.y, p.z == GW_NO_Z ? 0 : p.z};
  return p.w == GW_NO_WEIGHT ? stored : stored / p.w;
}

gw_hpoint gw_hpoint_from_weighted(const gw_vec3& p, double weight) {
  if (weight == GW_NO_WEIGHT) return gw_hpoint_from_point(p);
  return {p.x * weight, p.y * weight, p.z * weight, weight};
}

gw_hpoint gw_hpoint_transform(const gw_hpoint& p, const IwMatrix4& matrix) {
  const gw_vec3 point = gw_hpoint_to_point(p);
  const auto row = [&](size_t i) {
    return point.Dot({matrix[i][0], matrix[i][1], matrix[i][2]}) + matrix[i][3];
  };
  // The image is divided by the matrix's last row and then multiplied by the old weight again.
  gw_hpoint image = gw_hpoint_from_weighted(gw_vec3{row(0), row(1), row(2)} / row(3), p.w);
  if (p.z == GW_NO_Z) image.z = GW_NO_Z;
  return image;
}

double gw_hpoint_distance(const gw_hpoint& p, const gw_hpoint& q) {
  // Only the markers of p are looked at, so both poles must be of the same kind.
  const gw_vec3 way{p.x - q.x, p.y - q.y, p.z == GW_NO_Z ? 0 : p.z - q.z};
  const double weights = p.w == GW_NO_WEIGHT ? 0 : p.w - q.w;
  return std::sqrt(way.LengthSquared() + weights * weights);
}

gw_hpoint gw_hpoint_get(std::span<const double> numbers) {
  return {numbers[0], numbers[1], numbers[2], numbers.size() == 4 ? numbers[3] : GW_NO_WEIGHT};
}

void gw_hpoint_set(std::span<double> numbers, const gw_hpoint& p) {
  numbers[0] = p.x;
  numbers[1] = p.y;
  // Markers are written as plain 0 and 1, so reading the numbers back does not restore them.
  numbers[2] = p.z == GW_NO_Z ? 0 : p.z;
  if (numbers.size() == 4) numbers[3] = p.w == GW_NO_WEIGHT ? 1 : p.w;
}

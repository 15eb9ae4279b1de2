#include "sources/util/curves/CubicSegment.h"

#include <cmath>

namespace {

// The coefficients of one power, as a vector.
Dtk_dir Term(const Dtk_CubicSegment& segment, size_t power) {
  return {segment[0][power], segment[1][power], segment[2][power]};
}

}  // namespace

Dtk_CubicSegment hermite_to_cubic_coefficients(const Dtk_HermiteEnds& ends, double h) {
  const auto along = [&](double Dtk_pnt::*axis) {
    return HermiteCubic(ends.start.*axis, ends.end.*axis, ends.startTangent.*axis,
                        ends.endTangent.*axis, h);
  };
  return {along(&Dtk_pnt::x), along(&Dtk_pnt::y), along(&Dtk_pnt::z)};
}

Dtk_CubicSegment cubic_through_four_points(const std::array<Dtk_pnt, 4>& points, double h) {
  const auto along = [&](double Dtk_pnt::*axis) {
    const double start = points[0].*axis;
    const double d1 = points[1].*axis - start;
    const double d2 = points[2].*axis - start;
    const double d3 = points[3].*axis - start;
    return Cubic{start, (9 * d1 - 4.5 * d2 + d3) / h, 4.5 * (4 * d2 - 5 * d1 - d3) / (h * h),
                 4.5 * (3 * (d1 - d2) + d3) / (h * h * h)};
  };
  return {along(&Dtk_pnt::x), along(&Dtk_pnt::y), along(&Dtk_pnt::z)};
}

Dtk_pnt evaluate_cubic_polynomial_3d(const Dtk_CubicSegment& segment, double t) {
  return Term(segment, 0) + t * (Term(segment, 1) + t * (Term(segment, 2) + t * Term(segment, 3)));
}

Dtk_dir evaluate_cubic_derivative_3d(const Dtk_CubicSegment& segment, double t) {
  return Term(segment, 1) + t * (2 * Term(segment, 2) + 3 * t * Term(segment, 3));
}

Dtk_dir evaluate_cubic_second_derivative_3d(const Dtk_CubicSegment& segment, double t) {
  return 2 * Term(segment, 2) + 6 * t * Term(segment, 3);
}

LowDegreeRoots cubic_perpendicular_tangent_parameters(const Dtk_CubicSegment& segment, double h) {
  const Dtk_dir start = Term(segment, 1);
  const double constant = start.SquareNorm();
  const double linear = 2 * start.DotProduct(Term(segment, 2));
  const double quadratic = 3 * start.DotProduct(Term(segment, 3));
  const double discriminant = linear * linear - 4 * constant * quadratic;
  LowDegreeRoots roots;
  if (discriminant < 0 || quadratic == 0) return roots;
  const auto [plus, minus] = QuadraticRoots({constant, linear, quadratic}, discriminant);
  for (const double t : {minus, plus})
    if (0 <= t && t <= h) roots.Append(t);
  return roots;
}

bool exceeds_coordinate_limit(double coordinate) {
  constexpr double kCoordinateLimit = 1e15;
  return std::abs(coordinate) > kCoordinateLimit;
}

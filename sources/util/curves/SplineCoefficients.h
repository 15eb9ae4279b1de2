// The polynomial pieces of cubic splines through points, by each method of numeric/CubicSpline.h.
// Samples that don't suit the method give kNoSpline. The _xyz forms take plain coordinates, and
// only they leave Hermite tangents as they are.
#pragma once

#include <span>
#include <vector>

#include "sources/util/curves/CurveInterpolation.h"

inline constexpr int kNoSpline = -1;

// The method that the closed flag and the number of tangents ask for.
Dtk_Result<CubicSegments> cubic_spline_coefficients(const Dtk_CurveSamples& samples);
Dtk_Result<CubicSegments> cubic_spline_coefficients_xyz(const SplineSamples& samples);

Dtk_Result<CubicSegments> hermite_spline_coefficients(const Dtk_CurveSamples& samples);
Dtk_Result<CubicSegments> hermite_spline_coefficients_xyz(const SplineSamples& samples);
Dtk_Result<CubicSegments> clamped_spline_coefficients(const Dtk_CurveSamples& samples);
Dtk_Result<CubicSegments> clamped_spline_coefficients_xyz(const SplineSamples& samples);
Dtk_Result<CubicSegments> natural_spline_coefficients(const Dtk_CurveSamples& samples);
Dtk_Result<CubicSegments> natural_spline_coefficients_xyz(const SplineSamples& samples);
Dtk_Result<CubicSegments> periodic_spline_coefficients(const Dtk_CurveSamples& samples);
Dtk_Result<CubicSegments> periodic_spline_coefficients_xyz(const SplineSamples& samples);

// x, y and z of each point or vector in turn.
template <class Point>
std::vector<double> CoordinatesOf(const Dtk_tab<Point>& points) {
  std::vector<double> coordinates;
  coordinates.reserve(3 * points.Count());
  for (const Dtk_pnt& point : points)
    coordinates.insert(coordinates.end(), {point.x, point.y, point.z});
  return coordinates;
}

// Samples in the form of the numerical core. The parameters stay with the samples.
struct SampleCoordinates {
  explicit SampleCoordinates(const Dtk_CurveSamples& samples)
      : points(CoordinatesOf(samples.points)),
        tangents(CoordinatesOf(samples.tangents)),
        parameters(samples.parameters),
        closed(samples.closed) {}

  operator SplineSamples() const { return {3, points, tangents, parameters, closed}; }

  std::vector<double> points, tangents;
  std::span<const double> parameters;
  bool closed;
};

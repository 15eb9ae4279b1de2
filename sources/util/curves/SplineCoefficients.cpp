/*
 * Offers each spline method of the numerical core in two forms, one for samples of points and one
 * for plain coordinates, and turns the optional result into a status with segments. The point
 * forms flatten their samples through SampleCoordinates first. Where tangents are repaired or not,
 * the two forms call the core separately; elsewhere the point form simply calls the _xyz form.
 */
#include "sources/util/curves/SplineCoefficients.h"

#include <optional>
#include <utility>

namespace {

// No segments means kNoSpline, with the value left at its default.
Dtk_Result<CubicSegments> WithStatus(std::optional<CubicSegments> segments) {
  if (!segments) return {kNoSpline};
  return {dtkNoError, std::move(*segments)};
}

}  // namespace

Dtk_Result<CubicSegments> cubic_spline_coefficients(const Dtk_CurveSamples& samples) {
  // The temporary coordinates live until the end of the return statement, so they outlast the fit
  // that reads them.
  return WithStatus(FitCubicSpline(SampleCoordinates(samples), TangentRepair::kOn));
}

Dtk_Result<CubicSegments> cubic_spline_coefficients_xyz(const SplineSamples& samples) {
  return WithStatus(FitCubicSpline(samples, TangentRepair::kOff));
}

Dtk_Result<CubicSegments> hermite_spline_coefficients(const Dtk_CurveSamples& samples) {
  return WithStatus(HermiteSpline(SampleCoordinates(samples), TangentRepair::kOn));
}

Dtk_Result<CubicSegments> hermite_spline_coefficients_xyz(const SplineSamples& samples) {
  return WithStatus(HermiteSpline(samples, TangentRepair::kOff));
}

Dtk_Result<CubicSegments> clamped_spline_coefficients(const Dtk_CurveSamples& samples) {
  return clamped_spline_coefficients_xyz(SampleCoordinates(samples));
}

Dtk_Result<CubicSegments> clamped_spline_coefficients_xyz(const SplineSamples& samples) {
  return WithStatus(ClampedSpline(samples));
}

Dtk_Result<CubicSegments> natural_spline_coefficients(const Dtk_CurveSamples& samples) {
  return natural_spline_coefficients_xyz(SampleCoordinates(samples));
}

Dtk_Result<CubicSegments> natural_spline_coefficients_xyz(const SplineSamples& samples) {
  return WithStatus(NaturalSpline(samples));
}

Dtk_Result<CubicSegments> periodic_spline_coefficients(const Dtk_CurveSamples& samples) {
  return periodic_spline_coefficients_xyz(SampleCoordinates(samples));
}

Dtk_Result<CubicSegments> periodic_spline_coefficients_xyz(const SplineSamples& samples) {
  return WithStatus(PeriodicSpline(samples));
}

// Cubic splines through points, as records. The method goes by the closed flag and the number of
// tangents (numeric/CubicSpline.h). Where `reach` lies beyond the parameters, the outer polynomials
// go on to cover it.
#pragma once

#include "geom/records/conversion/GeneralForm.h"
#include "sources/util/curves/SplineCoefficients.h"

namespace records {

// Never closed, and their tangents are taken as they are.
struct record_samples {
  std::span<const cartesian_point> points;
  std::span<const direction> tangents{};
  std::span<const double> parameters;
};

// kNoSpline for samples that don't suit the method.
Dtk_Result<CubicSegments> hermite_spline_coefficients_entities(const record_samples& samples);
Dtk_Result<CubicSegments> clamped_spline_coefficients_entities(const record_samples& samples);
Dtk_Result<CubicSegments> natural_spline_coefficients_entities(const record_samples& samples);

Dtk_Result<parametric_curve> interpolate_parametric_curve(const Dtk_CurveSamples& samples,
                                                          const Dtk_Range& reach);
Dtk_Result<parametric_curve> interpolate_parametric_curve_entities(const record_samples& samples,
                                                                   const Dtk_Range& reach);
Dtk_Result<parametric_curve> interpolate_parametric_curve_xyz(const SplineSamples& samples,
                                                              const Dtk_Range& reach);
void finish_parametric_curve(parametric_curve& curve, const Dtk_Range& reach);

// kUnfitSamples whenever no curve comes.
Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_entities(const record_samples& samples,
                                                                const Dtk_Range& reach);
Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_xyz(const SplineSamples& samples,
                                                           const Dtk_Range& reach);
Dtk_Result<Dtk_CurvePtr> interpolate_dtk_curve_entities(const record_samples& samples,
                                                        const Dtk_Range& reach);
Dtk_Result<Dtk_CurvePtr> interpolate_dtk_curve_xyz(const SplineSamples& samples,
                                                   const Dtk_Range& reach);
// With equal spans from 0 to 1.
Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_uniform(const Dtk_CurveSamples& samples,
                                                               const Dtk_Range& reach);

}  // namespace records

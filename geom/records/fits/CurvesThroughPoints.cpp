/*
 * Lays cubic splines through samples and carries them on in stages: coefficients, parametric
 * record, B-spline, model curve. Each interpolating function calls the one for the stage before
 * it. Apply flattens record samples into plain coordinates, AsRecord makes one segment of each
 * cubic and widens the curve to the reach, and Fitted and InModel take the last two steps. From
 * the B-spline stage on, a missing result is reported as kUnfitSamples.
 */
#include "geom/records/fits/CurvesThroughPoints.h"

#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/fits/ParametricFit.h"
#include "geom/records/model/RecordToCurve.h"

namespace records {
namespace {

// Points (1, 2, 3) and (4, 5, 6) become the list 1, 2, 3, 4, 5, 6. The lists end with this call,
// so a method passed in must not return anything that refers to them.
Dtk_Result<CubicSegments> Apply(Dtk_Result<CubicSegments> (&method)(const SplineSamples&),
                                const record_samples& samples) {
  std::vector<double> points, tangents;
  const auto append = [](std::vector<double>& list, const Dtk_pnt& p) {
    list.insert(list.end(), {p.x, p.y, p.z});
  };
  for (const cartesian_point& p : samples.points) append(points, p.coordinates);
  for (const direction& d : samples.tangents) append(tangents, d.direction_ratios);
  return method({3, points, tangents, samples.parameters});
}

Dtk_Result<parametric_curve> AsRecord(const Dtk_Result<CubicSegments>& spline,
                                      const Dtk_Range& reach) {
  // The record has just x, y and z to fill, and fewer than two breaks bound no segment.
  if (!spline || spline->dimension != 3 || spline->breaks.size() < 2) return {kNoSpline};
  parametric_curve curve;
  for (size_t i = 0; i < spline->Count(); ++i) {
    parametric_segment& segment = curve.segments.emplace_back();
    size_t axis = 0;
    for (std::vector<double>* list : {&segment.x, &segment.y, &segment.z}) {
      // The axis counts up along with the lists, so x, y and z take cubics 0, 1 and 2 of the same
      // span.
      const Cubic& cubic = spline->At(i, axis++);
      list->assign(cubic.begin(), cubic.end());
    }
    segment.t_start = spline->breaks[i];
    segment.t_end = spline->breaks[i + 1];
  }
  // Both ends must be set before finish_parametric_curve, which compares the reach with them.
  curve.t_start = spline->breaks.front();
  curve.t_end = spline->breaks.back();
  finish_parametric_curve(curve, reach);
  return {dtkNoError, std::move(curve)};
}

template <class Pointer>
Dtk_Result<Pointer> OrUnfit(const Pointer& made) {
  return {made ? dtkNoError : kUnfitSamples, made};
}

Dtk_Result<nurbs_curve_ptr> Fitted(const Dtk_Result<parametric_curve>& curve) {
  // The incoming status is dropped and the pointer alone decides, so a kNoSpline from AsRecord
  // isn't passed on as such.
  return OrUnfit(parametric_curve_to_b_spline(curve.value));
}

Dtk_Result<Dtk_CurvePtr> InModel(const Dtk_Result<nurbs_curve_ptr>& form) {
  // Here the earlier status is kept, and the record is only read once it is known to exist.
  if (!form) return {form.status};
  return OrUnfit(dtk_CurveFromRecord(*holding<curve_entity>(*form)));
}

}  // namespace

Dtk_Result<CubicSegments> hermite_spline_coefficients_entities(const record_samples& samples) {
  return Apply(hermite_spline_coefficients_xyz, samples);
}
Dtk_Result<CubicSegments> clamped_spline_coefficients_entities(const record_samples& samples) {
  return Apply(clamped_spline_coefficients_xyz, samples);
}
Dtk_Result<CubicSegments> natural_spline_coefficients_entities(const record_samples& samples) {
  return Apply(natural_spline_coefficients_xyz, samples);
}

Dtk_Result<parametric_curve> interpolate_parametric_curve(const Dtk_CurveSamples& samples,
                                                          const Dtk_Range& reach) {
  return AsRecord(cubic_spline_coefficients(samples), reach);
}
Dtk_Result<parametric_curve> interpolate_parametric_curve_entities(const record_samples& samples,
                                                                   const Dtk_Range& reach) {
  return AsRecord(Apply(cubic_spline_coefficients_xyz, samples), reach);
}
Dtk_Result<parametric_curve> interpolate_parametric_curve_xyz(const SplineSamples& samples,
                                                              const Dtk_Range& reach) {
  return AsRecord(cubic_spline_coefficients_xyz(samples), reach);
}

// The reach can widen the curve but never shorten it. A curve without segments is left alone.
void finish_parametric_curve(parametric_curve& curve, const Dtk_Range& reach) {
  if (curve.segments.empty()) return;
  // The last polynomial counts from its segment's start, so a later end needs no new coefficients.
  if (reach.end > curve.t_end) curve.t_end = curve.segments.back().t_end = reach.end;
  if (!(reach.start < curve.t_start)) return;
  parametric_segment& first = curve.segments.front();
  // An earlier start moves the origin the first polynomial counts from, so its coefficients must
  // change for the curve to keep its place. With 1 + 2u from 3 and a reach from 1, the shift is -2
  // and gives -3 + 2u, which is again 1 at parameter 3. The shift needs the old start, so that is
  // overwritten last.
  for (std::vector<double>* list : {&first.x, &first.y, &first.z})
    shift_polynomial(*list, reach.start - first.t_start);
  curve.t_start = first.t_start = reach.start;
}

Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_entities(const record_samples& samples,
                                                                const Dtk_Range& reach) {
  return Fitted(interpolate_parametric_curve_entities(samples, reach));
}
Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_xyz(const SplineSamples& samples,
                                                           const Dtk_Range& reach) {
  return Fitted(interpolate_parametric_curve_xyz(samples, reach));
}
Dtk_Result<Dtk_CurvePtr> interpolate_dtk_curve_entities(const record_samples& samples,
                                                        const Dtk_Range& reach) {
  return InModel(interpolate_b_spline_curve_entities(samples, reach));
}
Dtk_Result<Dtk_CurvePtr> interpolate_dtk_curve_xyz(const SplineSamples& samples,
                                                   const Dtk_Range& reach) {
  return InModel(interpolate_b_spline_curve_xyz(samples, reach));
}

Dtk_Result<nurbs_curve_ptr> interpolate_b_spline_curve_uniform(const Dtk_CurveSamples& samples,
                                                               const Dtk_Range& reach) {
  // Takes the direct conversion instead of Fitted, so no fit through samples is tried.
  const nurbs_curve_ptr form =
      fill_b_spline_from_parametric_curve(interpolate_parametric_curve(samples, reach).value);
  if (form) MapKnots(form->knots, 0, 1);
  return OrUnfit(form);
}

}  // namespace records

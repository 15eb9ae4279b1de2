#include "sources/util/curves/CurveInterpolation.h"

#include <utility>

#include "numeric/Collocation.h"
#include "numeric/PowerBasis.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/SplineCoefficients.h"

namespace {

constexpr double kWithinParameters = 1e-8;  // a range that reaches no farther widens nothing

bool AreEnough(const Dtk_CurveSamples& samples) {
  return samples.points.Count() >= 2 && samples.parameters.Count() == samples.points.Count();
}

Dtk_NurbsCurvePtr CurveOf(BSpline spline, Dtk_TypeId kind = DTK_TYPE_NURBS_CURVE) {
  const Dtk_NurbsCurvePtr curve = Dtk_NurbsCurve::Create(std::move(spline));
  if (!curve || !dtk_IsNurbsCurveValid(*curve)) return nullptr;
  curve->SetKind(kind);
  return curve;
}

Dtk_Result<Dtk_NurbsCurvePtr> WithStatus(const Dtk_NurbsCurvePtr& curve,
                                         int failure = kUnfitSamples) {
  return {curve ? dtkNoError : failure, curve};
}

// The first and the last vector both become their mean.
void AverageAtSeam(std::vector<double>& vectors) {
  if (vectors.empty()) return;
  for (size_t first = 0, last = vectors.size() - 3; first < 3; ++first, ++last)
    vectors[first] = vectors[last] = (vectors[first] + vectors[last]) / 2;
}

}  // namespace

Dtk_Result<Dtk_NurbsCurvePtr> approximate_curve_points(const Dtk_CurveSamples& samples) {
  if (!AreEnough(samples)) return {kTooFewSamples};
  const SampleCoordinates coordinates(samples);
  std::optional<BSpline> spline = CubicThroughPoints(coordinates);
  if (!spline) return {kUnfitSamples};
  const Dtk_TypeId kind = HasUsualTangents(coordinates) ? samples.kind : DTK_TYPE_NURBS_CURVE;
  return WithStatus(CurveOf(std::move(*spline), kind));
}

Dtk_Result<Dtk_NurbsCurvePtr> interpolate_curve_points_on_range(const Dtk_CurveSamples& samples,
                                                                const Dtk_Range& range) {
  if (!AreEnough(samples)) return {kTooFewSamples};
  const SampleCoordinates coordinates(samples);
  const bool isWithin = range.start > coordinates.parameters.front() - kWithinParameters &&
                        range.end < coordinates.parameters.back() + kWithinParameters;
  std::optional<CubicSegments> segments =
      FitCubicSpline(coordinates, isWithin ? TangentRepair::kOn : TangentRepair::kOff);
  if (!segments) return {kUnfitSamples};
  if (!isWithin) Widen(*segments, range.start, range.end);
  return WithStatus(cubic_segments_to_nurbs_c0(*segments));
}

Dtk_Result<Dtk_NurbsCurvePtr> interpolate_nurbs_curve(const Dtk_CurveSamples& samples) {
  SampleCoordinates coordinates(samples);
  if (!AreEnough(samples) || !AreInOrder(coordinates) || !HasUsualTangents(coordinates))
    return approximate_curve_points(samples);
  if (samples.closed) AverageAtSeam(coordinates.tangents);
  if (std::optional<BSpline> spline = SplineByCollocation(coordinates))
    return WithStatus(CurveOf(std::move(*spline)));
  std::optional<BSpline> spline = CubicThroughPoints(coordinates);
  return WithStatus(spline ? CurveOf(std::move(*spline), samples.kind) : nullptr);
}

Dtk_Result<Dtk_NurbsCurvePtr> interpolate_quintic_hermite_curve(
    const Dtk_CurveSamples& samples, const Dtk_tab<Dtk_dir>& secondDerivatives) {
  const size_t count = samples.points.Count();
  if (!AreEnough(samples) || samples.tangents.Count() != count ||
      secondDerivatives.Count() != count)
    return interpolate_nurbs_curve(samples);
  SampleCoordinates coordinates(samples);
  if (!AreInOrder(coordinates)) return {dtkErrorCannotCompute};
  std::vector<double> second = CoordinatesOf(secondDerivatives);
  if (samples.closed) {
    AverageAtSeam(coordinates.tangents);
    AverageAtSeam(second);
  }
  return WithStatus(CurveOf(JoinSegments({.dimension = 3,
                                          .parameters = coordinates.parameters,
                                          .points = coordinates.points,
                                          .firstDerivatives = coordinates.tangents,
                                          .secondDerivatives = second})),
                    dtkErrorCannotCompute);
}

Dtk_NurbsCurvePtr cubic_segments_to_nurbs(const CubicSegments& segments, Dtk_TypeId kind) {
  if (segments.cubics.empty() || segments.dimension != 3) return nullptr;
  return CurveOf(ToBSpline(segments, KeptJunctions::kCorners), kind);
}

Dtk_NurbsCurvePtr cubic_segments_to_nurbs_c0(const CubicSegments& segments) {
  if (segments.cubics.empty() || segments.dimension != 3) return nullptr;
  return CurveOf(ToBSpline(segments, KeptJunctions::kAll));
}

#include "sources/tslib/curves/IwOpenConics.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr double kReach = 1000;       // along X, in first sizes
constexpr double kLongestSpan = 2;    // of a hyperbola's parameter; it keeps the weights near 1
constexpr double kFarthestOut = 700;  // cosh overflows a little beyond

IwExtent1d AroundZero(double t) { return {-t, t}; }

}  // namespace

IwParabola::IwParabola(IwContext* context, const IwAxes& axes, IwExtent1d interval,
                       double focalParameter, std::uint32_t dimension)
    : IwPlacedConic(context, axes, interval, {focalParameter, focalParameter}, dimension) {
  BuildFirstRecord(IwCurveForm::kParabolicArc);
}

IwResult<IwBSplinePtr> IwParabola::CreateParabola(IwContext* context,
                                                  const IwAxis2Placement& placement,
                                                  double focalParameter) {
  if (!(focalParameter >= kIwZero)) return {kDegenerate};
  return {kSuccess, IwNew<IwParabola>(context, placement.GetAxes(), AroundZero(std::sqrt(kReach)),
                                      focalParameter)};
}

IwResult<IwCurvePtr> IwParabola::Copy(IwContext* context) const {
  return WithOwnRecord(IwNew<IwParabola>(context, GetPlacement().GetAxes(), GetAnalyticInterval(),
                                         GetXSize(), GetDimension()));
}

IwCurveSample IwParabola::UnitSample(double t) const { return {{t * t, 2 * t, 0}, {2 * t, 2, 0}}; }

IwResult<double> IwParabola::GetParameterOfPoint(const IwVector3d& point) const {
  const auto [x, y] = ToUnit(point);
  if (!(std::abs(y * y / 4 - x) <= kOnConic * (1 + std::abs(x)))) return {kError};
  return {kSuccess, y / 2};
}

gw_result<gw_curve> IwParabola::MakeRecord(IwExtent1d interval) const {
  const auto [a, b] = interval;
  const std::array poles{FromUnit(UnitSample(a).point), FromUnit({a * b, a + b, 0}),
                         FromUnit(UnitSample(b).point)};
  return gw_curve_from_data({2, std::array{a, a, a, b, b, b}, {}, poles, interval});
}

IwHyperbola::IwHyperbola(IwContext* context, const IwAxes& axes, IwExtent1d interval,
                         double xRadius, double yRadius, std::uint32_t dimension)
    : IwPlacedConic(context, axes, interval, {xRadius, yRadius}, dimension) {
  BuildFirstRecord(IwCurveForm::kHyperbolicArc);
}

IwResult<IwBSplinePtr> IwHyperbola::CreateHyperbola(IwContext* context,
                                                    const IwAxis2Placement& placement,
                                                    double xRadius, double yRadius) {
  if (!(xRadius >= kIwZero && yRadius >= kIwZero)) return {kDegenerate};
  return {kSuccess, IwNew<IwHyperbola>(context, placement.GetAxes(), AroundZero(std::acosh(kReach)),
                                       xRadius, yRadius)};
}

IwResult<IwCurvePtr> IwHyperbola::Copy(IwContext* context) const {
  return WithOwnRecord(IwNew<IwHyperbola>(context, GetPlacement().GetAxes(), GetAnalyticInterval(),
                                          GetXSize(), GetYSize(), GetDimension()));
}

IwCurveSample IwHyperbola::UnitSample(double t) const {
  return {{std::cosh(t), std::sinh(t), 0}, {std::sinh(t), std::cosh(t), 0}};
}

IwResult<double> IwHyperbola::GetParameterOfPoint(const IwVector3d& point) const {
  const auto [x, y] = ToUnit(point);
  if (!(std::abs(std::hypot(y, 1) - x) <= kOnConic * x)) return {kError};
  return {kSuccess, std::asinh(y)};
}

gw_result<gw_curve> IwHyperbola::MakeRecord(IwExtent1d interval) const {
  if (!(interval.min < interval.max) || !IwCovers(AroundZero(kFarthestOut), interval, 0)) {
    return {gw_status::failed};
  }
  const auto spans = static_cast<size_t>(std::ceil(interval.GetLength() / kLongestSpan));
  std::vector<double> knots(3, interval.min);
  IwControlPoints poles{{FromUnit(UnitSample(interval.min).point)}, {1}};
  for (size_t i = 1; i <= spans; ++i) {
    const IwExtent1d span{knots.back(), IwStepParameter(interval, i, spans)};
    const double weight = std::cosh(span.GetLength() / 2);
    poles.points.push_back(FromUnit(UnitSample(span.GetMid()).point / weight));
    poles.points.push_back(FromUnit(UnitSample(span.max).point));
    poles.weights.insert(poles.weights.end(), {weight, 1});
    knots.insert(knots.end(), i == spans ? 3 : 2, span.max);
  }
  return gw_curve_from_data({2, knots, poles.weights, poles.points, interval});
}

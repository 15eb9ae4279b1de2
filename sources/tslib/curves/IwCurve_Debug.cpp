// Curves on the debug display.
#include "sources/tslib/base/DebugHooks.h"
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/Tessellation.h"

using enum IwStatus;

namespace {

constexpr std::uint32_t kColourAttribute = 100;
constexpr double kShortestShown = 1e-6;
// Relative, so that long and short curves are drawn equally smooth.
constexpr double kDrawnHeight = 5e-6;  // of the length
constexpr double kDrawnDegrees = 2;
constexpr std::uint32_t kLeastDrawnSteps = 3;
constexpr IwTessellationLimits kDerivativePlaces{0.01, 6, 10};

}  // namespace

IwStatus IwDebugDrawCurve(const IwCurve& curve, IwExtent1d interval, IwDrawMode mode,
                          double chordHeight, double degrees) {
  // A B-spline curve in any mode but polyline gets at most its control polygon. In modes other
  // than kPoles nothing is drawn, and the call still succeeds.
  if (mode != IwDrawMode::kPolyline && curve.IsKindOf(IwType::kBSplineCurve)) {
    if (mode == IwDrawMode::kPoles) curve.DebugDrawControlPolygon();
    return kSuccess;
  }
  // A curve without extent has no polyline, so it is shown as one point.
  if (curve.IsDegenerate(kIwZero)) {
    const auto point = curve.EvaluatePoint(interval.min);
    if (point) IwDebugShowValue(*point);
    return point.status;
  }
  const auto polyline = curve.Tessellate(interval, {chordHeight, degrees, kLeastDrawnSteps});
  if (polyline) IwDebugShowPolyline(polyline->points);
  return polyline.status;
}

void IwDebugDrawCurveInterval(const IwCurve& curve, IwExtent1d interval, size_t order) {
  const double length = curve.ApproximateLength(interval);
  // Leaves before the group is opened and the colour kept, so neither is left hanging.
  if (length < kShortestShown) return;
  const auto group = IwDebugBeginCurveGroup();
  // The current colour is put by here because both the attribute and the derivatives below change
  // it.
  IwDebugKeepColour(IwDebugGetPoint());
  // The cast gives null when there is no such attribute or it holds another type; the curve then
  // takes the current colour.
  if (const auto* colour =
          dynamic_cast<IwVector3dAttribute*>(curve.FindAttribute(kColourAttribute))) {
    IwDebugSetPoint(colour->GetValue());
  }
  const IwStatus status = IwDebugDrawCurve(curve, interval, IwDrawMode::kPolyline,
                                           kDrawnHeight * length, kDrawnDegrees);
  // A failure is reported but does not end the call, so the colour and the group are still closed
  // properly.
  if (IwFailed(status)) IwReportStatus(status);
  if (order > 0) {
    // Derivatives are drawn at the parameters of a second tessellation with its own limits, each
    // place in a new colour.
    const auto places = curve.Tessellate(interval, kDerivativePlaces);
    for (const double t : places->parameters) {
      IwDebugNextColour();
      curve.DebugDrawDerivatives(t, order);
    }
  }
  // Undoes IwDebugKeepColour and must run on every path that passed it.
  IwDebugRestoreColour();
  IwDebugEndCurveGroup(group);
}

void IwCurve::Dump() const { IwDumpLine("Dump of IwCurve\n"); }

void IwCurve::DebugDraw() const { IwDebugDrawCurveInterval(*this, GetNaturalInterval(), 0); }

void IwCurve::DebugDrawDerivatives(double t, size_t order) const {
  // One more than the order, because the first value is the position.
  std::vector<IwVector3d> values(order + 1);
  Evaluate(t, IwSide::kFromRight, values);
  IwDebugDrawVector(values[0]);
  // Each derivative is drawn from the point on the curve.
  for (size_t k = 1; k <= order; ++k) IwDebugDrawVector(values[k], values[0]);
}

void IwCurve::DebugDrawCurvatureComb(double scale, std::uint32_t steps) const {
  // Both ends are included, so 10 steps draw 11 teeth.
  for (size_t i = 0; i <= steps; ++i) {
    std::array<IwVector3d, 3> frenet;
    EvaluateGeometric(IwStepParameter(GetNaturalInterval(), i, steps), IwSide::kFromRight, frenet);
    // The third value, scaled, is drawn from the first, which is the point on the curve.
    IwDebugDrawVector(scale * frenet[2], frenet[0]);
  }
}

void IwCurve::DebugDrawControlPolygon() const {
  // Answers for curves without poles; the B-spline class below overrides it.
  IwReportStatus(kError, iw_site::kNoControlPolygon);
}

void IwBSplineCurve::DebugDrawControlPolygon() const {
  IwDebugShowPolyline(GetControlPointsAndWeights().points);
}

void IwBSplineCurve::DebugDrawWithKnots() const {
  DebugDraw();
  // Marks the curve's point at each knot value, on top of the curve already drawn.
  for (const double knot : GetKnotsAndMultiplicities().values)
    IwDebugDrawVector(*EvaluatePoint(knot));
}

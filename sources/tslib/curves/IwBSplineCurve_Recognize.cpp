// The line or circle that a B-spline curve is.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/IwEllipse.h"
#include "sources/tslib/curves/IwLine.h"

using enum IwStatus;

namespace {

constexpr double kSizeSample = 0.456789;  // where the coordinates tell what rounding is
constexpr std::uint32_t kLineSamples = 10;
constexpr std::uint32_t kArcSamples = 20;

IwResult<IwCurvePtr> AsLine(const IwBSplineCurve& curve, IwContext* context, IwExtent1d interval,
                            double tolerance) {
  const auto chord = curve.IsLinear(kLineSamples, tolerance);
  // No line and a failed test both return without a curve; the status tells them apart.
  if (!chord || !*chord) return {chord.status};
  const IwExtent1d whole = curve.GetNaturalInterval();
  // The chord spans the whole curve, so it is divided by the whole interval, even when only a part
  // is wanted.
  const IwVector3d velocity = (*chord)->direction / whole.GetLength();
  // The line's point is moved back to parameter zero. Over [2, 6], a chord from (10, 0, 0) along
  // (8, 0, 0) has velocity 2 and gives the point (6, 0, 0), which is at 10 again when t is 2.
  const IwLine3d line{(*chord)->point - whole.min * velocity, *velocity.Unitized()};
  return {kSuccess,
          IwNew<IwLine>(context, line, interval, velocity.Length(), curve.GetDimension())};
}

IwResult<IwCurvePtr> AsCircle(const IwBSplineCurve& curve, IwContext* context, IwExtent1d interval,
                              double tolerance) {
  auto arc = curve.IsCircularArc(kArcSamples, tolerance);
  if (!arc) return {};
  const auto piece = curve.CopyPiece(context, interval);
  if (!piece) return {kError};
  // The arc found first describes the whole curve. If the piece is shorter, its start, end and
  // axes must be taken from the piece itself, and no longer finding an arc there is an error.
  if (piece.value->GetNaturalInterval() != curve.GetNaturalInterval()) {
    arc = piece.value->IsCircularArc(kArcSamples, tolerance);
    if (!arc) return {kError};
  }
  auto circle = IwNew<IwCircle>(context, arc->placement.GetAxes(), IwExtent1d{arc->start, arc->end},
                                arc->radius, curve.GetDimension());
  // The circle takes over the piece's own B-spline data instead of having it built from the
  // angles.
  if (const IwStatus s = circle->SetCurveData(*piece.value->GetCurveData()); IwFailed(s))
    return {s};
  return {kSuccess, std::move(circle)};
}

}  // namespace

IwResult<IwCurvePtr> IwBSplineCurve::RecognizeAnalyticCurve(IwContext* context,
                                                            IwExtent1d interval) const {
  const double between = interval.Evaluate(kSizeSample);
  const auto inside = EvaluatePoint(between);
  if (!inside) return {inside.status};
  // The tolerance follows the size of the coordinates at this point, so the same test works near
  // the origin and far from it.
  const double tolerance = IwZeroAt(*inside);

  IwResult<IwCurvePtr> analytic;
  // Only the two plainest forms are tried: one straight span, or a rational quadratic. A straight
  // cubic, for instance, is not looked at.
  if (GetDegree() == 1 && GetControlPointCount() == 2) {
    analytic = AsLine(*this, context, interval, tolerance);
  } else if (GetDegree() == 2 && IsRational()) {
    analytic = AsCircle(*this, context, interval, tolerance);
  }
  if (!analytic.value) return analytic;
  // A segment with unequal weights has a line's ends, but not its pace.
  for (const double t : {interval.min, between, interval.max}) {
    // Both curves are compared at equal parameters, so matching in shape alone is not enough.
    if (EvaluatePoint(t)->DistanceTo(*analytic.value->EvaluatePoint(t)) > tolerance) return {};
  }
  return analytic;
}

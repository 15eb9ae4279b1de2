/*
 * Converts between the parameter and the angle of a circular arc made of quadratic Bezier spans.
 * Build checks the curve and stores the angle at each knot; it has to succeed and leave a valid
 * map before the two conversions are called. Both then find the span that holds the value, among
 * the angles or among the knots, and apply the half-angle tangent formula within that span.
 */
#include "sources/tslib/curves/IwArcAngleMap.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr std::uint32_t kCircleSamples = 20;
constexpr double kOnCircle = 1e-6;      // of the coordinates
constexpr double kSizeSample = 0.4567;  // where they are looked at besides the start
constexpr double kFullTurnFrom = 359.99964;
constexpr double kBeyondEnd = 1e-6;  // by how much a parameter or an angle may miss the map

bool IsOfBezierSpans(std::span<const std::uint32_t> multiplicities) {
  return multiplicities.size() >= 2 && multiplicities.front() == 3 && multiplicities.back() == 3 &&
         std::ranges::count(multiplicities, 2u) == std::ssize(multiplicities) - 2;
}

// The first span between the rising values that holds this one.
std::optional<size_t> SpanOf(std::span<const double> values, double value) {
  // The negated test also refuses NaN.
  if (values.empty() ||
      !(values.front() - kBeyondEnd <= value && value <= values.back() + kBeyondEnd)) {
    return std::nullopt;
  }
  // With the outer values left out, a value on an inner knot goes to the span before it: in {0,
  // 90, 180}, 90 gives span 0 and 120 gives span 1. It takes at least two values.
  const auto inner = values.subspan(1, values.size() - 2);
  return static_cast<size_t>(std::ranges::lower_bound(inner, value) - inner.begin());
}

IwExtent1d SpanAt(std::span<const double> values, size_t i) { return {values[i], values[i + 1]}; }
IwExtent1d InRadians(IwExtent1d degrees) {
  return {IwRadians(degrees.min), IwRadians(degrees.max)};
}

}  // namespace

// The tangent of half the angle from the span's middle grows evenly with the parameter. Unlike an
// arc cosine, this keeps its digits at the span's ends.

double IwArcSpanAngleToFraction(IwExtent1d angles, double angle) {
  if (angle <= angles.min) return 0;
  if (angle >= angles.max) return 1;
  return (1 + std::tan((angle - angles.GetMid()) / 2) / std::tan(angles.GetLength() / 4)) / 2;
}

// For a span of 0 to 90 degrees, a quarter of the way gives fromMiddle = -0.5 and an angle of 45 -
// 23.4 = 21.6 degrees, not 22.5.
double IwArcSpanFractionToAngle(IwExtent1d knots, IwExtent1d angles, double t) {
  const double fromMiddle = 2 * (t - knots.min) / knots.GetLength() - 1;
  return angles.GetMid() + 2 * std::atan(fromMiddle * std::tan(angles.GetLength() / 4));
}

IwStatus IwArcAngleMap::Build(const IwBSplineCurve& curve, const IwAxis2Placement& placement) {
  *this = {};
  const gw_curve* record = curve.GetCurveData();
  const gw_distinct_knots knots = curve.GetKnotsAndMultiplicities();
  if (!record || record->degree != 2 || !IsOfBezierSpans(knots.multiplicities)) return kError;

  const auto inside = curve.EvaluatePoint(curve.GetNaturalInterval().Evaluate(kSizeSample));
  if (!inside) return inside.status;
  // The 1 keeps the tolerance from vanishing near the origin. Largest coordinates of 50 and 49
  // give a size of 100, so a tolerance of 1e-4.
  const double size = record->Point(0).LargestCoordinate() + 1 + inside->LargestCoordinate();
  const auto arc = curve.IsCircularArc(kCircleSamples, kOnCircle * size);
  if (!arc || arc->placement.GetXAxis().DistanceTo(placement.GetXAxis()) >= kIwZeroAngle ||
      arc->placement.GetYAxis().DistanceTo(placement.GetYAxis()) >= kIwZeroAngle) {
    return kSuccess;
  }

  m_knots = knots.values;
  m_angles = {arc->start};
  for (size_t i = 1; i < m_knots.size(); ++i) {
    // Span i ends at pole 2i, which lies on the curve because the inner knots are double. The last
    // angle comes from the arc, since the end of a full circle would measure the same as its
    // start.
    const double angle =
        i + 1 == m_knots.size() ? arc->end : IwDegreesAbout(arc->placement, record->Point(2 * i));
    m_angles.push_back(angle > kFullTurnFrom ? 360 : angle);
    // The tangent formula needs equal end weights; otherwise the parameter runs unevenly through
    // the span and the result is marked as not exact.
    m_evenSpans.push_back(std::abs(record->Weight(2 * i - 2) - record->Weight(2 * i)) < kIwZero);
  }
  return kSuccess;
}

IwResult<IwArcAngleMap::Mapped> IwArcAngleMap::AngleToParameter(double degrees) const {
  const auto i = SpanOf(m_angles, degrees);
  if (!i) return {kError};
  // An angle past the end by no more than kBeyondEnd counts as the end itself.
  if (degrees > m_angles.back()) return {kSuccess, {m_knots.back()}};
  const double fraction =
      IwArcSpanAngleToFraction(InRadians(SpanAt(m_angles, *i)), IwRadians(degrees));
  return {kSuccess, {SpanAt(m_knots, *i).Evaluate(fraction), m_evenSpans[*i]}};
}

IwResult<IwArcAngleMap::Mapped> IwArcAngleMap::ParameterToAngle(double t) const {
  const auto i = SpanOf(m_knots, t);
  if (!i) return {kError};
  if (t > m_knots.back()) return {kSuccess, {m_angles.back()}};
  const double angle =
      IwArcSpanFractionToAngle(SpanAt(m_knots, *i), InRadians(SpanAt(m_angles, *i)), t);
  return {kSuccess, {IwDegrees(angle), m_evenSpans[*i]}};
}

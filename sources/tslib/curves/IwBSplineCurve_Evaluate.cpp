// Points, derivatives and boxes of B-spline curves, and how smooth they are at their knots.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/geometry/SegmentHalving.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum IwStatus;

namespace {

// Squared differences below these, relative to the squared size, are none.
constexpr double kSameFirstDerivative = 1e-6;
// Because squares are compared, 1e-7 allows the vectors themselves to differ by about 3.2e-4 of
// their size.
constexpr double kSameSecondOrder = 1e-7;
constexpr double kSameCurvature = 1e-6;  // absolute, where the speeds differ

IwExtent1d KnotRangeOf(const gw_curve& record) {
  IwExtent1d range;
  range.Set(record.knots.front(), record.knots.back());
  return range;
}

// Boxes.

// A straight segment whose poles run back may reach beyond the ends of an interval.
bool RunsForward(std::span<const IwVector3d> poles) {
  // Projects the poles onto the chord and asks whether they advance along it. Positions 0, 3, 2, 5
  // fail, while equal neighbours pass. Without a chord there is no direction to compare with, so a
  // closed segment fails too.
  const IwVector3d chord = poles.back() - poles.front();
  const auto along = [&](const IwVector3d& pole) { return (pole - poles.front()).Dot(chord); };
  return !chord.IsZero() && std::ranges::is_sorted(poles, {}, along);
}

// The point where the halves meet lies between its neighbours, and is left out.
template <size_t kCount>
std::vector<IwVector3d> HullOfHalves(const std::array<gw_hpoint, kCount>& halves) {
  std::vector<IwVector3d> hull;
  // With five points, the shared one has index 2 and four are returned.
  for (size_t i = 0; i < kCount; ++i) {
    if (i != kCount / 2) hull.push_back(gw_hpoint_to_point(halves[i]));
  }
  return hull;
}

// Points whose hull lies closer round a single Bezier segment than its poles do.
std::vector<IwVector3d> TighterHull(const IwBSplineCurve& segment, IwExtent1d interval,
                                    std::vector<IwVector3d> poles) {
  constexpr std::uint32_t kLineSamples = 4;
  // A straight segment is bounded by its two end points on the interval, provided that it doesn't
  // turn back between them. Both tests are needed, since a line can be straight and still
  // overshoot its ends.
  if (RunsForward(poles) && segment.IsLinear(kLineSamples, IwZeroAt(poles.front())).value) {
    return {*segment.EvaluatePoint(interval.min), *segment.EvaluatePoint(interval.max)};
  }
  const gw_curve& r = *segment.GetCurveData();
  // Halving starts from all the poles of the segment, so this hull encloses the whole segment even
  // when the interval is shorter. Other degrees keep the poles that were passed in.
  if (r.degree == 2)
    return HullOfHalves(IwHalveQuadraticSegment({r.Pole(0), r.Pole(1), r.Pole(2)}));
  if (r.degree == 3) {
    return HullOfHalves(IwHalveCubicSegment({r.Pole(0), r.Pole(1), r.Pole(2), r.Pole(3)}));
  }
  return poles;
}

// Continuity.

using Jet = std::array<IwVector3d, 3>;  // the point and two derivatives

// Takes the part of the second derivative across the tangent and divides it by the squared speed,
// which makes the result independent of the parametrization. A circle of radius 2 run through at
// speed 2 has a second derivative of length 2, and 2 / 4 = 0.5 = 1 / radius. The speed must not be
// zero.
IwVector3d CurvatureOf(const Jet& jet) {
  return IwPerpendicularComponent(jet[2], jet[1] / jet[1].Length()) / jet[1].LengthSquared();
}

double SquaredJump(const IwVector3d& a, const IwVector3d& b) { return (a - b).LengthSquared(); }

// Expects first derivatives that already agree. Equal second derivatives give kC2. Otherwise the
// curvatures may still agree, because the second derivatives can differ along the tangent alone,
// and that gives kC1G2. At a near-zero speed curvature has no meaning, and the result stays kC1.
IwContinuityType ContinuityAtEqualSpeed(const Jet& after, const Jet& before) {
  using enum IwContinuityType;
  if (SquaredJump(after[2], before[2]) < (after[2].LengthSquared() + 1) * kSameSecondOrder)
    return kC2;
  if (after[1].LengthSquared() <= kIwZero || before[1].LengthSquared() <= kIwZero) return kC1;
  const IwVector3d curvature = CurvatureOf(after);
  const double jump = SquaredJump(curvature, CurvatureOf(before));
  return jump < curvature.LengthSquared() * kSameSecondOrder ? kC1G2 : kC1;
}

// On a slow curve the derivatives differ by little even there.
bool IsCorner(const Jet& after, const Jet& before) {
  // The speeds are tested first, so the angle is taken between derivatives that have a direction.
  return std::min(after[1].LengthSquared(), before[1].LengthSquared()) > kIwZero &&
         *after[1].AngleBetween(before[1]) >= kIwKink;
}

// The order of the tests matters: a gap rules out everything else, and a corner has to be found
// before the first derivatives are compared. Derivatives of (5e-4, 0, 0) and (0, 5e-4, 0) have a
// squared jump of 5e-7, which would pass below as equal.
IwResult<IwContinuityType> ContinuityOf(const Jet& after, const Jet& before) {
  using enum IwContinuityType;
  if (SquaredJump(after[0], before[0]) > IwZeroAt(after[0])) return {kSuccess, kNone};
  if (IsCorner(after, before)) return {kSuccess, kG0};
  if (SquaredJump(after[1], before[1]) <= (after[1].LengthSquared() + 1) * kSameFirstDerivative) {
    return {kSuccess, ContinuityAtEqualSpeed(after, before)};
  }
  // A zero derivative has no direction, so nothing better than kG0 can be shown.
  if (after[1].IsZero() || before[1].IsZero()) {
    return {after[0].DistanceTo(before[0]) > IwZeroAt(after[0]) ? kError : kSuccess, kG0};
  }
  const auto kink = after[1].AngleBetween(before[1]);
  if (!kink || *kink >= kIwKink) return {kink.status, kG0};
  // The tangents agree in direction but not in length, so only geometric continuity is left to
  // decide, by the curvatures.
  return {kSuccess,
          SquaredJump(CurvatureOf(after), CurvatureOf(before)) < kSameCurvature ? kG2 : kG1};
}

}  // namespace

// The size of out says how much is wanted: the point first, then one derivative for each further
// place. A parameter outside the knots is clamped, so it yields the values at the nearer end. The
// side matters at a knot, where the derivatives may jump.
IwStatus IwBSplineCurve::Evaluate(double t, IwSide side, std::span<IwVector3d> out) const {
  static IwInterruptPoll poll;
  poll.Count(this);
  const gw_curve* record = GetCurveData();
  if (!record || out.empty()) return kError;
  if (out.size() == 1) {
    const auto point = EvaluatePoint(t);
    if (point) out[0] = *point;
    return point.status;
  }
  // Counted after the branch for a single point, because EvaluatePoint counts its own evaluation.
  IwCountEvaluation();
  const gw_status status = gw_curve_derivs(*record, KnotRangeOf(*record).Clamp(t), side, out);
  return status == gw_status::ok ? kSuccess : kError;
}

IwResult<IwVector3d> IwBSplineCurve::EvaluatePoint(double t) const {
  static IwInterruptPoll poll;
  poll.Count(this);
  IwCountEvaluation();
  const gw_curve* record = GetCurveData();
  if (!record) return {kError};
  const IwExtent1d range = KnotRangeOf(*record);
  if (range.min > range.max) return {kError};
  // At or beyond an end the outer pole is the answer, without any evaluation. This relies on end
  // knots that make the curve start and finish at its outer poles.
  if (t <= range.min) return {kSuccess, record->Point(0)};
  if (t >= range.max) return {kSuccess, record->Point(PointCount(*record) - 1)};
  const auto point = gw_curve_point(*record, t, IwSide::kFromRight);
  return {point ? kSuccess : kError, *point};
}

IwResult<IwCurveBoxes> IwBSplineCurve::CalculateBoundingBox(IwExtent1d interval,
                                                            IwBoxKinds kinds) const {
  const IwExtent1d natural = GetNaturalInterval();
  // An interval wholly outside the curve shrinks to the nearer end: for a natural interval of 0 to
  // 1, 2 to 3 becomes 1 to 1. A reversed one fails below.
  interval = {natural.Clamp(interval.min), natural.Clamp(interval.max)};
  if (interval.min > interval.max) return {IwReportStatus(kError)};
  auto poles = GetControlPointsInInterval(interval);
  if (!poles) return {poles.status};

  // Taken from the original poles, before the tighter hull may replace them.
  const IwVector3d bulge = IwBulgeOf(*poles);
  // With one pole more than its degree, the curve is a single segment, for example a cubic with
  // four poles. The tighter hull applies to that case alone.
  if (GetControlPointCount() == static_cast<size_t>(GetDegree()) + 1) {
    poles.value = TighterHull(*this, interval, std::move(poles.value));
  }
  return {kSuccess, IwBoxesOfPoints(*poles, bulge, kinds)};
}

// Compares the point and two derivatives from both sides at each distinct inner knot. The entries
// of the two outer knots stay kNone as placeholders and don't count towards the lowest; without
// inner knots the lowest keeps its initial value.
IwResult<IwKnotContinuity> IwBSplineCurve::GetContinuityAtKnots() const {
  if (!GetCurveData()) return {kError};
  const std::vector<double> knots = GetKnotsAndMultiplicities().values;
  IwKnotContinuity continuity;
  continuity.atKnots.assign(knots.size(), IwContinuityType::kNone);
  for (size_t i = 1; i + 1 < knots.size(); ++i) {
    Jet after;
    Jet before;
    if (IwFailed(Evaluate(knots[i], IwSide::kFromRight, after)) ||
        IwFailed(Evaluate(knots[i], IwSide::kFromLeft, before))) {
      return {kError};
    }
    const auto atKnot = ContinuityOf(after, before);
    if (!atKnot) return {atKnot.status};
    continuity.atKnots[i] = *atKnot;
    continuity.lowest = std::min(continuity.lowest, *atKnot);
  }
  return {kSuccess, std::move(continuity)};
}

// A parameter outside the interval still counts as on its end if its point lies within the
// tolerance of the end point, and the end parameter is then returned in its place. With knots and
// interval from 0 to 1, t = 1.5 evaluates to the end point itself, so with a positive tolerance
// the result is 1. Otherwise t comes back unchanged.
IwResult<IwParameterPlace> IwBSplineCurve::ClassifyParameter(IwExtent1d interval, double tolerance,
                                                             double t) const {
  if (interval.Contains(t)) {
    return {kSuccess, {true, IwAreEqual(t, interval.min) || IwAreEqual(t, interval.max), t}};
  }
  const double end = interval.Clamp(t);
  const auto point = EvaluatePoint(t);
  if (!point) return {point.status};
  const auto endPoint = EvaluatePoint(end);
  if (!endPoint) return {endPoint.status};
  if (point->DistanceTo(*endPoint) < tolerance) return {kSuccess, {true, true, end}};
  return {kSuccess, {false, false, t}};
}

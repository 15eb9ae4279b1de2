// Whether a B-spline curve is straight, flat, or stands still somewhere.
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr double kSpansPlane = IwRadians(0.1);  // directions closer than this fix a plane badly

using LineOrNone = IwResult<std::optional<IwLine3d>>;

// Whether the curve stands still where each knot span begins, and where it ends.
struct Standstill {
  IwExtent1d span;
  bool atStart = false;
  bool atEnd = false;
};

IwResult<std::vector<Standstill>> Standstills(const IwCurve& curve) {
  // Each value stands once, whatever its multiplicity, so neighbours in this list bound a real
  // span.
  const std::vector<double> knots = curve.GetKnotsAndMultiplicities().values;
  if (knots.empty()) return {kError};
  std::vector<Standstill> spans;
  for (size_t i = 1; i < knots.size(); ++i) {
    // The derivative may jump at a knot, so each span is judged from its own side at both ends.
    const auto start = curve.EvaluateSample(knots[i - 1], IwSide::kFromRight);
    const auto end = curve.EvaluateSample(knots[i], IwSide::kFromLeft);
    if (!start || !end) return {kError};
    spans.push_back(
        {{knots[i - 1], knots[i]}, start->derivative.IsZero(), end->derivative.IsZero()});
  }
  return {kSuccess, std::move(spans)};
}

// The chord, when the curve keeps to the line at all these parameters.
LineOrNone ChordIfOnLine(const IwCurve& curve, std::span<const double> parameters,
                         const IwLine3d& line, double tolerance, const IwLine3d& chord) {
  for (const double t : parameters) {
    const auto point = curve.EvaluatePoint(t);
    if (!point) return {point.status};
    const auto distance = IwPointLineDistance(line, *point);
    // Written as a negation so that a distance that is not a number also fails. The result then
    // holds no line, only the status of the distance.
    if (!distance || !(*distance <= tolerance)) return {distance.status};
  }
  return {kSuccess, chord};
}

// Through the first pole, the next one apart from it, and the first that lies clearly beside their
// line; failing that, the one that lies farthest beside it. None when they lie on the line.
std::optional<IwVector3d> NormalOf(std::span<const IwVector3d> poles) {
  // The list must not be empty. This pole is the origin for all the directions below.
  const IwVector3d origin = poles.front();
  const auto apart = std::ranges::find_if(poles, [&](auto& p) { return !(p - origin).IsZero(); });
  if (apart == poles.end()) return std::nullopt;
  const IwVector3d along = *(*apart - origin).Unitized();

  IwVector3d longest;
  for (const IwVector3d& pole : poles) {
    // As the direction has unit length, the length of this product is the pole's distance from the
    // line.
    const IwVector3d normal = along.CrossProduct(pole - origin);
    if (normal.IsZero()) continue;
    // Distance beside the line over distance from the origin is the sine of the angle between
    // them. At 0.1 degrees that is about 0.00175: a pole at (10, 0.1, 0) beside the x axis passes
    // with 0.01, while one at (100, 0.1, 0) has 0.001 and is only kept as a candidate.
    if (normal.Length() >= std::sin(kSpansPlane) * pole.DistanceTo(origin))
      return *normal.Unitized();
    if (normal.LengthSquared() > longest.LengthSquared()) longest = normal;
  }
  if (longest.IsZero()) return std::nullopt;
  // A normal from a nearly parallel pair carries much rounding, so what it has along the line is
  // removed before use.
  return *IwPerpendicularComponent(*longest.Unitized(), along).Unitized();
}

}  // namespace

IwResult<bool> IwBSplineCurve::HasDegeneratePoint() const {
  const auto spans = Standstills(*this);
  // Only span ends are looked at, so a halt in the middle of a span does not show here.
  return {spans.status, std::ranges::any_of(*spans, [](auto& s) { return s.atStart || s.atEnd; })};
}

IwResult<std::vector<IwExtent1d>> IwBSplineCurve::GetDegenerateSpans() const {
  const auto spans = Standstills(*this);
  std::vector<IwExtent1d> degenerate;
  for (const Standstill& s : *spans) {
    // A span is listed when the derivative vanishes at both of its ends; nothing between them is
    // sampled.
    if (s.atStart && s.atEnd) degenerate.push_back(s.span);
  }
  return {spans.status, std::move(degenerate)};
}

LineOrNone IwBSplineCurve::IsLinear(std::uint32_t samples, double tolerance) const {
  const IwExtent1d interval = GetNaturalInterval();
  const auto start = EvaluateSample(interval.min);
  // Without a start derivative there is no tangent to test against, so the answer is no line.
  if (!start || start->derivative.IsZero()) return {start.status};
  const auto end = EvaluatePoint(interval.max);
  if (!end) return {end.status};

  // Tested against the start tangent, not the chord, which costs one distance to rule out a curve
  // that ends elsewhere.
  const IwLine3d tangent{start->point, *start->derivative.Unitized()};
  if (*IwPointLineDistance(tangent, *end) > tolerance) return {};  // spares most curves the samples
  // The line handed back runs from the start with the full chord as its direction, not a unit
  // vector. AsLine depends on that length for the pace.
  return ChordIfOnLine(*this, IwShapeSamples(*this, interval, samples), tangent, tolerance,
                       {start->point, *end - start->point});
}

LineOrNone IwBSplineCurve::IsLinearOnInterval(IwExtent1d interval, std::uint32_t samples,
                                              double tolerance) const {
  const auto start = EvaluatePoint(interval.min);
  const auto end = EvaluatePoint(interval.max);
  if (!start || !end) return {kError};
  const IwLine3d chord{*start, *end - *start};
  const double length = chord.direction.Length();
  const bool isLine = IsKindOf(IwType::kLine);
  // Ends that meet are reported only if the middle is there too, or the curve is a line; a closed
  // loop has its middle elsewhere. The report does not end the call: a line still gets its chord,
  // any other curve gets none.
  if (length < tolerance &&
      (isLine || EvaluatePoint(interval.GetMid())->DistanceTo(*start) <= tolerance)) {
    IwReportStatus(kError);
  }
  if (isLine) return {kSuccess, chord};
  if (length < tolerance) return {};

  // At least three, so that one inner sample remains; the loop skips both ends, which lie on the
  // chord anyway.
  const std::uint32_t count = std::max(samples, 3u);
  for (size_t i = 1; i + 1 < count; ++i) {
    const auto sample = EvaluateSample(IwStepParameter(interval, i, count - 1));
    if (!sample) return {sample.status};
    const double speed = sample->derivative.Length();
    // How far the tangent leaves the chord on the way to the next sample.
    const double drift = sample->derivative.CrossProduct(chord.direction).Length() / count;
    // Dividing by the speed leaves chord length times the sine of the angle, over the count: a
    // chord of 10, a sine of 0.01 and 5 samples give 0.02. Where the curve hardly moves, the
    // tangent says nothing and is passed over.
    if (speed > tolerance && drift / speed > tolerance) return {};
  }
  // Tangents alone would let small drifts add up, so the points are measured as well.
  return ChordIfOnLine(*this, IwShapeSamples(*this, interval, count), chord, tolerance, chord);
}

bool IwBSplineCurve::IsPlanar(double tolerance) const {
  if (IsAnalytic() || IsDegenerate(tolerance)) return true;
  const auto poles = GetControlPointsInInterval(GetNaturalInterval());
  if (!poles) {
    IwReportStatus(kError);
    return false;
  }
  const auto normal = NormalOf(*poles);
  // Three poles always share a plane, and poles without a normal lie on one line.
  if (poles->size() <= 3 || !normal) return true;
  return std::ranges::all_of(*poles, [&](const IwVector3d& pole) {
    // The curve stays within the hull of its poles, so flat poles mean a flat curve. The plane
    // goes through the first pole.
    return std::abs((pole - poles->front()).Dot(*normal)) <= tolerance;
  });
}

IwResult<IwPlaneTest> IwBSplineCurve::IsInPlane(const IwPlane3d& plane, double tolerance) const {
  if (plane.normal.IsZero()) return {kDegenerate};
  const IwExtent1d interval = GetNaturalInterval();
  double largest = 0;
  // Three points turn away most curves before their poles are fetched.
  for (const double t : {interval.min, interval.max, interval.GetMid()}) {
    const auto point = EvaluatePoint(t);
    if (!point) return {point.status};
    largest = std::max(largest, point->DistanceTo(IwProjectPointOnPlane(*point, plane)));
  }
  if (largest > tolerance) return {};

  if (!IsKindOf(IwType::kLine)) {
    // The poles bound the curve, so the distance reported for a curve that is not a line may be
    // larger than the curve's own. A line needs only the points above.
    for (const IwVector3d& pole : GetControlPointsAndWeights().points) {
      const auto distance = IwPointPlaneDistance(plane, pole);
      if (!distance) return {distance.status};
      largest = std::max(largest, *distance);
    }
  }
  return {kSuccess, {largest < tolerance, largest}};
}

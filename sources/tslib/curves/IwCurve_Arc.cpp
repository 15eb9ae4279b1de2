// Whether a curve is a circular arc, or of another simple shape.
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

// Where the second and the third point of the circle are taken.
constexpr double kSecondPoint = 0.15;
// All three points lie in the first part of the curve, so they are apart even on a full circle,
// whose end would fall on its start.
constexpr double kThirdPoint = 0.3;
constexpr double kFlattest = 1e-6;  // radians between them; an arc that turns less is straight
constexpr std::uint32_t kShapeSamples = 10;

// It starts at a, and runs through b to c.
std::optional<IwArc> CircleThrough(const IwVector3d& a, const IwVector3d& b, const IwVector3d& c) {
  if ((b - a).IsZero()) return std::nullopt;
  const auto frame = IwMakeOrthonormalFrame(b - a, c - a);
  IwAxis2Placement plane;
  // The plane has its origin at the first point, so the circle is solved in small local
  // coordinates.
  if (!frame || IwFailed(plane.Set(a, (*frame)[0], (*frame)[1]))) return std::nullopt;
  const auto local = IwCircleThrough3Points2d(
      plane.MapPointToLocalUV(a), plane.MapPointToLocalUV(b), plane.MapPointToLocalUV(c));
  if (!local) return std::nullopt;

  const IwVector3d centre = plane.MapUVToGlobal(*local);
  IwArc circle{{}, centre.DistanceTo(a)};
  // Path over radius approximates the angle turned. A radius of 1e7 and a path of 5 give 5e-7,
  // which counts as straight. The negated comparison also turns away a radius that is not a
  // number.
  if (!(circle.radius * kFlattest <= a.DistanceTo(b) + b.DistanceTo(c))) return std::nullopt;
  // The x axis points at the first point, so angles on this circle are counted from the start of
  // the curve.
  circle.placement.SetFromZAxis(centre, (*frame)[2], a - centre);
  return circle;
}

bool LiesOn(const IwArc& circle, const IwVector3d& point, double tolerance) {
  const IwVector3d local = circle.placement.MapPointToLocal(point);
  // The distance from the centre and the height above the plane are held to the tolerance
  // separately.
  return std::abs(local.Length() - circle.radius) <= tolerance && std::abs(local.z) <= tolerance;
}

}  // namespace

std::optional<IwArc> IwCurve::IsCircularArc(std::uint32_t samples, double tolerance) const {
  if (IsDegenerate(tolerance)) return std::nullopt;
  const IwExtent1d interval = GetNaturalInterval();
  const auto start = EvaluatePoint(interval.min);
  const auto second = EvaluatePoint(interval.Evaluate(kSecondPoint));
  const auto third = EvaluatePoint(interval.Evaluate(kThirdPoint));
  const auto end = EvaluatePoint(interval.max);
  if (!start || !second || !third || !end) return std::nullopt;
  auto arc = CircleThrough(*start, *second, *third);
  // A cheap test of the far end before the samples are taken.
  if (!arc || !LiesOn(*arc, *end, tolerance)) return std::nullopt;

  double farthest = 0;  // degrees
  for (const double t : IwShapeSamples(*this, interval, samples)) {
    const auto point = EvaluatePoint(t);
    if (!point || !LiesOn(*arc, *point, tolerance)) return std::nullopt;
    // Near the start the angle may come out close to 0 or close to 360, so such points must not
    // count as the farthest.
    if (point->DistanceTo(*start) > tolerance)
      farthest = std::max(farthest, IwDegreesAbout(arc->placement, *point));
  }
  // Rounding puts the end of a full circle on either side of its start.
  const bool closed = end->DistanceTo(*start) <= std::max(tolerance, IwZeroAt(*start));
  // A closed curve is a full circle only if it went past the half turn. One that runs 90 degrees
  // out and back also ends at its start, but keeps an end angle near zero and fails below.
  arc->end = closed && farthest > 180 ? 360 : IwDegreesAbout(arc->placement, *end);
  // Compared as a length on the arc: reaching 120 degrees and ending at 90 on radius 10 overshoots
  // by about 5.2.
  const bool turnsBack = IwRadians(farthest - arc->end) * arc->radius > tolerance;
  if (turnsBack || arc->end < kIwZero) return std::nullopt;
  return arc;
}

IwResult<IwShape> IwCurve::ClassifyShape(double tolerance) const {
  IwShape shape;
  const auto found = [&](IwShapeKind kind) {
    shape.kind = kind;
    return IwResult<IwShape>{kSuccess, shape};
  };
  // The kinds are tried from the simplest up, and the first that fits is the answer. A point must
  // go first, as it has no direction for the later tests.
  if (IsDegenerate(kIwZero)) return found(IwShapeKind::kPoint);

  const IwExtent1d interval = GetNaturalInterval();
  const auto start = EvaluateSample(interval.min);
  const auto end = EvaluateSample(interval.max);
  if (!start || !end) return {start ? end.status : start.status};
  // Set before the tests, so the later returns carry the chord even when they report a failure.
  shape.chord = start->point.DistanceTo(end->point);

  const auto line = IsLinear(kShapeSamples, tolerance);
  if (!line) return {line.status, shape};
  if (*line) return found(IwShapeKind::kStraight);
  if (const auto arc = IsCircularArc(kShapeSamples, tolerance)) {
    shape.radius = arc->radius;
    return found(IsRational() ? IwShapeKind::kRationalArc : IwShapeKind::kArc);
  }
  constexpr double kLooseFit = 1;
  const auto similar = IwArcFromPointTangent({start->point, start->derivative},
                                             {end->point, end->derivative}, kLooseFit);
  if (!similar) return {similar.status, shape};
  // For a free form the caller still gets the radius of an arc that roughly suits both ends, if
  // one exists, along with the error status.
  if (*similar) shape.radius = (*similar)->radius;
  return {IwUnsupportedOperation(), shape};  // a free form needs interpolation with end conditions
}

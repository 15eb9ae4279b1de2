/*
 * Finds circles and arcs that fit given points and tangents, and gives no arc or an error where
 * they miss by too much. Both arc builders look for a centre in the plane of the two tangents,
 * compare the radii with the tangents in degrees, and let ArcOf measure the end angle from the
 * start point's direction. IwArcFromTangents hands parallel tangents to HalfCircle, because their
 * normals do not meet in one centre.
 */
#include "sources/tslib/geometry/Arcs.h"

#include "sources/tslib/geometry/PolynomialSolvers.h"

using enum IwStatus;

namespace {

constexpr double kDistinctPoints = 1e-6;  // of their size: closer points define no circle
constexpr double kInPlane = 1e-6;         // of a chord: how far it may leave its arc's plane
constexpr int kShortDecimals = 3;

// From the X axis counter-clockwise round the normal to the direction `last`.
IwResult<IwArc> ArcOf(const IwAxes& axes, double radius, const IwVector3d& normal,
                      const IwVector3d& last) {
  // The X axis points at the arc's start, so the start angle is 0. A signed angle of -90 becomes
  // 270, which keeps the end from lying before the start.
  const double end = IwDegrees(*IwSignedAngle(*normal.Unitized(), axes.x, last));
  IwArc arc{{}, radius, 0, end < 0 ? end + 360 : end};
  const IwStatus status = arc.placement.Set(axes.origin, axes.x, axes.y);
  return {status, arc};
}

// Between parallel tangents. They have to point opposite ways, across the chord.
IwResult<IwArc> HalfCircle(const IwLine3d& start, const IwLine3d& end, double maxDeviation) {
  const IwVector3d centre = (start.point + end.point) / 2;
  const double radius = start.point.DistanceTo(centre);
  if (radius < kIwZero) return {kError};
  const IwVector3d x = (start.point - centre) / radius;
  const IwResult<double> angle = x.AngleBetween(start.direction);
  if (!angle) return {angle.status};
  if (std::abs(IwDegrees(*angle) - 90) > maxDeviation) return {kError};
  if (start.direction.Dot(end.direction) >= 0) return {kError};
  IwArc arc{{}, radius, 0, 180};
  // Only the part of the tangent across the chord is used, so the axes stay perpendicular even if
  // the tangent is slightly off.
  const IwVector3d y = *IwPerpendicularComponent(start.direction, x).Unitized();
  const IwStatus status = arc.placement.Set(centre, x, y);
  return {status, arc};
}

// Both lengths are multiplied in, so neither vector needs to be a unit vector. A chord of length
// 10 may leave the plane by 1e-5.
bool LiesAcross(const IwVector3d& chord, const IwVector3d& normal) {
  return std::abs(chord.Dot(normal)) <= kInPlane * chord.Length() * normal.Length();
}

}  // namespace

// Fewer decimals are tried first, so a value within rounding of 2.5 fails at 2 and stops at 2.5,
// while one third comes back unchanged.
double IwRoundNearDecimal(double x) {
  double scale = 1;
  for (int decimals = 0; decimals <= kShortDecimals; ++decimals, scale *= 10) {
    const double rounded = std::round(x * scale) / scale;
    if (IwAreEqual(x, rounded)) return rounded;
  }
  return x;
}

// For (0, 0), (2, 0) and (0, 2) the determinant is 4 and both squared lengths are 4, which gives
// the centre (1, 1).
std::optional<IwVector2d> IwCircleThrough3Points2d(const IwVector2d& a, const IwVector2d& b,
                                                   const IwVector2d& c) {
  const auto size = [](const IwVector2d& p) { return std::max(std::abs(p.x), std::abs(p.y)); };
  // The added 1 keeps the tolerance above 0 for points near the origin.
  const double tolerance = (size(a) + 1 + size(c)) * kDistinctPoints;
  const IwVector2d u = b - a;
  const IwVector2d v = c - a;
  const double determinant = u.x * v.y - u.y * v.x;
  if (std::min({u.Length(), v.Length(), (c - b).Length()}) < tolerance) return std::nullopt;
  // The determinant is the distance of b from the line through a and c, times the length of v.
  // This therefore asks whether b is within the tolerance of that line.
  if (std::abs(determinant) <= tolerance * v.Length()) return std::nullopt;

  const double uu = u.x * u.x + u.y * u.y;
  const double vv = v.x * v.x + v.y * v.y;
  return IwVector2d{a.x + (uu * v.y - vv * u.y) / (2 * determinant),
                    a.y + (vv * u.x - uu * v.x) / (2 * determinant)};
}

IwResult<IwArc> IwArcFromTangents(const IwLine3d& start, const IwLine3d& end, double maxDeviation) {
  IwVector3d normal = start.direction.CrossProduct(end.direction);
  if (normal.IsZero()) return HalfCircle(start, end, maxDeviation);
  const IwResult<IwVector3d> chord = (end.point - start.point).Unitized();
  if (!chord) return {chord.status};
  if (!LiesAcross(*chord, normal)) return {kError};
  // The normal has to be the one the arc runs round counter-clockwise. From (1, 0) heading (0, 1)
  // to (0, -1) heading (1, 0), the cross product points down, but the chord runs against the start
  // tangent. The normal is flipped up, and the arc gets its 270 degrees.
  normal = *(chord->Dot(start.direction) < 0 ? -normal : normal).Unitized();

  const IwLine3d firstRay{start.point, *start.direction.CrossProduct(normal).Unitized()};
  const IwLine3d lastRay{end.point, *end.direction.CrossProduct(normal).Unitized()};
  const IwResult<IwParameterPair> meeting = IwClosestPointsOfLines(firstRay, lastRay);
  if (!meeting) return {meeting.status};
  // Both rays have unit directions, so s and t are signed distances to the meeting point. If they
  // agree, it is the centre of one circle through both ends.
  if (std::abs(meeting->s - meeting->t) < kIwZero) {
    return ArcOf({firstRay.At(meeting->s), firstRay.direction, *start.direction.Unitized()},
                 IwRoundNearDecimal(std::abs(meeting->s)), normal, lastRay.direction);
  }

  // The tangents belong to no one circle: the centre moves to where both ends are equally far.
  const IwLine3d bisector{(start.point + end.point) / 2, normal.CrossProduct(*chord)};
  const IwResult<double> along = IwLineParameterOfPoint(bisector, firstRay.At(meeting->s));
  if (!along) return {along.status};
  const IwVector3d centre = bisector.At(*along);
  const double radius = start.point.DistanceTo(centre);
  if (radius < kIwZero) return {kError};
  const IwVector3d x = (start.point - centre) / radius;
  const double atStart = *firstRay.direction.AngleBetween(x);
  const double atEnd = *lastRay.direction.AngleBetween(end.point - centre);
  // Moving the centre tilts the radius at both ends, and the larger tilt decides.
  if (IwDegrees(std::max(atStart, atEnd)) > maxDeviation) return {kError};
  return ArcOf({centre, x, *normal.CrossProduct(x).Unitized()}, radius, normal, end.point - centre);
}

IwResult<std::optional<IwArc>> IwArcFromPointTangent(const IwLine3d& start, const IwLine3d& end,
                                                     double maxDeviation) {
  const IwVector3d normal = start.direction.CrossProduct(end.direction);
  if (normal.IsZero()) return {};
  const IwVector3d chord = end.point - start.point;
  if (!LiesAcross(chord, normal)) return {};
  IwVector3d inwards = normal.CrossProduct(start.direction);
  // The centre has to lie on the side of the start tangent where the end point is.
  if (inwards.Dot(chord) < 0) inwards = -inwards;
  if (IwFailed(inwards.Unitize())) return {kDegenerate};

  // A centre at distance r along `inwards` is equally far from both points when chord² - 2r(chord
  // · inwards) = 0; the r² terms cancel, hence the last 0. A chord of (3, 3) with inwards (0, 1)
  // gives 18 - 6r = 0, so r is 3.
  const IwRoots radii =
      IwSolveQuadratic({chord.LengthSquared(), -2 * chord.Dot(inwards), 0}, kIwZero);
  if (radii.empty() || radii[0] < kIwZero) return {};
  const IwVector3d centre = start.point + radii[0] * inwards;
  const IwVector3d last = end.point - centre;
  const IwResult<double> angle = last.AngleBetween(end.direction);
  // The end tangent should be square to the radius. Its sense does not matter, since the opposite
  // direction is just as far from 90 degrees.
  if (!angle || std::abs(IwDegrees(*angle) - 90) > maxDeviation) return {angle.status};

  const IwVector3d y = *start.direction.Unitized();
  // With X pointing back at the start and this normal, counter-clockwise motion leaves along the
  // start tangent.
  const IwResult<IwArc> arc = ArcOf({centre, -inwards, y}, radii[0], y.CrossProduct(inwards), last);
  return {arc.status, *arc};
}

std::optional<std::array<IwVector3d, 2>> IwCircleTangentPoints(const IwCircle3d& circle,
                                                               IwTangentMode mode,
                                                               const IwVector3d& given) {
  const auto& [centre, normal, radius] = circle;
  if (mode == IwTangentMode::kDirection) {
    const IwVector3d across = normal.CrossProduct(given);
    if (across.IsZero()) return std::nullopt;
    const IwVector3d reach = radius * *across.Unitized();
    return std::array{centre + reach, centre - reach};
  }
  const IwVector3d way = IwProjectPointOnPlane(given, circle.Plane()) - centre;
  // A point on the circle or inside it, once projected, has no two tangents.
  if (radius + kIwZero > way.Length()) return std::nullopt;
  const double angle = IwACos(radius / way.Length());
  const IwVector3d towards = radius / way.Length() * way;
  // With radius 3 and a point 5 away the cosine is 0.6, so the touching points lie 1.8 along the
  // way and 2.4 to either side. The sideways part relies on a normal of length 1.
  const IwVector3d middle = centre + std::cos(angle) * towards;
  const IwVector3d aside = std::sin(angle) * normal.CrossProduct(towards);
  return std::array{middle + aside, middle - aside};
}

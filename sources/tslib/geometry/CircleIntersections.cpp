/*
 * Intersects circles and spheres with lines, planes and circles, using the right triangle of
 * radius, distance from the centre and half chord. Lines go through Passage, a plane is first
 * reduced to the line it shares with the circle's plane, and two circles go through
 * IwCircleCircleChord. The tolerance lets a near miss count, and a near touch gives one point
 * rather than two that almost coincide.
 */
#include "sources/tslib/geometry/CircleIntersections.h"

using enum IwStatus;

namespace {

constexpr double kParallelSineSquared = 1e-12;  // below it two planes are parallel

// How a line passes a centre.
struct Passage {
  double foot = 0;  // parameter
  double distance = 0;

  // Also true beyond the radius, so asking this first keeps the product in HalfChord from being
  // negative.
  bool Touches(double radius) const { return distance > radius - IwZeroBeside(radius); }
  double HalfChord(double radius) const {
    // The factored form of radius² - distance² loses fewer digits when the two are close. For 5
    // and 3 it is 2 * 8, so the half chord is 4.
    return IwSqrt((radius - distance) * (radius + distance));
  }
};

IwResult<Passage> PassageOf(const IwLine3d& line, const IwVector3d& centre) {
  const IwResult<double> foot = IwLineParameterOfPoint(line, centre);
  return {foot.status, {*foot, line.At(*foot).DistanceTo(centre)}};
}

}  // namespace

IwResult<IwFew<double, 2>> IwLineCircleIntersection(const IwLine3d& line, const IwCircle3d& circle,
                                                    double tolerance) {
  // The line is flattened into the circle's plane, so a slanting line is met where its projection
  // crosses the circle. The parameters still count along the given line.
  const IwLine3d flat{IwProjectPointOnPlane(line.point, circle.Plane()),
                      IwPerpendicularComponent(line.direction, circle.normal)};
  const IwResult<Passage> passage = PassageOf(flat, circle.centre);
  if (!passage || passage->distance > circle.radius + tolerance) return {passage.status};
  if (passage->Touches(circle.radius)) return {kSuccess, {passage->foot}};
  // The division turns a length into a parameter: a half chord of 4 along a direction of length 2
  // is 2.
  const double half = passage->HalfChord(circle.radius) / flat.direction.Length();
  return {kSuccess, {passage->foot - half, passage->foot + half}};
}

IwResult<IwFew<double, 3>> IwLineSphereIntersection(const IwLine3d& line, const IwVector3d& centre,
                                                    double radius, double tolerance) {
  const IwResult<Passage> passage = PassageOf(line, centre);
  if (!passage || passage->distance > radius + tolerance) return {passage.status};
  const double foot = passage->foot;
  if (passage->Touches(radius)) return {kSuccess, {foot}};
  const double halfChord = passage->HalfChord(radius);
  if (halfChord * halfChord < kIwZero) return {kError};
  const double half = halfChord / line.direction.Length();
  // The foot is added as a middle point only when it lies deeper inside the sphere than the
  // tolerance.
  if (passage->distance > radius - tolerance) return {kSuccess, {foot - half, foot + half}};
  return {kSuccess, {foot - half, foot, foot + half}};
}

IwResult<IwCirclePoints> IwCirclePlaneIntersection(const IwCircle3d& circle, const IwPlane3d& plane,
                                                   double tolerance) {
  IwCirclePoints common;
  // For unit normals this is the squared sine of the angle between the planes, so the limit is
  // about 1e-6 radians. Parallel planes share the whole circle or no point.
  if (circle.normal.CrossProduct(plane.normal).LengthSquared() < kParallelSineSquared) {
    common.everywhere =
        IwProjectPointOnPlane(circle.centre, plane).DistanceTo(circle.centre) < tolerance;
    return {kSuccess, common};
  }
  const IwResult<IwLine3d> line = IwIntersectTwoPlanes(circle.Plane(), plane);
  if (!line) return {line.status};
  const auto parameters = IwLineCircleIntersection(*line, circle, tolerance);
  for (const double t : *parameters) common.points.Add(line->At(t));
  return {parameters.status, common};
}

IwResult<IwCirclePoints> IwCircleCircleIntersection(const IwCircle3d& first,
                                                    const IwVector3d& centre, double radius,
                                                    double tolerance) {
  // The second centre is projected into the first circle's plane, and its radius is used there
  // unchanged.
  const IwVector3d way = IwProjectPointOnPlane(centre, first.Plane()) - first.centre;
  const double distance = way.Length();
  const double sum = first.radius + radius;
  const double difference = std::abs(first.radius - radius);
  // Circles about one centre coincide or do not meet. The test for 0 protects the division below
  // when the tolerance is 0.
  if (distance < tolerance || distance == 0) return {kSuccess, {{}, difference < tolerance}};
  if (distance > sum + tolerance || difference > distance + tolerance) return {};

  const IwVector3d towards = way / distance;
  const bool touchOutside = distance > sum - IwZeroBeside(sum);
  if (touchOutside || difference > distance - IwZeroBeside(sum)) {
    // If the first circle touches the second from inside, the point lies away from the second
    // centre. Radii 1 and 3 at distance 2 touch at -1.
    const double reach = touchOutside || first.radius > radius ? first.radius : -first.radius;
    return {kSuccess, {{first.centre + reach * towards}}};
  }
  const IwResult<IwChord> chord = IwCircleCircleChord(distance, first.radius, radius);
  if (!chord) return {chord.status};
  const IwVector3d middle = first.centre + chord->position * towards;
  const IwVector3d half = chord->halfLength * *towards.CrossProduct(first.normal).Unitized();
  return {kSuccess, {{middle + half, middle - half}}};
}

// Position is measured from the first centre. Radii 3 and 4 at distance 5 give 3.2 from the second
// centre, so the position is 1.8 and the half length 2.4.
IwResult<IwChord> IwCircleCircleChord(double centreDistance, double firstRadius,
                                      double secondRadius) {
  const double d = centreDistance;
  if (std::abs(d) < kIwZero || d + IwZeroBeside(d) > firstRadius + secondRadius) {
    return {kDegenerate};
  }
  const double fromSecond =
      (d * d + secondRadius * secondRadius - firstRadius * firstRadius) / (2 * d);
  // One circle inside the other ends here: distance 2 with radii 5 and 1 gives -5, beyond the
  // second radius, and the root below would be of a negative number.
  if (std::abs(fromSecond) > secondRadius) return {kDegenerate};
  return {kSuccess,
          {d - fromSecond, IwSqrt(secondRadius * secondRadius - fromSecond * fromSecond)}};
}

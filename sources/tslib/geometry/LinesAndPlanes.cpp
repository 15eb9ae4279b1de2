/*
 * Projects points on lines and planes, and intersects these with one another. Places on a line are
 * passed as parameters in units of its direction's length, so that line.At turns them back into
 * points. The closest points of two lines come from line-plane intersections, and the line common
 * to two planes from the intersection of three.
 */
#include "include/tslib/IwVector3d.h"

using enum IwStatus;

IwResult<double> IwLineParameterOfPoint(const IwLine3d& line, const IwVector3d& point) {
  if (line.direction.IsZero()) return {kDegenerate};
  // Dividing by the squared length allows a direction of any length: from the origin along (2, 0,
  // 0), the point (3, 5, 0) has the parameter 6 / 4 = 1.5.
  return {kSuccess, line.direction.Dot(point - line.point) / line.direction.LengthSquared()};
}

IwResult<double> IwPointLineDistance(const IwLine3d& line, const IwVector3d& point) {
  const IwResult<double> t = IwLineParameterOfPoint(line, point);
  if (!t) return t;
  return {kSuccess, line.At(*t).DistanceTo(point)};
}

IwResult<IwSegmentFoot> IwPointSegmentDistance(const IwSegment& segment, const IwVector3d& point) {
  const IwResult<double> onLine = IwLineParameterOfPoint(segment.Line(), point);
  if (!onLine) return {onLine.status};
  const double t = std::clamp(*onLine, 0.0, 1.0);
  return {kSuccess, {segment.At(t).DistanceTo(point), t}};
}

IwVector3d IwProjectPointOnPlane(const IwVector3d& point, const IwPlane3d& plane) {
  const IwVector3d& normal = plane.normal;
  // The normal may have any length but zero, as its squared length is divided out.
  return point - (point - plane.point).Dot(normal) / normal.LengthSquared() * normal;
}

IwVector3d IwProjectPointToPlane(const IwVector3d& point, const IwPlane3d& plane) {
  const IwVector3d way = point - plane.point;
  // The part of the way that lies in the plane, scaled by the squared length of the normal. When
  // it vanishes, the result is exactly the plane's own point, so a basis vector along the normal
  // gets a shadow of length 0 in IwPseudoBox::ProjectToPlane.
  const IwVector3d across = plane.normal.CrossProduct(way).CrossProduct(plane.normal);
  if (across.IsZero()) return plane.point;
  const IwVector3d unit = *across.Unitized();
  return plane.point + unit * way.Dot(unit);
}

IwResult<double> IwPointPlaneDistance(const IwPlane3d& plane, const IwVector3d& point) {
  if (plane.normal.LengthSquared() - 1 > kIwZero) return {kError};
  return {kSuccess, std::abs(plane.normal.Dot(point - plane.point))};
}

IwResult<double> IwLinePlaneIntersection(const IwLine3d& line, const IwPlane3d& plane) {
  if (line.direction.IsZero() || plane.normal.IsZero()) return {kDegenerate};
  const double rise = plane.normal.Dot(line.direction);
  // The limit grows with the direction, so that scaling the line doesn't change what counts as
  // parallel. A line within the plane is an error too.
  const double parallel = line.direction.LargestCoordinate() * kIwZero + kIwZeroSquared;
  if (std::abs(rise) < parallel) return {kError};
  return {kSuccess, plane.normal.Dot(plane.point - line.point) / rise};
}

IwResult<IwParameterPair> IwClosestPointsOfLines(const IwLine3d& first, const IwLine3d& second) {
  const IwVector3d across = first.direction.CrossProduct(second.direction);
  if (first.direction.IsZero() || second.direction.IsZero() || across.IsZero()) return {kError};

  // Each closest point lies in the plane of the other line and the common normal.
  const IwVector3d normal = *across.Unitized();
  const auto meet = [&](const IwLine3d& line, const IwLine3d& other) {
    return IwLinePlaneIntersection(line,
                                   {other.point, *normal.CrossProduct(other.direction).Unitized()});
  };
  // With the x axis as first line, and a second through (2, -4, 3) along y, the plane of the
  // second line meets the first at s = 2, and that of the first meets the second at t = 4.
  const IwResult<double> s = meet(first, second);
  const IwResult<double> t = meet(second, first);
  if (!s || !t) return {kError};
  return {kSuccess, {*s, *t}};
}

IwResult<IwVector3d> IwIntersectThreePlanes(const IwPlane3d& a, const IwPlane3d& b,
                                            const IwPlane3d& c) {
  if (!a.normal.IsUnit() || !b.normal.IsUnit() || !c.normal.IsUnit()) return {kDegenerate};
  const double determinant = IwTripleProduct(a.normal, b.normal, c.normal);
  if (std::abs(determinant) < kIwZero) return {kDegenerate};
  const auto share = [](const IwPlane3d& own, const IwPlane3d& next, const IwPlane3d& last) {
    return own.point.Dot(own.normal) * next.normal.CrossProduct(last.normal);
  };
  // Cramer's rule. The cyclic order of the shares gives them the sign of the determinant; for x =
  // 1, y = 2 and z = 3 they add up to (1, 2, 3).
  return {kSuccess, (share(a, b, c) + share(b, c, a) + share(c, a, b)) / determinant};
}

IwResult<IwLine3d> IwIntersectTwoPlanes(const IwPlane3d& a, const IwPlane3d& b) {
  if (!a.normal.IsUnit() || !b.normal.IsUnit()) return {kDegenerate};
  const IwVector3d along = a.normal.CrossProduct(b.normal);
  if (along.IsZero()) return {kError};
  const IwVector3d direction = *along.Unitized();
  // A third plane across the common direction picks one point of the line, level with the middle
  // of the two given points.
  const auto point = IwIntersectThreePlanes(a, b, {(a.point + b.point) / 2, direction});
  return {point.status, {*point, direction}};
}

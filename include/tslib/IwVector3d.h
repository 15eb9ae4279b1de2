// The kernel's points and vectors, and what is computed on lines and planes. Tolerances are fixed
// and absolute; angles are in radians.
#pragma once

#include <algorithm>

#include "include/tslib/iwos_math.h"

struct IwVector2d {
  double x = 0;
  double y = 0;

  double Length() const { return std::sqrt(x * x + y * y); }
  bool operator==(const IwVector2d&) const = default;
  friend IwVector2d operator-(const IwVector2d& a, const IwVector2d& b) {
    return {a.x - b.x, a.y - b.y};
  }
};

struct IwVector3d {
  double x = 0;
  double y = 0;
  double z = 0;

  double operator[](size_t axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  double& operator[](size_t axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  bool operator==(const IwVector3d&) const = default;

  IwVector3d operator+(const IwVector3d& b) const { return {x + b.x, y + b.y, z + b.z}; }
  IwVector3d operator-(const IwVector3d& b) const { return {x - b.x, y - b.y, z - b.z}; }
  IwVector3d operator-() const { return {-x, -y, -z}; }
  IwVector3d operator*(double s) const { return {x * s, y * s, z * s}; }
  IwVector3d operator/(double s) const { return {x / s, y / s, z / s}; }
  IwVector3d& operator+=(const IwVector3d& b) { return *this = *this + b; }
  IwVector3d& operator-=(const IwVector3d& b) { return *this = *this - b; }
  friend IwVector3d operator*(double s, const IwVector3d& a) { return a * s; }

  double Dot(const IwVector3d& b) const { return x * b.x + y * b.y + z * b.z; }
  IwVector3d CrossProduct(const IwVector3d& b) const {
    return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x};
  }
  double LengthSquared() const { return Dot(*this); }
  double Length() const { return std::sqrt(LengthSquared()); }
  double DistanceTo(const IwVector3d& b) const { return (*this - b).Length(); }
  double LargestCoordinate() const { return std::max({std::abs(x), std::abs(y), std::abs(z)}); }
  bool IsZero() const { return LengthSquared() < kIwZeroSquared; }
  bool IsUnit() const { return std::abs(LengthSquared() - 1) <= kIwZero; }

  // A zero vector stays as it is, and is reported as degenerate.
  IwStatus Unitize();
  IwResult<IwVector3d> Unitized() const;
  IwResult<double> AngleBetween(const IwVector3d& b) const;  // 0 to pi

  void Dump() const;
};

inline double IwTripleProduct(const IwVector3d& a, const IwVector3d& b, const IwVector3d& c) {
  return a.Dot(b.CrossProduct(c));
}
inline IwVector3d IwPerpendicularComponent(const IwVector3d& v, const IwVector3d& unitAxis) {
  return v - v.Dot(unitAxis) * unitAxis;
}

// From a to b, counter-clockwise seen from the tip of the unit axis: -pi to pi. 0 when one of them
// runs along the axis.
IwResult<double> IwSignedAngle(const IwVector3d& axis, const IwVector3d& a, const IwVector3d& b);

// Whether no direction within its angle of a is perpendicular to one within its angle of b.
bool IwAnglesNotPerpendicular(const IwVector3d& a, double toleranceA, const IwVector3d& b,
                              double toleranceB);

// Lines, segments and planes. Failures are answered, not reported.

struct IwLine3d {
  IwVector3d point;
  IwVector3d direction;  // parameters count in its length

  IwVector3d At(double t) const { return point + t * direction; }
};

struct IwSegment {
  IwVector3d start;  // at parameter 0
  IwVector3d end;    // at parameter 1

  IwLine3d Line() const { return {start, end - start}; }
  IwVector3d At(double t) const { return Line().At(t); }
};

struct IwPlane3d {
  IwVector3d point;
  IwVector3d normal;
};

struct IwSegmentFoot {
  double distance = 0;
  double t = 0;
};

struct IwParameterPair {
  double s = 0;  // on the first
  double t = 0;  // on the second
};

IwResult<double> IwLineParameterOfPoint(const IwLine3d& line, const IwVector3d& point);
IwResult<double> IwPointLineDistance(const IwLine3d& line, const IwVector3d& point);
IwResult<IwSegmentFoot> IwPointSegmentDistance(const IwSegment& segment, const IwVector3d& point);
IwResult<IwParameterPair> IwClosestPointsOfLines(const IwLine3d& first, const IwLine3d& second);
IwResult<double> IwLinePlaneIntersection(const IwLine3d& line, const IwPlane3d& plane);

// The foot on the plane. The first needs a normal that isn't zero; the second gives the plane's
// point then.
IwVector3d IwProjectPointOnPlane(const IwVector3d& point, const IwPlane3d& plane);
IwVector3d IwProjectPointToPlane(const IwVector3d& point, const IwPlane3d& plane);

// These want normals of length 1.
IwResult<double> IwPointPlaneDistance(const IwPlane3d& plane, const IwVector3d& point);
IwResult<IwVector3d> IwIntersectThreePlanes(const IwPlane3d& a, const IwPlane3d& b,
                                            const IwPlane3d& c);
// A unit direction, from the point nearest to the middle between the planes' points.
IwResult<IwLine3d> IwIntersectTwoPlanes(const IwPlane3d& a, const IwPlane3d& b);

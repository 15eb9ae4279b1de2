// Where circles and spheres meet lines, planes and each other. Tolerances are distances.
#pragma once

#include "include/tslib/IwVector3d.h"
#include "sources/tslib/geometry/IwFew.h"

struct IwCircle3d {
  IwVector3d centre;
  IwVector3d normal;  // of length 1
  double radius = 0;

  IwPlane3d Plane() const { return {centre, normal}; }
};

struct IwCirclePoints {
  IwFew<IwVector3d, 2> points;
  bool everywhere = false;  // the whole circle is common; there are no points then
};

// Rising parameters, of the line's shadow in the circle's plane.
IwResult<IwFew<double, 2>> IwLineCircleIntersection(const IwLine3d& line, const IwCircle3d& circle,
                                                    double tolerance);
// Rising parameters: two crossings, with the foot between them where the line passes well inside.
IwResult<IwFew<double, 3>> IwLineSphereIntersection(const IwLine3d& line, const IwVector3d& centre,
                                                    double radius, double tolerance);
IwResult<IwCirclePoints> IwCirclePlaneIntersection(const IwCircle3d& circle, const IwPlane3d& plane,
                                                   double tolerance);
// The second circle is taken to lie in the plane of the first.
IwResult<IwCirclePoints> IwCircleCircleIntersection(const IwCircle3d& first,
                                                    const IwVector3d& centre, double radius,
                                                    double tolerance);

struct IwChord {
  double position = 0;  // from the first centre towards the second
  double halfLength = 0;
};
IwResult<IwChord> IwCircleCircleChord(double centreDistance, double firstRadius,
                                      double secondRadius);

// Small pieces of geometry from points and directions. Directions may have any length, but those
// whose cross product is shorter than 1e-7 are parallel.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "cdtk/base/Coordinates.h"

// How flat a curve is at a sample b between a and c. All are 0 when a and c are one point.
struct CDtkTools_Triangle {
  double height = 0;  // of b above the line through a and c
  double ab = 0, cb = 0;
};
CDtkTools_Triangle CDtkTools_TriangleMeasures(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c);
CDtkTools_Triangle CDtkTools_TriangleMeasures(const Dtk_2dpnt& a, const Dtk_2dpnt& b,
                                              const Dtk_2dpnt& c);
inline CDtkTools_Triangle CDtkTools_TriangleMeasures2d(const Dtk_2dpnt& a, const Dtk_2dpnt& b,
                                                       const Dtk_2dpnt& c) {
  return CDtkTools_TriangleMeasures(a, b, c);
}

// Along the cross product of the normals, through the point that is nearest to the first plane's.
// None for planes that are parallel, or too nearly so for a point to come out.
std::optional<Dtk_Axis> CDtkTools_PlanePlaneIntersection(const Dtk_Plane& first,
                                                         const Dtk_Plane& second);

// Parallel lines have no points, and their distance needs a first direction of length 1.
struct CDtkTools_ClosestPoints {
  bool parallel = false;
  Dtk_pnt onFirst, onSecond;
  double distance = 0;
};
CDtkTools_ClosestPoints CDtkTools_LineLineClosestPoints(const Dtk_Axis& first,
                                                        const Dtk_Axis& second);

// The centre, and the normal of length 1 about which the points follow each other right-handed.
// None when they lie on one line.
std::optional<Dtk_Plane> CDtkTools_CircleThrough3Points(const Dtk_pnt& p1, const Dtk_pnt& p2,
                                                        const Dtk_pnt& p3);

// The polyline's length up to each point. Normalised they run from 0 to exactly 1, evenly when all
// points are the same.
std::vector<double> CDtkTools_ChordLengthParams(std::span<const Dtk_pnt> points, bool normalise);

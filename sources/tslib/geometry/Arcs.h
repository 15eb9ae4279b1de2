// Circles and arcs from points and tangents. Angles are in degrees.
#pragma once

#include <array>
#include <optional>

#include "include/tslib/IwAxis2Placement.h"
#include "sources/tslib/geometry/CircleIntersections.h"

struct IwArc {
  IwAxis2Placement placement;
  double radius = 0;
  double start = 0;
  double end = 0;
};

// The centre; none for points that coincide or lie on a line.
std::optional<IwVector2d> IwCircleThrough3Points2d(const IwVector2d& a, const IwVector2d& b,
                                                   const IwVector2d& c);

// The arc between two points with their tangents, which it may miss by so much.
IwResult<IwArc> IwArcFromTangents(const IwLine3d& start, const IwLine3d& end, double maxDeviation);
// The arc that leaves the start along its tangent and runs through the end; none when it misses
// the tangent there by more.
IwResult<std::optional<IwArc>> IwArcFromPointTangent(const IwLine3d& start, const IwLine3d& end,
                                                     double maxDeviation);

// Where the two tangents along a direction, or through a point, touch the circle.
enum class IwTangentMode { kDirection = 0, kPoint = 1 };
std::optional<std::array<IwVector3d, 2>> IwCircleTangentPoints(const IwCircle3d& circle,
                                                               IwTangentMode mode,
                                                               const IwVector3d& given);

// The number with at most three decimals that x is within rounding of, or else x.
double IwRoundNearDecimal(double x);

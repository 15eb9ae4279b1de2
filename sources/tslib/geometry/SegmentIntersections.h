// Where points, directions and segments lie to each other. Tolerances are distances.
#pragma once

#include <optional>

#include "include/tslib/IwVector3d.h"
#include "sources/tslib/geometry/IwFew.h"

std::optional<IwSegmentFoot> IwPointNearSegment(const IwSegment& segment, const IwVector3d& point,
                                                double tolerance);

enum class IwLineSide { kOn = 0, kLeft = 1, kRight = 2 };  // seen from +Z
IwResult<IwLineSide> IwPointSideOfLine(const IwSegment& line, const IwVector3d& point);

// By how much the way from the point to the segment misses a right angle with it.
struct IwEndDeviation {
  double degrees = 0;
  double t = 0;
};
IwResult<IwEndDeviation> IwSegmentEndAngleDeviation(const IwSegment& segment,
                                                    const IwVector3d& point);

bool IwDirectionsAlongSegment(const IwVector3d& a, const IwVector3d& b, const IwSegment& segment);

struct IwSector {
  IwVector3d start;
  IwVector3d orient;  // the way in which it opens from the start
  IwVector3d end;
};
bool IwDirectionInSector(const IwVector3d& direction, const IwSector& sector);

struct IwClosePair {
  double s = 0;  // on the first segment
  double t = 0;
  double distance = 0;
};
using IwClosePairs = IwFew<IwClosePair, 2>;  // the closer one first
// Keeps the best two of those that are as good as the best, within the tolerance.
void IwKeepClosestPairs(const IwClosePair& candidate, double tolerance, IwClosePairs& pairs);
IwResult<IwClosePairs> IwSegmentSegmentClosest(const IwSegment& a, const IwSegment& b,
                                               double tolerance);

struct IwContact {
  IwVector3d point;
  double distance = 0;
};
using IwContacts = IwFew<IwContact, 3>;
IwStatus IwAddDistinctPoint(const IwContact& contact, double tolerance, IwContacts& contacts);
// Points of the first segment; an overlap gives its two ends.
IwResult<IwContacts> IwSegmentIntersections(const IwSegment& a, const IwSegment& b,
                                            double tolerance);
// The same for their shadows along the normal.
IwResult<IwClosePairs> IwPlanarSegmentIntersections(const IwSegment& a, const IwSegment& b,
                                                    const IwVector3d& normal, double tolerance);

// The four pairs of points at this distance that lie equally far from where the lines are closest.
IwResult<std::array<IwParameterPair, 4>> IwEqualDistancePoints(const IwLine3d& a, const IwLine3d& b,
                                                               double distance);
// The two points on one side of a that keep these distances from the lines along a and b.
IwResult<std::array<IwVector3d, 2>> IwCornerOffset(const IwVector3d& a, const IwVector3d& b,
                                                   double fromA, double fromB);

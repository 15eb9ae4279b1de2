// Chains of Bezier segments: the first shape of a curve that shall follow a run of points. Each
// segment is guessed from its own points, then the joints are made smooth.
#pragma once

#include <span>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// The poles of one segment through points at even steps along a polyline of two points or more.
// `lengths` holds the way along the polyline up to each point. The segment meets those points
// exactly up to degree 4. Empty for a degree below 1.
std::vector<Dtk_pnt> CDtk_BezierFromPolyline(int degree, std::span<const Dtk_pnt> points,
                                             std::span<const double> lengths);

inline std::vector<Dtk_pnt> CDtk_CubicBezierFromPolyline(std::span<const Dtk_pnt> points,
                                                         std::span<const double> lengths) {
  return CDtk_BezierFromPolyline(3, points, lengths);
}
inline std::vector<Dtk_pnt> CDtk_QuarticBezierFromPolyline(std::span<const Dtk_pnt> points,
                                                           std::span<const double> lengths) {
  return CDtk_BezierFromPolyline(4, points, lengths);
}

// Clamped knots with `continuity` continuous derivatives at the inner breaks: at given ones, or at
// even steps from 0 to 1.
std::vector<double> CDtk_MakeKnotsFromBreaks(int degree, int continuity,
                                             std::span<const double> breaks);
std::vector<double> CDtk_MakeBreakKnots(int degree, int continuity, int segments);

// Three poles in a row; the middle one is shared by two segments.
struct CDtk_Joint {
  Dtk_pnt before, at, after;
};

// Brings the three into line. With a blend of 0 the middle one stays, with 1 its neighbours do.
CDtk_Joint CDtk_AlignJoint(const CDtk_Joint& joint, double blend);
// All joints of a chain of 1 + segments * degree poles. Nothing happens below degree 3.
void CDtk_AlignBezierJoints(std::span<Dtk_pnt> poles, int degree, double blend);

struct CDtk_BezierChain {
  int degree = 0;
  std::vector<Dtk_pnt> poles;
  std::vector<double> knots;
};

// Turn a chain of 1 + segments * degree poles into a B-spline on [0, 1] with fewer poles, whose
// first, or first and second derivatives are continuous. The ends stay; the shape between them
// changes a little. False, and the chain unchanged, below degree 3.
bool CDtk_MakeBezierChainC1(CDtk_BezierChain& chain);
bool CDtk_MakeBezierChainC2(CDtk_BezierChain& chain);

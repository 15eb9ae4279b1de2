// NURBS curves that a point draws as it is carried along: beside another curve, in a frame that
// slides along a path, or about an axis. Null for input that gives no curve.
#pragma once

#include <span>
#include <vector>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

// --- Beside a curve ---

// The polygon from `start` on whose legs are parallel to the given ones, with mitred corners.
// Beside a flat polygon it keeps its distance.
std::vector<Dtk_pnt> CDtk_MakeParallelPoles(const Dtk_pnt& start, std::span<const Dtk_pnt> poles);

// A point that has come along a leg, beside the corner where another one starts. Both directions
// have length 1. A turn whose sine is below 0.0005 leaves the point where it is.
struct CDtk_Mitre {
  Dtk_pnt pole;    // where the two legs beside them meet
  Dtk_pnt turned;  // the point, beside the start of the second leg
};
CDtk_Mitre CDtk_MitreCorner(const Dtk_pnt& point, const Dtk_Axis& incomingAtCorner,
                            const Dtk_dir& outgoing);

// A curve like the source that starts in the point. Translated it may be a line, a circle or a
// NURBS curve; the other has parallel poles, and needs a NURBS form of order 2 or 3.
enum class CDtk_Carried { kTranslated, kParallel };
CDtk3d_CNurbs::Ptr CDtk_CurveThroughPoint(const Dtk_pnt& point, const CDtk3d_Curve& source,
                                          CDtk_Carried how);

// --- Along a path ---

// The frame (normal, tangent x normal, tangent) slides along the path without twisting.
struct CDtk_Trace {
  Dtk_Range range;  // of the path; it rises
  Dtk_pnt local;    // the point's coordinates in the frame
  Dtk_dir normal;   // at the start of the whole path; of length 1, square to the tangent
  // An end is bent onto its plane unless the path ends in the plane's point and along its normal.
  Dtk_Plane startPlane, endPlane;
};
// Quadratic, through samples of the path that keep 0.0005. The parameters are the path's, shifted
// to start at 0; a bent end adds a tenth of the path's range.
CDtk3d_CNurbs::Ptr CDtk_TracedCurve(const CDtk3d_Curve& path, const CDtk_Trace& trace);

// --- About an axis ---

struct CDtk_Helix {
  Dtk_Axis axis;  // its direction has length 1
  Dtk_pnt start;
  double rise = 0, growth = 0;  // along the axis and away from it, in each turn
  double angle = 0;  // right-handed about the axis; a plain circle makes one turn at most
};
// Rational, of order 6, and exact at its ends and at each quarter turn. Null for a start on the
// axis, and for more than 100,000 turns.
CDtk3d_CNurbs::Ptr CDtk_HelicalCurve(const CDtk_Helix& helix);

// Where the pcurves of two coedges of one face cross, other than at an end that they share.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_CoEdge.h"

// Points within ten tolerances (0.05 at most) of an end of one pcurve count only when they lie
// inside the other. Free-form pcurves may touch.
std::optional<Dtk_2dpnt> FindMeetingPoint(const CDtkTopo_CoEdge& coedge,
                                          const CDtkTopo_CoEdge& next, double tolerance);

// Two ends of pcurves that should be one point, and the unit vectors from there along the pcurves.
struct OpenJoint {
  Dtk_2dpnt first, second;
  Dtk_2ddir intoFirst, intoSecond;
};
// Where the crossing may lie, in (u, v).
struct CrossingLimits {
  double leastInside;  // along each pcurve from its end; along one of them 1e-6 or more
  double mostGaps;     // to each end, as long as the gap between these
  double mostFolding;  // by which folding into the surface's range may move it
};
// The same for two ends that overshoot each other, by their tangents. In space both ends lie within
// two gaps of it. None where the pcurves run on smoothly or turn straight back. Without a surface
// only (u, v) counts.
std::optional<Dtk_2dpnt> FindCrossingAtEnds(const OpenJoint& joint, const CDtk3d_Surf* surface,
                                            const CrossingLimits& limits);

// Where the pcurves of two coedges of one face cross, other than at an end that they share.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_CoEdge.h"

// Points within ten tolerances (0.05 at most) of an end of one pcurve count only when they lie
// inside the other. Free-form pcurves may touch.
std::optional<Dtk_2dpnt> FindMeetingPoint(const CDtkTopo_CoEdge& coedge,
                                          const CDtkTopo_CoEdge& next, double tolerance);

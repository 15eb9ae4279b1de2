// Which way coedges and edges run, and where.
#pragma once

#include <optional>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/Handles.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

namespace Dtk_TopologyTools {

Dtk_Orientation GetCoedgeSenseInLoop(const Dtk_CoedgePtr& coedge);  // forward without a loop

enum class EdgeEnd { kStart, kEnd };
// The tangent of the stored curve at that end, pointing into the edge. Zero without a curve.
Dtk_dir GetEdgeEndDirection(const Dtk_Edge& edge, EdgeEnd end);

// Where its face has the middle of an edge, by the coedge's curve in (u, v). None without one.
std::optional<Dtk_pnt> MiddleInFace(const Dtk_Coedge& coedge);

}  // namespace Dtk_TopologyTools

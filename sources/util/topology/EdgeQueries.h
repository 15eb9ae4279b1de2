// Which way coedges and edges run.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/Handles.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

namespace Dtk_TopologyTools {

Dtk_Orientation GetCoedgeSenseInLoop(const Dtk_CoedgePtr& coedge);  // forward without a loop

enum class EdgeEnd { kStart, kEnd };
// The tangent of the stored curve at that end, pointing into the edge. Zero without a curve.
Dtk_dir GetEdgeEndDirection(const Dtk_Edge& edge, EdgeEnd end);

}  // namespace Dtk_TopologyTools

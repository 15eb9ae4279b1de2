// Gaps of a loop are filled with straight coedges, along the boundary of the surface where that is
// one point.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// What to do where the loop jumps in space, from one vertex to another.
enum class JumpsInSpace { kFill, kLeave };

// All joints of the loop, each within these tolerances. What is added belongs to the loop. Returns
// how many coedges that were; the wire loses kOpen when no joint is left open. New edges go to the
// solid if there is one.
int CloseAlongBoundary(CDtkTopo_Wire& wire, CDtkTopo_Solid* solid, JumpsInSpace jumps,
                       double uvTolerance, double tolerance);

// A coedge to be put before another one in its loop. It runs against its new edge, which therefore
// starts where the loop goes on.
struct LoopBridge {
  CDtkTopo_Vertex *start = nullptr, *end = nullptr;  // of the edge, like all that follows
  std::shared_ptr<CDtk2d_Curve> pcurve{};
  std::shared_ptr<CDtk3d_Curve> curve{};
  uint32_t edgeFlags = EdgeFlag::kMade | EdgeFlag::kBehindCut | EdgeFlag::kPlaced;
};
CDtkTopo_CoEdge& AddBridge(CDtkTopo_CoEdge& next, CDtkTopo_Solid* solid, LoopBridge bridge);

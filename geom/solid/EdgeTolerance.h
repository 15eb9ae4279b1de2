// How far the pcurves and surfaces at an edge stray from its curve.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Edge.h"

// Sets the tolerance of the edge, unless that is protected, and widens those of its vertices. The
// old ones count as gaps. With kMeet, ends of pcurves that cross their neighbours' are cut there.
// Without a coedge only the vertices get theirs.
enum class PCurveEnds { kLeave, kMeet };
void ComputeEdgeTolerance(CDtkTopo_Edge& edge, CDtkTopo_CoEdge* coedge, PCurveEnds ends);

// The faces whose pcurve leads farther than the limit away from the edge's curve, if another face
// has the edge where it is. All of them when that curve ends so far from its vertices.
std::vector<CDtkTopo_Face*> FindFacesBeside(const CDtkTopo_Edge& edge, double limit);

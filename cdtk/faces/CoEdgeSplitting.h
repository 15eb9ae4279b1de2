// Cutting one coedge, and moving its ends in (u, v). The edge and its other coedges are the
// caller's business.
#pragma once

#include "cdtk/tools/CDtk2d_CurveSplit.h"
#include "cdtk/topology/CDtkTopo_Face.h"

// The coedge, which is in a wire, keeps its pcurve up to the cut. The rest goes to a new one with
// the same flags, on the given edge or on none, next to it in the loop. That is returned.

// At (u, v), brought to within half a period of the pcurve's point at t.
CDtkTopo_CoEdge& Split(CDtkTopo_CoEdge& coedge, CDtkTopo_Edge* newEdge, double t,
                       const Dtk_2dpnt& uv);
// Where the point lies on the face; at t when the edge has no curve.
CDtkTopo_CoEdge& Split(CDtkTopo_CoEdge& coedge, CDtkTopo_Edge* newEdge, double t,
                       const Dtk_pnt& point);
CDtkTopo_CoEdge& SplitAtMiddle(CDtkTopo_CoEdge& coedge, const Dtk_pnt& point);  // t in the middle

// A new coedge with the same flags for the part at that end of the edge, and without a pcurve.
CDtkTopo_CoEdge& AddCoEdgeBeside(CDtkTopo_CoEdge& coedge, EdgeEnd end, CDtkTopo_Edge* newEdge);
// The same, with that piece of the pcurve; the coedge keeps the other.
CDtkTopo_CoEdge& SplitOff(CDtkTopo_CoEdge& coedge, EdgeEnd end, CDtkTopo_Edge* newEdge,
                          CDtk2d_CurveSplit pieces);

// These two leave a closed pcurve alone. The end is the coedge's.

enum class SpaceUpdate { kLeave, kFollow };  // the vertex, and the end of the edge's curve
// By giving the pcurve new limits.
void MovePoint(CDtkTopo_CoEdge& coedge, EdgeEnd end, const Dtk_2dpnt& uv, SpaceUpdate update);
// By moving the last pole or node, where there is one, unless it would pass its neighbour. Only the
// vertex may follow, and doesn't when the edge lies between two loops or the vertex reaches there
// anyway: loose neighbours have theirs at the same place.
void ReshapeTo(CDtkTopo_CoEdge& coedge, EdgeEnd end, const Dtk_2dpnt& uv,
               SpaceUpdate update = SpaceUpdate::kFollow);

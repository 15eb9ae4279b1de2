// Whether the faces at an edge meet smoothly, and on which side they bend away.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Sets kSmooth, kConvex and the curvature classes from two uses of the edge. The tolerance is one
// on the sine of the angle between the faces' normals. Without a second use the old marks stay, but
// for the first two classes.
void ClassifyConvexity(CDtkTopo_Edge& edge, const CDtkTopo_CoEdge* first,
                       const CDtkTopo_CoEdge* second, double tolerance);
// Marks the edge as smooth. The classes say how the two faces bend across it, taken together:
// towards their normals (1), away from them (2), and to different sides (3).
void ClassifySmooth(CDtkTopo_Edge& edge, const CDtkTopo_CoEdge& first,
                    const CDtkTopo_CoEdge& second);

// The place of a point of an edge on the face of one of its coedges, which needs a pcurve there.
// The search starts at that share of the pcurve's range. Not `found`: the pcurve doesn't come near
// the point; uv is then the point's own, and t that of its foot on the pcurve.
CDtk3d_PCurvePlace LocateEdgePoint(const CDtkTopo_CoEdge& coedge, const Dtk_pnt& point,
                                   double share = 0.5);
inline Dtk_2dpnt ParamOfEdgePoint(const CDtkTopo_CoEdge& coedge, const Dtk_pnt& point) {
  return LocateEdgePoint(coedge, point).uv;
}

// Cutting an edge in two, and making the curves that it lacks. New edges have the old one's flags
// and join the solid.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_Solid.h"

// The edge ends at the vertex afterwards; the new one, which is returned, goes on from there. The
// coedges aren't cut. Null when the vertex lies within the tolerance of an end of the curve, or
// beyond it: it is then linked with the vertex there. The hint is a parameter near the vertex.
CDtkTopo_Edge* SplitAtVertex(CDtkTopo_Edge& edge, CDtkTopo_Vertex& vertex, CDtkTopo_Solid& solid,
                             double tolerance, std::optional<double> hint = {});
// The same, with all coedges.
CDtkTopo_Edge* SplitEdgeAtVertex(CDtkTopo_Solid& solid, CDtkTopo_Edge& edge,
                                 CDtkTopo_Vertex& vertex, double tolerance);
// The same for a coedge's edge. Returns the new coedge that has this one's sense.
CDtkTopo_CoEdge* SplitCoEdgeAtVertex(CDtkTopo_Solid& solid, CDtkTopo_CoEdge& coedge,
                                     CDtkTopo_Vertex& vertex);

// How pcurves are cut on a surface with a boundary that is a point.
enum class NearPoles { kCut, kProjectAnew };

// With all coedges, at a new vertex; here the edge keeps the SECOND part. False, and nothing
// changed, within the tolerance of an end, outside the range, and without curve, coedge or solid.
bool SplitAtParameter(CDtkTopo_Edge& edge, double t, double tolerance, NearPoles nearPoles = {});

// The curve from a pcurve, and missing pcurves from the curve. Vertices with kAwaitsCurve move onto
// its ends.
void CompleteGeometry(CDtkTopo_Edge& edge);

// Cutting edges where sewing and the checks of loops need a vertex.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// The edge keeps that range of its curve. What lies before and behind it becomes edges of their
// own, with coedges in the same wires, where its ends are more than the tolerance apart.
void TrimEdgeToRange(CDtkTopo_Solid& solid, CDtkTopo_Edge& edge, const Dtk_Range& range,
                     double tolerance);

// Cuts the edges of two coedges of one face at the first crossing that lies inside one of them, and
// links the vertices there. Returns how many were cut. What runs on from the crossing, or ends at
// it, gets EdgeFlag::kLoose, and the faces at a cut edge FaceFlag::kToRework.
int SplitCrossingCoEdges(CDtkTopo_CoEdge& a, CDtkTopo_CoEdge& b, double tolerance);

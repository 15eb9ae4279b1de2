// An edge joins two faces. Where more meet, they part. The edges that are left without coedges stay
// for the next purge.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// The coedge moves onto a copy of its edge, which joins the solid and ends at the same vertices.
CDtkTopo_Edge& GiveOwnEdge(CDtkTopo_Solid& solid, CDtkTopo_CoEdge& coedge);

// Every face at an edge of more than two coedges goes to a shell of its own, with copies of its
// edges. Each of these has vertices of its own, which are linked where its loops go on. The copies
// get kDetachedCopy.
void SeparateNonManifoldFaces(CDtkTopo_Solid& solid);
// The same for the faces at edges whose tolerance exceeds the limit, but for the last face of each
// shell.
void DetachFacesByEdgeTolerance(CDtkTopo_Solid& solid, double limit);

// Coedges beyond the first of an edge get copies of it when there are more than two, or two of an
// open edge that run the same way. All these edges get kSplitApart.
void SplitNonManifoldEdges(CDtkTopo_Solid& solid);

// Housekeeping: shapes of a solid that nothing uses any more, and the links around its vertices.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

void NumberVertices(CDtkTopo_Solid& solid);  // 0, 1, 2 ... in their order

// These two follow each other, after NumberVertices: the second goes by what the first has counted.
// Edges without coedges go, unless they are protected. The others come to end at the first of
// several coincident vertices; with kFitToVertices their curves follow where that is another place.
enum class EdgeCurves { kLeave, kFitToVertices };
void PurgeUnusedEdges(CDtkTopo_Solid& solid, EdgeCurves curves);
void PurgeUnusedVertices(CDtkTopo_Solid& solid);  // those that stay lose their marks
void RenumberAndPurge(CDtkTopo_Solid& solid, EdgeCurves curves = EdgeCurves::kLeave);  // all three

// How many went.
int RemoveFacesWithoutWires(CDtkTopo_Solid& solid);
int RemoveEmptyShells(CDtkTopo_Solid& solid);

// An edge that starts and ends at one vertex is collapsed unless its curve closes: that is marked
// as closed, or has its ends nearer together than a hundredth of its length.
bool ClosesByItself(const CDtk3d_Curve& curve);
// Not those between two loops, nor one that is all that its wire has.
void RemoveCollapsedEdges(CDtkTopo_Solid& solid);

// Builds the rings of edges around all vertices anew.
void RelinkVertexEdges(CDtkTopo_Solid& solid);
// The same. Also counts the edges at each vertex in its useCount, parts the edges that mean the
// same one, and clears the marks of selected and loose shapes. With kOrient, that coedge of an edge
// between two loops comes first whose surface normal times the other's runs along the edge.
enum class EdgeSenses { kLeave, kOrient };
void RebuildVertexEdgeLinks(CDtkTopo_Solid& solid, EdgeSenses senses);

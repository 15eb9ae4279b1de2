// The steps that triangulate a polygon of a mesh on the fixed grid of a Dtk_PolygonTriangulator.
#pragma once

#include "sources/util/mesh/Dtk_PolygonTriangulator.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

// All steps below in their order, and the classification of the triangles. The mesh stays as it is.
// There are no triangles when they would need a vertex on the edge of a loop: the face beyond the
// edge lacks it, and the mesh would tear.
Dtk_PolygonTriangulator TriangulateOnGrid(const Dtk_mesh_face::Loops& loops, const Dtk_mesh& mesh);

// The loops in their plane, the outline counter-clockwise and the holes clockwise, with the edges
// of their Delaunay triangulation. Corners that are flat or close to the one before are left out.
// Empty for a polygon that the grid can't hold.
Dtk_PolygonTriangulator Pdtk_BuildTriangulationGraph(const Dtk_mesh_face::Loops& loops,
                                                     const Dtk_mesh& mesh);
// `loopStarts`: the first node of each loop.
void Pdtk_AddDelaunayEdges(Dtk_PolygonTriangulator& graph, const std::vector<int>& loopStarts);

// Edges of the outline that pass through another node give way to their two pieces.
void Pdtk_SplitBoundaryEdgesAtPoints(Dtk_PolygonTriangulator& graph);
// Wherever three edges that stand close one. Strictly, none of them may be processed.
void Pdtk_FormTrianglesFromEdges(Dtk_PolygonTriangulator& graph, bool isStrict);
// Edges that still lack a triangle get one with a new third edge, or count as processed.
void Pdtk_CompleteTriangulation(Dtk_PolygonTriangulator& graph);
// With a neighbour that meets the edge at this node. True when a triangle was added.
bool Pdtk_CloseTriangleAtEdgePair(Dtk_PolygonTriangulator& graph, int edge, int neighbour,
                                  int node);
// Adds the triangle unless it lies outside; then its last edge may be marked as processed.
bool Pdtk_AcceptTriangle(Dtk_PolygonTriangulator& graph,
                         const Dtk_PolygonTriangulator::Edges& edges, bool retiresLastEdge);

// The place in space of split point k, named by k or -1 - k. Status -1 when there is none.
Dtk_Result<Dtk_pnt> Pdtk_GetSteinerPointPosition(const Dtk_PolygonTriangulator& graph,
                                                 const Dtk_mesh& mesh, int reference);
// Answers the index of the new vertex, which has a position only.
Dtk_Result<uint32_t> Pdtk_AddSteinerVertex(const Dtk_PolygonTriangulator& graph, Dtk_mesh& mesh,
                                           int reference);
// The place in space of any node.
Dtk_pnt NodePosition(const Dtk_PolygonTriangulator& graph, const Dtk_mesh& mesh, int node);

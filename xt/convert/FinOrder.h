// The fins of an edge and of a vertex in their order in space. The first fin stays the first, every
// fin stays in its list once, and one whose direction can't be found goes right behind the first.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/Handles.h"
#include "xt/model/DtkXtNode.h"

// More than two fins come to lie clockwise, looking along the edge.
void SortEdgeFins(DtkXtNode& edge);

// More than two fins come to lie counter-clockwise about the mean normal of their faces.
void SortVertexFins(DtkXtNode& vertex);

// These have length 1, or are zero where they can't be found.
Dtk_dir GetFaceNormalAt(const DtkXtNode& face, const Dtk_pnt& point);  // outwards
// Where the fin's face leaves the middle of the edge, whose unit tangent there is given.
Dtk_dir GetFinFaceDirection(const DtkXtNode& fin, const Dtk_dir& tangent);
// The mean of the normals of the faces on both sides of the fin.
Dtk_dir GetFinNormalAtVertex(const DtkXtNode& fin, const Dtk_Vertex& vertex);

// Coedges that follow each other in a loop must meet in one vertex. Where they don't, vertices are
// merged or edges get other ones. Nothing is reported: a gap that stays shows when its loop is
// converted. A vertex with the attribute "#DTK_LOCKED" is never given up to close a gap.
#pragma once

#include "sources/util/topology/Dtk_Shell.h"
#include "xt/model/DtkParasolidWriteContext.h"

// All faces of volumes and open shells, in the form for meshes if the body is one.
void StitchBodyVertices(const DtkParasolidWriteContext& context, const Dtk_Body& body);

// Closes gaps and shrinks edges without a curve, up to kStitchingDistance. The vertex that the loop
// meets first stays.
void StitchFaceVertices(const Dtk_OrientedFace& face);

// Closes gaps of any width, and changes the edges of this face alone. A loop without an orientation
// gets one.
void StitchMeshFaceVertices(const Dtk_OrientedFace& face);

// The kept vertex takes the other's place in all edges, and a tolerance that reaches their curves.
void MergeVertex(const Dtk_Vertex& removed, Dtk_Vertex& kept);

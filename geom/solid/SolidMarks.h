// Marks on all shapes of a solid.
#pragma once

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

void ClearFaceFlags(CDtkTopo_Solid& solid, uint32_t mask, FlagsOf which = FlagsOf::kFace);
void ClearEdgeFlags(CDtkTopo_Solid& solid, uint32_t mask);
void ClearVertexFlags(CDtkTopo_Solid& solid, uint32_t mask);

// The end of a pass: faces and edges keep what later passes read, and the flags of the masks. All
// faces come out with kSenseDoubtful.
void ResetFlags(CDtkTopo_Solid& solid, uint32_t faceMask, uint32_t edgeMask);

// These two set kSelected.
// On the edges of the faces that have all these flags. How many are new in it.
int MarkEdgesOfFaces(CDtkTopo_Solid& solid, uint32_t mask);
int MarkFacesOnClosedSurfaces(CDtkTopo_Solid& solid);  // returns how many there are

// kFree, kSmooth, kConvex and the curvature classes of all edges. The tolerance is one on the sine
// between the faces' normals.
void ClassifyEdges(CDtkTopo_Solid& solid, double tolerance);

// A face takes over the loops of another one that lies on the same surface.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// The face comes to lie on a clone of the target, which has its shape but perhaps other parameters,
// and its pcurves follow. False, and nothing changed, when no linear map leads from the one to the
// other.
bool MapPCurvesToSurface(CDtkTopo_Face& face, const CDtk3d_Surf& target);

// All coedges of the other face, or those that are active on an edge with kBehindCut, come into one
// new wire; the others are deleted. The other face is left without wires. The loops have to be
// rebuilt: coedges between the two faces are still there. Where the parameters don't map, that
// happens here, and coedges of the face are replaced.
enum class AbsorbedCoEdges { kAll, kBehindCut };
void AbsorbFace(CDtkTopo_Face& face, CDtkTopo_Face& other, AbsorbedCoEdges which);

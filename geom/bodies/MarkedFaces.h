// Faces that their conversion marked as too wide for one piece are cut.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"
#include "sources/util/topology/Dtk_Body.h"

// Into equal parts of u or v. The face of the body from which such a face was made says in how many
// (see CDtk_MarkNurbsSurfaceForSplit). Without a body nothing happens.
void CDtk_SplitMarkedFaces(CDtkTopo_Solid& solid, const Dtk_BodyPtr& body);

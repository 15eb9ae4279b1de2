// The faces that together close a body, apart from those that hang on it.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Faces that reach a free edge over others get a shell of their own with kOpen, for each set that
// is connected. The others stay together, have kInClosedShell, and the solid lacks kNoClosedShell.
// Returns how many shells there are; without any edge 0, and nothing changed.
//
// With kAgree neighbours come to run against each other along their edge: faces that sewing hasn't
// selected tell the sense. Closed sets get a shell each, too, and where no sense is right, the
// faces part.
enum class FaceSenses { kLeave, kAgree };
int SeparateOpenShells(CDtkTopo_Solid& solid, FaceSenses senses);

// Whether a free edge runs inside another face, as where that has lost a hole. Where whole faces
// are missing, none does.
bool HasFreeEdgeInFace(const CDtkTopo_Solid& solid);

// Neighbours that lie on one surface become one face.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"
#include "sources/util/topology/Dtk_Body.h"

// The faces have to look the same way. What merges into a whole closed surface gets its natural
// boundary.
//
// kShared: only faces on cylinders, cones and tori whose source faces in the body share their
// surface, told by the id of its attribute set. With kAny the body may be null. A neighbour on
// another kind of surface then gets one chance: once it was refused, no face takes it in, though it
// still takes in others.
enum class SameSurface { kAny, kShared };
void CDtk_MergeSameSurfaceFaces(CDtkTopo_Solid& solid, const Dtk_BodyPtr& body, SameSurface which);

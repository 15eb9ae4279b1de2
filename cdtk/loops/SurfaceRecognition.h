// A free-form or swept surface that is a plane, cylinder, cone, sphere or torus becomes that.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Looks at what the face uses of its surface, whose ranges become the box of the pcurves. A plane
// may be off by 0.001 at most. Edges without a curve need their old pcurves, and so rule out a
// cylinder and a torus. The NURBS profile of another surface of revolution is cut to the face.
//
// False when the face has no surface, or the new one left its loops invalid.
enum class RecognisedShapes { kPlanes, kAll };
bool SimplifySurface(CDtkTopo_Face& face, double tolerance, RecognisedShapes shapes);

// Faces whose u and v change places.
#pragma once

#include "sources/util/Handles.h"

namespace Dtk_TopologyTools {

// Exchanges the coordinates of the face's parameter curves, and turns its loops' orientations
// round. A plane or NURBS surface is transposed with them, and so is the face's box; any other
// surface stays, for a caller that has exchanged it already. The side of the face in its shells is
// the caller's too.
int SwapFaceUV(Dtk_Face& face);

}  // namespace Dtk_TopologyTools

// A face on a surface of revolution, under wrappers too, gets the class that has angle and profile
// the other way round. Its points and its outer side stay. Other faces are left alone.
void dtk_ExchangeRevolutionParameters(Dtk_Face& face);

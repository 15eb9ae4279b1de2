// The boundary that a face has from its parameter box alone.
#pragma once

#include "sources/util/Handles.h"

namespace Dtk_TopologyTools {

// Adds an outer loop of four coedges along the sides of the face's box: bottom, right, top, left.
// Where the surface closes over the box, opposite sides share their edge. A side that collapses is
// marked as standing for nothing, and its edge has no curve; nor has any edge in a session that
// reads no curves in space. dtkErrorCannotCompute, and no loop, without a surface or for a box
// without end; likewise the code of a corner that can't be evaluated.
int BuildNaturalLoop(const Dtk_FacePtr& face, const Dtk_BodyPtr& body);

}  // namespace Dtk_TopologyTools

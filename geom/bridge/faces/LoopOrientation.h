// Loops that came from the model, on the way to running as they should.
#pragma once

#include "geom/bridge/faces/FaceChecks.h"

// In kRepairMode, loops on spheres and beside seams are repaired first, and flat cones become
// planes. Then loops whose sense isn't known are turned by their areas. False for a face that has
// to go: a sphere on which no loop is left.
bool RepairAndOrientLoops(const ConvertedFace& converted);

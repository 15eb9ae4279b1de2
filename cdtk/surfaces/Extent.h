// How far a surface reaches. What is short or near on it goes by that, for some are lower than the
// usual limits.
#pragma once

#include "cdtk/surfaces/CDtk3d_Surf.h"

// The length of a line along that direction. kUnbounded for a surface without ends.
double ExtentAlong(const CDtk3d_Surf& surface, Along along);

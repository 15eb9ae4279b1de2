// Loops on a periodic or closed surface, brought inside the surface's domain.
#pragma once

#include "cdtk/loops/LoopClassification.h"
#include "cdtk/loops/LoopRebuilding.h"

// The status is that of the loops as they are. Loops that leave the domain, or have the face on
// their wrong side, are completed along its boundary and cut at the seams. The face may be turned.
LoopState FitLoopsInDomain(CDtkTopo_Face& face, LoopStatus status, LoopModes mode,
                           double tolerance);

// All loops together, into the first period of the surface. A box that starts at a whole number of
// periods moves by one, also from 0.
void ShiftLoopsToFirstPeriod(CDtkTopo_Face& face);

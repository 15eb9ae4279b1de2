// The offset of any surface as a NURBS surface.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/Handles.h"

// A polynomial surface of degree 5 over the box, which at each (u, v) lies within the tolerance of
// the base's point, moved along its normal by the distance. Null when the base has no NURBS form,
// when it has a crease in the box, and when eight rounds of refinement don't reach the tolerance.
Dtk_NurbsSurfacePtr approximate_offset_surface(const Dtk_Surface& base, double distance,
                                               const Dtk_Domain& box, double tolerance);

// What a face of the model has of its surface.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Face.h"

// The face's surface, bounded to its own domain, and where that reaches over the surface's axis, to
// the side on which the loops lie; null without one. A copy where the stored surface is bounded
// otherwise: other faces may share that.
Dtk_SurfacePtr BoundedSurfaceOf(const Dtk_Face& face);

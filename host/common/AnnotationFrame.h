// The plane in which a callout is drawn.
#pragma once

#include <span>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace ZEK {

// X runs from the second leader point to the first, and all points lie in the XY plane if they can.
// The origin is that of the model. Less than two different points leave the axes of the model.
Dtk_transfo NXDTKAnnotationFrame(std::span<const Dtk_pnt> leaderPoints);

}  // namespace ZEK

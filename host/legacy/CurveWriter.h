// Curves, through the toolkit.
#pragma once

#include "framework/Geometry.h"
#include "host/legacy/ObjectAttributes.h"

namespace ZEK {

// The whole curve; with an edge the piece that this uses. Arcs and B-splines run as their curves
// do, whichever way the edge does. What can't be written is a loss.
void WriteCurve(const ICurveData& curve, const Edge* edge, EntityObjects& objects);

}  // namespace ZEK

// Where a seam, or a cut along u or v, may run without meeting the vertices of a face's loops.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// `fixed` names the parameter that is constant along the seam. Wires with a flag of `skip` don't
// count. A value that moves ends up inside the surface's natural bounds.

// Whether a pcurve runs along that line, or a whole period beside it.
bool HasIsoPCurveAt(const CDtkTopo_Face& face, Along fixed, double value);
// A better place for a seam that starts out at the value: pcurves that run along it, and very short
// ones that end on it, push it on.
double FindSeamValue(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip = 0);
// The value, moved by half of what the widest pcurve covers that ends there. Only ends count at
// which a second coedge ends; or any end.
double GetSeamOffset(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip = 0);
double GetSeamOffsetAnyEnd(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip = 0);
// A cut that passes very near to a vertex, or to where a loop turns back, moves away from it.
double AdjustIsoParameter(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip = 0);

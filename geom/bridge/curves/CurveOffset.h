// Offsets of the model's curves, which the geometry library computes.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

// The curve as trimmed, each point moved by the distance along tangent x direction: to the right,
// seen from where the direction points. Exact for a line, and for a circle about the direction;
// else a cubic through samples. Null for a curve without ends, and when it can't be converted.
Dtk_NurbsCurvePtr ComputeOffset(const Dtk_CurvePtr& curve, double distance,
                                const Dtk_dir& direction);

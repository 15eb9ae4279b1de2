// Curves in (u, v) without inner knots that occur as often as the degree, which transmit data can't
// hold. The limits hold in (u, v) and in space, where a small step on a large surface is a long
// way.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

class CDtk3d_Surf;

// The curves are in the parameters of the surface that `surface` was converted from. Lines, conics,
// polylines and rational curves come back as they are.

// Rounded off beside such knots, by 0.0005 at most; else the curve itself.
Dtk_CurvePtr WithRoundedKnots(const Dtk_CurvePtr& curve, const CDtk3d_Surf& surface);

// Made anew within 0.01, where the curve has no real corner; else the curve itself. That depends on
// how long the range is: when no try succeeds, the last one stays.
Dtk_CurvePtr SmoothedUVCurve(const Dtk_CurvePtr& curve, const CDtk3d_Surf& surface);

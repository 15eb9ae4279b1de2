// The curves of loops and wires as they are walked.
#pragma once

#include "sources/util/Handles.h"

struct Dtk_OrientedCoedge;

// Whether the loop is walked in the sense of the coedge's curve in (u, v).
bool RunsWithUVCurve(const Dtk_Loop& loop, const Dtk_OrientedCoedge& use);

// A copy of the edge's curve between its vertices, in the sense in which the loop uses it. Null
// when there is no curve.
Dtk_CurvePtr dtk_CurveAlong(const Dtk_OrientedCoedge& use);
// The same for the curve in (u, v).
Dtk_CurvePtr dtk_UVCurveAlong(const Dtk_Loop& loop, const Dtk_OrientedCoedge& use);

// The curves of loops and wires as they are walked.
#pragma once

#include "sources/util/Handles.h"

struct Dtk_OrientedCoedge;

// A copy of the edge's curve between its vertices, in the sense in which the loop uses it. Null
// when there is no curve.
Dtk_CurvePtr dtk_CurveAlong(const Dtk_OrientedCoedge& use);

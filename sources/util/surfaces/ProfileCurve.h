// What swept surfaces do with the curves that they are built on.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/Handles.h"

class Dtk_transfo;

// The curve's domain, rising.
Dtk_Range Dtk_ProfileDomain(const Dtk_Curve& curve);

// The NURBS form of a rising part of the curve, at the curve's parameters. The curve stays as it
// is.
Dtk_NurbsCurvePtr Dtk_ProfileForm(const Dtk_CurvePtr& curve, const Dtk_Range& range);

// Moves the curve, and sees to it that each point keeps its parameter: a conic that would get other
// parameters is exchanged for its NURBS form over the range.
void Dtk_MoveProfile(Dtk_CurvePtr& curve, const Dtk_Range& range, const Dtk_transfo& transform);

// Exchanges a line for one whose direction has length 1. Answers the factor by which its parameters
// have grown: 1 for any other curve.
double Dtk_NormalizeProfile(Dtk_CurvePtr& curve);

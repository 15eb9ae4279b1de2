// NURBS curves with inner knots that occur as often as the degree, where they may have corners.
// The given curve never changes.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

bool Dtk_NurbsCurveHasNoC0Knot(const Dtk_Curve& curve);  // true for other kinds of curves

// A cubic over the same knot range with a continuous derivative, which follows the curve within
// 0.01 and has its trim and attributes. A rational curve gives GetTrimmedCopyLimitingMultiplicity.
// Null for a real corner, for more than 1,000 knots, for ends that aren't clamped, and for other
// kinds of curves.
Dtk_CurvePtr Dtk_SmoothNurbsCurveAtC0Knots(const Dtk_Curve& curve);

// Copies of the pieces between the corners, in order; or the curve itself, if it is of a sort that
// isn't examined. A corner turns by an angle whose cosine is at most the limit. With a limit up to
// 0.1 it is a control point more than 0.01 from the middle between its neighbours.
Dtk_tab<Dtk_NurbsCurvePtr> Dtk_SplitNurbsCurveAtCorners(const Dtk_NurbsCurvePtr& curve,
                                                        double limit);

// What a spline of a wire needs before it can be the curve of an edge: it must be clamped, open and
// without corners. The given curve never changes, and other kinds of curves pass as they are.
#pragma once

#include <vector>

#include "xt/model/DtkParasolidWriteContext.h"

// The curve as trimmed, or its two halves if it is closed; `endsMeet` says so whatever its ends do.
// A half that is closed is halved again.
std::vector<Dtk_CurvePtr> OpenPiecesOf(const DtkParasolidWriteContext& context,
                                       const Dtk_CurvePtr& curve, bool endsMeet);

// A smooth form of the curve; if it has real corners, the pieces between them.
std::vector<Dtk_CurvePtr> SmoothPiecesOf(const Dtk_CurvePtr& curve);

// Cutting a curve in space at a point that lies on it. The curve isn't changed.
#pragma once

#include <memory>

#include "cdtk/curves/CDtk3d_Curve.h"

struct CDtkTools_CurvePieces {
  std::unique_ptr<CDtk3d_Curve> first{}, second{};  // a single piece is the first

  int Count() const { return (first != nullptr) + (second != nullptr); }
};

// Away from the ends, and within 1e-7 of the curve; within 0.01 of a NURBS curve.
bool CDtkTools_IsPointOnCurveInterior(const CDtk3d_Curve& curve, const Dtk_pnt& point);

// The parts before and after an inner point; none for another point, a hyperbola or a parabola.
// Both pieces of a line start at the point, so the first one runs backwards.
CDtkTools_CurvePieces CDtkTools_SplitCurveAtPoint(const CDtk3d_Curve& curve, const Dtk_pnt& point);

// A periodic curve gives one piece, with clamped knots, that starts and ends at the point; at its
// old seam when that is no inner point.
CDtkTools_CurvePieces CDtkTools_SplitNurbsAtPoint(const CDtk3d_CNurbs& curve, const Dtk_pnt& point);

// Curves of the geometry library, handed back to the model, in space and in (u, v). Lines, circles
// and ellipses keep their kind; the others become clamped NURBS curves over their range.
//
// The model's curves have no offsets: a line is moved, a circle gets another radius, and any other
// curve is replaced by a cubic through samples whose chords keep 1e-4. Null when there is no such
// form.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

class CDtk2d_CNurbs;
class CDtk2d_Curve;
class CDtk3d_CNurbs;
class CDtk3d_Curve;
class CDtk3d_Surf;

// With `trim` it runs from the curve's start to its end, if that has both. Without, a line or conic
// is whole.
Dtk_CurvePtr CDtkToDtk_Curve(const CDtk3d_Curve* curve, bool trim);
Dtk_NurbsCurvePtr CDtkToDtk_NurbsCurve(const CDtk3d_CNurbs& curve);

// Trimmed, of dimension 2, and in the parameters of the surface that `surface` was converted from.
Dtk_CurvePtr CDtkToDtk_PCurve(const CDtk2d_Curve* curve, const CDtk3d_Surf* surface = nullptr);
Dtk_NurbsCurvePtr CDtkToDtk_NurbsCurve2d(const CDtk2d_CNurbs& curve);

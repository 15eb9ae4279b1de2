// Curves of the model, taken into the geometry library. The new curve runs through the same points
// from the same start to the same end, also when the trim runs backwards or over a seam; its
// parameters may be others. The model's curve stays as it is. NURBS curves pass the repairs of
// cdtk/nurbs/NurbsRepair.h, and all kinds but lines and ellipses come as their NURBS forms.
//
// Null for no curve, for one without length, and for numbers that aren't finite.
#pragma once

#include <memory>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "sources/util/curves/Dtk_Curve.h"

std::unique_ptr<CDtk3d_Curve> DtkToCDtk_Curve(const Dtk_CurvePtr& curve);

// An untrimmed line is unbounded; a trimmed one is 1e-6 long at least, unless it runs backwards.
std::unique_ptr<CDtk3d_Line> DtkToCDtk_Line(const Dtk_Line& line);
// A circle when the radii differ by no more than 1e-7 of their size.
std::unique_ptr<CDtk3d_Curve> DtkToCDtk_Ellipse(const Dtk_Ellipse& ellipse);
// A trim from a point to itself closes an open curve there; null when its ends aren't near.
std::unique_ptr<CDtk3d_CNurbs> DtkToCDtk_NurbsCurve(const Dtk_NurbsCurve& curve);

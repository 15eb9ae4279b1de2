// Curves in the (u, v) of the model's surfaces, taken into the geometry library: x and y count, z
// is dropped. What DtkToCDtk_Curve.h promises holds here too. The new curves have no periods yet.
#pragma once

#include <memory>

#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "sources/util/curves/Dtk_Curve.h"

class CDtk3d_Surf;

// In the parameters of the converted surface, if there is one. A NURBS curve of two poles becomes a
// line, and a circle that is scaled unequally a NURBS curve.
std::unique_ptr<CDtk2d_Curve> DtkToCDtk_PCurve(const Dtk_CurvePtr& curve,
                                               const CDtk3d_Surf* surface = nullptr);

// A piece below 1e-7 is a NURBS curve of two poles.
std::unique_ptr<CDtk2d_Curve> DtkToCDtk_Line2d(const Dtk_Line& line);
// A circle, or else a NURBS curve.
std::unique_ptr<CDtk2d_Curve> DtkToCDtk_Conic2d(const Dtk_Ellipse& ellipse);
std::unique_ptr<CDtk2d_CNurbs> DtkToCDtk_NurbsCurve2d(const Dtk_NurbsCurve& curve);

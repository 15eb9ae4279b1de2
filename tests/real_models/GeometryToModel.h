// Curves and surfaces of Open CASCADE as those of the model, class by class. Nothing is repaired,
// and parameters mean the same on both sides.
#pragma once

#include <Geom2d_Curve.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"

Dtk_pnt ToModel(const gp_Pnt& point);

// From one parameter to the other. Null for a class that doesn't match any of the model's.
Dtk_CurvePtr CurveToModel(const Handle(Geom_Curve) & curve, double first, double last);
Dtk_CurvePtr UVCurveToModel(const Handle(Geom2d_Curve) & curve, double first, double last);
// The box is that of the face in (u, v).
Dtk_SurfacePtr SurfaceToModel(const Handle(Geom_Surface) & surface, const Dtk_Domain& box);

// Surfaces of the model, taken into the geometry library. The model's surface stays as it is.
//
// The new surface's mapping (GetParamTransform) says where the model's (u, v) lie on it, up to
// whole periods: curves in (u, v) go through it. Only along an arc that is ruled to an apex, and on
// knots that were respaced, may a point slide. An arc that is ruled to another curve is met within
// 1e-5. Frames come out right-handed and radii positive, so the normal is the model's unless the
// mapping TurnsOver().
//
// Planes, cylinders, cones, spheres, tori, meshes, and turned, ruled and extruded surfaces keep
// their kind; an offset becomes its base's; all others come as their NURBS forms. The ranges are
// the kind's own, not the model's domain: that only chooses the half of a cone, the part of a torus
// that crosses its axis, and the stretch of a profile.
//
// Null for no surface, and for one whose curves or NURBS form don't convert.
#pragma once

#include <memory>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "geom/bridge/ConversionOptions.h"
#include "sources/util/Handles.h"

// With kRespaceKnots and kUVCurveMode, knots follow the poles' spacing and turned circles and lines
// are recognised as spheres and cones. Otherwise kRenewCurves leaves a NURBS surface's parameters
// alone. kUVCurveMode collapses its edges that are shorter than 0.002.
std::unique_ptr<CDtk3d_Surf> CDtk_SurfFromDtkSurface(const Dtk_SurfacePtr& surface,
                                                     ConversionOptions options = 0);

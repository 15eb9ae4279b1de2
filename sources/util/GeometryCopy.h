// Copies of geometry, whatever its class, and what makes a NURBS curve fit for use.
#pragma once

#include "sources/util/Handles.h"

Dtk_CurvePtr Dtk_CloneCurve(const Dtk_CurvePtr& curve);          // null for null
Dtk_SurfacePtr Dtk_CloneSurface(const Dtk_SurfacePtr& surface);  // null for null

// Cuts a curve that isn't clamped to the part where it is complete, and clamps it there. A curve
// that is cut loses its trim and keeps its closed flag. False when an open curve was clamped
// already.
bool Dtk_TrimNurbsCurveToDomain(Dtk_NurbsCurve& curve);
bool dtk_IsNurbsCurveValid(const Dtk_NurbsCurve& curve);  // finite points within the bounds

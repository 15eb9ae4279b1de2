// Copies of geometry, whatever its class.
#pragma once

#include "sources/util/Handles.h"

Dtk_CurvePtr Dtk_CloneCurve(const Dtk_CurvePtr& curve);          // null for null
Dtk_SurfacePtr Dtk_CloneSurface(const Dtk_SurfacePtr& surface);  // null for null

// The part of a curve between its outer knots that it is complete in, clamped at both ends.
int Dtk_TrimNurbsCurveToDomain(Dtk_NurbsCurve& curve);
bool dtk_IsNurbsCurveValid(const Dtk_NurbsCurve& curve);  // finite points within the bounds

// Exchanging u and v: of a surface, and of what lies in its parameter plane. That is a reflection,
// so normals and the sense of loops turn round.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

// For a plane or a NURBS surface a new one, whose point at (v, u) is the source's at (u, v). A
// plane keeps its domain. Any other surface comes back itself, unchanged.
Dtk_SurfacePtr Dtk_SwapSurfaceUV(const Dtk_SurfacePtr& surface);

// The curve with x and y exchanged, with the same parameters, trim and attribute set. Polylines,
// parametric and NURBS curves are changed in place and come back; for other kinds the answer is a
// new curve. dtkErrorNullPointer for null, and for a kind that would need a NURBS form and has
// none.
Dtk_Result<Dtk_CurvePtr> Dtk_SwapCurveUV(const Dtk_CurvePtr& curve);

inline Dtk_2dVector Dtk_SwapPointUV(const Dtk_2dVector& place) { return {place.v, place.u}; }

// The feet on surfaces that have a formula for them. Each function expects a problem on a surface
// of its kind, takes that at the offset along its normal, and fills all fields.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/projection/Dtk_PointProjSurf2.h"

// Takes (u, v, height) to the point so far above the plane's point at (u, v).
Dtk_transfo FrameOf(const Dtk_PlaneSurface& plane);

namespace Dtk_GeometricalTools {

int Project3DPointOnPlane(Dtk_PointProjSurf2& problem, double offset);
int Project3DPointOnCylinder(Dtk_PointProjSurf2& problem, double offset);
int Project3DPointOnCone(Dtk_PointProjSurf2& problem, double offset);
int Project3DPointOnSphere(Dtk_PointProjSurf2& problem, double offset);
int Project3DPointOnTore(Dtk_PointProjSurf2& problem, double offset);

}  // namespace Dtk_GeometricalTools

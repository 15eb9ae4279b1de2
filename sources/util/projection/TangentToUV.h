// The tangent of a curve on a surface in the surface's parameters.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

struct SurfaceTangents {
  Dtk_dir su, sv;
};

// (du, dv) with tangent = du Su + dv Sv. Where the two span no plane, the tangent must run along
// the one that is left; else zeros, with dtkWarningDegeneratePoint.
Dtk_Result<Dtk_2dVector> Dtk_Tang3Dto2D(const Dtk_dir& tangent, const SurfaceTangents& surface);

// The factor that makes the tangent of the derivative; 0 unless the two are parallel.
double Dtk_Tang3Dto2D_Degen(const Dtk_dir& tangent, const Dtk_dir& derivative);

// Projection onto a surface by Newton's method, from start values that a grid of samples gives.
// NURBS surfaces, extrusions and standard surfaces of revolution have such grids; other surfaces
// can be searched from the problem's seed only. The offset moves the surface along its normal.
#pragma once

#include "sources/util/projection/Dtk_PointProjSurf2ace_Ortho2.h"

namespace Dtk_GeometricalTools {

// From cheap to dear.
enum class ProjSurfStrategy {
  kClued,                 // the problem's seed
  kFastGridClamp,         // the nearest sample of a coarse grid; with kCheckDistance only
  kFastGridInterpole,     // between its samples
  kFastGridInterpoleOOR,  // the same, reaching beyond the domain
  kMultipleTest,          // every candidate of a fine grid
  kSlow,                  // the finest grid, and the second order
};

// The first strategy that converges answers. With a bit of kOnSurface its foot must also lie within
// the tolerance of the target; when none does, the nearest is a success all the same.
int Project3DPointOnUVSurface(Dtk_PointProjSurf2& problem, double offset);

// dtkWarningDegeneratePoint when the strategy doesn't apply or doesn't converge.
int RunProjSurfStrategy(Dtk_PointProjSurf2& problem, double offset, ProjSurfStrategy strategy);
int RunProjSurfMultipleTest(Dtk_PointProjSurf2& problem, double offset);

// One Newton search from the problem's place, which gets the best iterate. With an offset it is of
// the first order.
int SolveOrtho(Dtk_PointProjSurf2& problem, double offset, int divergenceStart, NewtonOrder order);

}  // namespace Dtk_GeometricalTools

// The plane from which points have the least sum of squared distances.
#pragma once

#include <span>

#include "cdtk/base/Coordinates.h"
#include "cdtk/base/Tolerances.h"

// The directions have length 1 and either sign; the points spread most along the first and least
// along the normal. Fewer than three points leave everything as it stands here.
struct CDtkTools_FittedPlane {
  Dtk_pnt centroid;
  Dtk_dir axis1, axis2, normal;
  double meanDistance = 0, maxDistance = kUnbounded;
};
CDtkTools_FittedPlane CDtkTools_FitPlaneToPoints(std::span<const Dtk_pnt> points);

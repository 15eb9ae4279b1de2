// What is asked of Dtk_UV3D_Convert::CollectCurveKnots and CollectSurfaceKnots.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

struct Dtk_KnotQuery {
  Dtk_Range range;  // in either order; knots on its ends count
  bool includeEnds = false;
  double minimumGap = 0;  // a value is taken when it lies more than this above the last one
};

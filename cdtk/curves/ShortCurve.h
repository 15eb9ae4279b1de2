// Telling short curves from others.
#pragma once

#include "cdtk/curves/CDtk3d_Curve.h"

// By GetLength. A curve whose ends are farther apart isn't measured, however long it is.
inline bool IsShorterThan(const CDtk3d_Curve& curve, double length) {
  return cdtk::Distance(curve.StartPoint(), curve.EndPoint()) < length &&
         curve.GetLength(cdtk::kCoarseTolerance) < length;
}

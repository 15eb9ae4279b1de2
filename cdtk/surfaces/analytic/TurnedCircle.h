// The frame of a sphere or torus that a circle sweeps along another.
#pragma once

#include <cmath>

#include "cdtk/curves/CDtk3d_Circle.h"

// On the path's axis, level with the profile's point. X points there when the path is whole, and
// else away from the middle of the swept part. A path is whole when its gap is nothing on the
// radius.
inline CDtk3d_Axis3 FrameOfTurn(const Dtk_pnt& onProfile, const CDtk3d_Circle& path,
                                double radius) {
  const Dtk_dir& axis = path.Position().Z;
  const Dtk_pnt origin = onProfile.ProjectOnLine({path.Centre(), axis});
  const double span = path.Range().Length();
  Dtk_dir x = onProfile - origin;
  if (std::abs(span - cdtk::kTwoPi) * radius > cdtk::kTolerance) x = -x.Rotate(axis, span / 2);
  return {origin, x, axis.CrossProduct(x)};
}

// A box in space. CDtk_Box has most of its operations, and says what holds for one that isn't
// valid.
#pragma once

#include <array>

#include "cdtk/base/CDtk_Box.h"

struct CDtk3d_Box : CDtk_Box<Dtk_pnt> {
  // Each leaves the smallest box around the images of the eight corners.
  void ScaleAxes(const Dtk_dir& factors);
  void ScaleInFrame(const Dtk_pnt::ScalingFrame& frame);
  void Rotate(const Dtk_Axis& axis, double angle);
  void Transform(const CDtk3d_Matrix& matrix);

  double Volume() const;
  // Round the side at min.y: (min.x, min.z), (max.x, min.z), (max.x, max.z), (min.x, max.z). Then
  // the same at max.y. All are the origin when the box isn't valid.
  std::array<Dtk_pnt, 8> GetCorners() const;
  bool ContainsZ(double z, double tolerance) const { return Spans(2, z, tolerance); }
};

/*
 * Turns and distorts a box by mapping its eight corners and boxing their images. The result has
 * its sides along the axes again, so it can grow with each step: a unit cube turned by 45 degrees
 * about z is 1.414 wide in x and y, and turning it back makes that 2, not 1.
 */
#include "cdtk/base/CDtk3d_Box.h"

#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

namespace {

CDtk3d_Box AroundImages(const CDtk3d_Box& box, const auto& image) {
  // The corners of a box that isn't valid are all the origin, and adding them would make a valid
  // box there.
  if (!box.valid) return box;
  CDtk3d_Box around;
  for (const Dtk_pnt& corner : box.GetCorners()) around.AddPoint(image(corner));
  return around;
}

}  // namespace

void CDtk3d_Box::ScaleAxes(const Dtk_dir& factors) {
  *this = AroundImages(*this, [&](const Dtk_pnt& p) { return cdtk::Stretched(p, factors); });
}

void CDtk3d_Box::ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) {
  *this = AroundImages(*this, [&](const Dtk_pnt& p) { return p.ScaleInFrame(frame); });
}

void CDtk3d_Box::Rotate(const Dtk_Axis& axis, double angle) {
  *this = AroundImages(*this, [&](const Dtk_pnt& p) { return p.RotateAroundAxis(axis, angle); });
}

void CDtk3d_Box::Transform(const CDtk3d_Matrix& matrix) {
  *this =
      AroundImages(*this, [&](const Dtk_pnt& p) { return p.MultiplyByMatrix3(matrix.Elements()); });
}

double CDtk3d_Box::Volume() const {
  const Dtk_dir size = max - min;
  return valid ? size.x * size.y * size.z : 0;
}

std::array<Dtk_pnt, 8> CDtk3d_Box::GetCorners() const {
  if (!valid) return {};
  return {{{min.x, min.y, min.z},
           {max.x, min.y, min.z},
           {max.x, min.y, max.z},
           {min.x, min.y, max.z},
           {min.x, max.y, min.z},
           {max.x, max.y, min.z},
           {max.x, max.y, max.z},
           {min.x, max.y, max.z}}};
}

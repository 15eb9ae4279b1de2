#include "sources/util/DrawingPmi/Dtk_Oriented2dBBox.h"

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace {

constexpr double kNoLength = 1e-10;

// One side of a box: moves its direction and makes its length that of the moved side.
void TransformSide(Dtk_dir& direction, double& length, const Dtk_transfo& transform) {
  const bool hasLength = std::abs(length) > kNoLength;
  direction = transform.TransformDir(hasLength ? direction * length : direction);
  const double moved = direction.Normalize();
  if (hasLength) length = moved;
}

void SetLength(Dtk_dir& direction, double& length, double newLength) {
  if (newLength < 0) direction.Reverse();
  length = newLength;
}

}  // namespace

Dtk_Oriented2dBBox Dtk_Oriented2dBBox::InPlane(const Dtk_Plane& plane, const Dtk_dir& x) {
  Dtk_Oriented2dBBox box{plane.point, x, plane.normal.CrossProduct(x)};
  box.x_local_vector.TryNormalize();
  box.y_local_vector.TryNormalize();
  return box;
}

// The codes run through the nine points as one reads: left to right, top to bottom.
void Dtk_Oriented2dBBox::PlaceAtAnchor(const Dtk_pnt& point, Dtk_anchor_type anchor) {
  const unsigned code = anchor <= DTK_ANCHOR_BOTTOM_RIGHT ? anchor : DTK_ANCHOR_BOTTOM_LEFT;
  const double right = 0.5 * (code % 3);
  const double up = 1 - 0.5 * (code / 3);
  bottom_left = point - right * x_length * x_local_vector - up * y_length * y_local_vector;
}

void Dtk_Oriented2dBBox::SetXLength(double length) { SetLength(x_local_vector, x_length, length); }
void Dtk_Oriented2dBBox::SetYLength(double length) { SetLength(y_local_vector, y_length, length); }

void Dtk_Oriented2dBBox::Transform(const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return;
  bottom_left = transform.TransformPoint(bottom_left);
  TransformSide(x_local_vector, x_length, transform);
  TransformSide(y_local_vector, y_length, transform);
}

/*
 * Moves, compares and writes the two placements, an axis and a frame. Points and directions take
 * different paths: an origin follows the whole motion, while a direction is only turned or
 * mirrored and ignores where the axis or plane lies. The axis passes its new values through its
 * constructor, which brings the direction back to length 1. The frame changes its members in
 * place, so each of its methods has to see to their lengths itself.
 */
#include "cdtk/base/CDtk3d_Axis.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/base/Tolerances.h"

namespace {

// Directions of length 1 need a tighter bound than lengths do: a difference of 0.001 times the
// tolerance grows to the whole tolerance 1000 units along the axis.
bool SameDirection(const Dtk_dir& a, const Dtk_dir& b, double lengthTolerance) {
  constexpr double kDirectionShare = 0.001;
  return a.IsEqual(b, kDirectionShare * lengthTolerance);
}

Dtk_dir MirrorImage(const Dtk_dir& direction, const Dtk_Plane& plane) {
  return Dtk_dir(direction.MirrorAboutDirection(plane.normal));
}

}  // namespace

// Axis

CDtk3d_Axis1 CDtk3d_Axis1::Reversed() const {
  CDtk3d_Axis1 reversed = *this;
  reversed.direction.Reverse();
  return reversed;
}

void CDtk3d_Axis1::Scale(const Dtk_pnt& centre, double factor) {
  origin = origin.ScaleAbout(centre, factor);
}

void CDtk3d_Axis1::Rotate(const Dtk_Axis& axis, double angle) {
  *this = {origin.RotateAroundAxis(axis, angle), direction.Rotate(axis.direction, angle)};
}

void CDtk3d_Axis1::Mirror(const Dtk_Plane& plane) {
  *this = {origin.MirrorAboutPlane(plane), MirrorImage(direction, plane)};
}

// The constructor normalizes the direction, so a matrix that doubles all lengths takes the origin
// (1, 2, 3) to (2, 4, 6) and leaves the direction (0, 0, 1) as it is.
void CDtk3d_Axis1::Transform(const CDtk3d_Matrix& matrix) {
  *this = {origin.MultiplyByMatrix3(matrix.Elements()),
           direction.MultiplyByMatrix3(matrix.Elements())};
}

void CDtk3d_Axis1::ScaleAxes(const Dtk_dir& factors) { origin = cdtk::Stretched(origin, factors); }

void CDtk3d_Axis1::ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) {
  origin = origin.ScaleInFrame(frame);
}

bool CDtk3d_Axis1::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* axis = other.As<CDtk3d_Axis1>();
  return axis && origin.IsEqual(axis->origin, tolerance) &&
         SameDirection(direction, axis->direction, tolerance);
}

void CDtk3d_Axis1::Write(CDtkTools_BrepFile& file, int) const {
  file.WritePnt(origin);
  file.WriteDir(direction);
}

// Frame

CDtk3d_Axis3::CDtk3d_Axis3(const Dtk_pnt& point, const Dtk_dir& x, const Dtk_dir& y)
    : origin(point), X(x.GetNormalized()), Y(y.GetNormalized()), Z(X.CrossProduct(Y)) {}

CDtk3d_Axis3::CDtk3d_Axis3(const Dtk_pnt& point, const Dtk_dir& z)
    : origin(point), Z(z.GetNormalized()) {
  // Members are initialized in the order X, Y, Z, so X can't be derived from Z in the list above
  // and is set here. Z x X, in this order, makes the frame right-handed.
  X = Z.AnyPerpendicular();
  Y = Z.CrossProduct(X);
}

// The z given must be square to the line towards pointOnX. Otherwise Y gets the sine of the angle
// between them as its length, such as 0.5 at 30 degrees.
CDtk3d_Axis3 CDtk3d_Axis3::TowardsPoint(const Dtk_pnt& point, const Dtk_pnt& pointOnX,
                                        const Dtk_dir& z) {
  CDtk3d_Axis3 frame;
  frame.origin = point;
  frame.X = (pointOnX - point).GetNormalized();
  frame.Z = z.GetNormalized();
  frame.Y = frame.Z.CrossProduct(frame.X);
  return frame;
}

std::optional<CDtk3d_Axis3> CDtk3d_Axis3::Through(const Dtk_pnt& point, const Dtk_pnt& pointOnX,
                                                  const Dtk_pnt& pointInPlane) {
  Dtk_dir x = pointOnX - point, inPlane = pointInPlane - point;
  // Normalize returns the length from before, so this turns away a point that coincides with the
  // first one.
  if (x.Normalize() < cdtk::kTolerance || inPlane.Normalize() < cdtk::kTolerance) {
    return std::nullopt;
  }
  const Dtk_dir z = x.CrossProduct(inPlane);
  // Both vectors have length 1 here, so the norm is the sine of the angle between them. The
  // negated comparison also rejects NaN. For (0, 0, 0), (2, 0, 0) and (3, 4, 0) z is (0, 0, 0.8),
  // and Y becomes (0, 1, 0).
  if (!(z.Norm() >= cdtk::kTolerance)) return std::nullopt;
  return TowardsPoint(point, pointOnX, z);
}

// The dot products undo FromLocal only while the axes have length 1 and are square to each other.
// A left-handed frame works too.
Dtk_dir CDtk3d_Axis3::ToLocal(const Dtk_pnt& point) const {
  const Dtk_dir v = point - origin;
  return {v.DotProduct(X), v.DotProduct(Y), v.DotProduct(Z)};
}

Dtk_pnt CDtk3d_Axis3::FromLocal(const Dtk_pnt& local) const {
  return origin + (local.x * X + local.y * Y + local.z * Z);
}

void CDtk3d_Axis3::Scale(const Dtk_pnt& centre, double factor) {
  origin = origin.ScaleAbout(centre, factor);
}

void CDtk3d_Axis3::Rotate(const Dtk_Axis& axis, double angle) {
  const CDtk3d_Matrix rotation = CDtk3d_Matrix::Rotation(axis.direction, angle);
  origin = origin.TransformAbout(axis.point, rotation.Elements());
  for (Dtk_dir* v : {&X, &Y, &Z}) *v = v->MultiplyByMatrix3(rotation.Elements());
}

void CDtk3d_Axis3::Mirror(const Dtk_Plane& plane) {
  origin = origin.MirrorAboutPlane(plane);
  // Z is mirrored like the others and not made anew from X and Y. In a plane square to Z, X and Y
  // stay and Z turns round, which leaves the frame left-handed.
  for (Dtk_dir* v : {&X, &Y, &Z}) *v = MirrorImage(*v, plane);
}

void CDtk3d_Axis3::Transform(const CDtk3d_Matrix& matrix) {
  origin = origin.MultiplyByMatrix3(matrix.Elements());
  for (Dtk_dir* v : {&X, &Y, &Z}) *v = v->RotateAndNormalize(matrix.Elements());
}

void CDtk3d_Axis3::ScaleAxes(const Dtk_dir& factors) { origin = cdtk::Stretched(origin, factors); }

void CDtk3d_Axis3::ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) {
  origin = origin.ScaleInFrame(frame);
}

// All three directions count: a right-handed and a left-handed frame can share X and Y and differ
// in Z alone.
bool CDtk3d_Axis3::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* frame = other.As<CDtk3d_Axis3>();
  return frame && origin.IsEqual(frame->origin, tolerance) &&
         SameDirection(X, frame->X, tolerance) && SameDirection(Y, frame->Y, tolerance) &&
         SameDirection(Z, frame->Z, tolerance);
}

void CDtk3d_Axis3::Write(CDtkTools_BrepFile& file, int) const {
  file.WritePnt(origin);
  for (const Dtk_dir& v : {X, Y, Z}) file.WriteDir(v);
}

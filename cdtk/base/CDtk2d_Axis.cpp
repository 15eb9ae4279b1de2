/*
 * Moves, compares and records placements of one direction or two. Moves treat the parts
 * differently: the origin follows the centre, while the directions can only turn. IsEqual first
 * checks the other object's kind, then hands over to IsSameAxis with default periods, so that one
 * comparison serves both.
 */
#include "cdtk/base/CDtk2d_Axis.h"

#include "cdtk/base/CDtkTools_BrepFile.h"

// Axis

bool CDtk2d_Axis1::IsSameAxis(const CDtk2d_Axis1& other, const Dtk_2ddir& periods,
                              double tolerance) const {
  return origin.IsEqualPeriodic(other.origin, periods, tolerance) &&
         direction.IsEqual(other.direction, tolerance);
}

void CDtk2d_Axis1::Scale(const Dtk_2dpnt& centre, double factor) {
  origin = origin.ScaleAbout(centre, factor);
}

void CDtk2d_Axis1::Rotate(const Dtk_2dpnt& centre, double angle) {
  origin = origin.RotateAbout(centre, angle);
  direction.Transform(CDtk2d_Matrix::Rotation(angle));
}

// Assigning through the constructor brings the direction back to length 1. A matrix that doubles
// takes origin (1, 2) to (2, 4) but leaves direction (1, 0) as it was.
void CDtk2d_Axis1::Transform(const CDtk2d_Matrix& matrix) {
  *this = {origin.Transformed(matrix), direction.Transformed(matrix)};
}

bool CDtk2d_Axis1::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  const auto* axis = other.As<CDtk2d_Axis1>();
  return axis && IsSameAxis(*axis, {}, tolerance);
}

void CDtk2d_Axis1::Write(CDtkTools_BrepFile& file, int) const {
  file.WritePnt2d(origin);
  file.WriteDir2d(direction);
}

// Frame

bool CDtk2d_Axis2::IsSameAxis(const CDtk2d_Axis2& other, const Dtk_2ddir& periods,
                              double tolerance) const {
  return origin.IsEqualPeriodic(other.origin, periods, tolerance) &&
         X.IsEqual(other.X, tolerance) && Y.IsEqual(other.Y, tolerance);
}

void CDtk2d_Axis2::Scale(const Dtk_2dpnt& centre, double factor) {
  origin = origin.ScaleAbout(centre, factor);
}

void CDtk2d_Axis2::Rotate(const Dtk_2dpnt& centre, double angle) {
  // One matrix turns the origin and both directions, so the frame keeps its hand and the angle
  // between X and Y.
  const CDtk2d_Matrix rotation = CDtk2d_Matrix::Rotation(angle);
  origin = origin.TransformAbout(centre, rotation);
  X.Transform(rotation);
  Y.Transform(rotation);
}

void CDtk2d_Axis2::Transform(const CDtk2d_Matrix& matrix) {
  *this = {origin.Transformed(matrix), X.Transformed(matrix), Y.Transformed(matrix)};
}

bool CDtk2d_Axis2::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  const auto* frame = other.As<CDtk2d_Axis2>();
  return frame && IsSameAxis(*frame, {}, tolerance);
}

void CDtk2d_Axis2::Write(CDtkTools_BrepFile& file, int) const {
  file.WritePnt2d(origin);
  file.WriteDir2d(X);
  file.WriteDir2d(Y);
}

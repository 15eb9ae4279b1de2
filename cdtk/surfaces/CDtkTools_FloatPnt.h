// A point or vector in single precision, of which the surfaces' sample grids are made.
//
// Operands in double precision are rounded first and the arithmetic is done in floats; only
// products with a matrix are formed in doubles. What returns a point leaves the object alone.
#pragma once

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

struct CDtkTools_FloatPnt {
  using Pnt = CDtkTools_FloatPnt;

  float x = 0, y = 0, z = 0;

  CDtkTools_FloatPnt() = default;
  CDtkTools_FloatPnt(float px, float py, float pz) : x(px), y(py), z(pz) {}
  explicit CDtkTools_FloatPnt(const Dtk_pnt& p)
      : x(static_cast<float>(p.x)), y(static_cast<float>(p.y)), z(static_cast<float>(p.z)) {}
  Dtk_pnt Widened() const { return {x, y, z}; }

  Pnt operator+(const Pnt& b) const { return {x + b.x, y + b.y, z + b.z}; }
  Pnt operator-(const Pnt& b) const { return {x - b.x, y - b.y, z - b.z}; }
  Pnt operator*(float k) const { return {x * k, y * k, z * k}; }
  Pnt operator-() const { return {-x, -y, -z}; }
  bool IsEqual(const Pnt& other, double tolerance) const;  // strictly, in each coordinate

  // As a vector

  float Dot(const Pnt& b) const { return x * b.x + y * b.y + z * b.z; }
  Pnt Cross(const Pnt& b) const {
    return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x};
  }
  Pnt Cross(const Dtk_dir& b) const { return Cross(Pnt(b)); }
  Pnt& operator^=(const Pnt& b) { return *this = Cross(b); }
  Pnt& operator^=(const Dtk_dir& b) { return *this = Cross(b); }
  static float TripleProduct(const Pnt& a, const Pnt& b, const Pnt& c) { return a.Dot(b.Cross(c)); }
  // From 0 to below 2 pi, right-handed about the axis; less than the tolerance beside 0 is 0.
  static float OrientedAngle(const Pnt& from, const Pnt& to, const Pnt& axis, float tolerance);
  float SquareLength() const { return Dot(*this); }
  float Length() const { return std::sqrt(SquareLength()); }
  float Normalize();  // returns the length; a zero vector stays
  [[nodiscard]] Pnt GetNormalized() const;
  [[nodiscard]] Pnt Perpendicular() const;  // of length 1

  // Moves. Normals have length 1; the point is a row to the matrix, "by rows" a column.

  [[nodiscard]] Pnt Translated(const Dtk_dir& vector) const { return *this + Pnt(vector); }
  [[nodiscard]] Pnt ScaledAbout(const Dtk_pnt& centre, double factor) const;
  [[nodiscard]] Pnt ScaledAxes(const Dtk_dir& factors) const;
  [[nodiscard]] Pnt ScaledInFrame(const Dtk_pnt::ScalingFrame& frame) const;
  [[nodiscard]] Pnt Transformed(const CDtk3d_Matrix& matrix) const;
  [[nodiscard]] Pnt TransformedByRows(const CDtk3d_Matrix& matrix) const;
  [[nodiscard]] Pnt TransformedAndNormalized(const CDtk3d_Matrix& matrix) const;
  [[nodiscard]] Pnt TransformedAbout(const Dtk_pnt& centre, const CDtk3d_Matrix& matrix) const;
  [[nodiscard]] Pnt RotatedAbout(const Dtk_Axis& axis, double angle) const;
  [[nodiscard]] Pnt MirroredAboutPlane(const Dtk_Plane& plane) const;

  void Translate(const Dtk_dir& vector) { *this = Translated(vector); }
  void ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) { *this = ScaledInFrame(frame); }
  void Transform(const CDtk3d_Matrix& matrix) { *this = Transformed(matrix); }
  void TransformByRows(const CDtk3d_Matrix& matrix) { *this = TransformedByRows(matrix); }
  float TransformAndNormalize(const CDtk3d_Matrix& matrix);  // returns the image's length
  void TransformAbout(const Dtk_pnt& centre, const CDtk3d_Matrix& matrix) {
    *this = TransformedAbout(centre, matrix);
  }
  void RotateAbout(const Dtk_Axis& axis, double angle) { *this = RotatedAbout(axis, angle); }
  void MirrorAboutPlane(const Dtk_Plane& plane) { *this = MirroredAboutPlane(plane); }
  void MirrorAboutDirection(const Dtk_dir& normal) { MirrorAboutPlane({{}, normal}); }

  // These return how far the point was from the plane, in lengths of the normal or the direction.
  // It stays when the direction runs along the plane.
  float ProjectOnPlane(const Pnt& planePoint, const Pnt& normal);
  float ProjectOnPlane(const Dtk_Plane& plane);
  float ProjectOnPlaneAlong(const Pnt& planePoint, const Pnt& normal, const Pnt& direction);

  struct ToSegment {
    float value = 0;
    float t = 0;  // of the foot, from 0 to 1; 0.5 on a segment that is a point
  };
  ToSegment SquaredDistanceToSegment(const Pnt& a, const Pnt& b) const;
  // For many points and one segment: along is b - a, square its SquareLength.
  ToSegment SquaredDistanceToSegment(const Pnt& a, const Pnt& along, float square) const;
  ToSegment DistanceToSegment(const Pnt& a, const Pnt& b) const;
};

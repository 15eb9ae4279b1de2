/*
 * Measures, projects and moves points held in floats. Matrix and frame moves widen the point, let
 * Dtk_pnt form the product and round the result, while moves about a centre subtract it in floats
 * first and add it back afterwards. Unit vectors come from Normalize, so a zero vector comes out
 * as zero rather than being divided by its length.
 */
#include "cdtk/surfaces/CDtkTools_FloatPnt.h"

#include <algorithm>
#include <numbers>

#include "cdtk/base/Tolerances.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

using Pnt = CDtkTools_FloatPnt;

bool Pnt::IsEqual(const Pnt& other, double tolerance) const {
  const Dtk_pnt apart = (*this - other).Widened();
  return std::max({std::abs(apart.x), std::abs(apart.y), std::abs(apart.z)}) < tolerance;
}

// Sine and cosine both carry the product of the two lengths, which atan2 cancels, so the vectors
// needn't be units. The axis only gives the sine its sign: a quarter turn against it comes out as
// -pi/2 and is returned as 3 pi/2.
float Pnt::OrientedAngle(const Pnt& from, const Pnt& to, const Pnt& axis, float tolerance) {
  const Pnt cross = from.Cross(to);
  const float sine = cross.Dot(axis) < 0 ? -cross.Length() : cross.Length();
  const float angle = std::atan2(sine, from.Dot(to));
  if (angle < -tolerance) return angle + 2 * std::numbers::pi_v<float>;
  return angle < tolerance ? 0 : angle;
}

float Pnt::Normalize() {
  const float length = Length();
  if (length > 0) *this = *this * (1 / length);
  return length;
}

Pnt Pnt::GetNormalized() const {
  Pnt unit = *this;
  unit.Normalize();
  return unit;
}

// Drops the smallest coordinate, then swaps the other two and negates one, so the result can't
// shrink to nothing unless the vector does. For (3, 1, 2) that gives (2, 0, -3) before
// normalizing, and the dot product is 6 - 6 = 0.
Pnt Pnt::Perpendicular() const {
  const float ax = std::abs(x), ay = std::abs(y), az = std::abs(z);
  if (std::min(ax, ay) > az) return Pnt(-y, x, 0).GetNormalized();
  return (ax > ay ? Pnt(z, 0, -x) : Pnt(0, -z, y)).GetNormalized();
}

Pnt Pnt::ScaledAbout(const Dtk_pnt& centre, double factor) const {
  return (*this - Pnt(centre)) * static_cast<float>(factor) + Pnt(centre);
}

Pnt Pnt::ScaledAxes(const Dtk_dir& factors) const {
  const Pnt by(factors);
  return {x * by.x, y * by.y, z * by.z};
}

Pnt Pnt::ScaledInFrame(const Dtk_pnt::ScalingFrame& frame) const {
  return Pnt(Widened().ScaleInFrame(frame));
}

Pnt Pnt::Transformed(const CDtk3d_Matrix& matrix) const {
  return Pnt(Widened().MultiplyByMatrix3(matrix.Elements()));
}

Pnt Pnt::TransformedByRows(const CDtk3d_Matrix& matrix) const {
  return Pnt(Widened().MultiplyByMatrix3Rows(matrix.Elements()));
}

Pnt Pnt::TransformedAndNormalized(const CDtk3d_Matrix& matrix) const {
  return Transformed(matrix).GetNormalized();
}

float Pnt::TransformAndNormalize(const CDtk3d_Matrix& matrix) {
  Transform(matrix);
  return Normalize();
}

Pnt Pnt::TransformedAbout(const Dtk_pnt& centre, const CDtk3d_Matrix& matrix) const {
  return (*this - Pnt(centre)).Transformed(matrix) + Pnt(centre);
}

Pnt Pnt::RotatedAbout(const Dtk_Axis& axis, double angle) const {
  return TransformedAbout(axis.point, CDtk3d_Matrix::Rotation(axis.direction, angle));
}

Pnt Pnt::MirroredAboutPlane(const Dtk_Plane& plane) const {
  const double height = (*this - Pnt(plane.point)).Dot(Pnt(plane.normal));
  return *this - Pnt(2 * height * plane.normal);
}

float Pnt::ProjectOnPlane(const Pnt& planePoint, const Pnt& normal) {
  const float height = Dot(normal) - planePoint.Dot(normal);
  *this = *this - normal * height;
  return height;
}

float Pnt::ProjectOnPlane(const Dtk_Plane& plane) {
  const Pnt normal(plane.normal);
  // The plane's level is formed in doubles and rounded once, unlike in the overload that takes a
  // float point.
  const float level = static_cast<float>(plane.normal.DotProduct(Dtk_dir(plane.point)));
  const float height = Dot(normal) - level;
  *this = *this - normal * height;
  return height;
}

float Pnt::ProjectOnPlaneAlong(const Pnt& planePoint, const Pnt& normal, const Pnt& direction) {
  const float slope = direction.Dot(normal), height = Dot(normal) - planePoint.Dot(normal);
  // A point already within the tolerance of the plane also stays and yields 0, so 0 doesn't tell
  // the two cases apart.
  if (double{std::min(std::abs(slope), std::abs(height))} < cdtk::kTolerance) return 0;
  const float travel = height / slope;
  *this = *this - direction * travel;
  return travel;
}

Pnt::ToSegment Pnt::SquaredDistanceToSegment(const Pnt& a, const Pnt& b) const {
  return SquaredDistanceToSegment(a, b - a, (b - a).SquareLength());
}

// The foot is clamped to the segment: for the point (1, 3, 0), a at the origin and along (4, 0,
// 0), t is 4 / 16 = 0.25 and the value 9.
Pnt::ToSegment Pnt::SquaredDistanceToSegment(const Pnt& a, const Pnt& along, float square) const {
  constexpr double kSquareOfAPoint = 1e-10;
  const float t = double{square} < kSquareOfAPoint
                      ? 0.5f
                      : std::clamp((*this - a).Dot(along) / square, 0.0f, 1.0f);
  return {(*this - a - along * t).SquareLength(), t};
}

Pnt::ToSegment Pnt::DistanceToSegment(const Pnt& a, const Pnt& b) const {
  const auto [square, t] = SquaredDistanceToSegment(a, b);
  return {std::sqrt(square), t};
}

/*
 * Makes unit vectors and measures angles so that rounding can't spoil them: cosines are clamped
 * before the inverse functions see them, and nearly parallel vectors are snapped to an exact
 * angle. The signed angle and the test for perpendicularity both build on AngleBetween.
 */
#include "include/tslib/IwVector3d.h"

using enum IwStatus;

namespace {

constexpr double kCosineOfNoAngle = 0.99999999999999;  // beyond it, only rounding is left

// A value such as 1.0000000000000002 would make acos return NaN. It is reported, and the nearest
// limit is used.
double ClampedToOne(double x, IwSite above, IwSite below) {
  if (x > 1) IwReportStatus(kError, above);
  if (x < -1) IwReportStatus(kError, below);
  return std::clamp(x, -1.0, 1.0);
}

}  // namespace

double IwACos(double x) {
  return std::acos(ClampedToOne(x, iw_site::kCosineAboveOne, iw_site::kCosineBelowMinusOne));
}

double IwASin(double x) {
  return std::asin(ClampedToOne(x, iw_site::kSineAboveOne, iw_site::kSineBelowMinusOne));
}

IwStatus IwVector3d::Unitize() {
  if (IsZero()) return IwReportStatus(kDegenerate);
  if (!IsUnit()) *this = *this / Length();
  return kSuccess;
}

IwResult<IwVector3d> IwVector3d::Unitized() const {
  IwVector3d unit = *this;
  const IwStatus status = unit.Unitize();
  return {status, unit};
}

IwResult<double> IwVector3d::AngleBetween(const IwVector3d& b) const {
  if (IsZero() || b.IsZero()) return {IwReportStatus(kDegenerate)};
  const double cosine = (*this / Length()).Dot(b / b.Length());
  // The arc cosine is so steep here that an error of 1e-14 already makes an angle of about 1.4e-7.
  // Snapping gives exactly 0 or pi, which callers compare with.
  return {kSuccess,
          IwACos(std::abs(cosine) > kCosineOfNoAngle ? std::copysign(1, cosine) : cosine)};
}

void IwVector3d::Dump() const { IwDumpFormatted(" [%16.16f,%16.16f,%16.16f] ", x, y, z); }

IwResult<double> IwSignedAngle(const IwVector3d& axis, const IwVector3d& a, const IwVector3d& b) {
  // The double product leaves the part of the vector across the axis. A vector along the axis has
  // none, and the angle is then 0 with success.
  const IwVector3d from = axis.CrossProduct(a).CrossProduct(axis);
  const IwVector3d to = axis.CrossProduct(b).CrossProduct(axis);
  if (from.IsZero() || to.IsZero()) return {kSuccess, 0};
  IwResult<double> angle = from.AngleBetween(to);
  if (IwTripleProduct(axis, from, to) < 0) angle.value = -angle.value;
  return angle;
}

bool IwAnglesNotPerpendicular(const IwVector3d& a, double toleranceA, const IwVector3d& b,
                              double toleranceB) {
  const IwResult<double> angle = a.AngleBetween(b);
  return angle && std::abs(*angle - kIwPi / 2) > toleranceA + toleranceB + kIwZeroAngle;
}

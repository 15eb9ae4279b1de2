/*
 * Builds elliptic and circular arcs from a placement, two radii and a range of angles in degrees,
 * and turns them into a spline record. The base class keeps this analytic data, while the methods
 * here supply what is special to an ellipse: its unit form, its record and the arithmetic of its
 * angles. A circle is an ellipse with equal radii that differs in its form, type, copy and dump.
 * The map from angles to the record's parameters is derived from the record and has to be rebuilt
 * to follow it.
 */
#include "sources/tslib/curves/IwEllipse.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr IwExtent1d kFullTurn{0, 360};
constexpr double kOnSeamFrom = 359.999999;  // an arc that starts beyond this starts at 0

}  // namespace

IwEllipse::IwEllipse(IwContext* context, const IwAxes& axes, IwExtent1d angles, double xRadius,
                     double yRadius, std::uint32_t dimension)
    : IwPlacedConic(context, axes, angles, {xRadius, yRadius}, dimension) {
  // Called here and not in the base's constructor, because virtual calls reach the overrides of
  // IwEllipse no earlier than this body.
  BuildFirstRecord(IwCurveForm::kEllipticArc);
}

IwResult<IwBSplinePtr> IwEllipse::CreateEllipse(IwContext* context,
                                                const IwAxis2Placement& placement, double xRadius,
                                                double yRadius) {
  return {kSuccess, IwNew<IwEllipse>(context, placement.GetAxes(), kFullTurn, xRadius, yRadius)};
}

IwResult<IwCurvePtr> IwEllipse::Copy(IwContext* context) const {
  return WithOwnRecord(IwNew<IwEllipse>(context, GetPlacement().GetAxes(), GetAnalyticInterval(),
                                        GetXSize(), GetYSize(), GetDimension()));
}

// The radii are compared relative to the larger one. An IwEllipse with equal radii passes too,
// without being an IwCircle.
bool IwEllipse::IsCircular() const {
  return std::abs(GetXSize() - GetYSize()) < IwZeroBeside(std::max(GetXSize(), GetYSize()));
}

IwCurveSample IwEllipse::UnitSample(double degrees) const {
  const double c = std::cos(IwRadians(degrees));
  const double s = std::sin(IwRadians(degrees));
  // The derivative is per degree, hence the factor of about 0.01745: at 90 the point is (0, 1) and
  // the derivative (-0.01745, 0).
  return {{c, s, 0}, IwRadians(1) * IwVector3d{-s, c, 0}};
}

IwResult<double> IwEllipse::GetParameterOfPoint(const IwVector3d& point) const {
  const auto [x, y] = ToUnit(point);
  // Written as a negation so that a NaN is refused as well.
  if (!(std::abs(x * x + y * y - 1) <= kOnConic)) return {kError};
  // A y that is mere rounding is set to 0; otherwise a point just below the X axis would get
  // nearly 360 instead of 0.
  return {kSuccess, IwDegreesOf({x, std::abs(y * GetYSize()) <= kIwZero ? 0 : y})};
}

gw_result<gw_curve> IwEllipse::MakeRecord(IwExtent1d angles) const {
  return gw_make_elliptic_arc(GetPlacement().GetAxes(), GetXSize(), GetYSize(),
                              {angles.min, angles.max}, gw_arc_degree::quadratic);
}

// The end is put behind the start by adding a turn: 350 and 20 give 350 to 380, and equal angles
// give a full turn. A start within rounding of 360 counts as 0, so that an end of 90 gives 0 to 90
// and not nearly a turn more.
IwExtent1d IwEllipse::IntervalBetween(double start, double end) const {
  if (start > kOnSeamFrom && end < start) start = 0;
  return {start, end > start ? end : end + 360};
}

IwExtent1d IwEllipse::Mirrored(IwExtent1d angles) const {
  // The ends change places so that the interval still rises: 30 to 90 becomes 270 to 330.
  return {360 - angles.max, 360 - angles.min};
}

IwStatus IwEllipse::FollowRecord() const { return m_angleMap.Build(*this, GetPlacement()); }

void IwEllipse::Dump() const {
  IwDumpFormatted("IwEllipse - Radius1 = %16.16f, Radius2 = %16.16f\n", GetXSize(), GetYSize());
  GetAnalyticInterval().Dump();
  GetPlacement().Dump();
  IwBSplineCurve::Dump();
}

IwCircle::IwCircle(IwContext* context, const IwAxes& axes, IwExtent1d angles, double radius,
                   std::uint32_t dimension)
    : IwEllipse(context, axes, angles, radius, radius, dimension) {
  // The constructor of IwEllipse has already set the elliptic form, so this has to come after it.
  SetForm(IwCurveForm::kCircularArc);
}

IwResult<IwBSplinePtr> IwCircle::CreateFullCircle(IwContext* context,
                                                  const IwAxis2Placement& placement,
                                                  double radius) {
  return {kSuccess, IwNew<IwCircle>(context, placement.GetAxes(), kFullTurn, radius)};
}

IwResult<IwCurvePtr> IwCircle::Copy(IwContext* context) const {
  return WithOwnRecord(IwNew<IwCircle>(context, GetPlacement().GetAxes(), GetAnalyticInterval(),
                                       GetXSize(), GetDimension()));
}

void IwCircle::Dump() const {
  IwDumpFormatted("IwCircle - Radius = %16.16f\n", GetXSize());
  IwEllipse::Dump();
}

// Small things that the curve classes share.
#pragma once

#include "include/tslib/IwBSplineCurve.h"

inline constexpr double kIwKink = IwRadians(1);  // tangents that differ by less join smoothly

// What counts as no distance beside a point, and as no difference in an interval.
inline double IwZeroAt(const IwVector3d& point) { return IwZeroBeside(point.LargestCoordinate()); }
inline double IwZeroIn(IwExtent1d i) { return IwZeroBeside(std::abs(i.min) + std::abs(i.max)); }
inline bool IwCovers(IwExtent1d outer, IwExtent1d inner, double tolerance) {
  return outer.min <= inner.min + tolerance && inner.max - tolerance <= outer.max;
}
inline bool IwAreSameIntervals(IwExtent1d a, IwExtent1d b) {
  return IwCovers(a, b, IwZeroIn(b)) && IwCovers(b, a, IwZeroIn(a));
}
inline double IwEndOf(IwExtent1d i, IwEnd end) { return end == IwEnd::kStart ? i.min : i.max; }

// The parameter after so many of the even steps; the last is the end itself.
inline double IwStepParameter(IwExtent1d interval, size_t step, size_t steps) {
  if (step >= steps) return steps == 0 ? interval.min : interval.max;
  return interval.Evaluate(static_cast<double>(step) / static_cast<double>(steps));
}

// The points at all of them.
IwResult<IwPolyline> IwSampleEvenly(const IwCurve& curve, IwExtent1d interval, size_t steps);

// The last of the rising knots that is nearer to t than the tolerance, or else t.
double IwSnapToKnot(std::span<const double> knots, double t, double tolerance);

// The interval's ends, and the curve's distinct knots between them.
std::vector<double> IwBreaksIn(const IwCurve& curve, IwExtent1d interval);

// So many even parameters, and then 2 * degree + 1 in each knot span. A span that meets a line or
// circle that often lies on it; even ones alone can miss every lobe of a wavy curve.
std::vector<double> IwShapeSamples(const IwCurve& curve, IwExtent1d interval, std::uint32_t even);

// The oriented box lies along the chord from the first point to the last, turned towards the hint.
IwCurveBoxes IwBoxesOfPoints(std::span<const IwVector3d> points,
                             const std::optional<IwVector3d>& hint, IwBoxKinds kinds);
inline IwVector3d IwBulgeOf(std::span<const IwVector3d> points) {
  return points.back() - points[points.size() / 2];
}

// The factor of a scale that is the same along all axes. Another is reported for the site.
std::optional<double> IwUniformScale(const IwVector3d& scale, IwSite site);

// From X towards Y, 0 to 360.
inline double IwDegreesOf(IwVector2d direction) {
  const double degrees = IwDegrees(std::atan2(direction.y, direction.x));
  return degrees < 0 ? degrees + 360 : degrees;
}
inline double IwDegreesAbout(const IwAxis2Placement& placement, const IwVector3d& point) {
  return IwDegreesOf(placement.MapPointToLocalUV(point));
}

// The motion of a turn; none for no angle or no axis.
std::optional<IwAxis2Placement> IwMotionOf(const IwTurn& turn);

// A solution on one curve, and one on two.
IwSolution IwSolutionOn(const IwCurve& curve, const IwPointOnCurve& place);
IwSolution IwSolutionOfPair(IwParameterPair parameters, double distance);
// Whether a closed form offers a point at this distance.
bool IwAnswersQuestion(double distance, const IwQuestion& question);
inline bool IwHasClosedForm(IwSolveMode mode) {
  return mode == IwSolveMode::kWithinTolerance || mode == IwSolveMode::kMinimum;
}

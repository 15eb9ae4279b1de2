/*
 * Places a circular arc by the foot of the point on the axis, lets the conic code turn it into
 * poles, and then completes the tables. The two entry points differ only in how a partial turn is
 * cut up.
 */
#include "cdtk/tools/CDtkTools_RevolutionArc.h"

#include <algorithm>

#include "cdtk/nurbs/ConicArcs.h"

namespace {

// Angles above a full turn count as whole too.
bool IsWholeTurn(double angle) { return angle > cdtk::kTwoPi - cdtk::kTolerance; }

// The arc of a point on the axis has no radius at all.
ConicArc<Dtk_pnt> ArcOf(const Dtk_pnt& point, const Dtk_Axis& axis, double angle) {
  const Dtk_pnt centre = point.ProjectOnLine(axis);
  const Dtk_dir radius = point - centre;
  // Without radius vectors every pole falls on the point itself.
  if (radius.Norm() <= cdtk::kTolerance) return {point, {}, {}, angle};
  // The second vector is a quarter turn ahead and as long as the first: about z, (2, 0, 0) gives
  // (0, 2, 0).
  return {centre, radius, axis.direction.CrossProduct(radius), angle};
}

std::optional<CDtk3d_NurbsData> TablesFrom(const Dtk_pnt& point, double angle,
                                           const std::optional<CDtk3d_NurbsShape>& shape) {
  if (!shape) return std::nullopt;
  CDtk3d_NurbsData data = shape->Tables();
  // Poles without a weight get 1.
  data.weights.resize(data.poles.size(), 1.0);
  // Rounding may have moved the ends, so the exact point is put back, and a whole turn closes
  // exactly.
  data.poles.front() = point;
  if (IsWholeTurn(angle)) data.poles.back() = point;
  return data;
}

}  // namespace

std::optional<CDtk3d_NurbsData> CDtkTools_RevolutionArc(const Dtk_pnt& point, const Dtk_Axis& axis,
                                                        double angle) {
  const ConicArc<Dtk_pnt> arc = ArcOf(point, axis, angle);
  if (IsWholeTurn(angle)) return TablesFrom(point, angle, WholeTurn(arc));
  if (arc.u.Norm() == 0) return std::nullopt;
  return TablesFrom(point, angle, SmoothArc(arc));
}

std::optional<CDtk3d_NurbsData> CDtkTools_RevolutionArcBySegments(const Dtk_pnt& point,
                                                                  const Dtk_Axis& axis,
                                                                  double angle) {
  // 4 * pi / 3 is 240 degrees, so two pieces cover at most about 120 degrees each.
  constexpr ArcPieces kPieces{.twoFrom = kWidestArcPiece, .threeFrom = 4 * cdtk::kPi / 3};
  const ConicArc<Dtk_pnt> arc = ArcOf(point, axis, angle);
  return TablesFrom(point, angle, IsWholeTurn(angle) ? WholeTurn(arc) : ArcInPieces(arc, kPieces));
}

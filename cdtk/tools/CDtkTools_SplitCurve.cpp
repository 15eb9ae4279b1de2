/*
 * Splits a curve at a point that lies inside it, with one method for each kind of curve. A shared
 * test first makes sure that the point is on the curve and away from its ends, and the splitting
 * helpers rely on that. An empty result means that nothing was split, and a periodic NURBS curve
 * can come back as a single piece.
 */
#include "cdtk/tools/CDtkTools_SplitCurve.h"

#include <algorithm>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace {

using cdtk::kTolerance;

// The cap keeps the range finite when the line has no end on that side.
std::unique_ptr<CDtk3d_Curve> Ray(const Dtk_pnt& from, const Dtk_dir& direction, double length) {
  auto ray = std::make_unique<CDtk3d_Line>(from, direction);
  ray->SetRange(0, std::min(length, kUnbounded));
  return ray;
}

// Both pieces start at the point, so the first runs against the line. A line from 0 to 10 split at
// 3 gives a ray of 3 backwards and one of 7 forwards.
CDtkTools_CurvePieces SplitLine(const CDtk3d_Line& line, const Dtk_pnt& point) {
  const double t = line.ParamOfPoint(point);
  return {Ray(point, -line.Direction(), t - line.Start()),
          Ray(point, line.Direction(), line.End() - t)};
}

// Both arcs keep the circle's Z, and with it the sense in which they turn.
CDtkTools_CurvePieces SplitCircle(const CDtk3d_Circle& circle, const Dtk_pnt& point) {
  const auto arc = [&](const Dtk_pnt& from, const Dtk_pnt& to) {
    return std::make_unique<CDtk3d_Circle>(
        CDtk3d_Circle::Arc{circle.Centre(), from, to, circle.Position().Z});
  };
  return {arc(circle.StartPoint(), point), arc(point, circle.EndPoint())};
}

// Each piece starts at parameter 0, and its phase makes up for the shift. A range from 1 to 3
// split at 2 gives two pieces from 0 to 1, with the phase moved on by 1 and by 2.
CDtkTools_CurvePieces SplitEllipse(const CDtk3d_Ellipse& ellipse, const Dtk_pnt& point) {
  const auto arc = [&](double from, double to) {
    auto piece = std::make_unique<CDtk3d_Ellipse>(
        ellipse.MinorRadius(), ellipse.MajorRadius(), ellipse.Centre(), ellipse.Position().X,
        ellipse.Position().Y, std::fmod(ellipse.Phase() + from, cdtk::kTwoPi));
    piece->SetOffset(ellipse.OffsetDistance(), ellipse.OffsetDirection());
    piece->SetRange(0, to - from);
    return piece;
  };
  const double t = ellipse.ParamOfPoint(point);
  return {arc(ellipse.Start(), t), arc(t, ellipse.End())};
}

// Both halves are given the point itself as their common end, as it may lie slightly off the
// curve.
CDtkTools_CurvePieces Halves(const CDtk3d_CNurbs& curve, const Dtk_pnt& point) {
  const double t = curve.ParamOfPoint(point);
  auto before = std::make_unique<CDtk3d_CNurbs>(curve);
  auto after = std::make_unique<CDtk3d_CNurbs>(curve);
  before->Restrict(curve.Start(), curve.StartPoint(), t, point);
  after->Restrict(t, point, curve.End(), curve.EndPoint());
  return {std::move(before), std::move(after)};
}

}  // namespace

// The ends are tested by distance as well as by parameter, because a small step in space can be a
// large one in the parameter.
bool CDtkTools_IsPointOnCurveInterior(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  if (curve.IsBounded() && ((point - curve.StartPoint()).Norm() < kTolerance ||
                            (point - curve.EndPoint()).Norm() < kTolerance))
    return false;
  // A NURBS curve accepts points from farther off than the other kinds.
  const double reach = curve.Kind() == CDtk3d_Kind::kCNurbs ? cdtk::kCoarseTolerance : kTolerance;
  const CDtk3d_Foot foot = curve.ProjectPoint(point, std::nullopt, kTolerance);
  return foot.found && foot.t > curve.Start() + kTolerance && foot.t < curve.End() - kTolerance &&
         (foot.P - point).Norm() < reach;
}

CDtkTools_CurvePieces CDtkTools_SplitCurveAtPoint(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  // This comes before the interior test, since a periodic curve has to be made non-periodic before
  // its ends mean anything.
  if (const auto* nurbs = curve.As<CDtk3d_CNurbs>())
    return CDtkTools_SplitNurbsAtPoint(*nurbs, point);
  if (!CDtkTools_IsPointOnCurveInterior(curve, point)) return {};
  if (const auto* line = curve.As<CDtk3d_Line>()) return SplitLine(*line, point);
  if (const auto* circle = curve.As<CDtk3d_Circle>()) return SplitCircle(*circle, point);
  if (const auto* ellipse = curve.As<CDtk3d_Ellipse>()) return SplitEllipse(*ellipse, point);
  return {};
}

CDtkTools_CurvePieces CDtkTools_SplitNurbsAtPoint(const CDtk3d_CNurbs& curve,
                                                  const Dtk_pnt& point) {
  if (!curve.IsPeriodic()) {
    if (!CDtkTools_IsPointOnCurveInterior(curve, point)) return {};
    return Halves(curve, point);
  }
  auto clamped = std::make_unique<CDtk3d_CNurbs>(curve);
  clamped->MakeNonPeriodic();
  // A point on the seam, or off the curve, gives the whole non-periodic curve as the first piece
  // alone.
  if (!CDtkTools_IsPointOnCurveInterior(*clamped, point)) return {std::move(clamped)};
  CDtkTools_CurvePieces pieces = Halves(*clamped, point);
  // Joining the second half to the first closes the old seam, so the one piece starts and ends at
  // the point. If they don't join, both halves are returned.
  if (auto whole = pieces.second->Join(*pieces.first)) return {std::move(whole)};
  return pieces;
}

// Curves on a cylinder, and its outline.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/StraightPCurves.h"

using namespace cdtk;

namespace {

// Onto that side of the seam, if the point lies on it.
Dtk_2dpnt SnappedToSeam(const CDtk3d_Cylinder& cylinder, const Dtk_2dpnt& uv, double side,
                        const Dtk_pnt& point, double precision) {
  constexpr double kNearSeam = 0.01;
  const Dtk_2dpnt onSeam{side, uv.y};
  // The remainder is taken to the nearest multiple of the period, so values just below a full turn
  // count as well: 62.825 with period 62.83 gives -0.005. The distance in space must agree too, as
  // a step of 0.01 in u may exceed the precision.
  const bool isOnSeam = std::abs(std::remainder(uv.x, cylinder.Range(kU).period)) < kNearSeam &&
                        Distance(cylinder.PointAt(onSeam), point) < precision;
  return isOnSeam ? onSeam : uv;
}

// Handles the two curves that are straight in (u, v): circles about the axis, with constant v, and
// bounded lines along it, with constant u. Null sends ProjectCurve to the generic projection.
std::unique_ptr<CDtk2d_Line> StraightPCurve(const CDtk3d_Cylinder& cylinder,
                                            const CDtk3d_Curve& curve, double precision) {
  const auto* line = curve.As<CDtk3d_Line>();
  const CDtk3d_Circle* circle = AsParallelOf(cylinder, curve, precision);
  const bool isGenerator =
      line && line->IsBounded() && line->IsParallelToAxis(cylinder.Axis(), precision);
  if (!circle && !isGenerator) return nullptr;

  PCurveEnds ends(cylinder, curve);
  // A circle that starts and ends on the seam has to span the period from 0, so its end goes to
  // the far side. A generator needs the same side for both ends.
  const double endSide = circle ? cylinder.Range(kU).period : 0;
  // Both ends of a tiny arc would go to the seam, one to each side, and it would become a turn.
  const double reach = std::min(precision, curve.GetLength(kCoarseTolerance) / 2);
  ends.start = SnappedToSeam(cylinder, ends.start, 0, curve.StartPoint(), reach);
  ends.end = SnappedToSeam(cylinder, ends.end, endSide, curve.EndPoint(), reach);
  if (circle) {
    ends.FollowCircle(kU, *circle);
    ends.Level(kV);
  } else {
    ends.MeetAcrossSeam(kU);
    ends.Level(kU);
  }
  // Closed curves are taken without the check of the line against the curve.
  return curve.IsClosed() || ends.AreOnCurve(precision) ? ends.MakeLine() : nullptr;
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_Cylinder::IsoCurve(Along fixed, double value, double from,
                                                        double to) const {
  return fixed == kU ? StraightIsoCurve(kU, value, from, to) : Parallel(kV, value, from, to);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Cylinder::ProjectCurve(const CDtk3d_Curve& curve,
                                                            double tolerance,
                                                            double precision) const {
  if (auto line = StraightPCurve(*this, curve, precision)) return line;
  return ProjectCurveGeneric(curve, tolerance, precision);
}

CDtk3d_Cylinder::Curves CDtk3d_Cylinder::Outline(const Dtk_Plane& plane, bool keepRange,
                                                 double tolerance) const {
  const auto& [u, v] = m_ranges;
  Curves outline;
  Dtk_dir aside = m_position.Z.CrossProduct(plane.normal);
  // Before it is normalised, the vector's length is the sine of the angle between axis and view.
  // Near zero the cylinder is seen along its axis and no sideways direction exists, so a circle is
  // returned.
  if (aside.Normalize() * Reach(tolerance) < tolerance) {
    // The outline circle runs by angle, so the lengths in u are divided by the carrier's radius,
    // not by the total one.
    const Dtk_Range angles{u.min / m_radius, u.max / m_radius};
    outline.push_back(
        OutlineCircle(plane, TotalRadius(), keepRange ? std::optional(angles) : std::nullopt));
    return outline;
  }
  const Dtk_pnt middle = m_position.origin.ProjectOnPlane(plane).point;
  for (const double side : {TotalRadius(), -TotalRadius()}) {
    outline.push_back(
        std::make_unique<CDtk3d_Line>(middle + side * aside, plane.normal.CrossProduct(aside)));
    if (keepRange) outline.back()->SetRange(v.min, v.max);
  }
  return outline;
}

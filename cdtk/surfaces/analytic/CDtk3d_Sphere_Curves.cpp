// Curves on a sphere, and its outline.
#include <cmath>
#include <utility>

#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/StraightPCurves.h"

using namespace cdtk;

namespace {

// The middle tells the longitude, since the ends may be poles.
std::unique_ptr<CDtk2d_Line> MeridianPCurve(const CDtk3d_Sphere& sphere, const CDtk3d_Circle& arc,
                                            double precision) {
  // The two ends are inverted first, and Level then overwrites both longitudes, so whatever v a
  // pole was given is dropped.
  PCurveEnds ends(sphere, arc);
  ends.Level(kV, sphere.ParamOfPoint(arc.GetMidPoint()).y);
  // An arc that runs over a pole has its ends half a turn apart in v. One of them then misses the
  // levelled line, and the result is null.
  return ends.AreOnCurve(precision) ? ends.MakeLine() : nullptr;
}

std::unique_ptr<CDtk2d_Line> ParallelPCurve(const CDtk3d_Sphere& sphere,
                                            const CDtk3d_Circle& circle, double precision) {
  PCurveEnds ends(sphere, circle);
  ends.Level(kU, ends.start.x);
  ends.FollowCircle(kV, circle);
  if (circle.IsClosed()) return ends.MakeLine();
  // An arc that ends on the seam may by now lie below zero: one from 5 to 0 reads -1.28 to 0, and
  // this makes it 5 to 6.28.
  ends.LiftEndAboveZero(kV, precision);
  return ends.AreOnCurve(precision) ? ends.MakeLine() : nullptr;
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_Sphere::IsoCurve(Along fixed, double value, double from,
                                                      double to) const {
  return fixed == kU ? Parallel(kU, value, from, to) : Meridian(Centre(), value, from, to);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Sphere::ProjectCurve(const CDtk3d_Curve& curve,
                                                          double tolerance,
                                                          double precision) const {
  const auto* circle = curve.As<CDtk3d_Circle>();
  if (!circle) return ProjectCurveGeneric(curve, tolerance, precision);
  if (std::abs(circle->Radius()) < precision) return nullptr;

  std::unique_ptr<CDtk2d_Curve> line;
  // The cosine between the two axes is multiplied by the radius so that precision is compared with
  // a length and not with an angle.
  if (std::abs(circle->Position().Z.DotProduct(m_position.Z) * TotalRadius()) < precision) {
    // One that passes beside the poles must not be taken for a meridian after all.
    if (Distance(circle->Centre(), Centre()) > precision)
      return ProjectCurveGeneric(curve, tolerance, kTolerance);
    if (circle->IsClosed()) return nullptr;
    line = MeridianPCurve(*this, *circle, precision);
  } else if (circle->IsAxisAlong(m_position.Z, precision)) {
    line = ParallelPCurve(*this, *circle, precision);
  }
  // A helper gives null when its line fails to meet the arc's ends. The generic projection then
  // takes over, as it does for circles that lie askew.
  return line ? std::move(line) : ProjectCurveGeneric(curve, tolerance, precision);
}

CDtk3d_Sphere::Curves CDtk3d_Sphere::Outline(const Dtk_Plane& plane, bool keepRange,
                                             double tolerance) const {
  const double radius = std::abs(TotalRadius());
  Curves outline;
  if (radius < tolerance) return outline;
  const auto isSeenAlong = [&](const Dtk_dir& axis) {
    return CrossNorm(plane.normal, axis) * radius < tolerance;
  };
  if (isSeenAlong(m_position.Z)) {
    // A negative total radius puts a point opposite its v: at -2, v = 0 lies at the angle pi of
    // the circle of radius 2.
    const double halfTurn = TotalRadius() < 0 ? kPi : 0;
    const Dtk_Range angles{Range(kV).min + halfTurn, Range(kV).max + halfTurn};
    outline.push_back(
        OutlineCircle(plane, radius, keepRange ? std::optional(angles) : std::nullopt));
    return outline;
  }
  const Dtk_pnt centre = Centre().ProjectOnPlane(plane).point;
  // The view along Z has returned above, so only X and Y are tried before an arbitrary direction.
  // The circle is whole here even if keepRange is set.
  const Dtk_dir x = isSeenAlong(m_position.X)   ? m_position.Y
                    : isSeenAlong(m_position.Y) ? m_position.Z
                                                : plane.normal.AnyPerpendicular();
  outline.push_back(
      std::make_unique<CDtk3d_Circle>(radius, centre, x, plane.normal.CrossProduct(x)));
  return outline;
}

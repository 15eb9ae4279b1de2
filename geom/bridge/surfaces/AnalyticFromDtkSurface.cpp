#include "geom/bridge/surfaces/AnalyticFromDtkSurface.h"

#include <cmath>
#include <utility>

#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "geom/bridge/surfaces/AxisSides.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"

namespace {

using namespace cdtk;
using SurfPtr = std::unique_ptr<CDtk3d_Surf>;

// The model's frame made right-handed, and the sense in which the model's angle turns in it.
struct Placement {
  explicit Placement(const Dtk_RevolutionFrame& frame)
      : position(frame.origin, frame.x, frame.axis.CrossProduct(frame.x)),
        leftHanded(!frame.IsRightHanded()) {}

  double Sense() const { return leftHanded ? -1 : 1; }

  CDtk3d_Axis3 position;
  bool leftHanded;
};

// In it a negative radius is a positive one.
Dtk_RevolutionFrame Opposite(const Dtk_RevolutionFrame& frame) {
  return {frame.origin, -frame.axis, -frame.x, -frame.y};
}

template <class Surface>
SurfPtr Mapped(Surface surface, const CDtk_ParamMapping& mapping) {
  surface.SetParamTransform(mapping);
  return std::make_unique<Surface>(std::move(surface));
}

SurfPtr MakeCylinder(Dtk_RevolutionFrame frame, double radius) {
  if (radius < 0) frame = {frame.origin, frame.axis, -frame.x, -frame.y};
  const Placement placement(frame);
  CDtk3d_Cylinder cylinder(std::abs(radius), placement.position);
  cylinder.SetRange(kV, -kFarEnd, kFarEnd);
  return Mapped(cylinder, {.scale = {placement.Sense() * cylinder.Radius(), frame.axis.Norm()},
                           .leftHanded = placement.leftHanded});
}

// Whether the face lies where major + minor cos v is negative. The minor radius is positive. The
// middle of its range tells that; the start only does for a whole turn, which has no middle.
bool LiesAcrossAxis(const Dtk_TorusRadii& radii, const Dtk_Range& v) {
  if (radii.minor - kTolerance <= std::abs(radii.major)) return radii.major < -kTolerance;
  if (std::abs(radii.major) <= kTolerance) return false;
  if (!IsWholeTurn(v)) return radii.major + radii.minor * std::cos((v.start + v.end) / 2) < 0;
  const double crossing = std::acos(-radii.major / radii.minor);
  return crossing + kTolerance < v.start && v.start < kTwoPi - crossing - kTolerance;
}

}  // namespace

SurfPtr CDtk_PlanFromDtkSurface(const Dtk_PlaneSurface& plane) {
  const auto speedOf = [](const Dtk_dir& v) { return v.Norm() < kTolerance ? 1 : v.Norm(); };
  const Dtk_dir &u = plane.GetUDirection(), &v = plane.GetVDirection();
  const Dtk_dir x = u.Norm() < kTolerance ? plane.GetNormal().AnyPerpendicular() : u;
  CDtk3d_Plan result({plane.GetOrigin(), x, plane.GetNormal().CrossProduct(x)});
  for (const Along along : kBothDirections) result.SetRange(along, -kFarEnd, kFarEnd);
  const bool leftHanded = v.Norm() > kTolerance && v.DotProduct(result.Position().Y) < 0;
  return Mapped(result, {.scale = {speedOf(u), leftHanded ? -speedOf(v) : speedOf(v)},
                         .leftHanded = leftHanded});
}

SurfPtr CDtk_CylinderFromDtkSurface(const Dtk_CylindricalSurface& cylinder) {
  return MakeCylinder(cylinder.GetFrame(), cylinder.GetRadius());
}

SurfPtr CDtk_ConeFromDtkSurface(const Dtk_ConicalSurface& cone) {
  constexpr double kNoAngle = 1e-8;
  if (std::abs(cone.GetSemiAngle()) < kNoAngle)
    return MakeCylinder(cone.GetFrame(), cone.GetRadius());
  const double halfAngle = std::remainder(cone.GetSemiAngle(), kPi);
  const double widening = cone.LengthOfV() * std::sin(cone.GetSemiAngle());
  const double rise = cone.LengthOfV() * std::cos(cone.GetSemiAngle());
  const Dtk_Domain domain = cone.GetDomain();
  const Placement placement(cone.GetFrame());
  CDtk_ParamMapping mapping{.scale = {placement.Sense(), rise}, .leftHanded = placement.leftHanded};
  if (cone.GetRadius() + widening * (domain.vMin + domain.vMax) / 2 >= 0)
    return Mapped(CDtk3d_Cone(halfAngle, placement.position, cone.GetRadius()), mapping);

  const CDtk3d_Axis3& frame = placement.position;
  mapping.offset.y = cone.GetRadius() / widening;
  mapping.scale.Reverse();
  const Dtk_pnt apex = frame.origin - mapping.offset.y * rise * frame.Z;
  return Mapped(CDtk3d_Cone(halfAngle, {apex, -frame.X, frame.Y}, 0.0), mapping);
}

SurfPtr CDtk_SphereFromDtkSurface(const Dtk_SphericalSurface& sphere) {
  const double radius = sphere.GetRadius();
  const Placement placement(radius < 0 ? Opposite(sphere.GetFrame()) : sphere.GetFrame());
  return Mapped(
      CDtk3d_Sphere(std::abs(radius), placement.position),
      {.swap = true, .scale = {-1, placement.Sense()}, .leftHanded = placement.leftHanded});
}

SurfPtr CDtk_TorusFromDtkSurface(const Dtk_ToroidalSurface& torus) {
  const bool isInsideOut = torus.GetMinorRadius() < 0;
  const Placement placement(isInsideOut ? Opposite(torus.GetFrame()) : torus.GetFrame());
  Dtk_TorusRadii radii{isInsideOut ? -torus.GetMajorRadius() : torus.GetMajorRadius(),
                       std::abs(torus.GetMinorRadius())};
  const Dtk_Range v = RangeOf(torus.GetDomain(), kV);
  const double major = std::abs(radii.major);
  if (TouchesAxis({major - radii.minor, major, radii.major < 0 ? 0 : kPi, v}))
    radii.major = std::copysign(radii.minor, radii.major);
  const bool isAcross = LiesAcrossAxis(radii, v);
  const CDtk3d_Torus result(radii.minor, isAcross ? -radii.major : radii.major, placement.position);

  const double phase = result.Phase();
  const double sense = isAcross ? 1 : -1;
  Dtk_2ddir offset = isAcross ? Dtk_2ddir(-kPi - phase, kPi)
                              : Dtk_2ddir(phase > -kTolerance ? phase - kTwoPi : phase, 0);
  // Nobody moves parameters by a turn where the tube ends on the axis.
  if (!result.Range(kU).IsPeriodic() && !IsWholeTurn(v)) {
    const double middle = sense * ((v.start + v.end) / 2 + offset.x);
    offset.x -= sense * kTwoPi * std::floor(middle / kTwoPi);
  }
  return Mapped(result, {.swap = true,
                         .offset = offset,
                         .scale = {sense, placement.Sense()},
                         .leftHanded = placement.leftHanded});
}

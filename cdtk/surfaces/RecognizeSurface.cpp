// Each kind of surface suggests a shape from a few of its curves; points all over the surface then
// confirm it.
#include "cdtk/surfaces/RecognizeSurface.h"

#include <algorithm>

#include "cdtk/surfaces/ParamMapCheck.h"
#include "cdtk/surfaces/SuggestedShapes.h"
#include "cdtk/surfaces/nurbs/GrevilleParam.h"

using namespace cdtk;

namespace {

constexpr double kAlongWorldAxis = 1e-5;

std::vector<double> PlacesToCheck(const CDtk3d_Surf& surface, Along along) {
  std::vector<double> places;
  if (const auto* nurbs = surface.As<CDtk3d_SNurbs>()) places = GrevilleParamsInUse(*nurbs, along);
  for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0})
    places.push_back(ParamAtShare(surface.Range(along), share));
  return places;
}

// `miss(radius, height)` is the distance of the shape from a point in its frame.
bool LiesOn(const CDtk3d_Surf& surface, const CDtk3d_Axis3& frame, double tolerance,
            const auto& miss) {
  const std::vector<double> vs = PlacesToCheck(surface, kV);
  for (const double u : PlacesToCheck(surface, kU)) {
    for (const double v : vs) {
      const Dtk_dir way = surface.PointAt({u, v}) - frame.origin;
      if (!(std::abs(miss(CrossNorm(way, frame.Z), way.DotProduct(frame.Z))) <= 2 * tolerance))
        return false;
    }
  }
  return true;
}

// On the world's axes, unless that turn takes a large surface off the shape. None when the surface
// doesn't lie on it anyway.
std::optional<CDtk3d_Axis3> ConfirmedFrame(const CDtk3d_Surf& surface, const CDtk3d_Axis3& frame,
                                           double angle, double tolerance, const auto& miss) {
  if (!LiesOn(surface, frame, tolerance, miss)) return std::nullopt;
  const CDtk3d_Axis3 snapped = CDtkTools_SnapFrameToAxes(frame, angle, tolerance);
  if (LiesOn(surface, snapped, tolerance, miss)) return snapped;
  return CDtkTools_SnapFrameToAxes(frame, 0, tolerance);
}

std::optional<CDtk3d_Recognized> Confirmed(const CDtk3d_Surf& surface,
                                           std::optional<CDtk3d_Recognized> shape, double angle,
                                           double tolerance, const auto& miss) {
  const auto frame =
      shape ? ConfirmedFrame(surface, shape->frame, angle, tolerance, miss) : std::nullopt;
  if (!frame) return std::nullopt;
  shape->frame = *frame;
  return shape;
}

std::optional<Dtk_dir> WorldAxisAlong(const Dtk_dir& direction, double tolerance) {
  for (const Dtk_dir& axis : {Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0), Dtk_dir(0, 0, 1)}) {
    if (CrossNorm(direction, axis) < tolerance)
      return direction.DotProduct(axis) > 0 ? axis : -axis;
  }
  return std::nullopt;
}

}  // namespace

CDtk3d_Axis3 CDtkTools_SnapFrameToAxes(CDtk3d_Axis3 frame, double angleTolerance,
                                       double distanceTolerance) {
  if (const auto z = WorldAxisAlong(frame.Z, angleTolerance)) {
    frame.Z = *z;
    frame.X =
        WorldAxisAlong(frame.X, angleTolerance).value_or(frame.Y.CrossProduct(*z).GetNormalized());
    frame.Y = z->CrossProduct(frame.X);
  }
  const double height = Dtk_dir(frame.origin).DotProduct(frame.Z);
  if (std::abs(height) < distanceTolerance) frame.origin -= height * frame.Z;
  return frame;
}

std::optional<CDtk3d_Axis3> CDtk3d_Surf::IsPlanar(double tolerance) const {
  const std::optional<CDtk3d_Axis3> frame = SuggestedPlane(*this, tolerance);
  const auto miss = [](double, double height) { return height; };
  return frame ? ConfirmedFrame(*this, *frame, kAlongWorldAxis, tolerance, miss) : std::nullopt;
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsCylindrical(double tolerance) const {
  const std::optional<CDtk3d_Recognized> shape = SuggestedCylinder(*this, tolerance);
  const auto miss = [&](double radius, double) { return radius - shape->radius; };
  return Confirmed(*this, shape, kAlongWorldAxis, tolerance, miss);
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsConical(double tolerance) const {
  const std::optional<CDtk3d_Recognized> shape = SuggestedCone(*this, tolerance);
  const auto miss = [&](double radius, double height) {
    return radius * std::cos(shape->halfAngle) - std::abs(height) * std::sin(shape->halfAngle);
  };
  return Confirmed(*this, shape, kAlongWorldAxis, tolerance, miss);
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsSphericalOrToroidal(double tolerance) const {
  constexpr double kWidest = 0.001, kWidestAngle = 1e-4;
  tolerance = std::min(tolerance, kWidest);
  std::optional<CDtk3d_Recognized> shape = SuggestedSphereOrTorus(*this, tolerance);
  if (!shape) return std::nullopt;
  const auto miss = [radii = *shape](double radius, double height) {
    const auto fromTube = [&](double across) {
      return std::abs(std::hypot(across - radii.majorRadius, height) - radii.radius);
    };
    return std::min(fromTube(radius), fromTube(-radius));
  };
  const double size = std::max(std::abs(shape->majorRadius), shape->radius);
  const double angle =
      Kind() == CDtk3d_Kind::kSNurbs ? std::min(kWidest / size, kWidestAngle) : kWidestAngle;
  shape = Confirmed(*this, shape, angle, tolerance, miss);
  if (!shape) return std::nullopt;

  // A shape that all but rests on a plane through the world's origin does so.
  CDtk3d_Axis3& frame = shape->frame;
  const double height = Dtk_dir(frame.origin).DotProduct(frame.Z);
  if (std::abs(std::abs(height) - shape->radius) < tolerance)
    frame.origin += (std::copysign(shape->radius, height) - height) * frame.Z;
  return shape;
}

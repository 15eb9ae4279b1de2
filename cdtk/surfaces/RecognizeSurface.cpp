// Each kind of surface suggests a shape from a few of its curves; points all over the surface then
// confirm it.
#include "cdtk/surfaces/RecognizeSurface.h"

#include <algorithm>

#include "cdtk/surfaces/ParamMapCheck.h"
#include "cdtk/surfaces/SuggestedShapes.h"

using namespace cdtk;

namespace {

constexpr double kAlongWorldAxis = 1e-5;

// `miss(radius, height)` is the distance of the shape from a point in its frame.
bool LiesOn(const CDtk3d_Surf& surface, const CDtk3d_Axis3& frame, double tolerance,
            const auto& miss) {
  constexpr std::array kShares{0.0, 0.25, 0.5, 0.75, 1.0};
  for (const double u : kShares) {
    for (const double v : kShares) {
      const Dtk_dir way = surface.PointAt(ParamsAtShares(surface, u, v)) - frame.origin;
      if (!(std::abs(miss(CrossNorm(way, frame.Z), way.DotProduct(frame.Z))) <= 2 * tolerance))
        return false;
    }
  }
  return true;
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
  if (!frame || !LiesOn(*this, *frame, tolerance, [](double, double height) { return height; }))
    return std::nullopt;
  return CDtkTools_SnapFrameToAxes(*frame, kAlongWorldAxis, tolerance);
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsCylindrical(double tolerance) const {
  std::optional<CDtk3d_Recognized> shape = SuggestedCylinder(*this, tolerance);
  const auto miss = [&](double radius, double) { return radius - shape->radius; };
  if (!shape || !LiesOn(*this, shape->frame, tolerance, miss)) return std::nullopt;
  shape->frame = CDtkTools_SnapFrameToAxes(shape->frame, kAlongWorldAxis, tolerance);
  return shape;
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsConical(double tolerance) const {
  std::optional<CDtk3d_Recognized> shape = SuggestedCone(*this, tolerance);
  const auto miss = [&](double radius, double height) {
    return radius * std::cos(shape->halfAngle) - std::abs(height) * std::sin(shape->halfAngle);
  };
  if (!shape || !LiesOn(*this, shape->frame, tolerance, miss)) return std::nullopt;
  shape->frame = CDtkTools_SnapFrameToAxes(shape->frame, kAlongWorldAxis, tolerance);
  return shape;
}

std::optional<CDtk3d_Recognized> CDtk3d_Surf::IsSphericalOrToroidal(double tolerance) const {
  constexpr double kWidest = 0.001, kWidestAngle = 1e-4;
  tolerance = std::min(tolerance, kWidest);
  std::optional<CDtk3d_Recognized> shape = SuggestedSphereOrTorus(*this, tolerance);
  const auto miss = [&](double radius, double height) {
    const auto fromTube = [&](double across) {
      return std::abs(std::hypot(across - shape->majorRadius, height) - shape->radius);
    };
    return std::min(fromTube(radius), fromTube(-radius));
  };
  if (!shape || !LiesOn(*this, shape->frame, tolerance, miss)) return std::nullopt;

  const double size = std::max(std::abs(shape->majorRadius), shape->radius);
  const double angle =
      Kind() == CDtk3d_Kind::kSNurbs ? std::min(kWidest / size, kWidestAngle) : kWidestAngle;
  CDtk3d_Axis3& frame = shape->frame = CDtkTools_SnapFrameToAxes(shape->frame, angle, tolerance);
  // A shape that all but rests on a plane through the world's origin does so.
  const double height = Dtk_dir(frame.origin).DotProduct(frame.Z);
  if (std::abs(std::abs(height) - shape->radius) < tolerance)
    frame.origin += (std::copysign(shape->radius, height) - height) * frame.Z;
  return shape;
}

/*
 * Fits the surface's ranges to the face, then asks the surface whether it is a plane, cylinder,
 * cone, sphere or torus, in that order, and takes the first match. The match gets a generous first
 * range and goes to ReplaceSurface, which moves the face over to it. Where nothing matches, a
 * surface of revolution may still get a shorter profile by the same route. Until ReplaceSurface is
 * called, the face keeps its old surface object.
 */
#include "cdtk/loops/SurfaceRecognition.h"

#include <algorithm>

#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/SurfaceReplacement.h"
#include "cdtk/surfaces/RecognizeSurface.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"

namespace {

using SurfacePtr = std::shared_ptr<CDtk3d_Surf>;

// How far a surface without ends goes at first, in diagonals of the old one.
constexpr double kReach = 1.5;

SurfacePtr MakePlane(const CDtk3d_Axis3& frame, double reach) {
  auto plane = std::make_shared<CDtk3d_Plan>(frame);
  for (const Along along : kBothDirections) plane->SetRange(along, -reach, reach);
  return plane;
}

SurfacePtr MakeCylinder(const CDtk3d_Recognized& found, double reach) {
  auto cylinder = std::make_shared<CDtk3d_Cylinder>(found.radius, found.frame);
  cylinder->SetRange(kV, -reach, reach);
  return cylinder;
}

SurfacePtr MakeCone(const CDtk3d_Recognized& found, double reach) {
  constexpr double kApexRadius = 0;  // with it, the start of v is marked as a point
  auto cone = std::make_shared<CDtk3d_Cone>(found.halfAngle, found.frame, kApexRadius);
  // v counts from the apex, where the radius is 0, so the cone opens to one side.
  cone->SetRange(kV, 0, reach);
  return cone;
}

SurfacePtr MakeSphereOrTorus(const CDtk3d_Recognized& found) {
  if (found.majorRadius == 0) return std::make_shared<CDtk3d_Sphere>(found.radius, found.frame);
  auto torus = std::make_shared<CDtk3d_Torus>(found.radius, found.majorRadius, found.frame);
  // A tube that reaches the axis starts there.
  if (!torus->Range(kU).HasPointBoundary()) torus->SetPhase(found.phase);
  return torus;
}

SurfacePtr Recognise(const CDtkTopo_Face& face, double tolerance, RecognisedShapes shapes) {
  constexpr double kFlat = 0.001;
  const CDtk3d_Surf& surface = *face.Surface();
  const double reach = kReach * surface.GetBoundingBox().Diagonal();
  // A tolerance of 0.01 is cut to 0.001 here, while 0.0001 stays as it is; the later tests take
  // the caller's value.
  if (const auto frame = surface.IsPlanar(std::min(tolerance, kFlat)))
    return MakePlane(*frame, reach);
  if (shapes == RecognisedShapes::kPlanes) return nullptr;

  const bool hasAllCurves = !face.HasCoEdgeWithoutCurve();
  // A cylinder that can't be used ends the search with null; it isn't tried as a cone.
  if (const auto found = surface.IsCylindrical(tolerance))
    return hasAllCurves ? MakeCylinder(*found, reach) : nullptr;
  if (const auto found = surface.IsConical(tolerance)) return MakeCone(*found, reach);
  const auto found = surface.IsSphericalOrToroidal(tolerance);
  const bool isAllowed = found && (found->majorRadius == 0 || hasAllCurves);
  return isAllowed ? MakeSphereOrTorus(*found) : nullptr;
}

// Null where there is nothing to cut.
SurfacePtr WithProfileOfFace(const CDtk3d_Surf& surface) {
  const auto* turned = surface.As<CDtk3d_SRevol>();
  if (!turned) return nullptr;
  auto cut = std::make_shared<CDtk3d_SRevol>(*turned);
  // SimplifySurface has just set v to the box of the pcurves, so this range is what the face uses.
  return cut->SetProfileRange(surface.Range(kV).min, surface.Range(kV).max) ? cut : nullptr;
}

}  // namespace

bool SimplifySurface(CDtkTopo_Face& face, double tolerance, RecognisedShapes shapes) {
  if (!face.Surface()) return false;
  SetSurfaceRangeToUVBox(face);
  // The ranges have been fitted by now, even though the surface itself stays.
  if (face.Surface()->IsAnalytic()) return true;
  SurfacePtr simpler = Recognise(face, tolerance, shapes);
  if (!simpler) simpler = WithProfileOfFace(*face.Surface());
  return !simpler || ReplaceSurface(face, std::move(simpler), tolerance);
}

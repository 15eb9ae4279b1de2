/*
 * Puts another surface under a face and makes its sense flag, pcurves, loops and ranges follow.
 * ReplaceSurface settles the flag against the old surface first, then sets the new one, computes
 * pcurves on it, rebuilds the loops and fits the ranges to the result.
 */
#include "cdtk/loops/SurfaceReplacement.h"

#include <algorithm>
#include <cmath>

#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/PCurveRenewal.h"
#include "cdtk/surfaces/RangeRules.h"

namespace {

void TurnIfInsideOut(CDtkTopo_Face& face) {
  if (GetSignedArea(face) < 0) face.Toggle(FaceFlag::kSameSense);
}

// A fifth into its ranges, or into the face's box where these have no end.
Dtk_2dpnt PlaceToCompare(const CDtkTopo_Face& face) {
  constexpr double kShare = 0.2;
  const CDtk2d_Box box = face.GetUVBox();
  Dtk_2dpnt uv;
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = face.Surface()->Range(along);
    const Dtk_Range used =
        range.IsFinite() ? Dtk_Range{range.min, range.max} : cdtk::SideOf(box, along);
    cdtk::Coordinate(uv, along) = std::lerp(used.start, used.end, kShare);
  }
  return uv;
}

// Compares the normals at one place in space. The two surfaces have different (u, v) there, hence
// the way through the point.
bool LookSameWay(const CDtkTopo_Face& face, const CDtk3d_Surf& other) {
  const Dtk_2dpnt uv = PlaceToCompare(face);
  const Dtk_2dpnt onOther = other.ParamOfPoint(face.Surface()->PointAt(uv));
  return face.Surface()->Normal(uv).DotProduct(other.Normal(onOther)) >= 0;
}

}  // namespace

bool ReplaceSurface(CDtkTopo_Face& face, std::shared_ptr<CDtk3d_Surf> surface, double tolerance) {
  constexpr double kFinest = 1e-5, kCoarsest = 1e-4;
  constexpr double kProjection = 0.005, kClosure = 0.001;
  if (!face.Surface() || !surface) return false;
  // Both checks need the old surface with its pcurves, and the second reads the new surface before
  // it is moved away.
  TurnIfInsideOut(face);
  if (!LookSameWay(face, *surface)) face.Toggle(FaceFlag::kSameSense);
  face.SetSurface(std::move(surface));

  tolerance = std::clamp(tolerance, kFinest, kCoarsest);
  for (CDtkTopo_Wire& wire : face.Wires())
    ComputePCurves(wire, RenewalFlag::kPCurvesOnly, {kProjection, kClosure, tolerance});
  const LoopState state =
      RebuildLoops(face, LoopMode::kRemovePartners | LoopMode::kBridgeLoosely, tolerance);
  SetSurfaceRangeToUVBox(face);
  TurnIfInsideOut(face);
  // On false the face still has the new surface; the old one isn't put back.
  return state == LoopState::kClosed && !face.Wires().IsEmpty();
}

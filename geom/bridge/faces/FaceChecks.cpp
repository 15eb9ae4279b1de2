#include "geom/bridge/faces/FaceChecks.h"

#include <algorithm>
#include <array>

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/PeriodCentring.h"
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "geom/bridge/faces/FaceMessages.h"
#include "sources/util/topology/Dtk_Face.h"

namespace {

using namespace cdtk;

// --- Parameters of NURBS surfaces ---

// From old to new: factor * t + shift, by Along.
struct KnotMap {
  double factor = 1, shift = 0;
};

// The pcurves follow. Nothing changes when the knots can't.
void MapKnots(CDtkTopo_Face& face, const std::array<KnotMap, 2>& maps) {
  auto mapped = face.Surface()->As<CDtk3d_SNurbs>()->Copy();
  for (const Along along : kBothDirections) {
    if (!mapped->ScaleParams(along, maps[along].factor) ||
        !mapped->ShiftParams(along, maps[along].shift))
      return;
  }
  face.SetSurface(std::move(mapped));
  TransformPCurves(face, {Dtk_2ddir(maps[kU].factor, 0), Dtk_2ddir(0, maps[kV].factor)},
                   {maps[kU].shift, maps[kV].shift});
}

KnotMap FromZero(const Dtk_Range& domain, double factor) {
  return {factor, -domain.start * factor};
}

// A face that covers next to nothing of its surface gets it cut, over [0, 1] in both directions.
void NormaliseParameters(CDtkTopo_Face& face) {
  constexpr double kSmallPart = 0.01;                      // of the knot domain
  constexpr double kTooShort = 0.001, kLongEnough = 0.01;  // for a cut to be exact
  const auto domains = [&] {
    return std::array{*face.Surface()->KnotDomain(kU), *face.Surface()->KnotDomain(kV)};
  };
  const auto whole = domains();
  const CDtk2d_Box box = face.GetUVBox();
  const std::array extents{SideOf(box, kU).Length(), SideOf(box, kV).Length()};
  const auto isSmallPart = [&](Along along) {
    return kSmallPart * whole[along].Length() > extents[along];
  };
  if (std::ranges::min(extents) <= kTolerance || std::ranges::none_of(kBothDirections, isSmallPart))
    return;

  if (std::ranges::min(extents) < kTooShort) {
    const auto stretched = [&](Along along) {
      return FromZero(whole[along], extents[along] < kTooShort ? kLongEnough / extents[along] : 1);
    };
    MapKnots(face, {stretched(kU), stretched(kV)});
  }
  ReduceSurfaceToDomain(face);
  const auto left = domains();
  const auto toUnit = [&](Along along) {
    const double length = left[along].Length();
    return FromZero(left[along], length > kTolerance ? 1 / length : 1);
  };
  MapKnots(face, {toUnit(kU), toUnit(kV)});
}

// --- Surfaces without seam ---

double LengthOf(const CDtkTopo_CoEdge* coedge) {
  return coedge && coedge->PCurve() ? coedge->PCurve()->GetLength(kCoarseTolerance) : 0;
}

// Two coedges bound something only if neither is next to nothing beside the other.
bool AreTwoSides(const CDtkTopo_Face& face) {
  constexpr double kNoLength = 1e-8, kLeastPart = 0.01;
  const auto [shorter, longer] = std::minmax({LengthOf(face.Wires().First()->Loop().back()),
                                              LengthOf(face.Wires().Last()->Loop().front())});
  return shorter > kNoLength && shorter > kLeastPart * longer;
}

bool BoundsNothing(const ConvertedFace& converted) {
  const CDtkTopo_Face& face = converted.face;
  const int coedges = face.CountCoEdges();
  if (!converted.InUVCurveMode() || coedges >= 3 || !face.Has(FaceFlag::kBrokenLoop)) return false;
  return coedges < 2 || !AreTwoSides(face);
}

// False for a face that has to go.
bool CheckOpenSurface(const ConvertedFace& converted) {
  constexpr double kWideGap = 5;
  CDtkTopo_Face& face = converted.face;
  const CDtk2d_Box box = face.GetUVBox();
  for (const Along along : kBothDirections) {
    const auto [from, to] = SideOf(box, along);
    face.EditSurface()->SetRange(along, from, to);
  }
  if (face.Surface()->Kind() == CDtk3d_Kind::kSNurbs && face.CountCoEdges() > 3) {
    NormaliseParameters(face);
  } else if (BoundsNothing(converted)) {
    TraceFace(" Warning : face with invalid trim discarded : ID  ", InfoIdOf(converted.source));
    return false;
  }
  if (GetMaxWireGap(face) > kWideGap) face.Set(FaceFlag::kToRework);
  return true;
}

// --- Surfaces with a seam ---

void GrowAlongAxis(CDtkTopo_Face& face) {
  constexpr double kShortest = 1e-6;
  const CDtk3d_Kind kind = face.Surface()->Kind();
  if (kind != CDtk3d_Kind::kCylinder && kind != CDtk3d_Kind::kCone) return;
  const Dtk_Range v = SideOf(face.GetUVBox(), kV);
  const Dtk_Range grown = Grown(v, v.Length() / 2);
  if (v.Length() / 2 > kShortest) face.EditSurface()->SetRange(kV, grown.start, grown.end);
}

// Between two poles a negative area may mean the wrong loop, or the wrong side.
void CheckSenseBetweenPoles(const ConvertedFace& converted) {
  CDtkTopo_Face& face = converted.face;
  const CDtk3d_Surf& surface = *face.Surface();
  const auto isBetweenPoints = [&](Along along) {
    return surface.Range(along).startIsPoint && surface.Range(along).endIsPoint;
  };
  const CDtk3d_Kind kind = surface.Kind();
  const bool isNurbs = kind == CDtk3d_Kind::kSNurbs;
  if (!((kind == CDtk3d_Kind::kSRevol || isNurbs) && isBetweenPoints(kV)) &&
      !((kind == CDtk3d_Kind::kTorus || isNurbs) && isBetweenPoints(kU)))
    return;
  if (converted.InUVCurveMode() && converted.source->GetNumLoops() != 1)
    return face.Set(FaceFlag::kSenseDoubtful);
  if (GetSignedArea(face) >= 0) return;
  if (!converted.InUVCurveMode()) {
    if (face.Has(FaceFlag::kSenseByArea)) face.Set(FaceFlag::kSenseDoubtful);
  } else if (face.Has(FaceFlag::kInvalidLoops)) {
    face.Set(FaceFlag::kSenseDoubtful);
  } else {
    face.Toggle(FaceFlag::kSameSense);
  }
}

void CheckClosedSurface(const ConvertedFace& converted) {
  constexpr double kAlmostWholeTurn = 0.95;
  CDtkTopo_Face& face = converted.face;
  if (face.Surface()->HasDegenerateBoundary()) {
    CentreInPeriod(face, 0, kAlmostWholeTurn);
    if (converted.sharesEdge) CheckSenseBetweenPoles(converted);
  } else {
    GrowAlongAxis(face);
  }
  face.Set(FaceFlag::kToRework);
}

}  // namespace

bool CheckConvertedFace(const ConvertedFace& converted) {
  CDtkTopo_Face& face = converted.face;
  if (face.Surface()->HasSeam()) {
    CheckClosedSurface(converted);
  } else if (face.Surface()->HasDegenerateBoundary()) {
    face.Set(FaceFlag::kToRework);
  } else if (!CheckOpenSurface(converted)) {
    return false;
  }
  const bool hasSeveralOuter =
      converted.source->GetTopologyStatus() == dtkTopologyFaceAsSeveralOuter;
  if ((converted.options & kSplitAtOuterLoops) && hasSeveralOuter)
    face.Set(FaceFlag::kSeveralOuterLoops);
  return true;
}

#include "cdtk/loops/FaceAbsorption.h"

#include <ranges>

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/DomainFitting.h"
#include "cdtk/loops/SeamJumps.h"
#include "cdtk/loops/SurfaceReplacement.h"
#include "cdtk/surfaces/RangeRules.h"

namespace {

bool IsBehindCut(const CDtkTopo_CoEdge& coedge) {
  return coedge.Has(CoEdgeFlag::kActive) && coedge.Edge() &&
         coedge.Edge()->Has(EdgeFlag::kBehindCut);
}

// In both directions, or not at all.
void WidenRanges(CDtkTopo_Face& face, const CDtk2d_Box& box) {
  if (!box.valid) return;
  std::array<Dtk_Range, 2> wider;
  bool grows = false;
  for (const Along along : kBothDirections) {
    const Dtk_Range own = cdtk::InUse(face.Surface()->Range(along));
    wider[along] = cdtk::Hull(own, cdtk::SideOf(box, along));
    grows |= wider[along] != own;
  }
  if (!grows) return;
  for (const Along along : kBothDirections)
    face.EditSurface()->SetRange(along, wider[along].start, wider[along].end);
}

}  // namespace

bool MapPCurvesToSurface(CDtkTopo_Face& face, const CDtk3d_Surf& target) {
  constexpr double kNoMap = 1e-13;
  if (!face.Surface()) return false;
  const CDtk3d_ParamMap map = target.GetParamMapTo(*face.Surface());
  if (std::abs(map.matrix.Determinant()) < kNoMap) return false;
  face.Set(FaceFlag::kModified);
  TransformPCurves(face, map.matrix, map.offset);
  face.SetSurface(target.Clone());
  SetPCurvePeriods(face);
  ShiftLoopsToFirstPeriod(face);
  return true;
}

void AbsorbFace(CDtkTopo_Face& face, CDtkTopo_Face& other, AbsorbedCoEdges which) {
  CDtkTopo_Wire* all = other.Wires().IsEmpty() ? nullptr : other.MergeWires();
  if (!all || !face.Surface()) return;
  ResolveEdgePairs(*all, DistanceTest::kSkip);
  face.Set(FaceFlag::kModified);
  const bool isMapped = MapPCurvesToSurface(other, *face.Surface());

  auto taken = std::make_unique<CDtkTopo_Wire>(face.Model(), WireFlag::kReversed);
  const std::vector<CDtkTopo_CoEdge*> loop = all->Loop();
  for (CDtkTopo_CoEdge* coedge : loop | std::views::reverse) {
    if (which == AbsorbedCoEdges::kAll || IsBehindCut(*coedge))
      taken->AddCoEdge(all->RemoveCoEdge(*coedge));
  }
  other.RemoveWire(*all);
  if (taken->CoEdges().IsEmpty()) return;

  const CDtkTopo_Wire& wire = face.AddWire(std::move(taken));
  if (isMapped) {
    WidenRanges(face, wire.GetUVBox());
  } else {
    ReplaceSurface(face, face.Surface()->Clone(), cdtk::kTolerance);
  }
}

#include "geom/solid/CoplanarFaces.h"

#include <algorithm>
#include <unordered_set>

#include "cdtk/faces/FaceNormals.h"
#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/faces/PeriodPlacement.h"
#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/CoEdgePairs.h"
#include "geom/solid/FacePasses.h"
#include "geom/solid/Purge.h"

namespace {

bool StandsAlone(const CDtkTopo_Face& face) { return &face.NextSameFace() == &face; }

// The face on the other side of an edge that has no further coedges.
CDtkTopo_Face* NeighbourAt(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_CoEdge* partner = coedge.OnlyPartner();
  return partner ? partner->Face() : nullptr;
}

class PlaneGroups {
 public:
  PlaneGroups(uint32_t mask, double tolerance) : m_mask(mask), m_tolerance(tolerance) {}

  void LinkWithNeighbours(CDtkTopo_Face& seed) const {
    if (!IsFree(seed)) return;
    std::vector<CDtkTopo_Face*> group{&seed};
    for (size_t i = 0; i < group.size(); ++i) {
      CDtkTopo_Face& face = *group[i];
      for (const CDtkTopo_CoEdge* coedge : face.CoEdges()) {
        CDtkTopo_Face* other = NeighbourAt(*coedge);
        if (!other || other == &face || !IsFree(*other) || !AreOnePlane(face, *other)) continue;
        face.LinkSameFace(*other);
        group.push_back(other);
      }
    }
  }

 private:
  bool IsFree(const CDtkTopo_Face& face) const {
    return StandsAlone(face) && (m_mask == 0 || face.Has(m_mask));
  }

  // A plane has the same normal everywhere.
  bool AreOnePlane(const CDtkTopo_Face& face, const CDtkTopo_Face& other) const {
    return IsSameFace(other, face, m_tolerance) &&
           GetNormal(face, {}).DotProduct(GetNormal(other, {})) > 0;
  }

  uint32_t m_mask;
  double m_tolerance;
};

// The first face of each ring.
std::vector<CDtkTopo_Face*> FindLinkedFaces(const CDtkTopo_Solid& solid) {
  std::vector<CDtkTopo_Face*> firsts;
  std::unordered_set<const CDtkTopo_Face*> others;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (StandsAlone(face) || others.contains(&face)) continue;
    firsts.push_back(&face);
    for (auto* at = &face.NextSameFace(); at != &face; at = &at->NextSameFace()) others.insert(at);
  }
  return firsts;
}

void AbsorbLinkedFaces(CDtkTopo_Solid& solid, CDtkTopo_Face* face) {
  for (CDtkTopo_Face* other : face->UnlinkSameFaces())
    AbsorbFace(solid, face, *other, AfterAbsorbing::kLeaveLoops);
  RemoveSlitEdges(*face, EdgesAtSlits::kKeep);
}

void RebuildMergedFace(CDtkTopo_Face& face, LoopModes mode) {
  constexpr double kWidestSnap = 0.005, kJunction = 1e-4;
  const CDtk2d_Box box = face.GetUVBox();
  const Dtk_2ddir extent = box.max - box.min;
  SnapPCurvesToPeriodBounds(face, std::min({extent.x / 2, extent.y / 2, kWidestSnap}));
  RebuildLoops(face, mode, kJunction);
  SetSurfaceRangeToUVBox(face);
}

}  // namespace

void MergeCoplanarFaces(CDtkTopo_Solid& solid, LoopModes mode, uint32_t faceMask,
                        double tolerance) {
  constexpr double kLargestGap = 0.01;
  const PlaneGroups groups(faceMask, std::min(tolerance, kLargestGap));
  for (CDtkTopo_Face& face : solid.Faces()) groups.LinkWithNeighbours(face);

  const std::vector<CDtkTopo_Face*> merged = FindLinkedFaces(solid);
  if (merged.empty()) return;
  for (CDtkTopo_Face* face : merged) AbsorbLinkedFaces(solid, face);
  for (CDtkTopo_Face* face : merged) {
    face->RemoveEmptyWires();
    if (face->Wires().IsEmpty()) {
      solid.RemoveFace(*face);
    } else {
      RebuildMergedFace(*face, mode);
    }
  }
  RenumberAndPurge(solid);
}

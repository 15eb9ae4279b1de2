#include "geom/bodies/SameSurfaceFaces.h"

#include <unordered_set>

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "geom/solid/FacePasses.h"
#include "geom/solid/Purge.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Face.h"

namespace {

constexpr int32_t kNoId = -1;

bool IsEligible(const CDtkTopo_Face& face) {
  if (!face.Surface() || face.sourceEntityId == 0) return false;
  const CDtk3d_Kind kind = face.Surface()->Kind();
  return kind == CDtk3d_Kind::kCylinder || kind == CDtk3d_Kind::kCone ||
         kind == CDtk3d_Kind::kTorus;
}

CDtkTopo_CoEdge* FirstCoEdgeFrom(const CDtkTopo_Face& face, const CDtkTopo_Wire* wire) {
  while (wire && wire->CoEdges().IsEmpty()) wire = face.GetNextWire(*wire);
  return wire ? wire->CoEdges().First() : nullptr;
}

CDtkTopo_CoEdge* CoEdgeAfter(const CDtkTopo_Face& face, const CDtkTopo_CoEdge& coedge) {
  if (CDtkTopo_CoEdge* next = coedge.Wire()->CoEdges().Next(&coedge)) return next;
  return FirstCoEdgeFrom(face, face.GetNextWire(*coedge.Wire()));
}

class SurfaceMerger {
 public:
  SurfaceMerger(CDtkTopo_Solid& solid, const Dtk_BodyPtr& body, SameSurface which)
      : m_solid(solid), m_body(body), m_which(which) {}

  void Run() {
    bool merged = false;
    for (CDtkTopo_Shell& shell : m_solid.Shells()) shell.ClearFaceFlags(FaceFlag::kToRework);
    for (CDtkTopo_Shell& shell : m_solid.Shells()) {
      for (auto* face = shell.Faces().First(); face; face = shell.Faces().Next(face)) Grow(*face);
      merged |= RebuildGrownFaces(shell);
    }
    if (!merged) return;
    RemoveFacesWithoutWires(m_solid);
    RenumberAndPurge(m_solid);
  }

 private:
  // What a neighbour brings is looked at, too: its coedges come in the last wire.
  void Grow(CDtkTopo_Face& face) {
    m_done.insert(&face);
    m_refused.clear();
    const int32_t surfaceId = SourceSurfaceId(face);
    if (m_which == SameSurface::kShared && surfaceId == kNoId) return;
    CDtkTopo_CoEdge* at = FirstCoEdgeFrom(face, face.Wires().First());
    while (at) {
      CDtkTopo_Face* other = NeighbourToJudge(face, *at);
      if (other && !BelongsTo(face, *other, surfaceId)) {
        (IsEligible(*other) ? m_refused : m_done).insert(other);
        other = nullptr;
      }
      if (!other) {
        at = CoEdgeAfter(face, *at);
        continue;
      }
      const bool keepsCoEdges = MapOf(face, *other).Exists();
      CDtkTopo_Face* grown = &face;
      AbsorbFace(m_solid, grown, *other, AfterAbsorbing::kLeaveLoops);
      face.Set(FaceFlag::kToRework);
      at = keepsCoEdges ? CoEdgeAfter(face, *at) : FirstCoEdgeFrom(face, face.Wires().First());
    }
  }

  CDtkTopo_Face* NeighbourToJudge(const CDtkTopo_Face& face, const CDtkTopo_CoEdge& coedge) const {
    const CDtkTopo_CoEdge& partner = coedge.Partner();
    CDtkTopo_Face* other = partner.Face();
    const bool isOpen = other && other != &face && partner.Curve() && !m_done.contains(other) &&
                        !m_refused.contains(other);
    return isOpen ? other : nullptr;
  }

  bool BelongsTo(const CDtkTopo_Face& face, const CDtkTopo_Face& other, int32_t surfaceId) const {
    constexpr double kOneSurface = 1e-7;
    return (m_which == SameSurface::kAny || SourceSurfaceId(other) == surfaceId) &&
           face.IsSameSense() == other.IsSameSense() && IsOffsetFaceOf(other, face, kOneSurface) &&
           !(MapOf(face, other).matrix.Determinant() < 0);  // the surfaces look opposite ways
  }

  static CDtk3d_ParamMap MapOf(const CDtkTopo_Face& face, const CDtkTopo_Face& other) {
    return face.Surface()->GetParamMapTo(*other.Surface());
  }

  int32_t SourceSurfaceId(const CDtkTopo_Face& face) const {
    if (!m_body || !IsEligible(face)) return kNoId;
    const auto source = Dtk_FacePtr::DynamicCastFrom(
        m_body->GetEntityById(static_cast<Dtk_ID>(face.sourceEntityId)));
    const Dtk_SurfacePtr surface =
        source ? source->GetSurface(Dtk_Face::Bounds::kAsStored) : nullptr;
    return surface && surface->GetInfo() ? surface->GetInfo()->GetId() : kNoId;
  }

  static bool RebuildGrownFaces(CDtkTopo_Shell& shell) {
    constexpr double kJunction = 1e-4;
    bool any = false;
    for (CDtkTopo_Face& face : shell.Faces()) {
      if (!face.Has(FaceFlag::kToRework)) continue;
      face.Clear(FaceFlag::kToRework);
      RebuildLoops(face, LoopMode::kRemovePartners, kJunction);
      any = true;
    }
    return any;
  }

  CDtkTopo_Solid& m_solid;
  const Dtk_BodyPtr& m_body;
  SameSurface m_which;
  std::unordered_set<const CDtkTopo_Face*> m_done;     // that no face may take in any more
  std::unordered_set<const CDtkTopo_Face*> m_refused;  // by the face that is growing
};

}  // namespace

void CDtk_MergeSameSurfaceFaces(CDtkTopo_Solid& solid, const Dtk_BodyPtr& body, SameSurface which) {
  SurfaceMerger(solid, body, which).Run();
}

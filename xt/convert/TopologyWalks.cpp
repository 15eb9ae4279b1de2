#include "xt/convert/TopologyWalks.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Lump.h"

namespace {

// What a getter answers for the indices below the count.
template <class Entity, class Getter>
std::vector<Entity> Collect(size_t count, const Getter& get) {
  std::vector<Entity> entities;
  entities.reserve(count);
  for (size_t i = 0; i < count; ++i)
    if (auto result = get(i)) entities.push_back(std::move(result.value));
  return entities;
}

}  // namespace

Dtk_Vertex* XtCoedgeUse::VertexAt(bool isStart) const {
  if (!edge) return nullptr;
  return (isStart ? edge->GetStartVertex() : edge->GetEndVertex()).value.get();
}

std::vector<XtCoedgeUse> StoredCoedges(const Dtk_Loop& loop) {
  std::vector<XtCoedgeUse> uses;
  uses.reserve(loop.GetNumCoedges());
  for (size_t i = 0; i < loop.GetNumCoedges(); ++i) {
    const auto [coedge, orientation] = loop.GetCoedge(i).value;
    if (!coedge) continue;
    uses.push_back({coedge.get(), coedge->GetEdge().value.get(),
                    IsForward(orientation) == IsForward(coedge->GetOrientation())});
  }
  return uses;
}

std::vector<XtCoedgeUse> WalkLoop(const Dtk_Loop& loop, bool isFaceForward) {
  std::vector<XtCoedgeUse> uses = StoredCoedges(loop);
  if (IsForward(loop.GetOrientation()) == isFaceForward) return uses;
  std::ranges::reverse(uses);
  for (XtCoedgeUse& use : uses) use.isAlong = !use.isAlong;
  return uses;
}

std::vector<Dtk_VolumePtr> VolumesOf(const Dtk_Body& body) {
  std::vector<Dtk_VolumePtr> volumes;
  for (const Dtk_LumpPtr& lump : body.GetLumps())
    for (size_t i = 0; i < lump->GetNumVolumes(); ++i)
      if (const auto volume = lump->GetVolume(i)) volumes.push_back(*volume);
  return volumes;
}

std::vector<Dtk_ShellPtr> OpenShellsOf(const Dtk_Body& body) {
  return Collect<Dtk_ShellPtr>(body.GetNumOpenShells(),
                               [&](size_t i) { return body.GetOpenShell(i); });
}

std::vector<Dtk_ShellPtr> ShellsOf(const Dtk_Volume& volume) {
  return Collect<Dtk_ShellPtr>(volume.GetNumShells(), [&](size_t i) { return volume.GetShell(i); });
}

std::vector<Dtk_ShellPtr> ShellsFromOuter(const Dtk_Volume& volume) {
  std::vector<Dtk_ShellPtr> shells = ShellsOf(volume);
  const auto outer = std::ranges::find_if(
      shells, [](const Dtk_ShellPtr& shell) { return shell->IsOpen() == Dtk_Mark::kYes; });
  if (outer != shells.end()) std::rotate(shells.begin(), outer, outer + 1);
  return shells;
}

std::vector<Dtk_OrientedFace> CollectShellFaces(const Dtk_Shell& shell) {
  return Collect<Dtk_OrientedFace>(shell.GetNumFaces(), [&](size_t i) { return shell.GetFace(i); });
}

std::vector<Dtk_Loop*> LoopsOf(const Dtk_Face& face) {
  std::vector<Dtk_Loop*> loops;
  for (size_t i = 0; i < face.GetNumLoops(); ++i)
    if (const auto loop = face.GetLoop(i)) loops.push_back(loop.value.get());
  return loops;
}

std::vector<const Dtk_Edge*> FreeEdgesOf(const Dtk_Shell& shell) {
  std::unordered_map<const Dtk_Edge*, int> uses;
  for (const Dtk_OrientedFace& face : CollectShellFaces(shell))
    for (const Dtk_Loop* loop : LoopsOf(*face.face))
      for (const XtCoedgeUse& use : StoredCoedges(*loop)) ++uses[use.edge];
  std::vector<const Dtk_Edge*> free;
  for (const auto& [edge, count] : uses) {
    if (count == 1 && edge &&
        (edge->GetCurve(Dtk_Edge::Trim::kAsStored) ||
         edge->GetStartVertexId() != edge->GetEndVertexId()))
      free.push_back(edge);
  }
  return free;
}

std::optional<Dtk_pnt> PointOf(const Dtk_Vertex* vertex) {
  const Dtk_PointPtr point = vertex ? vertex->GetPoint() : nullptr;
  return point ? std::optional(point->GetPoint()) : std::nullopt;
}

double DistanceBetween(const Dtk_Vertex* a, const Dtk_Vertex* b) {
  const std::optional<Dtk_pnt> from = PointOf(a), to = PointOf(b);
  return from && to ? (*to - *from).Norm() : std::numeric_limits<double>::infinity();
}

bool LiesOnMesh(const Dtk_Coedge& coedge) {
  const Dtk_FacePtr face = coedge.GetFace().value;
  const Dtk_SurfacePtr surface = face ? face->GetSurface(Dtk_Face::Bounds::kAsStored) : nullptr;
  return surface && surface->GetType() == DTK_TYPE_MESH_SURFACE;
}

size_t DtkXt_CountMeshFaceCoedges(const Dtk_Edge& edge) {
  if (edge.GetNumCoedges() < 2) return 0;
  size_t count = 0;
  for (size_t i = 0; i < edge.GetNumCoedges(); ++i)
    if (const auto coedge = edge.GetCoedge(i); coedge && LiesOnMesh(**coedge)) ++count;
  return count;
}

const Dtk_Val* MarkOf(const Dtk_Entity& entity, const Dtk_string& key) {
  return entity.GetInfo() ? entity.GetInfo()->GetAttributePtr(key) : nullptr;
}

std::optional<int32_t> IntegerMarkOf(const Dtk_Entity& entity, const Dtk_string& key) {
  const Dtk_Val* const mark = MarkOf(entity, key);
  return mark ? mark->GetInt() : std::nullopt;
}

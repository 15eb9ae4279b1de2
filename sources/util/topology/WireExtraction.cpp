// Wires as curves and points again, and what a body holds.
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/LoopCurves.h"

namespace {

// A curve without an id of its own takes that of its edge.
Dtk_CurvePtr WireCurve(const Dtk_OrientedCoedge& use) {
  const Dtk_EdgePtr edge = use.coedge->GetEdge().value;
  const Dtk_CurvePtr curve = edge ? edge->GetCurve(Dtk_Edge::Trim::kAsStored) : nullptr;
  if (curve && curve->GetInfo() && curve->GetInfo()->GetId() == -1 && edge->GetInfo())
    curve->GetInfo()->SetId(edge->GetInfo()->GetId());
  return dtk_CurveAlong(use);
}

using Elements = Dtk_tab<Dtk_EntityPtr>;

void Add(const Dtk_EntityPtr& element, Elements& elements) {
  if (element) elements.PushBack(element);
}

template <class T>
void AddThoseOf(const Elements& wire, Dtk_tab<Dtk_SmartPtr<T>>& found) {
  for (const Dtk_EntityPtr& element : wire)
    if (const auto match = Dtk_SmartPtr<T>::DynamicCastFrom(element)) found.PushBack(match);
}

Dtk_tab<Elements> WiresOf(const Dtk_tab<Dtk_ShellPtr>& shells) {
  Dtk_tab<Elements> wires;
  for (const Dtk_ShellPtr& shell : shells)
    for (size_t i = 0; i < shell->GetNumWires(); ++i) wires.PushBack(shell->GetWireCurves(i).value);
  return wires;
}

template <class T, class Test>
bool HasOne(const Dtk_Body& body, Test test) {
  for (Dtk_ID id = 1; id <= body.GetLastId(); ++id) {
    const auto entity = Dtk_SmartPtr<T>::DynamicCastFrom(body.GetEntityById(id));
    if (entity && test(*entity)) return true;
  }
  return false;
}

}  // namespace

Dtk_Result<Elements> Dtk_Shell::GetWireCurves(size_t wire) const {
  const Dtk_Result<Dtk_OrientedFace> found = GetFace(wire, Which::kWires);
  if (!found) return {found.status};
  const Dtk_Face& face = *found->face;
  Elements elements;
  for (size_t i = 0; i < face.GetNumLoops(); ++i) {
    const Dtk_LoopPtr loop = face.GetLoop(i).value;
    if (!loop) continue;
    const Dtk_VertexPtr vertex = loop->IsVertexLoop() ? loop->GetVertex() : nullptr;
    if (vertex) Add(vertex->GetPoint(), elements);
    for (const Dtk_OrientedCoedge& use : loop->GetCoedges()) Add(WireCurve(use), elements);
  }
  return {dtkNoError, elements};
}

Dtk_Result<Elements> Dtk_Shell::GetWireVertices(size_t wire) const {
  const Dtk_Result<Dtk_OrientedFace> found = GetFace(wire, Which::kWires);
  if (!found) return {found.status};
  const Dtk_Face& face = *found->face;
  const Dtk_LoopPtr first = face.GetLoop(0).value;
  if (!first) return {dtkWarningTopologyIncomplete};
  Elements elements;
  if (first->IsVertexLoop())
    for (size_t i = 0; i < face.GetNumLoops(); ++i)
      if (const Dtk_LoopPtr loop = face.GetLoop(i).value) Add(loop->GetVertex(), elements);
  for (size_t i = 0; i < first->GetNumCoedges(); ++i)
    if (const Dtk_Result<Dtk_OrientedCoedge> use = first->GetCoedge(i))
      Add(use->coedge->GetEdge().value, elements);
  return {dtkNoError, elements};
}

// A wire that begins with a point counts as one of points.
Dtk_tab<Dtk_CurvePtr> Dtk_Body::GetWireCurves() const {
  Dtk_tab<Dtk_CurvePtr> curves;
  for (const Elements& wire : WiresOf(GetShells()))
    if (!wire.IsEmpty() && wire[0]->GetType() != DTK_TYPE_POINT) AddThoseOf(wire, curves);
  return curves;
}

Dtk_Body::Wires Dtk_Body::GetWireCurvesAndPoints() const {
  Wires all;
  for (const Elements& wire : WiresOf(GetShells())) {
    AddThoseOf(wire, all.curves);
    AddThoseOf(wire, all.points);
  }
  return all;
}

bool Dtk_Body::HasWires() const {
  return HasOne<Dtk_Shell>(*this, [](const Dtk_Shell& shell) { return shell.HasWires(); });
}

bool Dtk_Body::HasFaces() const {
  return HasOne<Dtk_Face>(*this, [](const Dtk_Face& face) {
    return face.GetNumShells() > 0 && face.GetSurface(Dtk_Face::Bounds::kAsStored);
  });
}

bool Dtk_Body::HasMeshFaces() const {
  return std::ranges::any_of(GetEntities<Dtk_Face>(), [](const Dtk_FacePtr& face) {
    const Dtk_SurfacePtr surface = face->GetSurface(Dtk_Face::Bounds::kAsStored);
    return surface && surface->GetType() == DTK_TYPE_MESH_SURFACE;
  });
}

bool Dtk_Body::HasUnboundedClosedFaces() const {
  return HasOne<Dtk_Face>(*this, [](const Dtk_Face& face) {
    const Dtk_SurfacePtr surface = face.GetSurface();
    return surface && !surface->HasDomain() && (surface->IsUClosed() || surface->IsVClosed());
  });
}

#include "sources/util/topology/Dtk_Face.h"

#include <cmath>

#include "sources/util/GeometryCopy.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/FaceTools.h"

namespace {

bool HasExtent(const Dtk_Domain& box) { return box.uMax > box.uMin || box.vMax > box.vMin; }

bool AreSame(const Dtk_Domain& a, const Dtk_Domain& b) {
  constexpr double kSameBound = 1e-8;
  const auto areClose = [](double s, double t) { return std::abs(s - t) <= kSameBound; };
  return areClose(a.uMin, b.uMin) && areClose(a.uMax, b.uMax) && areClose(a.vMin, b.vMin) &&
         areClose(a.vMax, b.vMax);
}

}  // namespace

Dtk_FacePtr Dtk_Face::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Face>(new Dtk_Face(), body);
}

Dtk_TopologicalEntityPtr Dtk_Face::Copy() const {
  const Dtk_FacePtr copy = new Dtk_Face(*this);
  copy->m_surface = Dtk_CloneSurface(m_surface);
  return copy;
}

Dtk_SurfacePtr Dtk_Face::GetSurface(Bounds bounds) const {
  if (m_surface && bounds == Bounds::kOfFace) {
    const Dtk_Domain box = GetDomain().value;
    if (HasExtent(box) && !AreSame(box, m_surface->GetDomain())) m_surface->TrimByDomain(box);
  }
  return m_surface;
}

void Dtk_Face::SetSurface(const Dtk_SurfacePtr& surface) {
  m_surface = surface;
  if (!surface || !surface->HasDomain()) return;
  const Dtk_Domain box = GetDomain().value;
  const bool isEmpty = box.uMin > box.uMax && box.vMin > box.vMax;
  if (isEmpty && HasExtent(surface->GetDomain())) m_domain = surface->GetDomain();
}

Dtk_Result<Dtk_Domain> Dtk_Face::GetDomain() const {
  if (m_domain.IsSet()) return {dtkNoError, m_domain};
  return {dtkErrorTopologyUnread, m_surface ? m_surface->GetDomain() : m_domain};
}

Dtk_Result<Dtk_ID> Dtk_Face::GetLoopId(size_t index) const { return IdAt(index, m_loops); }

Dtk_Result<Dtk_LoopPtr> Dtk_Face::GetLoop(size_t index) const {
  return FindAt<Dtk_Loop>(index, m_loops);
}

int Dtk_Face::AddLoop(const Dtk_LoopPtr& loop, Dtk_Mark outer) {
  if (!SharesBodyWith(loop.get())) return dtkTopologyInvalidId;
  if (outer == Dtk_Mark::kYes) {
    if (m_outerLoops > 0) SetTopologyStatus(dtkTopologyFaceAsSeveralOuter);
    if (m_outerLoops < UINT8_MAX) ++m_outerLoops;
  }
  loop->SetOuter(outer);
  loop->SetFace(GetID());
  m_loops.PushBack(loop->GetID());
  return dtkNoError;
}

int Dtk_Face::AddVertexLoop(const Dtk_VertexPtr& vertex) {
  if (!SharesBodyWith(vertex.get())) return dtkTopologyInvalidId;
  const Dtk_LoopPtr loop = Dtk_Loop::Create(GetBody(), 0);
  loop->SetVertex(vertex);
  return AddOuterLoop(loop);
}

int Dtk_Face::SetLoop(size_t index, const Dtk_LoopPtr& loop) {
  if (index >= m_loops.Count()) return dtkErrorUnspecified;
  if (!SharesBodyWith(loop.get())) return dtkTopologyInvalidId;
  loop->SetFace(GetID());
  m_loops[index] = loop->GetID();
  return dtkNoError;
}

int Dtk_Face::RemoveLoop(const Dtk_LoopPtr& loop) {
  const std::optional<size_t> index = loop ? IndexOf(loop->GetID(), m_loops) : std::nullopt;
  if (!index) return dtkErrorNotProcessed;
  m_loops.RemoveAt(*index);
  if (loop->IsOuter() == Dtk_Mark::kYes && m_outerLoops > 0) --m_outerLoops;
  return dtkNoError;
}

void Dtk_Face::ProcessLoops() {
  for (const Dtk_ID id : m_loops)
    if (const Dtk_LoopPtr loop = Find<Dtk_Loop>(id)) Dtk_CheckLoopCoedges(*loop);
}

Dtk_Result<Dtk_ShellPtr> Dtk_Face::GetShell(size_t index) const {
  return FindAt<Dtk_Shell>(index, m_shells, dtkErrorOutOfRange, dtkErrorNullPointer);
}

Dtk_Result<Dtk_OrientedShell> Dtk_Face::GetShellAndOrientation(size_t index) const {
  const Dtk_Result<Dtk_ShellPtr> shell = GetShell(index);
  if (!shell) return {shell.status};
  for (size_t i = 0; i < shell.value->GetNumFaces(); ++i)
    if (const Dtk_OrientedId use = shell.value->GetFaceId(i).value; use.id == GetID())
      return {dtkNoError, {*shell, use.orientation}};
  return {dtkErrorCannotCompute, {*shell, Dtk_Orientation::kUnset}};
}

int Dtk_Face::AddShell(const Dtk_ShellPtr& shell) {
  if (!SharesBodyWith(shell.get())) return dtkTopologyInvalidId;
  AddShellId(shell->GetID());
  return dtkNoError;
}

int Dtk_Face::AddShellId(Dtk_ID shell) {
  m_shells.PushBack(shell);
  if (m_shells.Count() < 2) return dtkNoError;
  SetTopologyStatus(dtkWarningNonManifoldTopology);
  return dtkWarningNonManifoldTopology;
}

void Dtk_Face::RemoveShellId(Dtk_ID shell) { RemoveId(shell, m_shells); }

void Dtk_Face::SetTopologyStatus(int status) {
  m_status = status;
  if (Body()) Body()->SetTopologyStatus(status);
}

void Dtk_Face::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_loops.Clear();
  m_outerLoops = 0;
}

size_t Dtk_Face::GetSize() const { return SizeOf(sizeof *this, m_loops, m_surface.get()); }

#include "sources/util/topology/Dtk_Loop.h"

#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Vertex.h"

Dtk_LoopPtr Dtk_Loop::Create(const Dtk_BodyPtr& body, size_t coedges) {
  const Dtk_LoopPtr loop = Enter<Dtk_Loop>(new Dtk_Loop(), body);
  loop->m_coedges.Reserve(coedges);
  loop->m_orientations.Reserve(coedges);
  return loop;
}

Dtk_Result<Dtk_OrientedId> Dtk_Loop::GetCoedgeId(size_t index) const {
  if (index >= GetNumCoedges())
    return {IsVertexLoop() ? dtkTopologyLoopIsVertex : dtkErrorOutOfRange};
  return {dtkNoError, {m_coedges[index], OrientationOf(m_orientations[index])}};
}

Dtk_Result<Dtk_OrientedCoedge> Dtk_Loop::GetCoedge(size_t index) const {
  const Dtk_Result<Dtk_OrientedId> use = GetCoedgeId(index);
  if (!use) return {use.status};
  const Dtk_CoedgePtr coedge = Find<Dtk_Coedge>(use->id);
  return {coedge ? dtkNoError : dtkErrorUnspecified, {coedge, use->orientation}};
}

Dtk_tab<Dtk_OrientedCoedge> Dtk_Loop::GetCoedges() const {
  Dtk_tab<Dtk_OrientedCoedge> coedges;
  coedges.Reserve(GetNumCoedges());
  for (size_t i = 0; i < GetNumCoedges(); ++i)
    if (const Dtk_Result<Dtk_OrientedCoedge> coedge = GetCoedge(i)) coedges.PushBack(*coedge);
  if (!IsForward(m_orientation)) coedges.Reverse();
  return coedges;
}

int Dtk_Loop::AddCoedge(const Dtk_CoedgePtr& coedge, Dtk_Orientation orientation) {
  if (!SharesBodyWith(coedge.get())) return dtkTopologyInvalidId;
  coedge->SetLoop(GetID());
  m_coedges.PushBack(coedge->GetID());
  m_orientations.PushBack(IsForward(orientation));
  return dtkNoError;
}

int Dtk_Loop::SetCoedge(size_t index, const Dtk_OrientedCoedge& coedge) {
  if (index >= m_coedges.Count()) return dtkErrorUnspecified;
  if (!SharesBodyWith(coedge.coedge.get())) return dtkTopologyInvalidId;
  coedge.coedge->SetLoop(GetID());
  m_coedges[index] = coedge.coedge->GetID();
  m_orientations.Set(index, IsForward(coedge.orientation));
  return dtkNoError;
}

void Dtk_Loop::SetCoedges(const Dtk_tab<Dtk_OrientedCoedge>& coedges) {
  m_coedges.Clear();
  m_orientations.Clear();
  for (const Dtk_OrientedCoedge& use : coedges) AddCoedge(use.coedge, use.orientation);
}

int Dtk_Loop::RemoveCoedge(const Dtk_CoedgePtr& coedge) {
  const Dtk_Result<size_t> index = FindCoedge(coedge);
  if (!index) return dtkErrorNotProcessed;
  m_coedges.RemoveAt(*index);
  for (size_t i = *index; i + 1 < m_orientations.Count(); ++i)
    m_orientations.Set(i, m_orientations[i + 1]);
  m_orientations.PopBack();
  return dtkNoError;
}

Dtk_Result<size_t> Dtk_Loop::FindCoedge(const Dtk_CoedgePtr& coedge) const {
  if (!SharesBodyWith(coedge.get())) return {dtkTopologyInvalidId};
  const std::optional<size_t> index = IndexOf(coedge->GetID(), m_coedges);
  return {index ? dtkNoError : dtkErrorOutOfRange, index.value_or(0)};
}

void Dtk_Loop::FlipCoedgeOrientations() {
  for (size_t i = 0; i < m_orientations.Count(); ++i) m_orientations.Flip(i);
}

Dtk_Result<Dtk_FacePtr> Dtk_Loop::GetFace() const {
  return FindOr<Dtk_Face>(dtkErrorUnspecified, m_face);
}

int Dtk_Loop::SetFace(const Dtk_FacePtr& face) {
  if (!SharesBodyWith(face.get())) return dtkTopologyInvalidId;
  m_face = face->GetID();
  return dtkNoError;
}

Dtk_VertexPtr Dtk_Loop::GetVertex() const { return Find<Dtk_Vertex>(m_vertex); }

int Dtk_Loop::SetVertex(const Dtk_VertexPtr& vertex) {
  if (!SharesBodyWith(vertex.get())) return dtkTopologyInvalidId;
  m_isVertexLoop = Dtk_Mark::kYes;
  m_vertex = vertex->GetID();
  return dtkNoError;
}

void Dtk_Loop::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_coedges.Clear();
  m_orientations.Clear();
  m_face = m_vertex = kNoEntity;
  m_outer = m_isVertexLoop = Dtk_Mark::kUnset;
}

size_t Dtk_Loop::GetSize() const { return SizeOf(sizeof *this, m_coedges); }

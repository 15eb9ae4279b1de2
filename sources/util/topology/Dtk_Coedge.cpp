#include "sources/util/topology/Dtk_Coedge.h"

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"

Dtk_CoedgePtr Dtk_Coedge::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Coedge>(new Dtk_Coedge(), body);
}

Dtk_TopologicalEntityPtr Dtk_Coedge::Copy() const {
  const Dtk_CoedgePtr copy = new Dtk_Coedge(*this);
  copy->m_uvCurve = Dtk_CloneCurve(m_uvCurve);
  return copy;
}

void Dtk_Coedge::SetUVCurve(const Dtk_CurvePtr& curve) {
  m_uvCurve = curve;
  if (curve) curve->SetDimension(2);
}

Dtk_Result<Dtk_EdgePtr> Dtk_Coedge::GetEdge() const {
  return FindOr<Dtk_Edge>(dtkErrorUnspecified, m_edge);
}

int Dtk_Coedge::SetEdge(const Dtk_EdgePtr& edge) {
  if (!edge) return dtkNoError;
  return SharesBodyWith(edge.get()) ? SetEdge(edge->GetID()) : dtkTopologyInvalidId;
}

int Dtk_Coedge::SetEdge(Dtk_ID edge) {
  const Dtk_EdgePtr next = Find<Dtk_Edge>(edge);
  if (!next) return dtkTopologyInvalidId;
  if (const Dtk_Result<Dtk_EdgePtr> former = GetEdge()) former.value->RemoveCoedgeId(GetID());
  m_edge = edge;
  next->AddCoedgeId(GetID());
  return dtkNoError;
}

Dtk_LoopPtr Dtk_Coedge::GetLoop() const { return Find<Dtk_Loop>(m_loop); }

int Dtk_Coedge::SetLoop(const Dtk_LoopPtr& loop) {
  if (!SharesBodyWith(loop.get())) return dtkTopologyInvalidId;
  m_loop = loop->GetID();
  return dtkNoError;
}

Dtk_Result<Dtk_FacePtr> Dtk_Coedge::GetFace() const {
  const Dtk_LoopPtr loop = GetLoop();
  return loop ? loop->GetFace() : Dtk_Result<Dtk_FacePtr>{dtkErrorUnspecified};
}

Dtk_Result<Dtk_SurfacePtr> Dtk_Coedge::GetSurface() const {
  const Dtk_Result<Dtk_FacePtr> face = GetFace();
  if (!face) return {dtkErrorUnspecified};
  return {dtkNoError, face.value->GetSurface()};
}

size_t Dtk_Coedge::GetNumOtherCoedges() const {
  const Dtk_Result<Dtk_EdgePtr> edge = GetEdge();
  return edge && edge.value->GetNumCoedges() > 0 ? edge.value->GetNumCoedges() - 1 : 0;
}

Dtk_Result<Dtk_CoedgePtr> Dtk_Coedge::GetOtherCoedge(size_t index) const {
  const Dtk_Result<Dtk_EdgePtr> edge = GetEdge();
  if (!edge) return {dtkErrorUnspecified};
  for (size_t i = 0; i < edge.value->GetNumCoedges(); ++i) {
    const bool isOther = edge.value->GetCoedgeId(i).value != GetID();
    if (isOther && index-- == 0) return edge.value->GetCoedge(i);
  }
  return {dtkErrorNullPointer};
}

Dtk_Mark Dtk_Coedge::IsDegenerated() const {
  if (HasUseMark()) return Dtk_Mark::kYes;
  const Dtk_Result<Dtk_EdgePtr> edge = GetEdge();
  const bool hasCurve = edge && edge.value->GetCurve(Dtk_Edge::Trim::kAsStored);
  return hasCurve ? Dtk_Mark::kNo : Dtk_Mark::kUnset;
}

void Dtk_Coedge::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_orientation = Dtk_Orientation::kUnset;
}

size_t Dtk_Coedge::GetSize() const { return SizeOf(sizeof *this, {}, m_uvCurve.get()); }

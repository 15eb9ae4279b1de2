#include "sources/util/topology/Dtk_Edge.h"

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/TopologyCopy.h"

Dtk_EdgePtr Dtk_Edge::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Edge>(new Dtk_Edge(), body);
}

Dtk_TopologicalEntityPtr Dtk_Edge::Copy() const {
  const Dtk_EdgePtr copy = new Dtk_Edge(*this);
  copy->m_curve = Dtk_CloneCurve(m_curve);
  return copy;
}

Dtk_CurvePtr Dtk_Edge::GetCurve(Trim trim) const {
  if (!m_curve || trim == Trim::kAsStored) return m_curve;
  const Dtk_VertexPtr start = GetStartVertex().value, end = GetEndVertex().value;
  const Dtk_PointPtr from = start ? start->GetPoint() : nullptr;
  const Dtk_PointPtr to = end ? end->GetPoint() : nullptr;
  if (from && to) Dtk_TopologyTools::TrimBetween(*m_curve, from->GetPoint(), to->GetPoint());
  return m_curve;
}

Dtk_Result<Dtk_VertexPtr> Dtk_Edge::GetStartVertex() const {
  return FindOr<Dtk_Vertex>(dtkErrorNullPointer, m_start);
}

Dtk_Result<Dtk_VertexPtr> Dtk_Edge::GetEndVertex() const {
  return FindOr<Dtk_Vertex>(dtkTopologyInvalidId, m_end);
}

int Dtk_Edge::SetStartVertex(Dtk_ID vertex) { return SetVertex(m_start, Find<Dtk_Vertex>(vertex)); }
int Dtk_Edge::SetEndVertex(Dtk_ID vertex) { return SetVertex(m_end, Find<Dtk_Vertex>(vertex)); }
int Dtk_Edge::SetStartVertex(const Dtk_VertexPtr& vertex) { return SetVertex(m_start, vertex); }
int Dtk_Edge::SetEndVertex(const Dtk_VertexPtr& vertex) { return SetVertex(m_end, vertex); }

int Dtk_Edge::SetVertex(Dtk_ID& end, const Dtk_VertexPtr& vertex) {
  if (!SharesBodyWith(vertex.get())) return dtkTopologyInvalidId;
  end = vertex->GetID();
  vertex->AddEdgeId(GetID());
  return dtkNoError;
}

Dtk_Result<Dtk_ID> Dtk_Edge::GetCoedgeId(size_t index) const { return IdAt(index, m_coedges); }

Dtk_Result<Dtk_CoedgePtr> Dtk_Edge::GetCoedge(size_t index) const {
  return FindAt<Dtk_Coedge>(index, m_coedges);
}

int Dtk_Edge::AddCoedgeId(Dtk_ID id) {
  const Dtk_CoedgePtr coedge = Find<Dtk_Coedge>(id);
  if (!coedge) return dtkTopologyInvalidId;
  m_coedges.PushBack(id);
  if (m_coedges.Count() <= 2) return dtkNoError;

  // The coedge may not have a face yet.
  if (const Dtk_Result<Dtk_FacePtr> face = coedge->GetFace())
    face.value->SetTopologyStatus(dtkWarningNonManifoldTopology);
  else
    Body()->SetTopologyStatus(dtkWarningNonManifoldTopology);
  return dtkWarningNonManifoldTopology;
}

int Dtk_Edge::AddCoedge(const Dtk_CoedgePtr& coedge) {
  return SharesBodyWith(coedge.get()) ? AddCoedgeId(coedge->GetID()) : dtkTopologyInvalidId;
}

void Dtk_Edge::RemoveCoedgeId(Dtk_ID coedge) { RemoveId(coedge, m_coedges); }

size_t Dtk_Edge::GetSize() const { return SizeOf(sizeof *this, m_coedges, m_curve.get()); }

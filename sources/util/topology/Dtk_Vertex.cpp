/*
 * Ties a point to the ids of the edges that meet there, and passes the vertex's attributes on to
 * the point when it is asked for.
 */
#include "sources/util/topology/Dtk_Vertex.h"

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"

Dtk_VertexPtr Dtk_Vertex::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Vertex>(new Dtk_Vertex(), body);
}

Dtk_TopologicalEntityPtr Dtk_Vertex::Copy() const {
  const Dtk_VertexPtr copy = new Dtk_Vertex(*this);
  // The copy constructor has only copied the handle, so without this step both vertices would
  // share one point.
  m_point.CloneInto(copy->m_point);
  return copy;
}

Dtk_PointPtr Dtk_Vertex::GetPoint() const {
  const bool takesOwnInfo = Dtk_API::GetConfiguration().USE_VERTEX_INFO != 0;
  // Reading the point can change it, although the method is const. With USE_VERTEX_INFO set, the
  // vertex's attributes replace the point's on each call, otherwise they only fill in for missing
  // ones.
  if (m_point && (takesOwnInfo || !m_point->GetInfo())) m_point->SetInfo(GetInfo());
  return m_point;
}

Dtk_Result<Dtk_EdgePtr> Dtk_Vertex::GetEdge(size_t index) const {
  return FindAt<Dtk_Edge>(index, m_edges, dtkErrorUnspecified);
}

int Dtk_Vertex::AddEdge(const Dtk_EdgePtr& edge) {
  if (!SharesBodyWith(edge.get())) return dtkTopologyInvalidId;
  AddEdgeId(edge->GetID());
  return dtkNoError;
}

size_t Dtk_Vertex::GetSize() const { return SizeOf(sizeof *this, m_edges); }

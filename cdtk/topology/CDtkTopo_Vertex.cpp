/*
 * Copies vertices, compares them through their rings of coincident vertices, and finds the edges
 * around them. An edge walk starts at m_edge and asks each edge for the next one at this vertex;
 * EdgeAfter turns the return to m_edge into null, which ends the walk.
 */
#include "cdtk/topology/CDtkTopo_Vertex.h"

#include <algorithm>

#include "cdtk/topology/CDtkTopo_Edge.h"

std::unique_ptr<CDtkTopo_Vertex> CDtkTopo_Vertex::Copy(CopyLink link) {
  auto copy = std::make_unique<CDtkTopo_Vertex>(m_point);
  copy->tolerance = tolerance;
  FinishCopy(*copy, link);
  return copy;
}

// Members of the same ring pass at any distance. The comparison is strict, so a reach of 0 leaves
// only them.
bool CDtkTopo_Vertex::IsCoincident(const CDtkTopo_Vertex* other, double reach) const {
  return other && (IsSameRing(*other) || (other->m_point - m_point).Norm() < reach);
}

CDtkTopo_Vertex& CDtkTopo_Vertex::GetRingRepresentative() {
  return *std::ranges::min(Ring::Members(*this), {}, &CDtkTopo_Vertex::id);
}

void CDtkTopo_Vertex::ClearRingFlags(uint32_t mask) {
  for (CDtkTopo_Vertex* member : Ring::Members(*this)) member->Clear(mask);
}

void CDtkTopo_Vertex::SetEdge(CDtkTopo_Edge* edge) {
  // Null clears the start of the walk, and Edges() is then empty.
  if (!edge || edge->StartVertex() == this || edge->EndVertex() == this) m_edge = edge;
}

CDtkTopo_Edge* CDtkTopo_Vertex::EdgeAfter(const CDtkTopo_Edge& edge) const {
  CDtkTopo_Edge* next = edge.GetNextEdgeAtVertex(*this);
  return next == m_edge ? nullptr : next;
}

std::vector<CDtkTopo_Edge*> CDtkTopo_Vertex::Edges() const {
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge* at = m_edge; at; at = EdgeAfter(*at)) edges.push_back(at);
  return edges;
}

bool CDtkTopo_Vertex::HasEdge(const CDtkTopo_Edge& edge) const {
  const CDtkTopo_Edge* at = m_edge;
  while (at && at != &edge) at = EdgeAfter(*at);
  return at != nullptr;
}

int CDtkTopo_Vertex::CountEdgesNotInsideFace(const CDtkTopo_Face* face) const {
  return static_cast<int>(std::ranges::count_if(Edges(), [&](const CDtkTopo_Edge* edge) {
    const auto sides = edge->GetAdjacentFaces();
    // An edge counts unless the face lies on both of its sides.
    return sides && ((*sides)[0].face != face || (*sides)[1].face != face);
  }));
}

/*
 * Keeps an edge's links in step while its vertices and coedges change. The edges around a vertex
 * form a singly linked ring: each edge holds the next one for either end, and the vertex holds one
 * edge as the way in. A null next means that the edge isn't in that ring, and unlinking relies on
 * this to leave the vertex alone. The coedges have a ring of their own, entered through the first
 * coedge.
 */
#include "cdtk/topology/CDtkTopo_Edge.h"

#include "cdtk/topology/CDtkTopo_Face.h"

using enum EdgeEnd;

CDtkTopo_Edge::CDtkTopo_Edge(CDtkTopo_Vertex* start, CDtkTopo_Vertex* end,
                             std::shared_ptr<CDtk3d_Curve> curve)
    : CDtkTopo_Edge() {
  m_curve = std::move(curve);
  SetStartVertex(start);
  SetEndVertex(end);
}

CDtkTopo_Edge::~CDtkTopo_Edge() {
  UnlinkFromVertices();
  UnlinkSameEdge();
  if (m_firstCoEdge) m_firstCoEdge->SetEdgeOnRing(nullptr);
}

std::unique_ptr<CDtkTopo_Edge> CDtkTopo_Edge::Copy(CopyLink link) {
  auto copy = std::make_unique<CDtkTopo_Edge>(StartVertex(), EndVertex(),
                                              m_curve ? m_curve->Clone() : nullptr);
  copy->tolerance = tolerance;
  copy->sourceIds = sourceIds;
  FinishCopy(*copy, link);
  return copy;
}

Dtk_dir CDtkTopo_Edge::GetEndTangent(EdgeEnd end) const {
  if (!m_curve) return {};
  const Dtk_dir derivative = m_curve->DerivativeAt(ParamAt(*m_curve, end));
  // The derivative at the end points out of the edge, so it is turned: a line along +x gives +x at
  // its start and -x at its end.
  return end == kStart ? derivative : -derivative;
}

// Vertices

void CDtkTopo_Edge::SetVertex(EdgeEnd end, CDtkTopo_Vertex* vertex) {
  Tip& tip = At(end);
  if (tip.vertex == vertex) return;
  // An edge closed at this vertex stays in the ring for its other end.
  if (tip.next && tip.vertex != Vertex(Opposite(end))) UnlinkFromVertex(*tip.vertex);
  tip = {vertex, nullptr};
  LinkToVertex(end);
}

CDtkTopo_Edge* CDtkTopo_Edge::GetNextEdgeAtVertex(const CDtkTopo_Vertex& vertex) const {
  for (const Tip& tip : m_tips) {
    if (tip.vertex == &vertex) return tip.next;
  }
  return nullptr;
}

// Both ends of a closed edge are set, as lookups return the first match.
void CDtkTopo_Edge::SetNextEdgeAtVertex(const CDtkTopo_Vertex& vertex, CDtkTopo_Edge* next) {
  for (Tip& tip : m_tips) {
    if (tip.vertex == &vertex) tip.next = next;
  }
}

void CDtkTopo_Edge::LinkToVertex(EdgeEnd end) {
  CDtkTopo_Vertex* vertex = Vertex(end);
  if (!vertex) return;
  if (const Tip& other = At(Opposite(end)); other.vertex == vertex && other.next) {
    // The other end has already joined this ring; sharing its link keeps a closed edge from
    // standing there twice.
    At(end).next = other.next;
  } else if (CDtkTopo_Edge* entry = vertex->Edge(); !entry) {
    vertex->SetEdge(this);
    // The first edge at a vertex is a ring of one and follows itself.
    SetNextEdgeAtVertex(*vertex, this);
  } else if (!vertex->HasEdge(*this)) {
    // Inserted behind the entry: with A the entry of ring A, B, a new C makes it A, C, B. The
    // entry's old link has to be read before the next line replaces it.
    SetNextEdgeAtVertex(*vertex, entry->GetNextEdgeAtVertex(*vertex));
    entry->SetNextEdgeAtVertex(*vertex, this);
  }
}

void CDtkTopo_Edge::UnlinkFromVertex(CDtkTopo_Vertex& vertex) {
  CDtkTopo_Edge* next = GetNextEdgeAtVertex(vertex);
  if (!next) return;
  CDtkTopo_Edge* previous = next;
  // There are no backward links, so the walk goes round until it meets the edge before this one.
  // It ends only in a closed ring; an edge alone finds itself.
  while (previous->GetNextEdgeAtVertex(vertex) != this)
    previous = previous->GetNextEdgeAtVertex(vertex);
  previous->SetNextEdgeAtVertex(vertex, next);
  if (vertex.Edge() == this) vertex.SetEdge(previous == this ? nullptr : previous);
  // Comes last, since for a lone edge the relinking above has just pointed it at itself again.
  SetNextEdgeAtVertex(vertex, nullptr);
}

// A vertex whose ring the edge has left may be gone, and isn't touched.
void CDtkTopo_Edge::UnlinkFromVertices() {
  for (const Tip& tip : m_tips) {
    // For a closed edge the first pass clears both links, so the second does nothing.
    if (tip.next) UnlinkFromVertex(*tip.vertex);
  }
}

void CDtkTopo_Edge::ClearVertexLinks() {
  // Neighbours and vertices keep pointing at this edge, so its rings are broken until they are
  // rebuilt.
  for (Tip& tip : m_tips) tip.next = nullptr;
}

void CDtkTopo_Edge::LinkVertices(const CDtkTopo_Edge& other, bool sameSense) {
  for (const EdgeEnd end : {kStart, kEnd}) {
    // With opposite senses, this edge's start matches the other's end.
    CDtkTopo_Vertex* twin = other.Vertex(sameSense ? end : Opposite(end));
    if (twin && Vertex(end)) Vertex(end)->LinkCoincident(*twin);
  }
}

// Coedges

std::vector<CDtkTopo_CoEdge*> CDtkTopo_Edge::CoEdges() const {
  return m_firstCoEdge ? m_firstCoEdge->RingMembers() : std::vector<CDtkTopo_CoEdge*>();
}

CDtkTopo_CoEdge* CDtkTopo_Edge::GetCoEdge(uint32_t withFlags) const {
  CDtkTopo_CoEdge* at = m_firstCoEdge;
  while (at && !at->HasAll(withFlags))
    at = &at->Partner() == m_firstCoEdge ? nullptr : &at->Partner();
  return at;
}

int CDtkTopo_Edge::CountCoEdges() const { return m_firstCoEdge ? m_firstCoEdge->CountRing() : 0; }

void CDtkTopo_Edge::TakeCoEdges(CDtkTopo_Edge& other, bool sameSense) {
  if (&other == this || other.IsUnused()) return;
  for (CDtkTopo_CoEdge* coedge : other.CoEdges()) {
    // Turned while still on the other edge, so each coedge keeps its direction of travel on the
    // new one.
    if (!sameSense) coedge->TurnAgainstEdge();
    if (CDtkTopo_Face* face = coedge->Face()) face->Set(FaceFlag::kSelected);
  }
  sourceIds = {};
  // The other edge gives up its first coedge before the join, so its destructor can't later clear
  // the edge from coedges that have moved.
  std::exchange(other.m_firstCoEdge, nullptr)->SetEdge(this);
  m_firstCoEdge->SetEdgeOnRing(this);
  other.UnlinkFromVertices();
}

std::optional<std::array<CDtkTopo_Edge::Use, 2>> CDtkTopo_Edge::GetAdjacentFaces() const {
  if (!m_firstCoEdge) return std::nullopt;
  CDtkTopo_CoEdge& partner = m_firstCoEdge->Partner();
  return std::array{Use{m_firstCoEdge->Face(), m_firstCoEdge}, Use{partner.Face(), &partner}};
}

CDtkTopo_Face* CDtkTopo_Edge::GetAdjacentFace() const {
  CDtkTopo_Face* face = m_firstCoEdge ? m_firstCoEdge->Face() : nullptr;
  if (!face) return nullptr;
  const CDtkTopo_CoEdge& partner = m_firstCoEdge->Partner();
  const bool bothInLoops =
      m_firstCoEdge->Has(CoEdgeFlag::kInLoop) && partner.Has(CoEdgeFlag::kInLoop);
  // A lone coedge is its own partner. It passes this test if the edge has a curve, as on an open
  // border, and its face is returned.
  if (bothInLoops && (&partner != m_firstCoEdge || !m_curve)) return nullptr;
  // The first coedge's face wins if it is preferred or the partner has none; in the other cases
  // the partner's face is taken, without a look at its own flag.
  return face->Has(FaceFlag::kPreferred) || !partner.Face() ? face : partner.Face();
}

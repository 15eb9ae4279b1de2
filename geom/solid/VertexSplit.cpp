#include "geom/solid/VertexSplit.h"

#include <algorithm>
#include <unordered_set>

namespace {

using enum EdgeEnd;

void Repoint(CDtkTopo_Edge& edge, const CDtkTopo_Vertex& from, CDtkTopo_Vertex& to) {
  for (const EdgeEnd end : {kStart, kEnd}) {
    if (edge.Vertex(end) == &from) edge.SetVertex(end, &to);
  }
}

}  // namespace

CDtkTopo_Vertex& VertexSplit::AddCopy() {
  if (m_copies.empty()) NoteWhatHoldsTogether();
  m_copies.push_back(&m_solid.AddVertex(m_vertex.Copy()));
  return *m_copies.back();
}

void VertexSplit::Move(CDtkTopo_Edge& edge, CDtkTopo_Vertex& copy) {
  Repoint(edge, m_vertex, copy);
}

void VertexSplit::NoteWhatHoldsTogether() {
  for (const CDtkTopo_Edge* edge : m_vertex.Edges()) {
    if (edge->StartVertex() == edge->EndVertex()) m_closedEdges.push_back(edge);
    for (CDtkTopo_CoEdge* coedge : edge->CoEdges()) {
      if (!coedge->Wire() || coedge->GetStartVertex() != &m_vertex) continue;
      CDtkTopo_CoEdge& before = coedge->Wire()->GetPreviousCoEdge(*coedge);
      if (before.GetEndVertex() == &m_vertex) m_joints.push_back({&before, coedge});
    }
  }
}

bool VertexSplit::IsSound() const {
  const auto isWhole = [](const Joint& joint) {
    return joint.before->GetEndVertex() == joint.after->GetStartVertex();
  };
  const auto isClosed = [](const CDtkTopo_Edge* edge) {
    return edge->StartVertex() == edge->EndVertex();
  };
  return !m_refused && std::ranges::all_of(m_joints, isWhole) &&
         std::ranges::all_of(m_closedEdges, isClosed);
}

bool VertexSplit::Settle() {
  if (m_copies.empty() || IsSound()) return true;
  TakeBack();
  SplitByLoops();
  return false;
}

void VertexSplit::TakeBack() {
  for (CDtkTopo_Vertex* copy : m_copies) {
    for (CDtkTopo_Edge* edge : copy->Edges()) Repoint(*edge, *copy, m_vertex);
    m_solid.RemoveVertex(*copy);
  }
  m_copies.clear();
}

std::vector<CDtkTopo_Edge*> VertexSplit::JoinedByLoops(CDtkTopo_Edge& first) const {
  std::vector<CDtkTopo_Edge*> group{&first};
  std::unordered_set<const CDtkTopo_Edge*> seen{&first};
  const auto add = [&](const CDtkTopo_CoEdge& coedge, const CDtkTopo_Vertex* vertex) {
    if (vertex == &m_vertex && seen.insert(coedge.Edge()).second) group.push_back(coedge.Edge());
  };
  for (size_t i = 0; i < group.size(); ++i) {
    for (const CDtkTopo_CoEdge* coedge : group[i]->CoEdges()) {
      if (!coedge->Wire()) continue;
      const CDtkTopo_CoEdge& before = coedge->Wire()->GetPreviousCoEdge(*coedge);
      const CDtkTopo_CoEdge& after = coedge->Wire()->GetNextCoEdge(*coedge);
      if (coedge->GetStartVertex() == &m_vertex) add(before, before.GetEndVertex());
      if (coedge->GetEndVertex() == &m_vertex) add(after, after.GetStartVertex());
    }
  }
  return group;
}

void VertexSplit::SplitByLoops() {
  std::unordered_set<const CDtkTopo_Edge*> placed;
  for (CDtkTopo_Edge* edge : m_vertex.Edges()) {
    if (edge->IsUnused() || placed.contains(edge)) continue;
    const std::vector<CDtkTopo_Edge*> group = JoinedByLoops(*edge);
    if (!placed.empty()) {
      CDtkTopo_Vertex& copy = m_solid.AddVertex(m_vertex.Copy());
      for (CDtkTopo_Edge* member : group) Repoint(*member, m_vertex, copy);
    }
    placed.insert(group.begin(), group.end());
  }
}

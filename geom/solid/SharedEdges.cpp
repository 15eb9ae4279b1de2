#include "geom/solid/SharedEdges.h"

#include <unordered_map>
#include <unordered_set>

#include "geom/solid/VertexSplit.h"

namespace {

using enum EdgeEnd;

CDtkTopo_Vertex& DetachedCopy(CDtkTopo_Solid& solid, CDtkTopo_Vertex& vertex) {
  CDtkTopo_Vertex& copy = solid.AddVertex(vertex.Copy());
  copy.Set(VertexFlag::kDetachedCopy);
  return copy;
}

void GiveOwnVertices(CDtkTopo_Solid& solid, CDtkTopo_Edge& edge) {
  CDtkTopo_Vertex *start = edge.StartVertex(), *end = edge.EndVertex();
  CDtkTopo_Vertex* newStart = start ? &DetachedCopy(solid, *start) : nullptr;
  edge.SetStartVertex(newStart);
  edge.SetEndVertex(start == end ? newStart : end ? &DetachedCopy(solid, *end) : nullptr);
}

// Two coedges of the face that run along an edge in opposite ways, as at a seam, stay together.
void GiveOwnEdges(CDtkTopo_Solid& solid, CDtkTopo_Face& face) {
  std::unordered_map<const CDtkTopo_Edge*, CDtkTopo_CoEdge*> waiting;
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    const CDtkTopo_Edge* shared = coedge->Edge();
    if (!shared) continue;
    CDtkTopo_CoEdge*& earlier = waiting[shared];
    if (earlier && earlier->IsReversed() != coedge->IsReversed()) {
      coedge->DetachFromEdge();
      coedge->SetEdge(earlier->Edge());
      earlier = nullptr;
      continue;
    }
    CDtkTopo_Edge& own = GiveOwnEdge(solid, *coedge);
    own.Set(EdgeFlag::kDetachedCopy);
    GiveOwnVertices(solid, own);
    earlier = coedge;
  }
}

using Joint = std::array<CDtkTopo_CoEdge*, 2>;

std::vector<Joint> JointsOf(const CDtkTopo_Face& face) {
  std::vector<Joint> joints;
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    CDtkTopo_CoEdge& before = coedge->Wire()->GetPreviousCoEdge(*coedge);
    const CDtkTopo_Vertex *end = before.GetEndVertex(), *start = coedge->GetStartVertex();
    if (start && end && end->IsSameRing(*start)) joints.push_back({&before, coedge});
  }
  return joints;
}

void DetachFace(CDtkTopo_Solid& solid, CDtkTopo_Face& face) {
  const std::vector<Joint> joints = JointsOf(face);
  solid.AddShell().TakeFace(face);
  GiveOwnEdges(solid, face);
  for (const auto& [before, after] : joints)
    before->GetEndVertex()->LinkCoincident(*after->GetStartVertex());
}

std::vector<CDtkTopo_Edge*> EdgesNow(const CDtkTopo_Solid& solid) {
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge& edge : solid.Edges()) edges.push_back(&edge);
  return edges;
}

std::unordered_set<const CDtkTopo_Face*> FacesAtLooseEdges(const CDtkTopo_Solid& solid,
                                                           double limit) {
  std::unordered_set<const CDtkTopo_Face*> faces;
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    const auto sides = edge.GetAdjacentFaces();
    if (!sides || !(edge.tolerance > limit)) continue;
    for (const CDtkTopo_Edge::Use& side : *sides) {
      if (side.face) faces.insert(side.face);
    }
  }
  return faces;
}

CDtkTopo_Edge& SplitApart(CDtkTopo_Solid& solid, CDtkTopo_CoEdge& coedge) {
  coedge.Edge()->Set(EdgeFlag::kSplitApart);  // the copy has it, too
  return GiveOwnEdge(solid, coedge);
}

void SplitOpenEdge(CDtkTopo_Solid& solid, const std::vector<CDtkTopo_CoEdge*>& coedges) {
  if (coedges.size() < 2) return;
  if (coedges.size() == 2 && coedges[0]->IsReversed() != coedges[1]->IsReversed()) return;
  for (size_t i = 1; i < coedges.size(); ++i) SplitApart(solid, *coedges[i]);
}

// The copies get vertices of their own, to which the neighbours in the coedges' loops go, too.
void SplitClosedEdge(CDtkTopo_Solid& solid, const CDtkTopo_Edge& edge,
                     const std::vector<CDtkTopo_CoEdge*>& coedges) {
  if (coedges.size() <= 2 || !edge.StartVertex()) return;
  VertexSplit split(solid, *edge.StartVertex());
  for (size_t i = 1; i < coedges.size(); ++i) {
    CDtkTopo_Vertex& vertex = split.AddCopy();
    split.Move(SplitApart(solid, *coedges[i]), vertex);
    const CDtkTopo_Wire* wire = coedges[i]->Wire();
    if (!wire) continue;
    for (const CDtkTopo_CoEdge* neighbour :
         {&wire->GetPreviousCoEdge(*coedges[i]), &wire->GetNextCoEdge(*coedges[i])}) {
      if (neighbour != coedges[i] && neighbour->Edge() && neighbour->Edge() != &edge)
        split.Move(*neighbour->Edge(), vertex);
    }
  }
  split.Settle();
}

}  // namespace

CDtkTopo_Edge& GiveOwnEdge(CDtkTopo_Solid& solid, CDtkTopo_CoEdge& coedge) {
  CDtkTopo_Edge& copy = solid.AddEdge(coedge.Edge()->Copy());
  coedge.DetachFromEdge();
  coedge.SetEdge(&copy);
  return copy;
}

void SeparateNonManifoldFaces(CDtkTopo_Solid& solid) {
  std::unordered_set<const CDtkTopo_Face*> separated;
  for (const CDtkTopo_Edge* edge : EdgesNow(solid)) {
    const std::vector<CDtkTopo_CoEdge*> coedges = edge->CoEdges();
    if (coedges.size() <= 2) continue;
    for (const CDtkTopo_CoEdge* coedge : coedges) {
      CDtkTopo_Face* face = coedge->Face();
      if (face && separated.insert(face).second) DetachFace(solid, *face);
    }
  }
}

void DetachFacesByEdgeTolerance(CDtkTopo_Solid& solid, double limit) {
  const auto loose = FacesAtLooseEdges(solid, limit);
  if (loose.empty()) return;
  std::vector<CDtkTopo_Face*> detached;
  for (CDtkTopo_Shell& shell : solid.Shells()) {
    for (CDtkTopo_Face& face : shell.Faces()) {
      if (&face != shell.Faces().Last() && loose.contains(&face)) detached.push_back(&face);
    }
  }
  for (CDtkTopo_Face* face : detached) DetachFace(solid, *face);
}

void SplitNonManifoldEdges(CDtkTopo_Solid& solid) {
  for (const CDtkTopo_Edge* edge : EdgesNow(solid)) {
    if (!edge->Curve()) continue;
    const std::vector<CDtkTopo_CoEdge*> coedges = edge->CoEdges();
    if (edge->StartVertex() != edge->EndVertex()) {
      SplitOpenEdge(solid, coedges);
    } else {
      SplitClosedEdge(solid, *edge, coedges);
    }
  }
}

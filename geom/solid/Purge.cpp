#include "geom/solid/Purge.h"

#include <algorithm>

#include "cdtk/faces/EdgeConvexity.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "geom/bridge/faces/LostFaces.h"

namespace {

using cdtk::Distance;
using cdtk::kCoarseTolerance;
using cdtk::kTolerance;
using enum EdgeEnd;

// Gaps up to this part of a curve's length don't count at its ends.
constexpr double kNegligiblePart = 0.01;

void CountEdgeUses(CDtkTopo_Solid& solid) {
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.useCount = 0;
  for (const CDtkTopo_Face& face : solid.Faces()) {
    for (const CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      if (coedge->Edge()) ++coedge->Edge()->useCount;
    }
  }
}

// True when an end has moved.
bool EndAtRepresentatives(CDtkTopo_Edge& edge) {
  bool moved = false;
  for (const EdgeEnd end : {kStart, kEnd}) {
    CDtkTopo_Vertex* vertex = edge.Vertex(end);
    if (!vertex) continue;
    CDtkTopo_Vertex& representative = vertex->GetRingRepresentative();
    moved |= Distance(representative.Point(), vertex->Point()) > kTolerance;
    edge.SetVertex(end, &representative);
    ++representative.useCount;
  }
  return moved;
}

// Ends that have passed each other on a closed curve would leave the rest of its turn.
void SetLimitsNearby(CDtk3d_Curve& curve, const Dtk_pnt& start, const Dtk_pnt& end) {
  const Dtk_Range before = curve.Range();
  curve.SetLimits(start, end);
  if (curve.IsPeriodic() && curve.Range().Length() - before.Length() > curve.Period() / 2)
    curve.SetRange(before.start, before.end);
}

void FitCurveToVertices(CDtkTopo_Edge& edge) {
  const CDtkTopo_Vertex *start = edge.StartVertex(), *end = edge.EndVertex();
  if (!edge.Curve() || edge.Curve()->IsClosed() || edge.Curve()->HasOffset()) return;
  if (!start || !end || start->IsCoincident(end, kTolerance)) return;
  CDtk3d_Curve& curve = *edge.EditCurve();
  auto* nurbs = curve.As<CDtk3d_CNurbs>();
  if (!nurbs) return SetLimitsNearby(curve, start->Point(), end->Point());
  const double reach = kNegligiblePart * curve.GetLength(kCoarseTolerance);
  const auto endPoint = [&](const Dtk_pnt& own, const CDtkTopo_Vertex& vertex) {
    return Distance(own, vertex.Point()) < reach ? vertex.Point() : own;
  };
  nurbs->TrimToPoints(endPoint(curve.StartPoint(), *start), endPoint(curve.EndPoint(), *end));
}

// Whether the wire would keep something without the edge.
bool CanSpare(const CDtkTopo_CoEdge& coedge) {
  if (!coedge.Wire()) return false;
  return std::ranges::any_of(coedge.Wire()->Loop(), [&](const CDtkTopo_CoEdge* other) {
    return other->Edge() != coedge.Edge();
  });
}

bool IsCollapsed(const CDtkTopo_Edge& edge) {
  return edge.GetAdjacentFace() && edge.StartVertex() == edge.EndVertex() && edge.Curve() &&
         !ClosesByItself(*edge.Curve());
}

void PutLeadingCoEdgeFirst(CDtkTopo_Edge& edge) {
  const CDtk3d_Curve* curve = edge.Curve();
  if (!curve || edge.Has(EdgeFlag::kSmooth) || edge.IsUnused() || edge.GetAdjacentFace()) return;
  const CDtkTopo_CoEdge& first = *edge.GetCoEdge();
  CDtkTopo_CoEdge& second = first.Partner();
  if (!first.PCurve() || !second.PCurve() || !first.Surface() || !second.Surface()) return;
  const auto middle = curve->EvaluateD1(curve->Range().Middle());
  if (!middle) return;
  const auto normalOf = [&](const CDtkTopo_CoEdge& coedge) {
    return coedge.Surface()->Normal(ParamOfEdgePoint(coedge, middle->P));
  };
  if (normalOf(first).CrossProduct(normalOf(second)).DotProduct(middle->D1) < 0)
    edge.SetFirstCoEdge(second);
}

void LinkAnew(CDtkTopo_Edge& edge) {
  edge.ClearVertexLinks();
  edge.LinkToVertex(kStart);
  edge.LinkToVertex(kEnd);
}

}  // namespace

void NumberVertices(CDtkTopo_Solid& solid) {
  int32_t number = 0;
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) vertex.id = number++;
}

void PurgeUnusedEdges(CDtkTopo_Solid& solid, EdgeCurves curves) {
  CountEdgeUses(solid);
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) vertex.useCount = 0;
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (edge.useCount == 0 && !edge.Has(EdgeFlag::kProtected)) {
      solid.RemoveEdge(edge);
      continue;
    }
    edge.Clear(EdgeFlag::kBehindCut | EdgeFlag::kPlaced);
    edge.useCount = 0;
    if (EndAtRepresentatives(edge) && curves == EdgeCurves::kFitToVertices)
      FitCurveToVertices(edge);
  }
}

void PurgeUnusedVertices(CDtkTopo_Solid& solid) {
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) {
    if (vertex.useCount == 0 && !vertex.Has(VertexFlag::kKeepUnused)) {
      solid.RemoveVertex(vertex);
      continue;
    }
    vertex.useCount = 0;
    vertex.flags &= VertexFlag::kKeepUnused;
  }
}

void RenumberAndPurge(CDtkTopo_Solid& solid, EdgeCurves curves) {
  NumberVertices(solid);
  PurgeUnusedEdges(solid, curves);
  PurgeUnusedVertices(solid);
}

int RemoveFacesWithoutWires(CDtkTopo_Solid& solid) {
  int count = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    face.RemoveEmptyWires();
    if (!face.Wires().IsEmpty()) continue;
    NoteLost(face);
    solid.RemoveFace(face);
    ++count;
  }
  return count;
}

int RemoveEmptyShells(CDtkTopo_Solid& solid) {
  int count = 0;
  for (CDtkTopo_Shell& shell : solid.Shells()) {
    if (!shell.Faces().IsEmpty()) continue;
    solid.RemoveShell(shell);
    ++count;
  }
  return count;
}

bool ClosesByItself(const CDtk3d_Curve& curve) {
  return curve.IsClosed() || Distance(curve.StartPoint(), curve.EndPoint()) <
                                 kNegligiblePart * curve.GetLength(kCoarseTolerance);
}

void RemoveCollapsedEdges(CDtkTopo_Solid& solid) {
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (!IsCollapsed(edge)) continue;
    const std::vector<CDtkTopo_CoEdge*> coedges = edge.CoEdges();
    if (!std::ranges::all_of(coedges, [](const auto* coedge) { return CanSpare(*coedge); }))
      continue;
    for (CDtkTopo_CoEdge* coedge : coedges) coedge->Wire()->RemoveCoEdge(*coedge);
    solid.RemoveEdge(edge);
  }
}

void RelinkVertexEdges(CDtkTopo_Solid& solid) {
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) vertex.SetEdge(nullptr);
  for (CDtkTopo_Edge& edge : solid.Edges()) LinkAnew(edge);
}

void RebuildVertexEdgeLinks(CDtkTopo_Solid& solid, EdgeSenses senses) {
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) {
    vertex.useCount = 0;
    vertex.Clear(VertexFlag::kPassMark | VertexFlag::kLoose);
    vertex.SetEdge(nullptr);
  }
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    edge.useCount = 0;
    edge.Clear(EdgeFlag::kSelected | EdgeFlag::kLoose);
    if (senses == EdgeSenses::kOrient) PutLeadingCoEdgeFirst(edge);
    edge.UnlinkSameEdge();
    LinkAnew(edge);
    if (edge.StartVertex()) ++edge.StartVertex()->useCount;
    if (edge.EndVertex() && edge.EndVertex() != edge.StartVertex()) ++edge.EndVertex()->useCount;
  }
}

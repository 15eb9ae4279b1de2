// A curve from a start vertex to an end vertex; the curve's range is the edge. Without a curve it
// stands for a pole, or waits for one.
//
// An edge stands once in the ring of edges around each of its vertices, and in a ring with the
// edges that mean the same one. When it is deleted it leaves these, and its coedges lose their
// edge.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/topology/CDtkTools_Ref.h"
#include "cdtk/topology/CDtkTopo_Vertex.h"

class CDtkTopo_CoEdge;

// Of an edge, a curve or a coedge, each in its own direction.
enum class EdgeEnd { kStart, kEnd };
constexpr EdgeEnd Opposite(EdgeEnd end) {
  return end == EdgeEnd::kStart ? EdgeEnd::kEnd : EdgeEnd::kStart;
}
inline double ParamAt(const CDtk_CurveState& curve, EdgeEnd end) {
  return end == EdgeEnd::kStart ? curve.Start() : curve.End();
}

class CDtkTopo_Edge final : public CDtkTopo_Shape {
 public:
  CDtkTopo_Edge() : CDtkTopo_Shape(CDtkTopo_ShapeKind::kEdge) {}
  CDtkTopo_Edge(CDtkTopo_Vertex* start, CDtkTopo_Vertex* end, std::shared_ptr<CDtk3d_Curve> curve);
  ~CDtkTopo_Edge() override;
  // Between the same vertices, on a clone of the curve, without coedges.
  std::unique_ptr<CDtkTopo_Edge> Copy(CopyLink link = {});
  void Write(CDtkTools_BrepFile& file) const override;

  // Curve

  const CDtk3d_Curve* Curve() const { return m_curve.get(); }
  const std::shared_ptr<CDtk3d_Curve>& SharedCurve() const { return m_curve; }
  CDtk3d_Curve* EditCurve() { return Unshared(m_curve); }
  void SetCurve(std::shared_ptr<CDtk3d_Curve> curve) { m_curve = std::move(curve); }
  Dtk_dir GetEndTangent(EdgeEnd end) const;  // into the edge, of any length; zero without a curve

  // Vertices

  CDtkTopo_Vertex* Vertex(EdgeEnd end) const { return At(end).vertex; }
  CDtkTopo_Vertex* StartVertex() const { return Vertex(EdgeEnd::kStart); }
  CDtkTopo_Vertex* EndVertex() const { return Vertex(EdgeEnd::kEnd); }
  // These keep the rings whole.
  void SetVertex(EdgeEnd end, CDtkTopo_Vertex* vertex);
  void SetStartVertex(CDtkTopo_Vertex* vertex) { SetVertex(EdgeEnd::kStart, vertex); }
  void SetEndVertex(CDtkTopo_Vertex* vertex) { SetVertex(EdgeEnd::kEnd, vertex); }
  CDtkTopo_Edge* GetNextEdgeAtVertex(const CDtkTopo_Vertex& vertex) const;
  // These change the rings only: the edge keeps its vertices.
  void LinkToVertex(EdgeEnd end);
  void UnlinkFromVertex(CDtkTopo_Vertex& vertex);
  void ClearVertexLinks();  // for whoever builds all rings anew

  // Edges that mean the same one

  CDtkTopo_Edge& NextSameEdge() const { return *m_nextSame; }
  void LinkSameEdge(CDtkTopo_Edge& other) { Ring::Join(*this, other); }
  void UnlinkSameEdge() { Ring::Leave(*this); }
  bool IsSameEdge(const CDtkTopo_Edge& other) const { return Ring::Holds(*this, other); }
  void LinkVertices(const CDtkTopo_Edge& other, bool sameSense);  // as coincident

  // Coedges

  CDtkTopo_CoEdge* GetCoEdge(uint32_t withFlags = 0) const;  // the first that has them
  void SetFirstCoEdge(CDtkTopo_CoEdge& member) { m_firstCoEdge = &member; }
  std::vector<CDtkTopo_CoEdge*> CoEdges() const;
  int CountCoEdges() const;
  bool IsUnused() const { return !m_firstCoEdge; }
  // Their faces get kSelected and this edge loses its source ids. The other is left in no vertex's
  // ring.
  void TakeCoEdges(CDtkTopo_Edge& other, bool sameSense);

  struct Use {
    CDtkTopo_Face* face = nullptr;
    CDtkTopo_CoEdge* coedge = nullptr;
  };
  // The first coedge and its partner; a lone one twice.
  std::optional<std::array<Use, 2>> GetAdjacentFaces() const;
  // The face of an edge that doesn't lie between two loops; null for one that does, and for an edge
  // of a loop that has no curve.
  CDtkTopo_Face* GetAdjacentFace() const;

  CDtkTools_Ref sourceIds;
  double tolerance = kUnsetTolerance;

 private:
  friend class CDtkTopo_CoEdge;

  struct Tip {
    CDtkTopo_Vertex* vertex = nullptr;
    CDtkTopo_Edge* next = nullptr;  // around it; a closed edge has the same at both ends
  };
  Tip& At(EdgeEnd end) { return m_tips[static_cast<size_t>(end)]; }
  const Tip& At(EdgeEnd end) const { return m_tips[static_cast<size_t>(end)]; }
  void SetNextEdgeAtVertex(const CDtkTopo_Vertex& vertex, CDtkTopo_Edge* next);
  void UnlinkFromVertices();

  std::array<Tip, 2> m_tips{};
  std::shared_ptr<CDtk3d_Curve> m_curve;
  CDtkTopo_CoEdge* m_firstCoEdge = nullptr;
  CDtkTopo_Edge* m_nextSame = this;
  using Ring = CDtkTopo_Ring<CDtkTopo_Edge, &CDtkTopo_Edge::m_nextSame>;
};

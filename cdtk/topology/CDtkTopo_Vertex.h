// A point where edges end. It stands in a ring with the vertices that mean the same point, and
// knows one of the edges around it. Those have to leave it before it is deleted.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Ring.h"
#include "cdtk/topology/CDtkTopo_Shape.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class CDtkTopo_Edge;
class CDtkTopo_Face;

class CDtkTopo_Vertex final : public CDtkTopo_Shape {
 public:
  explicit CDtkTopo_Vertex(const Dtk_pnt& point = {})
      : CDtkTopo_Shape(CDtkTopo_ShapeKind::kVertex), m_point(point) {}
  ~CDtkTopo_Vertex() override { UnlinkCoincident(); }
  std::unique_ptr<CDtkTopo_Vertex> Copy(CopyLink link = {});  // in no ring, and without edges
  void Write(CDtkTools_BrepFile& file) const override;

  const Dtk_pnt& Point() const { return m_point; }
  void SetPoint(const Dtk_pnt& point) { m_point = point; }

  // Coincident vertices

  CDtkTopo_Vertex& NextCoincident() const { return *m_nextCoincident; }
  void LinkCoincident(CDtkTopo_Vertex& other) { Ring::Join(*this, other); }
  void UnlinkCoincident() { Ring::Leave(*this); }
  bool IsSameRing(const CDtkTopo_Vertex& other) const { return Ring::Holds(*this, other); }
  bool IsCoincident(const CDtkTopo_Vertex* other, double reach) const;  // linked, or nearer
  CDtkTopo_Vertex& GetRingRepresentative();  // the first with the smallest id
  void ClearRingFlags(uint32_t mask);

  // Edges

  CDtkTopo_Edge* Edge() const { return m_edge; }
  void SetEdge(CDtkTopo_Edge* edge);  // one that doesn't end here is ignored
  std::vector<CDtkTopo_Edge*> Edges() const;
  bool HasEdge(const CDtkTopo_Edge& edge) const;
  int CountEdgesNotInsideFace(const CDtkTopo_Face* face) const;  // of those that have coedges

  double tolerance = kUnsetTolerance;

 private:
  CDtkTopo_Edge* EdgeAfter(const CDtkTopo_Edge& edge) const;  // null when the round is done

  Dtk_pnt m_point;
  CDtkTopo_Edge* m_edge = nullptr;
  CDtkTopo_Vertex* m_nextCoincident = this;
  using Ring = CDtkTopo_Ring<CDtkTopo_Vertex, &CDtkTopo_Vertex::m_nextCoincident>;
};

// One use of an edge by a wire, with the edge's image in the face's (u, v). That pcurve starts
// where the edge's curve starts; a reversed coedge runs against both. "Start" and "end" are the
// coedge's.
//
// The coedges of an edge form a ring. A coedge that is deleted leaves its ring and its wire.
#pragma once

#include <optional>
#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/topology/CDtkTopo_Edge.h"

class CDtkTopo_Wire;

class CDtkTopo_CoEdge final : public CDtkTopo_Shape {
 public:
  explicit CDtkTopo_CoEdge(CDtkTopo_Edge* edge = nullptr, std::shared_ptr<CDtk2d_Curve> pcurve = {},
                           uint32_t initialFlags = CoEdgeFlag::kActive);
  ~CDtkTopo_CoEdge() override;
  void Write(CDtkTools_BrepFile& file) const override;

  // Null where there is none.
  CDtkTopo_Edge* Edge() const { return m_edge; }
  const CDtk3d_Curve* Curve() const { return m_edge ? m_edge->Curve() : nullptr; }
  CDtkTopo_Wire* Wire() const { return m_wire; }
  CDtkTopo_Face* Face() const;
  const CDtk3d_Surf* Surface() const;

  // Ring and edge

  CDtkTopo_CoEdge& Partner() const { return *m_partner; }  // the next of the ring, perhaps itself
  bool IsAlone() const { return m_partner == this; }
  // The other one where the edge has two; else null.
  CDtkTopo_CoEdge* OnlyPartner() const {
    return !IsAlone() && m_partner->m_partner == this ? m_partner : nullptr;
  }
  std::vector<CDtkTopo_CoEdge*> RingMembers() { return Ring::Members(*this); }
  bool IsSameRing(const CDtkTopo_CoEdge& other) const { return Ring::Holds(*this, other); }
  int CountRing() const { return Ring::Count(*this); }
  // Its whole ring joins the edge's: a coedge that moves alone is detached first.
  void SetEdge(CDtkTopo_Edge* edge);
  // It still names the edge afterwards, and needs SetEdge before that one is deleted.
  void DetachFromEdge();
  void SetRingPartner(CDtkTopo_CoEdge& partner);  // detached, then in the ring before the partner
  // Alone, and turned when the curves run opposite ways. The ends of both edges are linked.
  void MoveToEdge(CDtkTopo_Edge& edge);
  // These two leave the edges' first coedges as they are.
  void MergeRing(CDtkTopo_CoEdge& other) { Ring::Join(*this, other); }
  void SetEdgeOnRing(CDtkTopo_Edge* edge);

  // Sense and vertices

  bool IsReversed() const { return Has(CoEdgeFlag::kReversed); }
  bool RunsLikePartner() const { return IsReversed() == m_partner->IsReversed(); }
  void ToggleReversed() { Toggle(CoEdgeFlag::kReversed); }
  void TurnAgainstEdge();  // sense and pcurve: the same way, for an edge that runs the other way
  EdgeEnd OnEdge(EdgeEnd end) const { return IsReversed() ? Opposite(end) : end; }
  CDtkTopo_Vertex* GetVertex(EdgeEnd end) const {
    return m_edge ? m_edge->Vertex(OnEdge(end)) : nullptr;
  }
  CDtkTopo_Vertex* GetStartVertex() const { return GetVertex(EdgeEnd::kStart); }
  CDtkTopo_Vertex* GetEndVertex() const { return GetVertex(EdgeEnd::kEnd); }
  void SetVertex(EdgeEnd end, CDtkTopo_Vertex* vertex) {
    if (m_edge) m_edge->SetVertex(OnEdge(end), vertex);
  }

  // In (u, v). Without a pcurve all answers are zero.

  const CDtk2d_Curve* PCurve() const { return m_pcurve.get(); }
  const std::shared_ptr<CDtk2d_Curve>& SharedPCurve() const { return m_pcurve; }
  CDtk2d_Curve* EditPCurve();  // to be changed right away: then the wire measures its box anew
  void SetPCurve(std::shared_ptr<CDtk2d_Curve> pcurve);

  Dtk_2dpnt GetPoint2d(EdgeEnd end) const;
  Dtk_2dpnt GetStartPoint2d() const { return GetPoint2d(EdgeEnd::kStart); }
  Dtk_2dpnt GetEndPoint2d() const { return GetPoint2d(EdgeEnd::kEnd); }
  Dtk_2dpnt GetMidPoint2d() const;
  // These three look AGAINST the direction of travel. The vectors have length 1.
  Dtk_2ddir GetTangent2d(EdgeEnd end) const;
  Dtk_2ddir GetNormal2d(EdgeEnd end) const { return GetTangent2d(end).Normal(); }
  double GetCurvature(EdgeEnd end) const;

  // The larger of the distances in (u, v) and in space.
  double GetPointDistance(const Dtk_2dpnt& p, const Dtk_2dpnt& q) const;
  struct Location {
    double t = 0, distance = 0;
    std::optional<EdgeEnd> end{};  // of the pcurve, when the point lies within the tolerance of it
  };
  // None when the foot lies outside the range, or more than 0.1 from the point.
  std::optional<Location> LocatePoint2d(const Dtk_2dpnt& uv, double tolerance) const;

  bool IsOppositeOnSamePCurve(const CDtkTopo_CoEdge& other) const;
  // Negative when `a` comes first: coedges of loose edges do, and among these the active ones.
  static int CompareForChaining(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b);

 private:
  friend class CDtkTopo_Wire;

  CDtkTopo_Edge* m_edge = nullptr;
  std::shared_ptr<CDtk2d_Curve> m_pcurve;
  CDtkTopo_Wire* m_wire = nullptr;
  CDtkTopo_CoEdge* m_partner = this;
  using Ring = CDtkTopo_Ring<CDtkTopo_CoEdge, &CDtkTopo_CoEdge::m_partner>;
};

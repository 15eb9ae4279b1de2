// A loop of coedges. It runs in the order in which they are stored, or against it when the wire is
// reversed, and from the last back to the first. Outer loops run clockwise about the face's normal.
//
// Whatever adds, removes or turns coedges marks the face as modified.
#pragma once

#include <optional>
#include <vector>

#include "cdtk/topology/CDtkTopo_CoEdge.h"
#include "cdtk/topology/CDtkTopo_Model.h"
#include "cdtk/topology/CDtkTopo_Run.h"

enum class StoredAt { kFront, kBack };
enum class LoopSide { kBefore, kAfter };
// Where coordinates count from in an area. It matters only for a loop that isn't closed in (u, v).
enum class AreaOrigin { kBoxCentre, kZero };

class CDtkTopo_Wire final : public CDtkTopo_Shape {
 public:
  using CoEdgePtr = std::unique_ptr<CDtkTopo_CoEdge>;

  explicit CDtkTopo_Wire(CDtkTopo_Model& model, uint32_t initialFlags = 0)
      : CDtkTopo_Shape(CDtkTopo_ShapeKind::kWire, initialFlags), m_coedges(model.coedges) {}
  ~CDtkTopo_Wire() override;
  void Write(CDtkTools_BrepFile& file) const override;

  CDtkTopo_Face* Face() const { return m_face; }
  bool IsReversed() const { return Has(WireFlag::kReversed); }

  // Walking

  const CDtkTopo_Run<CDtkTopo_CoEdge>& CoEdges() const { return m_coedges; }  // as they are stored
  std::vector<CDtkTopo_CoEdge*> Loop() const;                                 // as they run
  // Of the loop; null for an empty wire.
  CDtkTopo_CoEdge* GetFirstCoEdge() const {
    return IsReversed() ? m_coedges.Last() : m_coedges.First();
  }
  CDtkTopo_CoEdge* GetLastCoEdge() const {
    return IsReversed() ? m_coedges.First() : m_coedges.Last();
  }
  CDtkTopo_CoEdge& GetNextCoEdge(const CDtkTopo_CoEdge& coedge) const {
    return Neighbour(coedge, !IsReversed());
  }
  CDtkTopo_CoEdge& GetPreviousCoEdge(const CDtkTopo_CoEdge& coedge) const {
    return Neighbour(coedge, IsReversed());
  }
  int CountCoEdges() const { return m_coedges.Count(); }
  int CountCoEdgesWithCurve() const;
  bool TouchesOtherFace() const;
  int MarkEdges(uint32_t mask);  // selects those with all these flags; how many were new

  // Changing

  // Null stands for a new, empty coedge.
  CDtkTopo_CoEdge& AddCoEdge(CoEdgePtr coedge, StoredAt place = StoredAt::kBack);
  CDtkTopo_CoEdge& AddCoEdge(CoEdgePtr coedge, LoopSide side, CDtkTopo_CoEdge& neighbour);
  CoEdgePtr RemoveCoEdge(CDtkTopo_CoEdge& coedge);
  // They come to run against the order in which they were stored: before the last stored coedge, or
  // from the front.
  void TakeCoEdges(std::unique_ptr<CDtkTopo_Wire> other, StoredAt place);
  void SetFirstCoEdge(CDtkTopo_CoEdge& coedge, bool unlessOpen = false);  // the loop stays the same
  void Reverse();                                                         // with all its coedges
  // The order of the coedges from `first` to `last` in the loop; they keep their senses.
  void ReverseChain(CDtkTopo_CoEdge& last, CDtkTopo_CoEdge& first);

  // In (u, v)

  CDtk2d_Box GetUVBox() const;  // kept until a pcurve changes, or a coedge comes or goes
  // Positive for an outer loop. Straight lines close its gaps, unless it has kNotClosedInUV.
  double GetSignedArea(AreaOrigin origin = {}, AreaAxis axis = {}) const;
  double GetSignedAreaFrom(const Dtk_2dpnt& origin, AreaAxis axis) const;
  bool IsClosedInUV(double tolerance) const;
  // In space for points that are up to 0.1 apart.
  double GetUVDistance(const Dtk_2dpnt& p, const Dtk_2dpnt& q) const;
  void TransformPCurves(const CDtk2d_Matrix& matrix, const Dtk_2ddir& vector);
  void TranslatePCurves(const Dtk_2ddir& vector);

 private:
  friend class CDtkTopo_CoEdge;
  friend class CDtkTopo_Face;

  CDtkTopo_CoEdge& Neighbour(const CDtkTopo_CoEdge& coedge, bool storedLater) const;
  CDtkTopo_CoEdge& Insert(CoEdgePtr coedge, CDtkTopo_CoEdge* position, bool storedLater);
  void MarkFaceModified();

  CDtkTopo_Face* m_face = nullptr;
  CDtkTopo_Run<CDtkTopo_CoEdge> m_coedges;
  mutable std::optional<CDtk2d_Box> m_uvBox;
};

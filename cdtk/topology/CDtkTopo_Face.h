// A piece of a surface inside wires; without any, the whole surface. Beside them it may have a
// separate wire: a bag of loose coedges that wait to be chained into loops.
#pragma once

#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/topology/CDtkTopo_Wire.h"

namespace cdtk {

template <class Box>
void AddBox(Box& box, const Box& part) {
  if (!part.valid) return;
  box.AddPoint(part.min);
  box.AddPoint(part.max);
}

}  // namespace cdtk

class CDtkTopo_Face final : public CDtkTopo_Shape {
 public:
  static constexpr uint32_t kDefaultColour = 0x969696;  // also for a given 0

  explicit CDtkTopo_Face(CDtkTopo_Model& model, std::shared_ptr<CDtk3d_Surf> surface = {},
                         uint32_t packedColour = 0);
  ~CDtkTopo_Face() override { Ring::Leave(*this); }
  // On a clone of the surface, in no shell, without attributes and entity ids.
  std::unique_ptr<CDtkTopo_Face> CloneWithoutWires() const;
  void Write(CDtkTools_BrepFile& file) const override;

  CDtkTopo_Model& Model() const { return m_model; }
  CDtkTopo_Shell* Shell() const { return m_shell; }  // that took it last
  CDtkTopo_Solid* GetSolid() const;

  const CDtk3d_Surf* Surface() const { return m_surface.get(); }
  const std::shared_ptr<CDtk3d_Surf>& SharedSurface() const { return m_surface; }
  CDtk3d_Surf* EditSurface() { return Unshared(m_surface); }
  void SetSurface(std::shared_ptr<CDtk3d_Surf> surface) { m_surface = std::move(surface); }

  bool IsSameSense() const { return Has(FaceFlag::kSameSense); }
  void Reverse();  // its normal and its wires; that doesn't count as a modification

  // Wires. The separate one takes part only where it is named.

  const CDtkTopo_Run<CDtkTopo_Wire>& Wires() const { return m_wires; }
  CDtkTopo_Wire* GetNextWire(const CDtkTopo_Wire& wire) const { return m_wires.Next(&wire); }
  int CountWires(uint32_t mask = 0) const { return m_wires.Count(mask); }
  CDtkTopo_Wire& AddWire(std::unique_ptr<CDtkTopo_Wire> wire = {});  // null: a new, empty one
  std::unique_ptr<CDtkTopo_Wire> RemoveWire(CDtkTopo_Wire& wire);    // the separate one, too
  int RemoveEmptyWires();
  // Into one, with the separate wire; it runs through them from the last to the first. Null when
  // none is left.
  CDtkTopo_Wire* MergeWires();
  bool AreWiresClosed(double tolerance) const;  // those with kInLoops; false without wires

  CDtk2d_Box GetUVBox() const;  // with the separate wire

  CDtkTopo_Wire* SeparateWire() const { return m_separateWire.get(); }
  CDtkTopo_CoEdge& AddCoEdgeToSeparateWire(CDtkTopo_Wire::CoEdgePtr coedge, StoredAt place);

  // Coedges

  std::vector<CDtkTopo_CoEdge*> CoEdges() const;  // as they are stored now
  int CountCoEdges(bool withSeparateWire = false) const;
  CDtkTopo_CoEdge* FindOtherCoEdgeOnEdge(const CDtkTopo_CoEdge& coedge) const;
  bool HasCoEdgeWithoutCurve() const;

  // Faces that mean the same one

  CDtkTopo_Face& NextSameFace() const { return *m_nextSame; }
  void LinkSameFace(CDtkTopo_Face& other);
  std::vector<CDtkTopo_Face*> UnlinkSameFaces();  // its whole ring; returns the others, in order

  uint32_t colour;
  CDtkTools_Ref sourceIds;
  CDtk3d_Box box;

 private:
  friend class CDtkTopo_Shell;

  CDtkTopo_Model& m_model;
  CDtkTopo_Shell* m_shell = nullptr;
  std::shared_ptr<CDtk3d_Surf> m_surface;
  std::unique_ptr<CDtkTopo_Wire> m_separateWire;
  CDtkTopo_Run<CDtkTopo_Wire> m_wires;
  bool m_everLinked = false;  // dumps tell this from being alone in a ring
  CDtkTopo_Face* m_nextSame = this;
  using Ring = CDtkTopo_Ring<CDtkTopo_Face, &CDtkTopo_Face::m_nextSame>;
};

/*
 * Keeps the wires that bound a piece of surface, turns and copies the face, and answers questions
 * about its coedges. Wires come in through AddWire and lie in m_wires, a stretch of the model's
 * own list. Loose coedges gather in m_separateWire, which stays outside that stretch until
 * MergeWires brings it in. Faces that mean the same one are tied into a ring through m_nextSame.
 */
#include "cdtk/topology/CDtkTopo_Face.h"

#include <algorithm>
#include <ranges>

#include "cdtk/topology/CDtkTopo_Shell.h"

CDtkTopo_Face::CDtkTopo_Face(CDtkTopo_Model& model, std::shared_ptr<CDtk3d_Surf> surface,
                             uint32_t packedColour)
    : CDtkTopo_Shape(CDtkTopo_ShapeKind::kFace, FaceFlag::kNoWireYet),
      colour(packedColour != 0 ? packedColour : kDefaultColour),
      m_model(model),
      m_surface(std::move(surface)),
      m_wires(model.wires) {}

std::unique_ptr<CDtkTopo_Face> CDtkTopo_Face::CloneWithoutWires() const {
  auto clone = std::make_unique<CDtkTopo_Face>(m_model, m_surface ? m_surface->Clone() : nullptr);
  clone->flags = flags;
  clone->id = id;
  clone->colour = colour;
  clone->sourceIds = sourceIds;
  clone->box = box;
  return clone;
}

CDtkTopo_Solid* CDtkTopo_Face::GetSolid() const { return m_shell ? &m_shell->Solid() : nullptr; }

void CDtkTopo_Face::Reverse() {
  // The new flags are worked out first and written last, so a mark like kModified that lands on
  // the face while its wires turn doesn't outlast the call.
  const uint32_t turned = flags ^ FaceFlag::kSameSense;
  for (CDtkTopo_Wire& wire : m_wires) wire.Reverse();
  flags = turned;
}

void CDtkTopo_Face::LinkSameFace(CDtkTopo_Face& other) {
  m_everLinked = other.m_everLinked = true;
  Ring::Join(*this, other);
}

std::vector<CDtkTopo_Face*> CDtkTopo_Face::UnlinkSameFaces() {
  // Has to come before Dissolve, which leaves no ring to walk. This face stands first in the
  // result, so the loop resets its mark too before the erase drops it.
  std::vector<CDtkTopo_Face*> others = Ring::Members(*this);
  Ring::Dissolve(*this);
  for (CDtkTopo_Face* face : others) face->m_everLinked = false;
  others.erase(others.begin());
  return others;
}

// Wires

CDtkTopo_Wire& CDtkTopo_Face::AddWire(std::unique_ptr<CDtkTopo_Wire> wire) {
  if (!wire) wire = std::make_unique<CDtkTopo_Wire>(m_model);
  wire->m_face = this;
  Clear(FaceFlag::kNoWireYet);
  Set(FaceFlag::kModified);
  return m_wires.Append(std::move(wire));
}

std::unique_ptr<CDtkTopo_Wire> CDtkTopo_Face::RemoveWire(CDtkTopo_Wire& wire) {
  wire.m_face = nullptr;
  // The separate wire is no element of m_wires, so it is handed over from its own pointer, which
  // is null afterwards.
  if (&wire == m_separateWire.get()) return std::move(m_separateWire);
  return m_wires.Remove(wire);
}

int CDtkTopo_Face::RemoveEmptyWires() {
  const int before = CountWires();
  for (CDtkTopo_Wire& wire : m_wires) {
    if (wire.CoEdges().IsEmpty()) RemoveWire(wire);
  }
  return before - CountWires();
}

CDtkTopo_Wire* CDtkTopo_Face::MergeWires() {
  if (m_separateWire) AddWire(std::move(m_separateWire));
  if (m_wires.First() == m_wires.Last()) return m_wires.First();

  // Storing each loop backwards in a reversed wire keeps the direction of the loops but puts the
  // last wire first: loops a b and c d are stored as b a d c, which reads c d a b against the
  // order of storage.
  auto merged = std::make_unique<CDtkTopo_Wire>(m_model, WireFlag::kReversed);
  for (CDtkTopo_Wire& wire : m_wires) {
    const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
    for (CDtkTopo_CoEdge* coedge : loop | std::views::reverse)
      merged->AddCoEdge(wire.RemoveCoEdge(*coedge));
  }
  m_wires.Clear();
  return merged->CoEdges().IsEmpty() ? nullptr : &AddWire(std::move(merged));
}

bool CDtkTopo_Face::AreWiresClosed(double tolerance) const {
  for (const CDtkTopo_Wire& wire : m_wires) {
    if (wire.Has(WireFlag::kInLoops) && !wire.IsClosedInUV(tolerance)) return false;
  }
  return !m_wires.IsEmpty();
}

CDtk2d_Box CDtkTopo_Face::GetUVBox() const {
  CDtk2d_Box all = m_separateWire ? m_separateWire->GetUVBox() : CDtk2d_Box();
  for (const CDtkTopo_Wire& wire : m_wires) cdtk::AddBox(all, wire.GetUVBox());
  return all;
}

CDtkTopo_CoEdge& CDtkTopo_Face::AddCoEdgeToSeparateWire(CDtkTopo_Wire::CoEdgePtr coedge,
                                                        StoredAt place) {
  if (!m_separateWire) {
    m_separateWire = std::make_unique<CDtkTopo_Wire>(m_model);
    // Set here and not by AddWire, which would clear kNoWireYet and put the wire among those that
    // walks over m_wires meet.
    m_separateWire->m_face = this;
  }
  return m_separateWire->AddCoEdge(std::move(coedge), place);
}

// Coedges

std::vector<CDtkTopo_CoEdge*> CDtkTopo_Face::CoEdges() const {
  std::vector<CDtkTopo_CoEdge*> coedges;
  for (const CDtkTopo_Wire& wire : m_wires) {
    for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) coedges.push_back(&coedge);
  }
  return coedges;
}

int CDtkTopo_Face::CountCoEdges(bool withSeparateWire) const {
  int count = withSeparateWire && m_separateWire ? m_separateWire->CountCoEdges() : 0;
  for (const CDtkTopo_Wire& wire : m_wires) count += wire.CountCoEdges();
  return count;
}

CDtkTopo_CoEdge* CDtkTopo_Face::FindOtherCoEdgeOnEdge(const CDtkTopo_CoEdge& coedge) const {
  if (!coedge.Edge()) return nullptr;
  // The next coedge in the edge's ring is the cheap answer. On an edge with more than two uses it
  // may belong to another face while a later one lies here, hence the search below.
  if (auto& partner = coedge.Partner(); &partner != &coedge && partner.Face() == this)
    return &partner;
  for (CDtkTopo_CoEdge* other : CoEdges()) {
    if (other != &coedge && other->Edge() == coedge.Edge()) return other;
  }
  return nullptr;
}

bool CDtkTopo_Face::HasCoEdgeWithoutCurve() const {
  return std::ranges::any_of(CoEdges(), [](auto* use) { return use->Edge() && !use->Curve(); });
}

/*
 * Holds the faces of a shell, tells whether they close, and splits a shell into connected ones.
 * The split moves faces from the old shell into a new part, and Flood walks that part while it
 * grows. Both the split and IsClosed cross an edge through NeighbourAt, which relies on the rings
 * of coedges, so these have to be in order beforehand.
 */
#include "cdtk/topology/CDtkTopo_Shell.h"

#include <unordered_set>

#include "cdtk/topology/CDtkTopo_Solid.h"

namespace {

// Null at a free edge. Beside an edge without a curve a face may be its own neighbour.
CDtkTopo_Face* NeighbourAt(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_CoEdge& partner = coedge.Partner();
  // A coedge alone in its ring is its own partner. With a curve that means a free edge; without
  // one the test goes on with the coedge's own face.
  if (&partner == &coedge && coedge.Curve()) return nullptr;
  return partner.Has(CoEdgeFlag::kInLoop) ? partner.Face() : nullptr;
}

void GatherConnectedFaces(CDtkTopo_Shell& part, const CDtkTopo_Shell& source) {
  part.TakeFace(*source.Faces().First());
  // Faces taken in the callback are appended, so Flood reaches them later. Each is turned as it is
  // taken, before its own coedges are crossed; thus the sense of the first face spreads through
  // the part, and no face is turned twice.
  part.Flood([&](const CDtkTopo_CoEdge& coedge) {
    CDtkTopo_Face* neighbour = NeighbourAt(coedge);
    if (neighbour && neighbour->Shell() == &source) {
      part.TakeFace(*neighbour);
      if (coedge.RunsLikePartner() && coedge.PCurve() && coedge.Partner().PCurve())
        neighbour->Reverse();
    }
    // Asked after the taking, so a neighbour that has just come in doesn't make the part open.
    if (!neighbour || neighbour->Shell() != &part) part.Set(ShellFlag::kOpen);
  });
  part.SetFaceFlags(FaceFlag::kPlaced);
}

bool EnclosesNothing(const CDtkTopo_Shell& shell) {
  const CDtkTopo_Face* face = shell.Faces().First();
  return shell.IsClosedByFlag() && face == shell.Faces().Last() &&
         !(face->Surface() && face->Surface()->HasSeam());
}

}  // namespace

CDtkTopo_Shell::CDtkTopo_Shell(CDtkTopo_Solid& solid)
    : CDtkTopo_Shape(CDtkTopo_ShapeKind::kShell), m_solid(&solid), m_faces(solid.Model().faces) {}

std::unique_ptr<CDtkTopo_Shell> CDtkTopo_Shell::CloneEmpty() {
  auto clone = std::make_unique<CDtkTopo_Shell>(*m_solid);
  if (m_faces.IsEmpty()) return clone;
  // The count runs on from face to face: after a face with four coedges, numbered 0 to 3, the next
  // one starts at 4.
  int32_t number = 0;
  Flood([&](CDtkTopo_CoEdge& coedge) { coedge.id = number++; });
  clone->flags = flags | ShellFlag::kMade;
  clone->id = id;
  return clone;
}

CDtkTopo_List<CDtkTopo_Shell>& CDtkTopo_Shell::GetModelShellList() const {
  return m_solid->Model().shells;
}

CDtkTopo_Face& CDtkTopo_Shell::AddFace(std::unique_ptr<CDtkTopo_Face> face) {
  if (!face) face = std::make_unique<CDtkTopo_Face>(m_solid->Model());
  face->m_shell = this;
  return m_faces.Append(std::move(face));
}

void CDtkTopo_Shell::SetFaceFlags(uint32_t mask) {
  for (CDtkTopo_Face& face : m_faces) face.Set(mask);
}

void CDtkTopo_Shell::ClearFaceFlags(uint32_t mask) {
  for (CDtkTopo_Face& face : m_faces) face.Clear(mask);
}

void CDtkTopo_Shell::ReverseFaces() {
  for (CDtkTopo_Face& face : m_faces) face.Reverse();
}

const CDtk3d_Box& CDtkTopo_Shell::GetBoundingBox() const {
  if (m_box.valid) return m_box;
  for (const CDtkTopo_Face& face : m_faces) {
    if (face.Surface()) cdtk::AddBox(m_box, face.Surface()->GetBoundingBox());
  }
  return m_box;
}

bool CDtkTopo_Shell::IsClosed() const {
  std::unordered_set<const CDtkTopo_Edge*> seen;
  for (const CDtkTopo_Face& face : m_faces) {
    for (const CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      // One test per edge is enough: a box with 24 coedges on 12 edges needs 12. Coedges without
      // an edge are each tested.
      if (coedge->Edge() && !seen.insert(coedge->Edge()).second) continue;
      const CDtkTopo_Face* neighbour = NeighbourAt(*coedge);
      if (!neighbour || neighbour->Shell() != this) return false;
    }
  }
  return !m_faces.IsEmpty();
}

void SplitIntoConnectedShells(CDtkTopo_Shell& shell) {
  CDtkTopo_Solid& solid = shell.Solid();
  // Ends because every round takes at least the first face out of `shell`. Dropping the result of
  // RemoveShell deletes a part together with its face.
  while (!shell.Faces().IsEmpty()) {
    CDtkTopo_Shell& part = solid.AddShell();
    part.Set(ShellFlag::kMade);
    part.sourceEntityId = shell.sourceEntityId;
    GatherConnectedFaces(part, shell);
    if (EnclosesNothing(part)) solid.RemoveShell(part);
  }
  solid.RemoveShell(shell);
}

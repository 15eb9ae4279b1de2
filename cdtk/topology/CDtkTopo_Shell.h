// A set of faces of a solid; once the solid is in order, a connected one.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

class CDtkTopo_Shell final : public CDtkTopo_Shape {
 public:
  explicit CDtkTopo_Shell(CDtkTopo_Solid& solid);  // not yet added to it
  // For the same solid; with flags and id unless this one is empty. The coedges here get numbered.
  std::unique_ptr<CDtkTopo_Shell> CloneEmpty();

  CDtkTopo_Solid& Solid() const { return *m_solid; }
  CDtkTopo_List<CDtkTopo_Shell>& GetModelShellList() const;

  const CDtkTopo_Run<CDtkTopo_Face>& Faces() const { return m_faces; }
  int CountFaces() const { return m_faces.Count(); }
  CDtkTopo_Face& AddFace(std::unique_ptr<CDtkTopo_Face> face = {});  // null: a new, empty one
  std::unique_ptr<CDtkTopo_Face> RemoveFace(CDtkTopo_Face& face) { return m_faces.Remove(face); }
  void TakeFace(CDtkTopo_Face& face) { AddFace(face.Shell()->RemoveFace(face)); }
  void SetFaceFlags(uint32_t mask);
  void ClearFaceFlags(uint32_t mask);
  void ReverseFaces();

  // Calls `cross` with each coedge of each face, also of the faces that it brings into the shell.
  void Flood(const auto& cross) {
    for (CDtkTopo_Face* face = m_faces.First(); face; face = m_faces.Next(face)) {
      for (CDtkTopo_CoEdge* coedge : face->CoEdges()) cross(*coedge);
    }
  }

  // Of the whole surfaces. Once valid it is kept, whatever faces come or go.
  const CDtk3d_Box& GetBoundingBox() const;
  void DropBoundingBox() { m_box = {}; }  // after the surfaces were moved
  // Each edge with a curve has a second use in a loop of this shell, right behind the first one in
  // its ring. False for an empty shell.
  bool IsClosed() const;
  bool IsClosedByFlag() const { return !Has(ShellFlag::kOpen); }

 private:
  friend class CDtkTopo_Solid;

  CDtkTopo_Solid* m_solid;
  CDtkTopo_Run<CDtkTopo_Face> m_faces;
  mutable CDtk3d_Box m_box;
};

// Deletes the shell, and appends to its solid one for each set of faces that edges connect. Faces
// are turned to agree with the first of their set, and keep FaceFlag::kPlaced; open shells get
// kOpen. A lone face that has no free edge is dropped, unless its surface has a seam.
void SplitIntoConnectedShells(CDtkTopo_Shell& shell);

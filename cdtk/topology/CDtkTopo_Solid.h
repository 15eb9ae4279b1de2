// A body: shells of faces, and the edges and vertices that their loops use. It stands in no list of
// the model; whoever makes it owns it, and lets it go before the model.
#pragma once

#include <iterator>

#include "cdtk/topology/CDtkTopo_Shell.h"

// The faces of a solid, shell by shell; also for a range-for. The current face may be removed.
// Faces that are added behind the solid's last one aren't visited.
class CDtkTopo_SolidFaceIter {
 public:
  explicit CDtkTopo_SolidFaceIter(const CDtkTopo_Solid* solid);

  CDtkTopo_Face* Current() const { return m_current; }  // null at the end
  void Next();

  CDtkTopo_SolidFaceIter begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  CDtkTopo_Face& operator*() const { return *m_current; }
  void operator++() { Next(); }
  bool operator==(std::default_sentinel_t) const { return !m_current; }

 private:
  CDtkTopo_Face *m_current = nullptr, *m_next = nullptr, *m_last = nullptr;
};

class CDtkTopo_Solid final : public CDtkTopo_Shape {
 public:
  explicit CDtkTopo_Solid(CDtkTopo_Model& model);

  CDtkTopo_Model& Model() const { return m_model; }
  const CDtkTopo_Run<CDtkTopo_Vertex>& Vertices() const { return m_vertices; }
  const CDtkTopo_Run<CDtkTopo_Edge>& Edges() const { return m_edges; }
  const CDtkTopo_Run<CDtkTopo_Shell>& Shells() const { return m_shells; }
  CDtkTopo_SolidFaceIter Faces() const { return CDtkTopo_SolidFaceIter(this); }
  CDtkTopo_Face* GetFirstFace() const;
  CDtkTopo_Face* GetLastFace() const;

  // Of those that have one of the flags; of all for 0.
  int CountVertices(uint32_t mask = 0) const { return m_vertices.Count(mask); }
  int CountEdges(uint32_t mask = 0) const { return m_edges.Count(mask); }
  int CountShells(uint32_t mask = 0) const { return m_shells.Count(mask); }
  int CountFaces(uint32_t mask = 0) const;

  // Null stands for a new, empty shape.
  CDtkTopo_Vertex& AddVertex(std::unique_ptr<CDtkTopo_Vertex> vertex = {});
  CDtkTopo_Edge& AddEdge(std::unique_ptr<CDtkTopo_Edge> edge = {});
  CDtkTopo_Shell& AddShell(std::unique_ptr<CDtkTopo_Shell> shell = {});
  CDtkTopo_Face& AddFace(std::unique_ptr<CDtkTopo_Face> face, CDtkTopo_Shell* shell);
  CDtkTopo_Face& AddFaceToFirstShell(std::unique_ptr<CDtkTopo_Face> face = {}) {
    return AddFace(std::move(face), m_shells.First());
  }
  CDtkTopo_Vertex& MakeVertex(const Dtk_pnt& point);
  CDtkTopo_Edge& MakeEdge(CDtkTopo_Vertex* start, CDtkTopo_Vertex* end,
                          std::shared_ptr<CDtk3d_Curve> curve, uint32_t edgeFlags = 0);

  std::unique_ptr<CDtkTopo_Vertex> RemoveVertex(CDtkTopo_Vertex& v) { return m_vertices.Remove(v); }
  std::unique_ptr<CDtkTopo_Edge> RemoveEdge(CDtkTopo_Edge& edge) { return m_edges.Remove(edge); }
  std::unique_ptr<CDtkTopo_Shell> RemoveShell(CDtkTopo_Shell& s) { return m_shells.Remove(s); }
  std::unique_ptr<CDtkTopo_Face> RemoveFace(CDtkTopo_Face& f) { return f.Shell()->RemoveFace(f); }

  void SetFaceFlags(uint32_t mask);
  void MergeShells();  // into the first

  // A whole dump file, whose Close tells of failure. The shapes of each kind get the ids 0, 1, 2
  // ...
  void Write(CDtkTools_BrepFile& file) const override;

  CDtk3d_Box box;

 private:
  CDtkTopo_Model& m_model;
  // The order matters: the shells go first, the vertices last.
  CDtkTopo_Run<CDtkTopo_Vertex> m_vertices;
  CDtkTopo_Run<CDtkTopo_Edge> m_edges;
  CDtkTopo_Run<CDtkTopo_Shell> m_shells;
};

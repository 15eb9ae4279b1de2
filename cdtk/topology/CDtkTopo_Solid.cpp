/*
 * Builds a solid from shells, faces, edges and vertices, and walks its faces as one sequence
 * across the shells. The Add methods take ownership of a shape and append it to its run; the Make
 * methods build the shape first and go through them. Faces belong to shells, so adding, counting
 * and flagging them passes through the shells, and the walk skips shells that have no faces.
 */
#include "cdtk/topology/CDtkTopo_Solid.h"

namespace {

CDtkTopo_Face* FirstFaceFrom(const CDtkTopo_Shell* shell) {
  while (shell && shell->Faces().IsEmpty()) shell = shell->Solid().Shells().Next(shell);
  return shell ? shell->Faces().First() : nullptr;
}

CDtkTopo_Face* FaceAfter(const CDtkTopo_Face& face) {
  const CDtkTopo_Shell& shell = *face.Shell();
  CDtkTopo_Face* next = shell.Faces().Next(&face);
  return next ? next : FirstFaceFrom(shell.Solid().Shells().Next(&shell));
}

}  // namespace

CDtkTopo_SolidFaceIter::CDtkTopo_SolidFaceIter(const CDtkTopo_Solid* solid) {
  if (!solid) return;
  m_next = solid->GetFirstFace();
  m_last = solid->GetLastFace();
  Next();
}

// m_next is fetched before the caller sees the current face, so that face may go, but the one
// after it has to stay. With faces A and B the constructor's call gives A, the second call B with
// m_next null, and the third ends the walk.
void CDtkTopo_SolidFaceIter::Next() {
  m_current = m_next;
  m_next = m_current && m_current != m_last ? FaceAfter(*m_current) : nullptr;
}

CDtkTopo_Solid::CDtkTopo_Solid(CDtkTopo_Model& model)
    : CDtkTopo_Shape(CDtkTopo_ShapeKind::kSolid),
      m_model(model),
      m_vertices(model.vertices),
      m_edges(model.edges),
      m_shells(model.shells) {}

CDtkTopo_Face* CDtkTopo_Solid::GetFirstFace() const { return FirstFaceFrom(m_shells.First()); }

CDtkTopo_Face* CDtkTopo_Solid::GetLastFace() const {
  const CDtkTopo_Shell* shell = m_shells.Last();
  while (shell && shell->Faces().IsEmpty()) shell = m_shells.Previous(shell);
  return shell ? shell->Faces().Last() : nullptr;
}

int CDtkTopo_Solid::CountFaces(uint32_t mask) const {
  int count = 0;
  for (const CDtkTopo_Shell& shell : m_shells) count += shell.Faces().Count(mask);
  return count;
}

CDtkTopo_Vertex& CDtkTopo_Solid::AddVertex(std::unique_ptr<CDtkTopo_Vertex> vertex) {
  return m_vertices.Append(vertex ? std::move(vertex) : std::make_unique<CDtkTopo_Vertex>());
}

CDtkTopo_Edge& CDtkTopo_Solid::AddEdge(std::unique_ptr<CDtkTopo_Edge> edge) {
  return m_edges.Append(edge ? std::move(edge) : std::make_unique<CDtkTopo_Edge>());
}

CDtkTopo_Shell& CDtkTopo_Solid::AddShell(std::unique_ptr<CDtkTopo_Shell> shell) {
  if (!shell) shell = std::make_unique<CDtkTopo_Shell>(*this);
  // Binds a shell that was made for another solid to this one.
  shell->m_solid = this;
  return m_shells.Append(std::move(shell));
}

CDtkTopo_Face& CDtkTopo_Solid::AddFace(std::unique_ptr<CDtkTopo_Face> face, CDtkTopo_Shell* shell) {
  // AddFaceToFirstShell passes null when the solid has no shells, so the first face brings a shell
  // into being.
  return (shell ? *shell : AddShell()).AddFace(std::move(face));
}

CDtkTopo_Vertex& CDtkTopo_Solid::MakeVertex(const Dtk_pnt& point) {
  return AddVertex(std::make_unique<CDtkTopo_Vertex>(point));
}

CDtkTopo_Edge& CDtkTopo_Solid::MakeEdge(CDtkTopo_Vertex* start, CDtkTopo_Vertex* end,
                                        std::shared_ptr<CDtk3d_Curve> curve, uint32_t edgeFlags) {
  CDtkTopo_Edge& edge = AddEdge(std::make_unique<CDtkTopo_Edge>(start, end, std::move(curve)));
  // Replaces the flags that the new edge came with.
  edge.flags = edgeFlags;
  return edge;
}

void CDtkTopo_Solid::SetFaceFlags(uint32_t mask) {
  for (CDtkTopo_Shell& shell : m_shells) shell.SetFaceFlags(mask);
}

void CDtkTopo_Solid::MergeShells() {
  for (CDtkTopo_Shell& shell : m_shells) {
    if (&shell == m_shells.First()) continue;
    // The faces have to move first: nobody keeps the pointer that RemoveShell returns, so the
    // shell is deleted there.
    for (CDtkTopo_Face& face : shell.Faces()) m_shells.First()->TakeFace(face);
    RemoveShell(shell);
  }
}

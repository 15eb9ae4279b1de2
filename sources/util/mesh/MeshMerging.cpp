// Meshes and faces joined, and vertices that are the same.
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/mesh/VertexKeys.h"

// --- Meshes ---

// In the format that has the fields of both.
void Dtk_mesh::AddVerticesOf(const Dtk_mesh& other) {
  SetVertexFormat(GetVertexFormat() | other.GetVertexFormat());
  const size_t count = other.GetNumVertices();  // the other mesh may be this one
  ReserveVertices(GetNumVertices() + count);
  for (size_t i = 0; i < count; ++i) AddVertex(other.GetVertexData(i));
}

void Dtk_mesh::Append(const Dtk_mesh& other) {
  const auto firstVertex = static_cast<uint32_t>(GetNumVertices());
  AddVerticesOf(other);
  AddFaceCopies(other, firstVertex);
}

void Dtk_mesh::AppendWithAttributes(const Dtk_mesh& other) {
  const size_t firstFace = m_faces.Count();
  Append(other);
  const Dtk_InfoPtr& source = other.GetInfo();
  if (!source || source->GetColorId() == -1) return;
  for (size_t i = firstFace; i < m_faces.Count(); ++i) {
    const Dtk_InfoPtr& info = m_faces[i]->GetInfo();
    if (!info) continue;
    if (info->GetColorId() == -1) info->SetColorId(source->GetColorId());
    if (info->GetRender() == 0 && source->GetRender() != 0) info->SetRender(source->GetRender());
  }
}

void Dtk_mesh::Absorb(Dtk_mesh& other) {
  if (&other == this) return;
  const auto firstVertex = static_cast<uint32_t>(GetNumVertices());
  AddVerticesOf(other);
  for (const auto& face : other.m_faces) face->MoveTo(*this, firstVertex);
  m_faces.Append(other.m_faces);
  other.m_faces.Clear();
  other.m_vertices.clear();
}

Dtk_meshPtr Dtk_mesh::MergeAll(const Dtk_tab<Dtk_meshPtr>& meshes) {
  if (meshes.IsEmpty()) return nullptr;
  if (meshes.Count() == 1) return meshes[0];
  const Dtk_meshPtr merged = Create(kPosition);
  for (const Dtk_meshPtr& mesh : meshes)
    if (mesh) merged->Absorb(*mesh);
  return merged;
}

void Dtk_mesh::ScalePositions(double factor) {
  for (size_t i = 0; i < GetNumVertices(); ++i) {
    Dtk_pnt position = GetVertex(i);
    SetVertexPosition(i, position *= factor);
  }
}

// --- Faces ---

// One face for each colour, in the order of the colours. The first of a colour gets the elements of
// the others and keeps its attributes.
void Dtk_mesh::MergeFacesByColor() {
  Dtk_map<Dtk_RGB, Dtk_mesh_facePtr> faces;
  for (const auto& face : m_faces) {
    const auto [entry, isNew] = faces.try_emplace(face->GetColor(), face);
    if (isNew) continue;
    entry->second->AppendElements(*face);
    face->m_mesh = nullptr;
  }
  m_faces.Clear();
  for (const auto& [color, face] : faces) m_faces.PushBack(face);
}

void Dtk_mesh_face::AppendElements(const Dtk_mesh_face& other) {
  // Attribute sets belong to the polyline with their number.
  if (!other.m_polylineInfos.IsEmpty())
    while (m_polylineInfos.Count() < m_polylines.Count()) AddPolylineInfo(Dtk_Info::Create());
  m_triangles.Append(other.m_triangles);
  m_polygons.Append(other.m_polygons);
  m_strips.Append(other.m_strips);
  m_fans.Append(other.m_fans);
  m_polygonsWithHoles.Append(other.m_polygonsWithHoles);
  m_polylines.Append(other.m_polylines);
  m_points.Append(other.m_points);
  m_polylineInfos.Append(other.m_polylineInfos);
}

void Dtk_mesh_face::CopySurface(const Dtk_mesh_face& other) {
  m_triangles = other.m_triangles;
  m_polygons = other.m_polygons;
  m_strips = other.m_strips;
  m_fans = other.m_fans;
  m_polygonsWithHoles = other.m_polygonsWithHoles;
}

void Dtk_mesh_face::AssignSurfaceElements(const Dtk_mesh_face& other) {
  m_mesh = other.m_mesh;
  CopySurface(other);
}

void Dtk_mesh_face::AssignTables(const Dtk_mesh_face& other) {
  CopySurface(other);
  m_polylines = other.m_polylines;
  m_points = other.m_points;
  m_polylineInfos = other.m_polylineInfos;
}

// --- Vertices ---

// Of the triangles only, and the vertices stay: other elements may use them.
void Dtk_mesh_face::MergeDuplicateVertices() {
  if (!m_mesh) return;
  Dtk_VertexNumbers firstOfItsKind;
  for (uint32_t& vertex : m_triangles)
    vertex = firstOfItsKind.try_emplace({m_mesh->GetVertexData(vertex)}, vertex).first->second;
}

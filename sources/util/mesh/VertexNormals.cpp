// What vertices get from the surface around them: normals and texture coordinates.
#include <algorithm>
#include <cmath>
#include <vector>

#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/mesh/VertexKeys.h"

void Dtk_mesh::ComputeVertexNormals() {
  SetVertexFormat(GetVertexFormat() | kNormal);
  for (const auto& face : m_faces) face->ComputeVertexNormals();
}

// The mean of the normals of the triangles around each position. Vertices that lie together get the
// same one.
void Dtk_mesh_face::ComputeVertexNormals() {
  if (!m_mesh || !m_mesh->HasVertexFormat(kNormal)) return;
  for (const uint32_t vertex : m_triangles) m_mesh->SetVertexNormal(vertex, {});
  for (size_t i = 0; i < GetNumTriangles(); ++i) {
    const Dtk_dir normal = GetTriangleNormal(i);
    for (const uint32_t vertex : GetTriangleIndices(i))
      m_mesh->SetVertexNormal(vertex, m_mesh->GetNormal(vertex) + normal);
  }

  Dtk_PointNumbers numbers;
  Dtk_tab<Dtk_pnt> places;
  Dtk_IndexTab placeOfCorner;
  for (const uint32_t vertex : m_triangles)
    Dtk_mesh_FindOrAddPoint(numbers, places, placeOfCorner, m_mesh->GetVertex(vertex));
  std::vector<Dtk_dir> normals(places.Count());
  for (size_t i = 0; i < m_triangles.Count(); ++i)
    normals[placeOfCorner[i]] += m_mesh->GetNormal(m_triangles[i]);
  for (Dtk_dir& normal : normals) normal.TryNormalize();
  for (size_t i = 0; i < m_triangles.Count(); ++i)
    m_mesh->SetVertexNormal(m_triangles[i], normals[placeOfCorner[i]]);
}

// As if the picture were laid on a box around the mesh: each vertex takes the two coordinates
// across the main direction of its normal.
bool Dtk_mesh::ComputeTextureCoordinates() {
  if (!HasVertexFormat(kTexture)) return false;
  const Dtk_Box box = GetBoundingBox().value;
  const Dtk_dir size = box.max - box.min;
  const double extent = std::max({size.x, size.y, size.z});
  for (size_t i = 0; i < GetNumVertices(); ++i) {
    const Dtk_pnt p = extent > 0 ? GetVertex(i) / extent : Dtk_pnt();
    const Dtk_dir normal = GetNormal(i);
    const double x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    const bool isAlongX = x > std::max(y, z), isAlongY = !isAlongX && y > z;
    SetTextureCoordinates(i, static_cast<float>(isAlongX ? p.y : p.x),
                          static_cast<float>(isAlongX || isAlongY ? p.z : p.y));
  }
  return true;
}

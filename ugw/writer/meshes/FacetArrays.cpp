#include "ugw/writer/meshes/FacetArrays.h"

namespace Dtk_Ugw {
namespace {

void AddTriangleNormals(FacetArrays& arrays) {
  const auto point = [&arrays](size_t corner) {
    return arrays.points[arrays.cornerPoints[corner]];
  };
  for (size_t corner = 0; corner < arrays.cornerPoints.size(); corner += 3) {
    const Dtk_pnt origin = point(corner);
    Dtk_dir normal = (point(corner + 1) - origin).CrossProduct(point(corner + 2) - origin);
    normal.Normalize();
    arrays.cornerNormals.insert(arrays.cornerNormals.end(), 3,
                                static_cast<uint32_t>(arrays.normals.size()));
    arrays.normals.push_back(normal);
  }
}

}  // namespace

FacetCollector::FacetCollector(const Dtk_mesh& mesh, double scale)
    : m_mesh(mesh),
      m_scale(scale),
      m_hasNormals(mesh.HasVertexFormat(kNormal)),
      m_uses(mesh.GetNumVertices()) {}

FacetArrays FacetCollector::Collect(std::span<const size_t> faces) {
  ++m_body;
  FacetArrays arrays;
  size_t corners = 0;
  for (const size_t face : faces) corners += m_mesh.GetMeshFaces()[face]->GetTriangles().Count();
  arrays.cornerPoints.reserve(corners);
  for (const size_t face : faces) {
    for (const uint32_t vertex : m_mesh.GetMeshFaces()[face]->GetTriangles()) {
      arrays.cornerPoints.push_back(NumberOf(vertex, arrays));
    }
  }
  if (m_hasNormals) {
    arrays.cornerNormals = arrays.cornerPoints;
  } else {
    AddTriangleNormals(arrays);
  }
  return arrays;
}

uint32_t FacetCollector::NumberOf(uint32_t vertex, FacetArrays& arrays) {
  Use& use = m_uses[vertex];
  if (use.body == m_body) return use.number;
  use = {m_body, static_cast<uint32_t>(arrays.points.size())};
  Dtk_pnt point = m_mesh.GetVertex(vertex);
  arrays.points.push_back(point *= m_scale);
  if (m_hasNormals) arrays.normals.push_back(m_mesh.GetNormal(vertex));
  return use.number;
}

}  // namespace Dtk_Ugw

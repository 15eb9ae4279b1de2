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

FacetArrays FacetCollector::Collect(const Dtk_mesh_face& face) {
  ++m_face;
  FacetArrays arrays;
  arrays.cornerPoints.reserve(face.GetTriangles().Count());
  for (uint32_t vertex : face.GetTriangles()) {
    arrays.cornerPoints.push_back(NumberOf(vertex, arrays));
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
  if (use.face == m_face) return use.number;
  use = {m_face, static_cast<uint32_t>(arrays.points.size())};
  Dtk_pnt point = m_mesh.GetVertexPosition(vertex);
  arrays.points.push_back(point *= m_scale);
  if (m_hasNormals) arrays.normals.push_back(m_mesh.GetVertexNormal(vertex));
  return use.number;
}

}  // namespace Dtk_Ugw

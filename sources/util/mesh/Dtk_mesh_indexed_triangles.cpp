#include "sources/util/mesh/Dtk_mesh_indexed_triangles.h"

#include <algorithm>
#include <array>
#include <utility>

#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/mesh/VertexKeys.h"

namespace {

using Corners = std::array<Dtk_pnt, 3>;

Corners CornersOf(const Dtk_mesh_indexed_triangles& tables, size_t triangle) {
  const auto point = [&](size_t i) { return tables.points[tables.pointIndices[3 * triangle + i]]; };
  return {point(0), point(1), point(2)};
}

Dtk_dir TwiceTheArea(const Corners& corners) {
  return (corners[1] - corners[0]).CrossProduct(corners[2] - corners[0]);
}

}  // namespace

Dtk_mesh_indexed_triangles Dtk_mesh_indexed_triangles::Build(const Dtk_mesh& mesh) {
  Dtk_mesh_indexed_triangles tables;
  Dtk_PointNumbers pointNumbers;
  Dtk_VertexNumbers attributeNumbers;
  for (size_t i = 0; i < mesh.GetNumMeshFaces(); ++i) {
    const Dtk_mesh_facePtr face = mesh.GetMeshFace(i);
    for (const uint32_t index : face->GetTriangles()) {
      Dtk_MeshVertex vertex = mesh.GetVertexData(index);
      Dtk_mesh_FindOrAddPoint(pointNumbers, tables.points, tables.pointIndices, vertex.position);
      vertex.position = {};
      Dtk_mesh_FindOrAddVertex(attributeNumbers, tables.attributes, tables.attributeIndices,
                               vertex);
    }
    tables.faceNumbers.Resize(tables.GetNumTriangles() + face->GetNumTriangles(),
                              static_cast<uint32_t>(i));
  }
  return tables;
}

// The others move up and keep their order.
template <class Test>
void Dtk_mesh_indexed_triangles::RemoveTriangles(const Test& isToGo) {
  size_t kept = 0;
  for (size_t triangle = 0; triangle < GetNumTriangles(); ++triangle) {
    if (isToGo(triangle)) continue;
    for (size_t i = 0; i < 3; ++i) {
      pointIndices[3 * kept + i] = pointIndices[3 * triangle + i];
      attributeIndices[3 * kept + i] = attributeIndices[3 * triangle + i];
    }
    faceNumbers[kept++] = faceNumbers[triangle];
  }
  pointIndices.Resize(3 * kept);
  attributeIndices.Resize(3 * kept);
  faceNumbers.Resize(kept);
}

void Dtk_mesh_indexed_triangles::RemoveInconsistentTriangles() {
  RemoveTriangles([this](size_t triangle) {
    const size_t first = 3 * triangle;
    const Dtk_dir area = TwiceTheArea(CornersOf(*this, triangle));
    int along = 0, against = 0, without = 0;
    for (size_t i = first; i < first + 3; ++i) {
      const Dtk_dir& normal = attributes[attributeIndices[i]].normal;
      along += area.DotProduct(normal) > 0;
      against += area.DotProduct(normal) < 0;
      without += normal.Norm() == 0;
    }
    if (against == 3) {
      std::swap(pointIndices[first], pointIndices[first + 1]);
      std::swap(attributeIndices[first], attributeIndices[first + 1]);
    }
    return along != 3 && against != 3 && without != 3;
  });
}

void Dtk_mesh_indexed_triangles::RemoveDegenerateTriangles(double tolerance) {
  RemoveTriangles([&](size_t triangle) {
    const uint32_t* p = pointIndices.data() + 3 * triangle;
    return p[0] == p[1] || p[1] == p[2] || p[2] == p[0] ||
           TwiceTheArea(CornersOf(*this, triangle)).SquareNorm() < tolerance;
  });
}

void Dtk_mesh_indexed_triangles::RemoveShortEdgeTriangles(double tolerance) {
  RemoveTriangles([&](size_t triangle) {
    const auto [a, b, c] = CornersOf(*this, triangle);
    return std::min({(b - a).Norm(), (c - b).Norm(), (a - c).Norm()}) < tolerance;
  });
}

// Small meshes for tests, and what can be measured on any mesh.
#pragma once

#include <algorithm>
#include <array>
#include <random>
#include <vector>

#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

using Triangle = std::array<uint32_t, 3>;

// From its smallest vertex on, so that equal triangles with the same sense are equal.
inline Triangle Rotated(Triangle t) {
  std::rotate(t.begin(), std::min_element(t.begin(), t.end()), t.end());
  return t;
}

inline std::vector<Triangle> TrianglesOf(const Dtk_mesh_face& face) {
  std::vector<Triangle> triangles;
  for (size_t i = 0; i < face.GetNumTriangles(); ++i)
    triangles.push_back(Rotated(face.GetTriangleIndices(i)));
  std::sort(triangles.begin(), triangles.end());
  return triangles;
}

// Of the triangles; positive when they turn counter-clockwise seen from outside.
inline double SignedVolume(const Dtk_mesh& mesh) {
  double volume = 0;
  for (const auto& face : mesh.GetMeshFaces())
    for (size_t i = 0; i < face->GetNumTriangles(); ++i) {
      const auto [a, b, c] = face->GetTriangleIndices(i);
      volume += Dtk_dir::TripleProduct(Dtk_dir(mesh.GetVertex(a)), Dtk_dir(mesh.GetVertex(b)),
                                       Dtk_dir(mesh.GetVertex(c))) /
                6;
    }
  return volume;
}

// The unit cube: four vertices of its own for each side, with the side's normal.
inline Dtk_meshPtr MakeCube(uint32_t format = kPosition | kNormal) {
  const Dtk_meshPtr cube = Dtk_mesh::Create(format);
  const Dtk_mesh_facePtr face = cube->AddMeshFace();
  const Dtk_dir axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int axis = 0; axis < 3; ++axis) {
    const Dtk_dir &normal = axes[axis], &u = axes[(axis + 1) % 3], &v = axes[(axis + 2) % 3];
    const Dtk_pnt low, high = low + normal;
    face->AddTrianglesWithVertices({0, 2, 1, 0, 3, 2},
                                   {.positions = {low, low + u, low + u + v, low + v},
                                    .normals = Dtk_tab<Dtk_dir>(4, -normal)});
    face->AddTrianglesWithVertices({0, 1, 2, 0, 2, 3},
                                   {.positions = {high, high + u, high + u + v, high + v},
                                    .normals = Dtk_tab<Dtk_dir>(4, normal)});
  }
  return cube;
}

// The surface of a random heap of unit cubes that share their vertices: closed, with holes, and
// with edges and corners where cubes only touch.
inline Dtk_meshPtr MakeHeap(std::mt19937& random) {
  constexpr uint32_t kSize = 5, kCorners = kSize + 1;
  bool isFull[kSize + 2][kSize + 2][kSize + 2] = {};
  for (uint32_t x = 1; x <= kSize; ++x)
    for (uint32_t y = 1; y <= kSize; ++y)
      for (uint32_t z = 1; z <= kSize; ++z) isFull[x][y][z] = random() % 2 == 0;

  const Dtk_meshPtr heap = Dtk_mesh::Create(kPosition);
  for (uint32_t i = 0; i < kCorners * kCorners * kCorners; ++i)
    heap->AddVertex({.position = {double(i % kCorners), double(i / kCorners % kCorners),
                                  double(i / kCorners / kCorners)}});
  const uint32_t steps[] = {1, kCorners, kCorners * kCorners};
  Dtk_IndexTab triangles;
  for (uint32_t x = 1; x <= kSize; ++x)
    for (uint32_t y = 1; y <= kSize; ++y)
      for (uint32_t z = 1; z <= kSize; ++z) {
        if (!isFull[x][y][z]) continue;
        const uint32_t corner = (x - 1) * steps[0] + (y - 1) * steps[1] + (z - 1) * steps[2];
        for (int axis = 0; axis < 3; ++axis)
          for (const int side : {-1, 1}) {
            if (isFull[x + (axis == 0) * side][y + (axis == 1) * side][z + (axis == 2) * side])
              continue;
            uint32_t u = steps[(axis + 1) % 3], v = steps[(axis + 2) % 3];
            if (side < 0) std::swap(u, v);
            const uint32_t a = corner + (side > 0 ? steps[axis] : 0);
            triangles.Append({a, a + u, a + u + v, a, a + u + v, a + v});
          }
      }
  for (size_t i = triangles.Count() / 3; i > 1; --i)
    for (size_t k = 0, other = random() % i; k < 3; ++k)
      std::swap(triangles[3 * (i - 1) + k], triangles[3 * other + k]);
  heap->AddMeshFace()->AddTriangles(triangles);
  return heap;
}

// Strips, boundaries, normals and flat tables: what is worked out from the triangles of a mesh.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "sources/util/mesh/Dtk_mesh_indexed_triangles.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Vertices that differ.
Dtk_meshPtr MakeVertices(int count, uint32_t format = kPosition) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(format);
  for (int i = 0; i < count; ++i)
    mesh->AddVertex({.position = {double(i), double(i % 2), double(i % 3)}});
  return mesh;
}

std::vector<Triangle> TrianglesOfStrips(const Dtk_mesh_face& face) {
  std::vector<Triangle> triangles;
  for (const Dtk_IndexTab& s : face.GetTriangleStrips())
    for (size_t k = 0; k + 2 < s.Count(); ++k)
      triangles.push_back(Rotated(k % 2 == 0 ? Triangle{s[k], s[k + 1], s[k + 2]}
                                             : Triangle{s[k], s[k + 2], s[k + 1]}));
  std::sort(triangles.begin(), triangles.end());
  return triangles;
}

TEST(TriangleStrips, HoldTheSameTriangles) {
  std::mt19937 random(3);
  for (int i = 0; i < 50; ++i) {
    const Dtk_meshPtr heap = MakeHeap(random);
    const Dtk_mesh_facePtr face = heap->GetMeshFace(0);
    const auto triangles = TrianglesOf(*face);
    heap->ConvertToTriangleStrips();
    EXPECT_EQ(face->GetNumTriangles(), 0u);
    EXPECT_EQ(TrianglesOfStrips(*face), triangles);
    EXPECT_LT(face->GetTriangleStrips().Count(), triangles.size() / 2);
  }
}

TEST(TriangleStrips, StartWhereTheyGetFarthest) {
  const struct {
    Dtk_IndexTab triangles;
    Dtk_tab<Dtk_IndexTab> strips;
  } cases[] = {{{0, 1, 2, 2, 1, 3}, {{3, 2, 1, 0}}},
               {{0, 1, 2}, {{0, 1, 2}}},
               {{0, 1, 1, 1, 2, 3}, {{0, 1, 1}, {1, 2, 3}}},  // one without area
               {{}, {}}};
  for (const auto& c : cases) {
    const Dtk_meshPtr mesh = MakeVertices(4);
    const Dtk_mesh_facePtr face = mesh->AddMeshFace();
    face->AddTriangles(c.triangles);
    face->ConvertToTriangleStrips();
    EXPECT_EQ(face->GetTriangleStrips(), c.strips);
  }
}

TEST(BoundaryPolylines, CloseAroundEachPiece) {
  const struct {
    const char* name;
    Dtk_IndexTab triangles;
    std::vector<Dtk_IndexTab> polylines;
  } cases[] = {
      {"triangle", {2, 0, 1}, {{0, 1, 2, 0}}},
      {"two triangles", {0, 1, 2, 2, 1, 3}, {{0, 1, 3, 2, 0}}},
      {"disc", {4, 0, 1, 4, 1, 2, 4, 2, 3, 4, 3, 0}, {{0, 1, 2, 3, 0}}},
      {"shared corner", {0, 1, 4, 1, 2, 3}, {{1, 2, 3, 1}, {0, 1, 4, 0}}},
      {"shared first corner", {0, 1, 2, 0, 3, 4}, {{0, 1, 2, 0}, {0, 3, 4, 0}}},
      {"ring",
       {0, 1, 4, 0, 4, 3, 1, 2, 5, 1, 5, 4, 2, 0, 3, 2, 3, 5},
       {{0, 1, 2, 0}, {3, 5, 4, 3}}},
      {"twice the same", {0, 1, 2, 0, 1, 2}, {{0, 1, 2, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Dtk_meshPtr mesh = MakeVertices(6);
    mesh->AddMeshFace()->AddTriangles(c.triangles);
    mesh->AddBoundaryPolylines();
    EXPECT_THAT(mesh->GetMeshFace(0)->GetPolylines(), testing::ElementsAreArray(c.polylines));
  }
}

TEST(BoundaryPolylines, AreNoneOnAClosedMesh) {
  std::mt19937 random(4);
  for (int i = 0; i < 50; ++i) {
    const Dtk_meshPtr heap = MakeHeap(random);
    heap->AddBoundaryPolylines();
    EXPECT_EQ(heap->GetMeshFace(0)->GetPolylines().Count(), 0u);
  }
}

TEST(VertexNormals, AreTheSameWhereVerticesLieTogether) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(33 | kColor);
  const Dtk_mesh_facePtr face = mesh->AddMeshFace();
  const double signs[] = {1, -1};
  for (const double x : signs)
    for (const double y : signs)
      for (const double z : signs) {  // an octahedron, each triangle with vertices of its own
        Dtk_IndexTab corners{0, 1, 2};
        if (x * y * z < 0) corners = {0, 2, 1};
        face->AddTrianglesWithVertices(corners, {.positions = {{x, 0, 0}, {0, y, 0}, {0, 0, z}},
                                                 .colors = Dtk_tab<Dtk_RGB>(3, {1, 2, 3})});
      }
  mesh->ComputeVertexNormals();
  EXPECT_EQ(mesh->GetVertexFormat(), 33u | kColor | kNormal);
  for (size_t i = 0; i < mesh->GetNumVertices(); ++i) {
    EXPECT_TRUE(mesh->GetNormal(i).IsEqual(mesh->GetVertex(i), 1e-6));
    EXPECT_EQ(mesh->GetVertexData(i).color, (Dtk_RGB{1, 2, 3}));
  }
}

TEST(TextureCoordinates, LieAcrossTheNormal) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition | kNormal | kTexture);
  for (const Dtk_dir& normal : {Dtk_dir(-1, 0.5, 0), {0, 1, 0}, {0.1, 0, -1}})
    mesh->AddVertex({.position = {1, 2, 4}, .normal = normal});
  mesh->AddVertex({});
  EXPECT_TRUE(mesh->ComputeTextureCoordinates());
  const float expected[][2] = {{0.5f, 1}, {0.25f, 1}, {0.25f, 0.5f}};
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_EQ(mesh->GetVertexData(i).u, expected[i][0]);
    EXPECT_EQ(mesh->GetVertexData(i).v, expected[i][1]);
  }
  EXPECT_FALSE(Dtk_mesh::Create(1)->ComputeTextureCoordinates());
}

TEST(IndexedTriangles, NumberPointsAndAttributesApart) {
  const Dtk_meshPtr cube = MakeCube();
  cube->AddMeshFace()->AddTriangles({0, 1, 2});
  const auto tables = Dtk_mesh_indexed_triangles::Build(*cube);
  EXPECT_EQ(tables.points.Count(), 8u);
  EXPECT_EQ(tables.attributes.Count(), 6u);
  EXPECT_EQ(tables.pointIndices.Count(), 39u);
  EXPECT_EQ(tables.attributeIndices.Count(), 39u);
  EXPECT_EQ(tables.faceNumbers[11], 0u);
  EXPECT_EQ(tables.faceNumbers[12], 1u);
}

TEST(IndexedTriangles, AreCleaned) {
  const Dtk_dir up(0, 0, 1), down(0, 0, -1);
  const Dtk_meshPtr mesh = Dtk_mesh::Create(35);
  const auto addFace = [&](const Dtk_tab<Dtk_pnt>& corners, const Dtk_tab<Dtk_dir>& normals) {
    mesh->AddMeshFace()->AddTrianglesWithVertices({0, 1, 2},
                                                  {.positions = corners, .normals = normals});
  };
  const Dtk_tab<Dtk_pnt> wide{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  addFace(wide, {up, up, up});
  addFace(wide, {down, down, down});
  addFace(wide, {up, up, down});
  addFace(wide, {});
  addFace({{0, 0, 0}, {1, 0, 0}, {1, 1e-7, 0}}, {up, up, up});
  addFace({{0, 0, 0}, {1, 0, 0}, {1, 0, 0}}, {});

  auto tables = Dtk_mesh_indexed_triangles::Build(*mesh);
  tables.RemoveInconsistentTriangles();
  EXPECT_THAT(tables.faceNumbers, ElementsAre(0, 1, 3, 4, 5));
  EXPECT_THAT(std::vector(tables.pointIndices.data(), tables.pointIndices.data() + 6),
              ElementsAre(0, 1, 2, 1, 0, 2));
  tables.RemoveDegenerateTriangles(0);
  EXPECT_THAT(tables.faceNumbers, ElementsAre(0, 1, 3, 4));
  tables.RemoveShortEdgeTriangles(1e-6);
  EXPECT_THAT(tables.faceNumbers, ElementsAre(0, 1, 3));
  EXPECT_EQ(tables.attributeIndices.Count(), 9u);
}

}  // namespace

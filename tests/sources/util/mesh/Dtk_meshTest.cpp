#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh_indexed_triangles.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace {

using testing::ElementsAre;

TEST(VertexFormat, PacksTheFields) {
  const struct {
    uint32_t format;
    uint64_t stride, normal, color, texture, extraPair;
  } cases[] = {{1, 12, 12, 12, 12, 12},  {3, 24, 12, 24, 24, 24},  {31, 48, 12, 24, 32, 40},
               {35, 36, 24, 36, 36, 36}, {63, 60, 24, 36, 44, 52}, {2, 12, 0, 12, 12, 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.format);
    const Dtk_VertexLayout expected{c.format, c.stride,  0,          c.normal,
                                    c.color,  c.texture, c.extraPair};
    EXPECT_EQ(Dtk_VertexLayout::Of(c.format), expected);
  }
  EXPECT_EQ(Dtk_mesh::Create(0)->GetVertexFormat(), 1u);
  EXPECT_EQ(Dtk_mesh::Create(32)->GetVertexFormat(), 33u);
}

TEST(Dtk_mesh, KeepsItsFieldsWhenTheFormatChanges) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> number(-1000, 1000);
  const Dtk_meshPtr mesh = Dtk_mesh::Create(63);
  for (int i = 0; i < 100; ++i) {
    const auto component = [&] { return static_cast<int32_t>(random() % 257) - 1; };
    mesh->AddVertex({.position = {number(random), number(random), number(random)},
                     .normal = {number(random), number(random), number(random)},
                     .color = {component(), component(), component(), component()},
                     .u = static_cast<float>(number(random)),
                     .v = static_cast<float>(number(random)),
                     .extraFirst = static_cast<float>(number(random)),
                     .extraSecond = static_cast<float>(number(random))});
  }
  const auto bytes = [&] {
    return std::vector(mesh->GetVertexBuffer().begin(), mesh->GetVertexBuffer().end());
  };
  const auto all = bytes();
  const Dtk_MeshVertex before = mesh->GetVertexData(99);

  mesh->SetVertexFormat(33 | kColor | kExtraPair);  // without normals and texture
  EXPECT_EQ(mesh->GetNumVertices(), 100u);
  const auto some = bytes();
  mesh->SetVertexFormat(63);
  EXPECT_NE(bytes(), all);
  EXPECT_EQ(mesh->GetNormal(99).Norm(), 0);
  EXPECT_EQ(mesh->GetVertexData(99).color, before.color);
  EXPECT_EQ(mesh->GetVertexData(99).extraSecond, before.extraSecond);
  mesh->SetVertexFormat(33 | kColor | kExtraPair);
  EXPECT_EQ(bytes(), some);

  mesh->SetVertexFormat(1);
  EXPECT_EQ(mesh->GetVertex(99).x, static_cast<float>(before.position.x));
  mesh->SetVertexFormat(0);  // would leave nothing to count by
  EXPECT_EQ(mesh->GetVertexFormat(), 1u);
  mesh->SetVertexFormat(5);
  EXPECT_TRUE(mesh->GetVertexData(0).color.IsUndefined());
}

TEST(Dtk_mesh, StoresColoursAsBytes) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition | kColor);
  mesh->AddVertex({.color = {255, 0, 128, -1, 7}});
  mesh->AddVertex({.color = {300, 1, 2, 3}});
  EXPECT_EQ(mesh->GetVertexData(0).color, (Dtk_RGB{255, 0, 128, -1}));
  EXPECT_EQ(mesh->GetVertexData(1).color, (Dtk_RGB{44, 1, 2, 3}));
}

TEST(Dtk_mesh, SaysWhatItCannotReadOrWrite) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition | kTexture);
  mesh->AddVertex({});
  EXPECT_EQ(mesh->SetVertexNormal(0, {1, 0, 0}), Dtk_MeshAnswer::kDone);
  EXPECT_EQ(mesh->SetVertexNormal(1, {1, 0, 0}), Dtk_MeshAnswer::kNoSuchVertex);
  EXPECT_EQ(mesh->GetVertexNormal(0).status, 2);
  EXPECT_EQ(mesh->GetVertexPosition(1).status, 1);
  EXPECT_EQ(mesh->GetTextureCoordinates(0).status, 0);
  EXPECT_EQ(mesh->SetVertexColor(0, {}), Dtk_MeshAnswer::kNoSuchField);
  EXPECT_EQ(mesh->SetVertexPosition(1, {}), Dtk_MeshAnswer::kNoSuchVertex);
  EXPECT_EQ(mesh->SetVertexData(1, {}), Dtk_MeshAnswer::kNoSuchVertex);
  EXPECT_EQ(mesh->GetVertex(1), Dtk_pnt());
  EXPECT_FALSE(mesh->GetMeshFace(0));

  EXPECT_EQ(mesh->SetTextureCoordinates(0, 5e-9f, -5e-9f), Dtk_MeshAnswer::kDone);
  EXPECT_FALSE(mesh->UsesTextureCoordinates());
  EXPECT_EQ(mesh->SetTextureCoordinates(0, 0, -0.5f), Dtk_MeshAnswer::kDone);
  EXPECT_TRUE(mesh->UsesTextureCoordinates());
}

TEST(Dtk_mesh, KnowsTheFlatCornerOfAPentagon) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  for (const Dtk_pnt& corner : {Dtk_pnt{}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, -1, 0}})
    mesh->AddVertex({.position = corner});
  std::array<uint32_t, 5> house{0, 5, 2, 3, 4}, square{0, 1, 2, 3, 4};
  EXPECT_EQ(mesh->FindFlatPentagonCorner(house), -1);
  for (const int flat : {1, 0, 4, 3, 2}) {
    EXPECT_EQ(mesh->FindFlatPentagonCorner(square), flat);
    std::ranges::rotate(square, square.begin() + 1);
  }
}

TEST(Dtk_mesh, CopiesShareTheAttributesAndOwnTheirFaces) {
  const Dtk_meshPtr cube = MakeCube();
  cube->SetMeshId(7);
  cube->SetName("Cube");
  cube->GetMeshFace(0)->SetName("Side");
  const Dtk_meshPtr copy = Dtk_mesh::CreateCopy(*cube);
  EXPECT_NE(copy->GetId(), cube->GetId());
  EXPECT_EQ(copy->GetInfo(), cube->GetInfo());
  EXPECT_EQ(copy->GetMeshId(), 7u);
  EXPECT_EQ(copy->GetMeshFace(0)->GetMesh(), copy.get());
  copy->GetMeshFace(0)->SetName("Other");
  EXPECT_EQ(cube->GetMeshFace(0)->GetName(), "Side");
  EXPECT_DOUBLE_EQ(SignedVolume(*copy), 1);
}

TEST(Dtk_mesh, AssignmentReplacesVerticesAndFaces) {
  const Dtk_meshPtr target = MakeCube(1);
  const Dtk_mesh_facePtr former = target->GetMeshFace(0);
  *target = *MakeCube(35)->CreateTransformedCopy({{2, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}});
  EXPECT_EQ(target->GetVertexFormat(), 35u);
  EXPECT_DOUBLE_EQ(SignedVolume(*target), 2);
  EXPECT_EQ(target->GetMeshFace(0)->GetMesh(), target.get());
  EXPECT_EQ(former->GetMesh(), nullptr);
}

TEST(Dtk_mesh, IsForgottenByFacesThatOutliveIt) {
  Dtk_meshPtr cube = MakeCube();
  const Dtk_mesh_facePtr face = cube->GetMeshFace(0);
  cube = nullptr;
  EXPECT_EQ(face->GetMesh(), nullptr);
  EXPECT_EQ(face->GetTriangleNormal(0).Norm(), 0);
  EXPECT_EQ(face->GetBoundingBox().status, 1);
  EXPECT_EQ(face->AddPolygon({0, 1, 2}), 1);
}

// Each matrix by its axes; how it changes volumes is its determinant.
TEST(Dtk_mesh, KeepsItsOutsideWhereverItMoves) {
  const struct {
    const char* name;
    Dtk_transfo transform;
    double volume;
  } cases[] = {{"shift", {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {5, 6, 7}}, 1},
               {"mirror", {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}, 1},
               {"inches", {{25.4, 0, 0}, {0, 25.4, 0}, {0, 0, 25.4}, {}}, 25.4 * 25.4 * 25.4},
               {"negative scale", {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}, -2}, 8},
               {"shear", {{2, 0, 0}, {1, 1, 0}, {0.5, 0, 3}, {1, 2, 3}}, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Dtk_meshPtr moved = MakeCube(35)->CreateTransformedCopy(c.transform);
    EXPECT_NEAR(SignedVolume(*moved), c.volume, 1e-9 * c.volume);
    const Dtk_mesh_facePtr face = moved->GetMeshFace(0);
    for (size_t i = 0; i < 12; ++i)
      for (const uint32_t corner : face->GetTriangleIndices(i))
        EXPECT_TRUE(moved->GetNormal(corner).IsEqual(face->GetTriangleNormal(i), 1e-6));
  }
}

TEST(Dtk_mesh, MirrorsEveryKindOfElement) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(1);
  for (const Dtk_pnt& p : {Dtk_pnt{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}})
    mesh->AddVertex({.position = p});
  const Dtk_mesh_facePtr face = mesh->AddMeshFace();
  face->AddPolygon({0, 1, 2, 3});
  face->AddTriangleFan({0, 1, 2, 3});
  face->AddTriangleStrip({0, 1, 3, 2});
  face->AddPolygonWithHoles({{0, 1, 2, 3}});
  mesh->Transform(Dtk_transfo({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}));
  EXPECT_EQ(face->GetPolygonNormal(0), Dtk_dir(0, 0, 1));
  EXPECT_EQ(face->GetPolygonWithHolesNormal(0), Dtk_dir(0, 0, 1));
  EXPECT_THAT(face->GetTriangleFans()[0], ElementsAre(0, 3, 2, 1));
  ASSERT_EQ(face->GetNumTriangles(), 2u);  // were the strip
  EXPECT_EQ(face->GetTriangleNormal(0), Dtk_dir(0, 0, 1));
  EXPECT_EQ(face->GetTriangleNormal(1), Dtk_dir(0, 0, 1));
}

TEST(Dtk_mesh, MovesTheAttributesOfItsFaces) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(3);
  mesh->AddVertex({.normal = {1, 0, 0}});
  const Dtk_mesh_facePtr face = mesh->AddMeshFace();
  EXPECT_EQ(*mesh->GetVertexNormal(0, face.get()), Dtk_dir(1, 0, 0));
  face->SetNormalAttribute({0, 0, 1});
  EXPECT_EQ(*mesh->GetVertexNormal(0, face.get()), Dtk_dir(0, 0, 1));
  face->SetCylinderData({{0, 0, 1}, {1, 0, 0}, 2});

  mesh->Transform(Dtk_transfo({0, 10, 0}, {0, 0, 10}, {10, 0, 0}, {0, 0, 5}));
  EXPECT_EQ(face->GetNormalAttribute(), Dtk_dir(1, 0, 0));
  const Dtk_mesh_cylinder_data cylinder = face->GetCylinderData();
  EXPECT_EQ(cylinder.axis, Dtk_dir(1, 0, 0));
  EXPECT_EQ(cylinder.centre, (Dtk_pnt{0, 10, 5}));
  EXPECT_DOUBLE_EQ(cylinder.radius, 20);
}

}  // namespace

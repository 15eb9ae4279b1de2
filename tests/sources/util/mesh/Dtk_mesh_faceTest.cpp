#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace {

using testing::ElementsAre;

class MeshFace : public testing::Test {
 protected:
  const Dtk_meshPtr m_mesh = Dtk_mesh::Create(1);
  const Dtk_mesh_facePtr m_face = m_mesh->AddMeshFace();
};

TEST_F(MeshFace, RefusesElementsThatCannotBe) {
  const Dtk_MeshVertexData four{.positions = Dtk_tab<Dtk_pnt>(4)};
  const Dtk_MeshVertexData two{.positions = Dtk_tab<Dtk_pnt>(2)};
  EXPECT_EQ(m_face->AddTriangles({0, 1, 2, 3}), 1);
  EXPECT_EQ(m_face->AddTrianglesWithVertices({0, 1, 2, 3, 0, 1, 2}, four), 1);
  EXPECT_EQ(m_face->AddPolygon({0, 1}), 1);
  EXPECT_EQ(m_face->AddPolygonWithVertices({0, 1, 2}, two), 1);
  EXPECT_EQ(m_face->AddTriangleStrip({0, 1}), 1);
  EXPECT_EQ(m_face->AddTriangleFanWithVertices({0, 1}, four), 1);
  EXPECT_EQ(m_face->AddPolygonWithHolesAndVertices({{0, 1, 0}}, two), 1);
  EXPECT_EQ(m_face->GetNumPrimitives(), 0u);
  EXPECT_EQ(m_mesh->GetNumVertices(), 0u);
  m_face->AddPolyline({0});
  EXPECT_EQ(m_face->GetPolylines().Count(), 1u);
}

TEST_F(MeshFace, CountsNewVerticesFromTheLastOne) {
  m_face->AddVertices({.positions = Dtk_tab<Dtk_pnt>(10)});
  const Dtk_MeshVertexData four{.positions = {{1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}};
  EXPECT_EQ(m_face->AddTrianglesWithVertices({0, 1, 2, 2, 1, 3}, four), 0);
  EXPECT_EQ(m_face->AddPolygonWithVertices({0, 1, 2, 3}, four), 0);
  EXPECT_EQ(m_face->AddPolygonWithHolesAndVertices({{0, 1, 2}, {1, 2, 3}}, four), 0);
  EXPECT_EQ(m_face->AddPolylineWithVertices({3, 0}, four), 0);
  EXPECT_EQ(m_face->AddPointsWithVertices({1}, four), 0);
  EXPECT_EQ(m_face->AddPolygonsWithHolesAndVertices({{{0, 1, 2}}, {{1, 2, 3}}}, four), 0);
  EXPECT_THAT(m_face->GetPolygonsWithHoles()[2][0], ElementsAre(31, 32, 33));
  EXPECT_THAT(m_face->GetTriangles(), ElementsAre(10, 11, 12, 12, 11, 13));
  EXPECT_THAT(m_face->GetPolygons()[0], ElementsAre(14, 15, 16, 17));
  EXPECT_THAT(m_face->GetPolygonsWithHoles()[0][1], ElementsAre(19, 20, 21));
  EXPECT_THAT(m_face->GetPolylines()[0], ElementsAre(25, 22));
  EXPECT_THAT(m_face->GetPoints(), ElementsAre(27));
  EXPECT_EQ(m_mesh->GetVertex(27).x, 2);
}

TEST_F(MeshFace, TakesTheElementsOfAnother) {
  const Dtk_meshPtr cube = MakeCube();
  const Dtk_mesh_facePtr sides = cube->GetMeshFace(0);
  sides->AddPoint(5);
  m_face->AddPolygon({0, 1, 2});
  m_face->AddPoint(1);
  const Dtk_mesh_facePtr copy = Dtk_mesh_face::CreateCopy(*m_face);

  copy->AssignSurfaceElements(*sides);
  EXPECT_EQ(copy->GetMesh(), cube.get());
  EXPECT_THAT(copy->GetPoints(), ElementsAre(1));
  m_face->AssignTables(*sides);
  EXPECT_EQ(m_face->GetMesh(), m_mesh.get());
  EXPECT_THAT(m_face->GetPoints(), ElementsAre(5));
  for (const Dtk_mesh_facePtr& face : {copy, m_face}) EXPECT_EQ(face->GetNumPrimitives(), 12u);
}

TEST_F(MeshFace, CountsItsVertices) {
  m_face->AddTriangles({0, 1, 2});
  m_face->AddPolygonWithHoles({{2, 1, 3}});
  m_face->AddPolyline({8, 9});
  EXPECT_EQ(m_face->CountUsedVertices(Dtk_mesh_face::Count::kIndices), 6u);
  EXPECT_EQ(m_face->CountUsedVertices(Dtk_mesh_face::Count::kDistinct), 4u);
}

TEST_F(MeshFace, HasTheNormalOfItsPolygons) {
  const struct {
    const char* name;
    Dtk_tab<Dtk_pnt> corners;
    Dtk_dir normal;
  } cases[] = {
      {"square", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {0, 0, 1}},
      {"clockwise", {{0, 1, 0}, {1, 1, 0}, {1, 0, 0}, {0, 0, 0}}, {0, 0, -1}},
      {"inward first corner", {{1, 1, 0}, {0, 4, 0}, {0, 0, 0}, {4, 0, 0}}, {0, 0, 1}},
      {"straight start", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {1, 1, 0}}, {0, 0, 1}},
      {"far away", {{1e6, 0, 0}, {1e6, 0.01, 0}, {1e6, 0, 0.01}}, {1, 0, 0}},
      {"line", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {0, 0, 0}},
  };
  m_mesh->SetVertexFormat(33);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Dtk_IndexTab loop;
    for (uint32_t i = 0; i < c.corners.Count(); ++i) loop.PushBack(i);
    m_face->AddPolygonWithVertices(loop, {.positions = c.corners});
    m_face->AddPolygonWithHolesAndVertices({loop}, {.positions = c.corners});
    const size_t last = m_face->GetPolygons().Count() - 1;
    EXPECT_EQ(m_face->GetPolygonNormal(last), c.normal);
    EXPECT_EQ(m_face->GetPolygonWithHolesNormal(last), c.normal);
  }
  EXPECT_EQ(m_face->GetPolygonNormal(99), Dtk_dir());
}

TEST_F(MeshFace, HasABoxAroundWhatItUses) {
  EXPECT_EQ(m_face->GetBoundingBox().status, 1);
  for (int i = 0; i < 5; ++i) m_mesh->AddVertex({.position = {double(i), -double(i), 1}});
  m_face->AddPolyline({1, 2});
  m_face->AddPoint(3);
  m_face->AddPoint(77);  // no such vertex
  const auto box = m_face->GetBoundingBox();
  EXPECT_EQ(box.status, 0);
  EXPECT_EQ(box->min, (Dtk_pnt{1, -3, 1}));
  EXPECT_EQ(box->max, (Dtk_pnt{3, -1, 1}));
  EXPECT_EQ(m_mesh->GetBoundingBox()->max, (Dtk_pnt{4, 0, 1}));
}

TEST_F(MeshFace, MakesAnAttributeSetWhenItNeedsOne) {
  m_face->SetColor({});
  EXPECT_EQ(m_face->SetName({}), 1);
  EXPECT_FALSE(m_face->GetInfo());
  EXPECT_EQ(m_face->GetName(), "");
  EXPECT_EQ(m_face->GetColorId(), -1);
  EXPECT_EQ(m_face->GetTypeAttribute(), 0);
  EXPECT_EQ(m_face->GetCylinderData().radius, 0);

  EXPECT_EQ(m_face->SetName("Top"), 0);
  m_face->SetTypeAttribute(4);
  m_face->SetNormalAttribute({1, 0, 0});
  m_face->SetNormalAttribute({0, 1, 0});
  EXPECT_EQ(m_face->GetName(), "Top");
  EXPECT_EQ(m_face->GetTypeAttribute(), 4);
  EXPECT_EQ(m_face->GetNormalAttribute(), Dtk_dir(0, 1, 0));
}

TEST_F(MeshFace, JoinsAnotherMeshAsACopy) {
  m_face->AddTriangleFan({0, 1, 2, 3});
  const Dtk_meshPtr other = Dtk_mesh::Create(1);
  EXPECT_EQ(other->AddMeshFace(new Dtk_mesh_face(*m_face, *other, 10)), 0);
  EXPECT_EQ(other->AddMeshFace(nullptr), 1);
  ASSERT_EQ(other->GetNumMeshFaces(), 1u);

  Dtk_IndexTab triangles;
  EXPECT_EQ(other->GetMeshFace(0)->FansToTriangles(triangles), 0);
  EXPECT_EQ(other->GetMeshFace(0)->PolygonsWithHolesToTriangles(triangles), 1);
  EXPECT_THAT(triangles, ElementsAre(10, 11, 12, 10, 12, 13));
  EXPECT_EQ(other->GetMeshFace(0)->GetTriangleFans().Count(), 1u);
}

}  // namespace

/*
 * Checks how equal vertices are found and how meshes and faces are joined. The key tests number
 * points and compare keys directly; the merging tests weld, append or absorb whole meshes and look
 * at indices, formats and volumes. Appending another mesh copies it and leaves it as it was, while
 * MergeAll moves the faces out of the meshes it is given. The colour tests run between StartAPI
 * and StopAPI.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/VertexKeys.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace {

using testing::ElementsAre;

TEST(VertexKeys, DifferInTheLastBit) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // -0.0 equals 0 although its bits differ, the next double after 1 is a new point, and both
  // not-a-numbers are one. A plain < would treat not-a-number as equivalent to every value, and an
  // ordered map could no longer rely on its order.
  const Dtk_pnt points[] = {{0, 0, 0},   {1, 0, 0}, {-0.0, 0, 0}, {std::nextafter(1.0, 2.0), 0, 0},
                            {nan, 0, 0}, {1, 0, 0}, {-nan, 0, 0}};
  Dtk_PointNumbers numbers;
  Dtk_tab<Dtk_pnt> distinct;
  Dtk_IndexTab indices;
  for (const Dtk_pnt& point : points) Dtk_mesh_FindOrAddPoint(numbers, distinct, indices, point);
  EXPECT_THAT(indices, ElementsAre(0, 1, 0, 2, 3, 1, 3));
  EXPECT_EQ(distinct.Count(), 4u);
  EXPECT_EQ(numbers.rbegin()->second, 3u);  // not-a-number comes last
}

// The smaller u comes first although its colour is larger. With equal u the colour decides,
// including the values behind its first three.
TEST(VertexKeys, CompareColoursLast) {
  const Dtk_mesh_UniquePointNorm half{{.color = {1, 1, 1}, .u = 0.5f}};
  const Dtk_mesh_UniquePointNorm quarter{{.color = {9, 9, 9}, .u = 0.25f}};
  EXPECT_LT(quarter, half);
  const Dtk_mesh_UniquePointNorm indexed{{.color = {1, 1, 1, -1, 5}, .u = 0.5f}};
  EXPECT_LT(half, indexed);
}

TEST(MeshMerging, FindsTheCornersOfACube) {
  const auto distinctCorners = [](uint32_t format) {
    const Dtk_mesh_facePtr face = MakeCube(format)->GetMeshFace(0);
    return face->CountUsedVertices(Dtk_mesh_face::Count::kDistinct);
  };
  EXPECT_EQ(distinctCorners(1), 24u);
  // With positions only, the three sides that meet at a corner come to share one vertex, so 24
  // become 8. In format 3 the normals differ between the sides and keep all 24 apart.
  for (const auto& [format, corners] : {std::pair(1u, 8u), {3u, 24u}}) {
    const Dtk_meshPtr cube = MakeCube(format);
    const Dtk_mesh_facePtr face = cube->GetMeshFace(0);
    face->MergeDuplicateVertices();
    EXPECT_EQ(face->CountUsedVertices(Dtk_mesh_face::Count::kDistinct), corners);
    EXPECT_DOUBLE_EQ(SignedVolume(*cube), 1);
  }
}

TEST(MeshMerging, AppendsACopy) {
  const Dtk_meshPtr target = Dtk_mesh::Create(1);
  for (int i = 0; i < 10; ++i) target->AddVertex({.position = {1, 2, 3}});
  const Dtk_meshPtr source = Dtk_mesh::Create(5);
  for (int i = 0; i < 4; ++i) source->AddVertex({.color = {i, 0, 0}});
  const Dtk_mesh_facePtr face = source->AddMeshFace();
  face->AddTriangles({0, 1, 2});
  face->AddPolygonWithHoles({{0, 1, 2}, {1, 2, 3}});
  face->AddPolyline({3});
  face->AddPoint(1);

  // The format becomes 1 | 5 = 5, so the ten old vertices gain a colour that is undefined. The
  // copied indices are raised by 10: 1, 2, 3 become 11, 12, 13.
  target->Append(*source);
  EXPECT_EQ(target->GetVertexFormat(), 5u);
  EXPECT_EQ(target->GetNumVertices(), 14u);
  EXPECT_TRUE(target->GetVertexData(9).color.IsUndefined());
  EXPECT_EQ(target->GetVertex(9), (Dtk_pnt{1, 2, 3}));
  EXPECT_EQ(target->GetVertexData(13).color.red, 3);
  const Dtk_mesh_facePtr copy = target->GetMeshFace(0);
  EXPECT_THAT(copy->GetTriangles(), ElementsAre(10, 11, 12));
  EXPECT_THAT(copy->GetPolygonsWithHoles()[0][1], ElementsAre(11, 12, 13));
  EXPECT_THAT(copy->GetPolylines()[0], ElementsAre(13));
  EXPECT_THAT(copy->GetPoints(), ElementsAre(11));
  EXPECT_THAT(face->GetTriangles(), ElementsAre(0, 1, 2));

  // Must copy just the four vertices and one face that exist at the start, and not run on into
  // what it adds.
  source->Append(*source);
  EXPECT_EQ(source->GetNumVertices(), 8u);
  EXPECT_THAT(source->GetMeshFace(1)->GetTriangles(), ElementsAre(4, 5, 6));
}

TEST(MeshMerging, TakesTheFacesOfManyMeshes) {
  const Dtk_tab<Dtk_meshPtr> cubes{MakeCube(3), nullptr, MakeCube(35), MakeCube(1)};
  const Dtk_mesh_facePtr last = cubes[3]->GetMeshFace(0);
  // The null entry is skipped, the format is 3 | 35 | 1 = 35, and 3 * 24 vertices arrive. The
  // faces keep their identity: last is the same object, now in the merged mesh.
  const Dtk_meshPtr merged = Dtk_mesh::MergeAll(cubes);
  EXPECT_EQ(merged->GetVertexFormat(), 35u);
  EXPECT_EQ(merged->GetNumVertices(), 72u);
  EXPECT_EQ(merged->GetMeshFace(2), last);
  EXPECT_EQ(last->GetMesh(), merged.get());
  EXPECT_DOUBLE_EQ(SignedVolume(*merged), 3);
  EXPECT_EQ(cubes[0]->GetNumVertices() + cubes[0]->GetNumMeshFaces(), 0u);

  EXPECT_EQ(Dtk_mesh::MergeAll({merged}), merged);
  merged->Absorb(*merged);
  EXPECT_EQ(merged->GetNumMeshFaces(), 3u);
  EXPECT_FALSE(Dtk_mesh::MergeAll({}));
}

class MeshColors : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(Dtk_API::StartAPI(testing::TempDir()), 0); }
  void TearDown() override { Dtk_API::StopAPI(false); }

  const Dtk_RGB m_red{255, 0, 0}, m_blue{0, 0, 255};
};

TEST_F(MeshColors, JoinFaces) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(1);
  for (const Dtk_RGB& color : {m_red, m_blue, m_red, Dtk_RGB()}) {
    // Taken before the face is added, so it equals the new face's index. The mesh has no vertices;
    // the numbers only show later which face an index came from.
    const uint32_t number = static_cast<uint32_t>(mesh->GetNumMeshFaces());
    const Dtk_mesh_facePtr face = mesh->AddMeshFace();
    face->SetColor(color);
    face->AddTriangles({number, number, number});
    face->AddPolyline({number});
  }
  const Dtk_InfoPtr edge = Dtk_Info::Create();
  const Dtk_mesh_facePtr dropped = mesh->GetMeshFace(2);
  dropped->AddPolylineInfo(edge);

  mesh->MergeFacesByColor();
  ASSERT_EQ(mesh->GetNumMeshFaces(), 3u);
  EXPECT_TRUE(mesh->GetMeshFace(0)->GetColor().IsUndefined());
  EXPECT_EQ(mesh->GetMeshFace(1)->GetColor(), m_blue);
  const Dtk_mesh_facePtr red = mesh->GetMeshFace(2);
  EXPECT_THAT(red->GetTriangles(), ElementsAre(0, 0, 0, 2, 2, 2));
  // The first red polyline had no info, yet an entry must stand for it; otherwise edge would slip
  // to index 0 and describe the wrong polyline.
  ASSERT_EQ(red->GetPolylineInfos().Count(), 2u);
  EXPECT_EQ(red->GetPolylineInfos()[1], edge);  // still with its polyline
  EXPECT_EQ(dropped->GetMesh(), nullptr);
}

TEST_F(MeshColors, GoFromTheMeshToItsFaces) {
  const Dtk_meshPtr source = Dtk_mesh::Create(1);
  // The first default colour stays. In the target the named face takes it, the face with its own
  // colour keeps that, and the bare face gets no info at all.
  source->SetDefaultColor(m_red);
  source->SetDefaultColor(m_blue);
  EXPECT_EQ(source->GetColor(), m_red);
  source->AddMeshFace()->SetColor(m_blue);
  source->AddMeshFace()->SetName("Plain");
  source->AddMeshFace();
  const Dtk_meshPtr target = Dtk_mesh::Create(1);
  target->AppendWithAttributes(*source);
  EXPECT_EQ(target->GetMeshFace(0)->GetColor(), m_blue);
  EXPECT_EQ(target->GetMeshFace(1)->GetColor(), m_red);
  EXPECT_FALSE(target->GetMeshFace(2)->GetInfo());
  EXPECT_EQ(source->GetMeshFace(1)->GetColorId(), -1);
}

}  // namespace

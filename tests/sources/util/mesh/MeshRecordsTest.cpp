/*
 * Checks the plain records for vertices and lines, a test for points on one line, and the type of
 * a polyline object. Where a field or point is absent, the records answer with a status of 1 or a
 * substitute value.
 */
#include "sources/util/mesh/MeshRecords.h"

#include <gtest/gtest.h>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace {

// Doubles, then moves by 1 along z: the point (0.1, 0, 0) becomes (0.2, 0, 1), while a normal is
// doubled without being moved or brought back to length 1.
const Dtk_transfo kMove({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {0, 0, 1});

TEST(MeshRecords, VerticesKeepTheFieldsOfTheirClass) {
  const Dtk_MeshVertex all{
      .position = {0.1, 0, 0}, .normal = {0, 0, 1}, .color = {1, 2, 3}, .u = 0.5f, .v = 0.25f};
  Dtk_mesh_vertex_norm vertex(all);
  EXPECT_EQ(vertex.GetPosition().x, 0.1f);
  EXPECT_TRUE(vertex.GetColor().IsUndefined());
  // This class keeps no colour and no u, so setting them returns 1 and changes nothing.
  EXPECT_EQ(vertex.SetColor({1, 2, 3}), 1);
  EXPECT_EQ(vertex.SetU(1), 1);
  EXPECT_EQ(vertex.GetU(), 0);
  EXPECT_EQ(vertex.Transform(kMove), 0);
  EXPECT_EQ(vertex.GetPosition(), (Dtk_pnt{0.2f, 0, 1}));
  EXPECT_EQ(vertex.GetNormal(), Dtk_dir(0, 0, 2));
  EXPECT_EQ(Dtk_mesh_vertex(all).GetNormal(), Dtk_dir());
  EXPECT_EQ(Dtk_mesh_vertex_norm_color_uv(all).GetV(), 0.25f);
}

TEST(MeshRecords, LinesHandOutTheirPoints) {
  Dtk_mesh_line_record line;
  EXPECT_EQ(line.PopPoint().status, 1);
  line.points = {{1, 0, 0}, {2, 0, 0}};
  line.data.bytes.resize(4);
  const Dtk_mesh_line_record moved = line.CreateTransformedCopy(kMove);
  EXPECT_EQ(*moved.GetPoint(1), (Dtk_pnt{4, 0, 1}));
  EXPECT_EQ(moved.GetPoint(2).status, 1);
  EXPECT_TRUE(moved.data.bytes.empty());
  EXPECT_EQ(line.PopPoint()->x, 2);
  EXPECT_EQ(line.points.Count(), 1u);
  EXPECT_EQ(line.GetIndex(0), 0xFFFFFFFFu);
}

TEST(MeshRecords, PointsOnALine) {
  EXPECT_TRUE(dtk_ArePointsCollinear({0, 0, 0}, {1, 0, 0}, {2, 0, 0}));
  // Two equal points lie on a line with any third.
  EXPECT_TRUE(dtk_ArePointsCollinear({0, 1, 0}, {0, 1, 0}, {2, 0, 0}));
  EXPECT_FALSE(dtk_ArePointsCollinear({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
}

TEST(Dtk_MeshPolyline, IsAnObjectAndNothingMore) {
  const Dtk_SmartPtr<Dtk_MeshPolyline> polyline = new Dtk_MeshPolyline;
  EXPECT_TRUE(polyline->IsOfType(DTK_TYPE_OBJECT));
  EXPECT_FALSE(polyline->IsOfType(DTK_TYPE_MESH));
}

}  // namespace

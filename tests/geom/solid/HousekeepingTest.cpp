#include "geom/solid/Purge.h"

#include <gtest/gtest.h>

#include "geom/solid/EdgeConsolidation.h"
#include "geom/solid/FaceGroups.h"
#include "geom/solid/SolidTransforms.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

struct Housekeeping : testing::Test, SolidBuilder {
  int CountOpenShells() const { return solid.CountShells(ShellFlag::kOpen); }
};

// Two squares side by side whose common corners are linked, and a little apart.
TEST_F(Housekeeping, LinkedVerticesBecomeOneAndCurvesFollow) {
  solid.AddShell();
  const Loop left = Outline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, 0);
  const Loop right = Outline({{10.01, 0}, {20, 0}, {20, 10}, {10.01, 10}}, 0);
  Face(Plane(0), {left});
  Face(Plane(0), {right});
  left[1].edge->StartVertex()->LinkCoincident(*right[0].edge->StartVertex());
  left[1].edge->EndVertex()->LinkCoincident(*right[3].edge->StartVertex());
  right[0].edge->SetCurve(CDtk3d_CNurbs::FromCurve(*right[0].edge->Curve()));
  solid.MakeVertex({5, 5, 5});
  CDtkTopo_Edge* unused = Segment(&solid.MakeVertex({}), &solid.MakeVertex({1, 0, 0}));
  unused->Set(EdgeFlag::kProtected);
  Segment(unused->StartVertex(), left[0].edge->EndVertex());

  RenumberAndPurge(solid, EdgeCurves::kFitToVertices);
  EXPECT_EQ(solid.CountEdges(), 9);
  EXPECT_EQ(solid.CountVertices(), 8);
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    EXPECT_EQ(edge.Curve()->StartPoint(), edge.StartVertex()->Point());
    EXPECT_EQ(edge.Curve()->EndPoint(), edge.EndVertex()->Point());
  }
}

// A rim in three pieces. The far end of the tiny one becomes a vertex just before its start.
TEST_F(Housekeeping, ATinyArcDoesNotBecomeTheRestOfItsCircle) {
  solid.AddShell();
  const double tiny = 1e-6, turn = cdtk::kTwoPi;
  const CDtk3d_Circle rim(5, Level(0));
  CDtkTopo_Vertex *before = &solid.MakeVertex(rim.PointAt(-tiny)),
                  *seam = &solid.MakeVertex(rim.PointAt(0)),
                  *behind = &solid.MakeVertex(rim.PointAt(tiny));
  const auto arc = [&](CDtkTopo_Vertex* from, CDtkTopo_Vertex* to, double start, double end) {
    auto curve = std::make_shared<CDtk3d_Circle>(rim);
    curve->SetRange(start, end);
    return &solid.MakeEdge(from, to, curve);
  };
  CDtkTopo_Edge* edge = arc(seam, behind, 0, tiny);
  Face(Plane(0),
       {{{edge}, {arc(behind, before, tiny, turn - tiny)}, {arc(before, seam, -tiny, 0)}}});
  before->LinkCoincident(*behind);
  RenumberAndPurge(solid, EdgeCurves::kFitToVertices);
  EXPECT_EQ(edge->EndVertex(), before);
  EXPECT_NEAR(edge->Curve()->GetLength(1e-3), 5 * tiny, 1e-9);
}

// A tube that ends in a spline, of whose curve nobody has said that it closes.
TEST_F(Housekeeping, ARimIsNoCollapsedEdge) {
  Extrude(*solid_table::ClosedSpline([](const auto& p) { return Dtk_pnt(p.x, p.y, 0); }), 7);
  solid.RemoveFace(*solid.GetLastFace());
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (edge.CountCoEdges() == 2) continue;
    CDtk3d_Curve& rim = *edge.EditCurve();
    rim.SetRange(rim.Start(), rim.End() - 1e-3 * rim.Range().Length());
    ASSERT_FALSE(rim.IsClosed());
  }
  RemoveCollapsedEdges(solid);
  EXPECT_EQ(solid.CountEdges(), 3);
}

TEST_F(Housekeeping, AnEdgeThatLeadsBackToItsVertexCollapses) {
  solid.AddShell();
  const Loop loop = Outline({{0, 0}, {10, 0}, {10, 10}, {10, 10.001}, {0, 10}}, 0);
  Face(Plane(0), {loop});
  loop[3].edge->SetStartVertex(loop[2].edge->StartVertex());
  loop[2].edge->SetEndVertex(loop[2].edge->StartVertex());
  RemoveCollapsedEdges(solid);
  EXPECT_EQ(solid.CountEdges(), 4);
  EXPECT_EQ(FirstFault(solid, 0.01), "");
}

TEST_F(Housekeeping, TolerancesGrowWithTheSolid) {
  Block({0, 0, 0}, {1, 1, 1});
  CDtkTopo_Edge &set = *solid.Edges().First(), &unset = *solid.Edges().Last();
  set.tolerance = 0.001;
  set.StartVertex()->tolerance = 0.002;
  Scale(solid, {}, 50);
  EXPECT_DOUBLE_EQ(set.tolerance, 0.05);
  EXPECT_DOUBLE_EQ(set.StartVertex()->tolerance, 0.1);
  EXPECT_EQ(unset.tolerance, CDtkTopo_Shape::kUnsetTolerance);
  EXPECT_EQ(FaultBeside(solid, 125'000), "");
}

// Shells by their faces

TEST_F(Housekeeping, EachConnectedSetOfFacesGetsAShell) {
  Block({0, 0, 0}, {1, 1, 1}).sourceEntityId = 7;
  Block({5, 5, 5}, {6, 6, 6});
  solid.MergeShells();
  EXPECT_EQ(SplitShellsIntoComponents(solid), 1);
  EXPECT_EQ(solid.CountShells(), 2);
  EXPECT_EQ(CountOpenShells(), 0);
  EXPECT_EQ(solid.CountFaces(FaceFlag::kInClosedShell), 12);
  EXPECT_EQ(solid.Shells().First()->sourceEntityId, 7);
  EXPECT_EQ(solid.Shells().Last()->sourceEntityId, 0);

  solid.RemoveFace(*solid.GetLastFace());
  EXPECT_EQ(RegroupFaces(solid, 0, Crossing::kOppositeOnly), 2);
  EXPECT_EQ(CountOpenShells(), 1);
  EXPECT_EQ(solid.CountFaces(FaceFlag::kInClosedShell), 6);
}

TEST_F(Housekeeping, OnlySelectedFacesAreGrouped) {
  Block({0, 0, 0}, {1, 1, 1}).SetFaceFlags(FaceFlag::kSelected);
  Block({5, 5, 5}, {6, 6, 6});
  Block({8, 8, 8}, {9, 9, 9});
  EXPECT_EQ(RegroupFaces(solid, FaceFlag::kSelected, Crossing::kOppositeOnly), 2);
  EXPECT_EQ(CountOpenShells(), 1);
  EXPECT_EQ(solid.Shells().Last()->CountFaces(), 12);
  ASSERT_TRUE(CollectFaceComponent(solid, *solid.GetLastFace(), 0, Crossing::kOppositeOnly));
  EXPECT_EQ(solid.Shells().Last()->CountFaces(), 6);
  EXPECT_TRUE(solid.Shells().Last()->IsClosedByFlag());
}

// No edge of the box is free, but one face lies in another shell.
TEST_F(Housekeeping, ABoxWhoseLidLooksInwardsIsOpen) {
  Block({0, 0, 0}, {1, 1, 1});
  solid.GetLastFace()->Reverse();
  EXPECT_EQ(SplitShellsIntoComponents(solid), 1);
  EXPECT_EQ(CountOpenShells(), 2);
  EXPECT_EQ(RegroupFaces(solid, 0, Crossing::kAnySense), 1);
  EXPECT_EQ(RemoveEmptyShells(solid), 1);
  EXPECT_EQ(CountOpenShells(), 0);
}

// Edges

TEST_F(Housekeeping, EdgesOfTwoFacesThatLookDifferentWaysPart) {
  Block({0, 0, 0}, {1, 1, 1});
  solid.GetLastFace()->Reverse();
  EXPECT_EQ(SeparateSameSenseCoEdges(solid), 4);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kSplitApart), 8);
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(Housekeeping, FreeEdgesAreNamedAfterTheirFaces) {
  Block({0, 0, 0}, {1, 1, 1});
  solid.RemoveFace(*solid.GetLastFace());
  int32_t id = 100;
  for (CDtkTopo_Face& face : solid.Faces()) face.sourceIds.AddId(id++, 5);
  solid.GetLastFace()->sourceIds = {};  // the floor, which has no free edge
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (!edge.GetAdjacentFace()) edge.sourceIds.AddId(1, 1);
  }
  AssignEdgeSourceIds(solid);
  int32_t next = 6;
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    const CDtkTopo_Face* face = edge.GetAdjacentFace();
    EXPECT_EQ(edge.sourceIds.HasIds(), face != nullptr);
    if (face) {
      EXPECT_EQ(edge.sourceIds.GetId(0), (CDtkTools_Ref::Id{face->sourceIds.GetId(0).low, next++}));
    }
  }
  EXPECT_EQ(next, 10);
}

}  // namespace

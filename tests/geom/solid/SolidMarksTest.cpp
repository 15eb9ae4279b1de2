#include "geom/solid/SolidMarks.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

struct SolidMarks : testing::Test, SolidBuilder {};

TEST_F(SolidMarks, AreTakenOffAllShapesOfOneKind) {
  Block({0, 0, 0}, {1, 2, 3});
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.Set(EdgeFlag::kVisited | EdgeFlag::kLoose);
  solid.SetFaceFlags(FaceFlag::kVisited);
  ClearEdgeFlags(solid, EdgeFlag::kVisited);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kVisited), 0);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kLoose), 12);
  EXPECT_EQ(solid.CountFaces(FaceFlag::kVisited), 6);
}

TEST_F(SolidMarks, OutOfAnLShapedPrismOneEdgeIsConcave) {
  Prism({{{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}}, 0, 1);
  ClassifyEdges(solid, 0.03);
  EXPECT_EQ(solid.CountEdges(), 18);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kConvex), 17);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kSmooth | EdgeFlag::kFree), 0);
  solid.RemoveFace(*solid.GetLastFace());
  ClassifyEdges(solid, 0.03);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kFree), 6);
}

TEST_F(SolidMarks, OfAPassGoAndWhatTellsOfTheShapeStays) {
  Block({0, 0, 0}, {1, 2, 3});
  ClassifyEdges(solid, 0.03);
  solid.SetFaceFlags(FaceFlag::kSelected | FaceFlag::kInvalidLoops);
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.Set(EdgeFlag::kVisited | EdgeFlag::kBranching);
  ResetFlags(solid, FaceFlag::kInvalidLoops, EdgeFlag::kBranching);
  EXPECT_EQ(solid.CountFaces(FaceFlag::kSelected), 0);
  EXPECT_EQ(solid.CountFaces(FaceFlag::kInvalidLoops), 6);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kVisited), 0);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kBranching), 12);
  EXPECT_EQ(solid.CountEdges(EdgeFlag::kConvex), 12);
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(SolidMarks, SelectFacesWithASeamAndTheirEdges) {
  Block({10, 0, 0}, {11, 2, 3});
  Turned(5, 5, 20);
  EXPECT_EQ(MarkFacesOnClosedSurfaces(solid), 1);
  EXPECT_EQ(MarkEdgesOfFaces(solid, FaceFlag::kSelected), 3);
  EXPECT_EQ(MarkEdgesOfFaces(solid, 0), 12);
}

}  // namespace

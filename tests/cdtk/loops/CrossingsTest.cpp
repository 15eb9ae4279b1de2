#include "cdtk/loops/LoopCrossings.h"

#include <gtest/gtest.h>

#include "cdtk/loops/ConvertedLoops.h"
#include "tests/cdtk/loops/LooseLines.h"
#include "tests/cdtk/loops/OutAndBack.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

using Polygon = SolidBuilder::Polygon;

Polygon SquareAt(const Dtk_2dpnt& corner, double side) {
  return {corner,
          {corner.x + side, corner.y},
          {corner.x + side, corner.y + side},
          {corner.x, corner.y + side}};
}

struct FlatFace {
  explicit FlatFace(const std::vector<Polygon>& polygons, bool sameSense = false) {
    std::vector<SolidBuilder::Loop> loops;
    for (const Polygon& polygon : polygons) loops.push_back(body.Outline(polygon, 0));
    face = &body.Face(SolidBuilder::Plane(0), loops, sameSense);
  }

  SolidBuilder body;
  CDtkTopo_Face* face;
};

TEST(LoopCrossings, AreFoundAndCut) {
  const Polygon eight{{0, 0}, {10, 10}, {10, 0}, {0, 10}};
  const Polygon twoCrossings{{0, 0}, {10, 0}, {10, 5}, {2, -5}, {2, 5}, {0, 5}};
  const struct {
    const char* name;
    std::vector<Polygon> loops;
    bool free;
    int coedges;
  } rows[] = {
      {"square", {SquareAt({}, 10)}, true, 4},
      {"figure of eight", {eight}, false, 6},
      {"one line crossed twice", {twoCrossings}, false, 10},
      {"two squares", {SquareAt({}, 10), SquareAt({20, 0}, 10)}, true, 8},
      {"a corner inside the other", {SquareAt({}, 10), SquareAt({8, 8}, 10)}, false, 12},
      {"partly along each other",
       {{{0, 0}, {0, 2}, {12, 2}, {12, 0}}, {{0, 1}, {0, 12}, {2, 12}, {2, 1}}},
       false,
       12},
  };
  for (const auto& row : rows) {
    for (const bool sameSense : {false, true}) {
      SCOPED_TRACE(row.name);
      const FlatFace flat(row.loops, sameSense);
      const auto check =
          row.loops.size() == 1 ? CheckWireSelfIntersections : CheckWireIntersections;
      EXPECT_EQ(check(*flat.face, 0.001), row.free);
      EXPECT_EQ(flat.face->CountCoEdges(), row.coedges);
      EXPECT_EQ(flat.face->Has(FaceFlag::kCrossingLoops), !row.free);
      EXPECT_EQ(check(*flat.face, 0.001), row.free) << "again";
    }
  }
  const FlatFace single({SquareAt({}, 10)});
  EXPECT_FALSE(CheckWireIntersections(*single.face, 0.001));
  EXPECT_FALSE(single.face->Has(FaceFlag::kCrossingLoops));
}

TEST(LoopCrossings, TwoRingsAreCutInBothPlaces) {
  SolidBuilder body;
  CDtkTopo_Face& face =
      body.Face(SolidBuilder::Plane(0), {{{body.Circle({}, 5)}}, {{body.Circle({6, 0, 0}, 5)}}});
  EXPECT_FALSE(CheckWireIntersections(face, 0.001));
  for (const double y : {4.0, -4.0}) {
    int ends = 0;
    for (const CDtkTopo_CoEdge* coedge : face.CoEdges())
      ends += cdtk::Distance(coedge->GetStartPoint2d(), {3, y}) < 1e-6;
    EXPECT_EQ(ends, 2) << y;
  }
}

// Edges without curves can't be cut: that may not be tried for ever.
TEST(LoopCrossings, ThatCannotBeCutAreTold) {
  const FlatFace flat({{{0, 0}, {10, 0}, {10, 5}, {2, -5}, {2, 5}, {0, 5}}});
  for (CDtkTopo_Edge& edge : flat.body.solid.Edges()) edge.SetCurve(nullptr);
  EXPECT_FALSE(CheckWireSelfIntersections(*flat.face, 0.001));
  EXPECT_EQ(flat.face->CountCoEdges(), 6);
}

TEST(LoopCrossings, CornersThatOvershootAreShortened) {
  for (const bool sameSense : {false, true}) {
    const LooseLines square(
        {{{{0, 0}, {13, 0}}}, {{{10, -2}, {10, 10}}}, {{{10, 10}, {0, 10}}}, {{{0, 10}, {0, 0}}}},
        sameSense);
    EXPECT_TRUE(CheckSelfIntersection(*square.wire, 0.001));
    square.LinkVerticesInOnePlace();
    EXPECT_EQ(square.Fault(100), "");
  }
}

TEST(LoopCrossings, WhatRunsOutAndBackLeavesSoundNeighbours) {
  for (const bool edgesRunAlike : {true, false}) {
    OutAndBack faces(edgesRunAlike);
    EXPECT_TRUE(CheckSelfIntersection(*faces.left->Wires().First(), 0.001));
    EXPECT_EQ(faces.Fault(), "") << edgesRunAlike;
  }
}

// All loops are given counter-clockwise. The tiniest hole has an area of 4e-6.
TEST(OrientWires, TurnsHolesAndKeepsSmallOnes) {
  const struct {
    const char* name;
    std::vector<Polygon> loops;
    int outerLoops, wires;
    double area;
  } rows[] = {
      {"hole", {SquareAt({}, 10), SquareAt({3, 3}, 2)}, 1, 2, 96},
      {"tiny hole", {SquareAt({}, 1), SquareAt({0.3, 0.3}, 0.002)}, 1, 2, 1 - 4e-6},
      {"nothing but a speck", {SquareAt({}, 1), SquareAt({0.3, 0.3}, 2e-6)}, 1, 1, 1},
      {"island in a hole", {SquareAt({2, 2}, 1), SquareAt({}, 10), SquareAt({1, 1}, 4)}, 2, 3, 85},
  };
  for (const auto& row : rows) {
    for (const bool sameSense : {false, true}) {
      SCOPED_TRACE(row.name);
      const FlatFace flat(row.loops, sameSense);
      EXPECT_EQ(OrientWires(*flat.face), row.outerLoops);
      EXPECT_EQ(flat.face->CountWires(), row.wires);
      double area = 0;
      for (const CDtkTopo_Wire& wire : flat.face->Wires()) area += wire.GetSignedArea();
      EXPECT_NEAR(area, row.area, 1e-9);
    }
  }
}

// The rim of a cap runs through a pole.
TEST(ConvertedLoops, TurnASphereAndMakeItsPCurvesAnew) {
  SolidBuilder body;
  const CDtk3d_Axis3 frame({4.8, 0, 6.4}, {0.8, 0, -0.6}, {0, 1, 0});
  CDtkTopo_Edge* rim = body.CircleIn(frame, 6);
  body.solid.AddShell();
  body.Face(std::make_shared<CDtk3d_Plan>(frame), {{{rim}}}, false);
  CDtkTopo_Face& cap = body.Face(std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0)),
                                 {{{rim, false, CDtk2d_Line::Through({}, {1, 0})}}});
  cap.Set(FaceFlag::kNoPoleRepair);
  EXPECT_FALSE(FixSphereLoops(cap, 0.001));
  cap.Clear(FaceFlag::kNoPoleRepair);
  EXPECT_TRUE(FixSphereLoops(cap, 0.001));
  FixWires(cap);
  EXPECT_EQ(FaultBeside(body.solid, 112 * cdtk::kPi / 3), "");
}

}  // namespace

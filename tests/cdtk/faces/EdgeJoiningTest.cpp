#include "cdtk/faces/EdgeJoining.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/SolidTable.h"

namespace {

constexpr double kSmallKink = 0.034;  // 1.95 degrees

TEST(EdgeJoining, ASmallToleranceAsksForEdgesOfOneClass) {
  SolidBuilder body;
  body.Block({0, 0, 0}, {10, 10, 10});
  CDtkTopo_Edge& edge = *body.solid.Edges().First();
  ASSERT_TRUE(SplitAtParameter(edge, edge.Curve()->Start() + 5, 1e-4));
  edge.Set(EdgeFlag::kSmooth);
  MergeEdges(body.solid, 0.001);
  EXPECT_EQ(body.solid.CountEdges(), 13);
  MergeEdges(body.solid, kSmallKink);
  EXPECT_EQ(body.solid.CountEdges(), 12);
}

// Seams stay in pieces, as they have one face on both sides, and so do splines of like lengths.
TEST(EdgeJoining, CutEdgesBecomeWhole) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    int expected = body.solid.CountEdges();
    std::vector<CDtkTopo_Edge*> edges;
    for (CDtkTopo_Edge& edge : body.solid.Edges()) edges.push_back(&edge);
    for (CDtkTopo_Edge* edge : edges) {
      const CDtk3d_Curve* curve = edge->Curve();
      if (!curve) continue;
      const auto sides = *edge->GetAdjacentFaces();
      const bool stays = sides[0].face == sides[1].face || curve->Kind() == CDtk3d_Kind::kCNurbs;
      for (const double share : {0.05, 0.3, 0.5})
        expected +=
            SplitAtParameter(*edge, std::lerp(curve->Start(), curve->End(), share), 1e-4) && stays;
    }
    MergeEdges(body.solid, kSmallKink);
    EXPECT_EQ(body.solid.CountEdges(), expected) << row.name;
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

// Two half circles that meet at an angle at both ends, as after sewing.
TEST(EdgeJoining, NoCornerIsLeftWhereARimCloses) {
  for (const double off : {0.0, 0.0005}) {
    SolidBuilder body;
    body.Turned(5, 5, 20);
    CDtkTopo_Edge& rim = *body.solid.Edges().First();
    ASSERT_TRUE(SplitAtParameter(rim, cdtk::kPi, 1e-4));
    const int edges = body.solid.CountEdges();
    const double start = std::atan(off / 5);
    auto half = std::make_shared<CDtk3d_Circle>(std::hypot(5, off), Dtk_pnt(0, off, 0),
                                                Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0));
    half->SetRange(cdtk::kPi + start, cdtk::kTwoPi - start);
    rim.SetCurve(half);
    MergeEdges(body.solid, kSmallKink);
    EXPECT_EQ(body.solid.CountEdges(), off == 0 ? edges - 1 : edges);
    EXPECT_EQ(FirstFault(body.solid, 0.001), "");
  }
}

// A cut beside the start may have left the smaller part with a whole turn in (u, v).
TEST(EdgeJoining, NoRimGoesRoundTwice) {
  constexpr double kRadius = 5;
  for (const double turn : {0.01, cdtk::kTwoPi}) {
    SolidBuilder body;
    body.Turned(kRadius, kRadius, 20);
    CDtkTopo_Edge& rim = *body.solid.Edges().First();
    ASSERT_TRUE(SplitAtParameter(rim, cdtk::kTwoPi - 0.01, 1e-4));
    const int edges = body.solid.CountEdges();
    for (CDtkTopo_CoEdge* coedge : rim.CoEdges()) {
      if (coedge->Surface()->Kind() != CDtk3d_Kind::kCylinder) continue;
      const Dtk_2dpnt start = coedge->PCurve()->StartPoint();
      const Dtk_2ddir way = (coedge->PCurve()->EndPoint() - start).Normalized();
      coedge->SetPCurve(CDtk2d_Line::Through(start, start + turn * kRadius * way));
    }
    MergeEdges(body.solid, kSmallKink);
    EXPECT_EQ(body.solid.CountEdges(), turn < 1 ? edges - 1 : edges);
  }
}

struct BentBorder {
  const char* name;
  double first, second, degrees;
  bool joins;
  double tolerance = kSmallKink;
  bool areSplines = false, hasThirdEdge = false;
};

// Between two faces of one plane.
TEST(EdgeJoining, OnlyWhatGoesOnBecomesOneEdge) {
  const BentBorder rows[] = {
      {"straight", 10, 5, 0, true},
      {"hardly bent", 10, 10, 0.05, true},
      {"the corner would be missed by 1.7", 100, 100, 1.9, false},
      {"bent too much", 0.01, 0.01, 3, false},
      {"a long and a short spline", 10, 0.5, 0, true, kSmallKink, true},
      {"two long splines", 10, 2, 0, false, kSmallKink, true},
      {"another edge ends there", 10, 5, 0, false, kSmallKink, false, true},
  };
  for (const BentBorder& row : rows) {
    SolidBuilder body;
    body.solid.AddShell();
    const double angle = row.degrees * cdtk::kPi / 180;
    const Dtk_2dpnt bend{row.first, 0};
    const Dtk_2dpnt end = bend + row.second * Dtk_2ddir(std::cos(angle), std::sin(angle));
    const SolidBuilder::Loop above = body.Outline({{0, 0}, bend, end, {end.x, 200}, {0, 200}}, 0);
    SolidBuilder::Loop below = body.Outline({{0, -200}, {end.x, -200}}, 0);
    below = {below[0],
             {body.Segment(below[0].edge->EndVertex(), above[1].edge->EndVertex())},
             {above[1].edge, true},
             {above[0].edge, true},
             {body.Segment(above[0].edge->StartVertex(), below[0].edge->StartVertex())}};
    body.Face(body.Plane(0), {above});
    body.Face(body.Plane(0), {below});
    for (CDtkTopo_Edge* edge : {above[0].edge, above[1].edge}) {
      edge->Set(EdgeFlag::kSmooth);
      if (row.areSplines) edge->SetCurve(CDtk3d_CNurbs::FromCurve(*edge->Curve()));
    }
    if (row.hasThirdEdge)
      body.Segment(above[0].edge->EndVertex(), &body.solid.MakeVertex({row.first, 1, 0}));
    const int before = body.solid.CountEdges();
    MergeEdges(body.solid, row.tolerance);
    EXPECT_EQ(before - body.solid.CountEdges(), row.joins) << row.name;
    EXPECT_EQ(FirstFault(body.solid, 0.01), "") << row.name;
  }
}

}  // namespace

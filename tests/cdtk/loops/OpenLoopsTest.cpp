/*
 * Leaves loops in pieces, has the pieces joined or led to the loop around them, and checks that
 * whole loops with the right area come out. Some tests work on chains in (u, v) alone, others on
 * solids whose edges and vertices must be sound afterwards too. Loose ends take several steps:
 * edges are split where the ends reach the loop, the new coedges wait in the separate wire, and
 * RebuildLoops makes two loops of everything. The last tests turn a sphere so that its poles leave
 * the edges.
 */
#include "cdtk/loops/OpenLoops.h"

#include <gtest/gtest.h>

#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/SpherePoles.h"
#include "tests/cdtk/loops/LoopsInUV.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

using cdtk::kPi;

// A square of 10 with an edge inside it that reaches neither side, or only the left one.
struct SquareWithLooseEdge {
  // With `from` above 0 the loose edge gets an open wire of its own at height 5. With 0 it starts
  // on the left side, and the square's own loop runs along it out and back.
  SquareWithLooseEdge(const SolidBuilder::Surface& surface, double left, double from, double to) {
    body.solid.AddShell();
    const double right = left + 10;
    SolidBuilder::Loop square =
        body.OutlineOn(*surface, {{left, 0}, {right, 0}, {right, 10}, {left, 10}});
    if (from > 0) {
      const SolidBuilder::Loop loose = body.OutlineOn(*surface, {{left + from, 5}, {left + to, 5}});
      loose[0].edge->Set(EdgeFlag::kLoose);
      face = &body.Face(surface, {square, {loose[0]}}, false);
      face->Wires().Last()->Set(WireFlag::kOpen);
    } else {
      // The fifth corner divides the left side at height 5, so that the spike has a vertex to
      // start from.
      square =
          body.OutlineOn(*surface, {{left, 0}, {right, 0}, {right, 10}, {left, 10}, {left, 5}});
      CDtkTopo_Vertex* root = square.back().edge->StartVertex();
      const SolidBuilder::Loop spike = body.OutlineOn(*surface, {{left, 5}, {left + to, 5}});
      // Sharing the root vertex makes the spike hang together with the square; OutlineOn had given
      // it one of its own.
      spike[0].edge->SetStartVertex(root);
      spike[0].edge->Set(EdgeFlag::kLoose);
      // The last side goes from (left, 5) down to the first corner. Both ways of the spike have to
      // stand before it, or the loop would jump.
      square.insert(square.end() - 1, {{spike[0].edge}, {spike[0].edge, true}});
      face = &body.Face(surface, {square}, false);
    }
  }

  SolidBuilder body;
  CDtkTopo_Face* face;
};

}  // namespace

// The chains have two coedges each and meet at (4, 4) with a gap of 0.005, inside the tolerance of
// 0.01. The wire at (7, 7) touches neither and has to remain by itself, which makes two wires.
TEST(OpenLoops, ChainsThatMeetBecomeOne) {
  for (const bool storedBackwards : {false, true}) {
    for (const bool lastComesFirst : {false, true}) {
      LoopsInUV loops(SolidBuilder::Plane(0));
      const std::vector<Dtk_2dpnt> first{{0, 0}, {4, 0}, {4, 4}}, last{{4, 4.005}, {0, 4}, {0, 2}};
      loops.AddLoop(lastComesFirst ? last : first, WireFlag::kOpen);
      loops.AddLoop({{7, 7}, {8, 8}}, WireFlag::kOpen);
      loops.AddLoop(lastComesFirst ? first : last, WireFlag::kOpen);
      std::mt19937 unused;
      if (storedBackwards) solid_table::StoreWiresBackwards(loops.body, unused);
      JoinOpenWiresAtEnds(*loops.face, 0.01);
      ASSERT_EQ(loops.face->CountWires(), 2);
      // The joined wire stands first whichever chain was added first, and still runs from (0, 0)
      // to (0, 2).
      const CDtkTopo_Wire& joined = *loops.face->Wires().First();
      EXPECT_EQ(joined.CountCoEdges(), 4);
      EXPECT_EQ(joined.GetFirstCoEdge()->GetStartPoint2d(), first.front());
      EXPECT_EQ(joined.GetLastCoEdge()->GetEndPoint2d(), last.back());
    }
  }
}

TEST(OpenLoops, HalvesOfALoopAreJoined) {
  SolidBuilder body;
  body.Block({0, 0, 0}, {10, 20, 30});
  CDtkTopo_Face& roof = *body.solid.GetLastFace();
  CDtkTopo_Wire& first = *roof.Wires().First();
  CDtkTopo_Wire& second = roof.AddWire();
  const auto loop = first.Loop();
  second.flags = first.flags;
  // Coedges are appended in stored order, which in a reversed wire is the opposite of the loop's
  // order. So the second one of the loop is moved first there.
  for (const size_t i :
       first.IsReversed() ? std::array<size_t, 2>{1, 0} : std::array<size_t, 2>{0, 1})
    second.AddCoEdge(first.RemoveCoEdge(*loop[i]));
  first.Set(WireFlag::kOpen);
  second.Set(WireFlag::kOpen);
  EXPECT_EQ(JoinOpenWires(roof, 0.01, 1e-4, JumpsInSpace::kLeave), 1);
  EXPECT_EQ(roof.CountWires(), 1);
  // The block of 10 by 20 by 30 has its volume of 6000 back.
  EXPECT_EQ(FaultBeside(body.solid, 6000), "");
}

// Ends at 2 and 8 need a new edge each to reach the sides at 0 and 10. An end at 9.99995 is only
// 0.00005 off, within 1e-4, so that side is split without a new edge. The spike has one free end,
// but its new edge is passed both ways and makes two coedges.
TEST(OpenLoops, LooseEndsReachTheLoopAroundThem) {
  const struct {
    const char* name;
    double from, to;
    int ends, newEdges;
  } kRows[] = {
      {"both ends", 2, 8, 2, 2},
      {"one of them touches the loop", 2, 9.99995, 2, 1},
      {"out and back", 0, 8, 1, 1},
  };
  const SolidBuilder::Surface cylinder =
      std::make_shared<CDtk3d_Cylinder>(7, SolidBuilder::Level(0));
  // The tube is about 44 round, and the square from -4 to 6 lies across u = 0.
  const std::pair<SolidBuilder::Surface, double> kPlaces[] = {
      {SolidBuilder::Plane(0), 0}, {cylinder, 0}, {cylinder, -4}};  // the last one over the seam
  for (const auto& row : kRows) {
    for (const auto& [surface, left] : kPlaces) {
      SCOPED_TRACE(row.name);
      SquareWithLooseEdge square(surface, left, row.from, row.to);
      EXPECT_EQ(SplitEdgesAtLoopContacts(*square.face, 0.001, 1e-4), row.ends);
      const CDtkTopo_Wire* added = square.face->SeparateWire();
      ASSERT_TRUE(added);
      EXPECT_EQ(added->CountCoEdges(), row.newEdges * (row.from > 0 ? 1 : 2));
      if (row.from > 0) {  // the edge bounds both halves
        for (CDtkTopo_Edge& edge : square.body.solid.Edges()) {
          if (!edge.Has(EdgeFlag::kLoose)) continue;
          const CDtkTopo_CoEdge& way = *edge.GetCoEdge();
          // So far the edge has a coedge one way only. A cut from side to side borders the half
          // above it and the half below it, and these pass it in opposite directions.
          auto back = std::make_unique<CDtkTopo_CoEdge>(&edge, way.SharedPCurve(), way.flags);
          back->ToggleReversed();
          square.face->AddCoEdgeToSeparateWire(std::move(back), StoredAt::kBack);
        }
      }
      RebuildLoops(*square.face, LoopMode::kChainOnly, 1e-4);
      ASSERT_EQ(square.face->CountWires(), 2);
      // The cut runs at height 5 and halves the area of 100.
      for (const CDtkTopo_Wire& half : square.face->Wires())
        EXPECT_NEAR(half.GetSignedArea(), 50, 0.001);
      EXPECT_EQ(FirstFault(square.body.solid, 1e-4), "");
    }
  }
}

// Two lunes of a sphere that touch at a pole. One of them lacks its way along the pole.
TEST(OpenLoops, LoopsThroughOnePoleBecomeOne) {
  SolidBuilder body;
  body.solid.AddShell();
  auto sphere = std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0));
  // Both lunes use this one vertex, so they meet in topology and not just in space.
  CDtkTopo_Vertex* pole = &body.solid.MakeVertex(sphere->PointAt({-kPi / 2, 0}));
  const auto loop = [&](double v, bool alongPole) {
    SolidBuilder::Loop path;
    CDtkTopo_Vertex* corners[] = {pole, &body.solid.MakeVertex(sphere->PointAt({0, v})),
                                  &body.solid.MakeVertex(sphere->PointAt({0, v + 1})), pole};
    const Dtk_2dpnt points[] = {{-kPi / 2, v}, {0, v}, {0, v + 1}, {-kPi / 2, v + 1}};
    for (size_t i = 0; i < 3; ++i) {
      // Each line and its edge run against the loop, and the coedge is marked as reversed to make
      // up for it.
      std::shared_ptr<CDtk2d_Curve> line = CDtk2d_Line::Through(points[i + 1], points[i]);
      path.push_back(
          {&body.solid.MakeEdge(corners[i + 1], corners[i], sphere->Make3dCurve(*line, 1e-6)), true,
           line});
    }
    // An edge at a pole has no length in space, hence no curve and the same vertex twice. In (u,
    // v) it goes from v + 1 back to v and closes the lune.
    if (alongPole)
      path.push_back({&body.solid.MakeEdge(pole, pole, nullptr), false,
                      CDtk2d_Line::Through(points[3], points[0])});
    return path;
  };
  CDtkTopo_Face& face = body.Face(sphere, {loop(1, true), loop(3, false)}, true);
  face.Wires().Last()->Set(WireFlag::kOpen);
  const double area = face.Wires().First()->GetSignedArea();
  RepairOpenLoops(face);
  ASSERT_EQ(face.CountWires(), 1);
  // Each lune covers pi / 2 by 1 in (u, v), so one loop round both has twice the area of the
  // first.
  EXPECT_NEAR(face.Wires().First()->GetSignedArea(), 2 * area, 1e-9);
  EXPECT_EQ(FirstFault(body.solid), "");
}

// The circle has the sphere's centre and radius and its plane contains the sphere's axis, so it
// passes through both poles.
TEST(SpherePoles, EdgesThroughAPoleTurnTheSphere) {
  for (const double radius : {5.0, 10.0}) {
    for (const double start : {0.0, 1.0, 3.0}) {
      SolidBuilder body;
      body.solid.AddShell();
      const CDtk3d_Axis3 frame({1, 2, 3}, {1, 0, 0}, {0, 1, 0});
      auto sphere = std::make_shared<CDtk3d_Sphere>(radius, frame);
      CDtkTopo_Edge* edge = body.CircleIn({{1, 2, 3}, {1, 0, 0}, {0, 0, 1}}, radius);
      // Each start puts the poles at another distance from the place where the circle begins and
      // ends.
      edge->EditCurve()->SetRange(start, start);
      CDtkTopo_Face& face = body.Face(sphere, {{{edge, false, CDtk2d_Line::Through({}, {1, 0})}}});
      EXPECT_TRUE(FixSpherePoles(*face.Wires().First(), 0.001));
      EXPECT_EQ(sphere->Position().Z, frame.Z);  // others may use that one
      const auto& turned = *face.Surface()->As<CDtk3d_Sphere>();
      EXPECT_EQ(turned.Centre(), frame.origin);
      // The circle lies in the plane y = 2. An axis without a part in y would still meet the
      // circle.
      EXPECT_GT(std::abs(turned.Position().Z.y), 0.05);  // off the circle's plane
      EXPECT_TRUE(turned.ProjectCurve(*edge->Curve(), 1e-5, 1e-7));
      for (const double t : {0.1, 2.0, 4.0}) {
        const Dtk_pnt point = edge->Curve()->PointAt(t);
        // Points of the circle have to survive the way into the turned sphere's parameters and
        // back.
        EXPECT_LT(cdtk::Distance(turned.PointAt(turned.ParamOfPoint(point)), point), 1e-9);
      }
    }
  }
}

TEST(SpherePoles, StrayCoEdgesGoBeforeTheSphereTurns) {
  SolidBuilder body;
  body.solid.AddShell();
  auto sphere = std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0));
  // 6 * 6 + 8 * 8 = 100, so the first circle lies on the sphere of radius 10. The second is about
  // 7.8 from the centre. The first stays clear of the poles, so once the other has gone there is
  // no reason to turn the sphere.
  CDtkTopo_Edge *on = body.Circle({0, 0, 6}, 8), *off = body.Circle({0, 0, 6}, 5);
  CDtkTopo_Face& face = body.Face(sphere, {{{on}, {off, false, CDtk2d_Line::Through({}, {1, 0})}}});
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) coedge->SetPCurve(nullptr);
  EXPECT_FALSE(FixSpherePoles(*face.Wires().First(), 0.001));
  ASSERT_EQ(face.CountCoEdges(), 1);
  EXPECT_EQ(face.CoEdges()[0]->Edge(), on);
}

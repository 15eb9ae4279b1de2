/*
 * Checks how vertices are split where parts of a body merely touch, and that they stay whole where
 * the faces around them belong together. Most cases build faces with vertices of their own, merge
 * those at equal points with MergeVertices(), and then split again. The number of vertices after
 * that tells whether the right ones were parted, and a search for faults tells whether the edges
 * still fit. The merging must come before the splitting, since without it no vertex would be
 * shared between separately built faces.
 */
#include "geom/solid/NonManifoldVertices.h"

#include <gtest/gtest.h>

#include <bit>

#include "geom/solid/FaceGroups.h"
#include "geom/solid/SharedEdges.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

struct TouchingBodies : SolidBuilder {
  // Merges vertices at one point, as sewing does.
  void MergeVertices() {
    // The first vertex at a point is kept, and later ones hand over their edges before they are
    // removed.
    std::vector<CDtkTopo_Vertex*> kept;
    for (CDtkTopo_Vertex& vertex : solid.Vertices()) {
      const auto same = std::ranges::find(kept, vertex.Point(), &CDtkTopo_Vertex::Point);
      if (same == kept.end()) {
        kept.push_back(&vertex);
        continue;
      }
      for (CDtkTopo_Edge* edge : vertex.Edges()) {
        // Both ends are looked at, because a closed edge has the same vertex at its start and its
        // end.
        for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
          if (edge->Vertex(end) == &vertex) edge->SetVertex(end, *same);
        }
      }
      solid.RemoveVertex(vertex);
    }
  }
  CDtkTopo_Edge* Between(const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
    return Segment(&solid.MakeVertex(cdtk::InSpace(from)), &solid.MakeVertex(cdtk::InSpace(to)));
  }
};

struct NonManifoldVertices : testing::Test, TouchingBodies {};

TEST(TwoCubesAtOneCorner, PartWhateverTheOrderOfTheirEdges) {
  for (unsigned order = 0; order < 20; ++order) {
    SolidBuilder body;
    solid_table::TwoCubesAtOneCorner(body, order);
    // Two cubes have 16 corners, and one is shared. The split has to give it back for each order
    // of the edges.
    EXPECT_EQ(body.solid.CountVertices(), 15);
    SplitNonManifoldVertices(body.solid);
    EXPECT_EQ(body.solid.CountVertices(), 16) << order;
    EXPECT_EQ(FirstFault(body.solid), "") << order;
    for (const CDtkTopo_Shell& shell : body.solid.Shells()) EXPECT_TRUE(shell.IsClosed()) << order;
  }
}

// On one plane lie a disc, the rest of a square, and a triangle cut out of each. Both triangles
// touch the vertex of the closed rim.
TEST_F(NonManifoldVertices, ARimStaysWholeBetweenFacesThatTouchItsVertexFromBothSides) {
  solid.AddShell();
  CDtkTopo_Edge* rim = Circle({}, 10);
  const auto triangle = [&](const Dtk_2dpnt& second, const Dtk_2dpnt& third) {
    return Loop{{Between({10, 0}, second)}, {Between(second, third)}, {Between(third, {10, 0})}};
  };
  const Loop inner = triangle({5, 2}, {5, -2}), outer = triangle({15, -2}, {15, 2});
  // Joins the boundary and the reversed triangle into a single loop, which passes the common
  // vertex at (10, 0) twice. So the vertex has faces on both sides of the rim, which itself starts
  // and ends there.
  const auto cutFrom = [&](const Use& boundary, const Loop& cutOut) {
    Loop loop = Reversed(cutOut);
    loop.insert(loop.begin(), boundary);
    return loop;
  };
  Face(Plane(0), {inner});
  Face(Plane(0), {outer});
  Face(Plane(0), {cutFrom({rim}, inner)});
  Face(Plane(0),
       {Outline({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, 0), cutFrom({rim, true}, outer)});
  MergeVertices();
  ASSERT_EQ(FirstFault(solid), "");
  const int before = solid.CountVertices();
  SplitNonManifoldVertices(solid);
  EXPECT_EQ(solid.CountVertices(), before);
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(NonManifoldVertices, SheetsThatTouchInAPointGetAVertexEach) {
  solid.AddShell();
  // The second triangle is the first one turned by half a turn, and the third is three times as
  // large and lies over the first, with sides in the same directions. Position alone can't tell
  // these two apart at the common point. Merging leaves 7 vertices, and one for each sheet makes
  // 9.
  for (const double side : {1, -1, 3}) {
    const Loop loop = Outline({{0, 0}, {side * 4, side * 1}, {side * 2, side * 3}}, 0);
    Face(Plane(0), {loop});
  }
  MergeVertices();
  SplitNonManifoldVertices(solid);
  EXPECT_EQ(solid.CountVertices(), 9);
  EXPECT_EQ(FirstFault(solid), "");
}

// Thin as paper, with a hole that touches the bent side and two faces below. Across the hole or the
// bend, the sides are nearer to each other than across either part of the upper face.
TEST_F(NonManifoldVertices, AHoleThatOpensIntoASideDoesSoInTwoVertices) {
  solid.AddShell();
  const Loop side = Outline({{-4, -4}, {0, 0}, {4, -4}, {0, 8}}, 0),
             hole = Outline({{0, 0}, {1, 4}, {-1, 4}}, 0);
  // Divides the underside in two, from the top corner to the hole. Each lower face then takes one
  // side of the bend and one side of the hole, so at (0, 0) there are two separate groups of
  // faces.
  CDtkTopo_Edge* across = Between({0, 8}, {1, 4});
  const auto back = [](const Use& use) { return Use{use.edge, !use.reversed}; };
  Face(Plane(0), {side, Reversed(hole)});
  // Its first axis runs along y and its second along x, so it looks down, opposite to the upper
  // face.
  const auto below = std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3({}, {0, 1, 0}, {1, 0, 0}));
  Face(below, {{back(side[0]), back(side[3]), {across}, hole[1], hole[2]}});
  Face(below, {{back(side[2]), back(side[1]), hole[0], {across, true}}});
  MergeVertices();
  ASSERT_EQ(solid.CountVertices(), 6);
  SplitNonManifoldVertices(solid);
  // Four corners and three of the hole, with (0, 0) counted once for each side of the opening.
  EXPECT_EQ(solid.CountVertices(), 7);
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(NonManifoldVertices, RimsThatTouchWithinAFaceKeepTheirVertex) {
  solid.AddShell();
  // Both circles pass through (10, 0), where their vertices become one. The loops are separate,
  // but the faces between them hang together across the rims, so that vertex and the four corners
  // of the square remain.
  const Use outer{Circle({}, 10)}, inner{Circle({5, 0, 0}, 5)};
  Face(Plane(0), {{outer}, Reversed({inner})});
  Face(Plane(0), {{inner}});
  Face(Plane(0), {Outline({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, 0), Reversed({outer})});
  MergeVertices();
  SplitNonManifoldVertices(solid);
  EXPECT_EQ(solid.CountVertices(), 5);
  EXPECT_EQ(FirstFault(solid), "");
}

// The second pass jumps to another place in (u, v). The first one runs beside another face.
TEST_F(NonManifoldVertices, ALoopPassesAVertexTwiceOnlyWhereItStaysInOnePlace) {
  solid.AddShell();
  CDtkTopo_Vertex *a = &solid.MakeVertex({}), *b = &solid.MakeVertex({1, 0, 0});
  CDtkTopo_Vertex* passed = &solid.MakeVertex({0.5, 0.5, 0});
  const auto surface = Plane(0);
  surface->SetRange(kU, 0, 1);
  surface->SetRange(kV, 0, 1);
  // The pcurves are given by hand, so that they can disagree with the edges in space.
  const auto line = [](const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
    return std::shared_ptr<CDtk2d_Curve>(CDtk2d_Line::Through(from, to));
  };
  // The first pass arrives and leaves at (0.5, 0.5). The second arrives at (0.51, 0.5) but leaves
  // from (0.8, 0.5), a jump of 0.3 in a range of 1.
  const Loop loop{{Segment(a, passed), false, line({0, 0}, {0.5, 0.5})},
                  {Segment(passed, b), false, line({0.5, 0.5}, {1, 0})},
                  {Segment(b, passed), false, line({1, 0}, {0.51, 0.5})},
                  {Segment(passed, a), false, line({0.8, 0.5}, {0, 0})}};
  CDtkTopo_Wire& wire = *Face(surface, {loop}, false).Wires().First();
  // Uses the first two edges the other way round, which puts another face beside the first pass.
  Face(Plane(0), {{{loop[1].edge, true}, {loop[0].edge, true}, {Segment(a, b)}}});
  SplitPinchedVertices(wire);
  EXPECT_EQ(solid.CountVertices(), 3);
  // With the two edges marked as smooth, the first pass may be split off in spite of the face
  // beside it. Before that the same call had to leave all three vertices alone.
  for (const size_t i : {0, 1}) loop[i].edge->Set(EdgeFlag::kSmooth);
  SplitPinchedVertices(wire);
  EXPECT_EQ(solid.CountVertices(), 4);
  EXPECT_NE(loop[0].edge->EndVertex(), passed);
  // Each pass has to stay connected in itself: the first one at its new vertex, the second one
  // still at a single vertex in spite of its jump.
  EXPECT_EQ(loop[0].edge->EndVertex(), loop[1].edge->StartVertex());
  EXPECT_EQ(loop[2].edge->EndVertex(), loop[3].edge->StartVertex());
}

// Cubes around a point, with one vertex wherever they touch, but edges of their own.
TEST(CubesAroundAPoint, StayWholeWhateverLiesOnEachOther) {
  // Each number stands for a set of cubes, one bit for each octant, and all sets but the empty one
  // occur. The bits of i choose the side along x, y and z, so cube 5 starts at (0, -1, 0).
  for (unsigned octants = 1; octants < 256; ++octants) {
    TouchingBodies body;
    for (unsigned i = 0; i < 8; ++i) {
      const Dtk_pnt low{i & 1 ? 0. : -1., i & 2 ? 0. : -1., i & 4 ? 0. : -1.};
      if (octants >> i & 1) body.Block(low, low + Dtk_dir(1, 1, 1));
    }
    body.MergeVertices();
    SplitNonManifoldVertices(body.solid);
    ASSERT_EQ(FirstFault(body.solid), "") << octants;
    // Since the cubes share no edges, each gets its eight corners back, even where whole faces
    // coincide. All eight cubes merge to 27 vertices and must part into 64.
    EXPECT_EQ(body.solid.CountVertices(), 8 * std::popcount(octants)) << octants;
  }
}

}  // namespace

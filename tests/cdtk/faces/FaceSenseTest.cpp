#include "cdtk/faces/FaceSense.h"

#include <gtest/gtest.h>

#include "cdtk/faces/EdgePairing.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

struct FaceSense : testing::Test, SolidBuilder {
  // Two squares side by side.
  std::array<CDtkTopo_Face*, 2> Sheet() {
    solid.AddShell();
    const Loop left = Outline({{0, 0}, {5, 0}, {5, 5}, {0, 5}}, 0);
    CDtkTopo_Vertex *low = &solid.MakeVertex({10, 0, 0}), *high = &solid.MakeVertex({10, 5, 0});
    CDtkTopo_Edge* common = left[1].edge;
    const Loop right{{common, true},
                     {Segment(common->StartVertex(), low)},
                     {Segment(low, high)},
                     {Segment(high, common->EndVertex())}};
    return {&Face(Plane(0), {left}), &Face(Plane(0), {right})};
  }

  // The top of a ring, cut off above its middle.
  CDtkTopo_Face& CapOfRing(double halfAngle) {
    solid.AddShell();
    const auto ring = std::make_shared<CDtk3d_Torus>(CDtk3d_Torus::Periodic(3, 10, Level(0)));
    const double top = 1.5 * cdtk::kPi, from = top - halfAngle, to = top + halfAngle;
    const double height = 3 * std::cos(halfAngle), reach = 3 * std::sin(halfAngle);
    CDtkTopo_Edge *inner = Circle({0, 0, height}, 10 - reach),
                  *outer = Circle({0, 0, height}, 10 + reach);
    auto seamCurve = ring->IsoCurve(kV, 0, from, to);
    CDtkTopo_Edge* seam =
        &solid.MakeEdge(inner->StartVertex(), outer->StartVertex(), std::move(seamCurve));
    const double turn = cdtk::kTwoPi;
    CDtkTopo_Face& cap =
        Face(ring, {{{seam, false, CDtk2d_Line::Through({from, 0}, {to, 0})},
                     {outer, false, CDtk2d_Line::Through({to, 0}, {to, turn})},
                     {seam, true, CDtk2d_Line::Through({from, turn}, {to, turn})},
                     {inner, true, CDtk2d_Line::Through({from, 0}, {from, turn})}}});
    Face(Plane(height), {Loop{{outer}}, Loop{{inner, true}}}, false);
    return cap;
  }
};

TEST_F(FaceSense, ASmoothNeighbourTurnsAFaceBack) {
  const auto [left, right] = Sheet();
  EXPECT_FALSE(OrientByNeighbours(*left));
  left->Toggle(FaceFlag::kSameSense);
  EXPECT_TRUE(OrientByNeighbours(*left));
  EXPECT_TRUE(left->IsSameSense());

  right->Reverse();  // with its loop
  EXPECT_NE(FirstFault(solid), "");
  EXPECT_TRUE(SettleOrientation(*right, 0.1));
  EXPECT_EQ(FirstFault(solid), "");
  EXPECT_TRUE(right->IsSameSense() && right->Has(FaceFlag::kSenseSettled));
}

TEST_F(FaceSense, ALoneRoundFaceIsTurned) {
  Sheet();
  solid.AddShell();
  CDtkTopo_Face& flat = Face(Plane(9), {Loop{{Circle({0, 0, 9}, 1)}}});
  EXPECT_FALSE(OrientByNeighbours(flat));
  flat.SetSurface(std::make_shared<CDtk3d_Cylinder>(1, Level(0)));
  EXPECT_TRUE(OrientByNeighbours(flat));
}

TEST_F(FaceSense, TheLoopOfALoneFaceTells) {
  solid.AddShell();
  CDtkTopo_Face& flat = Face(Plane(0), {Loop{{Circle({}, 1)}}});
  EXPECT_FALSE(SettleOrientation(flat, 0.1));
  flat.Toggle(FaceFlag::kSameSense | FaceFlag::kToRework);
  EXPECT_FALSE(SettleOrientation(flat, 0.1));
  flat.Clear(FaceFlag::kToRework);
  EXPECT_TRUE(SettleOrientation(flat, 0.1));
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(FaceSense, SoundSolidsStay) {
  Block({0, 0, 0}, {1, 2, 3});
  Turned(5, 3, 10);
  Turned(2, 2, 10);
  CapOfRing(1);
  CapOfRing(2.2);
  for (CDtkTopo_Face& face : solid.Faces()) EXPECT_FALSE(OrientByNeighbours(face));
  Prism({{{0, 0}, {10, 0}, {10, 1}}}, 0, 5);  // with a sharp edge
  ASSERT_EQ(FirstFault(solid), "");
  for (const double tolerance : {0.1, 0.92, 0.98}) {
    for (CDtkTopo_Face& face : solid.Faces()) EXPECT_FALSE(SettleOrientation(face, tolerance));
    EXPECT_EQ(FirstFault(solid), "") << tolerance;
  }
}

// The second block's edge may run the other way.
TEST_F(FaceSense, BlocksThatTouchAlongAnEdgeArePartedAgain) {
  for (const bool opposite : {false, true}) {
    const CDtkTopo_Shell* blocks[] = {&Block({0, 0, 0}, {5, 5, 5}), &Block({5, 5, 0}, {9, 9, 5})};
    std::array<CDtkTopo_Edge*, 2> edges{};
    for (CDtkTopo_Edge& edge : solid.Edges()) {
      const Dtk_pnt middle = edge.Curve()->PointAt(edge.Curve()->End() / 2);
      if (cdtk::Distance(middle, {5, 5, 2.5}) > 1e-9) continue;
      edges[edge.GetCoEdge()->Face()->Shell() == blocks[1]] = &edge;
    }
    if (opposite) {
      CDtkTopo_Vertex *start = edges[1]->StartVertex(), *end = edges[1]->EndVertex();
      edges[1]->EditCurve()->Reverse();
      edges[1]->SetStartVertex(end);
      edges[1]->SetEndVertex(start);
      for (CDtkTopo_CoEdge* coedge : edges[1]->CoEdges()) coedge->TurnAgainstEdge();
    }
    edges[0]->LinkVertices(*edges[1], !opposite);
    ASSERT_EQ(FirstFault(solid), "");
    const auto facesOfOneBlock = [&] {
      return std::ranges::all_of(edges, [](CDtkTopo_Edge* edge) {
        const auto uses = edge->CoEdges();
        return uses.size() == 2 && uses[0]->Face()->Shell() == uses[1]->Face()->Shell();
      });
    };
    CDtk_RepairEdgePairing(*edges[0], *edges[1]);
    EXPECT_TRUE(facesOfOneBlock());

    // Sewn crosswise: the two that run downwards change places.
    CDtkTopo_CoEdge *mine = nullptr, *theirs = nullptr;
    for (CDtkTopo_CoEdge* coedge : edges[0]->CoEdges()) mine = coedge->IsReversed() ? coedge : mine;
    for (CDtkTopo_CoEdge* coedge : edges[1]->CoEdges())
      theirs = coedge->IsReversed() != opposite ? coedge : theirs;
    for (CDtkTopo_CoEdge* coedge : {mine, theirs}) {
      coedge->DetachFromEdge();
      if (opposite) coedge->TurnAgainstEdge();
    }
    mine->SetEdge(edges[1]);
    theirs->SetEdge(edges[0]);
    ASSERT_EQ(FirstFault(solid), "");
    ASSERT_FALSE(facesOfOneBlock());
    CDtk_RepairEdgePairing(*edges[0], *edges[1]);
    EXPECT_TRUE(facesOfOneBlock()) << opposite;
    EXPECT_EQ(FirstFault(solid), "") << opposite;
  }
}

}  // namespace

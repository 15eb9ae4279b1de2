#include "geom/solid/LoopCleanup.h"

#include <gtest/gtest.h>

#include "geom/bridge/faces/LostFaces.h"
#include "geom/solid/SliverFaces.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

// Without a selected face: only what encloses nothing is looked for.
void DropEmptyLoops(CDtkTopo_Solid& solid) {
  RebuildFaceLoops(solid, FaceFlag::kSelected, LoopMode::kBridgeLoosely, 0.001);
}

// Two squares with a sliver between them, whose sides lie on each other. Its lower end is a point,
// or a tiny edge.
TEST(LoopCleanup, TheNeighboursOfAnEmptyFaceShareAnEdge) {
  for (const double width : {0.0, 5e-5}) {
    SolidBuilder body;
    body.solid.AddShell();
    const SolidBuilder::Loop left = body.Outline({{0, 0}, {5, 0}, {5, 5}, {0, 5}}, 0);
    SolidBuilder::Loop right = body.Outline({{5 + width, 0}, {9, 0}, {9, 5}, {5, 5}}, 0);
    CDtkTopo_Vertex *low = left[1].edge->StartVertex(), *high = left[1].edge->EndVertex();
    right[2].edge->SetEndVertex(high);
    right[3].edge->SetStartVertex(high);
    SolidBuilder::Loop between{{right[3].edge, true}, {left[1].edge, true}};
    if (width > 0) {
      between.push_back({body.Segment(low, right[0].edge->StartVertex())});
    } else {
      right[0].edge->SetStartVertex(low);
      right[3].edge->SetEndVertex(low);
    }
    body.Face(SolidBuilder::Plane(0), {left});
    CDtkTopo_Face& sliver = body.Face(SolidBuilder::Plane(0), {between});
    body.Face(SolidBuilder::Plane(0), {right});
    sliver.sourceEntityId = 42;

    DropEmptyLoops(body.solid);
    EXPECT_TRUE(sliver.Wires().IsEmpty());
    EXPECT_EQ(EntitiesRemovedOnPurpose(body.solid), std::vector<int32_t>{42});
    int shared = 0;
    for (const CDtkTopo_Edge& edge : body.solid.Edges()) shared += edge.CountCoEdges() == 2;
    EXPECT_EQ(shared, 1);
    EXPECT_EQ(FirstFault(body.solid, 1e-4), "a face's area isn't positive");  // the sliver's
    body.solid.RemoveFace(sliver);
    EXPECT_EQ(FirstFault(body.solid, 1e-4), "");
  }
}

// Its neighbours are yet to be sewn to it. One side of the second is longer.
TEST(LoopCleanup, ALooseNeedleStaysIfItHasAnyWidth) {
  for (const auto& [end, stays] : {std::pair(Dtk_pnt(1, 5e-5, 0), 1), {{0.99995, 1e-9, 0}, 0}}) {
    SolidBuilder body;
    body.solid.AddShell();
    const CDtkTopo_Face& needle =
        body.Face(SolidBuilder::Plane(0), {body.Outline({{0, 0}, {1, 0}, {end.x, end.y}}, 0)});
    DropEmptyLoops(body.solid);
    EXPECT_EQ(needle.CountWires(), stays);
  }
}

TEST(LoopCleanup, SmallNumbersDontMakeAFaceEmpty) {
  // A whole ball whose loop is its seam, and runs the wrong way.
  SolidBuilder ball;
  ball.solid.AddShell();
  const auto meridian = SolidBuilder::Arc({0, 0}, 10, -cdtk::kPi / 2, cdtk::kPi / 2);
  CDtkTopo_Edge* seam =
      &ball.solid.MakeEdge(&ball.solid.MakeVertex(meridian->StartPoint()),
                           &ball.solid.MakeVertex(meridian->EndPoint()), meridian);
  const auto line = [](double v) {
    return CDtk2d_Line::Through({cdtk::kPi / 2, v}, {-cdtk::kPi / 2, v});
  };
  CDtkTopo_Face& whole = ball.Face(std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0)),
                                   {{{seam, false, line(0)}, {seam, true, line(cdtk::kTwoPi)}}});
  whole.sourceEntityId = 42;
  for (const bool backwards : {false, true}) {
    if (backwards) whole.Wires().First()->Reverse();
    DropEmptyLoops(ball.solid);
    EXPECT_EQ(whole.CountWires(), 1) << backwards;
  }
  EXPECT_TRUE(EntitiesWithoutArea(ball.solid).empty());
  for (CDtkTopo_CoEdge* coedge : whole.CoEdges()) coedge->SetPCurve(nullptr);
  NoteIfWithoutArea(whole);
  EXPECT_TRUE(EntitiesWithoutArea(ball.solid).empty());

  // Two arcs and a tiny edge on a patch of a metre over [0, 1]^2.
  SolidBuilder lens;
  lens.form = SurfaceForm::kNurbs;
  lens.solid.AddShell();
  const Dtk_pnt a(0, 0, 0), b(1000, 0, 0), c(1000, 5e-5, 0);
  CDtkTopo_Vertex *left = &lens.solid.MakeVertex(a), *right = &lens.solid.MakeVertex(b),
                  *above = &lens.solid.MakeVertex(c);
  CDtkTopo_Edge* low =
      &lens.solid.MakeEdge(left, right, CDtk3d_Circle::Through(a, {500, -100, 0}, b, true));
  CDtkTopo_Edge* high =
      &lens.solid.MakeEdge(above, left, CDtk3d_Circle::Through(c, {500, 100, 0}, a, true));
  const CDtkTopo_Face& face =
      lens.Face(SolidBuilder::Plane(0), {{{low}, {lens.Segment(right, above)}, {high}}});
  DropEmptyLoops(lens.solid);
  EXPECT_EQ(face.CountWires(), 1);
}

}  // namespace

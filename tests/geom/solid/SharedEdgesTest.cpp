#include "geom/solid/SharedEdges.h"

#include <gtest/gtest.h>

#include "geom/solid/Purge.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

struct Sheets : SolidBuilder {
  int MostCoEdgesOfAnEdge() const {
    int most = 0;
    for (const CDtkTopo_Edge& edge : solid.Edges()) most = std::max(most, edge.CountCoEdges());
    return most;
  }
  int CountCoEdges() const {
    int count = 0;
    for (const CDtkTopo_Face& face : solid.Faces()) count += face.CountCoEdges();
    return count;
  }

  // Squares around the edge from the origin upwards, like the pages of a book.
  CDtkTopo_Edge& Book(int pages) {
    solid.AddShell();
    CDtkTopo_Vertex *low = &solid.MakeVertex({}), *high = &solid.MakeVertex({0, 0, 1});
    CDtkTopo_Edge* spine = Segment(low, high);
    for (int i = 0; i < pages; ++i) {
      const Dtk_dir out(std::cos(i), std::sin(i), 0);
      CDtkTopo_Vertex* farLow = &solid.MakeVertex(low->Point() + out);
      CDtkTopo_Vertex* farHigh = &solid.MakeVertex(high->Point() + out);
      Face(std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3({}, out, Dtk_dir(0, 0, 1))),
           {{{Segment(low, farLow)},
             {Segment(farLow, farHigh)},
             {Segment(farHigh, high)},
             {spine, true}}});
    }
    return *spine;
  }
  // A tube, with a lid and a collar at its upper rim.
  CDtkTopo_Edge& TubeWithLidAndCollar() {
    Turned(5, 5, 20);
    CDtkTopo_Edge& rim = *solid.GetLastFace()->CoEdges()[0]->Edge();
    Face(Plane(20), {Loop{{Circle({0, 0, 20}, 9)}}, Loop{{&rim, true}}});
    return rim;
  }
};

TEST(SharedEdges, NoEdgeKeepsMoreThanTwoFaces) {
  const auto partPages = [](void part(CDtkTopo_Solid&), int pages) {
    Sheets body;
    body.Book(pages);
    body.Book(1);
    part(body.solid);
    RenumberAndPurge(body.solid);
    EXPECT_EQ(body.MostCoEdgesOfAnEdge(), 1) << pages;
    EXPECT_EQ(body.CountCoEdges(), 4 * (pages + 1));
    EXPECT_EQ(FirstFault(body.solid), "") << pages;
  };
  partPages(SeparateNonManifoldFaces, 3);
  partPages(SplitNonManifoldEdges, 3);
  partPages(SplitNonManifoldEdges, 2);  // both run the same way
}

// The second and the third page pass the spine twice each.
TEST(SharedEdges, FacesThatUseAnEdgeTwiceLeaveItToo) {
  Sheets body;
  CDtkTopo_Edge& spine = body.Book(5);
  const auto uses = spine.CoEdges();
  for (const size_t i : {1, 2}) {
    CDtkTopo_Wire& wire = *uses[i]->Wire();
    for (const bool reversed : {true, false}) {
      CDtkTopo_CoEdge& slit =
          wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(&spine, uses[i]->PCurve()->Clone()),
                         LoopSide::kAfter, *uses[i]);
      slit.Set(CoEdgeFlag::kReversed, reversed);
    }
  }
  SeparateNonManifoldFaces(body.solid);
  EXPECT_TRUE(spine.IsUnused());
  EXPECT_EQ(body.solid.CountShells(), 6);
}

TEST(SharedEdges, ATubeKeepsItsSeamWhenItsRimIsShared) {
  for (const auto part : {SeparateNonManifoldFaces, SplitNonManifoldEdges}) {
    Sheets body;
    body.TubeWithLidAndCollar();
    part(body.solid);
    EXPECT_EQ(body.MostCoEdgesOfAnEdge(), 2);
    EXPECT_EQ(FirstFault(body.solid), "");
    for (const CDtkTopo_Edge& edge : body.solid.Edges()) {
      const bool isSeam = edge.Curve()->Kind() == CDtk3d_Kind::kLine && !edge.IsUnused();
      EXPECT_TRUE(!isSeam || edge.CountCoEdges() == 2);
    }
  }
}

TEST(SharedEdges, FacesAtALooseEdgeGoToShellsOfTheirOwn) {
  Sheets body;
  body.Block({0, 0, 0}, {1, 1, 1});
  CDtkTopo_Face& floor = *body.solid.Shells().First()->Faces().First();
  floor.CoEdges()[0]->Edge()->tolerance = 0.02;
  DetachFacesByEdgeTolerance(body.solid, 0.02);
  EXPECT_EQ(body.solid.CountShells(), 1);
  DetachFacesByEdgeTolerance(body.solid, 0.01);
  EXPECT_EQ(body.solid.CountShells(), 3);
  EXPECT_EQ(body.solid.Shells().First()->CountFaces(), 4);
  EXPECT_EQ(floor.CoEdges()[0]->CountRing(), 1);
  EXPECT_EQ(FirstFault(body.solid), "");
}

}  // namespace

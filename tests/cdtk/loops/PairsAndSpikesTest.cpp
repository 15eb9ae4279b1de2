/*
 * Gives loops parts that they pass twice, such as seams, slits and spikes, and checks which of
 * them are removed and which have to stay. The coedge pairs are tried on the side of a cylinder,
 * where the seam is passed twice with good reason. Slits and spikes are tried on plane faces,
 * where the area shows whether the right part went. Neighbouring faces are added where the removal
 * also has to merge edges or join the faces on both sides.
 */
#include <gtest/gtest.h>

#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/Spikes.h"
#include "tests/cdtk/loops/LooseLines.h"
#include "tests/cdtk/loops/OutAndBack.h"

namespace {

// The side has four coedges: two circles, and the seam up and down between them. Without the seam
// two are left. Cancelling leaves all four, since a circle lies between the two ways of the seam.
TEST(CoEdgePairs, OnTheSideOfACylinder) {
  enum class Seam { kOneEdge, kTwoEdges, kNoRing };
  using enum Seam;
  const struct {
    const char* name;
    Seam seam;
    void (*run)(CDtkTopo_Wire&);
    int left;
  } rows[] = {
      {"cancelling", kOneEdge, RemoveCancellingPairs, 4},
      {"partners", kOneEdge, [](CDtkTopo_Wire& w) { EXPECT_EQ(RemovePartnerPairs(w), 2); }, 2},
      {"seam", kOneEdge, [](CDtkTopo_Wire& w) { EXPECT_EQ(RemoveSeamPairs(w, 1e-4), 2); }, 2},
      {"seam", kTwoEdges, [](CDtkTopo_Wire& w) { EXPECT_EQ(RemoveSeamPairs(w, 1e-4), 2); }, 2},
      {"resolve", kOneEdge, [](CDtkTopo_Wire& w) { ResolveEdgePairs(w, DistanceTest::kRun); }, 4},
      {"resolve", kNoRing, [](CDtkTopo_Wire& w) { ResolveEdgePairs(w, DistanceTest::kRun); }, 4},
      {"resolve all", kOneEdge, [](CDtkTopo_Wire& w) { ResolveEdgePairs(w, DistanceTest::kSkip); },
       2},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    SolidBuilder body;
    CDtkTopo_Wire& side = *body.Turned(5, 5, 20).Faces().First()->Wires().First();
    const std::vector<CDtkTopo_CoEdge*> loop = side.Loop();
    CDtkTopo_CoEdge& seam = **std::ranges::find_if(
        loop, [&](const auto* coedge) { return coedge->Partner().Wire() == &side; });
    if (row.seam != kOneEdge) seam.DetachFromEdge();
    // Detaching takes the coedge out of the edge's ring of partners but leaves Edge() in place, so
    // the copy can still be made from it.
    if (row.seam == kTwoEdges) seam.SetEdge(&body.solid.AddEdge(seam.Edge()->Copy()));
    row.run(side);
    EXPECT_EQ(side.CountCoEdges(), row.left);
    // Two circles without a seam no longer hang together in one wire, so this fault is expected.
    // Where four are left the solid has to be whole, even after the ring was broken.
    EXPECT_EQ(FirstFault(body.solid), row.left == 4 ? "" : "a loop is torn");
  }
}

// The loop goes out over two edges and back. At first only the two ways along the second edge are
// neighbours; once they have gone, those along the first one meet and cancel too.
TEST(CoEdgePairs, CancelFromTheInnermostOutwards) {
  SolidBuilder body;
  CDtkTopo_Vertex *a = &body.solid.MakeVertex({}), *b = &body.solid.MakeVertex({1, 0, 0});
  CDtkTopo_Edge *first = body.Segment(a, b),
                *second = body.Segment(b, &body.solid.MakeVertex({2, 1, 0}));
  CDtkTopo_Face& face =
      body.Face(SolidBuilder::Plane(0), {{{first}, {second}, {second, true}, {first, true}}});
  RemoveCancellingPairs(*face.Wires().First());
  EXPECT_EQ(face.CountCoEdges(), 0);
}

TEST(CoEdgePairs, LooseCoEdgesLeaveTheLoop) {
  SolidBuilder body;
  CDtkTopo_Wire& loop = *body.Turned(5, 5, 20).Faces().First()->Wires().First();
  // With no flag asked for, no coedge can lack one.
  EXPECT_EQ(SplitOffUnflagged(loop, 0), nullptr);
  loop.CoEdges().First()->Clear(CoEdgeFlag::kInLoop);
  const auto loose = SplitOffUnflagged(loop, CoEdgeFlag::kInLoop | CoEdgeFlag::kActive);
  ASSERT_TRUE(loose);
  EXPECT_EQ(loose->CountCoEdges(), 1);
  EXPECT_EQ(loop.CountCoEdges(), 3);
}

// The slit leads from corner (0, 0) to corner (3, 3) of the hole, so a single loop passes it, goes
// round the hole and returns. Without it 8 of the 9 edges are left.
TEST(Slits, LeaveAPlateAndItsHole) {
  SolidBuilder body;
  SolidBuilder::Loop loop = body.Outline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, 0);
  const SolidBuilder::Loop hole = body.Outline({{3, 3}, {3, 6}, {6, 6}, {6, 3}}, 0);
  CDtkTopo_Edge* slit = body.Segment(loop[0].edge->StartVertex(), hole[0].edge->StartVertex());
  loop.push_back({slit});
  loop.insert(loop.end(), hole.begin(), hole.end());
  loop.push_back({slit, true});
  CDtkTopo_Face& face = body.Face(SolidBuilder::Plane(0), {loop});

  RemoveSlitEdges(face, EdgesAtSlits::kMerge);
  EXPECT_EQ(body.solid.CountEdges(), 8);
  RebuildLoops(face, LoopMode::kChainOnly, 1e-4);
  EXPECT_EQ(face.CountWires(), 2);
  EXPECT_EQ(FirstFault(body.solid), "");
  double area = 0;
  for (const CDtkTopo_Wire& wire : face.Wires()) area += wire.GetSignedArea();
  // The hole runs clockwise and counts as negative: 100 - 9.
  EXPECT_NEAR(area, 91, 1e-9);
}

// A slit ends in the middle of a side. What it divided becomes one edge, but only between the same
// two faces.
TEST(Slits, MergeTheEdgesBesideThem) {
  // With one neighbour, both halves of the side at y = 0 lie between the same two faces and become
  // one edge, which leaves three coedges. With two, the post meets the side at its middle, the
  // halves stay apart, and there are four.
  for (const bool oneNeighbour : {true, false}) {
    SolidBuilder body;
    const auto at = [&](double x, double y, double z) { return &body.solid.MakeVertex({x, y, z}); };
    CDtkTopo_Vertex *a = at(0, 0, 0), *m = at(5, 0, 0), *b = at(10, 0, 0), *c = at(5, 10, 0);
    CDtkTopo_Vertex *p = at(5, 3, 0), *q = at(5, 0, -10);
    CDtkTopo_Edge *left = body.Segment(a, m), *right = body.Segment(m, b);
    CDtkTopo_Edge *slit = body.Segment(m, p), *post = body.Segment(m, q);
    CDtkTopo_Face& face = body.Face(
        SolidBuilder::Plane(0),
        {{{left}, {slit}, {slit, true}, {right}, {body.Segment(b, c)}, {body.Segment(c, a)}}});
    const auto wall = std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3({}, {1, 0, 0}, {0, 0, 1}));
    CDtkTopo_Edge *fromA = body.Segment(a, q), *toB = body.Segment(q, b);
    if (oneNeighbour) {
      body.solid.RemoveEdge(*post);
      body.Face(wall, {{{fromA}, {toB}, {right, true}, {left, true}}});
    } else {
      body.Face(wall, {{{fromA}, {post, true}, {left, true}}});
      body.Face(wall, {{{post}, {toB}, {right, true}}});
    }
    // Edges made later lack this flag, so the difference between the two counts is the number of
    // new edges: one after a merge, otherwise none.
    for (CDtkTopo_Edge& edge : body.solid.Edges()) edge.Set(EdgeFlag::kSelected);
    RemoveSlitEdges(face, EdgesAtSlits::kMerge);
    EXPECT_EQ(face.CountCoEdges(), oneNeighbour ? 3 : 4);
    EXPECT_EQ(body.solid.CountEdges() - body.solid.CountEdges(EdgeFlag::kSelected), oneNeighbour);
    EXPECT_EQ(FirstFault(body.solid), "");
  }
}

// Where one way is longer, only the common part goes and the rest stays as a side: 10 * 5 + 5 * 5
// = 75. In the last row the way back ends 0.3 higher, far above the tolerance of 0.001, so the
// thin triangle of 5 * 0.3 / 2 = 0.75 is kept.
TEST(Spikes, LeaveTheLoopWithoutArea) {
  const struct {
    const char* name;
    SolidBuilder::Polygon corners;
    double area;
  } rows[] = {
      {"as long as each other",
       {{0, 0}, {10, 0}, {10, 5}, {15, 5}, {10, 5}, {10, 10}, {0, 10}},
       100},
      {"the way back is longer", {{0, 0}, {10, 0}, {10, 5}, {15, 5}, {5, 5}, {5, 10}, {0, 10}}, 75},
      {"the way out is longer", {{10, 10}, {5, 10}, {5, 5}, {-5, 5}, {0, 5}, {0, 0}, {10, 0}}, 75},
      {"at the start of the loop",
       {{15, 5}, {10, 5}, {10, 10}, {0, 10}, {0, 0}, {10, 0}, {10, 5}},
       100},
      {"not quite straight back",
       {{0, 0}, {10, 0}, {10, 5}, {15, 5}, {10, 5.3}, {10, 10}, {0, 10}},
       100.75},
  };
  for (const auto& row : rows) {
    for (const bool sameSense : {false, true}) {
      SCOPED_TRACE(row.name);
      std::vector<LooseLines::Line> lines;
      for (size_t i = 0; i < row.corners.size(); ++i)
        lines.push_back({row.corners[i], row.corners[(i + 1) % row.corners.size()]});
      const LooseLines loop(lines, sameSense);
      loop.LinkVerticesInOnePlace();
      RemoveWireSpikes(*loop.face, 0.001, 0.001);
      EXPECT_EQ(loop.Fault(row.area), "");
    }
  }
}

// The loop runs to 10 and back over 5 without any area. All of it is spike, yet its three coedges
// have to stay.
TEST(Spikes, StayInALoopOfThree) {
  const LooseLines loop({{{{0, 0}, {10, 0}}}, {{{10, 0}, {5, 0}}}, {{{5, 0}, {0, 0}}}});
  loop.LinkVerticesInOnePlace();
  RemoveWireSpikes(*loop.face, 0.001, 0.001);
  EXPECT_EQ(loop.face->CountCoEdges(), 3);
}

// The spike lies on two edges, one for each neighbour. When it goes, these must become one edge
// between the neighbours, whether they ran alike or against each other.
TEST(Spikes, JoinTheFacesBesideThem) {
  for (const bool edgesRunAlike : {true, false}) {
    OutAndBack faces(edgesRunAlike);
    RemoveWireSpikes(*faces.left, 0.001, 0.001);
    EXPECT_EQ(faces.Fault(), "") << edgesRunAlike;
  }
}

}  // namespace

/*
 * Builds loops with known gaps, overlaps or missing sides, has them closed, and compares the count
 * of coedges, the signed area and the flags with values worked out by hand. LooseLines gives each
 * line two vertices of its own, so nothing is joined until a test or a call under test joins it.
 * Where both junction functions run, CloseWireJunctions goes first and makes the ends meet in (u,
 * v), and CloseLoopJunctions then links what remains. CloseAlongBoundary is tried on whole pieces
 * that are missing along poles and seams, and returns how many coedges it has added.
 */
#include "cdtk/loops/Junctions.h"

#include <gtest/gtest.h>

#include "cdtk/loops/GapFilling.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "tests/cdtk/loops/LooseLines.h"

namespace {

using Lines = std::vector<LooseLines::Line>;

// A square of 10 whose first corner behind the start is spoilt, by the end of its first line and
// the start of its second.
Lines Square(const Dtk_2dpnt& end, const Dtk_2dpnt& start) {
  return {{{{0, 0}, end}}, {{start, {10, 10}}}, {{{10, 10}, {0, 10}}}, {{{0, 10}, {0, 0}}}};
}

TEST(Junctions, CloseACornerWithTheAreaThatItsGapAllows) {
  using enum GapBridges;
  const struct {
    const char* name;
    Dtk_2dpnt end, start;
    GapBridges bridges;
    int coedges;
    double area;
  } rows[] = {
      {"nothing but separate vertices", {10, 0}, {10, 0}, kNone, 4, 100},
      {"overlap", {10.1, 0}, {10, -0.1}, kNone, 4, 100},
      {"gap", {9.9, 0}, {10, 0.1}, kNone, 5, 99.995},
      {"wide overlap", {12, 0}, {10, -2}, kLines, 4, 100},
      {"wide gap", {8, 0}, {10, 2}, kLines, 5, 98},
  };
  for (const auto& row : rows) {
    // Both senses have to give the same result, because the loop is stored in the opposite order
    // for a face of the surface's own sense.
    for (const bool sameSense : {false, true}) {
      SCOPED_TRACE(std::string(row.name) + (sameSense ? ", reversed wire" : ""));
      LooseLines square(Square(row.end, row.start), sameSense);
      CloseWireJunctions(*square.face, row.bridges, 1e-4);
      CloseLoopJunctions(*square.face, 1e-4);  // links what is left exactly in place
      // The area is compared to within 1e-6, fine enough to tell the cut corner of 99.995 from a
      // full one.
      EXPECT_EQ(square.Fault(row.area), "");
      EXPECT_EQ(square.wire->CountCoEdges(), row.coedges);
      EXPECT_FALSE(square.face->Has(FaceFlag::kInvalidLoops));
    }
  }
}

// The same corner as in the row "wide gap" above. Without kLines no coedge is added, and the flag
// on the face is how a caller learns of it.
TEST(Junctions, TellOfAWideGapWithoutLeaveToBridgeIt) {
  const LooseLines square(Square({8, 0}, {10, 2}));
  CloseWireJunctions(*square.face, GapBridges::kNone, 1e-4);
  EXPECT_TRUE(square.face->Has(FaceFlag::kInvalidLoops));
  EXPECT_EQ(square.wire->CountCoEdges(), 4);
}

// The bottom side is interrupted between 5 and 5.1. Both lines lie on y = 0, so they have no
// crossing that could serve as a corner. With leave, a sixth coedge starts at 5; without it, the
// ring of coincident vertices leads from the first line straight to a point at 5.1.
TEST(Junctions, AStraightGapGetsAPieceOnlyWithLeave) {
  for (const auto bridges : {GapBridges::kNone, GapBridges::kLines}) {
    const LooseLines square({{{{0, 0}, {5, 0}}},
                             {{{5.1, 0}, {10, 0}}},
                             {{{10, 0}, {10, 10}}},
                             {{{10, 10}, {0, 10}}},
                             {{{0, 10}, {0, 0}}}});
    CloseWireJunctions(*square.face, bridges, 1e-4);
    EXPECT_EQ(square.wire->CountCoEdges(), bridges == GapBridges::kLines ? 6 : 5);
    EXPECT_EQ(square.wire->CoEdges().First()->GetEndVertex()->NextCoincident().Point().x,
              bridges == GapBridges::kLines ? 5 : 5.1);
  }
}

TEST(Junctions, ABentPCurveFollowsItsStraightNeighbour) {
  LooseLines square(Square({10, 0}, {10, 0.05}));
  CDtkTopo_CoEdge& bottom = *square.wire->CoEdges().First();
  // The curve is still the line from (0, 0) to (10, 0), but as a NURBS curve. Its end is then
  // expected to go up to (10, 0.05), while the straight side keeps its start.
  bottom.SetPCurve(CDtk2d_CNurbs::FromCurve(*bottom.PCurve()));
  CloseWireJunctions(*square.face, GapBridges::kNone, 1e-4);
  EXPECT_TRUE(square.wire->IsClosedInUV(1e-9));
  EXPECT_EQ(bottom.GetEndPoint2d(), (Dtk_2dpnt{10, 0.05}));
}

TEST(Junctions, CloseWithoutASurface) {
  const LooseLines square(Square({10.1, 0}, {10, -0.1}));
  // The surface can go only now, as LooseLines needs it to place the vertices. What remains to be
  // closed and measured are the curves in (u, v).
  square.face->SetSurface(nullptr);
  CloseWireJunctions(*square.face, GapBridges::kNone, 1e-4);
  EXPECT_TRUE(square.wire->IsClosedInUV(1e-9));
  EXPECT_NEAR(square.wire->GetSignedArea(), 100, 1e-9);
}

TEST(Junctions, AVertexAtABranchingEdgeTakesTheOtherOnesPlace) {
  for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
    const LooseLines square(Square({10, 0}, {10, 0}));
    const std::vector<CDtkTopo_CoEdge*> loop = square.wire->Loop();
    // Both choices lie at the corner (10, 0): the start of the second coedge for kStart, or the
    // end of the first for kEnd. Whichever is flagged has to end up in both coedges, alone in its
    // ring.
    CDtkTopo_Vertex* kept = loop[end == EdgeEnd::kStart]->GetVertex(end);
    kept->Set(VertexFlag::kAtBranchingEdge);
    CloseLoopJunctions(*square.face, 1e-4);
    EXPECT_EQ(loop[0]->GetEndVertex(), kept);
    EXPECT_EQ(loop[1]->GetStartVertex(), kept);
    EXPECT_EQ(&kept->NextCoincident(), kept);
  }
}

TEST(Junctions, ALoneCoEdgeHasToClose) {
  for (const bool closes : {true, false}) {
    const LooseLines::Line across{{{0, 0}, {9, 0}}};
    LooseLines line(Lines{across});
    CDtkTopo_Edge& edge = *line.body.solid.Edges().First();
    // The line in (u, v) still runs from 0 to 9. One vertex at both ends is all that makes the
    // coedge count as closed.
    if (closes) edge.SetEndVertex(edge.StartVertex());
    CloseWireJunctions(*line.face, GapBridges::kNone, 1e-4);
    EXPECT_EQ(line.face->Has(FaceFlag::kInvalidLoops), !closes);
  }
}

// The plane has no ranges: that may not count as a jump at every joint.
TEST(LoopJunctions, LinkVerticesAndBridgeGapsOnAnUnboundedPlane) {
  // The first gap is below the tolerance of 1e-4 and the second above it, yet neither gets a
  // coedge. The gap of 0.05 does.
  const struct {
    double gap;
    int coedges;
  } rows[] = {{1e-6, 4}, {0.005, 4}, {0.05, 5}};
  for (const auto& row : rows) {
    LooseLines square(Square({10 - row.gap, 0}, {10, 0}));
    CloseLoopJunctions(*square.face, 1e-4);
    EXPECT_EQ(first_fault::OfFace(*square.face, 0.01), "") << row.gap;
    EXPECT_EQ(square.wire->CountCoEdges(), row.coedges) << row.gap;
  }
  // A gap of 1 is too wide to be bridged here, so the face has to be flagged.
  LooseLines open(Square({9, 0}, {10, 0}), false,
                  std::make_shared<CDtk3d_Cylinder>(5, SolidBuilder::Level(0), 20));
  CloseLoopJunctions(*open.face, 1e-4);
  EXPECT_TRUE(open.face->Has(FaceFlag::kInvalidLoops));
}

TEST(GapFilling, FollowsPolesAndSeams) {
  const auto ball = std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0));
  const auto tube = std::make_shared<CDtk3d_Cylinder>(5, SolidBuilder::Level(0), 20);
  // On the sphere u is the latitude, so a pole lies at pi / 2. On the tube u is a length, and once
  // round is 2 * pi * 5.
  const double pole = cdtk::kPi / 2, turn = 10 * cdtk::kPi;
  const struct {
    const char* name;
    SolidBuilder::Surface surface;
    Lines lines;
    JumpsInSpace jumps;
    int added;
    double area;
  } rows[] = {
      {"along a pole",
       ball,
       {{{{0, 0}, {pole, 0}}}, {{{pole, 1}, {0, 1}}}, {{{0, 1}, {0, 0}}}},
       JumpsInSpace::kLeave,
       1,
       pole},
      {"from a pole",
       ball,
       {{{{0, 0}, {pole, 0}}}, {{{0, 1}, {0, 0}}}},
       JumpsInSpace::kFill,
       2,
       pole},
      {"to a pole",
       ball,
       {{{{pole, 1}, {0, 1}}}, {{{0, 1}, {0, 0}}}},
       JumpsInSpace::kFill,
       2,
       pole},
      {"on both sides of a seam",
       tube,
       {{{{0, 0}, {turn, 0}}}, {{{turn, 20}, {0, 20}}}},
       JumpsInSpace::kFill,
       2,
       20 * turn},
      {"nothing missing", tube, Square({10, 0}, {10, 0}), JumpsInSpace::kLeave, 0, 100},
  };
  for (const auto& row : rows) {
    for (const bool sameSense : {false, true}) {
      SCOPED_TRACE(row.name);
      LooseLines loop(row.lines, sameSense, row.surface);
      // Without curves in space, the (u, v) lines and the vertices are all that tells where the
      // loop runs.
      for (CDtkTopo_Edge& edge : loop.body.solid.Edges()) edge.SetCurve(nullptr);
      loop.LinkVerticesInOnePlace();
      // The flag has to be gone afterwards even in the last row, where nothing is missing and
      // nothing is added.
      loop.wire->Set(WireFlag::kOpen);
      EXPECT_EQ(CloseAlongBoundary(*loop.wire, &loop.body.solid, row.jumps, 1e-3, 1e-3), row.added);
      EXPECT_FALSE(loop.wire->Has(WireFlag::kOpen));
      EXPECT_EQ(loop.Fault(row.area), "");
    }
  }
}

// A piece that winds along a cylinder for thousands of turns was never there.
TEST(GapFilling, LeavesWhatWindsOpen) {
  const auto tube = std::make_shared<CDtk3d_Cylinder>(5, SolidBuilder::Level(0), 20);
  // The second line starts 1e6 along a tube of about 31.4 round, some 31,800 turns away. Nothing
  // may be added, and the wire stays open.
  LooseLines loop({{{{0, 0}, {10, 0}}}, {{{1e6, 20}, {1e6 + 10, 20}}}}, false, tube);
  loop.wire->Set(WireFlag::kOpen);
  EXPECT_EQ(CloseAlongBoundary(*loop.wire, &loop.body.solid, JumpsInSpace::kFill, 1e-3, 1e-3), 0);
  EXPECT_TRUE(loop.wire->Has(WireFlag::kOpen));
}

// The vertex lies 0.01 off the end of its edge. Only a gap that is shorter than that may close by
// moving a vertex across it.
TEST(GapFilling, MovesNoVertexAcrossALongGap) {
  // At 0.005 the gap is shorter than the 0.01 by which the vertex is off, so the vertex moves to y
  // = 0.005 and the new edge has no curve. At 2 the vertex stays and the new edge gets a curve.
  // The gap lies along the side x = 10, so the area is 100 both times.
  for (const double gap : {0.005, 2.0}) {
    LooseLines square(Square({10, 0}, {10, gap}));
    square.LinkVerticesInOnePlace();
    CDtkTopo_Vertex& vertex = *square.wire->CoEdges().First()->GetEndVertex();
    vertex.SetPoint({10, 0.01, 0});
    EXPECT_EQ(CloseAlongBoundary(*square.wire, &square.body.solid, JumpsInSpace::kFill, 1e-3, 1e-3),
              1);
    EXPECT_EQ(square.Fault(100), "");
    EXPECT_EQ(vertex.Point().y, gap < 1 ? gap : 0.01);
    EXPECT_EQ(square.body.solid.Edges().Last()->Curve() != nullptr, gap > 1);
  }
}

}  // namespace

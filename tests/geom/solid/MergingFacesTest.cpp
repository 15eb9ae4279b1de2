// Faces that go: parts of one plane, and slivers.
#include <gtest/gtest.h>

#include "geom/bridge/faces/LostFaces.h"
#include "geom/solid/CoplanarFaces.h"
#include "geom/solid/NurbsFaces.h"
#include "geom/solid/SliverFaces.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

constexpr LoopModes kMode = LoopMode::kBridgeLoosely | LoopMode::kRemoveSeams;

TEST(MergingFaces, SoundSolidsStayAsTheyAre) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    const int faces = body.solid.CountFaces();
    RemoveSliverFaces(body.solid, 0.01);
    // A flag of 0 means no restriction to marked faces, so all faces of the solid are candidates,
    // and still none may go.
    MergeCoplanarFaces(body.solid, kMode, 0, 0.01);
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
    EXPECT_EQ(body.solid.CountFaces(), faces) << row.name;
  }
}

// Coplanar faces

struct QuarteredTop : testing::Test {
  QuarteredTop() {
    // A block of 10 by 20 by 30 with a round hole of radius 1 through it. The hole spans 2 to 4
    // and 4 to 6, so it lies within one quarter and the cuts at 5 and 10 miss it.
    body.Prism({{{0, 0}, {10, 0}, {10, 20}, {0, 20}}}, 0, 30, {{{3, 5}, 1}});
    pieces = {body.solid.GetLastFace()};
    int32_t id = 10;
    for (const Along along : kBothDirections) {
      // Loops over a copy, because the body of the loop appends to the vector. The first direction
      // makes two pieces of one, the second makes four of two.
      for (CDtkTopo_Face* piece : std::vector(pieces)) {
        for (CDtkTopo_Face* made : SplitAtIsoParameters(*piece, along, {along == kU ? 5.0 : 10.0}))
          pieces.push_back(made);
      }
    }
    // Different ids, so that the pieces merged away can be counted one by one.
    for (CDtkTopo_Face* piece : pieces) piece->sourceEntityId = id++;
  }

  SolidBuilder body;
  std::vector<CDtkTopo_Face*> pieces;
  double volume = 6000 - 30 * cdtk::kPi;
};

TEST_F(QuarteredTop, BecomesOneFace) {
  // Four sides, the bottom, the wall of the hole and four pieces on top. Merging the pieces takes
  // three away.
  ASSERT_EQ(body.solid.CountFaces(), 10);
  MergeCoplanarFaces(body.solid, kMode, 0, 0.01);
  EXPECT_EQ(FaultBeside(body.solid, volume), "");
  EXPECT_EQ(body.solid.CountFaces(), 7);
  // A block has 12 edges, the four halved sides of the rim add 4, and the hole brings two circles
  // and a seam.
  EXPECT_EQ(body.solid.CountEdges(), 12 + 4 + 3);  // the rim's sides stay in halves
  EXPECT_EQ(EntitiesRemovedOnPurpose(body.solid).size(), 3U);
}

TEST_F(QuarteredTop, OnlyWhatIsSelectedAndLooksTheSameWay) {
  for (CDtkTopo_Face* piece : pieces) piece->Clear(FaceFlag::kSelected);
  // One marked piece has no marked neighbour to merge with, so nothing may change, and the second
  // half of the test still starts from ten faces.
  pieces[0]->Set(FaceFlag::kSelected);
  MergeCoplanarFaces(body.solid, kMode, FaceFlag::kSelected, 0.01);
  EXPECT_EQ(body.solid.CountFaces(), 10);
  // These two lie diagonally across from each other: piece 1 was split from piece 0, and piece 3
  // from piece 1 in the other direction. Turning both leaves each piece with neighbours that look
  // the opposite way.
  for (CDtkTopo_Face* piece : {pieces[0], pieces[3]}) piece->Reverse();
  MergeCoplanarFaces(body.solid, kMode, 0, 0.01);
  EXPECT_EQ(body.solid.CountFaces(), 10);
}

// Slivers

// Only faces with an area below 1 in (u, v) count as small.
void ShrinkParameters(CDtkTopo_Face& face) {
  // Both ranges become 0.9 long, so the whole domain has an area of 0.81, and a face on it stays
  // below 1. A range of 10, for instance, gets a factor of 0.09. Surfaces of another kind are left
  // as they are.
  constexpr double kLength = 0.9;
  auto* nurbs = face.EditSurface()->As<CDtk3d_SNurbs>();
  if (!nurbs) return;
  Dtk_2ddir factors;
  for (const Along along : kBothDirections) {
    const double factor = kLength / (nurbs->GetDomainEnd(along) - nurbs->GetDomainStart(along));
    nurbs->ScaleParams(along, factor);
    cdtk::Coordinate(factors, along) = factor;
  }
  // The pcurves have to follow the surface with the same factors, or they would no longer lie
  // under their edges.
  for (CDtkTopo_CoEdge* coedge : face.CoEdges())
    coedge->EditPCurve()->ScaleAxes(factors.x, factors.y);
}

// A block whose top is made of several faces between its corners and further points.
class DividedTop {
 public:
  using Corners = std::vector<size_t>;

  // The numbers in the faces index m_corners: first the top corners of the prism in the order in
  // which the solid lists them, then the points inside. A row's numbers therefore depend on that
  // order.
  DividedTop(const SolidBuilder::Polygon& outline, const SolidBuilder::Polygon& inside,
             const std::vector<Corners>& faces, SurfaceForm form = {}) {
    body.Prism({outline}, 0, kHeight);
    // Set only after the prism is built, so it applies to the faces on top and not to the block's
    // other faces.
    body.form = form;
    for (CDtkTopo_Vertex& vertex : body.solid.Vertices()) {
      if (vertex.Point().z == kHeight) m_corners.push_back(&vertex);
    }
    for (const Dtk_2dpnt& p : inside)
      m_corners.push_back(&body.solid.MakeVertex({p.x, p.y, kHeight}));
    // The rim's edges still belong to the side faces, and Side() finds them there, which is how
    // the new faces close the block again.
    body.solid.RemoveFace(*body.solid.GetLastFace());
    for (const Corners& corners : faces) {
      SolidBuilder::Loop loop;
      for (size_t i = 0; i < corners.size(); ++i)
        loop.push_back(Side(corners[i], corners[(i + 1) % corners.size()]));
      ShrinkParameters(body.Face(SolidBuilder::Plane(kHeight), {loop}));
    }
  }

  static constexpr double kHeight = 10;

  // Gives the edge between two corners, reversed if it runs the other way, and makes a straight
  // one if there is none yet. Neighbouring faces share their edges through this. With two edges
  // between the same corners, the first one found is taken.
  SolidBuilder::Use Side(size_t from, size_t to) {
    CDtkTopo_Vertex *start = m_corners[from], *end = m_corners[to];
    for (CDtkTopo_Edge* edge : start->Edges()) {
      if (edge->StartVertex() == end || edge->EndVertex() == end)
        return {edge, edge->StartVertex() == end};
    }
    return {body.Segment(start, end)};
  }

  SolidBuilder body;

 private:
  std::vector<CDtkTopo_Vertex*> m_corners;
};

TEST(SliverFaces, TrianglesGoAndTheirGapsClose) {
  // In the first two rows the triangle is 2 * 4.433 / 10.5 = 0.84 wide across its longest side,
  // which lies between the tolerances 0.5 and 1.1. In the last row the shortest side is about 1
  // long, so within 1.1 its ends count as one point.
  const struct {
    const char* name;
    SolidBuilder::Polygon outline, inside;
    std::vector<DividedTop::Corners> faces;
    SurfaceForm form;
    double tolerance;
    bool goes;
    bool lacksCurve = false;  // its shortest edge does
  } rows[] = {
      {"sides 10, 10.5 and 1",
       {{0, 0}, {5, -5}, {10, 0}, {10.4625, 0.8866}, {5, 8}},
       {},
       {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}},
       SurfaceForm::kNurbs,
       1.1,
       true},
      {"the same, wider than the tolerance",
       {{0, 0}, {5, -5}, {10, 0}, {10.4625, 0.8866}, {5, 8}},
       {},
       {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}},
       SurfaceForm::kNurbs,
       0.5,
       false},
      {"along its longest side",
       {{0, 0}, {5, -5}, {10, 0}, {5, 5}},
       {{4, 0.005}},
       {{0, 1, 2}, {0, 2, 4}, {0, 4, 2, 3}},
       SurfaceForm::kAsBuilt,
       0.01,
       true},
      // The two longer sides lie on each other, but their ends are far apart.
      {"along its longest side, between three",
       {{0, 0}, {5, -5}, {10, 0}, {5, 5}},
       {{9, 0.005}},
       {{0, 1, 2}, {0, 2, 4}, {0, 4, 3}, {4, 2, 3}},
       SurfaceForm::kAsBuilt,
       0.01,
       true},
      {"with a side that counts as a point",
       {{0, 0}, {1.5, -5}, {3, 0}, {1.5, 5}},
       {{2, 0.005}},
       {{0, 1, 2}, {0, 2, 4}, {0, 4, 2, 3}},
       SurfaceForm::kAsBuilt,
       1.1,
       true,
       true},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Each side comes to be the last of the loop once.
    for (int first = 0; first < 3; ++first) {
      DividedTop top(row.outline, row.inside, row.faces, row.form);
      CDtkTopo_Solid& solid = top.body.solid;
      ASSERT_EQ(FirstFault(solid), "");
      const double volume = VolumeOf(solid);
      for (CDtkTopo_Face& face : solid.Faces()) {
        CDtkTopo_Wire& wire = *face.Wires().First();
        // Makes the last side the first, so after one turn the loop starts one side earlier.
        for (int i = 0; i < first; ++i) wire.SetFirstCoEdge(*wire.CoEdges().Last());
      }
      // Done only after the soundness check and the measuring of the volume, which are meant for
      // the whole body.
      if (row.lacksCurve) top.Side(2, 4).edge->SetCurve(nullptr);
      const int faces = solid.CountFaces();
      RemoveSliverFaces(solid, row.tolerance);
      EXPECT_EQ(solid.CountFaces(), faces - row.goes);
      EXPECT_EQ(FirstFault(solid, row.tolerance), "");
      EXPECT_TRUE(solid.Shells().First()->IsClosed());
      // The gap closes by moving a side by up to the tolerance, over about 10 by 10. For 0.01 this
      // allows a change of 1.
      EXPECT_NEAR(VolumeOf(solid), volume, row.tolerance * 10 * 10);
    }
  }
}

TEST(SliverFaces, ALensGoes) {
  // The radius comes from half the chord and the sagitta, 5 * 5 / (2 * 0.004) = 3125. The term
  // left out is half the sagitta, 0.002, which hardly matters at this size.
  constexpr double kSagitta = 0.004, kRadius = 25 / kSagitta / 2, kHeight = DividedTop::kHeight;
  DividedTop top({{0, 0}, {5, -5}, {10, 0}, {5, 5}}, {}, {{0, 1, 2}});
  SolidBuilder& body = top.body;
  // Fetched before the bow exists, because afterwards two edges join these corners and Side()
  // could return either.
  CDtkTopo_Edge* line = top.Side(2, 0).edge;
  auto arc = std::make_shared<CDtk3d_Circle>(
      kRadius, CDtk3d_Axis3({5, kSagitta - kRadius, kHeight}, {1, 0, 0}, {0, 1, 0}));
  arc->SetLimits(line->StartVertex()->Point(), line->EndVertex()->Point());
  CDtkTopo_Edge* bow = &body.solid.MakeEdge(line->StartVertex(), line->EndVertex(), arc);
  body.Face(SolidBuilder::Plane(kHeight), {{{line, true}, {bow}}});
  body.Face(SolidBuilder::Plane(kHeight), {{{bow, true}, top.Side(2, 3), top.Side(3, 0)}});
  ASSERT_EQ(FaultBeside(body.solid, 500), "");

  // The lens is 0.004 wide, so it has to survive 0.003 and go at 0.005. The eight faces are the
  // bottom, four sides and three on top.
  RemoveSliverFaces(body.solid, 0.003);
  EXPECT_EQ(body.solid.CountFaces(), 8);
  RemoveSliverFaces(body.solid, 0.005);
  EXPECT_EQ(body.solid.CountFaces(), 7);
  EXPECT_TRUE(body.solid.Shells().First()->IsClosed());
  EXPECT_EQ(FaultBeside(body.solid, 500, {0.005, 1e-3}), "");
}

// Its seam lies on itself.
TEST(SliverFaces, TheSideOfANeedleStays) {
  SolidBuilder body;
  body.form = SurfaceForm::kNurbs;
  body.Revolve(SolidBuilder::Polyline({{0, 0}, {0.2, 0}, {0, 10}}));
  CDtkTopo_Wire* side = nullptr;
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    // The wall of the cone has four sides: the rim, the seam twice and the point at the tip. The
    // disc below has fewer.
    if (face.CountCoEdges() == 4) side = face.Wires().First();
  }
  ASSERT_TRUE(side);
  for (CDtkTopo_CoEdge& coedge : side->CoEdges()) {
    // The side without a curve is the tip. Without it three sides remain, as in a triangular
    // sliver.
    if (!coedge.Curve()) side->RemoveCoEdge(coedge);
  }
  ShrinkParameters(*side->Face());
  // Makes sure that the face counts as small. Otherwise it might stay for its size alone, and the
  // test would show nothing about the seam.
  EXPECT_LT(std::abs(side->GetSignedArea()), 1);
  RemoveSliverFaces(body.solid, 0.01);
  EXPECT_EQ(body.solid.CountFaces(), 2);
}

}  // namespace

/*
 * Tests of the topology classes on small bodies that the fixture builds with SolidBuilder. Sound
 * solids are made and then damaged on purpose to see what FirstFault reports; rings, loops and
 * wires are edited and compared with plain lists, letter strings or areas worked out by hand.
 * Coedge ids double as letters, so that the order of a loop can be read as a word. The last test
 * writes the solid to a file and reads its words back.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <random>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "tests/TemporaryFolder.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

struct Shapes : testing::Test, SolidBuilder {
  // A wire of empty coedges that have the letters for ids.
  static CDtkTopo_Wire& Lettered(CDtkTopo_Face& face, std::string_view letters) {
    CDtkTopo_Wire& wire = face.AddWire();
    for (const char letter : letters) wire.AddCoEdge(nullptr).id = letter;
    return wire;
  }
  static std::string Letters(const CDtkTopo_Wire& wire) {
    std::string letters;
    for (const auto* coedge : wire.Loop()) letters += static_cast<char>(coedge->id);
    return letters;
  }
  // The solid as written to disk, cut into four-byte words in the byte order of the machine; a
  // remainder of fewer than four bytes would be dropped. The folder has to outlive the stream that
  // reads from it.
  std::vector<int32_t> Dump() const {
    const TemporaryFolder folder;
    CDtkTools_BrepFile file(folder / "dump");
    solid.Write(file);
    // The file is closed before it is opened for reading, since output may still be buffered until
    // then.
    EXPECT_EQ(file.Close(), 0);
    std::ifstream stream(folder / "dump", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    std::vector<int32_t> words(bytes.size() / 4);
    std::memcpy(words.data(), bytes.data(), words.size() * 4);
    return words;
  }
};

TEST_F(Shapes, BuiltBodiesAreSoundAndClosed) {
  EXPECT_TRUE(Prism({{{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {{2, 2}, {2, 4}, {4, 2}}}, 0, 3).IsClosed());
  EXPECT_TRUE(Turned(5, 5, 20).IsClosed());
  EXPECT_TRUE(Turned(5, 3, 10).IsClosed());
  EXPECT_EQ(FirstFault(solid), "");
  // The last face is the top of the frustum. Turning it alone makes its rim run the same way as on
  // the side.
  solid.GetLastFace()->Reverse();
  EXPECT_EQ(FirstFault(solid), "both coedges of an edge run the same way");
  solid.RemoveFace(*solid.GetLastFace());
  EXPECT_FALSE(solid.Shells().Last()->IsClosed());
  // A shift of 0.1 in the parameters of the first wall takes its pcurves off the corners they
  // should meet.
  solid.GetFirstFace()->Wires().First()->TranslatePCurves({0.1, 0});
  EXPECT_EQ(FirstFault(solid), "a pcurve misses its vertex");
}

TEST_F(Shapes, RingsAgreeWithPlainSetsThroughRandomSteps) {
  std::mt19937 random(3);
  // Needs a list that isn't empty. The edges never run out, because action 6 leaves the last one
  // alone.
  const auto any = [&](const auto& all) { return all[random() % all.size()]; };
  std::vector<CDtkTopo_Vertex*> vertices;
  for (int i = 0; i < 4; ++i) vertices.push_back(&solid.AddVertex());
  std::vector<CDtkTopo_Edge*> edges{&solid.AddEdge()};
  CDtkTopo_Face& face = solid.AddFaceToFirstShell();
  CDtkTopo_Wire& wire = face.AddWire();

  // The fixed seed gives the same steps in each run, so the step number in a failure is enough to
  // find it again.
  for (int step = 0; step < 600; ++step) {
    CDtkTopo_Edge* edge = any(edges);
    const auto action = random() % 7;
    if (action <= 1) edges.push_back(&solid.MakeEdge(any(vertices), any(vertices), nullptr));
    if (action == 2) edge->SetVertex(random() % 2 ? EdgeEnd::kStart : EdgeEnd::kEnd, any(vertices));
    if (action == 3 || action == 4) wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(edge));
    // An edge without coedges gives null here, and deleting null does nothing.
    if (action == 5) delete edge->GetCoEdge();
    if (action == 6 && edges.size() > 1) {
      // The edge leaves the list first, so that the next line can't choose it to take over its own
      // coedges.
      std::erase(edges, edge);
      if (random() % 2) any(edges)->TakeCoEdges(*edge, true);
      solid.RemoveEdge(*edge);
    }
    for (const CDtkTopo_Vertex* vertex : vertices) {
      // An edge that starts and ends at the same vertex is expected once, not twice.
      auto expected = edges;
      std::erase_if(expected, [&](auto* e) {
        return e->StartVertex() != vertex && e->EndVertex() != vertex;
      });
      ASSERT_TRUE(std::ranges::is_permutation(vertex->Edges(), expected)) << step;
    }
    // Only the front edge is compared, but it changes whenever action 6 removes it.
    auto uses = face.CoEdges();
    std::erase_if(uses, [&](auto* use) { return use->Edge() != edges.front(); });
    ASSERT_TRUE(std::ranges::is_permutation(edges.front()->CoEdges(), uses)) << step;
  }
}

TEST_F(Shapes, CoincidentVerticesShareARepresentative) {
  CDtkTopo_Vertex a, b({9, 0, 0});
  a.id = 7;
  b.id = 3;
  {
    CDtkTopo_Vertex c;
    a.LinkCoincident(b);
    b.LinkCoincident(c);
    c.LinkCoincident(a);  // no second splice, which would part them
    EXPECT_EQ(&a.GetRingRepresentative(), &c);
  }
  // With c destroyed at the end of its scope the ring holds a and b, and b has the lower id, 3
  // against 7.
  EXPECT_EQ(&a.GetRingRepresentative(), &b);
  EXPECT_TRUE(a.IsCoincident(&b, 1));
  b.UnlinkCoincident();
  EXPECT_FALSE(a.IsCoincident(&b, 9));
}

TEST_F(Shapes, CopiesKeepAttributesAndDontShareChanges) {
  CDtkTopo_Edge& edge = *Circle({}, 2);
  edge.AddAttribute(std::make_unique<CDtkTopo_AttributRecord>(1));
  edge.AddAttribute(std::make_unique<CDtkTopo_AttributRecord>(2));
  edge.sourceIds.AddId(5, 7);
  const auto copy = edge.Copy(CopyLink::kMutual);
  EXPECT_EQ(static_cast<CDtkTopo_AttributInt*>(copy->FindAttribute("RECORD"))->value, 1);
  EXPECT_EQ(copy->sourceIds.GetId(-1), (CDtkTools_Ref::Id{5, 7}));
  EXPECT_EQ(edge.copyLink, copy.get());
  // Both edges hold the same curve now. EditCurve has to give the copy one of its own, or the
  // circle of radius 2 would no longer start at (2, 0, 0).
  copy->SetCurve(edge.SharedCurve());
  copy->EditCurve()->Translate({1, 0, 0});
  EXPECT_EQ(edge.Curve()->StartPoint(), (Dtk_pnt{2, 0, 0}));
}

TEST_F(Shapes, ChainsAreReversedInsideTheirLoop) {
  // Each row has the places of the first and the last coedge of the chain, which may pass the end
  // of the wire: from 3 to 0 it is D, E, A, and BC followed by AED is a rotation of DBCAE.
  const std::tuple<size_t, size_t, std::string> rows[] = {
      {1, 3, "ADCBE"}, {0, 1, "BACDE"}, {3, 0, "DBCAE"}, {4, 1, "DBAEC"}, {1, 0, "EDCBA"}};
  for (const auto& [first, last, expected] : rows) {
    CDtkTopo_Wire& wire = Lettered(solid.AddFaceToFirstShell(), "ABCDE");
    const auto loop = wire.Loop();
    wire.ReverseChain(*loop[last], *loop[first]);
    // A loop has no fixed beginning. The doubled word contains every rotation of itself, as
    // ADCBEADCBE contains CBEAD.
    EXPECT_NE((expected + expected).find(Letters(wire)), std::string::npos) << Letters(wire);
  }
}

TEST_F(Shapes, WiresAreMergedInTheirOrder) {
  CDtkTopo_Face& face = solid.AddFaceToFirstShell();
  CDtkTopo_Wire& wire = Lettered(face, "ABC");
  wire.TakeCoEdges(face.RemoveWire(Lettered(face, "XY")), StoredAt::kBack);
  EXPECT_EQ(Letters(wire), "ABYXC");
  Lettered(face, "PQ").Reverse();
  face.AddCoEdgeToSeparateWire(nullptr, StoredAt::kBack).id = 'S';
  // The wires are joined with the last one first: S, then QP, which was reversed, then ABYXC.
  EXPECT_EQ(Letters(*face.MergeWires()), "SQPABYXC");
  EXPECT_EQ(face.CountWires(), 1);
}

TEST_F(Shapes, AreasHaveTheSignOfTheLoop) {
  CDtkTopo_Face& face = Face(
      Plane(0), {Outline({{1, 1}, {4, 1}, {4, 3}, {1, 3}}, 0), {{Circle({2, 2, 0}, 0.5), true}}});
  CDtkTopo_Wire& outer = *face.Wires().First();
  // The rectangle of 3 by 2 has the area 6 and the hole of radius 0.5 has pi / 4, taken negative.
  // The signs have to survive the reversal of the face, and the second round puts it back.
  for (const AreaAxis axis : {AreaAxis::kX, AreaAxis::kY}) {
    EXPECT_NEAR(outer.GetSignedArea({}, axis), 6, 1e-12);
    EXPECT_NEAR(face.Wires().Last()->GetSignedArea({}, axis), -cdtk::kPi / 4, 1e-12);
    face.Reverse();
  }
  // The gap is as long as the side taken out, 3, and so just wider than the 2.9 allowed. The area
  // is still 6 until the wire is marked as open.
  outer.RemoveCoEdge(*outer.CoEdges().First());
  EXPECT_FALSE(face.AreWiresClosed(2.9));
  EXPECT_NEAR(outer.GetSignedArea(), 6, 1e-12);
  outer.Set(WireFlag::kOpen);
  EXPECT_NEAR(outer.GetSignedArea(), 3, 1e-12);
}

TEST_F(Shapes, CoEdgesLookAgainstTheirTravel) {
  CDtkTopo_CoEdge round(nullptr, std::make_shared<CDtk2d_Circle>(2, Dtk_2dpnt{}));
  // The circle itself leaves (2, 0) along (0, 1) and bends by 1 / 2; the coedge gives both with
  // the opposite sign.
  EXPECT_EQ(round.GetTangent2d(EdgeEnd::kStart), Dtk_2ddir(0, -1));
  EXPECT_NEAR(round.GetCurvature(EdgeEnd::kEnd), -0.5, 1e-12);

  CDtkTopo_CoEdge line(nullptr, CDtk2d_Line::Through({0, 0}, {1, 0}));
  CDtkTopo_CoEdge back(nullptr, line.SharedPCurve(), CoEdgeFlag::kReversed);
  EXPECT_EQ(back.GetStartPoint2d(), (Dtk_2dpnt{1, 0}));
  EXPECT_TRUE(line.IsOppositeOnSamePCurve(back));
  back.TurnAgainstEdge();
  EXPECT_TRUE(line.IsOppositeOnSamePCurve(back));
  EXPECT_EQ(line.LocatePoint2d({0, 1e-9}, 1e-3).value().end, EdgeEnd::kStart);
  // A point 0.05 off the line is found although the tolerance is 1e-3, while one 0.5 off is not.
  EXPECT_NEAR(line.LocatePoint2d({0.3, 0.05}, 1e-3).value().t, 0.3, 1e-12);
  EXPECT_FALSE(line.LocatePoint2d({0.3, 0.5}, 1e-3));
}

TEST_F(Shapes, MergedShellsFallApartAgainWithTheirFacesAgreeing) {
  Block({0, 0, 0}, {1, 1, 1});
  // This shell stays empty, as Block adds its own, and MergeShells has to cope with it.
  solid.AddShell();
  Block({2, 0, 0}, {3, 1, 1});
  int index = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    // Turns faces 1, 4, 7 and 10, two in each block. The last check passes only if the split makes
    // neighbours agree again.
    if (index % 3 == 1) face.Reverse();
    // The twelfth face is the last, so nothing is left to visit after its removal. Its block stays
    // behind with five faces and open.
    if (++index == 12) solid.RemoveFace(face);
  }
  solid.MergeShells();
  ASSERT_EQ(solid.CountShells(), 1);
  SplitIntoConnectedShells(*solid.Shells().First());
  EXPECT_EQ(solid.CountShells(), 2);
  EXPECT_EQ(solid.CountShells(ShellFlag::kOpen), 1);
  EXPECT_EQ(solid.Shells().Last()->CountFaces(), 5);
  EXPECT_EQ(FirstFault(solid), "");
}

TEST_F(Shapes, ADumpCountsItsRecords) {
  using Words = std::vector<int32_t>;
  EXPECT_EQ(Dump().size() * 4, 128u);
  Block({0, 0, 0}, {1, 1, 1});
  const Words words = Dump();
  // A block has 8 vertices, 12 edges, 6 faces of one loop each, and 24 coedges, two for each edge;
  // these counts stand among the words.
  EXPECT_EQ(Words(words.begin() + 16, words.begin() + 23), (Words{26, 24, 8, 12, 6, 6, 24}));
  // The last coedge's wire and pcurve, six faces of five numbers, and the end.
  EXPECT_EQ(Words(words.end() - 35, words.end() - 31), (Words{5, 49, 0, 5}));
  // The 35 words above are 2 for the coedge, 6 * 5 for the faces and these 3.
  EXPECT_EQ(Words(words.end() - 3, words.end()), (Words{56, 2, 6}));
}

}  // namespace

#include <gtest/gtest.h>

#include "cdtk/faces/EdgeConvexity.h"
#include "cdtk/faces/PointInShell.h"
#include "cdtk/faces/ShellSense.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

// Its faces look outwards.
void Tetrahedron(SolidBuilder& body, std::array<Dtk_pnt, 4> p) {
  if (Dtk_dir::TripleProduct(p[1] - p[0], p[2] - p[0], p[3] - p[0]) < 0) std::swap(p[0], p[1]);
  body.solid.AddShell();
  std::array<CDtkTopo_Vertex*, 4> corners;
  for (size_t i = 0; i < 4; ++i) corners[i] = &body.solid.MakeVertex(p[i]);
  CDtkTopo_Edge* edges[4][4] = {};
  const auto use = [&](size_t from, size_t to) {
    if (!edges[from][to] && !edges[to][from])
      edges[from][to] = body.Segment(corners[from], corners[to]);
    return edges[from][to] ? SolidBuilder::Use{edges[from][to]}
                           : SolidBuilder::Use{edges[to][from], true};
  };
  constexpr size_t kFaces[][3] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}};
  for (const auto& [a, b, c] : kFaces)
    body.Face(CDtk3d_Plan::Through(p[a], p[b], p[c]), {{use(a, b), use(b, c), use(c, a)}});
}

TEST(ShellSense, ClosedShellsAreNeverMisjudged) {
  std::mt19937 generator(3);
  std::uniform_real_distribution coordinate(-10.0, 10.0);
  int wrongGuesses = 0;
  const auto check = [&](CDtkTopo_Shell& shell) {
    for (const int sign : {1, -1}) {
      EXPECT_GT(sign * GetSignedVolume(shell), 0);
      wrongGuesses += sign * GetSignedBoxVolume(shell) < 0;
      shell.ReverseFaces();
    }
  };
  for (int i = 0; i < 300; ++i) {
    SolidBuilder body;
    std::array<Dtk_pnt, 4> p;
    for (Dtk_pnt& point : p)
      point = {coordinate(generator), coordinate(generator), coordinate(generator)};
    Tetrahedron(body, p);
    const double triple = Dtk_dir::TripleProduct(p[1] - p[0], p[2] - p[0], p[3] - p[0]);
    EXPECT_NEAR(VolumeOf(body.solid), std::abs(triple) / 6, 1e-9);
    check(*body.solid.Shells().First());
  }
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    check(*body.solid.Shells().First());
  }
  EXPECT_GT(wrongGuesses, 0);  // the guess alone isn't enough
}

// On a grid, so that rays run along edges and faces and through corners.
TEST(PointInShell, ACubeWithAVoid) {
  SolidBuilder body;
  CDtkTopo_Shell& shell = body.Block({0, 0, 0}, {10, 10, 10});
  CDtkTopo_Shell& hollow = body.Block({4, 4, 4}, {6, 6, 6});
  hollow.ReverseFaces();
  while (!hollow.Faces().IsEmpty()) shell.TakeFace(*hollow.Faces().First());
  shell.SetFaceFlags(FaceFlag::kInClosedShell);

  const auto truth = [](const Dtk_pnt& p) {
    for (const auto& [low, high, within] :
         {std::tuple(4, 6, ShellPlace::kOutside), std::tuple(0, 10, ShellPlace::kInside)}) {
      int outside = 0, onBound = 0;
      for (const double c : {p.x, p.y, p.z}) {
        outside += c < low || c > high;
        onBound += c == low || c == high;
      }
      if (outside > 0) continue;
      return onBound == 0 ? within : onBound == 1 ? ShellPlace::kOnFace : ShellPlace::kOnEdge;
    }
    return ShellPlace::kOutside;
  };
  for (double x = -1; x <= 11; x += 1) {
    for (double y = -2; y <= 12; y += 2) {
      for (double z = -2; z <= 12; z += 2) {
        // A ray along an edge finds that edge rather than its vertex.
        const ShellPlace place = ClassifyPoint(shell, {x, y, z}, 1e-6);
        EXPECT_EQ(place == ShellPlace::kOnVertex ? ShellPlace::kOnEdge : place, truth({x, y, z}))
            << x << " " << y << " " << z;
      }
    }
  }
}

TEST(PointInShell, ATorusAndItsHole) {
  SolidBuilder body;
  CDtkTopo_Shell& ring = body.Revolve({SolidBuilder::Arc({10, 0}, 3, 0, cdtk::kTwoPi)});
  for (const double y : {-9.0, 0.0, 5.0}) {
    for (double x = -14; x < 14; x += 0.7) {
      const double fromTube = std::hypot(std::hypot(x, y) - 10, 1);
      EXPECT_EQ(ClassifyPoint(ring, {x, y, 1}, 1e-6),
                fromTube < 3 ? ShellPlace::kInside : ShellPlace::kOutside)
          << x << " " << y;
    }
  }
}

int CountEdges(const CDtkTopo_Solid& solid, uint32_t mark) {
  for (CDtkTopo_Edge& edge : solid.Edges())
    ClassifyConvexity(edge, edge.GetCoEdge(), &edge.GetCoEdge()->Partner(), 0.03);
  return solid.CountEdges(mark);
}

TEST(EdgeConvexity, OfBlocksAndACapsule) {
  SolidBuilder cube, angle, capsule;
  cube.Block({0, 0, 0}, {10, 10, 10});
  EXPECT_EQ(CountEdges(cube.solid, EdgeFlag::kConvex), 12);
  angle.Prism({{{0, 0}, {9, 0}, {9, 3}, {3, 3}, {3, 9}, {0, 9}}}, 0, 2);
  EXPECT_EQ(CountEdges(angle.solid, EdgeFlag::kConvex), 17);

  SolidBuilder::Profile profile = SolidBuilder::Polyline({{0, 0}, {5, 0}, {5, 9}});
  profile.push_back(SolidBuilder::Arc({0, 9}, 5, 0, cdtk::kPi / 2));
  capsule.Revolve(profile);
  EXPECT_EQ(CountEdges(capsule.solid, EdgeFlag::kConvex), 1);
  EXPECT_EQ(CountEdges(capsule.solid, EdgeFlag::kCurvatureClass1), 0);
  EXPECT_EQ(CountEdges(capsule.solid, EdgeFlag::kCurvatureClass2), 1);
}

}  // namespace

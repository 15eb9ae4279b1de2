#include <gtest/gtest.h>

#include <random>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/loops/CDtkTopo_TrimTools.h"
#include "cdtk/loops/Chaining.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

using Polygon = SolidBuilder::Polygon;

const Polygon kOutline{{0, 0}, {20, 0}, {20, 20}, {0, 20}};

// All coedges of the face in one wire, in some order.
void Shuffle(CDtkTopo_Face& face, unsigned seed) {
  CDtkTopo_Wire& wire = *face.MergeWires();
  std::vector<CDtkTopo_CoEdge*> coedges = wire.Loop();
  std::ranges::shuffle(coedges, std::mt19937(seed));
  for (CDtkTopo_CoEdge* coedge : coedges) wire.AddCoEdge(wire.RemoveCoEdge(*coedge));
}

// As "edges of the loop", sorted.
std::vector<int> LoopLengths(const CDtkTopo_Face& face) {
  std::vector<int> lengths;
  for (const CDtkTopo_Wire& wire : face.Wires()) {
    if (!wire.Has(WireFlag::kOpen)) lengths.push_back(wire.CountCoEdges());
  }
  std::ranges::sort(lengths);
  return lengths;
}

}  // namespace

TEST(Chaining, ShuffledCoEdgesBecomeTheirLoopsAgain) {
  struct Case {
    std::string name;
    std::vector<Polygon> polygons;
    std::vector<int> lengths;
  };
  const std::vector<Case> cases{
      {"two holes",
       {kOutline, {{2, 2}, {2, 5}, {5, 5}, {5, 2}}, {{10, 10}, {10, 12}, {12, 10}}},
       {3, 4, 4}},
      // All three touch at (10, 10). How they are divided there depends on where a loop starts.
      {"holes that share a corner",
       {{{0, 0}, {20, 0}, {10, 10}, {20, 20}, {0, 20}},
        {{10, 10}, {6, 6}, {4, 8}},
        {{10, 10}, {4, 12}, {6, 14}}},
       {}},
  };
  for (const auto& [name, polygons, lengths] : cases) {
    for (unsigned seed = 0; seed < 20; ++seed) {
      SolidBuilder builder;
      builder.Prism(polygons, 0, 5);
      const double areaBefore = GetSignedArea(*builder.solid.GetLastFace());
      for (CDtkTopo_Face& face : builder.solid.Faces()) {
        Shuffle(face, seed);
        TakeWires(face, RebuildLoopsInTempFace(face, 1e-4));
      }
      const std::vector<int> found = LoopLengths(*builder.solid.GetLastFace());
      if (!lengths.empty()) {
        EXPECT_EQ(found, lengths) << name << ", " << seed;
      }
      EXPECT_NEAR(GetSignedArea(*builder.solid.GetLastFace()), areaBefore, 1e-9)
          << name << ", " << seed;
      EXPECT_EQ(FirstFault(builder.solid), "") << name << ", " << seed;
    }
  }
}

TEST(Chaining, WhatLacksAnEdgeStaysOpen) {
  SolidBuilder builder;
  builder.Prism({kOutline}, 0, 5);
  CDtkTopo_Face& roof = *builder.solid.GetLastFace();
  CDtkTopo_Wire& wire = *roof.Wires().First();
  wire.RemoveCoEdge(*wire.CoEdges().First());
  Shuffle(roof, 1);
  TakeWires(roof, RebuildLoopsInTempFace(roof, 1e-4));
  ASSERT_EQ(roof.CountWires(), 1);
  EXPECT_TRUE(roof.Wires().First()->Has(WireFlag::kOpen));
  const auto loop = roof.Wires().First()->Loop();
  ASSERT_EQ(loop.size(), 3);
  for (size_t i = 1; i < loop.size(); ++i)
    EXPECT_TRUE(loop[i - 1]->GetEndVertex()->IsSameRing(*loop[i]->GetStartVertex()));
}

TEST(TrimTools, TheNearestPredecessorIsTheOneInSpace) {
  SolidBuilder builder;
  builder.Prism({kOutline}, 0, 5);
  const auto loop = builder.solid.GetLastFace()->Wires().First()->Loop();
  const std::vector<CDtkTopo_CoEdge*> others{loop[1], nullptr, loop[3], loop[2]};
  const auto nearest = CDtkTopo_TrimTools::FindNearestPreviousCoEdge(*loop[0], others);
  ASSERT_TRUE(nearest);
  EXPECT_EQ(nearest->index, 2);
  EXPECT_NEAR(nearest->distance, 0, 1e-12);
  const auto farther =
      CDtkTopo_TrimTools::FindNearestPreviousCoEdge(*loop[0], std::span(others).first(1));
  EXPECT_NEAR(farther.value().distance, std::sqrt(800), 1e-9);
}

// Of two rings that end where another one starts, the one on the same circle leads back.
TEST(TrimTools, ARingDoesntTurnBackOnItself) {
  SolidBuilder builder;
  builder.Prism({kOutline}, 0, 5);
  CDtkTopo_Face& roof = *builder.solid.GetLastFace();
  CDtkTopo_Vertex& vertex = builder.solid.MakeVertex({15, 10, 5});
  const auto addRing = [&](double radius, const Dtk_dir& ahead) -> CDtkTopo_CoEdge& {
    const Dtk_pnt centre{15 - radius, 10, 5};
    const auto curve = std::make_shared<CDtk3d_Circle>(radius, centre, Dtk_dir(1, 0, 0), ahead);
    CDtkTopo_Edge& edge = builder.solid.MakeEdge(&vertex, &vertex, curve, {});
    auto pcurve = roof.Surface()->ProjectCurve(*curve, 1e-3, 1e-7);
    return roof.AddWire().AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(&edge, std::move(pcurve)));
  };
  CDtkTopo_CoEdge &ring = addRing(5, {0, 1, 0}), &back = addRing(5, {0, -1, 0}),
                  &inner = addRing(3, {0, 1, 0});
  const std::vector<CDtkTopo_CoEdge*> candidates{&back, &inner};
  for (const bool isSameSense : {true, false}) {
    isSameSense ? roof.Set(FaceFlag::kSameSense) : roof.Clear(FaceFlag::kSameSense);
    EXPECT_EQ(CDtkTopo_TrimTools::FindPreviousCoEdge(ring, ring, candidates, 1e-3), 1)
        << isSameSense;
  }
}

TEST(TrimTools, EdgesAroundAVertexLeaveIt) {
  SolidBuilder builder;
  builder.Block({0, 0, 0}, {1, 2, 3});
  const CDtkTopo_Vertex *origin = nullptr, *top = nullptr;
  for (const CDtkTopo_Vertex& vertex : builder.solid.Vertices()) {
    if (vertex.Point() == Dtk_pnt(0, 0, 0)) origin = &vertex;
    if (vertex.Point() == Dtk_pnt(0, 0, 3)) top = &vertex;
  }
  Dtk_dir sum;
  const auto around = CDtkTopo_TrimTools::CollectEdgesAtVertex(*origin);
  EXPECT_EQ(around.size(), 3);
  for (const auto& at : around) sum = sum + at.tangent;
  EXPECT_TRUE(sum.IsEqual({1, 1, 1}, 1e-12));
  EXPECT_EQ(CDtkTopo_TrimTools::CollectEdgesBetween(*origin, *top).size(), 1);
  EXPECT_EQ(CDtkTopo_TrimTools::CollectEdgesBetween(*origin, *origin).size(), 0);

  for (CDtkTopo_Edge* edge : origin->Edges()) edge->Set(EdgeFlag::kSelected);
  EXPECT_EQ(CDtkTopo_TrimTools::MarkVerticesOfMarkedEdges(
                builder.solid, CDtkTopo_TrimTools::VertexTolerance::kSet),
            4);
  EXPECT_NEAR(origin->tolerance, 0.5, 1e-9);  // half of the shortest
  EXPECT_NEAR(top->tolerance, 1.5, 1e-9);
}

#include "cdtk/faces/NaturalBoundary.h"

#include <gtest/gtest.h>

#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "tests/cdtk/surfaces/Patches.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

// Its bottom and its left side are one point.
std::shared_ptr<CDtk3d_Surf> Drop() {
  CDtk3d_NetData net;
  net.directions.fill({3, 3, {0, 0, 0, 1, 1, 1}});
  net.poles = {{}, {}, {}, {}, {2, 2, 0}, {5, 1, 0}, {}, {1, 5, 0}, {5, 5, 0}};
  return CDtk3d_SNurbs::Make(net);
}

void LinkCornersInOnePlace(const CDtkTopo_Solid& solid) {
  for (CDtkTopo_Vertex& a : solid.Vertices()) {
    for (CDtkTopo_Vertex& b : solid.Vertices()) {
      if (a.Point() == b.Point()) a.LinkCoincident(b);
    }
  }
}

TEST(NaturalBoundary, SeamsShareEdgesAndPolesVertices) {
  const struct {
    const char* name;
    std::shared_ptr<CDtk3d_Surf> surface;
    int vertices, edges;
    bool closed;
  } rows[] = {{"patch", WavyPatch(5, 0.3), 4, 4, false},
              {"cylinder", std::make_shared<CDtk3d_Cylinder>(5, kWorld, 20), 4, 3, false},
              {"sphere", std::make_shared<CDtk3d_Sphere>(10, kWorld), 2, 3, true},
              {"torus", std::make_shared<CDtk3d_Torus>(3, 10, kWorld), 4, 2, true},
              {"NURBS ball", NurbsBall(10), 2, 3, true},
              {"drop", Drop(), 2, 4, false}};
  for (const auto& row : rows) {
    for (const bool sameSense : {true, false}) {
      SCOPED_TRACE(row.name);
      SolidBuilder body;
      CDtkTopo_Face& face = body.Face(row.surface, {}, sameSense);
      ASSERT_TRUE(BuildNaturalBoundary(face, 7));
      EXPECT_EQ(body.solid.CountVertices(), row.vertices);
      EXPECT_EQ(body.solid.CountEdges(), row.edges);
      EXPECT_EQ(body.solid.Edges().Last()->sourceIds.GetId(0),
                (CDtkTools_Ref::Id{7, 11 + row.edges}));
      EXPECT_EQ(face.Shell()->IsClosed(), row.closed);
      LinkCornersInOnePlace(body.solid);
      EXPECT_EQ(FirstFault(body.solid), "");
    }
  }
}

TEST(NaturalBoundary, EveryOrderOfLinesHasAllFourSides) {
  const auto patch = WavyPatch(5, 0.3);
  const auto middles = [&](BoxLines order) {
    std::vector<Dtk_2dpnt> points;
    for (const auto& line : CDtkTopo_MakeParamBoxLines(*patch, order))
      points.push_back(line->StartPoint().ScaleAbout(line->EndPoint(), 0.5));
    return points;
  };
  const auto rises = [](const auto& line) {
    const Dtk_2ddir way = line->EndPoint() - line->StartPoint();
    return way.x + way.y > 0;
  };
  for (const BoxLines order : {BoxLines::kAwayFromBottom, BoxLines::kFromTop,
                               BoxLines::kRisingFromLeft, BoxLines::kRisingFromBottom}) {
    EXPECT_TRUE(std::ranges::is_permutation(middles(order), middles(BoxLines::kCounterClockwise)));
    EXPECT_EQ(std::ranges::all_of(CDtkTopo_MakeParamBoxLines(*patch, order), rises),
              order >= BoxLines::kRisingFromLeft);
  }
}

TEST(NaturalBoundary, NeedsASolidAndEnds) {
  SolidBuilder body;
  CDtkTopo_Face loose(body.model, NurbsBall(1));
  EXPECT_FALSE(BuildNaturalBoundary(loose));
  EXPECT_FALSE(BuildNaturalBoundary(body.Face(std::make_shared<CDtk3d_Cylinder>(5, kWorld), {})));
  EXPECT_EQ(body.solid.CountVertices(), 0);
}

}  // namespace

#include "sources/util/mesh/Dtk_TriangulationGraph.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <set>

#include "sources/util/mesh/PolygonTriangulation.h"
#include "tests/sources/util/mesh/PolygonShapes.h"

namespace {

constexpr uint32_t kNone = Dtk_TriangulationGraph::kNone;

double Area(const Dtk_TriangulationGraph& graph) {
  double area = 0;
  for (const auto& [points, edges] : graph.GetTriangles()) {
    Loop corners;
    for (const uint32_t point : points) corners.push_back(graph.GetPoints()[point].position);
    const double part = AreaVector(corners).DotProduct(graph.GetNormal());
    EXPECT_GT(part, 0);
    area += part;
  }
  return area;
}

// The edges round some triangles that hang together, in order.
std::vector<uint32_t> RandomChain(const Dtk_TriangulationGraph& graph, size_t length,
                                  std::mt19937& random) {
  const auto& first = graph.GetTriangles()[random() % graph.GetTriangles().size()];
  std::vector<uint32_t> chain(first.edges.begin(), first.edges.end());
  std::set<uint32_t> points(first.points.begin(), first.points.end());
  for (int attempt = 0; attempt < 1000 && chain.size() < length; ++attempt) {
    const size_t place = random() % chain.size();
    for (const uint32_t number : graph.GetEdges()[chain[place]].triangles) {
      if (number == kNone) continue;
      const Dtk_TriangulationTriangle& triangle = graph.GetTriangles()[number];
      const auto apex = std::ranges::find_if(
          triangle.points, [&](uint32_t point) { return !points.contains(point); });
      if (apex == triangle.points.end()) continue;
      // The way round the new corner takes the place of the edge.
      const uint32_t before = chain[(place + chain.size() - 1) % chain.size()];
      const Dtk_TriangulationEdge &edge = graph.GetEdges()[chain[place]],
                                  &previous = graph.GetEdges()[before];
      const bool isForward = edge.start == previous.start || edge.start == previous.end;
      const uint32_t from = isForward ? edge.start : edge.end;
      const uint32_t to = isForward ? edge.end : edge.start;
      chain[place] = graph.FindEdge(from, *apex);
      chain.insert(chain.begin() + place + 1, graph.FindEdge(*apex, to));
      points.insert(*apex);
      break;
    }
  }
  if (random() % 2 == 0) std::ranges::reverse(chain);
  return chain;
}

TEST(TriangulationGraph, ACavityIsFilledAgain) {
  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    SCOPED_TRACE(round);
    const Placement placement = Placement::Random(1, random);
    const std::vector<Loop> loops{Star(60, random), Circle(0, 0, 0.04, 12)};
    const Dtk_TriangulationGraph graph = TriangulateLoops(placement.Move(loops));
    const std::vector<uint32_t> chain = RandomChain(graph, 3 + random() % 40, random);
    const Dtk_TriangulationGraph filled = Pdtk_RetriangulateCavity(chain, graph);
    EXPECT_NEAR(Area(filled), Area(graph), 1e-9);
    EXPECT_EQ(filled.GetTriangles().size(), graph.GetTriangles().size());
    EXPECT_EQ(filled.GetPoints().size(), graph.GetPoints().size());
    for (const Dtk_TriangulationEdge& edge : graph.GetEdges()) {
      if (edge.loop == 0) continue;
      const uint32_t kept = filled.FindEdge(edge.start, edge.end);
      ASSERT_NE(kept, kNone);
      EXPECT_EQ(filled.GetEdges()[kept].loop, edge.loop);
    }
  }
}

TEST(TriangulationGraph, TakesOutWhatLiesInTheCavity) {
  const Dtk_TriangulationGraph graph =
      TriangulateLoops({{Rectangle(0, 0, 3, 3), Rectangle(1, 1, 1, 1)}});
  std::vector<uint32_t> outline;
  for (uint32_t corner = 0; corner < 4; ++corner) {
    const auto place = [&](uint32_t number) {
      return static_cast<uint32_t>(
          std::ranges::find(graph.GetPoints(), number, &Dtk_TriangulationPoint::corner) -
          graph.GetPoints().begin());
    };
    outline.push_back(graph.FindEdge(place(corner), place((corner + 1) % 4)));
  }
  EXPECT_EQ(Pdtk_RetriangulateCavity(outline, graph).GetTriangles().size(), 2u);
  outline.pop_back();  // now it is open
  EXPECT_EQ(Pdtk_RetriangulateCavity(outline, graph).GetTriangles().size(), 8u);
}

double ShortestByTrial(const Dtk_WeightedGraph& graph, uint32_t from, uint32_t to,
                       std::set<uint32_t> passed = {}) {
  if (from == to) return 0;
  passed.insert(from);
  double shortest = std::numeric_limits<double>::infinity();
  for (const auto& [node, weight] : graph[from])
    if (!passed.contains(node))
      shortest = std::min(shortest, weight + ShortestByTrial(graph, node, to, passed));
  return shortest;
}

TEST(TriangulationGraph, ShortestPathsAreShortest) {
  std::mt19937 random(2);
  for (int round = 0; round < 200; ++round) {
    Dtk_WeightedGraph graph(2 + random() % 6);
    const auto count = static_cast<uint32_t>(graph.size());
    for (uint32_t node = 0; node < count; ++node)
      for (uint32_t to = 0; to < count; ++to)
        if (random() % 3 == 0) graph[node].push_back({to, double(random() % 10)});
    const auto [distances, predecessors] = Pdtk_ShortestPaths(0, graph);
    for (uint32_t node = 0; node < count; ++node) {
      EXPECT_EQ(distances[node], ShortestByTrial(graph, 0, node));
      const std::vector<uint32_t> path = Pdtk_PathFromPredecessors(node, predecessors);
      EXPECT_EQ(path.back() == 0, std::isfinite(distances[node]));
    }
  }
}

TEST(TriangulationGraph, EdgePathsGoRoundWhatIsBlocked) {
  const Dtk_TriangulationGraph graph = TriangulateLoops({{Rectangle(0, 0, 2, 1)}});
  const auto& [points, edges] = graph.GetTriangles()[0];
  // Nodes 0 to 2 stand for the first triangle's corners.
  Dtk_WeightedGraph weights{{{1, 1}, {2, 1}}, {}, {{1, 1}}};
  EXPECT_EQ(Pdtk_FindShortestEdgePath(weights, 4, graph, points), (std::vector{4u, edges[0]}));
  Pdtk_BlockPath(weights, std::vector{0u, 1u});
  EXPECT_EQ(Pdtk_FindShortestEdgePath(weights, 4, graph, points),
            (std::vector{4u, edges[2], edges[1]}));
  weights = {{{2, 1}}, {}, {}};
  EXPECT_TRUE(Pdtk_FindShortestEdgePath(weights, 4, graph, points).empty());
}

TEST(TriangulationGraph, ListsOfNumbers) {
  const std::vector<uint32_t> list{5, 7, 7};
  EXPECT_EQ(Pdtk_FindInIndexList(list, 7), 1);
  EXPECT_EQ(Pdtk_FindInIndexList({}, 7), -1);
  EXPECT_TRUE(Pdtk_IndexListLacks(list, 6));
  EXPECT_FALSE(Pdtk_IndexListsEqual(list, std::vector{5u, 7u}));
}

}  // namespace

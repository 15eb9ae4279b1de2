/*
 * Checks TriangulateLoops, which cuts a polygon, given as an outline followed by holes, into
 * triangles. Most shapes are moved into random planes, triangulated, and the resulting graph is
 * judged by its total area, the sense of its triangles, its border edges and the points it had to
 * add. Other tests take loops that cross or have no area, compare random loops with a winding
 * count, and look at the angles of the triangles and the running time. Fixed seeds repeat the same
 * random numbers in each run.
 */
#include "sources/util/mesh/PolygonTriangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <limits>
#include <set>

#include "tests/sources/util/mesh/PolygonShapes.h"

namespace {

constexpr double kPi = std::numbers::pi;

Loop CornersOf(const Dtk_TriangulationTriangle& triangle, const Dtk_TriangulationGraph& graph) {
  Loop corners;
  for (const uint32_t point : triangle.points) corners.push_back(graph.GetPoints()[point].position);
  return corners;
}

// A point that comes from the input keeps the number of its corner; kNone marks one made where
// edges cross.
size_t CountAddedPoints(const Dtk_TriangulationGraph& graph) {
  return std::ranges::count(graph.GetPoints(), Dtk_TriangulationGraph::kNone,
                            &Dtk_TriangulationPoint::corner);
}

// Every triangle turns about the normal, and two that share an edge run along it in opposite
// directions. The answer is how many edges belong to one triangle only.
size_t CheckTriangles(const Dtk_TriangulationGraph& graph, const Dtk_dir& normal, double area) {
  double sum = 0;
  std::set<std::pair<uint32_t, uint32_t>> sides;
  for (const Dtk_TriangulationTriangle& triangle : graph.GetTriangles()) {
    const double part = AreaVector(CornersOf(triangle, graph)).DotProduct(normal);
    EXPECT_GT(part, 0);
    sum += part;
    // Edges are kept with their direction, so emplace fails when two triangles run along one the
    // same way, as they do when they overlap or one is turned over.
    for (int i = 0; i < 3; ++i)
      EXPECT_TRUE(sides.emplace(triangle.points[i], triangle.points[(i + 1) % 3]).second);
  }
  EXPECT_NEAR(sum, area, 1e-9 * area);
  return std::ranges::count_if(sides, [&](const auto& side) {
    return !sides.contains({side.second, side.first});
  });
}

struct Shape {
  const char* name;
  // The first loop is the outline, the others are holes whichever way they turn. The area is that
  // before placing and scaling.
  std::vector<Loop> loops;
  double area;
};

std::vector<Shape> SimpleShapes() {
  std::vector<Loop> plate{Rectangle(0, 0, 9, 5)};
  for (int i = 0; i < 8; ++i) plate.push_back(Circle(1.5 + i % 4 * 2, 1.5 + i / 4 * 2, 0.8, 48));
  // A hole with 48 corners covers 48 / 2 * 0.8 * 0.8 * sin(2 * pi / 48), about 2.005, so the plate
  // keeps about 28.96 of its 45.
  const double hole = 24 * 0.64 * std::sin(2 * kPi / 48);
  return {
      {"L", {{{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}}, 3},
      {"U", {{{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}}}, 7},
      {"comb", {Comb(10)}, 59},
      {"dart", {{{0, 0}, {2, 1}, {0, 2}, {1, 1}}}, 1},
      {"corners on straight edges", {{{0, 0}, {1, 0}, {3, 0}, {3, 1}, {3, 3}, {1, 1}}}, 4.5},
      {"plate with round holes", plate, 45 - 8 * hole},
      {"long plate", {Rectangle(0, 0, 1000, 2), Rectangle(500, 0.5, 1, 1)}, 1999},
      {"hole that runs as the outline", {Circle(0, 0, 2, 4), Circle(0, 0, 1, 4)}, 6},
      {"hole in a corner", {Rectangle(0, 0, 3, 3), {{0, 0}, {1, 2}, {2, 1}}}, 7.5},
      {"holes that share a corner",
       {Rectangle(0, 0, 5, 5), {{1, 1}, {2, 1}, {2, 2}}, {{2, 2}, {3, 2}, {3, 4}}},
       23.5},
  };
}

TEST(PolygonTriangulation, CoversThePolygonWithItsOwnCorners) {
  std::mt19937 random(1);
  for (const Shape& shape : SimpleShapes())
    for (const double size : {0.001, 1.0, 100000.0})
      for (int plane = 0; plane < 20; ++plane) {
        SCOPED_TRACE(testing::Message() << shape.name << ", size " << size << ", plane " << plane);
        const Placement placement = Placement::Random(size, random);
        const Dtk_TriangulationGraph graph = TriangulateLoops(placement.Move(shape.loops));
        size_t edges = 0;
        for (const Loop& loop : shape.loops) edges += loop.size();
        // Each input edge must border one triangle and no other edge may, so the count equals that
        // of the corners.
        EXPECT_EQ(CheckTriangles(graph, placement.Normal(), shape.area * size * size), edges);
        EXPECT_EQ(CountAddedPoints(graph), 0u);
      }
}

TEST(PolygonTriangulation, Stars) {
  std::mt19937 random(2);
  for (int i = 0; i < 1000; ++i) {
    SCOPED_TRACE(i);
    const Loop star = Star(80, random);
    const double size = std::pow(10, std::uniform_real_distribution(-3.0, 5.0)(random));
    const Placement placement = Placement::Random(size, random);
    const Dtk_TriangulationGraph graph = TriangulateLoops(placement.Move({star}));
    const double area = AreaVector(star).Norm() * size * size;
    EXPECT_EQ(CheckTriangles(graph, placement.Normal(), area), 80u);
    // A loop of n corners without holes gives n - 2 triangles.
    EXPECT_EQ(graph.GetTriangles().size(), 78u);
  }
}

// A corner in the middle of an edge splits it, also where rounding puts it beside the edge.
TEST(PolygonTriangulation, LoopsTouchAlongEdges) {
  const Shape shapes[] = {
      {"hole's corner on an edge", {Rectangle(0, 0, 3, 3), {{1, 0}, {2, 1}, {0.5, 1}}}, 8.25},
      {"hole's edge on an edge", {Rectangle(0, 0, 3, 3), Rectangle(1, 0, 1, 1)}, 8},
      {"holes side by side",
       {Rectangle(0, 0, 5, 5), Rectangle(1, 1, 1, 2), Rectangle(2, 2, 1, 2)},
       21},
      {"hole as wide as the outline", {Rectangle(0, 0, 3, 3), Rectangle(0, 1, 3, 1)}, 6},
      {"outline that goes to its hole and back",
       {{{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {1, 1}}},
       8},
  };
  std::mt19937 random(3);
  for (const Shape& shape : shapes)
    for (int plane = 0; plane < 100; ++plane) {
      SCOPED_TRACE(testing::Message() << shape.name << ", plane " << plane);
      const Placement placement = Placement::Random(1, random);
      const Dtk_TriangulationGraph graph = TriangulateLoops(placement.Move(shape.loops));
      // The number of border edges is not compared, because touching splits them: the first shape
      // has 4 + 3 corners but 5 + 3 border edges.
      CheckTriangles(graph, placement.Normal(), shape.area);
      EXPECT_EQ(CountAddedPoints(graph), 0u);
    }
}

TEST(PolygonTriangulation, CrossingsBecomePoints) {
  // In the eight, y = x meets y = 1 - x / 3 at 0.75, and its halves have the areas 1 * 0.75 / 2
  // and 3 * 2.25 / 2. The overlapping holes take 4 + 4 - 1 from 25, which leaves 18.
  const struct {
    Shape shape;
    Loop added;
  } cases[] = {
      {{"uneven eight", {{{0, 0}, {3, 3}, {3, 0}, {0, 1}}}, 0.375 + 3.375}, {{0.75, 0.75}}},
      {{"hole beyond the outline", {Rectangle(0, 0, 3, 3), Rectangle(2, 1, 2, 1)}, 8},
       {{3, 1}, {3, 2}}},
      {{"holes that overlap",
        {Rectangle(0, 0, 5, 5), Rectangle(1, 1, 2, 2), Rectangle(2, 2, 2, 2)},
        18},
       {{2, 3}, {3, 2}}},
  };
  for (const auto& [shape, expected] : cases) {
    SCOPED_TRACE(shape.name);
    const Dtk_TriangulationGraph graph = TriangulateLoops(shape.loops);
    double area = 0;
    for (const auto& triangle : graph.GetTriangles())
      area += AreaVector(CornersOf(triangle, graph)).Norm();
    EXPECT_NEAR(area, shape.area, 1e-8);
    ASSERT_EQ(CountAddedPoints(graph), expected.size());
    for (const Dtk_pnt& p : expected)
      EXPECT_TRUE(std::ranges::any_of(graph.GetPoints(), [&](const Dtk_TriangulationPoint& point) {
        return point.corner == Dtk_TriangulationGraph::kNone && point.position == p;
      }));
  }
}

// Counts how often the loop winds about p in the XY plane, by the edges that cross a ray from p
// towards +x. An upward edge with p on its left adds 1, a downward one with p on its right takes 1
// away. For p in a counter-clockwise square only the right side counts, giving 1.
int CountTurns(const Loop& loop, const Dtk_pnt& p) {
  int turns = 0;
  for (size_t i = 0; i < loop.size(); ++i) {
    const Dtk_pnt &a = loop[i], &b = loop[(i + 1) % loop.size()];
    // A corner at the height of p counts as below it, so a loop that passes the ray there is
    // counted once and not twice.
    if ((a.y <= p.y) == (b.y <= p.y)) continue;
    const bool isLeft = (b - a).CrossProduct(p - a).z > 0;
    if (isLeft == (a.y <= p.y)) turns += isLeft ? 1 : -1;
  }
  return turns;
}

// Loops that cross, touch and double back at random; some a little beside each other.
TEST(PolygonTriangulation, AnyLoopsAreCoveredOnceInsideOnly) {
  std::mt19937 random(4);
  std::uniform_real_distribution<> noise(-1e-8, 1e-8), inside(0, 5);
  for (int round = 0; round < 1500; ++round) {
    std::vector<Loop> loops(1 + random() % 3);
    for (Loop& loop : loops)
      for (int corners = 3 + random() % 10; corners > 0; --corners) {
        loop.push_back({double(random() % 6), double(random() % 6)});
        if (round % 2 == 1) loop.back() += Dtk_dir(noise(random), noise(random), 0);
      }
    // An outline with hardly any area gives no reliable plane.
    if (AreaVector(loops[0]).Norm() < 1e-3) continue;
    const Dtk_TriangulationGraph graph = TriangulateLoops(loops);
    for (int i = 0; i < 20; ++i) {
      const Dtk_pnt p{inside(random), inside(random)};
      const auto isAround = [&](const Loop& loop) { return CountTurns(loop, p) != 0; };
      // The outline is among the loops counted, so 1 means that p is in the outline and in no
      // hole. Winding either way, or more than once, is inside.
      const bool isInside = isAround(loops[0]) && std::ranges::count_if(loops, isAround) == 1;
      const auto covering = std::ranges::count_if(
          graph.GetTriangles(), [&](const auto& t) { return isAround(CornersOf(t, graph)); });
      EXPECT_EQ(covering, isInside ? 1 : 0) << round << ": " << p;
    }
  }
}

TEST(PolygonTriangulation, NoAreaNoTriangles) {
  const double nan = std::nan("");
  // One not-a-number in a hole empties the whole result, and so does a hole that covers the
  // outline.
  const std::vector<Loop> cases[] = {
      {},
      {{}},
      {{{1, 1}}},
      {{{0, 0}, {1, 1}, {2, 2}}},
      {{{0, 0}, {1, 1}, {1, 0}, {0, 1}}},  // an even eight lies in no plane
      {{{0, 0}, {1, 0}, {nan, 1}}},
      {Rectangle(0, 0, 1, 1), {{0, 0}, {1e300, 0}, {nan, 1}}},
      {Rectangle(0, 0, 1, 1), Rectangle(-1, -1, 3, 3)},
  };
  for (const std::vector<Loop>& loops : cases)
    EXPECT_TRUE(TriangulateLoops(loops).GetTriangles().empty()) << &loops - cases;
}

// The opposite angles of two neighbours add up to no more than half a turn.
TEST(PolygonTriangulation, TrianglesAreNoThinnerThanTheyMustBe) {
  std::mt19937 random(5);
  const Dtk_TriangulationGraph graph = TriangulateLoops({{Star(2000, random)}});
  for (const Dtk_TriangulationEdge& edge : graph.GetEdges()) {
    // Edges of the loops have to stay, whatever the angles. The others need a triangle on both
    // sides, since both are looked up below.
    if (edge.loop != 0) continue;
    double angles = 0;
    for (const uint32_t triangle : edge.triangles)
      for (const uint32_t point : graph.GetTriangles()[triangle].points) {
        if (point == edge.start || point == edge.end) continue;
        const Dtk_pnt& apex = graph.GetPoints()[point].position;
        const Dtk_dir u = graph.GetPoints()[edge.start].position - apex;
        const Dtk_dir w = graph.GetPoints()[edge.end].position - apex;
        // Unlike acos, atan2 keeps its precision for angles close to 0 and pi. A sum above pi
        // would mean that the other diagonal of the two triangles suits them better; in a square
        // both give just pi, hence the <= and the margin.
        angles += std::atan2(u.CrossProduct(w).Norm(), u.DotProduct(w));
      }
    EXPECT_LE(angles, kPi + 1e-6);
  }
}

// The least processor time of several runs.
std::clock_t TimeOfComb(int teeth) {
  std::clock_t best = std::numeric_limits<std::clock_t>::max();
  // Other load can make a run longer but hardly shorter, so the least of three is the steadiest
  // measure.
  for (int round = 0; round < 3; ++round) {
    const std::clock_t start = std::clock();
    // The comb has 4 * teeth + 2 corners, and the triangles are two fewer.
    EXPECT_EQ(TriangulateLoops({{Comb(teeth)}}).GetTriangles().size(), 4u * teeth);
    best = std::min(best, std::clock() - start);
  }
  return best;
}

TEST(PolygonTriangulation, TimeGrowsInStepWithTheCorners) {
  // For 20 times the teeth the limit is 200 times the time, which leaves room for noise above
  // growth in step, 20, and stays below growth by the square, 400.
  EXPECT_LT(TimeOfComb(4000), 20 * 10 * TimeOfComb(200));  // all pairs of edges: 20 * 20
}

}  // namespace

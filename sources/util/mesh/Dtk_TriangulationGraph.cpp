/*
 * Keeps triangles, their shared edges and their points in numbered lists, rebuilds part of such a
 * mesh, and searches weighted graphs for shortest paths. Adding a triangle creates or joins its
 * edges through a map keyed by the pair of end points, and lookups by two points go through the
 * same map. Records are only ever appended, so refilling a cavity builds a new graph: it follows
 * the chain, floods the triangles within, copies the others, and adds a fresh triangulation of the
 * gap. A path search yields predecessors, which are followed back from the goal, reversed and
 * translated into edges of the mesh. Blocking raises weights in the weighted graph and so steers
 * later searches.
 */
#include "sources/util/mesh/Dtk_TriangulationGraph.h"

#include <algorithm>
#include <limits>
#include <set>

#include "sources/util/mesh/PolygonTriangulation.h"

namespace {

constexpr uint32_t kNone = Dtk_TriangulationGraph::kNone;

// The lower number takes the upper 32 bits, so both directions share one key: (7, 3) and (3, 7)
// both give 3 << 32 | 7.
uint64_t PairKey(uint32_t a, uint32_t b) { return uint64_t{std::min(a, b)} << 32 | std::max(a, b); }

// The points along a closed chain of edges, counter-clockwise. Empty when it isn't closed.
std::vector<uint32_t> FollowChain(std::span<const uint32_t> chain,
                                  const Dtk_TriangulationGraph& graph) {
  const auto& edges = graph.GetEdges();
  if (chain.empty() || std::ranges::any_of(chain, [&](uint32_t e) { return e >= edges.size(); }))
    return {};
  const Dtk_TriangulationEdge &first = edges[chain.front()], &last = edges[chain.back()];
  // In a closed chain the first edge meets the last one where the way begins. For edges 1-2, 2-3
  // and 3-1 that is 1, the start of the first; were the first stored as 2-1, the way would begin
  // at its end. The points then run 1, 2, 3, 1.
  const bool isForward = first.start == last.start || first.start == last.end;
  std::vector<uint32_t> points{isForward ? first.start : first.end};
  std::vector<Dtk_pnt> positions;
  for (const uint32_t number : chain) {
    const Dtk_TriangulationEdge& edge = edges[number];
    // Each edge has to continue from the point reached so far, in either direction; a gap makes
    // the whole chain count as not closed.
    if (points.back() != edge.start && points.back() != edge.end) return {};
    positions.push_back(graph.GetPoints()[points.back()].position);
    points.push_back(points.back() == edge.start ? edge.end : edge.start);
  }
  if (points.back() != points.front()) return {};
  points.pop_back();
  // An area vector against the normal means a clockwise way. FindEnclosed needs the
  // counter-clockwise one, since it starts from the triangles on the left.
  if (AreaVector(positions).DotProduct(graph.GetNormal()) < 0) std::ranges::reverse(points);
  return points;
}

// Which triangles lie to the left of the closed way through these points.
std::vector<bool> FindEnclosed(const std::vector<uint32_t>& points,
                               const Dtk_TriangulationGraph& graph) {
  // Floods from the triangles to the left of the way and doesn't pass its edges. Consecutive
  // points come from edges of the chain, so FindEdge finds each of them.
  std::vector<bool> isEnclosed(graph.GetTriangles().size()), isOnWay(graph.GetEdges().size());
  std::vector<uint32_t> open;
  for (size_t i = 0; i < points.size(); ++i) {
    const uint32_t number = graph.FindEdge(points[i], points[(i + 1) % points.size()]);
    const Dtk_TriangulationEdge& edge = graph.GetEdges()[number];
    isOnWay[number] = true;
    // The first place holds the triangle to the left of start to end; where the way runs from end
    // to start, its left is the second place.
    open.push_back(edge.triangles[edge.start == points[i] ? 0 : 1]);
  }
  while (!open.empty()) {
    const uint32_t triangle = open.back();
    open.pop_back();
    // kNone turns up where an edge has no triangle on that side. The test for enclosed ones ends
    // the flood, as each edge also leads back to the triangle it was reached from.
    if (triangle == kNone || isEnclosed[triangle]) continue;
    isEnclosed[triangle] = true;
    for (const uint32_t edge : graph.GetTriangles()[triangle].edges)
      if (!isOnWay[edge])
        for (const uint32_t neighbour : graph.GetEdges()[edge].triangles) open.push_back(neighbour);
  }
  return isEnclosed;
}

}  // namespace

uint32_t Dtk_TriangulationGraph::AddPoint(const Dtk_TriangulationPoint& point) {
  m_points.push_back(point);
  return static_cast<uint32_t>(m_points.size() - 1);
}

// The triangle's number is taken before it is stored, because its edges record it as their
// neighbour. The points must run counter-clockwise, or the edges would confuse left and right.
void Dtk_TriangulationGraph::AddTriangle(const std::array<uint32_t, 3>& points) {
  const auto number = static_cast<uint32_t>(m_triangles.size());
  const auto [a, b, c] = points;
  m_triangles.push_back(
      {points, {JoinEdge(a, b, number), JoinEdge(b, c, number), JoinEdge(c, a, number)}});
}

uint32_t Dtk_TriangulationGraph::FindEdge(uint32_t a, uint32_t b) const {
  const auto edge = m_edgeOfPoints.find(PairKey(a, b));
  return edge == m_edgeOfPoints.end() ? kNone : edge->second;
}

// The first triangle to name an edge sets its direction and lies to its left. After {0,1,2}, edge
// 1-2 starts at 1; {2,1,3} then passes it from 2 to 1 and takes the right. A further triangle on
// the same side would replace the earlier one.
uint32_t Dtk_TriangulationGraph::JoinEdge(uint32_t from, uint32_t to, uint32_t triangle) {
  const auto number = static_cast<uint32_t>(m_edges.size());
  const auto [entry, isNew] = m_edgeOfPoints.try_emplace(PairKey(from, to), number);
  if (isNew) m_edges.push_back({from, to, 0, {kNone, kNone}});
  Dtk_TriangulationEdge& edge = m_edges[entry->second];
  edge.triangles[edge.start == from ? 0 : 1] = triangle;
  return entry->second;
}

Dtk_TriangulationGraph Pdtk_RetriangulateCavity(std::span<const uint32_t> chain,
                                                const Dtk_TriangulationGraph& graph) {
  const std::vector<uint32_t> points = FollowChain(chain, graph);
  if (points.empty()) return graph;
  const std::vector<bool> isEnclosed = FindEnclosed(points, graph);
  // All points are copied in order, even those that lose their triangles, so that point numbers
  // stay valid in the result.
  Dtk_TriangulationGraph result(graph.GetNormal());
  for (const Dtk_TriangulationPoint& point : graph.GetPoints()) result.AddPoint(point);
  for (size_t i = 0; i < isEnclosed.size(); ++i)
    if (!isEnclosed[i]) result.AddTriangle(graph.GetTriangles()[i].points);

  std::vector<Dtk_pnt> positions;
  for (const uint32_t point : points) positions.push_back(graph.GetPoints()[point].position);
  // The chain's points form the only loop, so a corner number of the filling is an index into
  // `points`. With points {8, 5, 9}, corner 1 becomes point 5; a point without a corner is added
  // as a new one.
  const Dtk_TriangulationGraph filling = TriangulateLoops({{positions}});
  std::vector<uint32_t> numbers;
  for (const Dtk_TriangulationPoint& point : filling.GetPoints())
    numbers.push_back(point.corner != kNone ? points[point.corner] : result.AddPoint(point));
  for (const Dtk_TriangulationTriangle& triangle : filling.GetTriangles()) {
    const auto [a, b, c] = triangle.points;
    result.AddTriangle({numbers[a], numbers[b], numbers[c]});
  }

  // Edges made by AddTriangle start with loop 0, so the old loop numbers are carried over by end
  // points. Edges that vanished are skipped, and new ones within the cavity stay at 0.
  for (const Dtk_TriangulationEdge& edge : graph.GetEdges())
    if (const uint32_t kept = result.FindEdge(edge.start, edge.end); kept != kNone)
      result.SetLoop(kept, edge.loop);
  return result;
}

// --- Shortest paths ---

Dtk_ShortestPaths Pdtk_ShortestPaths(uint32_t source, const Dtk_WeightedGraph& graph) {
  // Dijkstra's method, with an ordered set as the queue that holds at most one entry for a node.
  // With weights of at least 0 a node is final once it is taken out. A source outside the graph
  // leaves all distances infinite.
  Dtk_ShortestPaths paths{
      std::vector<double>(graph.size(), std::numeric_limits<double>::infinity()),
      std::vector<uint32_t>(graph.size(), kNone)};
  if (source >= graph.size()) return paths;
  paths.distances[source] = 0;
  std::set<std::pair<double, uint32_t>> frontier{{0, source}};
  while (!frontier.empty()) {
    const auto [distance, node] = frontier.extract(frontier.begin()).value();
    for (const auto& [neighbour, weight] : graph[node]) {
      double& known = paths.distances[neighbour];
      // An equally long way doesn't replace the one found first. With weights 5 for 0-1, 1 for 0-2
      // and 2 for 2-1, node 1 first gets 5 and then 3 by way of node 2.
      if (distance + weight >= known) continue;
      // The entry is found by its old distance, so it must go before `known` changes. For a node
      // reached for the first time there is nothing to erase.
      frontier.erase({known, neighbour});
      known = distance + weight;
      paths.predecessors[neighbour] = node;
      frontier.insert({known, neighbour});
    }
  }
  return paths;
}

// Includes both the node and the source. A node that no path reaches has no predecessor and yields
// itself alone; kNone yields an empty list.
std::vector<uint32_t> Pdtk_PathFromPredecessors(uint32_t node,
                                                std::span<const uint32_t> predecessors) {
  std::vector<uint32_t> path;
  for (; node != kNone; node = predecessors[node]) path.push_back(node);
  return path;
}

std::vector<uint32_t> Pdtk_FindShortestEdgePath(const Dtk_WeightedGraph& weights,
                                                uint32_t startEdge,
                                                const Dtk_TriangulationGraph& graph,
                                                std::span<const uint32_t> pointOfNode) {
  if (weights.size() < 2) return {};
  std::vector<uint32_t> nodes =
      Pdtk_PathFromPredecessors(1, Pdtk_ShortestPaths(0, weights).predecessors);
  // A single node means that node 1 was not reached.
  if (nodes.size() < 2) return {};
  std::ranges::reverse(nodes);
  std::vector<uint32_t> edges{startEdge};
  // Each step is looked up by the points of its two nodes, so pointOfNode needs an entry for every
  // node on the path. Nodes 0, 4, 1 at points 10, 12, 15 ask for the edges 10-12 and 12-15.
  for (size_t i = 1; i < nodes.size(); ++i) {
    const uint32_t edge = graph.FindEdge(pointOfNode[nodes[i - 1]], pointOfNode[nodes[i]]);
    if (edge != kNone) edges.push_back(edge);
  }
  return edges;
}

void Pdtk_BlockPath(Dtk_WeightedGraph& graph, std::span<const uint32_t> path) {
  for (size_t i = 0; i < path.size(); ++i)
    Pdtk_BlockEdge(graph, path[i], path[(i + 1) % path.size()]);
}

// Changes only the direction given; the way back keeps its weight. The entry stays in the list
// with a finite weight, so a search still takes it when no other way exists. `from` must be a node
// of the graph.
void Pdtk_BlockEdge(Dtk_WeightedGraph& graph, uint32_t from, uint32_t to) {
  for (Dtk_WeightedNeighbour& neighbour : graph[from])
    if (neighbour.node == to) neighbour.weight = kBlockedWeight;
}

// --- Lists of numbers ---

bool Pdtk_IndexListsEqual(std::span<const uint32_t> a, std::span<const uint32_t> b) {
  // Order counts: lists with the same numbers in another order differ.
  return std::ranges::equal(a, b);
}

// Answers the first place where the value occurs more than once.
int32_t Pdtk_FindInIndexList(std::span<const uint32_t> list, uint32_t value) {
  const auto place = std::ranges::find(list, value);
  return place == list.end() ? -1 : static_cast<int32_t>(place - list.begin());
}

bool Pdtk_IndexListLacks(std::span<const uint32_t> list, uint32_t value) {
  return Pdtk_FindInIndexList(list, value) < 0;
}

#include "sources/util/mesh/GridTriangulation.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "sources/util/mesh/ConstrainedDelaunay.h"
#include "sources/util/mesh/MeshRecords.h"
#include "sources/util/mesh/PolygonTriangulation.h"

namespace {

using Graph = Dtk_PolygonTriangulator;
using Edge = Graph::Edge;
constexpr int kNone = Graph::kNone;

constexpr double kSameCorner = 0.001;  // in each coordinate
constexpr double kCloseCorner = 1e-4;  // of the outline's diagonal
constexpr double kFacesUp = 0.001;     // how far the normal's z is from 1 when x and y will do
constexpr double kBetweenEnds = 1e-8;  // the detour by way of a node that lies on an edge
constexpr double kFarthest = 100'000;  // from the origin: the Delaunay grid holds no more

// --- The loops in their plane ---

struct Corner {
  Dtk_pnt place;  // z: its height above the plane
  uint32_t vertex;
};
using Loop = std::vector<Corner>;

// Without a last corner that repeats the first or the one before it. Empty for a line there and
// back.
Loop ReadLoop(const Dtk_IndexTab& vertices, const Dtk_mesh& mesh) {
  Loop loop;
  for (const uint32_t vertex : vertices) loop.push_back({mesh.GetVertex(vertex), vertex});
  const size_t count = loop.size();
  const auto isLast = [&](size_t i) {
    return loop[i].place.IsEqual(loop.back().place, kSameCorner);
  };
  if (count < 2 || (count == 3 && isLast(0))) return {};
  loop.resize(count - isLast(0) - (count > 2 && isLast(count - 2)));
  return loop;
}

void MoveIntoPlane(std::vector<Loop>& loops) {
  std::vector<Dtk_pnt> outline;
  for (const Corner& corner : loops[0]) outline.push_back(corner.place);
  const Dtk_dir z = AreaVector(outline).GetNormalized();
  if (std::abs(z.z - 1) < kFacesUp) return;
  const Dtk_dir y = z.CrossProduct(outline[0] - outline[1]).GetNormalized(), x = y.CrossProduct(z);
  for (Loop& loop : loops)
    for (Corner& corner : loop) {
      const Dtk_dir p(corner.place);
      corner.place = {p.DotProduct(x), p.DotProduct(y), p.DotProduct(z)};
    }
}

bool FitsGrid(const Loop& loop) {
  return std::ranges::all_of(loop, [](const Corner& corner) {
    return std::abs(corner.place.x) < kFarthest && std::abs(corner.place.y) < kFarthest;
  });
}

Dtk_Box FlatBox(const Loop& loop) {
  Dtk_Box box;
  for (const Corner& corner : loop) box.Merge(Dtk_pnt{corner.place.x, corner.place.y, 0});
  return box;
}

Loop WithoutFlatAndCloseCorners(const Loop& loop, double tolerance) {
  Loop kept{loop[0]};
  for (size_t i = 1; i < loop.size(); ++i) {
    const Dtk_pnt &last = kept.back().place, &place = loop[i].place;
    const bool isFlat =
        i + 1 < loop.size() && dtk_ArePointsCollinear(last, place, loop[i + 1].place);
    if (!isFlat && (place - last).Norm() >= tolerance) kept.push_back(loop[i]);
  }
  return kept;
}

// `lowest`: of the outline. Where that is negative, the grid begins there.
void AddLoop(Graph& graph, const Loop& loop, const Dtk_pnt& lowest) {
  const auto onGrid = [](double value, double least) {
    return Dtk_ToTriangulationGrid(value) - Dtk_ToTriangulationGrid(std::min(least, 0.0));
  };
  const auto first = static_cast<int>(graph.GetNodes().size());
  const auto count = static_cast<int>(loop.size());
  for (const auto& [place, vertex] : loop)
    graph.AddNode(
        {onGrid(place.x, lowest.x), onGrid(place.y, lowest.y), static_cast<int32_t>(vertex)});

  const size_t number = graph.GetLoopCount();
  std::vector<int> edges;
  for (int i = 0; i < count; ++i)
    edges.push_back(
        graph.AddEdge(first + i, first + (i + 1) % count, static_cast<int>(number + 1)));
  const double area = graph.AddLoop(std::move(edges));
  if (number == 0 ? area > 0 : area < 0) graph.ReverseLoop(number);
}

// --- Delaunay edges ---

// Pairs of nodes, from left to right and counter-clockwise round each. Of nodes at one place the
// first stands for all.
std::vector<std::pair<int, int>> DelaunayPairs(const std::vector<Dtk_TriangulatorNode>& nodes) {
  std::map<std::pair<int64_t, int64_t>, int> nodeAt;
  for (size_t i = 0; i < nodes.size(); ++i) nodeAt.try_emplace({nodes[i].x, nodes[i].y}, i);
  const int64_t left = std::ranges::min(nodes, {}, &Dtk_TriangulatorNode::x).x;
  const int64_t bottom = std::ranges::min(nodes, {}, &Dtk_TriangulatorNode::y).y;
  constexpr int64_t kSpread = ConstrainedDelaunay::kLeastDistance;
  static_assert(kSpread * 2 * kFarthest * 1024 < ConstrainedDelaunay::kExtent);

  std::vector<GridPoint> sites;
  std::vector<int> nodeOfSite;
  for (const auto& [place, node] : nodeAt) {
    sites.push_back({kSpread * (place.first - left), kSpread * (place.second - bottom)});
    nodeOfSite.push_back(node);
  }
  const ConstrainedDelaunay delaunay(sites);
  std::map<std::pair<uint32_t, double>, uint32_t> around;  // by site and angle
  for (uint32_t half = 0; half < delaunay.GetNumHalfEdges(); ++half) {
    const uint32_t from = delaunay.Origin(half), to = delaunay.Origin(half ^ 1);
    if (from > to || to >= sites.size()) continue;
    around[{from, std::atan2(sites[to].y - sites[from].y, sites[to].x - sites[from].x)}] = to;
  }
  std::vector<std::pair<int, int>> pairs;
  for (const auto& [from, to] : around) pairs.emplace_back(nodeOfSite[from.first], nodeOfSite[to]);
  return pairs;
}

// --- Triangles of edges that stand ---

// One triangle on the edge, with a neighbour at this end.
bool FormTriangleAt(Graph& graph, int edge, size_t end, bool isStrict) {
  const int farNode = graph.GetEdge(edge).ends[1 - end];
  for (const int neighbour : graph.GetEdge(edge).edgesAtEnd[end]) {
    if (!graph.GetEdge(neighbour).IsOpen()) continue;
    const Graph::Edges edges{edge, neighbour, graph.FindOpenEdgeAt(farNode, neighbour, edge)};
    if (edges[2] == kNone || !graph.CanFormTriangle(edges, isStrict)) continue;
    if (end == 1 && graph.IsOutsideBoundary(edges)) continue;
    if (graph.TriangleExists(edge, neighbour)) continue;
    graph.AddTriangle(edges);
    return true;
  }
  return false;
}

// --- Triangles with a new edge ---

bool CloseTriangleAt(Graph& graph, int edge, size_t end) {
  const std::vector<int> neighbours = graph.GetEdge(edge).edgesAtEnd[end];  // the list may grow
  const int node = graph.GetEdge(edge).ends[end];
  return std::ranges::any_of(neighbours, [&](int neighbour) {
    return Pdtk_CloseTriangleAtEdgePair(graph, edge, neighbour, node);
  });
}

void Revive(Graph& graph, int edge) {
  if (!graph.GetEdge(edge).isProcessed) return;
  graph.SetEdgeProcessed(edge, false);
  graph.LinkEdge(edge);
}

}  // namespace

Dtk_PolygonTriangulator TriangulateOnGrid(const Dtk_mesh_face::Loops& loops, const Dtk_mesh& mesh) {
  Graph graph = Pdtk_BuildTriangulationGraph(loops, mesh);
  if (graph.GetSplitPoint(0)) return graph;
  Pdtk_SplitBoundaryEdgesAtPoints(graph);
  Pdtk_FormTrianglesFromEdges(graph, false);
  Pdtk_CompleteTriangulation(graph);
  graph.ClassifyTriangles();
  return graph;
}

Dtk_PolygonTriangulator Pdtk_BuildTriangulationGraph(const Dtk_mesh_face::Loops& source,
                                                     const Dtk_mesh& mesh) {
  std::vector<Loop> loops;
  for (const Dtk_IndexTab& vertices : source) loops.push_back(ReadLoop(vertices, mesh));
  if (loops.empty() || loops[0].size() < 2) return {};
  std::erase_if(loops, [](const Loop& loop) { return loop.empty(); });
  MoveIntoPlane(loops);
  if (!std::ranges::all_of(loops, FitsGrid)) return {};

  const Dtk_Box box = FlatBox(loops[0]);
  const double tolerance = kCloseCorner * (box.max - box.min).Norm();
  for (Loop& loop : loops) loop = WithoutFlatAndCloseCorners(loop, tolerance);
  const Dtk_pnt lowest = FlatBox(loops[0]).min;

  Graph graph;
  std::vector<int> loopStarts;
  for (const Loop& loop : loops) {
    loopStarts.push_back(static_cast<int>(graph.GetNodes().size()));
    AddLoop(graph, loop, lowest);
  }
  Pdtk_AddDelaunayEdges(graph, loopStarts);
  for (size_t hole = 1; hole < loops.size(); ++hole) graph.AddQuadLoopDiagonal(hole);
  return graph;
}

// Between nodes of one loop an edge runs the way of the shorter part of the loop.
void Pdtk_AddDelaunayEdges(Dtk_PolygonTriangulator& graph, const std::vector<int>& loopStarts) {
  const auto nodeCount = static_cast<int>(graph.GetNodes().size());
  if (nodeCount == 0) return;
  for (const auto& [one, other] : DelaunayPairs(graph.GetNodes())) {
    const auto [low, high] = std::minmax(one, other);
    const auto nextLoop = std::ranges::upper_bound(loopStarts, low);
    const int first = nextLoop[-1],
              last = (nextLoop == loopStarts.end() ? nodeCount : *nextLoop) - 1;
    const bool passesStart = high <= last && high - low > (last - first) / 2 + 1;
    graph.InsertEdge(passesStart ? high : low, passesStart ? low : high);
  }
}

void Pdtk_SplitBoundaryEdgesAtPoints(Dtk_PolygonTriangulator& graph) {
  const int edgeCount = std::min(graph.GetLoopEdgeCount(0), graph.GetEdgeCount());
  for (int node = 0; node < std::ssize(graph.GetNodes()); ++node)
    for (int edge = 0; edge < edgeCount; ++edge) {
      if (graph.GetEdge(edge).kind != Edge::kOutline || graph.GetEdge(edge).HasEnd(node)) continue;
      const auto [from, to] = graph.GetEdge(edge).ends;
      const Dtk_pnt a = graph.GetNodePoint(from), b = graph.GetNodePoint(to);
      const Dtk_pnt p = graph.GetNodePoint(node);
      const double detour = (p - a).Norm() + (b - p).Norm() - (b - a).Norm();
      if (std::abs(detour) >= kBetweenEnds || !dtk_ArePointsCollinear(a, b, p)) continue;
      graph.AddEdge(from, node, Edge::kOutline);
      graph.AddEdge(node, to, Edge::kOutline);
      graph.SetEdgeProcessed(edge);
    }
}

void Pdtk_FormTrianglesFromEdges(Dtk_PolygonTriangulator& graph, bool isStrict) {
  graph.LinkLiveEdges();
  for (int edge = 0; edge < graph.GetEdgeCount(); ++edge)
    while (graph.GetEdge(edge).IsOpen())
      if (!FormTriangleAt(graph, edge, 1, isStrict) && !FormTriangleAt(graph, edge, 0, isStrict))
        break;
}

void Pdtk_CompleteTriangulation(Dtk_PolygonTriangulator& graph) {
  for (int edge = graph.NextOpenEdge(0); edge != kNone; edge = graph.NextOpenEdge(edge))
    if (!CloseTriangleAt(graph, edge, 1) && !CloseTriangleAt(graph, edge, 0))
      graph.SetEdgeProcessed(edge);
}

bool Pdtk_CloseTriangleAtEdgePair(Dtk_PolygonTriangulator& graph, int edge, int neighbour,
                                  int node) {
  if (!graph.GetEdge(neighbour).HasFreeSide()) return false;
  const int start = graph.GetEdge(edge).OtherEnd(node),
            end = graph.GetEdge(neighbour).OtherEnd(node);
  int closing = graph.FindEdge(end, start);
  const bool isNew = closing == kNone;
  if (isNew) {
    if (graph.TestSegmentCrossing(end, start, Graph::Crossing::kIsRefused)) return false;
    closing = graph.AddEdge(end, start, Edge::kInner);
  }
  const bool wasProcessed = graph.GetEdge(closing).isProcessed;
  if (!wasProcessed && !graph.GetEdge(closing).HasFreeSide()) return false;
  if (graph.TriangleExists(edge, neighbour)) return false;
  if (!Pdtk_AcceptTriangle(graph, {edge, neighbour, closing}, isNew)) return false;
  if (wasProcessed && graph.GetEdge(edge).kind == Edge::kOutline) return true;
  Revive(graph, neighbour);
  Revive(graph, closing);
  return true;
}

bool Pdtk_AcceptTriangle(Dtk_PolygonTriangulator& graph,
                         const Dtk_PolygonTriangulator::Edges& edges, bool retiresLastEdge) {
  const Graph::Triangle triangle = graph.MakeTriangle(edges);
  if (triangle.classification == Graph::Triangle::Place::kOutside) {
    if (retiresLastEdge) graph.SetEdgeProcessed(edges[2]);
    return false;
  }
  graph.LinkEdge(edges[2]);
  graph.AddTriangleRecord(triangle);
  return true;
}

// --- Split points in space ---

Dtk_pnt NodePosition(const Dtk_PolygonTriangulator& graph, const Dtk_mesh& mesh, int node) {
  const int32_t index = graph.GetNodes()[static_cast<size_t>(node)].meshIndex;
  if (index >= 0) return mesh.GetVertex(static_cast<size_t>(index));
  return Pdtk_GetSteinerPointPosition(graph, mesh, index).value;
}

Dtk_Result<Dtk_pnt> Pdtk_GetSteinerPointPosition(const Dtk_PolygonTriangulator& graph,
                                                 const Dtk_mesh& mesh, int reference) {
  const Dtk_TriangulatorSplitPoint* split = graph.GetSplitPoint(reference);
  if (!split) return {Dtk_Status::kFailed};
  const Dtk_pnt from = NodePosition(graph, mesh, split->from);
  return {dtkNoError, from + split->t * (NodePosition(graph, mesh, split->to) - from)};
}

Dtk_Result<uint32_t> Pdtk_AddSteinerVertex(const Dtk_PolygonTriangulator& graph, Dtk_mesh& mesh,
                                           int reference) {
  const Dtk_Result<Dtk_pnt> position = Pdtk_GetSteinerPointPosition(graph, mesh, reference);
  if (!position) return {position.status};
  return {dtkNoError, mesh.AddVertex({.position = *position})};
}

// The triangles of a polygon with their common edges and points, and tools that work on them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

struct Dtk_TriangulationPoint {
  Dtk_pnt position;
  uint32_t corner = 0;  // its number among all corners of the loops; kNone where two loops cross
};

struct Dtk_TriangulationEdge {
  uint32_t start = 0, end = 0;
  uint32_t loop = 0;                  // 0 inside the polygon, 1 on the outline, from 2 on for holes
  std::array<uint32_t, 2> triangles;  // to the left and to the right, kNone without one
};

struct Dtk_TriangulationTriangle {
  std::array<uint32_t, 3> points;  // counter-clockwise about the graph's normal
  std::array<uint32_t, 3> edges;   // from each point to the next
};

class Dtk_TriangulationGraph {
 public:
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  explicit Dtk_TriangulationGraph(const Dtk_dir& normal = {}) : m_normal(normal) {}

  uint32_t AddPoint(const Dtk_TriangulationPoint& point);
  void AddTriangle(const std::array<uint32_t, 3>& points);  // with the edges that it lacks
  void SetLoop(uint32_t edge, uint32_t loop) { m_edges[edge].loop = loop; }

  const Dtk_dir& GetNormal() const { return m_normal; }
  const std::vector<Dtk_TriangulationPoint>& GetPoints() const { return m_points; }
  const std::vector<Dtk_TriangulationEdge>& GetEdges() const { return m_edges; }
  const std::vector<Dtk_TriangulationTriangle>& GetTriangles() const { return m_triangles; }
  uint32_t FindEdge(uint32_t a, uint32_t b) const;  // in either direction; kNone without one

 private:
  uint32_t JoinEdge(uint32_t from, uint32_t to, uint32_t triangle);

  Dtk_dir m_normal;
  std::vector<Dtk_TriangulationPoint> m_points;
  std::vector<Dtk_TriangulationEdge> m_edges;
  std::vector<Dtk_TriangulationTriangle> m_triangles;
  std::unordered_map<uint64_t, uint32_t> m_edgeOfPoints;
};

// Takes away all that lies within a closed chain of edges and fills the area again, with triangles
// between the chain's points. Edges and triangles get new numbers. A chain that isn't closed
// changes nothing.
[[nodiscard]] Dtk_TriangulationGraph Pdtk_RetriangulateCavity(std::span<const uint32_t> chain,
                                                              const Dtk_TriangulationGraph& graph);

// --- Shortest paths between nodes ---

struct Dtk_WeightedNeighbour {
  uint32_t node = 0;
  double weight = 0;
};
using Dtk_WeightedGraph = std::vector<std::vector<Dtk_WeightedNeighbour>>;  // for each node

inline constexpr double kBlockedWeight = 1e50;

struct Dtk_ShortestPaths {
  std::vector<double> distances;       // infinite where no path leads
  std::vector<uint32_t> predecessors;  // kNone for the source, and where no path leads
};
Dtk_ShortestPaths Pdtk_ShortestPaths(uint32_t source, const Dtk_WeightedGraph& graph);

// The nodes from this one back to the source.
std::vector<uint32_t> Pdtk_PathFromPredecessors(uint32_t node,
                                                std::span<const uint32_t> predecessors);

// The start edge, then the edges along the shortest path from node 0 to node 1, as far as the
// path's steps are edges. Empty when no path leads there.
std::vector<uint32_t> Pdtk_FindShortestEdgePath(const Dtk_WeightedGraph& weights,
                                                uint32_t startEdge,
                                                const Dtk_TriangulationGraph& graph,
                                                std::span<const uint32_t> pointOfNode);

// Other ways come first from then on. The path is closed: its last node leads to the first.
void Pdtk_BlockPath(Dtk_WeightedGraph& graph, std::span<const uint32_t> path);
void Pdtk_BlockEdge(Dtk_WeightedGraph& graph, uint32_t from, uint32_t to);

// --- Lists of numbers ---

bool Pdtk_IndexListsEqual(std::span<const uint32_t> a, std::span<const uint32_t> b);
int32_t Pdtk_FindInIndexList(std::span<const uint32_t> list, uint32_t value);  // -1 when absent
bool Pdtk_IndexListLacks(std::span<const uint32_t> list, uint32_t value);

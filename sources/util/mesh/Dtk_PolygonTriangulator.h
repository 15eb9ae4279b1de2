// A triangulation in the making: nodes on a grid of 1/1024 in the plane of a polygon, the edges of
// its loops, candidates for inner edges, and the triangles found so far. GridTriangulation.h has
// the steps that drive it. Its limits are absolute, so it may lose area on small or thin outlines:
// Dtk_TriangulatePolygon checks what comes out.
//
// Records name each other by their numbers, kNone for none, and keep them: an edge that is of no
// use is marked as processed, never removed. The class lies in three files: records here,
// candidates for edges in _Edges, triangles in _Triangles.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

int64_t Dtk_ToTriangulationGrid(double value);
double Dtk_FromTriangulationGrid(int64_t value);  // half a step nearer to zero than the grid line

// Positive when a, b and c turn counter-clockwise in the xy plane.
double Dtk_TriangulatorOrientation(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c);

struct Dtk_TriangulatorNode {
  int64_t x = 0, y = 0;
  int32_t meshIndex = 0;  // -1 - k for split point k, while that has no vertex
};

struct Dtk_TriangulatorEdge {
  static constexpr int kNone = -1;
  static constexpr int kInner = 0, kOutline = 1;  // kinds; holes follow

  int kind = kInner;
  std::array<int, 2> ends{};
  bool isProcessed = false;
  std::array<int, 2> sides{kNone, kNone};        // triangles; the outline takes only one
  std::array<std::vector<int>, 2> edgesAtEnd{};  // the others that meet there

  int GetEnd(int end) const;
  int OtherEnd(int node) const { return ends[0] == node ? ends[1] : ends[0]; }
  bool HasEnd(int node) const { return ends[0] == node || ends[1] == node; }
  const std::vector<int>& EdgesAt(int node) const { return edgesAtEnd[ends[0] == node ? 0 : 1]; }
  void AddEdgeAt(int node, int edge);  // unless it is listed
  bool HasFreeSide() const { return sides[0] == kNone || (sides[1] == kNone && kind != kOutline); }
  bool IsOpen() const { return HasFreeSide() && !isProcessed; }
};

struct Dtk_TriangulatorTriangle {
  enum class Place { kUndecided = -1, kInside = 0, kOutside = 1 };

  std::array<int, 3> corners{}, edges{};
  Place classification = Place::kUndecided;
  bool isInner = false;    // none of its edges belongs to a loop
  bool isSettled = false;  // the order of its corners
};

// Where a candidate has cut the edge of a loop.
struct Dtk_TriangulatorSplitPoint {
  int from = 0, to = 0;  // nodes
  double t = 0;
};

class Dtk_PolygonTriangulator {
 public:
  using Edge = Dtk_TriangulatorEdge;
  using Triangle = Dtk_TriangulatorTriangle;
  using Edges = std::array<int, 3>;  // each shares an end with the other two
  static constexpr int kNone = Edge::kNone;

  // --- Nodes, edges and loops ---
  int AddNode(const Dtk_TriangulatorNode& node);
  const std::vector<Dtk_TriangulatorNode>& GetNodes() const { return m_nodes; }
  Dtk_pnt GetNodePoint(int node) const;
  void SetNodeMeshIndex(int node, int32_t index);
  const Dtk_TriangulatorSplitPoint* GetSplitPoint(int reference) const;  // k or -1 - k; or null

  int AddEdge(int a, int b, int kind, bool isProcessed = false);  // or the one that joins them
  int FindEdge(int a, int b) const;
  int GetEdgeCount() const { return static_cast<int>(m_edges.size()); }
  const Edge& GetEdge(int edge) const { return m_edges[static_cast<size_t>(edge)]; }
  void SetEdgeProcessed(int edge, bool isProcessed = true) { Edit(edge).isProcessed = isProcessed; }
  void LinkEdge(int edge);  // it and all that share an end with it list each other
  void LinkLiveEdges();     // each edge that isn't processed, with the later ones
  // An open edge that `neighbour` lists and that ends at the node, other than `edge`.
  int FindOpenEdgeAt(int node, int neighbour, int edge) const;
  int NextOpenEdge(int from) const;

  // The nodes of a loop are numbered in its order. Answers the area in squared steps, negative for
  // a loop that runs counter-clockwise.
  double AddLoop(std::vector<int> edges);
  void ReverseLoop(size_t loop);
  size_t GetLoopCount() const { return m_loops.size(); }
  int GetLoopEdgeCount(size_t loop) const;  // that of all edges when there is no such loop

  // --- Candidates for inner edges ---
  // Adds the edge unless it stands, overlaps or crosses an inner one. Where it crosses a loop, that
  // gets a node, and the pieces that may lie inside are inserted.
  void InsertEdge(int p, int q);
  enum class Crossing { kCutsLoops, kIsRefused };
  bool TestSegmentCrossing(int p, int q, Crossing crossing);  // true: it can't be added whole
  void AddQuadLoopDiagonal(size_t loop);

  // --- Triangles ---
  Triangle MakeTriangle(const Edges& edges) const;
  int AddTriangleRecord(const Triangle& triangle);
  int AddTriangle(const Edges& edges) { return AddTriangleRecord(MakeTriangle(edges)); }
  const std::vector<Triangle>& GetTriangles() const { return m_triangles; }
  bool CanFormTriangle(const Edges& edges, bool refusesProcessed) const;
  bool IsTriangleEmpty(int first, int second) const;  // of nodes that are joined to its corners
  bool TriangleExists(int first, int second) const;
  bool IsOutsideBoundary(const Edges& edges);  // then its inner edges count as processed
  // Decides for the triangles without an edge of a loop whether they lie inside, and turns them as
  // their neighbours run.
  void ClassifyTriangles();

 private:
  using Place = Triangle::Place;
  struct Neighbours {
    std::vector<int> seen;
    Place classification = Place::kUndecided;  // of the first one that has one
  };
  enum class Reference { kSettled, kClassified };
  enum class Match { kAgrees, kRunsAgainst, kNoNeighbour };

  Edge& Edit(int edge) { return m_edges[static_cast<size_t>(edge)]; }
  Triangle& TriangleAt(int triangle) { return m_triangles[static_cast<size_t>(triangle)]; }
  const Triangle& TriangleAt(int triangle) const {
    return m_triangles[static_cast<size_t>(triangle)];
  }
  void Link(int edge, int other);
  int ThirdNode(int first, int second) const;

  bool LeavesOutline(int p, int q) const;
  int SplitLoopEdge(int edge, double t, const Dtk_pnt& place);

  Neighbours FindNeighbourClassification(int triangle) const;
  void SpreadClassification(int triangle);
  Match MatchNeighbourOrientation(int triangle, Reference reference);

  std::vector<Dtk_TriangulatorNode> m_nodes;
  std::vector<Edge> m_edges;
  std::vector<std::vector<int>> m_loops;  // the outline first
  std::vector<Triangle> m_triangles;
  std::vector<Dtk_TriangulatorSplitPoint> m_splitPoints;
  std::map<std::pair<int, int>, int> m_edgeOfEnds;  // the lower node first
};

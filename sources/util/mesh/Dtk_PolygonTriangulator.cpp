/*
 * Keeps the nodes, edges and loops of a polygon in vectors and addresses them by position. Two
 * functions convert coordinates to and from an integer grid. Edges are stored once per pair of
 * nodes, and each lists its neighbours at either end. The link methods fill those lists and
 * FindOpenEdgeAt reads them, so linking has to come first.
 */
#include "sources/util/mesh/Dtk_PolygonTriangulator.h"

#include <algorithm>

namespace {

constexpr double kStepsInUnit = 1024;

}  // namespace

int64_t Dtk_ToTriangulationGrid(double value) {
  // The cast cuts towards zero, so the half makes it round to the nearest step, on both sides of
  // zero.
  return static_cast<int64_t>(value * kStepsInUnit + (value < 0 ? -0.5 : 0.5));
}

double Dtk_FromTriangulationGrid(int64_t value) {
  // Takes back the half that rounding added: 1536 gives 1535.5 / 1024, the least value that rounds
  // to 1536, so 1.5 doesn't come back exactly.
  return (static_cast<double>(value) + (value < 0 ? 0.5 : -0.5)) / kStepsInUnit;
}

double Dtk_TriangulatorOrientation(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c) {
  return (b - a).CrossProduct(c - a).z;
}

int Dtk_TriangulatorEdge::GetEnd(int end) const {
  return end == 0 || end == 1 ? ends[static_cast<size_t>(end)] : kNone;
}

void Dtk_TriangulatorEdge::AddEdgeAt(int node, int edge) {
  // A node that isn't the first end counts as the second, so callers must check that it is an end,
  // as Link does.
  std::vector<int>& edges = edgesAtEnd[ends[0] == node ? 0 : 1];
  if (std::ranges::find(edges, edge) == edges.end()) edges.push_back(edge);
}

// --- Nodes ---

int Dtk_PolygonTriangulator::AddNode(const Dtk_TriangulatorNode& node) {
  m_nodes.push_back(node);
  return static_cast<int>(m_nodes.size() - 1);
}

Dtk_pnt Dtk_PolygonTriangulator::GetNodePoint(int node) const {
  const Dtk_TriangulatorNode& place = m_nodes[static_cast<size_t>(node)];
  return {Dtk_FromTriangulationGrid(place.x), Dtk_FromTriangulationGrid(place.y), 0};
}

void Dtk_PolygonTriangulator::SetNodeMeshIndex(int node, int32_t index) {
  if (node >= 0 && node < std::ssize(m_nodes)) m_nodes[static_cast<size_t>(node)].meshIndex = index;
}

const Dtk_TriangulatorSplitPoint* Dtk_PolygonTriangulator::GetSplitPoint(int reference) const {
  // Negative references count from -1: both 2 and -3 lead to split point 2.
  const auto number = static_cast<size_t>(reference < 0 ? ~reference : reference);
  return number < m_splitPoints.size() ? &m_splitPoints[number] : nullptr;
}

// --- Edges ---

int Dtk_PolygonTriangulator::AddEdge(int a, int b, int kind, bool isProcessed) {
  // The key has the smaller node first, so a-b and b-a are one edge. A repeat returns the old
  // number and leaves that edge's kind, direction and state alone.
  const auto [entry, isNew] = m_edgeOfEnds.try_emplace(std::minmax(a, b), GetEdgeCount());
  if (isNew) m_edges.push_back({.kind = kind, .ends = {a, b}, .isProcessed = isProcessed});
  return entry->second;
}

int Dtk_PolygonTriangulator::FindEdge(int a, int b) const {
  const auto entry = m_edgeOfEnds.find(std::minmax(a, b));
  return entry == m_edgeOfEnds.end() ? kNone : entry->second;
}

void Dtk_PolygonTriangulator::Link(int edge, int other) {
  for (const int node : GetEdge(other).ends) {
    if (!GetEdge(edge).HasEnd(node)) continue;
    Edit(other).AddEdgeAt(node, edge);
    Edit(edge).AddEdgeAt(node, other);
  }
}

void Dtk_PolygonTriangulator::LinkEdge(int edge) {
  for (int other = 0; other < GetEdgeCount(); ++other)
    if (other != edge) Link(edge, other);
}

void Dtk_PolygonTriangulator::LinkLiveEdges() {
  for (int edge = 0; edge < GetEdgeCount(); ++edge) {
    if (GetEdge(edge).isProcessed) continue;
    for (int later = edge + 1; later < GetEdgeCount(); ++later) Link(edge, later);
  }
}

int Dtk_PolygonTriangulator::FindOpenEdgeAt(int node, int neighbour, int edge) const {
  for (const std::vector<int>& listed : GetEdge(neighbour).edgesAtEnd)
    for (const int other : listed)
      if (other != edge && GetEdge(other).IsOpen() && GetEdge(other).HasEnd(node)) return other;
  return kNone;
}

int Dtk_PolygonTriangulator::NextOpenEdge(int from) const {
  for (int edge = from; edge < GetEdgeCount(); ++edge)
    if (GetEdge(edge).IsOpen()) return edge;
  return kNone;
}

// --- Loops ---

double Dtk_PolygonTriangulator::AddLoop(std::vector<int> edges) {
  double area = 0;
  for (const int edge : edges) {
    const Dtk_TriangulatorNode& a = m_nodes[static_cast<size_t>(GetEdge(edge).ends[0])];
    const Dtk_TriangulatorNode& b = m_nodes[static_cast<size_t>(GetEdge(edge).ends[1])];
    // Sums the signed areas between edges and the x axis, in square grid steps: positive for a
    // clockwise loop with y upward.
    area += static_cast<double>(a.y + b.y) / 2 * static_cast<double>(b.x - a.x);
  }
  m_loops.push_back(std::move(edges));
  return area;
}

// The edges keep their numbers of nodes, and the nodes change places.
void Dtk_PolygonTriangulator::ReverseLoop(size_t loop) {
  const int first = GetEdge(m_loops[loop].front()).ends[0];
  const int last = GetEdge(m_loops[loop].back()).ends[0];
  // Needs a loop that isn't empty and whose nodes are numbered in sequence. Nodes 4 to 7 holding
  // A, B, C, D then hold D, C, B, A, so edge 4-5 runs from D to C and m_edgeOfEnds stays valid.
  if (first < last) std::reverse(m_nodes.begin() + first, m_nodes.begin() + last + 1);
}

int Dtk_PolygonTriangulator::GetLoopEdgeCount(size_t loop) const {
  // A number beyond the last loop gives the count of all edges.
  return loop < m_loops.size() ? static_cast<int>(m_loops[loop].size()) : GetEdgeCount();
}

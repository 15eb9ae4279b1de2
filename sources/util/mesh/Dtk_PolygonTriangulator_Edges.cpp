// Whether a segment between two nodes may become an edge.
#include <algorithm>
#include <cmath>
#include <optional>

#include "sources/util/mesh/Dtk_PolygonTriangulator.h"

namespace {

// A grid step is 1/1024, about 0.00098, so nodes a single step apart already count as one place,
// while a gap of two steps, about 0.00195, keeps them apart.
constexpr double kSamePlace = 0.001;       // in each coordinate
constexpr double kSameDirection = 3e-5;    // radians
constexpr double kNoLength = 1e-11;        // a product of two lengths
constexpr double kParallel = 1e-8;         // a cross product
constexpr double kCrossingMargin = 1e-5;   // of each segment; nearer to an end is no crossing
// Caps the recursion too: InsertEdge and TestSegmentCrossing call each other for the pieces of a
// cut segment, and at the limit the candidate is dropped.
constexpr size_t kMostSplitPoints = 1000;  // rounded to the grid, they may make further ones

struct Segment {
  Dtk_pnt from, to;

  Dtk_dir Along() const { return to - from; }
  Segment Reversed() const { return {to, from}; }
};

bool Coincide(const Dtk_pnt& a, const Dtk_pnt& b) {
  return std::abs(a.x - b.x) < kSamePlace && std::abs(a.y - b.y) < kSamePlace;
}

// Rounding can lift the quotient just above 1, where acos gives NaN, hence the clamp. A segment
// without length counts as having the same direction as the other.
double AngleBetween(const Dtk_dir& u, const Dtk_dir& v) {
  const double lengths = u.Norm() * v.Norm();
  return lengths < kNoLength ? 0 : std::acos(std::clamp(u.DotProduct(v) / lengths, -1.0, 1.0));
}

// Too far for a common end or a crossing.
bool LieApart(const Segment& a, const Segment& b) {
  const auto areApart = [](double a1, double a2, double b1, double b2) {
    return std::max(a1, a2) + kSamePlace < std::min(b1, b2) ||
           std::max(b1, b2) + kSamePlace < std::min(a1, a2);
  };
  return areApart(a.from.x, a.to.x, b.from.x, b.to.x) ||
         areApart(a.from.y, a.to.y, b.from.y, b.to.y);
}

// Whether they leave a common end in one direction. Parallel ones need no test of the angle.
bool Overlap(const Segment& segment, const Segment& edge, bool areParallel) {
  // Tries the four pairs of ends. For a segment from (0,0) to (2,0), an edge from (0,0) to (1,0)
  // gives the product 2 and overlaps; one from (0,0) to (-1,0) gives -2 and merely continues the
  // line backwards, which is allowed.
  for (const Segment& s : {segment, segment.Reversed()})
    for (const Segment& e : {edge, edge.Reversed()})
      if (Coincide(s.from, e.from) && (e.to - s.from).DotProduct(s.Along()) > 0 &&
          (areParallel || AngleBetween(e.Along(), s.Along()) < kSameDirection))
        return true;
  return false;
}

// The parameter on the edge.
std::optional<double> FindCrossing(const Segment& segment, const Segment& edge) {
  // Solves edge.from + t * e = segment.from + s * d by crossing both sides with d for t, and with
  // e for s. The edge (0,0)-(4,0) and the segment (1,-1)-(1,1) give cross = 8, t = 2 / 8 = 0.25
  // and s = 4 / 8 = 0.5. The caller leaves out parallel pairs, for which cross would be close to
  // zero.
  const Dtk_dir d = segment.Along(), e = edge.Along(), apart = segment.from - edge.from;
  const double cross = e.CrossProduct(d).z;
  const double onEdge = apart.CrossProduct(d).z / cross;
  const double onSegment = apart.CrossProduct(e).z / cross;
  const auto isInner = [](double t) { return t > kCrossingMargin && t < 1 - kCrossingMargin; };
  const auto isAtEnd = [&](const Dtk_pnt& p) {
    return Coincide(p, edge.from) || Coincide(p, edge.to);
  };
  if (!isInner(onEdge) || !isInner(onSegment)) return std::nullopt;
  if (isAtEnd(segment.from) || isAtEnd(segment.to)) return std::nullopt;
  return onEdge;
}

// The grid's 0 reads back just below zero.
Dtk_pnt WithoutNegativeX(const Dtk_pnt& p) { return {std::max(p.x, 0.0), p.y, 0}; }
Dtk_pnt WithoutNegatives(const Dtk_pnt& p) { return {std::max(p.x, 0.0), std::max(p.y, 0.0), 0}; }

}  // namespace

// When the test answers true there is nothing left to add: the segment was refused, or its pieces
// went through this method themselves. An edge that leaves the outline is still recorded, but as
// processed, so it never counts as open while FindEdge finds it.
void Dtk_PolygonTriangulator::InsertEdge(int p, int q) {
  if (FindEdge(p, q) != kNone) return;
  const bool isOutside = LeavesOutline(p, q);
  if (!TestSegmentCrossing(p, q, Crossing::kCutsLoops)) AddEdge(p, q, Edge::kInner, isOutside);
}

// By the first edge of the outline that starts at p, or else at q.
bool Dtk_PolygonTriangulator::LeavesOutline(int p, int q) const {
  // Expects an outline that runs counter-clockwise, so that a negative turn means outside. For the
  // edge (0,0)-(4,0) and the other node (2,-1) the turn is -4, and the segment leaves.
  for (const auto& [start, other] : {std::pair(p, q), std::pair(q, p)})
    for (int edge = 0; edge < std::min(GetLoopEdgeCount(0), GetEdgeCount()); ++edge)
      if (const auto [from, to] = GetEdge(edge).ends; from == start)
        return Dtk_TriangulatorOrientation(GetNodePoint(from), GetNodePoint(to),
                                           GetNodePoint(other)) < 0;
  return false;
}

// Walks all edges, and the first obstacle decides. With kIsRefused nothing is changed; with
// kCutsLoops a crossed loop edge is split and the pieces are inserted before this returns.
bool Dtk_PolygonTriangulator::TestSegmentCrossing(int p, int q, Crossing crossing) {
  const Segment segment{WithoutNegatives(GetNodePoint(p)), WithoutNegatives(GetNodePoint(q))};
  for (int number = 0; number < GetEdgeCount(); ++number) {
    // Ends, kind and positions are copied, since the split below adds nodes and edges, and a
    // growing vector may move the records that a reference would point to.
    const auto [a, b] = GetEdge(number).ends;
    const int kind = GetEdge(number).kind;
    const Segment edge{WithoutNegativeX(GetNodePoint(a)), WithoutNegativeX(GetNodePoint(b))};
    if (LieApart(segment, edge)) continue;
    const bool areParallel = std::abs(edge.Along().CrossProduct(segment.Along()).z) < kParallel;
    const bool sharesNode = a == p || a == q || b == p || b == q;
    if ((sharesNode || areParallel) && Overlap(segment, edge, areParallel)) return true;
    const std::optional<double> t = areParallel ? std::nullopt : FindCrossing(segment, edge);
    if (!t) continue;
    if (kind == Edge::kInner || crossing == Crossing::kIsRefused) return true;
    if (m_splitPoints.size() == kMostSplitPoints) return true;
    const Dtk_pnt place = edge.from + *t * edge.Along();
    // A node here would all but coincide with an end of the edge, so the loop stays whole and the
    // search goes on with the later edges.
    if (Coincide(place, edge.from) || Coincide(place, edge.to)) continue;

    const int middle = SplitLoopEdge(number, *t, place);
    // Negative when the segment starts to the left of the edge. With the edge (0,0)-(4,0), a start
    // at (1,1) and the cut at (1,0) the turn is -3, so only the piece from p to the cut is kept
    // for the outline. For a hole both pieces are tried, and each is tested against all edges
    // again.
    const bool startsInside = Dtk_TriangulatorOrientation(place, segment.from, edge.to) < 0;
    if (kind != Edge::kOutline || startsInside) InsertEdge(p, middle);
    if (kind != Edge::kOutline || !startsInside) InsertEdge(middle, q);
    return true;
  }
  return false;
}

// Answers the new node.
int Dtk_PolygonTriangulator::SplitLoopEdge(int edge, double t, const Dtk_pnt& place) {
  const auto [a, b] = GetEdge(edge).ends;
  const int kind = GetEdge(edge).kind;
  m_splitPoints.push_back({a, b, t});
  // The split point is pushed first, so its size gives -1 - k directly: the first one has k = 0
  // and a size of 1, hence -1.
  const int middle = AddNode({Dtk_ToTriangulationGrid(place.x), Dtk_ToTriangulationGrid(place.y),
                              -static_cast<int32_t>(m_splitPoints.size())});
  // The edge keeps its number and its start but now ends at the new node. Its entry in the map has
  // to move along, or FindEdge(a, b) would still answer the shortened edge.
  Edit(edge).ends[1] = middle;
  m_edgeOfEnds.erase(std::minmax(a, b));
  m_edgeOfEnds.emplace(std::minmax(a, middle), edge);

  const int rest = AddEdge(middle, b, kind);
  // Kind 1 belongs to loop 0, kind 2 to loop 1. The second half goes right behind the first, which
  // keeps the loop's edges in running order.
  if (const auto number = static_cast<size_t>(kind - 1); number < m_loops.size()) {
    std::vector<int>& loop = m_loops[number];
    if (const auto cut = std::ranges::find(loop, edge); cut != loop.end())
      loop.insert(cut + 1, rest);
  }
  return middle;
}

// Takes the starts of the first and third edge, thus opposite corners: for edges 0-1, 1-2, 2-3 and
// 3-0 it joins 0 and 2. This relies on the edges running in the loop's order. Loops with another
// number of edges are left alone.
void Dtk_PolygonTriangulator::AddQuadLoopDiagonal(size_t loop) {
  if (loop >= m_loops.size() || m_loops[loop].size() != 4) return;
  InsertEdge(GetEdge(m_loops[loop][0]).ends[0], GetEdge(m_loops[loop][2]).ends[0]);
}

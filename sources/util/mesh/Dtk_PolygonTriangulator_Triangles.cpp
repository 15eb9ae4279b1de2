// Which three edges may form a triangle, and which triangles lie inside.
#include <algorithm>

#include "sources/util/mesh/Dtk_PolygonTriangulator.h"

namespace {

constexpr double kClockwise = -1e-8;  // twice the area; above it a flat triangle counts as inside

// Strictly for a clockwise triangle; the border of a counter-clockwise one belongs to it.
bool IsInside(const Dtk_TriangulatorNode& w, const std::array<Dtk_TriangulatorNode, 3>& corners) {
  // True when a, b and w turn clockwise. The products are taken as doubles, since those of 64-bit
  // differences could overflow. For the corners (0,0), (4,0), (0,4) the node (1,1) answers false
  // three times and is inside; so is (2,0) on the border, where one cross product is 0.
  const auto turnsRight = [&](size_t i) {
    const Dtk_TriangulatorNode &a = corners[i], &b = corners[(i + 1) % 3];
    return static_cast<double>(a.x - w.x) * static_cast<double>(b.y - w.y) <
           static_cast<double>(a.y - w.y) * static_cast<double>(b.x - w.x);
  };
  return turnsRight(0) == turnsRight(1) && turnsRight(1) == turnsRight(2);
}

// Corners are cyclic: (a, b, c) runs from a to b, from b to c and from c to a.
// MatchNeighbourOrientation asks for both directions to find a common side.
bool RunsFromTo(const Dtk_TriangulatorTriangle& triangle, int from, int to) {
  const auto [a, b, c] = triangle.corners;
  return (a == from && b == to) || (b == from && c == to) || (c == from && a == to);
}

}  // namespace

// --- Forming ---

// The end of the second edge that isn't one of the first.
int Dtk_PolygonTriangulator::ThirdNode(int first, int second) const {
  // The two edges must share exactly one end; the answer is the corner that completes the
  // triangle.
  const auto [from, to] = GetEdge(second).ends;
  return GetEdge(first).HasEnd(from) ? to : from;
}

// An edge of a loop, if there is one, becomes the base, so that the first two corners run as the
// loop does and the turn towards the third tells inside from outside. With edges {7, 3, 9} where
// only 9 belongs to a loop, the base is at index 2 and the third corner comes from edge 7. The
// edges keep the order given, so edges[i] need not start at corners[i].
Dtk_TriangulatorTriangle Dtk_PolygonTriangulator::MakeTriangle(const Edges& edges) const {
  const auto ofLoop =
      std::ranges::find_if(edges, [&](int edge) { return GetEdge(edge).kind != Edge::kInner; });
  const bool isInner = ofLoop == edges.end();
  const size_t base = isInner ? 0 : static_cast<size_t>(ofLoop - edges.begin());
  const auto [a, b] = GetEdge(edges[base]).ends;
  const int c = ThirdNode(edges[base], edges[(base + 1) % 3]);
  Triangle triangle{
      .corners = {a, b, c}, .edges = edges, .isInner = isInner, .isSettled = !isInner};
  if (!isInner) {
    const double turn =
        Dtk_TriangulatorOrientation(GetNodePoint(a), GetNodePoint(b), GetNodePoint(c));
    // A flat triangle with a turn of 0 lies above the limit and becomes kInside.
    triangle.classification = turn <= kClockwise ? Place::kOutside : Place::kInside;
    return triangle;
  }
  // Without an edge of a loop the turn says nothing, so the first edge that already has a triangle
  // lends its classification. That may itself be kUndecided; ClassifyTriangles settles it later.
  for (const int edge : edges) {
    if (GetEdge(edge).sides[0] == kNone) continue;
    triangle.classification = TriangleAt(GetEdge(edge).sides[0]).classification;
    break;
  }
  return triangle;
}

// The triangle is stored in any case, but an edge notes it only in a free place. An outline edge
// with sides {4, kNone} has none left and keeps 4 alone.
int Dtk_PolygonTriangulator::AddTriangleRecord(const Triangle& triangle) {
  const auto number = static_cast<int>(m_triangles.size());
  m_triangles.push_back(triangle);
  for (const int edge : triangle.edges) {
    std::array<int, 2>& sides = Edit(edge).sides;
    if (GetEdge(edge).HasFreeSide()) sides[sides[0] == kNone ? 0 : 1] = number;
  }
  return number;
}

bool Dtk_PolygonTriangulator::CanFormTriangle(const Edges& edges, bool refusesProcessed) const {
  const auto isProcessed = [&](int edge) { return GetEdge(edge).isProcessed; };
  if (refusesProcessed && std::ranges::any_of(edges, isProcessed)) return false;
  // Three different edge numbers add up to 3 only as 0, 1 and 2, so this triple is refused
  // whatever its shape.
  const bool isWholeOutline = GetLoopEdgeCount(0) != 0 && edges[0] + edges[1] + edges[2] == 3;
  return !isWholeOutline && IsTriangleEmpty(edges[0], edges[1]);
}

// Reaches nodes through the lists of edges at each corner, so those must have been linked before.
// The triangle's own edges lead back to a, b or c and are skipped. Works on the grid's whole
// numbers rather than on the points read back from them.
bool Dtk_PolygonTriangulator::IsTriangleEmpty(int first, int second) const {
  const auto [a, b] = GetEdge(first).ends;
  const int c = ThirdNode(first, second);
  const auto nodeAt = [&](int node) { return m_nodes[static_cast<size_t>(node)]; };
  const std::array corners{nodeAt(a), nodeAt(b), nodeAt(c)};
  for (const auto& [edge, corner] :
       {std::pair(first, a), std::pair(first, b), std::pair(second, c)})
    for (const int joined : GetEdge(edge).EdgesAt(corner)) {
      const int node = GetEdge(joined).OtherEnd(corner);
      if (node != a && node != b && node != c && IsInside(nodeAt(node), corners)) return false;
    }
  return true;
}

// Looks at the triangle in the first place of the first edge. Its corners are three different
// nodes, so if each is an end of that edge or the third node, it is the same triangle in whatever
// order.
bool Dtk_PolygonTriangulator::TriangleExists(int first, int second) const {
  const Edge& edge = GetEdge(first);
  if (edge.sides[0] == kNone) return false;
  const int third = ThirdNode(first, second);
  return std::ranges::all_of(TriangleAt(edge.sides[0]).corners,
                             [&](int node) { return edge.HasEnd(node) || node == third; });
}

// The first outline edge among the three decides, and only a strictly negative turn counts as
// outside. Despite its name this changes the inner edges: once processed, they are no longer open
// for further triangles. Edges of loops stay as they are.
bool Dtk_PolygonTriangulator::IsOutsideBoundary(const Edges& edges) {
  for (size_t i = 0; i < 3; ++i) {
    if (GetEdge(edges[i]).kind != Edge::kOutline) continue;
    const auto [from, to] = GetEdge(edges[i]).ends;
    const int tested = GetEdge(edges[(i + 2) % 3]).ends[0];
    if (Dtk_TriangulatorOrientation(GetNodePoint(from), GetNodePoint(to), GetNodePoint(tested)) >=
        0)
      return false;
    for (const int edge : edges)
      if (GetEdge(edge).kind == Edge::kInner) SetEdgeProcessed(edge);
    return true;
  }
  return false;
}

// --- Inside and outside ---

Dtk_PolygonTriangulator::Neighbours Dtk_PolygonTriangulator::FindNeighbourClassification(
    int triangle) const {
  // Stops at the first neighbour with a classification. If the answer is kUndecided, then every
  // triangle in `seen` is undecided, which SpreadClassification builds on.
  Neighbours found;
  for (const int edge : TriangleAt(triangle).edges) {
    const auto [first, second] = GetEdge(edge).sides;
    const int neighbour = first != triangle && first != kNone ? first : second;
    if (neighbour == triangle || neighbour == kNone) continue;
    found.seen.push_back(neighbour);
    found.classification = TriangleAt(neighbour).classification;
    if (found.classification != Place::kUndecided) break;
  }
  return found;
}

// Walks outwards from neighbour to neighbour until one has a classification, then gives it to all
// triangles on the way. Only undecided ones join the walk, so no earlier decision is overwritten.
void Dtk_PolygonTriangulator::SpreadClassification(int triangle) {
  std::vector<int> walk{triangle};
  Place place = Place::kUndecided;
  for (size_t next = 0; next < walk.size(); ++next) {
    const Neighbours neighbours = FindNeighbourClassification(walk[next]);
    place = neighbours.classification;
    if (place != Place::kUndecided) break;
    walk.insert(walk.end(), neighbours.seen.begin(), neighbours.seen.end());
    const size_t count = walk.size();
    // Only a triangle without any neighbour leaves the walk at one entry; it counts as outside.
    if (count == 1) place = Place::kOutside;
    // The walk keeps no record of visits, so it may return to where it came from. If 5 and 6 have
    // only each other, it grows to 5, 6, 5, 6; the last entry then equals the one two before it,
    // and the walk ends undecided.
    const bool goesBackAndForth =
        count > 3 && (walk.back() == walk[count - 2] || walk.back() == walk[count - 3]);
    if (goesBackAndForth || count > m_triangles.size()) break;
  }
  for (const int visited : walk) TriangleAt(visited).classification = place;
}

// The first triangle that may serve and has a side in common decides, and settles this one.
Dtk_PolygonTriangulator::Match Dtk_PolygonTriangulator::MatchNeighbourOrientation(
    int triangle, Reference reference) {
  // Neighbours that turn alike pass their common side in opposite directions: {0,1,2} goes from 1
  // to 2 and {2,1,3} from 2 to 1, so they agree, while {1,2,3} would run against the first. The
  // triangle is marked as settled here already, so the caller has to turn it at once on
  // kRunsAgainst.
  Triangle& subject = TriangleAt(triangle);
  for (int number = 0; number < std::ssize(m_triangles); ++number) {
    const Triangle& other = TriangleAt(number);
    const bool mayServe = reference == Reference::kSettled
                              ? other.isSettled && (!other.isInner || number < triangle)
                              : other.classification != Place::kUndecided && number != triangle;
    for (size_t i = 0; mayServe && i < 3; ++i) {
      const int from = subject.corners[i], to = subject.corners[(i + 1) % 3];
      const bool runsAlike = RunsFromTo(other, from, to);
      if (!runsAlike && !RunsFromTo(other, to, from)) continue;
      subject.isSettled = true;
      if (reference == Reference::kClassified) subject.classification = other.classification;
      return runsAlike ? Match::kRunsAgainst : Match::kAgrees;
    }
  }
  return Match::kNoNeighbour;
}

// The first pass aligns inner triangles that lie inside with settled ones: those at a loop, or
// those of a lower number, which this pass has already turned. What finds no such neighbour waits
// for the second pass, where any classified triangle may serve.
void Dtk_PolygonTriangulator::ClassifyTriangles() {
  // Swapping two corners reverses the turn; the list of edges isn't touched.
  const auto turn = [](Triangle& triangle) { std::swap(triangle.corners[1], triangle.corners[2]); };
  std::vector<int> unsettled;
  for (int number = 0; number < std::ssize(m_triangles); ++number) {
    Triangle& triangle = TriangleAt(number);
    if (triangle.classification == Place::kUndecided) SpreadClassification(number);
    if (!triangle.isInner || triangle.classification != Place::kInside) continue;
    const Match match = MatchNeighbourOrientation(number, Reference::kSettled);
    if (match == Match::kRunsAgainst) turn(triangle);
    if (match == Match::kNoNeighbour) unsettled.push_back(number);
  }
  for (const int number : unsettled) {
    const Match match = MatchNeighbourOrientation(number, Reference::kClassified);
    // Read only after the match, which may have replaced the classification with that of the
    // neighbour.
    Triangle& triangle = TriangleAt(number);
    const bool isInside = triangle.classification == Place::kInside;
    if (match == (isInside ? Match::kRunsAgainst : Match::kAgrees)) turn(triangle);
  }
}

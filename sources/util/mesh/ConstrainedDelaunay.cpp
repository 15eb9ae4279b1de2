#include "sources/util/mesh/ConstrainedDelaunay.h"

#include <algorithm>
#include <numbers>
#include <numeric>

namespace {

constexpr int64_t kTouchDistance = 2;  // less than the least distance of two points

// Squares of distances, multiplied: up to 125 bits.
using Wide = __int128;

}  // namespace

int64_t SquareDistance(const GridPoint& a, const GridPoint& b) {
  return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

int64_t Turn(const GridPoint& a, const GridPoint& b, const GridPoint& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

bool ConstrainedDelaunay::IsInCircle(const std::array<uint32_t, 3>& triangle,
                                     uint32_t point) const {
  const auto [a, b, c] = triangle;
  const GridPoint& p = m_points[point];
  return Wide(SquareDistance(m_points[a], p)) * Turn(point, b, c) +
             Wide(SquareDistance(m_points[b], p)) * Turn(point, c, a) +
             Wide(SquareDistance(m_points[c], p)) * Turn(point, a, b) >
         0;
}

// --- Points ---

ConstrainedDelaunay::ConstrainedDelaunay(std::span<const GridPoint> points)
    : m_points(points.begin(), points.end()), m_halfFrom(points.size() + 4, kNone) {
  const auto count = static_cast<uint32_t>(points.size());
  constexpr int64_t kLow = -kExtent / 8, kHigh = kExtent - kLow;
  m_points.insert(m_points.end(), {{kLow, kLow}, {kHigh, kLow}, {kHigh, kHigh}, {kLow, kHigh}});
  uint32_t sides[4];
  for (uint32_t i = 0; i < 4; ++i) sides[i] = AddEdge(count + i, count + (i + 1) % 4);
  const uint32_t diagonal = AddEdge(count + 2, count);
  Join(sides[0], sides[1], diagonal);
  Join(sides[2], sides[3], diagonal ^ 1);

  // Spread over the whole range from the start, so that few triangles change for each point. The
  // nearest number that is in already is a near point on the caller's loops.
  auto step = static_cast<uint32_t>(count / std::numbers::phi) + 1;
  while (std::gcd(step, count) > 1) ++step;
  for (uint64_t i = 0; i < count; ++i) {
    const auto point = static_cast<uint32_t>(i * step % count);
    uint32_t distance = 1;
    const auto neighbour = [&] { return m_halfFrom[(point + distance) % count]; };
    while (i > 0 && neighbour() == kNone) ++distance;
    AddPoint(point, i > 0 ? neighbour() : sides[0]);
  }
}

uint32_t ConstrainedDelaunay::AddEdge(uint32_t from, uint32_t to) {
  m_halfEdges.push_back({from});
  m_halfEdges.push_back({to});
  m_firstLine.push_back(kNone);
  return GetNumHalfEdges() - 2;
}

void ConstrainedDelaunay::Join(uint32_t a, uint32_t b, uint32_t c) {
  m_halfEdges[a].next = b;
  m_halfEdges[b].next = c;
  m_halfEdges[c].next = a;
  for (const uint32_t half : {a, b, c}) m_halfFrom[Origin(half)] = half;
}

void ConstrainedDelaunay::AddPoint(uint32_t point, uint32_t nearby) {
  const uint32_t a = FindTriangle(point, nearby), b = Next(a), c = Next(b);
  const uint32_t fromA = AddEdge(Origin(a), point), fromB = AddEdge(Origin(b), point),
                 fromC = AddEdge(Origin(c), point);
  Join(a, fromB, fromA ^ 1);
  Join(b, fromC, fromB ^ 1);
  Join(c, fromA, fromC ^ 1);
  MakeDelaunay({a, b, c});
}

// Walks through every side that has the point on its other side.
uint32_t ConstrainedDelaunay::FindTriangle(uint32_t point, uint32_t start) const {
  uint32_t half = start;
  for (int passed = 0; passed < 3; ++passed, half = Next(half)) {
    if (Turn(Origin(half), End(half), point) >= 0) continue;
    half ^= 1;
    passed = 0;
  }
  return half;
}

void ConstrainedDelaunay::MakeDelaunay(std::vector<uint32_t> suspects) {
  while (!suspects.empty()) {
    const uint32_t half = suspects.back(), other = half ^ 1;
    suspects.pop_back();
    if (!HasTriangle(half) || !HasTriangle(other) || FirstLineOn(half) != kNone) continue;
    if (!IsInCircle({Origin(half), End(half), Apex(half)}, Apex(other))) continue;
    for (const uint32_t side : {Next(half), Previous(half), Next(other), Previous(other)})
      suspects.push_back(side);
    Flip(half);
  }
}

// Gives two triangles the other diagonal of their quadrilateral.
void ConstrainedDelaunay::Flip(uint32_t half) {
  const uint32_t other = half ^ 1;
  const uint32_t a = Next(half), b = Next(a), c = Next(other), d = Next(c);
  m_halfEdges[half].origin = Origin(d);
  m_halfEdges[other].origin = Origin(b);
  Join(half, b, c);
  Join(other, d, a);
}

// --- Lines ---

// What a straight way meets.
struct ConstrainedDelaunay::Way {
  uint32_t edge = kNone;          // that joins the two points already
  uint32_t touched = kNone;       // a point between them; then the rest isn't complete
  std::vector<uint32_t> crossed;  // half-edges, each from the right of the way to its left
};

void ConstrainedDelaunay::AddLine(const Line& line) {
  std::vector<Line> pieces{line};
  while (!pieces.empty()) {
    const Line piece = pieces.back();
    pieces.pop_back();
    if (piece.from == piece.to) continue;
    const Way way = Trace(piece.from, piece.to);
    if (way.touched != kNone) {  // both pieces are shorter than this one
      pieces.push_back({way.touched, piece.to, piece.loop});
      pieces.push_back({piece.from, way.touched, piece.loop});
      continue;
    }
    m_lines.push_back({piece.from, piece.to, piece.loop});
    if (way.edge != kNone)
      LayLastLine(way.edge);
    else if (!NoteCrossings(way))
      MakeEdge(way);
  }
}

void ConstrainedDelaunay::LayLastLine(uint32_t half) {
  uint32_t& first = m_firstLine[half / 2];
  m_lines.back().nextOnEdge = first;
  first = static_cast<uint32_t>(m_lines.size() - 1);
}

bool ConstrainedDelaunay::IsPassed(uint32_t point, uint32_t from, uint32_t to) const {
  const GridPoint &p = m_points[point], &a = m_points[from], &b = m_points[to];
  const int64_t dx = b.x - a.x, dy = b.y - a.y;
  if ((p.x - a.x) * dx + (p.y - a.y) * dy <= 0) return false;
  if ((b.x - p.x) * dx + (b.y - p.y) * dy <= 0) return false;
  const Wide turn = Turn(from, to, point);
  return turn * turn <= Wide(kTouchDistance * kTouchDistance) * SquareDistance(a, b);
}

ConstrainedDelaunay::Way ConstrainedDelaunay::Trace(uint32_t from, uint32_t to) const {
  Way way;
  uint32_t half = m_halfFrom[from];
  while (End(half) != to && (Turn(from, End(half), to) < 0 || Turn(from, Apex(half), to) >= 0))
    half = Previous(half) ^ 1;
  if (End(half) == to) way.edge = half;
  for (const uint32_t point : {End(half), Apex(half), Apex(half ^ 1)})
    if (IsPassed(point, from, to)) way.touched = point;
  if (way.edge != kNone || way.touched != kNone) return way;

  for (uint32_t crossed = Next(half);;) {
    way.crossed.push_back(crossed);
    const uint32_t behind = crossed ^ 1, point = Apex(behind);
    if (point == to) return way;
    if (IsPassed(point, from, to)) {
      way.touched = point;
      return way;
    }
    crossed = Turn(from, to, point) > 0 ? Next(behind) : Previous(behind);
  }
}

// Of the last line, with those on the edges in its way.
bool ConstrainedDelaunay::NoteCrossings(const Way& way) {
  bool isCrossed = false;
  for (const uint32_t half : way.crossed)
    for (uint32_t line = FirstLineOn(half); line != kNone; line = m_lines[line].nextOnEdge) {
      m_crossings.push_back({line, static_cast<uint32_t>(m_lines.size() - 1)});
      isCrossed = true;
    }
  return isCrossed;
}

// Takes the triangles in the way out and fills the areas on either side of the new edge.
void ConstrainedDelaunay::MakeEdge(const Way& way) {
  const uint32_t first = way.crossed.front();
  std::vector<uint32_t> left{Next(first)}, right{Previous(first)};
  for (size_t i = 0; i < way.crossed.size(); ++i) {
    const uint32_t behind = way.crossed[i] ^ 1;
    const uint32_t following = i + 1 < way.crossed.size() ? way.crossed[i + 1] : kNone;
    if (Previous(behind) != following) left.push_back(Previous(behind));
    if (Next(behind) != following) right.push_back(Next(behind));
  }
  std::reverse(left.begin(), left.end());
  const uint32_t edge = AddEdge(Origin(right.front()), Origin(left.front()));
  LayLastLine(edge);
  Fill(left, edge);
  Fill(right, edge ^ 1);
}

// The rim leads from the end of the base to its start. The base sees all of it, so every corner
// that points outward can be cut off.
void ConstrainedDelaunay::Fill(std::span<const uint32_t> rim, uint32_t base) {
  std::vector<uint32_t> open, cuts;
  for (uint32_t half : rim) {
    const bool isLast = half == rim.back();
    while (!open.empty() && Turn(Origin(open.back()), Origin(half), End(half)) > 0) {
      const uint32_t before = open.back();
      open.pop_back();
      cuts.push_back(isLast && open.empty() ? base ^ 1 : AddEdge(Origin(before), End(half)));
      Join(before, half, cuts.back() ^ 1);
      half = cuts.back();
    }
    open.push_back(half);
  }
  MakeDelaunay(cuts);
}

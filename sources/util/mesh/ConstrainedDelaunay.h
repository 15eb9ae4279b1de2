// The Delaunay triangulation of points on an integer grid, with lines that its edges follow.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

struct GridPoint {
  int64_t x = 0, y = 0;
};

int64_t SquareDistance(const GridPoint& a, const GridPoint& b);
int64_t Turn(const GridPoint& a, const GridPoint& b, const GridPoint& c);  // positive to the left

// Exact: no result depends on rounding. Triangles are read as half-edges. Each leads
// counter-clockwise round the triangle on its left; the edge's other half, which leads back, has
// the number with the last bit changed.
class ConstrainedDelaunay {
 public:
  static constexpr int64_t kExtent = int64_t{1} << 30;  // of the grid; one step beyond is allowed
  static constexpr int64_t kLeastDistance = 3;          // of two points
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  explicit ConstrainedDelaunay(std::span<const GridPoint> points);

  struct Line {
    uint32_t from = 0, to = 0;    // points
    uint32_t loop = 0;            // the caller's
    uint32_t nextOnEdge = kNone;  // another line along the same edge
  };
  struct Crossing {
    uint32_t earlier, later;  // lines
  };

  // Leads edges from point to point along the line; what it passes within two steps lies on it. A
  // line that crosses an earlier one gets no edges: the caller cuts both and starts again.
  void AddLine(const Line& line);
  const std::vector<Line>& GetLines() const { return m_lines; }  // each along one edge
  const std::vector<Crossing>& GetCrossings() const { return m_crossings; }

  uint32_t GetNumHalfEdges() const { return static_cast<uint32_t>(m_halfEdges.size()); }
  uint32_t GetOuterHalfEdge() const { return 0; }  // of a triangle that no line encloses
  bool HasTriangle(uint32_t half) const { return Next(half) != kNone; }
  uint32_t Origin(uint32_t half) const { return m_halfEdges[half].origin; }
  uint32_t Next(uint32_t half) const { return m_halfEdges[half].next; }
  uint32_t FirstLineOn(uint32_t half) const { return m_firstLine[half / 2]; }

 private:
  struct HalfEdge {
    uint32_t origin = kNone, next = kNone;
  };
  struct Way;

  uint32_t End(uint32_t half) const { return Origin(half ^ 1); }
  uint32_t Previous(uint32_t half) const { return Next(Next(half)); }
  uint32_t Apex(uint32_t half) const { return Origin(Previous(half)); }
  int64_t Turn(uint32_t a, uint32_t b, uint32_t c) const {
    return ::Turn(m_points[a], m_points[b], m_points[c]);
  }
  bool IsInCircle(const std::array<uint32_t, 3>& triangle, uint32_t point) const;
  bool IsPassed(uint32_t point, uint32_t from, uint32_t to) const;

  uint32_t AddEdge(uint32_t from, uint32_t to);
  void Join(uint32_t a, uint32_t b, uint32_t c);  // to a triangle
  void Flip(uint32_t half);
  void AddPoint(uint32_t point, uint32_t nearby);
  uint32_t FindTriangle(uint32_t point, uint32_t start) const;
  void MakeDelaunay(std::vector<uint32_t> suspects);

  Way Trace(uint32_t from, uint32_t to) const;
  bool NoteCrossings(const Way& way);
  void LayLastLine(uint32_t half);  // along an edge
  void MakeEdge(const Way& way);
  void Fill(std::span<const uint32_t> rim, uint32_t base);

  std::vector<GridPoint> m_points;   // the last four are the corners of a square round the others
  std::vector<uint32_t> m_halfFrom;  // each point: a half-edge that starts there
  std::vector<HalfEdge> m_halfEdges;
  std::vector<uint32_t> m_firstLine;  // of each edge
  std::vector<Line> m_lines;
  std::vector<Crossing> m_crossings;
};

/*
 * Cuts a polygon with holes into triangles. The loops are projected onto an integer grid in the
 * plane of the first one, where corners that nearly coincide become one place, and the lines
 * between the places constrain a Delaunay triangulation. Lines that cross are cut there and the
 * triangulation is built again. A walk from triangle to triangle then counts how the loops wind,
 * and the triangles within the outline but in no other loop go into the graph. Decisions fall on
 * the grid; the positions in space travel along in Places.
 */
#include "sources/util/mesh/PolygonTriangulation.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/mesh/ConstrainedDelaunay.h"

namespace {

constexpr uint32_t kNone = ConstrainedDelaunay::kNone;

using Loops = std::span<const std::vector<Dtk_pnt>>;
using Line = ConstrainedDelaunay::Line;

// The grid in the plane of a polygon.
struct PolygonPlane {
  Dtk_dir normal;
  Dtk_pnt origin;
  Dtk_dir x{}, y{};  // as long as the steps in a unit

  // The height above the plane is lost. For the corners of the loops both results start at 0 and
  // the longer side ends at about kExtent, because FindPlane has moved the origin and scaled the
  // axes.
  GridPoint Map(const Dtk_pnt& p) const {
    return {std::llround((p - origin).DotProduct(x)), std::llround((p - origin).DotProduct(y))};
  }
};

// None when the outline has no area or a coordinate is no number.
std::optional<PolygonPlane> FindPlane(Loops loops) {
  if (loops.empty()) return {};
  const Dtk_dir area = AreaVector(loops[0]);
  // Put this way round, the test also turns away an area that is not a number.
  if (!(area.Norm() > 0)) return {};
  PolygonPlane plane{.normal = area.GetNormalized(), .origin = loops[0][0]};
  plane.x = plane.normal.AnyPerpendicular();
  plane.y = plane.normal.CrossProduct(plane.x);
  Dtk_Box box;
  for (const auto& loop : loops)
    for (const Dtk_pnt& p : loop) {
      const Dtk_dir v = p - plane.origin;
      if (!std::isfinite(v.SquareNorm())) return {};
      box.Merge(Dtk_pnt{v.DotProduct(plane.x), v.DotProduct(plane.y), 0});
    }
  const double extent = std::max(box.max.x - box.min.x, box.max.y - box.min.y);
  const double stepsPerUnit = ConstrainedDelaunay::kExtent / extent;
  // Area over extent is a mean width: an outline of area 5 in an extent of 10 is 0.5 wide. Times
  // the steps per unit, it must exceed one step.
  if (!(area.Norm() * stepsPerUnit > extent)) return {};  // nowhere wider than a step
  // The box was measured along axes of length one, so the origin has to move before they are
  // scaled.
  plane.origin += box.min.x * plane.x + box.min.y * plane.y;
  plane.x *= stepsPerUnit;
  plane.y *= stepsPerUnit;
  return plane;
}

// Points on the grid. Nearer to each other than the least distance, they are one place.
class Places {
 public:
  uint32_t Add(const GridPoint& grid, const Dtk_TriangulationPoint& point);
  const std::vector<GridPoint>& Grid() const { return m_grid; }
  const Dtk_TriangulationPoint& operator[](uint32_t place) const { return m_points[place]; }

 private:
  std::vector<GridPoint> m_grid;
  std::vector<Dtk_TriangulationPoint> m_points;
  std::unordered_multimap<int64_t, uint32_t> m_cells;  // places by the square that they lie in
};

// Answers the nearest place within reach, or makes a new one. Exactly at the least distance a
// point still counts as new.
uint32_t Places::Add(const GridPoint& grid, const Dtk_TriangulationPoint& point) {
  constexpr int64_t kReach = ConstrainedDelaunay::kLeastDistance, kCellSize = 1024;
  // Shifted by one cell so that coordinates a little below zero don't give a negative index, which
  // would spoil the column's bits in the key: -5 gives 0, 5 gives 1 and 1500 gives 2.
  const auto index = [](int64_t coordinate) { return (coordinate + kCellSize) / kCellSize; };
  const auto key = [](int64_t column, int64_t row) { return column << 32 | row; };
  uint32_t nearest = kNone;
  int64_t distance = kReach * kReach;
  for (int64_t column = index(grid.x - kReach); column <= index(grid.x + kReach); ++column)
    for (int64_t row = index(grid.y - kReach); row <= index(grid.y + kReach); ++row) {
      const auto [first, last] = m_cells.equal_range(key(column, row));
      for (auto place = first; place != last; ++place) {
        const int64_t other = SquareDistance(grid, m_grid[place->second]);
        if (other >= distance) continue;
        distance = other;
        nearest = place->second;
      }
    }
  // The place keeps the position and corner that it was made with; those of the later point are
  // dropped.
  if (nearest != kNone) return nearest;
  const auto place = static_cast<uint32_t>(m_grid.size());
  m_grid.push_back(grid);
  m_points.push_back(point);
  m_cells.emplace(key(index(grid.x), index(grid.y)), place);
  return place;
}

// Corners are numbered through all loops, merged ones included: after an outline of 4 corners, the
// first hole starts at 4. The last line of a loop leads back to its first place.
std::vector<Line> MapLoops(Loops loops, const PolygonPlane& plane, Places& places) {
  std::vector<Line> lines;
  uint32_t corner = 0;
  for (uint32_t loop = 0; loop < loops.size(); ++loop) {
    const size_t first = lines.size();
    for (const Dtk_pnt& p : loops[loop])
      lines.push_back({.from = places.Add(plane.Map(p), {p, corner++}), .loop = loop});
    for (size_t i = first; i < lines.size(); ++i)
      lines[i].to = lines[i + 1 < lines.size() ? i + 1 : first].from;
  }
  return lines;
}

// One of the four ends when it is close, which makes every piece shorter than its line, so that the
// cutting comes to an end. Else a new place on the earlier line.
uint32_t FindCrossing(const Line& earlier, const Line& later, Places& places) {
  // Rounding moves a crossing by up to 0.71 of a step. The extra step keeps a crossing that is
  // close to no end at least the least distance from the ends afterwards, so Add can't merge it
  // with one.
  constexpr double kClose = ConstrainedDelaunay::kLeastDistance + 1;
  const std::vector<GridPoint>& grid = places.Grid();
  const auto at = [&](uint32_t place) {
    return Dtk_pnt{static_cast<double>(grid[place].x), static_cast<double>(grid[place].y), 0};
  };
  const auto turnTo = [&](uint32_t place) {
    return static_cast<double>(Turn(grid[later.from], grid[later.to], grid[place]));
  };
  // The turns measure how far each end of the earlier line lies from the later one, with opposite
  // signs on opposite sides. Turns of 30 and -10 give t = 30 / 40, three quarters of the way.
  const double t = turnTo(earlier.from) / (turnTo(earlier.from) - turnTo(earlier.to));
  const Dtk_pnt crossing = at(earlier.from) + t * (at(earlier.to) - at(earlier.from));
  uint32_t nearest = kNone;
  double distance = kClose;
  for (const uint32_t end : {earlier.from, earlier.to, later.from, later.to}) {
    const double other = (at(end) - crossing).Norm();
    if (other >= distance) continue;
    distance = other;
    nearest = end;
  }
  if (nearest != kNone) return nearest;
  // The same t places the point in space on the earlier line; kNone says that it is no corner of
  // the loops.
  const Dtk_pnt &from = places[earlier.from].position, &to = places[earlier.to].position;
  return places.Add({std::llround(crossing.x), std::llround(crossing.y)},
                    {from + t * (to - from), kNone});
}

std::vector<Line> CutAtCrossings(const ConstrainedDelaunay& triangulation, Places& places) {
  const std::vector<Line>& lines = triangulation.GetLines();
  struct Cut {
    uint32_t line;
    int64_t distance;  // squared, from the line's start
    uint32_t place;
    // Compares the members in their order, so the sort groups the cuts by line and then from its
    // start to its end. The single pass below relies on that.
    auto operator<=>(const Cut&) const = default;
  };
  std::vector<Cut> cuts;
  for (const auto& [earlier, later] : triangulation.GetCrossings()) {
    const uint32_t place = FindCrossing(lines[earlier], lines[later], places);
    const GridPoint& grid = places.Grid()[place];
    for (const uint32_t line : {earlier, later})
      cuts.push_back({line, SquareDistance(places.Grid()[lines[line].from], grid), place});
  }
  std::sort(cuts.begin(), cuts.end());
  std::vector<Line> pieces;
  auto cut = cuts.begin();
  for (uint32_t i = 0; i < lines.size(); ++i) {
    uint32_t from = lines[i].from;
    // Cuts P and Q on a line from A to B leave the pieces A-P, P-Q and Q-B, all with the loop of
    // the line.
    for (; cut != cuts.end() && cut->line == i; ++cut) {
      pieces.push_back({from, cut->place, lines[i].loop});
      from = cut->place;
    }
    pieces.push_back({from, lines[i].to, lines[i].loop});
  }
  return pieces;
}

// Starts again with the crossings as points until no line crosses another.
ConstrainedDelaunay Triangulate(std::vector<Line> lines, Places& places) {
  while (true) {
    // Places are only added, so the numbers in the lines hold from round to round.
    ConstrainedDelaunay triangulation(places.Grid());
    for (const Line& line : lines) triangulation.AddLine(line);
    if (triangulation.GetCrossings().empty()) return triangulation;
    lines = CutAtCrossings(triangulation, places);
  }
}

// How often each loop runs round the triangle that a walk is in.
class Windings {
 public:
  Windings(const ConstrainedDelaunay& triangulation, size_t loops)
      : m_triangulation(triangulation), m_turns(loops) {}

  // The outline must be the only loop around. Turns of 1 for the outline and -1 for a hole make
  // two loops, which is outside; the direction of either doesn't matter.
  bool IsInside() const { return m_turns[0] != 0 && m_loopsAround == 1; }

  // From the triangle on the left of the half-edge to the one on its right.
  void Cross(uint32_t half) {
    const std::vector<Line>& lines = m_triangulation.GetLines();
    // Several lines can share an edge, and each changes the count of its own loop.
    for (uint32_t i = m_triangulation.FirstLineOn(half); i != kNone; i = lines[i].nextOnEdge) {
      int& turns = m_turns[lines[i].loop];
      m_loopsAround -= turns != 0;
      // A line that runs along the half-edge has its left side behind the walk, so a turn is lost:
      // leaving a counter-clockwise outline takes 1 to 0. Against the half-edge a turn is gained.
      // The lines around this one change the number of loops only when turns reaches or leaves 0.
      turns += lines[i].from == m_triangulation.Origin(half) ? -1 : 1;
      m_loopsAround += turns != 0;
    }
  }

 private:
  const ConstrainedDelaunay& m_triangulation;
  std::vector<int> m_turns;
  int m_loopsAround = 0;
};

// A half-edge of each triangle inside the polygon. The walk goes through all triangles and back the
// same way.
std::vector<uint32_t> FindInside(const ConstrainedDelaunay& triangulation, size_t loops) {
  std::vector<uint32_t> inside, path;
  std::vector<bool> isSeen(triangulation.GetNumHalfEdges());
  Windings windings(triangulation, loops);
  const auto enter = [&](uint32_t half) {
    path.push_back(half);
    if (windings.IsInside()) inside.push_back(half);
    // With all three half-edges marked, a triangle is known as seen from whichever side the walk
    // meets it.
    for (int i = 0; i < 3; ++i, half = triangulation.Next(half)) isSeen[half] = true;
  };
  const auto findWayOn = [&](uint32_t half) {
    // Half-edges of one edge differ in the lowest bit, so half ^ 1 is the neighbour's side.
    for (int i = 0; i < 3; ++i, half = triangulation.Next(half))
      if (triangulation.HasTriangle(half ^ 1) && !isSeen[half ^ 1]) return half;
    return kNone;
  };
  // The windings start at zero, so the walk has to start outside all loops.
  enter(triangulation.GetOuterHalfEdge());
  while (!path.empty()) {
    const uint32_t entrance = path.back(), exit = findWayOn(entrance);
    // With no way on, the walk recrosses its entrance from this side, which undoes the change made
    // on the way in and restores the counts for the triangle before.
    windings.Cross(exit != kNone ? exit : entrance);
    if (exit != kNone)
      enter(exit ^ 1);
    else
      path.pop_back();
  }
  return inside;
}

}  // namespace

// Sums a fan of triangles from the first corner. A 2 by 1 rectangle gives 0 + 1 + 1 = 2, along the
// normal about which it runs counter-clockwise. An empty loop gives zero.
Dtk_dir AreaVector(std::span<const Dtk_pnt> loop) {
  Dtk_dir area, previous;
  for (const Dtk_pnt& p : loop) {
    const Dtk_dir next = p - loop[0];
    area += 0.5 * previous.CrossProduct(next);
    previous = next;
  }
  return area;
}

Dtk_TriangulationGraph TriangulateLoops(std::span<const std::vector<Dtk_pnt>> loops) {
  const auto plane = FindPlane(loops);
  if (!plane) return Dtk_TriangulationGraph();
  Places places;
  const std::vector<Line> lines = MapLoops(loops, *plane, places);
  const ConstrainedDelaunay triangulation = Triangulate(lines, places);

  Dtk_TriangulationGraph graph(plane->normal);
  std::vector<uint32_t> pointOfPlace(places.Grid().size(), kNone);
  for (uint32_t half : FindInside(triangulation, loops.size())) {
    std::array<uint32_t, 3> corners;
    for (uint32_t& corner : corners) {
      uint32_t& point = pointOfPlace[triangulation.Origin(half)];
      // A place becomes a point when the first inside triangle uses it, so places outside the
      // polygon leave no points.
      if (point == kNone) point = graph.AddPoint(places[triangulation.Origin(half)]);
      corner = point;
      half = triangulation.Next(half);
    }
    graph.AddTriangle(corners);
  }
  for (const Line& line : triangulation.GetLines()) {
    const uint32_t edge = graph.FindEdge(pointOfPlace[line.from], pointOfPlace[line.to]);
    // Loop numbers are stored one higher because 0 means none: the outline is 1, the first hole 2.
    // Where lines share an edge, the first one keeps it. Lines without an edge in the graph are
    // passed over.
    if (edge != kNone && graph.GetEdges()[edge].loop == 0) graph.SetLoop(edge, line.loop + 1);
  }
  return graph;
}

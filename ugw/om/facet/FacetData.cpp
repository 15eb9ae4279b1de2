/*
 * Turns the corners and points of a mesh into the tables of its data records, and reads or writes
 * these records. The triangle constructor drops an incomplete last triangle, then fills the ends
 * and derives the corners table from the points. Both tables differ between format 45 and the
 * later ones, so a record has to be written in the format it was built for. Serialize of a derived
 * class starts with that of its base.
 */
#include "ugw/om/facet/FacetData.h"

#include <algorithm>
#include <cassert>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr uint32_t kCorners = 3;  // of a triangle

JLTab<uint32_t> PlacesInTriangles(size_t corners) {
  JLTab<uint32_t> places(corners);
  for (size_t i = 0; i < corners; ++i) places[i] = static_cast<uint32_t>(i % kCorners);
  return places;
}

// For each corner the triangle behind the edge from there to the next corner. Where more than two
// triangles share an edge, each has the next one behind it.
JLTab<uint32_t> TrianglesBehindEdges(const JLTab<uint32_t>& points) {
  // The lower point number comes first, so that an edge that runs 1-2 in one triangle and 2-1 in
  // its neighbour compares equal. Sorting then puts the same edges side by side, in order of their
  // corners.
  struct Edge {
    uint32_t low, high;
    uint32_t corner;

    bool IsSame(const Edge& other) const { return low == other.low && high == other.high; }
    auto operator<=>(const Edge&) const = default;
  };
  std::vector<Edge> edges;
  edges.reserve(points.size());
  for (size_t i = 0; i < points.size(); ++i) {
    // The edge from a triangle's last corner leads back to its first: corner 5 is followed by 3.
    // This relies on whole triangles, otherwise next could lie beyond the table.
    const size_t next = i % kCorners == kCorners - 1 ? i + 1 - kCorners : i + 1;
    edges.push_back({std::min(points[i], points[next]), std::max(points[i], points[next]),
                     static_cast<uint32_t>(i)});
  }
  std::ranges::sort(edges);

  JLTab<uint32_t> behind(points.size());
  for (auto first = edges.begin(); first != edges.end();) {
    const auto end = std::find_if(first, edges.end(),
                                  [first](const Edge& edge) { return !edge.IsSame(*first); });
    // Links the edges of one run in a ring. Points 0 1 2, 2 1 3 share the edge 1-2 at corners 1
    // and 3, so behind[1] becomes 3 / 3 = 1 and behind[3] becomes 1 / 3 = 0. An edge alone in its
    // run is its own successor and counts as free.
    for (auto edge = first; edge != end; ++edge) {
      const auto next = edge + 1 == end ? first : edge + 1;
      behind[edge->corner] =
          next == edge ? FACET_int_topology_data::kFreeEdge : next->corner / kCorners;
    }
    first = end;
  }
  return behind;
}

template <class T>
JLTab<float> Coordinates(std::span<const T> vectors) {
  JLTab<float> coordinates;
  coordinates.reserve(3 * vectors.size());
  for (const T& v : vectors) {
    for (double x : {v.x, v.y, v.z}) coordinates.push_back(static_cast<float>(x));
  }
  return coordinates;
}

}  // namespace

FACET_int_topology_data::FACET_int_topology_data(std::span<const uint32_t> points,
                                                 std::span<const uint32_t> normals, int format)
    : count(static_cast<int32_t>(points.size() / kCorners)) {
  assert(points.size() == normals.size());
  const size_t whole = points.size() / kCorners * kCorners;
  // The parameters hide the members of the same name, hence this->. The corners table below is
  // built from the member, which has whole triangles only.
  this->points.assign(points.begin(), points.begin() + static_cast<ptrdiff_t>(whole));
  this->normals.assign(normals.begin(), normals.begin() + static_cast<ptrdiff_t>(whole));
  // Two triangles give 3, 6, and in format 45 a closing 0 behind them, so there the table has one
  // entry more than count.
  for (size_t end = kCorners; end <= whole; end += kCorners) {
    ends.push_back(static_cast<int32_t>(end));
  }
  if (format == 45) ends.push_back(0);
  corners = format == 45 ? PlacesInTriangles(whole) : TrianglesBehindEdges(this->points);
}

void FACET_topology_data::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(constants<int8_t>(0, 104), constant<int32_t>(-1), constant<int8_t>(3), constant<int32_t>(1));
  f(constants<int8_t>(0, f.format() == 45 ? 4 : 1));
}

void FACET_int_topology_data::Serialize(Flux& f) {
  FACET_topology_data::Serialize(f);
  f(ends, constant<int32_t>(1));
  f.format() == 45 ? SerializeCounts45(f) : SerializeLaterCounts(f);
  f(points, normals, corners, constants<int8_t>(0, 2));
}

void FACET_int_topology_data::SerializeCounts45(Flux& f) {
  f(constant<int32_t>(-1), constant<int8_t>(0), constant<int16_t>(-1), constants<int8_t>(0, 13));
  f(count, constants<int32_t>(0, 2), constant<int32_t>(1), constant<int32_t>(0));
  f(constant<int32_t>(1), constants<int32_t>(0, 3), body);
  f(constants<int8_t>(0, 5), constant<int8_t>(1), constants<int8_t>(0, 5));
}

void FACET_int_topology_data::SerializeLaterCounts(Flux& f) {
  f(constant<int8_t>(0), constant<int16_t>(-1), constants<int8_t>(0, 3), constant<int32_t>(-1));
  f(constant<int8_t>(0), count, constants<int32_t>(0, 3), constant<int32_t>(1), body);
  // Has to follow the call above, as count gets its value there when reading. 12 triangles give
  // 11, none gives -1; a negative count is treated as none, which also keeps the subtraction from
  // overflowing.
  const int32_t lastTriangle = std::max(count, 0) - 1;  // a count that was read may be anything
  f(constant<int32_t>(3), constant(lastTriangle), constants<int32_t>(0, 8));
  f(constant<int8_t>(1), constant<int16_t>(0));
}

void FACET_model_data::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(tolerances);
  if (f.format() == 45) {
    f(constant<int32_t>(-1), topology, constant<int8_t>(0), constants<int8_t>(-1, 10));
  } else {
    f(topology, constant<int32_t>(-1), constant<int8_t>(0), constants<int8_t>(-1, 16));
  }
  f(pointCount, normalCount, thirdCount, model);
}

FACET_float_model_data::FACET_float_model_data(std::span<const Dtk_pnt> points,
                                               std::span<const Dtk_dir> normals)
    : points(Coordinates(points)), normals(Coordinates(normals)) {
  // Here points is the parameter, not the member. The count is that of points, not of floats: 4
  // points give 4, while the member holds 12 coordinates.
  pointCount = static_cast<int32_t>(points.size());
  normalCount = static_cast<int32_t>(normals.size());
}

void FACET_float_model_data::Serialize(Flux& f) {
  FACET_model_data::Serialize(f);
  f(points, normals, third);
}

}  // namespace Dtk_Ugw::UGS

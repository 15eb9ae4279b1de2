#include "sources/util/mesh/FaceTriangles.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "sources/util/mesh/PolygonTriangulation.h"

namespace {

constexpr double kSmallestTurn = 1e-9;  // radians
constexpr double kSameCorner = 1e-6;    // as a part of the outline's extent

using Loops = Dtk_mesh_face::Loops;

void AppendStrip(const Dtk_IndexTab& strip, Dtk_IndexTab& triangles) {
  for (size_t i = 0; i + 2 < strip.Count(); ++i) {
    const size_t odd = i % 2;  // every second triangle of a strip is turned round
    triangles.Append({strip[i], strip[i + 1 + odd], strip[i + 2 - odd]});
  }
}

void AppendFan(const Dtk_IndexTab& fan, Dtk_IndexTab& triangles) {
  for (size_t i = 1; i + 1 < fan.Count(); ++i) triangles.Append({fan[0], fan[i], fan[i + 1]});
}

// The loops of a polygon, each without a last corner that repeats its first.
struct Polygon {
  std::vector<std::vector<Dtk_pnt>> loops;
  std::vector<uint32_t> vertices;  // of all corners, loop by loop

  Polygon(const Loops& source, const Dtk_mesh& mesh);
};

Polygon::Polygon(const Loops& source, const Dtk_mesh& mesh) {
  Dtk_Box outline;
  for (const Dtk_IndexTab& indices : source) {
    std::vector<Dtk_pnt>& loop = loops.emplace_back();
    for (const uint32_t vertex : indices) loop.push_back(mesh.GetVertexPosition(vertex));
    if (loops.size() == 1)
      for (const Dtk_pnt& corner : loop) outline.Merge(corner);
    const double tolerance = kSameCorner * (outline.max - outline.min).Norm();
    if (loop.size() > 1 && (loop.back() - loop.front()).Norm() <= tolerance) loop.pop_back();
    vertices.insert(vertices.end(), indices.begin(),
                    indices.begin() + static_cast<std::ptrdiff_t>(loop.size()));
  }
}

// By how much a convex outline turns at each corner: 0 where it goes straight on. Empty when the
// outline isn't convex or two corners are one.
std::vector<double> TurnsWhenConvex(const std::vector<Dtk_pnt>& outline) {
  const size_t count = outline.size();
  const Dtk_dir normal = AreaVector(outline).GetNormalized();
  const auto side = [&](size_t i) {
    const Dtk_dir step = outline[(i + 1) % count] - outline[i % count];
    return step - step.DotProduct(normal) * normal;
  };
  std::vector<double> turns;
  double sum = 0;
  for (size_t i = 0; i < count; ++i) {
    const Dtk_dir from = side(i + count - 1), to = side(i);
    turns.push_back(AngleAroundAxis({from, to, normal}, kSmallestTurn));
    sum += turns.back();
    if (to.SquareNorm() == 0 || turns.back() > std::numbers::pi - kSmallestTurn) return {};
  }
  return sum < 3 * std::numbers::pi ? turns : std::vector<double>();  // else it runs round twice
}

Dtk_MeshVertex MeanVertex(const std::vector<uint32_t>& corners, const Dtk_mesh& mesh) {
  constexpr int32_t Dtk_RGB::*kComponents[] = {&Dtk_RGB::red, &Dtk_RGB::green, &Dtk_RGB::blue,
                                               &Dtk_RGB::alpha};
  const auto count = static_cast<int32_t>(corners.size());
  Dtk_MeshVertex mean;
  mean.color = {0, 0, 0, 0};
  for (const uint32_t corner : corners) {
    const Dtk_MeshVertex vertex = mesh.GetVertex(corner);
    mean.position += Dtk_dir(vertex.position) / count;
    mean.normal += vertex.normal / count;
    mean.u += vertex.u / static_cast<float>(count);
    mean.v += vertex.v / static_cast<float>(count);
    for (const auto component : kComponents) mean.color.*component += vertex.color.*component;
  }
  for (const auto component : kComponents) mean.color.*component /= count;
  return mean;
}

// Convex ones are split at a new vertex in their middle.
void AppendPolygon(const Dtk_IndexTab& indices, Dtk_mesh& mesh, Dtk_IndexTab& triangles) {
  const Polygon polygon({indices}, mesh);
  const std::vector<uint32_t>& corners = polygon.vertices;
  if (corners.size() == 3) {
    triangles.Append({corners[0], corners[1], corners[2]});
  } else if (TurnsWhenConvex(polygon.loops[0]).empty()) {
    Dtk_TriangulatePolygon({indices}, mesh, triangles);
  } else {
    const uint32_t centre = mesh.AddVertex(MeanVertex(corners, mesh));
    for (size_t i = 0; i < corners.size(); ++i)
      triangles.Append({centre, corners[i], corners[(i + 1) % corners.size()]});
  }
}

// The triangles of an outline with up to five corners that needs no search for them. Else none.
Dtk_IndexTab SplitSmallOutline(const Polygon& polygon) {
  const std::vector<uint32_t>& c = polygon.vertices;
  if (c.size() == 3) return {c[0], c[1], c[2]};
  const std::vector<double> turns = TurnsWhenConvex(polygon.loops[0]);
  if (turns.size() == 4 && turns[1] > 0 && turns[3] > 0)
    return {c[0], c[1], c[2], c[0], c[2], c[3]};
  if (turns.size() != 5 || std::ranges::count(turns, 0) != 1) return {};
  const auto flat = static_cast<size_t>(std::ranges::find(turns, 0) - turns.begin());
  const auto at = [&](size_t i) { return c[(flat + i) % 5]; };
  return {at(4), at(0), at(3), at(0), at(2), at(3), at(0), at(1), at(2)};
}

void AppendPolygonWithHoles(const Loops& loops, Dtk_mesh& mesh, Dtk_IndexTab& triangles) {
  Dtk_IndexTab split;
  if (loops.Count() == 1) split = SplitSmallOutline(Polygon(loops, mesh));
  if (split.IsEmpty()) return Dtk_TriangulatePolygon(loops, mesh, triangles);
  triangles.Append(split);
}

void WriteFlatNormals(const Dtk_mesh_face& face, size_t firstTriangle, Dtk_mesh& mesh) {
  for (size_t i = firstTriangle; i < face.GetNumTriangles(); ++i) {
    const Dtk_dir normal = face.GetTriangleNormal(i).GetNormalized();
    if (normal.SquareNorm() == 0) continue;
    for (const uint32_t vertex : face.GetTriangleIndices(i)) mesh.SetVertexNormal(vertex, normal);
  }
}

}  // namespace

void Dtk_TriangulatePolygon(const Loops& loops, Dtk_mesh& mesh, Dtk_IndexTab& triangles) {
  const Polygon polygon(loops, mesh);
  const Dtk_TriangulationGraph graph = TriangulateLoops(polygon.loops);
  std::vector<uint32_t> vertices;
  for (const auto& [position, corner] : graph.GetPoints())
    vertices.push_back(corner != Dtk_TriangulationGraph::kNone
                           ? polygon.vertices[corner]
                           : mesh.AddVertex({.position = position, .normal = graph.GetNormal()}));

  // The largest one comes last: vertices keep the normal of their last triangle, and that of a
  // sliver says little about the surface.
  std::vector<std::pair<double, uint32_t>> order;
  for (const Dtk_TriangulationTriangle& triangle : graph.GetTriangles()) {
    std::vector<Dtk_pnt> corners;
    for (const uint32_t point : triangle.points)
      corners.push_back(graph.GetPoints()[point].position);
    order.emplace_back(AreaVector(corners).Norm(), static_cast<uint32_t>(order.size()));
  }
  std::ranges::sort(order);
  for (const auto& [area, triangle] : order)
    for (const uint32_t point : graph.GetTriangles()[triangle].points)
      triangles.PushBack(vertices[point]);
}

bool Pdtk_IsNonDegenerateTriangle(const std::array<uint32_t, 3>& vertices, const Dtk_mesh& mesh) {
  constexpr double kTolerance = 1e-8;  // the square of a length
  const Dtk_pnt corner = mesh.GetVertexPosition(vertices[0]);
  const Dtk_dir u = mesh.GetVertexPosition(vertices[1]) - corner;
  const Dtk_dir w = mesh.GetVertexPosition(vertices[2]) - corner;
  return std::abs(u.Norm() * w.Norm() - std::abs(u.DotProduct(w))) >= kTolerance;
}

void Dtk_mesh_face::ConvertToTriangles(const Dtk_mesh::Kinds& kinds) {
  if (!m_mesh) return;
  if (kinds.strips)
    for (const Dtk_IndexTab& strip : std::exchange(m_strips, {})) AppendStrip(strip, m_triangles);
  if (kinds.fans)
    for (const Dtk_IndexTab& fan : std::exchange(m_fans, {})) AppendFan(fan, m_triangles);
  if (kinds.polygons)
    for (const Dtk_IndexTab& polygon : std::exchange(m_polygons, {}))
      AppendPolygon(polygon, *m_mesh, m_triangles);
  if (!kinds.polygonsWithHoles) return;
  const size_t firstTriangle = GetNumTriangles();
  for (const Loops& loops : std::exchange(m_polygonsWithHoles, {}))
    AppendPolygonWithHoles(loops, *m_mesh, m_triangles);
  WriteFlatNormals(*this, firstTriangle, *m_mesh);
}

void Dtk_mesh::ConvertToTriangles(const Kinds& kinds) {
  for (const auto& face : m_faces) face->ConvertToTriangles(kinds);
}

/*
 * Computes weights, signed areas and a fitted frame for polygons given as a list of vertices. The
 * weights are made from cotangents at the vertices, with a separate way for points on an edge.
 */
#include "sources/tslib/geometry/Polygons.h"

#include <numeric>

double IwCotangentAt(const IwVector3d& a, const IwVector3d& b, const IwVector3d& c) {
  // Twice the area of the triangle, that is, both sides times the sine. The dot product has the
  // cosine instead, so their quotient is the cotangent.
  const double area = (c - b).CrossProduct(a - b).Length();
  return area < kIwZero ? 1 : (a - b).Dot(c - b) / area;
}

std::optional<std::vector<double>> IwPolygonWeights(const IwVector3d& point,
                                                    std::span<const IwVector3d> vertices) {
  const size_t count = vertices.size();
  if (count > 4) return std::nullopt;
  std::vector<double> weights(count);
  for (size_t i = 0; i < count; ++i) {
    const size_t next = (i + 1) % count;
    const IwVector3d edge = vertices[next] - vertices[i];
    const double beside = edge.CrossProduct(point - vertices[i]).Length();
    // On an edge the general formula breaks down, so the two ends share the weight by distance,
    // and the other vertices keep 0. A point 1 from the first end and 3 from the next gives 0.75
    // and 0.25.
    if (edge.IsZero() || beside >= IwZeroBeside(point.LargestCoordinate())) continue;
    const double behind = point.DistanceTo(vertices[i]);
    const double ahead = point.DistanceTo(vertices[next]);
    weights[i] = ahead / (behind + ahead);
    weights[next] = behind / (behind + ahead);
    return weights;
  }

  for (size_t i = 0; i < count; ++i) {
    const IwVector3d way = point - vertices[i];
    if (way.IsZero()) continue;
    // At the centre of a unit square both angles are 45 degrees, so each vertex gets (1 + 1) / 0.5
    // = 4, and 0.25 once divided by the sum.
    weights[i] = (IwCotangentAt(point, vertices[i], vertices[(i + 1) % count]) +
                  IwCotangentAt(point, vertices[i], vertices[(i + count - 1) % count])) /
                 way.LengthSquared();
  }
  const double sum = std::reduce(weights.begin(), weights.end());
  if (sum == 0) return std::nullopt;
  for (double& weight : weights) weight /= sum;
  return weights;
}

double IwPolygonArea(std::span<const IwVector3d> vertices, const IwVector3d& normal) {
  const IwVector3d unit = *normal.Unitized();
  double twice = 0;
  for (size_t i = 2; i < vertices.size(); ++i) {
    // A fan of triangles from the first vertex. Their areas are signed, so what a concave polygon
    // counts too much is taken off again. Fewer than three vertices give 0.
    twice += IwTripleProduct(unit, vertices[i - 1] - vertices[0], vertices[i] - vertices[0]);
  }
  return twice / 2;
}

IwResult<IwPolygonPlane> IwPlanarFrameOfPolygon(std::span<const IwVector3d> vertices,
                                                const IwVector3d& normal, IwExtent2d box,
                                                double deviation) {
  if (vertices.size() < 3) return {IwStatus::kError};
  // The first axis needs a length, so the last vertex is paired with the first one that differs
  // from it. If none does, there is no plane to find.
  const auto other = std::ranges::find_if(
      vertices, [&](const IwVector3d& vertex) { return !(vertices.back() - vertex).IsZero(); });
  if (other == vertices.end() || normal.IsZero()) return {IwStatus::kDegenerate};

  const IwVector3d sum = std::accumulate(vertices.begin(), vertices.end(), IwVector3d{});
  IwPolygonPlane plane{{}, box, deviation};
  plane.placement.SetFromZAxis(sum / static_cast<double>(vertices.size()), normal,
                               vertices.back() - *other);
  for (const IwVector3d& vertex : vertices) {
    const IwVector2d uv = plane.placement.MapPointToLocalUV(vertex);
    // The local coordinates hold no height, so mapping them back moves the vertex onto the plane,
    // and the way between is its deviation.
    const double distance = plane.placement.MapUVToGlobal(uv).DistanceTo(vertex);
    if (distance > kIwZero) plane.deviation = std::max(plane.deviation, distance);
    plane.box.AddPoint(uv);
  }
  return {IwStatus::kSuccess, plane};
}

#include "ugw/writer/bodies/BodyExtent.h"

#include <cmath>
#include <numbers>

#include "numeric/PeriodicValue.h"
#include "xt/graph/NodeTypes.h"

namespace Dtk_Ugw::Parasolid::SAnalyse {
namespace {

using Graph = XMT_Lowlevel_Accessors;

std::optional<Dtk_pnt> PointOfVertex(const Graph& graph, int vertex) {
  return graph.GetVectorField(graph.GetNodeRefField(vertex, "point"), "pvec");
}

// The points of an edge on a circle or an ellipse where a coordinate is largest or smallest, but
// for its ends.
void MergeTurningPoints(const Graph& graph, int edge, int curve, Dtk_Box& box) {
  const bool isCircle = graph.GetNodeType(curve) == kXmtCircle;
  const double major =
      isCircle ? graph.GetRealField(curve, "radius") : graph.GetRealField(curve, "major_radius");
  const double minor = isCircle ? major : graph.GetRealField(curve, "minor_radius");
  const auto vector = [&](XMT_FieldName name) {
    return Dtk_dir(graph.GetVectorField(curve, name).value_or(Dtk_pnt()));
  };
  const Dtk_pnt centre = vector("centre");
  const Dtk_dir x = vector("x_axis"), y = vector("normal").CrossProduct(x);

  const auto angleAtEnd = [&](int halfedge) {
    const auto end = PointOfVertex(graph, graph.GetNodeRefField(halfedge, "vertex"));
    if (!end) return 0.0;  // the edge is a whole circle or ellipse
    const Dtk_dir arm(*end - centre);
    return std::atan2(major * arm.DotProduct(y), minor * arm.DotProduct(x));
  };
  const int halfedge = graph.GetNodeRefField(edge, "halfedge");
  double from = angleAtEnd(graph.GetNodeRefField(halfedge, "other")), to = angleAtEnd(halfedge);
  if (!graph.IsSensePositive(curve)) std::swap(from, to);
  constexpr double kTurn = 2 * std::numbers::pi;
  if (to <= from) to += kTurn;

  const Dtk_dir p = major * x, q = minor * y;
  for (const double extreme : {std::atan2(q.x, p.x), std::atan2(q.y, p.y), std::atan2(q.z, p.z)}) {
    for (const double angle : {extreme, extreme + kTurn / 2}) {
      const double onCurve = PeriodicValue(angle, from, from + kTurn);
      if (onCurve < to) box.Merge(centre + std::cos(onCurve) * p + std::sin(onCurve) * q);
    }
  }
}

}  // namespace

// Faces on planes, cylinders and cones reach furthest on their edges.
Dtk_Box FindBox(const Graph& graph, const Topology& topology) {
  for (const int face : topology.faces) {
    const int surface = graph.GetNodeType(graph.GetNodeRefField(face, "surface"));
    if (surface != kXmtPlane && surface != kXmtCylinder && surface != kXmtCone) return {};
  }
  Dtk_Box box;
  for (const int vertex : topology.vertices) {
    if (const auto point = PointOfVertex(graph, vertex)) box.Merge(*point);
  }
  for (const int edge : topology.edges) {
    const int curve = CurveOfEdge(graph, edge);
    const int type = graph.GetNodeType(curve);
    if (type == kXmtLine) continue;
    if (type != kXmtCircle && type != kXmtEllipse) return {};
    MergeTurningPoints(graph, edge, curve, box);
  }
  return box;
}

}  // namespace Dtk_Ugw::Parasolid::SAnalyse

// The formulas of the surface records.
#include <cmath>
#include <numbers>

#include "numeric/BSplineSurface.h"
#include "tests/xt/WrittenGeometry.h"

namespace {

using Place = WrittenSurface::Place;
using std::numbers::pi;

WrittenSurface Plane(const WrittenGeometry& geometry, int node) {
  const WrittenFrame frame(geometry, node, "pvec", "normal");
  const auto evaluate = [=](const UV& uv) {
    return Place{frame.origin + uv[0] * frame.x + uv[1] * frame.y, {frame.x, frame.y}};
  };
  const auto invert = [=](const Dtk_pnt& p) {
    return UV{frame.x.DotProduct(p - frame.origin), frame.y.DotProduct(p - frame.origin)};
  };
  return {.evaluate = evaluate, .invert = invert};
}

// The radius grows by the slope along the axis; v is the height.
WrittenSurface Cone(const WrittenGeometry& geometry, int node, double radius, double slope) {
  const WrittenFrame frame(geometry, node, "pvec", "axis");
  const auto evaluate = [=](const UV& uv) {
    const Dtk_dir out = frame.Radial(uv[0]);
    const double r = radius + slope * uv[1];
    return Place{frame.origin + r * out + uv[1] * frame.z,
                 {r * frame.z.CrossProduct(out), slope * out + frame.z}};
  };
  ParameterAxis height;
  if (slope > 0) height.low = -radius / slope;
  const auto invert = [=](const Dtk_pnt& p) {
    const double v = (frame.Height(p) + slope * (frame.Radius(p) - radius)) / (1 + slope * slope);
    return UV{frame.Angle(p), std::max(v, height.low)};
  };
  return {evaluate, {AngleAxis(0, 2 * pi, true), height}, invert};
}

WrittenSurface Cone(const WrittenGeometry& geometry, int node) {
  const double radius = geometry.Graph().GetRealField(node, "radius");
  if (radius < 0) throw BadGeometry(node, "its radius is negative");
  return Cone(geometry, node, radius,
              geometry.Length(node, "sin_half_angle") / geometry.Length(node, "cos_half_angle"));
}

// A tube that reaches over the axis ends there. A sphere has the major radius 0.
WrittenSurface Torus(const WrittenGeometry& geometry, int node, double major, double minor) {
  if (major <= -minor) throw BadGeometry(node, "nothing is left of it");
  const WrittenFrame frame(geometry, node, "centre", "axis");
  const auto evaluate = [=](const UV& uv) {
    const Dtk_dir out = frame.Radial(uv[0]);
    const double across = minor * std::cos(uv[1]), up = minor * std::sin(uv[1]);
    return Place{frame.origin + (major + across) * out + up * frame.z,
                 {(major + across) * frame.z.CrossProduct(out), across * frame.z - up * out}};
  };
  const double reach = major > minor ? pi : std::acos(-major / minor);
  const auto invert = [=](const Dtk_pnt& p) {
    const double v = std::atan2(frame.Height(p), frame.Radius(p) - major);
    return UV{frame.Angle(p), std::clamp(v, -reach, reach)};
  };
  return {evaluate, {AngleAxis(0, 2 * pi, true), AngleAxis(-reach, reach, major >= minor)}, invert};
}

WrittenSurface BSurface(const XMT_Lowlevel_Accessors& graph, int node) {
  const int nurbs = graph.GetNodeRefField(node, "nurbs");
  const auto get = [&](XMT_FieldName field) { return graph.GetIntField(nurbs, field); };
  BSplineSurface net{get("u_degree"),
                     get("v_degree"),
                     get("vertex_dim"),
                     ReadKnots(graph, get("u_knots"), get("u_knot_mult")),
                     ReadKnots(graph, get("v_knots"), get("v_knot_mult")),
                     graph.GetRealArrayField(get("bspline_vertices"), "vertices")};
  net.points.resize(static_cast<size_t>(get("n_u_vertices") * get("n_v_vertices") * net.dimension));
  if (!IsValid(net) || net.dimension != 3 + get("rational")) throw BadGeometry(node, "no B-spline");
  const auto evaluate = [net](const UV& uv) {
    std::array<double, 12> r{};
    if (net.dimension == 4)
      EvaluateRational(net, Locate(net, uv[0], uv[1]), {1, 1, 1}, r);
    else
      Evaluate(net, Locate(net, uv[0], uv[1]), {1, 1, 1}, r);
    return Place{{r[0], r[1], r[2]}, {Dtk_dir(r[6], r[7], r[8]), Dtk_dir(r[3], r[4], r[5])}};
  };
  if (get("u_closed") > get("u_periodic") || get("v_closed") > get("v_periodic"))
    throw BadGeometry(node, "closed, but not periodic");
  const auto axisOf = [&](const std::vector<double>& knots, int degree, bool isPeriodic,
                          XMT_FieldName extended) {
    ParameterAxis axis = KnotAxis(knots, degree, isPeriodic);
    const std::vector<double> ends =
        graph.GetRealArrayField(graph.GetNodeRefField(node, "data"), extended);
    if (ends.size() == 2) {
      axis.before = std::max(axis.low - ends[0], 0.0);
      axis.behind = std::max(ends[1] - axis.high, 0.0);
    }
    return axis;
  };
  return {evaluate,
          {axisOf(net.uKnots, net.uDegree, get("u_periodic"), "extended_uint"),
           axisOf(net.vKnots, net.vDegree, get("v_periodic"), "extended_vint")}};
}

WrittenSurface Swept(WrittenGeometry& geometry, int node) {
  const WrittenCurve& section = geometry.Curve(geometry.Graph().GetNodeRefField(node, "section"));
  const Dtk_dir sweep = geometry.UnitVector(node, "sweep");
  const auto evaluate = [&section, sweep](const UV& uv) {
    const auto [point, slope] = section.At(uv[0]);
    return Place{point + uv[1] * sweep, {slope, sweep}};
  };
  const auto bestV = [&section, sweep](double u, const Dtk_pnt& p) {
    return sweep.DotProduct(p - section.At(u).point);
  };
  return {.evaluate = evaluate, .axes = {section.axis, {}}, .bestV = bestV};
}

// The profile's parameters, as far as it stays on one side of the axis.
ParameterAxis ProfileAxis(const XMT_Lowlevel_Accessors& graph, int node, ParameterAxis axis) {
  const double start = graph.GetRealField(node, "start_param");
  const double end = graph.GetRealField(node, "end_param");
  if (start == XMT_Lowlevel::kNullReal && end == XMT_Lowlevel::kNullReal) return axis;
  const double low = start == XMT_Lowlevel::kNullReal ? axis.low : start;
  const double high = end == XMT_Lowlevel::kNullReal ? axis.high : end;
  if (!(low < high)) throw BadGeometry(node, "ends before it starts");
  if (std::isfinite(high - low)) axis.breaks = axis.Cut(low, high);
  return {low, high, false, axis.breaks};
}

WrittenSurface Spun(WrittenGeometry& geometry, int node) {
  const WrittenCurve& profile = geometry.Curve(geometry.Graph().GetNodeRefField(node, "profile"));
  const Dtk_Axis axis{geometry.Vector(node, "base"), geometry.UnitVector(node, "axis")};
  const auto evaluate = [&profile, axis](const UV& uv) {
    const auto [start, slope] = profile.At(uv[0]);
    const Dtk_pnt point = start.RotateAroundAxis(axis, uv[1]);
    return Place{
        point,
        {slope.Rotate(axis.direction, uv[1]), axis.direction.CrossProduct(point - axis.point)}};
  };
  const auto bestV = [&profile, axis](double u, const Dtk_pnt& p) {
    const Dtk_dir from = axis.direction.CrossProduct(profile.At(u).point - axis.point);
    const Dtk_dir to = axis.direction.CrossProduct(p - axis.point);
    return std::atan2(Dtk_dir::TripleProduct(axis.direction, from, to), from.DotProduct(to));
  };
  return {.evaluate = evaluate,
          .axes = {ProfileAxis(geometry.Graph(), node, profile.axis), AngleAxis(0, 2 * pi, true)},
          .bestV = bestV};
}

// A surface that is known by its points. Differences of the fourth order give its slopes.
WrittenSurface FromPoints(const std::function<Dtk_pnt(const UV&)>& pointAt,
                          const std::array<ParameterAxis, 2>& axes) {
  constexpr double kRelativeStep = 1e-4, kEndlessStep = 1e-5;
  const auto evaluate = [=](const UV& uv) {
    Place place{pointAt(uv), {}};
    for (const size_t i : {0u, 1u}) {
      const double h = axes[i].IsFinite() ? kRelativeStep * axes[i].Period() : kEndlessStep;
      const auto across = [&](double step) {
        UV before = uv, after = uv;
        before[i] -= step, after[i] += step;
        return pointAt(after) - pointAt(before);
      };
      place.slopes[i] = (8 * across(h) - across(2 * h)) / (12 * h);
    }
    return place;
  };
  return {evaluate, axes};
}

WrittenSurface Offset(WrittenGeometry& geometry, int node) {
  const WrittenSurface& base = geometry.Surface(geometry.Graph().GetNodeRefField(node, "surface"));
  const double distance =
      geometry.Graph().GetRealField(node, "offset") * (base.isPositive ? 1 : -1);
  // Where the base shrinks to a point, the normal is that of the places beside it; beyond, it would
  // turn round.
  const auto pointAt = [&base, distance](const UV& uv) {
    constexpr double kBeside = 1e-9;
    UV inside = uv;
    for (const size_t i : {0u, 1u})
      if (const ParameterAxis& axis = base.axes[i]; !axis.isPeriodic && axis.IsFinite())
        inside[i] = std::clamp(uv[i], std::lerp(axis.low, axis.high, kBeside),
                               std::lerp(axis.high, axis.low, kBeside));
    const Place place = base.At(uv);
    const Dtk_dir beside = base.At(inside).Normal();
    Dtk_dir normal = place.Normal();
    if (normal.Norm() < beside.Norm()) normal = beside;
    if (normal.DotProduct(beside) < 0) normal.Reverse();
    return place.point + distance * normal.GetNormalized();
  };
  WrittenSurface offset = FromPoints(pointAt, base.axes);
  offset.invert = base.invert;  // no search: another part of the base may be nearer
  return offset;
}

// A ball rolls along the spine; v runs from 0 to 1 between the points where it touches.
WrittenSurface Blend(WrittenGeometry& geometry, int node) {
  const XMT_Lowlevel_Accessors& graph = geometry.Graph();
  const WrittenCurve& spine = geometry.Curve(graph.GetNodeRefField(node, "spine"));
  std::vector<const WrittenSurface*> supports;
  for (const int support : graph.GetNodeRefArrayField(node, "surface"))
    supports.push_back(&geometry.Surface(support));
  if (!spine.isPositive) std::swap(supports[0], supports[1]);
  const auto pointAt = [&spine, supports](const UV& uv) {
    const Dtk_pnt centre = spine.At(uv[0]).point;
    const Dtk_dir from = supports[0]->At(supports[0]->Project(centre)).point - centre;
    const Dtk_dir to = supports[1]->At(supports[1]->Project(centre)).point - centre;
    const Dtk_dir axis = from.CrossProduct(to);
    return centre + from.Rotate(axis, uv[1] * std::atan2(axis.Norm(), from.DotProduct(to)));
  };
  return FromPoints(pointAt, {spine.axis, {.breaks = {0, 0.5, 1}}});
}

WrittenSurface Shape(WrittenGeometry& geometry, int node) {
  const XMT_Lowlevel_Accessors& graph = geometry.Graph();
  switch (graph.GetNodeType(node)) {
    case 50:
      return Plane(geometry, node);
    case 51:
      return Cone(geometry, node, geometry.Length(node, "radius"), 0);
    case 52:
      return Cone(geometry, node);
    case 53:
      return Torus(geometry, node, 0, geometry.Length(node, "radius"));
    case 54:
      return Torus(geometry, node, graph.GetRealField(node, "major_radius"),
                   geometry.Length(node, "minor_radius"));
    case 56:
      return Blend(geometry, node);
    case 60:
      return Offset(geometry, node);
    case 67:
      return Swept(geometry, node);
    case 68:
      return Spun(geometry, node);
    case 124:
      return BSurface(graph, node);
    default:
      throw BadGeometry(node, "no known kind of surface");
  }
}

}  // namespace

WrittenSurface ReadSurface(WrittenGeometry& geometry, int node) {
  WrittenSurface surface = Shape(geometry, node);
  surface.isPositive = geometry.Graph().IsSensePositive(node);
  return surface;
}

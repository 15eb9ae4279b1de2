/*
 * Builds circular and elliptic arcs as rational B-spline curves of degree two or five. Both
 * degrees share the checks of the circle and the sweep. The quadratic arc maps a unit arc onto the
 * circle's axes, while the quintic one is cut out of a whole circle made as a single piece. The
 * elliptic arc takes either kind about the origin and squeezes its poles.
 */
#include "numeric/RationalArc.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

constexpr double kTurn = 360;
constexpr double kEndTolerance = 1e-7;  // to which the ends of a quintic arc are found

// Above 0, and at most a turn. What misses a turn by rounding is one.
double SweepOf(gw_angles angles) {
  // From 350 to 10 the difference is -340, which gives a sweep of 20. Equal angles give a whole
  // turn, and so does a difference above 360.
  const double difference = angles.end - angles.start;
  const double sweep = difference > 0 ? difference : kTurn + std::fmod(difference, kTurn);
  return sweep > kTurn - IwZeroBeside(kTurn) ? kTurn : sweep;
}

struct Circle {
  gw_vec3 centre;
  gw_vec3 x;  // both as long as the radius
  gw_vec3 y;

  gw_vec3 Radial(double degrees) const {
    return std::cos(IwRadians(degrees)) * x + std::sin(IwRadians(degrees)) * y;
  }
};

std::optional<Circle> CircleOf(const IwAxes& axes, double radius, gw_angles angles) {
  const std::optional<gw_vec3> x = gw_vec_unit(axes.x);
  const std::optional<gw_vec3> y = gw_vec_unit(axes.y);
  // The sum stops being finite as soon as one of the three numbers isn't, so one test covers them
  // all.
  if (!x || !y || !std::isfinite(radius + angles.start + angles.end)) return std::nullopt;
  return Circle{axes.origin, radius * *x, radius * *y};
}

// The whole circle as one Bezier piece that starts and ends at the seam.
gw_curve QuinticCircle(const Circle& circle, double seam) {
  // Offsets from the centre in radii, then the weight. At parameter 0.5 the weighted sums are -40
  // outwards, 0 ahead and 40 for the weight, which is the point opposite the seam.
  constexpr std::array<std::array<double, 3>, 6> kOutAheadWeight{
      {{1, 0, 5}, {1, 4, 1}, {-3, 2, 1}, {-3, -2, 1}, {1, -4, 1}, {1, 0, 5}}};
  gw_curve curve = gw_curve_alloc(6, 5);
  std::ranges::fill(std::span(curve.knots).last(6), 1);
  size_t i = 0;
  for (const auto& [out, ahead, weight] : kOutAheadWeight) {
    const gw_vec3 way = out * circle.Radial(seam) + ahead * circle.Radial(seam + 90);
    curve.SetPole(i++, gw_hpoint_from_weighted(circle.centre + way, weight));
  }
  return curve;
}

}  // namespace

gw_result<gw_curve> gw_arc_quadratic(const IwAxes& axes, double radius, gw_angles angles) {
  const std::optional<Circle> circle = CircleOf(axes, radius, angles);
  if (!circle) return {failed};
  const double sweep = SweepOf(angles);
  if (IwRadians(sweep) < kIwZeroAngle) return {gw_fail(gw_error::empty, iw_site::kArcTangents)};
  // The spare degree keeps a sweep just above a multiple of 90 from costing one more piece.
  const int pieces = sweep <= 91 ? 1 : sweep <= 181 ? 2 : sweep <= 271 ? 3 : 4;
  const BSpline unit = RationalArc(IwRadians(angles.start), IwRadians(sweep), pieces);

  gw_curve arc = gw_curve_alloc(PointCount(unit), 2);
  for (size_t i = 0; i < PointCount(unit); ++i) {
    const double* p = &unit.points[3 * i];
    // The unit arc's poles are already multiplied by their weight p[2], so the centre has to be as
    // well.
    const gw_vec3 weighted = p[0] * circle->x + p[1] * circle->y + p[2] * circle->centre;
    arc.SetPole(i, {weighted.x, weighted.y, weighted.z, p[2]});
  }
  // Starts at 1 because i - 1 would wrap round at 0. Four pieces give 0, 0.25, 0.5, 0.75 and 1
  // twice each, and the last knot, 1.25 by the formula, is held at 1.
  for (size_t i = 1; i < arc.knots.size(); ++i) {
    arc.knots[i] = std::min(static_cast<double>((i - 1) / 2) / pieces, 1.0);
  }
  return {ok, std::move(arc)};
}

gw_result<gw_curve> gw_arc_quintic(const IwAxes& axes, double radius, gw_angles angles) {
  const std::optional<Circle> circle = CircleOf(axes, radius, angles);
  if (!circle) return {failed};
  const double sweep = SweepOf(angles);
  // The seam lies opposite the middle of the arc: a sweep of 90 from 0 puts it at -135, with the
  // ends 135 and 225 degrees on from it.
  const double gap = (kTurn - sweep) / 2;  // from the seam to each end
  const gw_curve whole = QuinticCircle(*circle, angles.start - gap);
  if (sweep == kTurn) return {ok, whole};

  const auto find = [&](double fromSeam) {
    const gw_vec3 point = circle->centre + circle->Radial(angles.start - gap + fromSeam);
    // The parameter doesn't run evenly with the angle, so the share of the turn is just a first
    // guess for the projection.
    return gw_curve_project_point(whole, point, fromSeam / kTurn, kEndTolerance, kEndTolerance);
  };
  const auto start = find(gap);
  const auto end = find(gap + sweep);
  if (!start || !end) return {failed};
  gw_result<gw_curve> arc = gw_curve_extract(whole, start->t, end->t);
  if (arc) gw_knots_remap(arc.value.knots, {0, 1});
  return arc;
}

gw_result<gw_curve> gw_make_arc(const IwAxes& axes, double radius, gw_angles angles,
                                gw_arc_degree degree) {
  if (degree == gw_arc_degree::quadratic) return gw_arc_quadratic(axes, radius, angles);
  if (degree == gw_arc_degree::quintic) return gw_arc_quintic(axes, radius, angles);
  return {gw_fail(gw_error::variant, iw_site::kArcDegree)};
}

gw_result<gw_curve> gw_make_elliptic_arc(const IwAxes& axes, double xRadius, double yRadius,
                                         gw_angles angles, gw_arc_degree degree) {
  if (gw_op_overflows(yRadius, xRadius, gw_op::divide)) return {failed};
  // Squeezed from the circle round it, about the origin: no digit is lost, and no error grows.
  const double radius = std::max(std::abs(xRadius), std::abs(yRadius));
  gw_result<gw_curve> arc = gw_make_arc({{}, axes.x, axes.y}, radius, angles, degree);
  for (size_t i = 0; arc && i < PointCount(*arc); ++i) {
    // The unit vector exists whenever the arc does, since CircleOf fails without it. With radii 4
    // and 2 the circle has radius 4, and the part across the x axis is halved.
    const gw_vec3 across = IwPerpendicularComponent(arc->Point(i), *gw_vec_unit(axes.x));
    const gw_vec3 along = arc->Point(i) - across;
    arc.value.SetPoint(i, axes.origin + xRadius / radius * along + yRadius / radius * across);
  }
  return arc;
}

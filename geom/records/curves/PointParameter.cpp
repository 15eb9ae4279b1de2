/*
 * Finds the parameter at which a curve, or a surface of revolution, passes a given point. Conics
 * are solved in closed form in their own frame, and B-splines by an iteration with a full search
 * behind it. Surfaces of revolution first get the angle about the axis, then turn the point back
 * onto the profile and ask for the curve parameter there. Angles at the start of a circle come out
 * as kStartMarker, which must be unmarked before it is used as a number. The reference direction
 * of the last surface of revolution is kept per thread.
 */
#include "geom/records/curves/PointParameter.h"

#include <algorithm>
#include <numbers>

#include "geom/records/VectorRoutines.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "numeric/NearestPoint.h"

namespace records {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kZero = 1e-8;  // of angles and lengths

Dtk_Result<double> Checked(double t) {
  if (!std::isfinite(t)) return {kNotEvaluated};
  return {dtkNoError, t};
}

// From 0 to 2 pi: (0, -1) has the atan2 value -pi / 2 and gives 3 pi / 2. Values within 1e-8 of
// zero on either side become the marker, so noise can't throw a start point to nearly 2 pi. The
// centre gives the marker too.
double MarkedAngle(double x, double y) {
  const double angle = std::atan2(y, x);
  if (std::abs(angle) < kZero) return kStartMarker;
  return angle < 0 ? angle + 2 * kPi : angle;
}

// `parameter` gets the point's x and y in the conic's own frame.
template <class Parameter>
Dtk_Result<double> InFrame(const conic_fields& curve, const Dtk_pnt& p, Parameter parameter) {
  const std::optional<placed_frame> frame = frame_of(curve);
  if (!frame) return {kNotEvaluated};
  const Dtk_dir d = p - frame->origin;
  // The part of d across the conic's plane is dropped, so a point off the plane is treated as its
  // projection.
  return Checked(parameter(d.DotProduct(frame->x), d.DotProduct(frame->y)));
}

// B-splines

double StartValue(const nurbs_curve& curve, const Dtk_pnt& p) {
  const std::vector<Dtk_pnt>& points = curve.control_points_list;
  const auto nearest =
      std::ranges::min_element(points, {}, [&](const Dtk_pnt& q) { return (q - p).SquareNorm(); });
  // Counts through the knots with their multiplicities to about the middle of the nearest control
  // point's influence. For a cubic with knots 0, 1, 2 of multiplicity 4, 1, 4 and the point at
  // index 3, ahead is 3 + 2 = 5, then 1, then 0, which picks knot 1.
  std::ptrdiff_t ahead = nearest - points.begin() + (curve.degree + 1) / 2;
  for (size_t i = 0; i < curve.knots.size(); ++i)
    if ((ahead -= curve.knot_multiplicities[i]) < 1) return curve.knots[i];
  return 0;
}

// None when the steps don't shrink.
std::optional<double> Iterate(const b_spline_evaluator& at, const Dtk_pnt& p, double t) {
  constexpr double kLastStep = 1e-6;
  constexpr int kStepsOfRound = 11, kMostSteps = 100 * kStepsOfRound;
  double before = 0;
  for (int count = 1; count <= kMostSteps; ++count) {
    const Dtk_Result<curve_value> value = at(t);
    if (!value) break;
    // The offset to p projected on the tangent, as a change of t. The lower bound keeps the
    // division finite where the derivative vanishes.
    const double step = (p - value->point).DotProduct(value->derivative) /
                        std::max(value->derivative.SquareNorm(), kZero);
    t += step;
    if (std::abs(step) <= kLastStep) return t;
    // At the end of each round of 11 steps, a step no smaller than the one before ends the search.
    // Steps of 0.2 and then -0.2 swing about and give none, while two equal steps are a steady
    // drift whose t is returned, to be clamped by the caller.
    if (count % kStepsOfRound == 0 && std::abs(std::abs(before) - kZero) <= std::abs(step))
      return std::abs(step - before) < kZero ? std::optional(t) : std::nullopt;
    before = step;
  }
  return std::nullopt;
}

// Surfaces of revolution

std::optional<Dtk_dir> ReferenceDirection(const curve_entity& profile, const Dtk_Axis& axis) {
  const Dtk_Result<polyline> samples = curve_to_polyline(profile);
  for (const Dtk_pnt& q : samples.value.points) {
    // Crossing with the axis twice leaves the part of q at right angles to it. Samples on the axis
    // have no such part and are passed over; a profile with no others gives none.
    const Dtk_dir across = axis.direction.CrossProduct(q - axis.point);
    if (across.Norm() > kZero) return across.CrossProduct(axis.direction).GetNormalized();
  }
  return std::nullopt;
}

double AngleAbout(const Dtk_Axis& axis, const Dtk_dir& reference, const Dtk_pnt& p,
                  double tolerance) {
  Dtk_dir radial = p - p.ProjectOnLine(axis);
  if (!radial.TryNormalize()) return kStartMarker;
  const double cosine = radial.DotProduct(reference);
  // The tolerance is on the cosine, not the angle: 1e-6 already takes in about 0.0014 radians on
  // either side.
  if (std::abs(1 - cosine) < tolerance) return kStartMarker;
  if (std::abs(1 + cosine) < tolerance) return kPi;
  return MarkedAngle(cosine, reference.CrossProduct(radial).DotProduct(axis.direction));
}

}  // namespace

Dtk_Result<double> curve_point_parameter(const Dtk_pnt& p, const curve_entity& curve) {
  if (const auto* c = curve.as<line>()) return line_point_parameter(*c, p);
  if (const auto* c = curve.as<circle>()) return circle_point_parameter(*c, p);
  if (const auto* c = curve.as<ellipse>()) return ellipse_point_parameter(*c, p);
  if (const auto* c = curve.as<hyperbola>()) return hyperbola_point_parameter(*c, p);
  if (const auto* c = curve.as<parabola>()) return parabola_point_parameter(*c, p);
  // The answer is in the basis's parameter and may lie outside the trims.
  if (const auto* c = curve.as<trimmed_curve>(); c && c->basis_curve)
    return curve_point_parameter(p, *c->basis_curve);
  const nurbs_curve_ptr form = curve.as<curve_knots>() ? general_curve_form(curve).form : nullptr;
  if (!form) return {kNotEvaluated};
  return b_spline_point_parameter(p, *form);
}

Dtk_Result<double> line_point_parameter(const line& curve, const Dtk_pnt& p) {
  const auto [origin, along] = evaluate_line(curve, 0);
  // Measured in lengths of `along`: 2 units along a vector of length 4 is 0.5. A vector without
  // length gives NaN, which Checked refuses.
  return Checked((p - origin).DotProduct(along) / along.SquareNorm());
}

Dtk_Result<double> circle_point_parameter(const circle& curve, const Dtk_pnt& p) {
  return InFrame(curve, p, MarkedAngle);
}

Dtk_Result<double> ellipse_point_parameter(const ellipse& curve, const Dtk_pnt& p) {
  return InFrame(curve, p, [&](double x, double y) {
    // Scaling by the opposite axis turns the ellipse into a circle. With axes 2 and 1, the point
    // (1.414, 0.707) becomes (1.414, 1.414) and gives pi / 4, which is its parameter though not
    // its polar angle.
    return MarkedAngle(x * curve.semi_axis_2, y * curve.semi_axis_1);
  });
}

Dtk_Result<double> hyperbola_point_parameter(const hyperbola& curve, const Dtk_pnt& p) {
  // Only y is used, so a point on the other branch gets the same parameter as its mirror image.
  return InFrame(curve, p, [&](double, double y) { return std::asinh(y / curve.semi_imag_axis); });
}

Dtk_Result<double> parabola_point_parameter(const parabola& curve, const Dtk_pnt& p) {
  return InFrame(curve, p, [&](double, double y) { return y / (2 * curve.focal_dist); });
}

Dtk_Result<double> b_spline_point_parameter(const Dtk_pnt& p, const nurbs_curve& curve) {
  constexpr double kOnCurve = 1e-6;  // of its size
  const b_spline_evaluator at(curve);
  if (!at.spline() || !is_finite(p)) return {kNotEvaluated};
  const BSpline& spline = *at.spline();

  CurveLocation found{0, kAnyDistance};
  if (const std::optional<double> t = Iterate(at, p, StartValue(curve, p)))
    if (const Dtk_Result<curve_value> value = at(*t))
      found = {std::clamp(*t, DomainStart(spline), DomainEnd(spline)), (value->point - p).Norm()};
  // With a size of 100 a distance up to 1e-4 is accepted. Farther away the iteration may have
  // settled on a merely local minimum, so the whole curve is searched and the closer result wins.
  if (found.distance <= kOnCurve * size_of(curve.control_points_list))
    return Checked(found.parameter);

  const double target[] = {p.x, p.y, p.z};
  const CurveLocation nearest =
      spline.dimension == 4 ? NearestPointRational(spline, target) : NearestPoint(spline, target);
  return Checked((nearest.distance < found.distance ? nearest : found).parameter);
}

Dtk_Result<double> circle_point_angle(const circle& curve, const Dtk_pnt& p) {
  Dtk_Result<double> angle = circle_point_parameter(curve, p);
  angle.value = unmarked(angle.value);
  return angle;
}

Dtk_Result<revolution_parameters> revolution_point_parameters(const Dtk_pnt& p,
                                                              const surface_of_revolution& surface,
                                                              revolution_frame frame,
                                                              double tolerance) {
  thread_local std::optional<Dtk_dir> reference;
  if (!surface.swept_curve || !surface.axis_position) return {kNotEvaluated};
  const Dtk_Axis axis{surface.axis_position->location, surface.axis_position->axis.GetNormalized()};
  // With any other frame value the direction of the previous call on this thread is used again, so
  // a caller must ask for recompute when the surface changes.
  if (frame == revolution_frame::recompute || !reference)
    reference = ReferenceDirection(*surface.swept_curve, axis);
  if (!reference) return {kNotEvaluated};

  const double angle = AngleAbout(axis, *reference, p, tolerance);
  // Turning by -angle brings the point into the half plane of the reference direction. The marker
  // isn't an angle to turn by, and a point there needs no turning.
  const Dtk_pnt onProfile = angle == kStartMarker ? p : p.RotateAroundAxis(axis, -angle);
  const Dtk_Result<double> v = curve_point_parameter(onProfile, *surface.swept_curve);
  return {v.status, {angle, v.value}};
}

}  // namespace records

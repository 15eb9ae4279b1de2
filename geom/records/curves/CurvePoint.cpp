/*
 * Evaluates curve records at a parameter in two ways: evaluate_curve gives a point with its
 * derivative, and a curve_function gives points alone. FunctionOf builds such a function by going
 * down through trims, replicas and one-segment chains to a curve it can calculate. Trims may
 * change how t is read, but they don't limit it. Functions on lines, hyperbolas and parametric
 * curves refer to the record, which must outlive them.
 */
#include "geom/records/curves/CurvePoint.h"

#include <algorithm>

#include "geom/records/VectorRoutines.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/motion/Operator.h"

namespace records {
namespace {

constexpr double kSameParameter = 1e-8;

Dtk_Result<curve_value> Checked(const curve_value& value) {
  if (!is_finite(value.point) || !is_finite(value.derivative)) return {kNotEvaluated};
  return {dtkNoError, value};
}

Dtk_Result<Dtk_pnt> Checked(const Dtk_pnt& p) {
  if (!is_finite(p)) return {kNotEvaluated};
  return {dtkNoError, p};
}

// Stands in as a function where none can be built, so callers can call the result without testing
// it.
Dtk_Result<Dtk_pnt> Unsupported(double) { return {dtkTypeNotSupported}; }

Dtk_Result<curve_value> OnEllipse(const conic_fields& curve, double a, double b, double t) {
  const std::optional<placed_frame> frame = frame_of(curve);
  if (!frame) return {kNotEvaluated};
  const double angle = unmarked(t), c = std::cos(angle), s = std::sin(angle);
  return Checked(curve_value{frame->point_at(a * c, b * s), frame->vector_to(-a * s, b * c)});
}

// Evaluate puts the point in the first n values and the derivative in the next n. With n = 4 these
// are weighted, and the quotient rule gives the true slope: for x = 2, weight 2, x' = 4 and
// weight' = 1, the point is 1 and the slope (4 - 1 * 1) / 2 = 1.5. The negated comparison refuses
// a NaN weight too.
Dtk_Result<curve_value> OnSpline(const BSpline& spline, double t) {
  constexpr double kLeastWeight = 1e-8;
  const size_t n = static_cast<size_t>(spline.dimension);
  std::array<double, 8> v{};
  Evaluate(spline, t, 1, std::span(v).first(2 * n));
  const Dtk_dir value(v[0], v[1], v[2]), slope(v[n], v[n + 1], v[n + 2]);
  if (n == 3) return Checked(curve_value{value, slope});
  if (!(v[3] > kLeastWeight)) return {kNotEvaluated};
  const Dtk_dir p = value / v[3];
  return Checked(curve_value{p, (slope - v[7] * p) / v[3]});
}

Dtk_Result<curve_value> OnForm(const nurbs_curve_ptr& form, double t) {
  if (!form) return {kNotEvaluated};
  return evaluate_b_spline_curve(*form, t);
}

// Functions of one kind

// `place` gives x and y in the conic's own frame.
template <class Place>
curve_function InFrame(const conic_fields& curve, Place place) {
  const std::optional<placed_frame> frame = frame_of(curve);
  if (!frame) return Unsupported;
  return [frame, place](double t) {
    const auto [x, y] = place(t);
    return Checked(frame->point_at(x, y));
  };
}

curve_function EllipseFunction(const conic_fields& curve, double a, double b) {
  return InFrame(curve, [=](double t) {
    const double angle = unmarked(t);
    return std::pair(a * std::cos(angle), b * std::sin(angle));
  });
}

// For an untrimmed hyperbola t is the y coordinate itself. With semi-axes 3 and 4, t = 3 gives x =
// 3 * 1.25 = 3.75.
curve_function BareFunction(const hyperbola& curve) {
  return InFrame(curve, [&](double t) {
    return std::pair(curve.semi_axis * std::hypot(t / curve.semi_imag_axis, 1), t);
  });
}

// Keeps y * y = k * x for any t, and copysign picks the branch. With focal_dist 1, t = 3 gives x =
// 9 / 5 = 1.8 and y = 2.68, while the trimmed reading of the same t is (9, 6).
curve_function BareFunction(const parabola& curve) {
  return InFrame(curve, [k = 4 * curve.focal_dist](double t) {
    const double u = t * t / std::hypot(t, k);
    return std::pair(u, std::copysign(std::sqrt(k * u), t));
  });
}

// Near 0 and 1 the end points are returned as they are, free of rounding. This matters at t = 1 if
// the stored end point differs slightly from start plus vector.
Dtk_pnt OnLine(const line& curve, double t) {
  const Dtk_pnt end = line_end_point(curve);
  if (curve.start_point == end || std::abs(t) < kSameParameter) return curve.start_point;
  return std::abs(t - 1) < kSameParameter ? end : curve.start_point + t * line_vector(curve);
}

Dtk_Result<Dtk_pnt> OnSegments(const std::vector<parametric_segment>& segments, double t) {
  if (segments.empty()) return {dtkTypeNotSupported};
  const auto distance = [t](const parametric_segment& s) {
    return std::max({s.t_start - t, t - s.t_end, 0.0});
  };
  // The distance is 0 inside a segment, and the first of equal ones wins. With ranges 0 to 1 and 1
  // to 2, t = 1 uses the first segment, and t = 2.5 extends the second.
  return Checked(segment_point(*std::ranges::min_element(segments, {}, distance), t));
}

// Functions of any kind

struct Reading {
  // Set below a trimmed curve and kept through replicas and chains; it selects conic_function for
  // hyperbolas and parabolas.
  bool isTrimmed = false;
  // Lets kinds without a function of their own be converted to a B-spline. Without it, only the
  // B-spline kinds in FunctionOf's code range are.
  bool takesAnyForm = false;
};

curve_function FunctionOf(const curve_entity* curve, Reading reading);

curve_function ReplicaFunction(const curve_replica& replica, Reading reading) {
  curve_function parent = FunctionOf(replica.parent_curve.get(), reading);
  const auto op = replica.transformation ? as_operator_3d(*replica.transformation) : std::nullopt;
  if (!op) return parent;
  return [parent = std::move(parent), op](double t) {
    const Dtk_Result<Dtk_pnt> p = parent(t);
    return p ? Checked(transform_point_coordinates(*op, *p)) : p;
  };
}

curve_function FunctionOf(const curve_entity* curve, Reading reading) {
  if (!curve) return Unsupported;
  if (const auto* c = curve->as<line>()) return [c](double t) { return Checked(OnLine(*c, t)); };
  if (const auto* c = curve->as<circle>()) return conic_function(*c);
  if (const auto* c = curve->as<ellipse>()) return conic_function(*c);
  if (const auto* c = curve->as<hyperbola>())
    return reading.isTrimmed ? conic_function(*c) : BareFunction(*c);
  if (const auto* c = curve->as<parabola>())
    return reading.isTrimmed ? conic_function(*c) : BareFunction(*c);
  if (const auto* c = curve->as<trimmed_curve>())
    return FunctionOf(c->basis_curve.get(), {true, reading.takesAnyForm});
  if (const auto* c = curve->as<curve_replica>()) return ReplicaFunction(*c, reading);
  if (const auto* c = curve->as<parametric_curve>())
    return [c](double t) { return OnSegments(c->segments, t); };
  if (const curve_entity* only = only_segment_curve(*curve)) return FunctionOf(only, reading);
  if (const auto* c = curve->as<nurbs_curve>()) return sampling_function(*c);

  const int kind = curve->member_kind();
  const bool isKnown = code::quasi_uniform_curve <= kind && kind <= code::b_spline_curve_with_knots;
  const nurbs_curve_ptr form =
      isKnown || reading.takesAnyForm ? curve_to_b_spline(*curve).form : nullptr;
  return form ? sampling_function(*form) : Unsupported;
}

}  // namespace

// Point and derivative

Dtk_Result<curve_value> evaluate_curve(const curve_entity& curve, double t) {
  if (const auto* c = curve.as<line>()) return Checked(evaluate_line(*c, t));
  if (const auto* c = curve.as<circle>()) return evaluate_circle(*c, t);
  if (const auto* c = curve.as<ellipse>()) return evaluate_ellipse(*c, t);
  const auto* trimmed = curve.as<trimmed_curve>();
  if (!trimmed) return OnForm(general_curve_form(curve).form, t);
  if (!trimmed->basis_curve) return {kNotEvaluated};
  const curve_entity& basis = *trimmed->basis_curve;
  // The form is made from the trimmed curve, not from the basis. Other bases are evaluated
  // directly at t, even beyond the trims.
  if (basis.as<hyperbola>() || basis.as<parabola>())
    return OnForm(curve_to_b_spline(curve).form, t);
  return evaluate_curve(basis, t);
}

curve_value evaluate_line(const line& curve, double t) {
  const Dtk_dir along = line_vector(curve);
  return {curve.pnt.value_or(curve.start_point) + t * along, along};
}

Dtk_Result<curve_value> evaluate_circle(const circle& curve, double t) {
  return OnEllipse(curve, curve.radius, curve.radius, t);
}

Dtk_Result<curve_value> evaluate_ellipse(const ellipse& curve, double t) {
  return OnEllipse(curve, curve.semi_axis_1, curve.semi_axis_2, t);
}

// Clamps the spline anew on each call. For many parameters, keep one b_spline_evaluator or use
// sampling_function.
Dtk_Result<curve_value> evaluate_b_spline_curve(const nurbs_curve& curve, double t) {
  return b_spline_evaluator(curve)(t);
}

b_spline_evaluator::b_spline_evaluator(const nurbs_curve& curve)
    : m_spline(to_clamped_spline(curve)) {
  // A closed curve has an open seam when either end knot occurs fewer than degree times, such as
  // once in a cubic. m_spline is tested first, so the multiplicities aren't read if the conversion
  // failed.
  m_hasOpenSeam =
      m_spline && curve.closed_curve == 1 &&
      std::min(curve.knot_multiplicities.front(), curve.knot_multiplicities.back()) < curve.degree;
}

Dtk_Result<curve_value> b_spline_evaluator::operator()(double t) const {
  if (!m_spline || std::isnan(t)) return {kNotEvaluated};
  const auto [start, end] = domain_of(*m_spline);
  if (!m_hasOpenSeam || (t - start > kSameParameter && end - t > kSameParameter))
    return OnSpline(*m_spline, std::clamp(t, start, end));
  // At or beyond either end of an open seam, the two ends are averaged so that both give the same
  // point. Ends at z = 0 and z = 0.002 both yield 0.001.
  const auto first = OnSpline(*m_spline, start), last = OnSpline(*m_spline, end);
  if (!first || !last) return {kNotEvaluated};
  return {dtkNoError,
          {first->point + (last->point - first->point) / 2,
           (first->derivative + last->derivative) / 2}};
}

// Points alone

Dtk_Result<Dtk_pnt> evaluate_curve_point(const curve_entity& curve, double t) {
  return FunctionOf(&curve, {})(t);
}

curve_function sampling_function(const curve_entity& curve) {
  return FunctionOf(&curve, {.takesAnyForm = true});
}

curve_function sampling_function(const nurbs_curve& curve) {
  return [at = b_spline_evaluator(curve)](double t) {
    const Dtk_Result<curve_value> value = at(t);
    return Dtk_Result<Dtk_pnt>{value.status, value.value.point};
  };
}

curve_function conic_function(const circle& curve) {
  return EllipseFunction(curve, curve.radius, curve.radius);
}

curve_function conic_function(const ellipse& curve) {
  return EllipseFunction(curve, curve.semi_axis_1, curve.semi_axis_2);
}

// Reaches only the branch on the positive side of the frame's x axis, since cosh is at least 1.
// The lambda reads the axes from the record at each call.
curve_function conic_function(const hyperbola& curve) {
  return InFrame(curve, [&](double t) {
    return std::pair(curve.semi_axis * std::cosh(t), curve.semi_imag_axis * std::sinh(t));
  });
}

curve_function conic_function(const parabola& curve) {
  return InFrame(curve,
                 [f = curve.focal_dist](double t) { return std::pair(f * t * t, 2 * f * t); });
}

// Stops at the first failure and returns its status without the points found so far. Each
// parameter is divided by `scale`, which must not be 0: with scale 2, parameter 3 is evaluated at
// 1.5.
Dtk_Result<std::vector<Dtk_pnt>> sample_points(const curve_function& at,
                                               std::span<const double> parameters, double scale) {
  std::vector<Dtk_pnt> points;
  points.reserve(parameters.size());
  for (const double t : parameters) {
    const Dtk_Result<Dtk_pnt> p = at(t / scale);
    if (!p) return {p.status};
    points.push_back(*p);
  }
  return {dtkNoError, std::move(points)};
}

// Members

Dtk_pnt line_end_point(const line& curve) {
  return curve.end_point ? *curve.end_point : curve.start_point + line_vector(curve);
}

// Falls back on the stored points if the direction can't be normalized, and gives a zero vector
// without an end point. It must not call line_end_point, which calls this function when the end
// point is missing.
Dtk_dir line_vector(const line& curve) {
  if (const auto unit = normalize_direction(curve.dir.orientation, 3))
    return curve.dir.magnitude * *unit;
  return curve.end_point.value_or(curve.start_point) - curve.start_point;
}

const curve_entity* only_segment_curve(const curve_entity& curve) {
  const auto* chain = curve.as<composite_curve>();
  if (!chain || chain->segments.size() != 1 || !chain->segments[0]) return nullptr;
  return chain->segments[0]->parent_curve.get();
}

// Both pointers still belong to the record, and the result may be null.
const curve_entity* preferred_curve(const super_curve& curve) {
  return curve.next && curve.next->member() ? curve.next.get() : curve.curve.get();
}

}  // namespace records

/*
 * Finds the first or last point of a curve record by going down through its wrappers. EndOf picks
 * the rule for the kind, and most helpers call it again for a basis, parent or segment until a
 * kind gives a point itself. Kinds without a rule of their own are converted to a B-spline and
 * evaluated at an outer knot. A null curve on the way gives dtkTypeNotSupported, so the helpers
 * can pass on pointers unchecked.
 */
#include "geom/records/curves/CurveEnds.h"

#include <algorithm>
#include <ranges>

#include "geom/records/SetRecords.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/motion/Operator.h"

namespace records {
namespace {

enum class End { kStart, kEnd };

Dtk_Result<Dtk_pnt> EndOf(const select* curve, End end);

template <class List>
const auto& Outer(const List& list, End end) {
  return end == End::kStart ? list.front() : list.back();
}

Dtk_Result<Dtk_pnt> OuterPoint(const std::vector<Dtk_pnt>& points, End end) {
  if (points.empty()) return {dtkTypeNotSupported};
  return {dtkNoError, Outer(points, end)};
}

// The outer knot of an unclamped spline may lie outside its domain. The evaluator clamps it, so
// the result is still the point where the domain begins or ends.
Dtk_Result<curve_value> FormEnd(const nurbs_curve_ptr& form, End end) {
  if (!form) return {dtkTypeNotSupported};
  return evaluate_b_spline_curve(*form, Outer(form->knots, end));
}

// A clear sense flag swaps the trims, so the start then reads trim_2. A point counts before a
// parameter, and with neither the basis's own end is used. The parameter goes to a function of the
// trimmed curve and not of its basis, because hyperbolas and parabolas are parameterized
// differently under a trim.
Dtk_Result<Dtk_pnt> TrimmedEnd(const select& curve, const trimmed_curve& trimmed, End end) {
  const trimming_select& trim =
      (end == End::kStart) == trimmed.sense_agreement ? trimmed.trim_1 : trimmed.trim_2;
  if (const auto given = trim.point()) return {dtkNoError, *given};
  const std::optional<double> t = trim.parameter();
  if (!t) return EndOf(trimmed.basis_curve.get(), end);
  return sampling_function(*holding<curve_entity>(curve.share()))(*t);
}

Dtk_Result<Dtk_pnt> ReplicaEnd(const curve_replica& replica, End end) {
  Dtk_Result<Dtk_pnt> p = EndOf(replica.parent_curve.get(), end);
  const auto op = replica.transformation ? as_operator_3d(*replica.transformation) : std::nullopt;
  if (p && op) p.value = transform_point_coordinates(*op, *p);
  return p;
}

// A range that was never set leaves the segments' own ends.
Dtk_Result<Dtk_pnt> ParametricEnd(const parametric_curve& curve, End end) {
  const std::vector<parametric_segment>& segments = curve.segments;
  if (segments.empty()) return {dtkTypeNotSupported};
  const bool hasRange = curve.t_start < curve.t_end;
  const double t = end == End::kStart ? (hasRange ? curve.t_start : segments.front().t_start)
                                      : (hasRange ? curve.t_end : segments.back().t_end);
  const auto holds = [t](const parametric_segment& s) { return s.t_start <= t && t <= s.t_end; };
  const parametric_segment& outer = Outer(segments, end);
  const auto inner = std::ranges::find_if(segments, holds);
  // The outer segment goes first because ranges may overlap. If two segments both run from 0 to 1,
  // the end at t = 1 belongs to the second, but the search would find the first. If no segment
  // holds t, the outer one is extended to it.
  return {dtkNoError, segment_point(holds(outer) || inner == segments.end() ? outer : *inner, t)};
}

Dtk_Result<Dtk_pnt> OffsetEnd(const offset_curve_3d& offset, End end) {
  if (!offset.basis_curve) return {dtkTypeNotSupported};
  const Dtk_Result<curve_value> basis = FormEnd(curve_to_b_spline(*offset.basis_curve).form, end);
  if (!basis) return {basis.status};
  // The order of the product sets the side. A tangent (1, 0, 0) and a reference direction (0, 0,
  // 1) give (0, -1, 0), so a distance of 2 moves the point by -2 in y.
  const Dtk_dir side = basis->derivative.CrossProduct(offset.ref_direction).GetNormalized();
  return {dtkNoError, basis->point + offset.distance * side};
}

// A boundary curve that has an outer curve takes that one's segments instead of its own.
Dtk_Result<Dtk_pnt> ChainEnd(const select& curve, const segment_list& chain, End end) {
  const auto* boundary = curve.as<boundary_curve>();
  const auto& segments = boundary && boundary->outer ? boundary->outer->segments : chain.segments;
  if (segments.empty() || !Outer(segments, end)) return {dtkTypeNotSupported};
  return EndOf(Outer(segments, end)->parent_curve.get(), end);
}

const select* FirstItem(const pcurve& curve) {
  const auto& representation = curve.reference_to_curve;
  return representation && !representation->items.empty() ? representation->items[0].get()
                                                          : nullptr;
}

Dtk_Result<Dtk_pnt> EndOf(const select* curve, End end) {
  if (!curve) return {dtkTypeNotSupported};
  if (const auto* c = curve->as<line>())
    return {dtkNoError, end == End::kStart ? c->start_point : line_end_point(*c)};
  if (const auto* c = curve->as<polyline>()) return OuterPoint(c->points, end);
  // A full circle or ellipse starts and ends at angle 0, so `end` plays no part.
  if (const auto* c = curve->as<circle>()) return conic_function(*c)(0);
  if (const auto* c = curve->as<ellipse>()) return conic_function(*c)(0);
  if (const auto* c = curve->as<super_curve>()) return EndOf(preferred_curve(*c), end);
  if (const auto* c = curve->as<b_spline_curve>())
    return c->member() ? EndOf(c, end) : OuterPoint(c->control_points_list, end);
  if (const auto* c = curve->as<trimmed_curve>()) return TrimmedEnd(*curve, *c, end);
  if (const auto* c = curve->as<pcurve>()) return EndOf(FirstItem(*c), end);
  if (const auto* c = curve->as<curve_entity>()) return EndOf(c, end);
  if (const auto* c = curve->as<curve_replica>()) return ReplicaEnd(*c, end);
  if (const auto* c = curve->as<parametric_curve>()) return ParametricEnd(*c, end);
  if (const auto* c = curve->as<segment_list>()) return ChainEnd(*curve, *c, end);
  if (const auto* c = curve->as<composite_curve_segment>())
    return EndOf(c->parent_curve.get(), end);
  if (const auto* c = curve->as<offset_curve_3d>()) return OffsetEnd(*c, end);
  if (const auto* c = curve->as<surface_curve_fields>()) return EndOf(c->curve_3d.get(), end);
  const Dtk_Result<curve_value> value = FormEnd(general_curve_form(*curve).form, end);
  return {value.status, value.value.point};
}

// Points that are read straight from a record, such as polyline points or trim points, haven't
// been tested on the way. This catches infinite and NaN coordinates for every kind.
Dtk_Result<Dtk_pnt> FiniteEndOf(const curve_entity& curve, End end) {
  const Dtk_Result<Dtk_pnt> p = EndOf(&curve, end);
  if (p && !is_finite(*p)) return {kNotEvaluated};
  return p;
}

}  // namespace

Dtk_Result<Dtk_pnt> curve_start_point(const curve_entity& curve) {
  return FiniteEndOf(curve, End::kStart);
}

Dtk_Result<Dtk_pnt> curve_end_point(const curve_entity& curve) {
  return FiniteEndOf(curve, End::kEnd);
}

}  // namespace records

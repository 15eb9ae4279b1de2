#include "geom/records/curves/CurveReversal.h"

#include <algorithm>
#include <map>
#include <numbers>

#include "geom/records/RecordMembers.h"
#include "geom/records/SetRecords.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/curves/CurvePoint.h"

namespace records {

namespace {

// The L of "t becomes L - t"; none for a curve without a parameter of its own.
using Mirror = std::optional<double>;

Mirror ReverseLine(line& r) {
  r.end_point = std::exchange(r.start_point, line_end_point(r));
  r.pnt = r.start_point;
  r.dir.orientation.Reverse();
  return 1;
}

Mirror ReverseConic(conic_fields& r, int kind) {
  axis2_placement_3d* const position = own_placement_3d(r.position);
  if (!position) return std::nullopt;
  position->axis.Reverse();
  if (kind == code::circle) position->ref_direction.Reverse();
  return kind == code::circle ? std::numbers::pi : kind == code::ellipse ? 2 * std::numbers::pi : 0;
}

Mirror ReverseBSpline(record& r) {
  b_spline_curve_block& spline = *as<b_spline_curve_block>(&r);
  std::ranges::reverse(spline.control_points_list);
  if (auto* rational = as<curve_weights>(&r)) std::ranges::reverse(rational->weights);
  if (auto* given = as<curve_knots>(&r)) {
    if (given->knots.empty()) return std::nullopt;
    const double last = given->knots.back();
    std::ranges::reverse(given->knot_multiplicities);
    std::ranges::reverse(given->knots);
    for (double& knot : given->knots) knot = last - knot;
    return last;
  }
  const int spans = static_cast<int>(spline.control_points_list.size()) - spline.degree;
  if (as<uniform_curve>(&r) || as<rational_b_spline_curve>(&r)) return spans;
  if (as<quasi_uniform_curve>(&r) && spline.degree > 0) return (spans - 1) / spline.degree + 1;
  return 1;
}

// c(s) becomes c(length - s).
void ExpandFromOtherEnd(std::vector<double>& c, double length) {
  shift_polynomial(c, length);
  for (size_t i = 1; i < c.size(); i += 2) c[i] = -c[i];
}

Mirror ReverseParametric(parametric_curve& r) {
  if (r.segments.empty()) return std::nullopt;
  const double sum = r.segments.front().t_start + r.segments.back().t_end;
  const auto mirrorRange = [sum](auto& piece) {
    piece.t_end = sum - std::exchange(piece.t_start, sum - piece.t_end);
  };
  std::ranges::reverse(r.segments);
  for (parametric_segment& segment : r.segments) {
    for (std::vector<double>* c : {&segment.x, &segment.y, &segment.z})
      ExpandFromOtherEnd(*c, segment.t_end - segment.t_start);
    mirrorRange(segment);
  }
  if (r.t_start != r.t_end) mirrorRange(r);
  return sum;
}

// One reversal. A curve that a chain holds twice is turned once.
class Reversal {
 public:
  Mirror Reverse(record* r) {
    if (!r) return std::nullopt;
    if (const auto done = m_done.find(r); done != m_done.end()) return done->second;
    const Mirror mirror = ReverseByKind(*r);
    return m_done[r] = mirror;
  }

  Mirror ReverseChain(segment_list& chain) {
    std::ranges::reverse(chain.segments);
    Mirror mirror;
    for (owned<composite_curve_segment>& segment : chain.segments) mirror = Reverse(segment.get());
    return chain.segments.size() == 1 ? mirror : std::nullopt;
  }

 private:
  Mirror ReverseByKind(record& r) {
    if (auto* onSurface = as<surface_curve_fields>(&r)) return ReverseSurfaceCurve(*onSurface, r);
    if (auto* holder = as<select>(&r); holder && holder->member()) return Reverse(holder->member());
    if (auto* straight = as<line>(&r)) return ReverseLine(*straight);
    if (auto* corners = as<polyline>(&r)) {
      std::ranges::reverse(corners->points);
      return static_cast<double>(corners->points.size()) - 1;
    }
    if (auto* section = as<conic_fields>(&r)) return ReverseConic(*section, r.kind());
    if (as<b_spline_curve_block>(&r)) return ReverseBSpline(r);
    if (auto* polynomials = as<parametric_curve>(&r)) return ReverseParametric(*polynomials);
    if (auto* trimmed = as<trimmed_curve>(&r)) return ReverseTrimmed(*trimmed);
    if (auto* replica = as<curve_replica>(&r)) return ReverseBasis(replica->parent_curve);
    if (auto* offset = as<offset_curve_fields>(&r)) {
      offset->distance = -offset->distance;
      return ReverseBasis(offset->basis_curve);
    }
    if (auto* inParameters = as<pcurve>(&r)) return ReversePcurve(*inParameters);
    if (auto* segment = as<segment_fields>(&r)) return Reverse(segment->parent_curve.get());
    if (auto* boundary = as<boundary_curve>(&r)) Reverse(boundary->outer.get());
    if (auto* chain = as<segment_list>(&r)) return ReverseChain(*chain);
    if (auto* twins = as<super_curve>(&r)) {
      Reverse(twins->next.get());
      return Reverse(twins->curve.get());
    }
    return std::nullopt;
  }

  static Mirror ReverseBasis(owned<curve_entity>& basis) {
    detach(basis);
    return Reversal().Reverse(basis.get());
  }

  static Mirror ReverseTrimmed(trimmed_curve& r) {
    // A reversed circle starts elsewhere, so an end that was left to it has to be spelled out.
    if (member_as<circle>(r.basis_curve))
      for (trimming_select* trim : {&r.trim_1, &r.trim_2})
        if (!trim->parameter() && !trim->point()) trim->slots[0] = 0.0;
    const Mirror mirror = ReverseBasis(r.basis_curve);
    std::swap(r.trim_1, r.trim_2);
    for (trimming_select* trim : {&r.trim_1, &r.trim_2})
      for (trimming_value& slot : trim->slots)
        if (double* t = std::get_if<double>(&slot); t && mirror) *t = *mirror - unmarked(*t);
    return mirror;
  }

  Mirror ReversePcurve(pcurve& r) {
    if (!r.reference_to_curve || r.reference_to_curve->items.empty()) return std::nullopt;
    return Reverse(r.reference_to_curve->items.front().get());
  }

  Mirror ReverseSurfaceCurve(surface_curve_fields& r, record& whole) {
    Mirror mirror;
    for (owned<pcurve_or_surface>& associated : r.associated_geometry)
      if (pcurve* inParameters = member_as<pcurve>(associated)) mirror = Reverse(inParameters);
    if (auto* holder = as<select>(&whole); holder && holder->member())
      mirror = Reverse(holder->member());
    return r.curve_3d ? Reverse(r.curve_3d.get()) : mirror;
  }

  std::map<const record*, Mirror> m_done;
};

}  // namespace

void reverse_curve(curve_entity& curve) { Reversal().Reverse(&curve); }
void reverse_trimmed_curve(trimmed_curve& curve) { Reversal().Reverse(&curve); }

void reverse_composite_curve(segment_list& chain, bool reverse_segments) {
  if (reverse_segments)
    Reversal().ReverseChain(chain);
  else
    std::ranges::reverse(chain.segments);
}

void reverse_uniform_curve(uniform_curve& curve) { ReverseBSpline(curve); }
void reverse_quasi_uniform_curve(quasi_uniform_curve& curve) { ReverseBSpline(curve); }
void reverse_bezier_curve(bezier_curve& curve) { ReverseBSpline(curve); }
void reverse_b_spline_curve_with_knots(b_spline_curve_with_knots& curve) { ReverseBSpline(curve); }
void reverse_rational_b_spline_curve(rational_b_spline_curve& curve) { ReverseBSpline(curve); }
void reverse_rational_b_spline_curve_with_knots(rational_b_spline_curve_with_knots& curve) {
  ReverseBSpline(curve);
}

}  // namespace records

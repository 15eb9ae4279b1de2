#include "geom/records/conversion/ParametricToBSpline.h"

#include <algorithm>

#include "geom/records/conversion/Polynomials.h"
#include "geom/records/curves/CurvePoint.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace records {
namespace {

// Where the parameter of a segment's polynomial is 0.
enum class Origin { kSegmentStart, kSegmentIndex, kNotRescaled };

Origin OriginFor(segment_parameters parameters) {
  return parameters == segment_parameters::keep ? Origin::kNotRescaled : Origin::kSegmentStart;
}

std::vector<Dtk_pnt> Piece(const parametric_segment& segment, double index, size_t order,
                           Origin origin) {
  constexpr double kSameParameter = 1e-8;
  segment_coefficients coefficients = copy_segment_coefficients(segment, order);
  const bool isInPlace = std::abs(segment.t_start - index) <= kSameParameter &&
                         std::abs(segment.t_end - (index + 1)) <= kSameParameter;
  if (origin != Origin::kNotRescaled && !isInPlace) {
    const double zero = origin == Origin::kSegmentStart ? segment.t_start : index;
    for (auto& list : coefficients)
      reparametrize_polynomial(segment.t_start - zero, segment.t_end - zero, list);
  }
  return polynomial_to_bezier(std::move(coefficients));
}

std::shared_ptr<quasi_uniform_curve> Pieces(const parametric_curve& curve, Origin origin) {
  const size_t order = order_of(curve);
  if (order < 2) return nullptr;
  auto made = with_header(std::make_shared<quasi_uniform_curve>(), curve.header);
  made->degree = static_cast<int>(order) - 1;
  made->closed_curve = made->self_intersect = 0;
  std::vector<Dtk_pnt>& points = made->control_points_list;
  for (size_t i = 0; i < curve.segments.size(); ++i) {
    const std::vector<Dtk_pnt> piece =
        Piece(curve.segments[i], static_cast<double>(i), order, origin);
    points.insert(points.end(), piece.begin() + (i > 0 ? 1 : 0), piece.end());
  }
  return std::ranges::all_of(points, is_finite) ? made : nullptr;
}

std::optional<Dtk_Domain> CellOf(const surface_entity& surface, const knot_cell& cell) {
  const auto* net = surface.as<b_spline_surface_with_knots>();
  if (!net) {
    dtk_ReportInfo("WARNING --> Bad surface type in reparam default value used !!",
                   "Parametric to Bspline", 1);
    return Dtk_Domain{1.0 * cell.u, cell.u + 1.0, 1.0 * cell.v, cell.v + 1.0};
  }
  if (cell.u < 0 || cell.v < 0) return std::nullopt;
  const size_t u = static_cast<size_t>(cell.u), v = static_cast<size_t>(cell.v);
  if (u + 1 >= net->u_knots.size() || v + 1 >= net->v_knots.size()) return std::nullopt;
  return Dtk_Domain{net->u_knots[u], net->u_knots[u + 1], net->v_knots[v], net->v_knots[v + 1]};
}

}  // namespace

size_t order_of(const parametric_curve& curve) {
  size_t order = 0;
  for (const parametric_segment& segment : curve.segments)
    order = std::max(order, order_of(segment));
  return order;
}

std::vector<double> breakpoints_of(const parametric_curve& curve) {
  if (curve.segments.empty()) return {};
  std::vector<double> breaks{curve.segments.front().t_start};
  for (const parametric_segment& segment : curve.segments) breaks.push_back(segment.t_end);
  return breaks;
}

nurbs_curve_ptr fill_b_spline_from_parametric_curve(const parametric_curve& curve,
                                                    segment_parameters parameters) {
  const auto pieces = parametric_curve_to_quasi_uniform_curve(curve, parameters);
  return pieces ? quasi_uniform_curve_to_b_spline(*pieces) : nullptr;
}

std::shared_ptr<quasi_uniform_curve> parametric_curve_to_quasi_uniform_curve(
    const parametric_curve& curve, segment_parameters parameters) {
  return Pieces(curve, OriginFor(parameters));
}

nurbs_curve_ptr parametric_curve_on_own_knots(const parametric_curve& curve,
                                              segment_parameters parameters) {
  const nurbs_curve_ptr form = fill_b_spline_from_parametric_curve(curve, parameters);
  if (!form) return nullptr;
  for (size_t i = 0; i < curve.segments.size(); ++i) form->knots[i] = curve.segments[i].t_start;
  form->knots.back() = curve.segments.back().t_end;
  return to_spline(*form) ? form : nullptr;
}

std::shared_ptr<b_spline_curve_with_knots> parametric_curve_to_b_spline_with_knots(
    const parametric_curve& curve) {
  const nurbs_curve_ptr form = parametric_curve_on_own_knots(curve, segment_parameters::keep);
  if (!form) return nullptr;
  auto made = with_header(std::make_shared<b_spline_curve_with_knots>(), curve.header);
  static_cast<b_spline_curve_block&>(*made) = *form;
  static_cast<curve_knots&>(*made) = *form;
  return made;
}

std::shared_ptr<trimmed_curve> parametric_curve_to_trimmed_curve(const parametric_curve& curve,
                                                                 segment_parameters parameters) {
  const nurbs_curve_ptr form = parametric_curve_on_own_knots(curve, parameters);
  if (!form) return nullptr;
  Dtk_Range range{curve.t_start, curve.t_end};
  if (range.Length() == 0) range = {form->knots.front(), form->knots.back()};  // it was never set
  const b_spline_evaluator at(*form);
  const auto start = at(range.start), end = at(range.end);
  if (!start || !end) return nullptr;
  if (start->point == end->point) form->closed_curve = 1;
  auto made = with_header(std::make_shared<trimmed_curve>(), curve.header);
  made->basis_curve = holding<curve_entity>(form);
  made->trim_1.slots = {range.start, start->point};
  made->trim_2.slots = {range.end, end->point};
  return made;
}

std::shared_ptr<quasi_uniform_curve> parametric_curve_to_quasi_uniform_curve_indexed(
    const parametric_curve& curve) {
  return Pieces(curve, Origin::kSegmentIndex);
}

bezier_points parametric_curve_bezier_points(const parametric_curve& curve) {
  const auto pieces = Pieces(curve, Origin::kSegmentIndex);
  if (!pieces) return {};
  return {pieces->degree, std::move(pieces->control_points_list)};
}

std::shared_ptr<quasi_uniform_curve> parametric_pcurve_to_quasi_uniform_curve(
    const parametric_curve& curve, std::span<const knot_cell> cells,
    const surface_entity& surface) {
  const auto pieces = Pieces(curve, Origin::kSegmentIndex);
  if (!pieces || cells.size() < curve.segments.size()) return nullptr;
  size_t next = 0;
  for (size_t i = 0; i < curve.segments.size(); ++i) {
    const std::optional<Dtk_Domain> cell = CellOf(surface, cells[i]);
    if (!cell) return nullptr;
    for (; next <= (i + 1) * static_cast<size_t>(pieces->degree); ++next) {
      Dtk_pnt& p = pieces->control_points_list[next];
      p = {std::lerp(cell->uMin, cell->uMax, p.x), std::lerp(cell->vMin, cell->vMax, p.y), p.z};
    }
  }
  return pieces;
}

std::shared_ptr<parametric_curve> b_spline_to_parametric_curve(const nurbs_curve& curve) {
  if (!to_spline(curve) || b_spline_curve_is_rational(curve) ||
      curve.knot_multiplicities != bezier_knots(curve.knots, curve.degree).multiplicities)
    return nullptr;
  const size_t degree = static_cast<size_t>(curve.degree);
  const std::span<const Dtk_pnt> points = curve.control_points_list;
  auto made = std::make_shared<parametric_curve>();
  for (size_t first = 0; first + degree < points.size(); first += degree) {
    parametric_segment segment = bezier_to_power_basis(points.subspan(first, degree + 1));
    segment.t_start = made->t_end;
    segment.t_end = ++made->t_end;
    made->segments.push_back(std::move(segment));
  }
  return made;
}

}  // namespace records

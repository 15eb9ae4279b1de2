#include "geom/records/model/RecordUtilities.h"

#include <algorithm>

#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/curves/PointParameter.h"

namespace records {

namespace {

counted_value Product(const counted_value& a, const counted_value& factor) {
  return {std::abs(factor.value) * a.value, a.errors + factor.errors + 1};
}

counted_value Sum(const counted_value& a, const counted_value& b) {
  const double sum = a.value + b.value;
  const bool cancels = (a.value < 0 && b.value > 0) || (a.value > 0 && b.value < 0);
  return {sum, 1 + (cancels ? std::abs((a.errors * a.value - b.errors * b.value) / sum)
                            : std::max(a.errors, b.errors))};
}

}  // namespace

const curve_entity* composite_curve_segment_curve(const segment_list* chain, int index) {
  if (!chain || index < 0 || index >= std::ssize(chain->segments)) return nullptr;
  const auto& segment = chain->segments[static_cast<size_t>(index)];
  return segment ? segment->parent_curve.get() : nullptr;
}

std::optional<double> trim_parameter(const trimmed_curve& curve, const trimming_select& end) {
  std::optional<double> t = end.parameter();
  if (!t && end.point() && curve.basis_curve)
    if (const auto found = curve_point_parameter(*end.point(), *curve.basis_curve)) t = *found;
  return t ? std::optional(unmarked(*t)) : std::nullopt;
}

Dtk_Result<Dtk_Range> trimmed_curve_parameters(const trimmed_curve& curve) {
  const std::optional<double> start = trim_parameter(curve, curve.trim_1);
  const std::optional<double> end = trim_parameter(curve, curve.trim_2);
  if (!start || !end) return {dtkErrorUnspecified};
  return {dtkNoError, {*start, *end}};
}

std::shared_ptr<polyline> curve_to_polyline(const curve_entity& curve, double tolerance, int mode) {
  auto made = curve_to_polyline_tol(curve, tolerance, mode);
  return made->points.empty() ? nullptr : std::make_shared<polyline>(std::move(made.value));
}

int polyline_point_count(const polyline* corners) {
  return corners ? static_cast<int>(corners->points.size()) : -1;
}

std::shared_ptr<curve_entity> share_curve_entity(const select& item) {
  if (const auto* inner = item.as<curve_entity>()) return share_curve_entity(*inner);
  const int kind = item.member_kind();
  if (kind != 0 && (kind == code::super_curve || !accepts(record_type::curve_entity, kind)))
    return nullptr;
  return holding<curve_entity>(item.share());
}

bool points_chain_coincident(std::span<const cartesian_point> points) {
  const auto differ = [](const cartesian_point& a, const cartesian_point& b) {
    Dtk_pnt next = b.coordinates;
    if (a.dimension == 2) next.z = a.coordinates.z;
    return a.coordinates != next;
  };
  return std::ranges::adjacent_find(points, differ) == points.end();
}

bool point_in_chord_circle(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& p) {
  const double x = (a.x + b.x) / 2, y = (a.y + b.y) / 2;
  return std::hypot(p.x - x, p.y - y) <= std::hypot(b.x - x, b.y - y);
}

counted_interval interval_times_scalar(const counted_interval& interval,
                                       const counted_value& factor) {
  counted_interval product{Product(interval.negated_lower, factor),
                           Product(interval.upper, factor)};
  if (factor.value < 0) std::swap(product.negated_lower, product.upper);
  return product;
}

counted_interval interval_sum(const counted_interval& a, const counted_interval& b) {
  return {Sum(a.negated_lower, b.negated_lower), Sum(a.upper, b.upper)};
}

}  // namespace records

/*
 * Brings B-spline curves and surfaces of the other kinds to the form with explicit knots and
 * weights. The source is read into a numeric spline, which supplies what the kind leaves implied,
 * and written out as a record; control points and flags are then taken from the source again. The
 * two general_..._form functions choose by kind and hand back a record that already has the
 * general form. Cutting a curve goes through the same numeric spline.
 */
#include "geom/records/conversion/GeneralForm.h"

#include <algorithm>

namespace records {
namespace {

template <class Source>
nurbs_curve_ptr GeneralCurve(const Source& source) {
  const std::optional<BSpline> spline = spline_of_curve(source);
  const nurbs_curve_ptr made = spline ? with_header(to_record(*spline), source.header) : nullptr;
  if (!made) return nullptr;
  // The points are copied from the source because those that passed through the spline's weighted
  // coordinates may come back rounded. This relies on the conversion keeping their number and
  // order. The two flags have no place in the numeric spline.
  made->control_points_list = source.control_points_list;
  made->closed_curve = source.closed_curve;
  made->self_intersect = source.self_intersect;
  return made;
}

template <class Source>
nurbs_surface_ptr GeneralSurface(const Source& source) {
  const std::optional<BSplineSurface> spline = spline_of_surface(source);
  const nurbs_surface_ptr made = spline ? with_header(to_record(*spline), source.header) : nullptr;
  if (!made) return nullptr;
  const int form = made->surface_form;
  // Copies the whole block that the surface kinds share, points and flags included. That would
  // also overwrite the surface form that to_record chose, so it is saved before and put back
  // after.
  static_cast<b_spline_surface_block&>(*made) = source;
  made->surface_form = form;
  return made;
}

// Each weight is compared with 1, not with its neighbours: weights that are all 2 count as
// different, though they draw the same shape as all 1. An empty list answers false.
bool DifferFromOne(const std::vector<double>& weights) {
  constexpr double kUnitWeight = 1e-10;
  return std::ranges::any_of(weights, [](double w) { return std::abs(w - 1) > kUnitWeight; });
}

// No copy is made: the record is checked for validity and shared, and kOwn warns that a change to
// it would change the input.
template <class Form>
conversion<Form> OwnForm(const select& holder) {
  auto own = holder.share_as<Form>();
  if (!own || !to_spline(*own)) return {};
  return {own, conversion<Form>::kOwn};
}

}  // namespace

// From the other kinds

nurbs_curve_ptr uniform_curve_to_b_spline(const uniform_curve& source) {
  return GeneralCurve(source);
}
nurbs_curve_ptr quasi_uniform_curve_to_b_spline(const quasi_uniform_curve& source) {
  return GeneralCurve(source);
}
nurbs_curve_ptr bezier_curve_to_b_spline(const bezier_curve& source) {
  return GeneralCurve(source);
}
nurbs_curve_ptr b_spline_curve_with_knots_to_b_spline(const b_spline_curve_with_knots& source) {
  return GeneralCurve(source);
}
nurbs_curve_ptr rational_b_spline_curve_to_b_spline(const rational_b_spline_curve& source) {
  return GeneralCurve(source);
}

nurbs_surface_ptr b_spline_surface_with_knots_to_b_spline(
    const b_spline_surface_with_knots& source) {
  return GeneralSurface(source);
}
nurbs_surface_ptr uniform_surface_to_b_spline(const uniform_surface& source) {
  return GeneralSurface(source);
}
nurbs_surface_ptr quasi_uniform_surface_to_b_spline(const quasi_uniform_surface& source) {
  return GeneralSurface(source);
}
nurbs_surface_ptr bezier_surface_to_b_spline(const bezier_surface& source) {
  return GeneralSurface(source);
}
nurbs_surface_ptr rational_b_spline_surface_to_b_spline(const rational_b_spline_surface& source) {
  return GeneralSurface(source);
}

// The converters' pointers turn into a conversion on return: null becomes kFailed, anything else
// kNew. Only the last line can answer kOwn, and it also fails for records of foreign kinds.
conversion<nurbs_curve> general_curve_form(const select& holder) {
  if (const auto* c = holder.as<uniform_curve>()) return uniform_curve_to_b_spline(*c);
  if (const auto* c = holder.as<quasi_uniform_curve>()) return quasi_uniform_curve_to_b_spline(*c);
  if (const auto* c = holder.as<bezier_curve>()) return bezier_curve_to_b_spline(*c);
  if (const auto* c = holder.as<b_spline_curve_with_knots>())
    return b_spline_curve_with_knots_to_b_spline(*c);
  if (const auto* c = holder.as<rational_b_spline_curve>())
    return rational_b_spline_curve_to_b_spline(*c);
  return OwnForm<nurbs_curve>(holder);
}

// Same rules as for curves: a new record from five kinds, the input's own for the general one.
conversion<nurbs_surface> general_surface_form(const select& holder) {
  if (const auto* s = holder.as<b_spline_surface_with_knots>())
    return b_spline_surface_with_knots_to_b_spline(*s);
  if (const auto* s = holder.as<uniform_surface>()) return uniform_surface_to_b_spline(*s);
  if (const auto* s = holder.as<quasi_uniform_surface>())
    return quasi_uniform_surface_to_b_spline(*s);
  if (const auto* s = holder.as<bezier_surface>()) return bezier_surface_to_b_spline(*s);
  if (const auto* s = holder.as<rational_b_spline_surface>())
    return rational_b_spline_surface_to_b_spline(*s);
  return OwnForm<nurbs_surface>(holder);
}

// The cut is made on a numeric copy, so the source stays whole. Just the header is taken over and
// not the closure flag, as a part of a closed curve is in general open.
nurbs_curve_ptr cut_b_spline_curve(const nurbs_curve& curve, const Dtk_Range& range) {
  std::optional<BSpline> spline = to_spline(curve);
  if (!spline || !CutToRange(*spline, range.start, range.end)) return nullptr;
  return with_header(to_record(*spline), curve.header);
}

bool b_spline_curve_is_rational(const nurbs_curve& curve) { return DifferFromOne(curve.weights); }

// Weights are held in rows, and a single one off 1 in any row is enough.
bool b_spline_surface_is_rational(const nurbs_surface& surface) {
  return std::ranges::any_of(surface.weights, DifferFromOne);
}

}  // namespace records

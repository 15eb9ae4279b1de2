/*
 * Routes a curve record to the converter for its kind, in an exact and a fitted variant. Both test
 * the kinds in turn and leave what remains to general_curve_form, which fails for records that
 * aren't B-splines. Replicas and composites with one usable segment are resolved by converting the
 * curve inside them. The exact variant can hand back the input's own record, while the fitted one
 * copies it.
 */
#include "geom/records/conversion/CurveToBSpline.h"

#include "geom/records/conversion/ConicToBSpline.h"
#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/conversion/TrimmedToBSpline.h"
#include "geom/records/curves/StraightCurve.h"
#include "geom/records/fits/ConicFit.h"
#include "geom/records/fits/ParametricFit.h"
#include "geom/records/kernel/OffsetCurveToBSpline.h"
#include "geom/records/kernel/TrimmedBSpline.h"

namespace records {
namespace {

// Conics take their trims directly, already put in the basis's direction. Other bases go through
// trimmed_curve_to_b_spline, and that is the one form here that gets the trimmed curve's header;
// an ellipse brings its own.
nurbs_curve_ptr TrimmedForm(const trimmed_curve& curve) {
  if (!curve.basis_curve) return nullptr;
  const curve_entity& basis = *curve.basis_curve;
  const trim_pair trims = trims_along_basis(curve);
  if (const auto* c = basis.as<circle>()) return circle_to_b_spline(*c, trims);
  if (const auto* c = basis.as<ellipse>()) return ellipse_to_b_spline(*c, trims);
  if (const auto* c = basis.as<hyperbola>()) return trimmed_hyperbola_to_b_spline(*c, trims);
  if (const auto* c = basis.as<parabola>()) return trimmed_parabola_to_b_spline(*c, trims);
  return with_header(trimmed_curve_to_b_spline(curve), curve.header);
}

// Tries three ways in order: cutting a B-spline basis, fitting, and the conversion that
// TrimmedForm uses too. If the last one supplies the form, the segment count is still what the fit
// answered.
fitted_curve TrimmedFit(const trimmed_curve& curve, const fit_options& options) {
  if (auto part = trimmed_b_spline_curve_to_b_spline(curve)) return {part, options.segments};
  fitted_curve fit = trimmed_curve_to_b_spline_tol(curve, options);
  if (!fit.form) fit.form = trimmed_curve_to_b_spline(curve);
  return fit;
}

nurbs_curve_ptr ReplicaForm(const curve_replica& replica) {
  if (!replica.parent_curve) return nullptr;
  // A parent that already has the general form answers with its own record. The copy keeps the
  // placing of the replica from moving the parent.
  return placed_like(replica, curve_to_b_spline(*replica.parent_curve).unshared());
}

}  // namespace

conversion<nurbs_curve> curve_to_b_spline(const curve_entity& curve) {
  if (const auto* c = curve.as<line>()) return with_header(line_to_b_spline(*c), c->header);
  if (const auto* c = curve.as<polyline>()) return with_header(polyline_to_b_spline(*c), c->header);
  if (const auto* c = curve.as<circle>()) return with_header(circle_to_b_spline(*c), c->header);
  if (const auto* c = curve.as<ellipse>()) return ellipse_to_b_spline(*c);
  if (const auto* c = curve.as<trimmed_curve>()) return TrimmedForm(*c);
  if (const auto* c = curve.as<offset_curve_3d>())
    return with_header(offset_curve_to_b_spline(*c), c->header);
  // The header comes from the parent, not from the replica. A replica without a parent falls
  // through to the end and fails there.
  if (const auto* c = curve.as<curve_replica>(); c && c->parent_curve)
    return with_header(ReplicaForm(*c), c->parent_curve->header);
  if (const auto* c = curve.as<parametric_curve>()) return fill_b_spline_from_parametric_curve(*c);
  if (const curve_entity* only = only_segment_curve(curve)) return curve_to_b_spline(*only);
  // Here the answer may be the input's own record, marked kOwn; a caller who wants to change it
  // must take unshared().
  return general_curve_form(curve);
}

fitted_curve curve_to_b_spline_tol(const curve_entity& curve, const fit_options& options) {
  if (const auto* c = curve.as<line>()) return {line_to_b_spline(*c), options.segments};
  if (const auto* c = curve.as<polyline>()) return {polyline_to_b_spline(*c), options.segments};
  if (const auto* c = curve.as<circle>()) return circle_to_b_spline_approx(*c, {}, options);
  if (const auto* c = curve.as<ellipse>()) return ellipse_to_b_spline_approx(*c, {}, options);
  if (const auto* c = curve.as<trimmed_curve>()) return TrimmedFit(*c, options);
  if (const auto* c = curve.as<offset_curve_3d>())
    return {offset_curve_to_b_spline_tol(*c), options.segments};
  if (const auto* c = curve.as<curve_replica>()) return {ReplicaForm(*c), options.segments};
  if (const auto* c = curve.as<parametric_curve>())
    return {parametric_curve_to_b_spline(*c), options.segments};
  if (const curve_entity* only = only_segment_curve(curve)) return curve_to_b_spline_tol(*only);
  // Copies the record if it is the input's own, to keep the promise of a new one.
  return {general_curve_form(curve).unshared(), options.segments};
}

// Element i always belongs to segment i, since a segment without a curve or a form still adds an
// empty element. The sense flags are not carried over, and an element may be the segment's own
// record.
std::shared_ptr<geometric_set> composite_curve_to_b_spline_set(const curve_entity& curve) {
  const auto* chain = curve.as<composite_curve>();
  if (!chain) return nullptr;
  auto set = std::make_shared<geometric_set>();
  for (const auto& segment : chain->segments) {
    const bool hasCurve = segment && segment->parent_curve;
    set->elements.push_back(holding<geometric_set_select>(
        hasCurve ? curve_to_b_spline(*segment->parent_curve).form : nullptr));
  }
  return set;
}

}  // namespace records

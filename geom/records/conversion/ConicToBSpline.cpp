/*
 * Builds conics as rational quadratics along two paths. Circles and ellipses start from a unit arc
 * in four pieces, which is scaled by the semi-axes and set into the conic's frame. Hyperbolas and
 * parabolas become a single arc whose middle control point is where the end tangents meet. For
 * trimmed ones a fit may be tried first, with that exact arc as the fallback.
 */
#include "geom/records/conversion/ConicToBSpline.h"

#include <numbers>

#include "geom/records/fits/ConicFit.h"
#include "numeric/RationalArc.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace records {
namespace {

nurbs_curve_ptr EllipticArc(const conic_fields& curve, double a, double b,
                            const std::optional<Dtk_Range>& angles) {
  constexpr int kPieces = 4;
  // Below two turns each of the four pieces stays under a half turn, the limit for a quadratic arc
  // with positive weights.
  if (!angles || angles->Length() >= kPieces * std::numbers::pi) return nullptr;
  const placed_frame frame = *frame_of(curve);
  const BSpline unit = RationalArc(angles->start, angles->Length(), kPieces);
  BSpline arc{unit.degree, 4, unit.knots, {}};
  for (size_t i = 0; i < unit.points.size(); i += 3) {
    const double weight = unit.points[i + 2];
    // The unit arc's coordinates are already multiplied by their weight, so the origin has to be
    // as well before the two are added.
    const Dtk_dir p = weight * Dtk_dir(frame.origin) +
                      frame.vector_to(a * unit.points[i], b * unit.points[i + 1]);
    arc.points.insert(arc.points.end(), {p.x, p.y, p.z, weight});
  }
  const nurbs_curve_ptr form = to_record(arc);
  if (form && is_full_turn(*angles)) form->closed_curve = 1;
  return form;
}

// Where the tangents at the ends of an arc meet, in the conic's own frame.
struct Apex {
  double x = 0, y = 0, weight = 1;
};

// For semi-axes 1 and a range from -1 to 1 the middle is 0 and the weight cosh(1) = 1.543, which
// puts the apex at (0.648, 0).
Apex ApexOf(const hyperbola& curve, const Dtk_Range& range) {
  const double middle = range.Middle(), weight = std::cosh(range.Length() / 2);
  return {curve.semi_axis * std::cosh(middle) / weight,
          curve.semi_imag_axis * std::sinh(middle) / weight, weight};
}

// With focal distance 1 and a range from 0 to 2 the ends are (0, 0) and (4, 4), and the apex is
// (0, 2). The weight stays 1, as a parabola is a polynomial curve.
Apex ApexOf(const parabola& curve, const Dtk_Range& range) {
  return {curve.focal_dist * range.start * range.end, curve.focal_dist * (range.start + range.end)};
}

template <class Conic>
nurbs_curve_ptr OpenArc(const Conic& curve, trim_pair trims) {
  const std::optional<Dtk_Range> given = arc_range(curve, trims, trim_reading::first_slot);
  if (!given) return nullptr;
  // The trims are swapped along with the range, so that a trim given as a point stays with its own
  // parameter.
  if (given->Length() < 0) std::swap(trims.start, trims.end);
  const Dtk_Range range = given->Rising();
  const auto pointOf = [&](const trimming_select& trim, double t) {
    const auto* p = std::get_if<Dtk_pnt>(&trim.slots[0]);
    return p ? Dtk_Result<Dtk_pnt>{dtkNoError, *p} : conic_function(curve)(t);
  };
  const auto start = pointOf(trims.start, range.start), end = pointOf(trims.end, range.end);
  if (!start || !end) return nullptr;
  const Apex apex = ApexOf(curve, range);
  auto form = std::make_shared<nurbs_curve>();
  form->degree = 2;
  form->control_points_list = {*start, frame_of(curve)->point_at(apex.x, apex.y), *end};
  form->weights = {1, apex.weight, 1};
  form->knots = {range.start, range.end};
  // Three at each end is degree + 1, which makes the arc begin and end on its outer control
  // points.
  form->knot_multiplicities = {3, 3};
  return to_spline(*form) ? form : nullptr;
}

template <class Conic, class Fit>
nurbs_curve_ptr FitOrArc(const Conic& curve, const trim_pair& trims, Fit fit) {
  constexpr int kExactArcs = -2;
  // The setting -2 skips the fit; with other values a fit without a form still ends in the exact
  // arc.
  if (Dtk_API::GetConfiguration().HYPERBOLA_TO_NURBS != kExactArcs)
    if (const nurbs_curve_ptr fitted = fit(curve, trims, {}).form) return fitted;
  return OpenArc(curve, trims);
}

}  // namespace

nurbs_curve_ptr circle_to_b_spline(const circle& curve, const trim_pair& trims) {
  const auto angles = arc_range(curve, trims, trim_reading::first_slot);
  const nurbs_curve_ptr form = EllipticArc(curve, curve.radius, curve.radius, angles);
  if (form)
    for (double& knot : form->knots) knot -= angles->start;
  return form;
}

nurbs_curve_ptr ellipse_to_b_spline(const ellipse& curve, const trim_pair& trims) {
  const auto angles = arc_range(curve, trims, trim_reading::first_slot);
  return with_header(EllipticArc(curve, curve.semi_axis_1, curve.semi_axis_2, angles),
                     curve.header);
}

nurbs_curve_ptr hyperbola_to_b_spline(const hyperbola& curve, const trim_pair& trims) {
  return OpenArc(curve, trims);
}

nurbs_curve_ptr parabola_to_b_spline(const parabola& curve, const trim_pair& trims) {
  return OpenArc(curve, trims);
}

nurbs_curve_ptr trimmed_hyperbola_to_b_spline(const hyperbola& curve, const trim_pair& trims) {
  return FitOrArc(curve, trims, hyperbola_to_b_spline_approx);
}

nurbs_curve_ptr trimmed_parabola_to_b_spline(const parabola& curve, const trim_pair& trims) {
  return FitOrArc(curve, trims, parabola_to_b_spline_approx);
}

}  // namespace records

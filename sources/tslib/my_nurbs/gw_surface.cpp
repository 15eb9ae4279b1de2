/*
 * Builds, checks and changes NURBS surfaces whose poles lie in one flat array, row by row along u
 * with v running within a row. Changes to the knots treat the surface as a curve in one direction
 * and then in the other, through ChangeBothWays. Surfaces from outside data pass through checks,
 * clamping and the reduction of multiplicity before they are handed out. The check functions
 * answer true when something is wrong, unlike those that return a status.
 */
#include "sources/tslib/my_nurbs/gw_surface.h"

#include "sources/tslib/my_nurbs/Clamping.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

size_t PoleSize(const gw_surface& surface) { return static_cast<size_t>(surface.dimension); }

// Replaces the rows, then the columns, by what `change` makes of them; all or nothing.
gw_status ChangeBothWays(gw_surface& surface, const auto& change) {
  // The work is done on a copy, and the pass along v starts from the result of the pass along u.
  // If either fails, the caller's surface is still as it was.
  gw_surface changed = surface;
  for (const Along along : {Along::kU, Along::kV}) {
    std::optional<BSpline> rows = change(AsCurve(changed, along), along);
    if (!rows) return failed;
    SetFromCurve(changed, along, std::move(*rows));
  }
  surface = std::move(changed);
  return ok;
}

}  // namespace

gw_hpoint gw_surface::Pole(size_t i, size_t j) const {
  // The indices aren't checked. In a net with 3 poles along v and 4 numbers to a pole, pole (1, 2)
  // starts at number (1 * 3 + 2) * 4 = 20.
  return gw_hpoint_get({&points[(i * VCount() + j) * PoleSize(*this)], PoleSize(*this)});
}

bool gw_surface_lacks_room(const gw_surface& surface, gw_net_size u, gw_net_size v) {
  // Knots and poles are compared apart, since a change of degree shifts the balance: 5 poles of
  // degree 3 need 9 knots, of degree 2 only 8.
  return surface.uKnots.size() < u.Knots() || surface.vKnots.size() < v.Knots() ||
         surface.UCount() < u.poles || surface.VCount() < v.poles;
}

gw_status gw_surface_prepare(gw_surface& surface, gw_net_size u, gw_net_size v) {
  if (gw_surface_is_unset(surface)) {
    // The dimension must be set before PoleSize is used below. A set record keeps its own, so a
    // rational one stays rational.
    surface.dimension = 3;
  } else if (gw_surface_lacks_room(surface, u, v)) {
    return failed;
  }
  surface.uDegree = u.degree;
  surface.vDegree = v.degree;
  surface.uKnots.resize(u.Knots());
  surface.vKnots.resize(v.Knots());
  // Resizing keeps the numbers in sequence, not in their place in the net: when rows shrink from 4
  // poles to 3, the old pole (0, 3) becomes (1, 0). Fill the poles anew after a change of size.
  surface.points.resize(u.poles * v.poles * PoleSize(surface));
  return ok;
}

void gw_surface_compact(gw_surface& surface) {
  // Shrinking a vector by resize keeps its memory; this asks for the surplus to be given back.
  for (auto* numbers : {&surface.uKnots, &surface.vKnots, &surface.points})
    numbers->shrink_to_fit();
}

bool gw_surface_check_layout(const gw_surface& surface) {
  const bool fits =
      std::ssize(surface.uKnots) > surface.uDegree &&
      std::ssize(surface.vKnots) > surface.vDegree &&
      surface.points.size() == surface.UCount() * surface.VCount() * PoleSize(surface);
  if (!fits) gw_fail(gw_error::surface_layout, iw_site::kSurfaceSizes);
  return !fits;
}

bool gw_surface_weights_out_of_range(const gw_surface& surface) {
  return my_nurbs::HasWeightOutOfRange(surface.points, surface.dimension);
}

bool gw_surface_check(const gw_surface& surface) {
  // The layout comes first, because the later checks read the arrays by the sizes and degrees it
  // has compared. The first fault found ends the check.
  return gw_surface_check_layout(surface) || gw_surface_weights_out_of_range(surface) ||
         gw_knots_check_clamped(surface.uKnots, surface.uDegree) ||
         gw_knots_check_clamped(surface.vKnots, surface.vDegree);
}

gw_result<gw_surface> gw_surface_from_data(const gw_surface_data& data) {
  for (const auto& [degree, knots, interval] : {data.u, data.v}) {
    // The degree is tested before the knots, whose check takes it as an argument.
    if (degree < 1 || degree > kGwMostDegree || gw_knots_check_domain(knots, degree, interval)) {
      return {failed};
    }
  }
  auto stored = my_nurbs::StorePoles(data.poles, data.weights);
  if (!stored) return {failed};
  gw_surface surface{{data.u.degree,
                      data.v.degree,
                      stored->poleSize,
                      {data.u.knots.begin(), data.u.knots.end()},
                      {data.v.knots.begin(), data.v.knots.end()},
                      std::move(stored->numbers)}};
  // The order matters: the pole count is compared with the caller's while the knots are still the
  // caller's, since clamping can change both. Knots {0, 0, 1, 1} of degree 1 both ways call for 2
  // * 2 = 4 poles.
  if (surface.UCount() * surface.VCount() != data.poles.size() ||
      gw_surface_clamp_to_domain(surface, data.u.interval, data.v.interval) != ok ||
      gw_surface_reduce_multiplicity(surface) != ok ||
      !my_nurbs::BringWeightsIntoRange(surface.points, surface.dimension)) {
    return {failed};
  }
  return {ok, std::move(surface)};
}

gw_surface gw_make_bilinear(const gw_vec3& p00, const gw_vec3& p10, const gw_vec3& p01,
                            const gw_vec3& p11) {
  gw_surface patch{{1, 1, 3, {0, 0, 1, 1}, {0, 0, 1, 1}, {}}};
  // The second index runs fastest, so p01 comes before p10, unlike in the parameter list.
  for (const gw_vec3& p : {p00, p01, p10, p11}) {
    patch.points.insert(patch.points.end(), {p.x, p.y, p.z});
  }
  return patch;
}

gw_result<gw_surface> gw_surface_extrude(const gw_curve& curve, const gw_vec3& direction,
                                         double distance, gw_curve_along side) {
  if (side != gw_curve_along::u && side != gw_curve_along::v) {
    return {gw_fail(gw_error::variant, iw_site::kExtrusionSide)};
  }
  // Only the direction's sense counts, not its length; a negative distance sweeps the other way.
  const std::optional<gw_vec3> unit = gw_vec_unit(direction);
  if (!unit) return {failed};
  gw_curve moved = curve;
  moved.planar = false;
  for (size_t i = 0; i < PointCount(curve); ++i)
    moved.SetPoint(i, curve.Point(i) + distance * *unit);

  // The sweep is built with the curve along v, because its two rows are then just the curve's
  // poles followed by the moved ones. For a curve along u the finished surface is transposed.
  BSplineSurface swept{1, curve.degree, curve.dimension, {0, 0, 1, 1}, curve.knots, curve.points};
  swept.points.insert(swept.points.end(), moved.points.begin(), moved.points.end());
  return {ok, {side == gw_curve_along::v ? std::move(swept) : Transposed(swept)}};
}

gw_status gw_surface_clamp_to_domain(gw_surface& surface, IwExtent1d u, IwExtent1d v) {
  return ChangeBothWays(surface, [&](const BSpline& rows, Along along) {
    return my_nurbs::ClampedPart(rows, along == Along::kU ? u : v);
  });
}

gw_status gw_surface_reduce_multiplicity(gw_surface& surface) {
  return ChangeBothWays(surface, [&](const BSpline& rows, Along) {
    return my_nurbs::Connected(rows, surface.dimension);
  });
}

void gw_surface_transform(gw_surface& surface, const IwMatrix4& matrix) {
  // Each pole is read, transformed and written back in place, so the knots and the net's size stay
  // as they are.
  for (size_t i = 0; i < surface.points.size(); i += PoleSize(surface)) {
    const std::span<double> pole(&surface.points[i], PoleSize(surface));
    gw_hpoint_set(pole, gw_hpoint_transform(gw_hpoint_get(pole), matrix));
  }
}

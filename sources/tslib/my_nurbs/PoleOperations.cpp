/*
 * Changes a curve by moving its poles: reversal, transformation, and projection to a plane along a
 * direction or from an eye. It also gathers the extremes of weights and distances, which knot
 * removal uses to scale its tolerance. The projections work on a copy and return it, while
 * reversing and transforming change the curve in place.
 */
#include "sources/tslib/my_nurbs/Clamping.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

gw_result<gw_curve> ProjectAlong(gw_curve curve, const IwPlane3d& plane, const gw_vec3& direction) {
  const std::optional<gw_vec3> normal = gw_vec_unit(plane.normal);
  const std::optional<gw_vec3> along = gw_vec_unit(direction);
  if (!normal || !along) return {failed};
  // With both vectors at unit length this is the cosine between them, so the limit below does not
  // depend on the lengths given.
  const double rise = normal->Dot(*along);
  if (std::abs(rise) < kIwZero) return {gw_fail(gw_error::empty, iw_site::kDirectionInPlane)};
  for (size_t i = 0; i < PointCount(curve); ++i) {
    const gw_vec3 point = curve.Point(i);
    // With the plane z = 0 and direction (1, 0, -1), the pole (1, 0, 5) lands on (6, 0, 0).
    // SetPoint keeps the weight, as a parallel projection needs.
    curve.SetPoint(i, point + normal->Dot(plane.point - point) / rise * *along);
  }
  return {ok, std::move(curve)};
}

// Each weight grows with its pole's depth below the eye.
gw_result<gw_curve> ProjectFrom(gw_curve curve, const IwPlane3d& plane, const gw_vec3& eye) {
  const auto depthOf = [&](const gw_vec3& point) { return plane.normal.Dot(eye - point); };
  const double firstDepth = depthOf(curve.Point(0));
  // Without weights, dividing by the first depth gives the first pole weight 1. With weights only
  // the sign is taken out, so an eye on the other side of the curve does not turn them negative.
  const double unit = gw_curve_is_rational(curve) ? std::copysign(1, firstDepth) : firstDepth;
  for (size_t i = 0; i < PointCount(curve); ++i) {
    const gw_vec3 point = curve.Point(i);
    // This also catches a first depth of zero before it is used as the unit.
    if (gw_op_overflows(depthOf(plane.point), depthOf(point), gw_op::divide)) {
      return {gw_fail(gw_error::overflow, iw_site::kPoleBesideEye)};
    }
    // From the eye (0, 0, 10) to the plane z = 0, the pole (1, 0, 5) has depth 5 of 10, so its way
    // from the eye doubles and it lands on (2, 0, 0).
    const gw_vec3 image = eye + depthOf(plane.point) / depthOf(point) * (point - eye);
    curve.SetPole(i, gw_hpoint_from_weighted(image, curve.Weight(i) * depthOf(point) / unit));
  }
  if (!my_nurbs::BringWeightsIntoRange(curve.points, curve.dimension)) {
    return {gw_fail(gw_error::overflow, iw_site::kPoleBesideEye)};
  }
  return {ok, std::move(curve)};
}

}  // namespace

void gw_curve_reverse(gw_curve& curve) { Reverse(curve); }

void gw_curve_transform(gw_curve& curve, const IwMatrix4& matrix) {
  for (size_t i = 0; i < PointCount(curve); ++i) {
    // A planar curve stays planar: the z of each image is dropped.
    curve.SetPole(i, gw_hpoint_transform(curve.Pole(i), matrix));
  }
}

gw_result<gw_curve> gw_curve_project_to_plane(const gw_curve& curve, const IwPlane3d& plane,
                                              const gw_vec3& directionOrEye, gw_projection mode) {
  // The copy is marked as not planar, since SetPole would otherwise store 0 for each z.
  const gw_curve inSpace{curve, false};
  if (mode == gw_projection::parallel) return ProjectAlong(inSpace, plane, directionOrEye);
  if (mode == gw_projection::central) return ProjectFrom(inSpace, plane, directionOrEye);
  return {gw_fail(gw_error::variant, iw_site::kProjectionMode)};
}

gw_pole_stats gw_curve_pole_stats(const gw_curve& curve) {
  if (gw_curve_is_unset(curve)) return {};
  const size_t count = PointCount(curve);
  gw_vec3 centroid;
  for (size_t i = 0; i < count; ++i) centroid += curve.Point(i) / static_cast<double>(count);

  // On a curve without weights both weight fields keep the marker GW_NO_WEIGHT.
  gw_pole_stats stats{curve.Pole(0).w, curve.Pole(0).w, DBL_MAX, 0};
  for (size_t i = 0; i < count; ++i) {
    stats = {std::min(stats.leastWeight, curve.Pole(i).w),
             std::max(stats.mostWeight, curve.Pole(i).w),
             std::min(stats.leastDistanceFromCentroid, curve.Point(i).DistanceTo(centroid)),
             std::max(stats.mostDistanceFromOrigin, curve.Point(i).Length())};
  }
  return stats;
}

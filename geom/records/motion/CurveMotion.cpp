// Moves of points, placements and curves. No curve's parameters change.
#include "geom/records/RecordMembers.h"
#include "geom/records/motion/Pass.h"

namespace records {

namespace {

const Dtk_dir kUp{0, 0, 1};
constexpr double kOffPlane = 1e-8;

bool StaysInItsPlane(const pass& p, const axis2_placement_2d& flat) {
  return p.turned(kUp).GetNormalized().IsEqual(kUp, kOffPlane) &&
         std::abs(p.image(flat.location).z - flat.location.z) <= kOffPlane;
}

}  // namespace

// Directions, placements and operators

void move_fields(pass& p, direction& r) { p.turn(r.direction_ratios); }
void move_fields(pass& p, vector& r) { p.turn(r); }
void move_fields(pass& p, placement& r) { p.place(r.location); }

void move_fields(pass& p, axis1_placement& r) {
  p.place(r.location);
  p.turn(r.axis);
}

void move_fields(pass& p, axis2_placement_2d& r) {
  p.place(r.location);
  p.turn(r.ref_direction);
}

void move_fields(pass& p, axis2_placement_3d& r) {
  p.place(r.location);
  p.turn(r.ref_direction);
  p.turn(r.axis);
}

void move_whole(pass& p, axis2_placement& r) {
  if (const auto* flat = r.as<axis2_placement_2d>(); flat && !StaysInItsPlane(p, *flat))
    widen_placement(r);
  p.move_members(r);
}

void move_fields(pass& p, operator_fields& r) {
  p.place(r.local_origin);
  p.turn(r.axis1);
  p.turn(r.axis2);
}

void move_fields(pass& p, operator_3d& r) {
  move_fields(p, static_cast<operator_fields&>(r));
  p.turn(r.axis3);
}

// Points

void move_fields(pass& p, cartesian_point& r) { p.place(r.coordinates); }
void move_fields(pass& p, cartesian_point_with_infos& r) { p.place(r.coordinates); }
void move_fields(pass& p, pnt& r) { p.place(r.coordinates); }

void move_whole(pass& p, point_replica& r) {
  apply_own_operator(r.transformation, r.parent_pt.get());
  p.move_members(r);
}

// Lines and conics

void move_fields(pass& p, line& r) {
  p.place(r.start_point);
  p.place(r.end_point);
  p.place(r.pnt);
  p.turn(r.dir);
  p.grow(r.length);
}

void move_fields(pass& p, polyline& r) { p.place(r.points); }

// Y is the axis times X: the mirror image of Y needs the opposite axis.
void move_fields(pass& p, conic_fields& r) {
  if (!p.mirrors()) return;
  if (axis2_placement_3d* position = own_placement_3d(r.position)) position->axis.Reverse();
}

void move_fields(pass& p, circle& r) {
  move_fields(p, static_cast<conic_fields&>(r));
  p.grow(r.radius);
}

void move_fields(pass& p, ellipse& r) {
  move_fields(p, static_cast<conic_fields&>(r));
  p.grow(r.semi_axis_1, r.semi_axis_2);
}

void move_fields(pass& p, hyperbola& r) {
  move_fields(p, static_cast<conic_fields&>(r));
  p.grow(r.semi_axis, r.semi_imag_axis);
}

void move_fields(pass& p, parabola& r) {
  move_fields(p, static_cast<conic_fields&>(r));
  p.grow(r.focal_dist);
}

// Splines

void move_fields(pass& p, b_spline_curve_block& r) { p.place(r.control_points_list); }

void move_fields(pass& p, parametric_segment& r) { p.map_coefficients(r.x, r.y, r.z, true); }

void move_fields(pass& p, parametric_curve& r) {
  for (parametric_segment& segment : r.segments) move_fields(p, segment);
}

// Curves that rest on others

void move_fields(pass& p, trimmed_curve& r) {
  for (trimming_select* trim : {&r.trim_1, &r.trim_2})
    for (trimming_value& slot : trim->slots)
      if (Dtk_pnt* end = std::get_if<Dtk_pnt>(&slot)) p.place(*end);
}

// A 2-D offset that is tilted becomes a 3-D one. The first lies to the left, the second to the
// right.
void move_whole(pass& p, curve_entity& r) {
  const auto* flat = r.as<offset_curve_2d>();
  if (flat && !p.has_met(r.held().holder()) && p.turned(kUp).CrossProduct(kUp).Norm() > kOffPlane) {
    auto wide = std::make_shared<offset_curve_3d>();
    wide->header = flat->header;
    wide->basis_curve = flat->basis_curve.share();
    wide->distance = -flat->distance;
    wide->self_intersect = flat->self_intersect;
    wide->ref_direction = kUp;
    r.set(std::move(wide));
  }
  p.move_members(r);
}

// Its side is that seen from above.
void move_fields(pass& p, offset_curve_2d& r) {
  p.grow(r.distance);
  if (p.mirrors() != (p.turned(kUp).z < 0)) r.distance = -r.distance;
}

void move_fields(pass& p, offset_curve_3d& r) {
  p.grow(r.distance);
  p.turn(r.ref_direction);
  if (p.mirrors()) r.distance = -r.distance;
}

void move_whole(pass& p, curve_replica& r) {
  apply_own_operator(r.transformation, r.parent_curve.get());
  p.move_members(r);
}

}  // namespace records

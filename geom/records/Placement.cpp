/*
 * Builds right-handed frames from directions and placements, and tests, joins and applies
 * operators. Directions are made unit and perpendicular in build_axes; frame_of relies on that
 * having been done and only derives the missing y axis.
 */
#include "geom/records/Placement.h"

#include "geom/records/RecordBuilders.h"
#include "geom/records/VectorRoutines.h"
#include "geom/records/motion/Operator.h"

namespace records {
namespace {

const Dtk_dir kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// A direction that can't be normalised comes back as it was, so the result isn't certain to have
// length 1.
Dtk_dir Unit(const Dtk_dir& d) { return normalize_direction(d, 3).value_or(d); }

Dtk_dir DefaultReference(const Dtk_dir& z) {
  constexpr double kAlongX = 1e-4;
  // X serves unless z lies along it either way, since taking out the part along z would then leave
  // almost nothing. Y steps in there.
  return z.IsEqual(kX, kAlongX) || z.IsEqual(-kX, kAlongX) ? kY : kX;
}

bool TurnsClockwise(const std::array<Dtk_pnt, 3>& p) {
  constexpr double kStraight = 1e-10;
  // Judged in the xy plane alone. The points (0,0), (0,1), (1,0) give -1 and turn clockwise;
  // points nearly in line count as not clockwise.
  return (p[1] - p[0]).CrossProduct(p[2] - p[0]).z < -kStraight;
}

}  // namespace

axes build_axes(int dimension, const std::optional<Dtk_dir>& axis,
                const std::optional<Dtk_dir>& reference) {
  if (dimension == 2) {
    // The axis is ignored and the reference flattened: (0,2,5) gives x = (0,1,0), y = (-1,0,0) and
    // z = (0,0,1).
    const Dtk_dir x = reference ? Unit({reference->x, reference->y, 0}) : kX;
    const Dtk_dir y(-x.y, x.x, 0);
    return {x, y, x.CrossProduct(y)};
  }
  const Dtk_dir z = Unit(axis.value_or(kZ));
  const Dtk_dir towards = Unit(reference.value_or(DefaultReference(z)));
  // Takes out the part along z. With z = (0,0,1) and the reference (1,0,1), x becomes (1,0,0). A
  // given reference mustn't be parallel to the axis, or nothing is left for x.
  const Dtk_dir x = Unit(towards - towards.DotProduct(z) * z);
  return {x, Unit(z.CrossProduct(x)), z};
}

placed_frame frame_of(const axis2_placement_3d& position) {
  const Dtk_dir &x = position.ref_direction, &z = position.axis;
  return {{x, z.CrossProduct(x), z}, position.location};
}

std::optional<placed_frame> frame_of(const conic_fields& curve) {
  if (const auto* wide = member_as<axis2_placement_3d>(curve.position)) return frame_of(*wide);
  const auto* flat = member_as<axis2_placement_2d>(curve.position);
  if (!flat) return std::nullopt;
  return placed_frame{{flat->ref_direction, kZ.CrossProduct(flat->ref_direction), kZ},
                      flat->location};
}

std::shared_ptr<operator_3d> new_identity_transformation() {
  return new_identity_transformation_operator_3d();
}

// Compares axes and scale only; the origin has no say in the answer.
bool is_identity_transformation(const operator_3d& op) {
  constexpr double kUnscaled = 1e-8;
  return op.axis1 == kX && op.axis2 == kY && op.axis3 == kZ && std::abs(op.scale - 1) < kUnscaled;
}

bool is_identity_placement(const axis2_placement& position) {
  if (const auto* wide = position.as<axis2_placement_3d>())
    return wide->ref_direction == kX && wide->axis == kZ;
  const auto* flat = position.as<axis2_placement_2d>();
  return flat && flat->ref_direction == kX;
}

// The result applies `inner` first and `outer` after it, and replaces `inner`. It's built in a
// copy, so both operands stay whole until the end, even if they are one object. Scales multiply: 2
// and 3 give 6.
void compose_transformations(const operator_3d& outer, operator_3d& inner) {
  operator_3d both = inner;
  for (Dtk_dir* axis : {&both.axis1, &both.axis2, &both.axis3})
    *axis = transform_dtk_dir(outer, *axis);
  both.local_origin = transform_point_coordinates(outer, inner.local_origin);
  both.scale = effective_scale(outer) * effective_scale(inner);
  inner = std::move(both);
}

bool transform_keeps_orientation(const operator_3d& op, std::array<Dtk_pnt, 3>& points) {
  // Must come before the loop, which overwrites the caller's points. Points in line both before
  // and after count as keeping their orientation.
  const bool before = TurnsClockwise(points);
  for (Dtk_pnt& p : points) p = transform_point_coordinates(op, p);
  return TurnsClockwise(points) == before;
}

}  // namespace records

// The frames that placements stand for, and simple questions to operators.
#pragma once

#include "geom/records/CurveRecords.h"

namespace records {

struct axes {
  Dtk_dir x, y, z;
};
// Unit axes at right angles: z along the axis, x as near to the reference as can be. In 2
// dimensions the axis isn't looked at. A reference along the axis gives no x and no y.
axes build_axes(int dimension, const std::optional<Dtk_dir>& axis,
                const std::optional<Dtk_dir>& reference);

// With the directions as they are stored, and y = z × x.
struct placed_frame : axes {
  Dtk_pnt origin;

  Dtk_dir vector_to(double along_x, double along_y) const { return along_x * x + along_y * y; }
  Dtk_pnt point_at(double along_x, double along_y) const {
    return origin + vector_to(along_x, along_y);
  }
};
placed_frame frame_of(const axis2_placement_3d& position);
std::optional<placed_frame> frame_of(const conic_fields& curve);  // none without a placement

std::shared_ptr<operator_3d> new_identity_transformation();
// Both look at directions, and the first at the scale; neither at the origin.
bool is_identity_transformation(const operator_3d& op);
bool is_identity_placement(const axis2_placement& position);

// `inner` becomes the map that applies it first and `outer` then.
void compose_transformations(const operator_3d& outer, operator_3d& inner);

// Moves the points, and tells whether they go round in the same sense as before, seen along z.
bool transform_keeps_orientation(const operator_3d& op, std::array<Dtk_pnt, 3>& points);

}  // namespace records

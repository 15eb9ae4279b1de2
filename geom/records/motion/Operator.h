// What a transformation operator does to points, directions and the data in a header, and the ways
// between operators, placements and `Dtk_transfo`. An operator is only read. Its axes are the
// columns of a matrix M and are used as they are; a scale below 1e-8 counts as 1.
#pragma once

#include "geom/records/PointRecords.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace records {

// With the scale s and the origin o. The inverse modes multiply by s too: they undo no scale.
enum class transform_mode {
  forward = 0,               // s M p + o
  inverse = 1,               // Mt (s (p - o))
  directions_only = 2,       // points stay, directions go by Mt; so it is for any other number
  forward_then_scaled = 10,  // s (M p + o)
  inverse_then_scaled = 11,  // s Mt (p - o)
};

// As an operator's `mat_id`: transform_entity is not to normalise its axes.
inline constexpr int kKeepAxesAsGiven = -999;

double effective_scale(const operator_3d& op);

[[nodiscard]] Dtk_pnt transform_point_coordinates(const operator_3d& op, const Dtk_pnt& p,
                                                  transform_mode mode = transform_mode::forward);
inline constexpr auto& transform_dtk_pnt = transform_point_coordinates;
// Neither scaled nor normalised.
[[nodiscard]] Dtk_dir transform_dtk_dir(const operator_3d& op, const Dtk_dir& d,
                                        transform_mode mode = transform_mode::forward);
// The circle of an "#UgArc" among the extra values, and the style's point if it is set.
void transform_header_data(const operator_3d& op, entity_header& header, transform_mode mode);

// Operators and Dtk_transfo

Dtk_transfo operator_to_transfo(const operator_3d& op);
inline constexpr auto& operator_reference_to_transfo = operator_to_transfo;
std::optional<Dtk_transfo> transformation_select_to_transfo(
    const cartesian_transformation_operator& holder);
operator_3d transfo_to_operator(const Dtk_transfo& transfo);

// The select's member; a 2-D operator gets (0, 0, 1) as its third axis.
std::optional<operator_3d> as_operator_3d(const cartesian_transformation_operator& holder);

// The transform is scaling * rigid. The length of its X axis goes into the scale.
struct scale_and_rigid {
  Dtk_transfo scaling;
  Dtk_transfo rigid;
};
scale_and_rigid split_transfo_scale(const Dtk_transfo& transfo);

// Operators of placements. A `view_id` of 1 in the argument's header reverses the axis.

operator_3d placement_to_transformation(const axis2_placement_3d& position);  // local to global
// Global to local directions. None for an empty select.
std::optional<operator_3d> placement_to_rotation(const axis2_placement& position);

}  // namespace records

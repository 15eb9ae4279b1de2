// Records of points, directions, placements and transformation operators. Directions are stored as
// they are given: nothing keeps them at length 1.
#pragma once

#include "geom/records/Record.h"

namespace records {

// Directions

struct vector_value {
  Dtk_dir orientation;
  double magnitude = 0;
};

struct direction final : of_kind<direction> {
  Dtk_dir direction_ratios;
};
struct vector final : of_kind<vector>, vector_value {};
struct vector_or_direction final : select_of<vector_or_direction> {};

// Points

// Stays with its record: a copy hasn't been moved yet.
struct move_mark {
  int count = 0;

  move_mark() = default;
  move_mark(const move_mark&) {}
  move_mark& operator=(const move_mark&) { return *this; }
};

struct cartesian_point final : of_kind<cartesian_point, record> {
  int dimension = 3;
  move_mark mark;  // a count above 0 keeps it from being moved "once" again
  Dtk_pnt coordinates;
};
struct pnt final : of_kind<pnt, record> {
  Dtk_pnt coordinates;
};
struct cartesian_point_with_infos final : of_kind<cartesian_point_with_infos> {
  int dimension = 3;
  Dtk_pnt coordinates;
};
struct point_on_curve final : of_kind<point_on_curve> {
  owned<curve_entity> basis_curve;
  double point_parameter = 0;
};
struct point_on_surface final : of_kind<point_on_surface> {
  owned<surface_entity> basis_surface;
  double point_parameter_u = 0;
  double point_parameter_v = 0;
};

// A curve in the parameter plane of a surface.
struct pcurve_fields {
  owned<surface_entity> basis_surface;
  owned<definitional_representation> reference_to_curve;
};
struct degenerate_pcurve final : of_kind<degenerate_pcurve>, pcurve_fields {};
struct evaluated_degenerate_pcurve final : of_kind<evaluated_degenerate_pcurve>, pcurve_fields {
  Dtk_pnt equivalent_point;
};
struct point_replica final : of_kind<point_replica> {
  owned<point> parent_pt;
  owned<cartesian_transformation_operator> transformation;
};
struct point final : select_of<point> {};

// Placements

struct axis1_placement final : of_kind<axis1_placement> {
  Dtk_pnt location;
  Dtk_dir axis;
};
struct axis2_placement_2d final : of_kind<axis2_placement_2d> {
  Dtk_pnt location;
  Dtk_dir ref_direction;
};
struct axis2_placement_3d final : of_kind<axis2_placement_3d> {
  Dtk_pnt location;
  Dtk_dir ref_direction;  // in the plane
  Dtk_dir axis;           // the normal
  double scale = 1;
};
struct axis2_placement final : select_of<axis2_placement> {};
struct placement final : select_of<placement> {
  Dtk_pnt location;
};

// Operators: (x, y, z) goes to scale * (x axis1 + y axis2 + z axis3) + local_origin.

struct operator_fields {
  Dtk_dir axis1;
  Dtk_dir axis2;
  Dtk_pnt local_origin;
  double scale = 1;
};
struct cartesian_transformation_operator_2d final : of_kind<cartesian_transformation_operator_2d>,
                                                    operator_fields {};
struct cartesian_transformation_operator_3d final : of_kind<cartesian_transformation_operator_3d>,
                                                    operator_fields {
  Dtk_dir axis3;
};
struct cartesian_transformation_operator final : select_of<cartesian_transformation_operator>,
                                                 operator_fields {};

using operator_3d = cartesian_transformation_operator_3d;

}  // namespace records

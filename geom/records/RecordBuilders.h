// Records that are filled from numbers. Directions are taken as they are given.
#pragma once

#include <span>

#include "geom/records/RecordsByKind.h"

namespace records {

std::shared_ptr<cartesian_point> new_cartesian_point_xyz(double x, double y, double z);
std::shared_ptr<cartesian_point> new_cartesian_point_from_array(std::span<const double, 3> xyz);
std::shared_ptr<cartesian_point_with_infos> new_cartesian_point_with_infos_xyz(double x, double y,
                                                                               double z);
std::shared_ptr<direction> new_direction_xyz(double x, double y, double z);
inline Dtk_pnt new_pnt_from_cartesian_point(const cartesian_point& p) { return p.coordinates; }

// `dir` has a unit orientation and the distance as its magnitude. Only the first sets `pnt`.
std::shared_ptr<line> new_line_from_points(const Dtk_pnt& start, const Dtk_pnt& end);
std::shared_ptr<line> new_line_from_coordinates(const Dtk_pnt& start, const Dtk_pnt& end);

struct placement_values {
  Dtk_pnt location{};
  Dtk_dir ref_direction{1, 0, 0};
  Dtk_dir axis{0, 0, 1};
};
std::shared_ptr<axis2_placement_3d> new_placement_from_values(const placement_values& values);
std::shared_ptr<circle> new_circle_xy(double x, double y, double radius);
std::shared_ptr<circle> new_circle_with_placement(const placement_values& values, double radius);

// The three axes, the origin, the scale.
std::shared_ptr<operator_3d> new_cartesian_transformation_operator_3d_from_values(
    std::span<const double, 13> values);
std::shared_ptr<operator_3d> new_identity_transformation_operator_3d();

std::shared_ptr<composite_curve> new_composite_curve_with_segments(size_t count);  // without curves
std::shared_ptr<bezier_surface> new_bezier_surface_with_grid(int u_degree, int v_degree);

}  // namespace records

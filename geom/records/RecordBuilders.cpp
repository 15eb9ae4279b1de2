/*
 * Makes new records and fills them from plain numbers. The larger builders rest on the smaller
 * ones: a circle takes its placement from the placement builder, and a line from points starts as
 * a line from coordinates. Operators go through `Dtk_transfo` instead of being filled field by
 * field. The caller gets the new record as its holder.
 */
#include "geom/records/RecordBuilders.h"

#include <algorithm>

#include "geom/records/VectorRoutines.h"
#include "geom/records/motion/Operator.h"

namespace records {

std::shared_ptr<cartesian_point> new_cartesian_point_xyz(double x, double y, double z) {
  auto made = new_cartesian_point();
  made->coordinates = {x, y, z};
  return made;
}

std::shared_ptr<cartesian_point> new_cartesian_point_from_array(std::span<const double, 3> xyz) {
  return new_cartesian_point_xyz(xyz[0], xyz[1], xyz[2]);
}

std::shared_ptr<cartesian_point_with_infos> new_cartesian_point_with_infos_xyz(double x, double y,
                                                                               double z) {
  auto made = new_cartesian_point_with_infos();
  made->coordinates = {x, y, z};
  return made;
}

std::shared_ptr<direction> new_direction_xyz(double x, double y, double z) {
  auto made = new_direction();
  made->direction_ratios = {x, y, z};
  return made;
}

std::shared_ptr<line> new_line_from_coordinates(const Dtk_pnt& start, const Dtk_pnt& end) {
  auto made = new_line();
  made->start_point = start;
  made->end_point = end;
  // From (0, 0, 0) to (3, 4, 0) the orientation is (0.6, 0.8, 0) and the magnitude 5. Where no
  // direction can be computed, a default one is stored and the line is still made.
  made->dir = {normalize_direction(end - start, 3).value_or(Dtk_dir()), (end - start).Norm()};
  return made;
}

std::shared_ptr<line> new_line_from_points(const Dtk_pnt& start, const Dtk_pnt& end) {
  auto made = new_line_from_coordinates(start, end);
  made->pnt = start;
  return made;
}

std::shared_ptr<axis2_placement_3d> new_placement_from_values(const placement_values& values) {
  auto made = new_axis2_placement_3d();
  made->location = values.location;
  made->ref_direction = values.ref_direction;
  made->axis = values.axis;
  return made;
}

std::shared_ptr<circle> new_circle_with_placement(const placement_values& values, double radius) {
  auto made = new_circle();
  // The position is a select, so the placement is wrapped in one before the circle can own it.
  made->position = holding<axis2_placement>(new_placement_from_values(values));
  made->radius = radius;
  return made;
}

std::shared_ptr<circle> new_circle_xy(double x, double y, double radius) {
  auto made = new_circle_with_placement({.location = {x, y, 0}}, radius);
  // Set here only: a circle made directly from a placement keeps the scale it was created with.
  made->scale = 0;
  return made;
}

std::shared_ptr<operator_3d> new_cartesian_transformation_operator_3d_from_values(
    std::span<const double, 13> values) {
  // The 13 values are three axes of 3 numbers, 3 for the origin and 1 for the scale.
  return std::make_shared<operator_3d>(transfo_to_operator(Dtk_transfo(values)));
}

std::shared_ptr<operator_3d> new_identity_transformation_operator_3d() {
  return std::make_shared<operator_3d>(transfo_to_operator(Dtk_transfo()));
}

std::shared_ptr<composite_curve> new_composite_curve_with_segments(size_t count) {
  auto made = new_composite_curve();
  made->segments.resize(count);
  // Resizing gives empty members; the builder is then called once for each, so that no two entries
  // share a segment.
  std::ranges::generate(made->segments, new_composite_curve_segment);
  return made;
}

std::shared_ptr<bezier_surface> new_bezier_surface_with_grid(int u_degree, int v_degree) {
  // Must come before the casts below, which would turn a negative degree into a huge size. Callers
  // have to expect null.
  if (u_degree < 0 || v_degree < 0) return nullptr;
  auto made = new_bezier_surface();
  made->u_degree = u_degree;
  made->v_degree = v_degree;
  // A degree needs one more point than its number: degrees 3 and 2 give 4 rows of 3 points.
  made->control_points_list.assign(static_cast<size_t>(u_degree) + 1,
                                   std::vector<Dtk_pnt>(static_cast<size_t>(v_degree) + 1));
  return made;
}

}  // namespace records

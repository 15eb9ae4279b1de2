// Moving records in place. A record moves as one: each point of it goes where the operator takes
// that point, lengths grow by the size of the scale, and parameters that are lengths or angles
// follow. What is held several times within the record moves once. Missing members are passed over.
//
// A replica's own operator is applied to its parent first, which is copied if others hold it, and
// is the identity afterwards; a surface replica takes the caller's map in its place.
#pragma once

#include <span>
#include <type_traits>

#include "geom/records/SetRecords.h"
#include "geom/records/motion/Operator.h"

class Dtk_mesh;

namespace records {

// A parametric surface answers 0, or -1 with nothing moved unless all its patches are bicubic and
// agree where they meet. In a select it then becomes a B-spline.
template <class T>
using move_result = std::conditional_t<std::is_same_v<T, parametric_surface>, int, void>;

// One for each kind; styles, constructive solids, views and drawings stay as they are. The axes are
// used as given, but sets and symbols go by the rule of transform_entity. Vertices and edges whose
// `use` isn't 0 are passed over. Called with topology, these leave that mark on what they moved, so
// that a caller can move several faces with common edges in turn.
#define RECORD_AS(number, name, short_name) \
  move_result<name> transform_##name(const operator_3d& op, name& moved, transform_mode mode = {});
#include "geom/records/RecordKinds.def"
inline void transform_curve(const operator_3d& op, curve_entity& moved, transform_mode mode = {}) {
  transform_curve_entity(op, moved, mode);
}
inline void transform_surface(const operator_3d& op, surface_entity& moved,
                              transform_mode mode = {}) {
  transform_surface_entity(op, moved, mode);
}
inline constexpr auto& transform_point_entity = transform_cartesian_point_with_infos;

// Entry points. They leave no marks.

// The select's member, with the operator's axes normalised unless it says kKeepAxesAsGiven. A
// parametric surface becomes a B-spline.
void transform_entity(const operator_3d& op, select& moved, transform_mode mode = {});
// 0; dtkErrorNullPointer; dtkTypeNotSupported for a code that isn't offered or isn't the record's.
int transform_entity_by_kind(const operator_3d* op, int kind, record* moved,
                             transform_mode mode = {});
// The length of the axes counts as part of the scale.
int transform_entity_by_transfo(const Dtk_transfo& transfo, int kind, record* moved,
                                transform_mode mode = {});
void scale_entity(double factor, int kind, record* moved);  // nothing within 1e-5 of 1
void transform_mesh_by_operator(const operator_3d& op, Dtk_mesh& mesh);

// Special ways

// For trimming points that are first to be turned by the rotation of the circle's placement.
void transform_trimmed_curve_on_placed_circle(const operator_3d& op, trimmed_curve& moved,
                                              transform_mode mode = {});
// Only points, lines, polylines, circles, ellipses, B-spline, trimmed and composite curves, pipes
// and the same in sets that are no replicas.
void transform_geometric_set_elements(const operator_3d& op, geometric_set& moved,
                                      transform_mode mode = {});
void transform_geometric_set_element(const operator_3d& op, geometric_set_select& moved,
                                     transform_mode mode = {});
void apply_pending_transformation(geometric_set_replica& replica);

// Each moves a point that has no mark, and marks it.
void transform_cartesian_point_once(const operator_3d& op, cartesian_point& moved,
                                    transform_mode mode = {});
void transform_point_entity_once(const operator_3d& op, cartesian_point_with_infos& moved,
                                 transform_mode mode = {});
void transform_point_select_once(const operator_3d& op, point& moved, transform_mode mode = {});

// Lists

void transform_select_array(const operator_3d& op, list_of<geometric_set_select>& moved,
                            transform_mode mode = {});
struct select_groups {
  entity_header header;
  std::vector<list_of<geometric_set_select>> groups;
  std::vector<Dtk_pnt> points;
};
void transform_select_groups_and_points(const operator_3d& op, select_groups& moved,
                                        transform_mode mode = {});
void transform_point_and_vector_lists(const operator_3d& op, std::span<Dtk_pnt> points,
                                      std::span<Dtk_dir> vectors, transform_mode mode = {});
inline void rotate_record_vector(const operator_3d& op, Dtk_dir& v) {
  v = transform_dtk_dir(op, v);
}

}  // namespace records

// Records of topology and of solids. Edges share their vertices, and faces their edges, by holding
// the same record.
#pragma once

#include "geom/records/SetRecords.h"

namespace records {

// Vertices, edges and paths

struct vertex final : of_kind<vertex> {
  std::optional<Dtk_pnt> vertex_geometry;
};
struct vertex_list final : of_kind<vertex_list> {
  list_of<vertex> vertices;
};

// Common to edge_curve, oriented_edge and edge. As neighbours hold the same vertex record, compare
// the holders to learn whether two edges meet; replacing a vertex in one edge alone separates
// them.
struct edge_ends {
  owned<vertex> edge_start, edge_end;
};
struct edge_curve final : of_kind<edge_curve>, edge_ends {
  owned<curve_entity> edge_geometry;
};
// Has ends of its own beside those of edge_element, so a changed vertex may have to be replaced in
// both places.
struct oriented_edge final : of_kind<oriented_edge>, edge_ends {
  owned<edge> edge_element;
};
struct edge final : select_of<edge>, edge_ends {};
struct edge_entity final : select_of<edge_entity> {};
struct edge_curve_list final : of_kind<edge_curve_list> {
  list_of<edge_curve> edges;
};
struct connected_edge_set final : of_kind<connected_edge_set> {
  list_of<edge> ces_edges;
};
// Nests in three levels: the model holds edge sets, each set holds edges, and each edge leads to
// its curve and vertices.
struct edge_based_wireframe_model final : of_kind<edge_based_wireframe_model> {
  list_of<connected_edge_set> ebwm_boundary;
};

// The order of the list is the order of travel, each edge starting where the one before it ends. A
// triangle with corners A, B and C is stored as AB, BC, CA. The three path types and edge_loop
// share this base.
struct path_fields {
  list_of<oriented_edge> edge_list;
};
struct oriented_path final : of_kind<oriented_path>, path_fields {};
struct open_path final : of_kind<open_path>, path_fields {};
struct path final : select_of<path>, path_fields {};
struct path_entity final : select_of<path_entity> {};

// Loops and faces

struct vertex_loop final : of_kind<vertex_loop> {
  owned<vertex> loop_vertex;
};
struct edge_loop final : of_kind<edge_loop>, path_fields {};
// Keeps its corners as plain points, without vertices or edges. Two neighbouring polygons
// therefore share no record, and a common side can be found by coordinates alone.
struct poly_loop final : of_kind<poly_loop> {
  std::vector<Dtk_pnt> polygon;
};
struct loop final : select_of<loop> {};

struct bound_fields {
  owned<loop> bound;
};
struct face_bound final : of_kind<face_bound>, bound_fields {};
// Not derived from face_bound, although both have the same field, so it isn't accepted where a
// face_bound is asked for.
struct face_outer_bound final : of_kind<face_outer_bound>, bound_fields {};

struct face_fields {
  list_of<face_bound> bounds;
};
// Adds the surface to the bounds, so code that needs just the bounds can take face_fields for
// these faces too.
struct face_surface_fields : face_fields {
  owned<surface_entity> face_geometry;
};
struct face_surface final : of_kind<face_surface>, face_surface_fields {};
struct advanced_face final : of_kind<advanced_face>, face_surface_fields {};
// Holds bounds of its own as well as the face that it orients; the two lists are separate.
struct oriented_face final : of_kind<oriented_face>, face_fields {
  owned<face> face_element;
};
struct subface final : of_kind<subface>, face_fields {
  owned<face> parent_face;
};
// Can describe the same face in several ways: by its member, by its own bounds, or by a surface
// with boundary curves.
struct face final : select_of<face>, face_fields {
  owned<curve_bounded_surface> bounded_form;
};
struct face_entity final : select_of<face_entity> {};

// Shells and models

struct face_set_fields {
  list_of<face> cfs_faces;
};
struct vertex_shell final : of_kind<vertex_shell> {
  owned<vertex_loop> vertex_shell_extent;
};
struct wire_shell final : of_kind<wire_shell> {
  list_of<loop> wire_shell_extent;
};
struct open_shell final : of_kind<open_shell>, face_set_fields {};
struct closed_shell final : of_kind<closed_shell>, face_set_fields {};
struct oriented_open_shell final : of_kind<oriented_open_shell>, face_set_fields {
  owned<open_shell> open_shell_element;
};
struct oriented_closed_shell final : of_kind<oriented_closed_shell>, face_set_fields {
  owned<closed_shell> closed_shell_element;
};
struct connected_face_set final : select_of<connected_face_set>, face_set_fields {};
struct connected_face_set_entity final : select_of<connected_face_set_entity> {};
// The first shell gets 0 and the third gets 2. Making an extra shell, even a temporary one, shifts
// the ids of those made later.
struct shell final : select_of<shell> {
  shell();  // its id is the number of shells made before
};
struct shell_based_wireframe_model final : of_kind<shell_based_wireframe_model> {
  list_of<shell> sbwm_boundary;
};
// The way down to a point goes from shell to face, bound, loop, oriented edge, edge and vertex,
// with selects between that have to be resolved to their members.
struct shell_based_surface_model final : of_kind<shell_based_surface_model> {
  list_of<shell> sbsm_boundary;
};
struct face_based_surface_model final : of_kind<face_based_surface_model> {
  list_of<connected_face_set> fbsm_faces;
};
struct surface_model final : select_of<surface_model> {};
struct wireframe_model final : select_of<wireframe_model> {};

struct list_of_reversible_topology_item final : of_kind<list_of_reversible_topology_item> {
  list_of<reversible_topology_item> items;
};
// Stored just like the list above: nothing in this type sorts the items or drops duplicates.
struct set_of_reversible_topology_item final : of_kind<set_of_reversible_topology_item> {
  list_of<reversible_topology_item> items;
};
struct reversible_topology_item final : select_of<reversible_topology_item> {};
struct reversible_topology final : select_of<reversible_topology> {};
struct topological_representation_item final : select_of<topological_representation_item> {};

// Solids

struct brep_with_voids final : of_kind<brep_with_voids> {
  owned<closed_shell> outer;
  list_of<oriented_closed_shell> voids;
};
struct facetted_brep final : of_kind<facetted_brep> {
  owned<closed_shell> outer;
};
struct manifold_solid_brep final : select_of<manifold_solid_brep> {
  owned<closed_shell> outer;
};
// The parent is a select and may hold another replica, so resolving one can take several steps.
struct solid_replica final : of_kind<solid_replica> {
  owned<solid_model> parent_solid;
  owned<operator_3d> transformation;
};
struct solid_model final : select_of<solid_model> {};
struct swept_face_solid final : of_kind<swept_face_solid> {
  owned<face_surface> swept_face;
};
struct solid_of_linear_extrusion final : of_kind<solid_of_linear_extrusion> {
  Dtk_dir extruded_direction;
};
struct solid_of_revolution final : of_kind<solid_of_revolution> {
  owned<axis1_placement> axis;
};

// Constructive solids

struct sphere final : of_kind<sphere> {
  owned<point> centre;
};
// A block or a wedge needs a placement with two directions, because turning it about one axis
// changes it. The torus, cylinder and cone below look the same after such a turn and make do with
// a single axis.
struct block final : of_kind<block> {
  owned<axis2_placement> position;
};
struct right_angular_wedge final : of_kind<right_angular_wedge> {
  owned<axis2_placement> position;
};
struct torus final : of_kind<torus> {
  owned<axis1_placement> position;
};
struct right_circular_cylinder final : of_kind<right_circular_cylinder> {
  owned<axis1_placement> position;
};
struct right_circular_cone final : of_kind<right_circular_cone> {
  owned<axis1_placement> position;
};
struct half_space_solid final : of_kind<half_space_solid> {
  owned<surface_entity> base_surface;
};
struct box_domain final : of_kind<box_domain> {
  Dtk_pnt corner;
};
struct boxed_half_space final : of_kind<boxed_half_space> {
  owned<box_domain> enclosure;
};
// The root of an expression tree. Its select can lead to a boolean_result.
struct csg_solid final : of_kind<csg_solid> {
  owned<csg_select_entity> tree_root_expression;
};
// Each operand can be another boolean_result, so walk the tree recursively and stop at operands of
// other kinds. Three solids combined in pairs need two of these nodes.
struct boolean_result final : of_kind<boolean_result> {
  owned<boolean_operand_entity> first_operand, second_operand;
};
struct boolean_operand_entity final : select_of<boolean_operand_entity> {};
struct csg_select_entity final : select_of<csg_select_entity> {};
struct csg_primitive final : select_of<csg_primitive> {};

}  // namespace records

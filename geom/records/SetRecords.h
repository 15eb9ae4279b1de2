// Records that gather others: sets, representations and their units, meshes and pipes.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

namespace records {

// Sets

struct geometric_set_select final : select_of<geometric_set_select> {};
// The elements have the same select type as those of geometric_set, so the type alone doesn't
// restrict them to curves.
struct geometric_curve_set final : of_kind<geometric_curve_set> {
  list_of<geometric_set_select> elements;
};
// Refers back to a geometric_set, which may itself have a replica as its member. To reach real
// elements, follow parent_set until a set without a replica, and gather the transformations on the
// way.
struct geometric_set_replica final : of_kind<geometric_set_replica> {
  owned<geometric_set> parent_set;
  owned<cartesian_transformation_operator> transformation;
  bool flag = false;
};
// Its own elements count unless it has a replica as its member.
struct geometric_set final : select_of<geometric_set> {
  list_of<geometric_set_select> elements;
  std::array<bool, 2> flags{};
};

// Representations

struct representation_item final : select_of<representation_item> {};
struct select_record final : select_of<select_record> {};

// A plain base without a kind of its own; it gives the four representations below the same items
// field.
struct representation_fields {
  list_of<representation_item> items;
};
struct parametric_representation_context final : of_kind<parametric_representation_context> {
  int dimension = 0;
  std::string context_identifier;
  std::string context_type;
};
struct definitional_representation final : of_kind<definitional_representation>,
                                           representation_fields {
  owned<parametric_representation_context> context;
};
struct advanced_brep_shape_representation final : of_kind<advanced_brep_shape_representation>,
                                                  representation_fields {};
struct manifold_surface_shape_representation final : of_kind<manifold_surface_shape_representation>,
                                                     representation_fields {};
struct shell_based_wireframe_shape_representation final
    : of_kind<shell_based_wireframe_shape_representation>,
      representation_fields {};
struct shape_representation_relationship final : of_kind<shape_representation_relationship> {
  owned<representation_item> rep_1, rep_2;
};
struct property_definition final : of_kind<property_definition> {
  std::string name;
  std::string description;
};
struct info final : of_kind<info> {};

// Held by value inside unit_record, which is held by value in unit_context, so a context carries
// its exponents without any pointer to test.
struct dimensional_exponents final : of_kind<dimensional_exponents, record> {
  std::array<double, 7> exponents{1, 1, 1, 1, 1, 1, 1};
};
struct unit_record final : of_kind<unit_record, record> {
  dimensional_exponents dimensions;
};
struct unit_context final : of_kind<unit_context, record> {
  std::array<unit_record, 2> units;
  std::array<double, 2> factors{1, 1};
  // The flag and the name describe one unit between them, so change them together.
  std::string unit_flag = "2";
  std::string unit_name = "MM";
};

// Meshes and pipes

struct polyhedral_face {
  Dtk_RGB colour;
  std::vector<std::vector<int>> loops;  // positions among the mesh's points, the outer loop first
};
// Faces refer to coordinates by position, so removing or reordering points means renumbering every
// loop. A four-sided face with a triangular hole has two loops, of four and then three positions.
struct polyhedral_mesh final : of_kind<polyhedral_mesh> {
  std::vector<Dtk_pnt> coordinates;
  std::vector<polyhedral_face> faces;
};

struct piping_end {
  Dtk_pnt location;
  std::array<Dtk_dir, 3> directions{};
  std::array<double, 3> lengths{};
};
// The curve and the set are made with the pipe, so both can be filled at once without a null test.
// This needs curve_entity and geometric_set to be complete types here, hence the place after them.
struct piping_entity final : of_kind<piping_entity> {
  std::array<piping_end, 2> ends{};
  Dtk_pnt centre;
  double length = 0;
  owned<curve_entity> curve = std::make_shared<curve_entity>();
  owned<geometric_set> set = std::make_shared<geometric_set>();
};

}  // namespace records

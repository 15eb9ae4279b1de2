// Records of surfaces. A `surface_entity` stands for any of them. Flags that are integers are 0, 1,
// or -1 for "not known".
#pragma once

#include "geom/records/CurveRecords.h"

namespace records {

struct surface_entity final : select_of<surface_entity> {};

// Elementary surfaces

struct elementary_surface {
  owned<axis2_placement_3d> position;
};
struct plane final : of_kind<plane>, elementary_surface {
  std::array<double, 2> lengths{};
};
struct cylindrical_surface final : of_kind<cylindrical_surface>, elementary_surface {
  double radius = 0;
};
struct conical_surface final : of_kind<conical_surface>, elementary_surface {
  double radius = 0;
  double semi_angle = 0;
};
struct spherical_surface final : of_kind<spherical_surface>, elementary_surface {
  double radius = 0;
};
struct toroidal_surface final : of_kind<toroidal_surface>, elementary_surface {
  double major_radius = 0;
  double minor_radius = 0;
};

// Surfaces made of curves

struct swept_surface final : select_of<swept_surface> {
  owned<curve_entity> swept_curve;
};
struct surface_of_linear_extrusion final : of_kind<surface_of_linear_extrusion> {
  owned<curve_entity> swept_curve;
  vector_value extrusion_axis;
};
struct surface_of_revolution final : of_kind<surface_of_revolution> {
  owned<curve_entity> swept_curve;
  owned<axis1_placement> axis_position;
  std::array<bool, 2> flags{};
};
struct ruled_surface final : of_kind<ruled_surface> {
  std::array<owned<curve_entity>, 2> curves;
  std::array<int, 2> flags{};
  // The outer pair of braces is for the std::array and the next for the plain array inside it.
  // Without that second pair the first {0, 1} would be read as the whole inner array.
  std::array<std::array<double, 2>, 3> ranges{{{0, 1}, {0, 1}, {0, 1}}};
};
struct blend_surface final : of_kind<blend_surface> {
  std::array<owned<surface_entity>, 2> surfaces;
  owned<curve_entity> curve;
};
struct fillet_surface final : of_kind<fillet_surface> {
  std::array<owned<curve_entity>, 3> curves;
  int self_intersect = -1;
};

// B-splines

struct b_spline_surface_block {
  int u_degree = 0;
  int v_degree = 0;
  grid_of<Dtk_pnt> control_points_list;
  int surface_form = 12;
  int u_closed = -1;
  int v_closed = -1;
  int self_intersect = -1;
};
// The multiplicities run parallel to the knots, so each pair of vectors must keep equal lengths.
// In one direction the multiplicities add up to control points + degree + 1: degree 3 with knots
// 0, 1, 2 and multiplicities 4, 1, 4 gives 9, hence 5 control points.
struct surface_knots {
  std::vector<int> u_multiplicities, v_multiplicities;
  std::vector<double> u_knots, v_knots;  // each value once
  int knot_spec = 1;
};
struct surface_weights {
  // Test for an empty grid before indexing it.
  grid_of<double> weights;  // one for each control point, or none for all 1
};
struct b_spline_surface_with_knots final : of_kind<b_spline_surface_with_knots>,
                                           b_spline_surface_block,
                                           surface_knots {};
// This form and the next two store no knots, since the degrees and the numbers of control points
// determine them.
struct uniform_surface final : of_kind<uniform_surface>, b_spline_surface_block {};
struct quasi_uniform_surface final : of_kind<quasi_uniform_surface>, b_spline_surface_block {};
struct bezier_surface final : of_kind<bezier_surface>, b_spline_surface_block {};
struct rational_b_spline_surface final : of_kind<rational_b_spline_surface>,
                                         b_spline_surface_block,
                                         surface_weights {};
// The general form, which every conversion gives.
struct rational_b_spline_surface_with_knots final : of_kind<rational_b_spline_surface_with_knots>,
                                                    b_spline_surface_block,
                                                    surface_knots,
                                                    surface_weights {
  // The field belongs to a base, so its other starting value has to be assigned here. A new
  // surface of this form counts as free of self-intersection, not as "not known".
  rational_b_spline_surface_with_knots() { self_intersect = 0; }
};
// Its own block counts only when it has no member.
struct b_spline_surface final : select_of<b_spline_surface>, b_spline_surface_block {
  owned<rational_b_spline_surface> rational_part;
};

// x[r][s] is the coefficient of (u - u_start)^r (v - v_start)^s.
struct parametric_patch final : of_kind<parametric_patch> {
  grid_of<double> x, y, z;
  double u_start = 0, u_end = 0, v_start = 0, v_end = 0;
};
// The knots are empty until somebody needs them.
struct parametric_surface final : of_kind<parametric_surface>, surface_knots {
  int dimension = 3;
  grid_of<parametric_patch> patches;
  double u_start = 0, u_end = 0, v_start = 0, v_end = 0;
};

// Surfaces that rest on others

struct rectangular_trimmed_surface final : of_kind<rectangular_trimmed_surface> {
  owned<surface_entity> basis_surface;
  double u1 = 0, u2 = 1, v1 = 0, v2 = 1;
  bool usense = true, vsense = true;
};
struct curve_bounded_surface final : of_kind<curve_bounded_surface> {
  owned<surface_entity> basis_surface;
  list_of<boundary_curve> boundaries;
  int implicit_outer = 0;
};
struct bounded_surface final : select_of<bounded_surface> {};
struct surface_patch final : of_kind<surface_patch> {
  owned<bounded_surface> parent_surface;
  int u_transition = 1, v_transition = 1;
  bool u_sense = true, v_sense = true;
};
// Here the grid holds pointers, so an entry can be null, unlike the patches of a
// parametric_surface.
struct rectangular_composite_surface final : of_kind<rectangular_composite_surface> {
  grid_of<owned<surface_patch>> segments;
};
struct offset_surface final : of_kind<offset_surface> {
  owned<surface_entity> basis_surface;
  double distance = 0;
  Dtk_dir ref_direction;
  int self_intersect = -1;
};
// The parent may be a replica in turn. Transformations then apply from the innermost parent
// outwards.
struct surface_replica final : of_kind<surface_replica> {
  owned<surface_entity> parent_surface;
  owned<operator_3d> transformation;
};
// A linked chain: next is a select, so its member has to be looked at to tell whether another link
// follows.
struct super_surface final : of_kind<super_surface> {
  owned<surface_entity> surface;
  owned<surface_entity> next;  // the rest of the chain
};

}  // namespace records

// Records of curves. A `curve_entity` stands for any of them. Flags that are integers are 0, 1, or
// -1 for "not known".
#pragma once

#include <variant>

#include "geom/records/PointRecords.h"

namespace records {

struct curve_entity final : select_of<curve_entity> {};

// Lines and conics

struct line final : of_kind<line> {
  Dtk_pnt start_point;               // at the parameter 0
  std::optional<Dtk_pnt> end_point;  // at 1
  vector_value dir;
  std::optional<Dtk_pnt> pnt;  // a further point on it
  double length = 1;
};
struct polyline final : of_kind<polyline> {
  std::vector<Dtk_pnt> points;
};

struct conic_fields {
  owned<axis2_placement> position;
};
struct circle final : of_kind<circle>, conic_fields {
  double radius = 0;
  double scale = 1;
};
struct ellipse final : of_kind<ellipse>, conic_fields {
  double semi_axis_1 = 0;
  double semi_axis_2 = 0;
};
struct hyperbola final : of_kind<hyperbola>, conic_fields {
  double semi_axis = 0;
  double semi_imag_axis = 0;
};
struct parabola final : of_kind<parabola>, conic_fields {
  double focal_dist = 0;
};
struct conic final : select_of<conic>, conic_fields {};

// B-splines

struct b_spline_curve_block {
  int degree = 0;
  std::vector<Dtk_pnt> control_points_list;
  int curve_form = 5;
  int closed_curve = -1;
  int self_intersect = -1;
};
struct curve_knots {
  std::vector<int> knot_multiplicities;
  std::vector<double> knots;  // each value once
  int knot_spec = 1;
};
struct curve_weights {
  std::vector<double> weights;  // one for each control point, or none for all 1
};
struct uniform_curve final : of_kind<uniform_curve>, b_spline_curve_block {};
struct quasi_uniform_curve final : of_kind<quasi_uniform_curve>, b_spline_curve_block {};
struct bezier_curve final : of_kind<bezier_curve>, b_spline_curve_block {};
struct b_spline_curve_with_knots final : of_kind<b_spline_curve_with_knots>,
                                         b_spline_curve_block,
                                         curve_knots {};
struct rational_b_spline_curve final : of_kind<rational_b_spline_curve>,
                                       b_spline_curve_block,
                                       curve_weights {};
// The general form, which every conversion gives.
struct rational_b_spline_curve_with_knots final : of_kind<rational_b_spline_curve_with_knots>,
                                                  b_spline_curve_block,
                                                  curve_knots,
                                                  curve_weights {};
// Its own block counts only when it has no member.
struct b_spline_curve final : select_of<b_spline_curve>, b_spline_curve_block {};

// Polynomials in t - t_start, the lowest power first.
struct parametric_segment final : of_kind<parametric_segment> {
  std::vector<double> x, y, z;
  double t_start = 0;
  double t_end = 0;
};
struct parametric_curve final : of_kind<parametric_curve> {
  int dimension = 3;
  std::vector<parametric_segment> segments;
  double t_start = 0;
  double t_end = 0;
};

// Curves that rest on others

// As a point's parameter it stands for the angle 0, at which a closed conic both starts and ends.
inline constexpr double kStartMarker = 1e300;
inline double unmarked(double t) { return t == kStartMarker ? 0 : t; }

// One end of a trimmed curve. Each of its two slots holds nothing, a parameter or a point.
using trimming_value = std::variant<std::monostate, double, Dtk_pnt>;
struct trimming_select {
  std::array<trimming_value, 2> slots{};

  // From the first slot that has one.
  std::optional<double> parameter() const { return first<double>(); }
  std::optional<Dtk_pnt> point() const { return first<Dtk_pnt>(); }

 private:
  template <class T>
  std::optional<T> first() const {
    for (const trimming_value& slot : slots)
      if (const T* value = std::get_if<T>(&slot)) return *value;
    return std::nullopt;
  }
};
struct trimmed_curve final : of_kind<trimmed_curve> {
  owned<curve_entity> basis_curve;
  trimming_select trim_1, trim_2;
  bool sense_agreement = true;
  int master_representation = 2;
};
struct pcurve final : of_kind<pcurve>, pcurve_fields {};
struct curve_replica final : of_kind<curve_replica> {
  owned<curve_entity> parent_curve;
  owned<cartesian_transformation_operator> transformation;
};

struct offset_curve_fields {
  owned<curve_entity> basis_curve;
  double distance = 0;
  int self_intersect = -1;
};
struct offset_curve_2d final : of_kind<offset_curve_2d>, offset_curve_fields {};
struct offset_curve_3d final : of_kind<offset_curve_3d>, offset_curve_fields {
  Dtk_dir ref_direction;
};

struct surface_curve_fields {
  owned<curve_entity> curve_3d;
  list_of<pcurve_or_surface> associated_geometry;
  int master_representation = 0;
};
struct surface_curve final : select_of<surface_curve>, surface_curve_fields {};
struct intersection_curve final : of_kind<intersection_curve>, surface_curve_fields {};
struct seam_curve final : of_kind<seam_curve>, surface_curve_fields {};
struct pcurve_or_surface final : select_of<pcurve_or_surface> {};
struct curve_on_surface final : select_of<curve_on_surface> {};

// Chains

struct super_curve final : of_kind<super_curve> {
  owned<curve_entity> curve;
  owned<curve_entity> next;  // none, or `curve` again, ends the chain
};

struct segment_fields {
  int transition = 1;
  bool same_sense = true;
  owned<curve_entity> parent_curve;
};
struct composite_curve_segment final : of_kind<composite_curve_segment>, segment_fields {};
struct reparametrised_composite_curve_segment final
    : of_kind<reparametrised_composite_curve_segment>,
      segment_fields {
  reparametrised_composite_curve_segment() { same_sense = false; }
  double param_length = 0;
};

struct segment_list {
  list_of<composite_curve_segment> segments;
  int self_intersect = -1;
};
struct composite_curve final : of_kind<composite_curve>, segment_list {
  int closed_curve = -1;
};
struct composite_curve_on_surface final : of_kind<composite_curve_on_surface>, segment_list {};
struct outer_boundary_curve final : of_kind<outer_boundary_curve>, segment_list {};
struct boundary_curve final : of_kind<boundary_curve>, segment_list {
  int boundary_kind = 0;  // code::outer_boundary_curve: `outer` has the segments
  owned<outer_boundary_curve> outer;
};

}  // namespace records

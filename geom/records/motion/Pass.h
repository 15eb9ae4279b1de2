// One pass of an operator over a record and all within it. For the files of this folder.
//
// A pass first gives each replica a parent of its own. Then it goes down through the members and
// moves each once; what a kind has to do for its own fields is in the `move_fields` below.
#pragma once

#include <map>
#include <set>

#include "geom/records/AllRecords.h"
#include "geom/records/motion/Operator.h"

namespace records {

// How a move changes the parameters of a surface's points.
struct parameter_change {
  struct linear {
    double factor = 1, shift = 0;
    double operator()(double t) const { return factor * t + shift; }
    bool operator==(const linear&) const = default;
  };
  linear u{}, v{};

  bool operator==(const parameter_change&) const = default;
  bool turns_normal() const { return u.factor * v.factor < 0; }
};

class pass {
 public:
  enum class marks { none, left };

  pass(const operator_3d& op, transform_mode mode, marks marking = marks::none);
  void run(record& root);

  // Within a run. Each moves a record that this pass hasn't met yet.
  void move(const std::shared_ptr<record>& member);
  template <class T>
  void move(const owned<T>& member) {
    if (member) move(member.holder());
  }
  void move_members(const record& outer);
  // For those who move a member in a way of their own: true the first time.
  bool meets_first(const std::shared_ptr<record>& member);
  bool has_met(const std::shared_ptr<record>& member) const { return m_met.contains(member); }
  void move_header(entity& r) const { transform_header_data(m_op, r.header, m_mode); }

  // The map
  const operator_3d& op() const { return m_op; }
  transform_mode mode() const { return m_mode; }
  Dtk_pnt image(const Dtk_pnt& p) const { return transform_point_coordinates(m_op, p, m_mode); }
  Dtk_dir turned(const Dtk_dir& d) const;
  Dtk_dir stretched(const Dtk_dir& v) const;  // the difference of two points
  double growth() const { return std::abs(effective_scale(m_op)); }
  bool mirrors() const { return m_mirrors; }
  operator_3d after(const operator_3d& first) const;  // `first`, then this map

  // Fields
  void place(Dtk_pnt& p) const { p = image(p); }
  void place(std::optional<Dtk_pnt>& p) const {
    if (p) place(*p);
  }
  void place(std::vector<Dtk_pnt>& points) const {
    for (Dtk_pnt& p : points) place(p);
  }
  void turn(Dtk_dir& d) const { d = turned(d); }
  void turn(vector_value& v) const { v = {turned(v.orientation), v.magnitude * growth()}; }
  void grow(std::same_as<double> auto&... lengths) const { ((lengths *= growth()), ...); }
  // The coefficients of a polynomial; the constant one, if it is among them, is a point.
  void map_coefficients(std::vector<double>& x, std::vector<double>& y, std::vector<double>& z,
                        bool starts_with_constant) const;

  // A surface replica that was moved has other parameters by its former operator.
  std::map<const record*, parameter_change> changes_of_replicas;
  // Whose boundary is being moved: curves in (u, v) that name no surface lie on this one.
  const surface_entity* bounded = nullptr;

 private:
  void move_record(record& any);

  operator_3d m_op;
  transform_mode m_mode;
  marks m_marking;
  bool m_mirrors;
  std::set<std::weak_ptr<record>, std::owner_less<>> m_met;  // those with several holders
};

// A pass of its own, with the axes normalised for sets and symbols.
void run_pass(const operator_3d& op, record& root, transform_mode mode = {},
              pass::marks marking = pass::marks::none);
operator_3d with_unit_axes(operator_3d op);  // unless it says kKeepAxesAsGiven

// Applies a replica's operator to its parent and makes it the identity.
void apply_own_operator(owned<cartesian_transformation_operator>& transformation, record* parent);

// The fields of each shape. The members are moved before; where `move_whole` is declared, that
// moves the members too.

// Points, placements and curves
void move_fields(pass& p, direction& r);
void move_fields(pass& p, vector& r);
void move_fields(pass& p, axis1_placement& r);
void move_fields(pass& p, axis2_placement_2d& r);
void move_fields(pass& p, axis2_placement_3d& r);
void move_fields(pass& p, placement& r);
void move_whole(pass& p, axis2_placement& r);
void move_fields(pass& p, operator_fields& r);
void move_fields(pass& p, operator_3d& r);
void move_fields(pass& p, cartesian_point& r);
void move_fields(pass& p, cartesian_point_with_infos& r);
void move_fields(pass& p, pnt& r);
void move_whole(pass& p, point_replica& r);
void move_whole(pass& p, curve_entity& r);
void move_fields(pass& p, line& r);
void move_fields(pass& p, polyline& r);
void move_fields(pass& p, conic_fields& r);
void move_fields(pass& p, circle& r);
void move_fields(pass& p, ellipse& r);
void move_fields(pass& p, hyperbola& r);
void move_fields(pass& p, parabola& r);
void move_fields(pass& p, b_spline_curve_block& r);
void move_fields(pass& p, parametric_segment& r);
void move_fields(pass& p, parametric_curve& r);
void move_fields(pass& p, trimmed_curve& r);
void move_fields(pass& p, offset_curve_2d& r);
void move_fields(pass& p, offset_curve_3d& r);
void move_whole(pass& p, curve_replica& r);

// Surfaces, and what is given in their parameters
void move_whole(pass& p, surface_entity& r);
void move_fields(pass& p, plane& r);
void move_fields(pass& p, cylindrical_surface& r);
void move_fields(pass& p, conical_surface& r);
void move_fields(pass& p, spherical_surface& r);
void move_fields(pass& p, toroidal_surface& r);
void move_fields(pass& p, surface_of_linear_extrusion& r);
void move_fields(pass& p, b_spline_surface_block& r);
void move_fields(pass& p, parametric_patch& r);
void move_fields(pass& p, parametric_surface& r);
void move_fields(pass& p, rectangular_trimmed_surface& r);
void move_whole(pass& p, curve_bounded_surface& r);
void move_fields(pass& p, offset_surface& r);
void move_whole(pass& p, surface_replica& r);
void move_fields(pass& p, point_on_surface& r);
void move_fields(pass& p, pcurve_fields& r);
void move_fields(pass& p, evaluated_degenerate_pcurve& r);
bool is_smooth_and_bicubic(const parametric_surface& r);
void replace_parametric_surface(const pass& p, select& holder);  // by a B-spline, unless moved

// Sets and topology
void move_whole(pass& p, geometric_set_select& r);
void move_whole(pass& p, geometric_set_replica& r);
void move_fields(pass& p, polyhedral_mesh& r);
void move_fields(pass& p, piping_entity& r);
void move_whole(pass& p, fdt& r);
void move_fields(pass& p, vertex& r);
void move_fields(pass& p, poly_loop& r);
void move_whole(pass& p, solid_replica& r);

// Annotations
void move_whole(pass& p, symbol_target& r);
void move_whole(pass& p, annotation_text_occurrence& r);
void move_whole(pass& p, composite_text& r);
void move_fields(pass& p, annotation_roughness& r);
void move_fields(pass& p, annotation_fill_area_occurrence& r);
void move_fields(pass& p, diameter_dimension& r);
void move_fields(pass& p, radius_dimension& r);
void move_whole(pass& p, drawing_replica& r);

}  // namespace records

// The parameter ranges of curve and surface records, and linear changes of them.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

// dtkTypeNotSupported for kinds without a range, among them ellipses, spheres and cylinders. A
// B-spline's runs from its first knot to its last; a trim that is a point leaves the basis's end.
inline constexpr int kNoProfile = -1001;  // a surface of revolution lacks its curve
Dtk_Result<Dtk_Range> curve_parameter_range(const curve_entity& curve);
Dtk_Result<Dtk_Domain> surface_parameter_range(const surface_entity& surface);
inline bool has_curve_parameter_range(const curve_entity& curve) {
  return curve_parameter_range(curve).status == dtkNoError;
}
inline bool has_surface_parameter_range(const surface_entity& surface) {
  return surface_parameter_range(surface).status == dtkNoError;
}

inline Dtk_Range u_range(const Dtk_Domain& box) { return {box.uMin, box.uMax}; }
inline Dtk_Range v_range(const Dtk_Domain& box) { return {box.vMin, box.vMax}; }
inline Dtk_Domain box_of(const Dtk_Range& u, const Dtk_Range& v) {
  return {u.start, u.end, v.start, v.end};
}
inline constexpr Dtk_Domain kUnitSquare{0, 1, 0, 1};

// The linear map that takes one range to another.
struct range_map {
  Dtk_Range from, to;

  double operator()(double t) const {
    return std::lerp(to.start, to.end, (t - from.start) / from.Length());
  }
  double factor() const { return to.Length() / from.Length(); }
  bool rises() const { return std::isfinite(factor()) && factor() > 0; }
};

// For B-splines with knots, also under trims. Without `from` it is the B-spline's own range. Other
// kinds, and maps that don't rise, give kNotReparametrized and change nothing.
inline constexpr int kNotReparametrized = 1;
int reparametrize_curve(curve_entity& curve, const std::optional<Dtk_Range>& from = {},
                        const Dtk_Range& to = {0, 1});
int reparametrize_surface(surface_entity& surface, const std::optional<Dtk_Domain>& from = {},
                          const Dtk_Domain& to = kUnitSquare);

// Circles, ellipses, general B-splines that say so, and these between trims within 0.001.
bool is_closed_curve(const curve_entity& curve);

// Of a line, or of so many chords of a trimmed curve; else -1.
double curve_entity_length(const curve_entity& curve, int chords);

}  // namespace records

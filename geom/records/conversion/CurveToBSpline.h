// Any curve record as a general B-spline. A trimmed curve's form runs with its basis, whatever the
// sense flag says. There is none for composites of several segments, 2-D offsets, curves on
// surfaces, conics without ends, and records that aren't valid. 3-D offsets, and trimmed curves
// other than conics, go through the geometry kernel and need a session.
#pragma once

#include "geom/records/SetRecords.h"
#include "geom/records/conversion/GeneralForm.h"

namespace records {

// Exact, except for hyperbolas and parabolas (trimmed_hyperbola_to_b_spline).
conversion<nurbs_curve> curve_to_b_spline(const curve_entity& curve);
inline constexpr auto& convert_curve_to_b_spline = curve_to_b_spline;

// For the fits of conics.
struct fit_options {
  static constexpr int kAutomatic = -1;
  int segments = kAutomatic;
  double scale = 1;  // of the form's parameter against the conic's; a negative one counts as 1
};
struct fitted_curve {
  nurbs_curve_ptr form{};
  int segments = fit_options::kAutomatic;  // as used, where a conic was fitted
};
// Always a new record. Conics, parametric and trimmed curves are fitted by polynomial curves that
// keep their parameters.
fitted_curve curve_to_b_spline_tol(const curve_entity& curve, const fit_options& options = {});
inline nurbs_curve_ptr convert_curve_to_b_spline_tol(const curve_entity& curve) {
  return curve_to_b_spline_tol(curve).form;
}

// An element for each segment, empty where that has no form. Null for a curve that is no composite.
std::shared_ptr<geometric_set> composite_curve_to_b_spline_set(const curve_entity& curve);

}  // namespace records

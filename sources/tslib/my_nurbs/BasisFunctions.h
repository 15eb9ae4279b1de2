// The basis functions of clamped knots, together or one by one, and what knot removal knows of
// them.
#pragma once

#include "include/tslib/gw_curve.h"

// The degree + 1 functions that aren't zero in a span, from the function span - degree on.
struct gw_basis {
  size_t span = 0;
  std::vector<double> rows;  // the k-th derivatives from k * (degree + 1) on
};
gw_result<gw_basis> gw_ders_basis_funs(gw_knot_array knots, int degree, double t, IwSide side,
                                       int order);
inline gw_result<gw_basis> gw_basis_funs(gw_knot_array knots, int degree, double t, IwSide side) {
  return gw_ders_basis_funs(knots, degree, t, side, 0);
}
// The factors of the curve's Cartesian poles.
gw_result<gw_basis> gw_rat_basis_derivs(const gw_curve& curve, double t, IwSide side, int order);

struct gw_basis_fun {
  gw_knot_array knots;
  int degree = 0;
  size_t index = 0;

  bool Exists() const { return index + static_cast<size_t>(degree) + 1 < knots.size(); }
  gw_knot_array Support() const { return knots.subspan(index, static_cast<size_t>(degree) + 2); }
};
gw_result<double> gw_one_basis_fun(const gw_basis_fun& function, double t, IwSide side);
gw_result<std::vector<double>> gw_ders_one_basis_fun(const gw_basis_fun& function, double t,
                                                     IwSide side, int order);

// Where its slope is below the tolerance.
struct gw_peak {
  double value = 0;
  double t = 0;
};
gw_result<gw_peak> gw_basis_fun_max(const gw_basis_fun& function, double tolerance);

struct gw_bounds {
  std::vector<IwExtent1d> values;  // on each span of the support
  double peak = 0;
};
gw_result<gw_bounds> gw_basis_fun_bounds(const gw_basis_fun& function, double tolerance);

// How far a pole moves, as stored, when one copy goes of the inner knot whose last one is `index`.
double gw_knot_removal_error(const gw_curve& curve, size_t index, size_t multiplicity);

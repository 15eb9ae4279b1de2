// What all fits of records share: the B-spline through samples, and the test whether it follows its
// curve between them. Places and knots come from numeric/FitPlan.h.
#pragma once

#include "geom/records/conversion/Matrices.h"
#include "geom/records/curves/CurvePoint.h"
#include "numeric/FitPlan.h"
#include "numeric/Interpolation.h"

namespace records {

// Fits

// The system of the plan, factored. None when its parameters don't determine a curve.
std::optional<Interpolation> interpolation_matrix(const FitPlan& plan);
// One point for each parameter of the plan. Each knot is listed as often as it occurs.
nurbs_curve_ptr b_spline_from_interpolation(std::span<const Dtk_pnt> points,
                                            const Interpolation& system);
void compress_knot_vector(nurbs_curve& curve);  // to each value once
// The three in turn.
nurbs_curve_ptr fit_through(const FitPlan& plan, std::span<const Dtk_pnt> points);

// Whether there is a fit, and it is within 1e-4 of the curve's size from the exact form, in the
// middle between successive parameters.
bool fit_follows(const nurbs_curve_ptr& fit, const nurbs_curve& exact, const FitPlan& plan);

// Parameters and knots for given points

// From 0 to 1 by the lengths of the legs, or in equal steps where there is no length. A total
// length above 0 is used as given. A closed polygon gets one more, for its first point again.
std::vector<double> chord_length_parameters(std::span<const Dtk_pnt> points, double total,
                                            bool closed);
inline std::vector<double> chord_length_parameters_open(std::span<const Dtk_pnt> points) {
  return chord_length_parameters(points, 0, false);
}
// Clamped; empty unless there are more parameters than the degree.
std::vector<double> averaged_knot_vector(std::span<const double> parameters, int degree);
bool insert_double_at(std::vector<double>& values, size_t index,
                      double value);  // false beyond the end

// For callers who solve systems of their own

// Function i over full knots; 0 outside them. The last one is 1 at the last knot.
double basis_function_value(size_t i, double u, int degree, std::span<const double> knots);

// Two square matrices for each thread. They only grow.
struct matrix_workspace {
  matrix system, inverse;
  double tolerance = 1e-7;  // factors up to this are not eliminated
};
matrix_workspace& init_matrix_workspace(size_t size);
matrix_workspace& ensure_matrix_workspace(size_t size);
// Their leading blocks of that size are cleared.
matrix& workspace_system_matrix(size_t size);
matrix& workspace_inverse_matrix(size_t size);

// Of the leading blocks, without exchanging rows; `system` is used up. False for a pivot of 0, and
// for a matrix that is too small.
bool invert_matrix_gauss_jordan(matrix& system, size_t size, matrix& inverse);

}  // namespace records

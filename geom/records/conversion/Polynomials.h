// Polynomials as lists of coefficients, the lowest power first, and their Bezier points.
// Coefficients that a list lacks are 0.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "geom/records/conversion/Matrices.h"

namespace records {

matrix bernstein_conversion_matrix(int degree);  // from coefficients to Bezier values on [0, 1]

// p(s) becomes p(s + shift).
void shift_polynomial(std::span<double> coefficients, double shift);
// p(s) becomes p(a + (b - a) s); coefficients of 1e-10 or less become 0.
void reparametrize_polynomial(double a, double b, std::span<double> coefficients);

size_t order_of(const parametric_segment& segment);  // its degree + 1
Dtk_pnt segment_point(const parametric_segment& segment, double t);
using segment_coefficients = std::array<std::vector<double>, 3>;  // x, y, z
segment_coefficients copy_segment_coefficients(const parametric_segment& segment, size_t count);

// For lists of one length, over [0, 1].
std::vector<Dtk_pnt> polynomial_to_bezier(segment_coefficients coefficients);
// Over the patch's rectangle.
grid_of<Dtk_pnt> polynomial_patch_to_bezier(const parametric_patch& patch, int u_degree,
                                            int v_degree);

// The other way: a segment over [0, 1].
parametric_segment bezier_to_power_basis(std::span<const Dtk_pnt> points);

}  // namespace records

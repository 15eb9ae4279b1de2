// Single values of combinatorics and of the B-spline basis, for formulas that ask for one at a
// time. Whoever evaluates curves uses BSplineBasis.
#pragma once

#include <span>

// Exact while the result has a double of its own. Binomials outside 0 <= k <= n are 0.
double factorial(int n);
double binomial_coefficient(int n, int k);

// The basis function of this index and order (degree + 1) at t, which reads the knots from `index`
// to `index + order`. Spans hold their start and not their end, but the last one also holds the
// last knot, and 1e-10 more. 0 when those knots aren't there.
double b_spline_basis(int index, int order, double t, std::span<const double> knots);

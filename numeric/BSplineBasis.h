#pragma once

#include <cstddef>
#include <span>

// The B-spline basis functions at one parameter, for curves and for both directions of surfaces.
//
// In a knot interval `span` (see FindSpan) only the functions span - degree to span are not zero;
// results hold these degree + 1 functions in this order. At a t outside the interval its
// polynomials are continued.
//
// Where an end is not clamped, the outer intervals have fewer functions: an index below 0, or not
// below the number of points, has no point, and its value is to be left out. Memory is allocated in
// such intervals only.

void BasisValues(std::span<const double> knots, int degree, size_t span, double t,
                 std::span<double> values);

// The functions and their derivatives up to the order, which may exceed the degree. `rows` takes
// (order + 1) * (degree + 1) numbers, the k-th derivatives from k * (degree + 1) on.
void BasisDerivatives(std::span<const double> knots, int degree, size_t span, double t, int order,
                      std::span<double> rows);

// The factors of the points span - degree to span in the curve's blossom, the symmetric function of
// `degree` parameters that is affine in each of them and gives the curve where all are equal.
// Refined knots, cuts and higher degrees have blossom values as their points. All factors are in
// [0, 1] when the parameters are successive knots of a refined knot vector and `span` is the
// interval of the knot before them.
void BlossomFactors(std::span<const double> knots, size_t span, std::span<const double> parameters,
                    std::span<double> factors);

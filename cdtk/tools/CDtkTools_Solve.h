// Small linear systems and the real roots of polynomials up to degree 4, with the library's limits
// for what is singular or negligible. Matrices are n * n numbers, row by row.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "cdtk/base/Coordinates.h"

// The determinant of a system that was solved never counts as singular: one below 1e-13 in size is
// given as 1.1e-13.

struct CDtkTools_Inverse {
  std::vector<double> matrix;
  double determinant = 0;
};
// None when a pivot is below the square root of the tolerance.
std::optional<CDtkTools_Inverse> CDtkTools_GaussJordan(std::span<const double> matrix, size_t n,
                                                       double tolerance);

// The first `rows` rows, each as long as the vector, times the vector.
std::vector<double> CDtkTools_MatVecMul(std::span<const double> matrix,
                                        std::span<const double> vector, size_t rows);

// These replace the right sides, one point for each row, by the solution, and return the
// determinant. The scalars are one more column when there are at least n. 0, and nothing changed,
// when a pivot is below 1e-13.
double CDtkTools_GaussSolve(size_t n, std::span<const double> matrix, std::span<Dtk_pnt> points,
                            std::span<double> scalars = {});
double CDtkTools_GaussSolve2d(size_t n, std::span<const double> matrix, std::span<Dtk_2dpnt> points,
                              std::span<double> scalars = {});
// For large systems: the determinant is held at 1e200 in size.
double CDtkTools_GaussSolvePoints(size_t n, std::span<const double> matrix,
                                  std::span<Dtk_pnt> points);

enum class EigenOrder { kFalling, kRising };
struct CDtkTools_Eigen {
  std::vector<double> values;
  std::vector<double> vectors;  // of length 1; that of value k from k * n on
};
// Of a symmetric matrix, given as its lower triangle row by row: xx, xy, yy, xz, yz, zz.
CDtkTools_Eigen CDtkTools_JacobiEigen(std::span<const double> lowerTriangle, size_t n,
                                      EigenOrder order = EigenOrder::kFalling);

// The highest power's coefficient comes first. While it is below the tolerance, the degree is
// lower.

// A discriminant within the tolerance of 0 gives one root. Two roots fall when the first
// coefficient is negative.
std::vector<double> CDtkTools_SolveQuadratic(std::span<const double, 3> c, double tolerance);
// The roots rise. A turning point that misses zero by at most tolerance * (the sum of the terms'
// sizes) is one. The cubic gives a root as often as its multiplicity says, the quartic once.
std::vector<double> CDtkTools_SolveCubic(std::span<const double, 4> c, double tolerance);
std::vector<double> CDtkTools_SolveQuartic(std::span<const double, 5> c, double tolerance);

void CDtkTools_SortAscending(std::span<double> values);

/*
 * Wraps the numeric routines for dense systems, symmetric eigenvectors and polynomial roots in the
 * conventions of this library. The solvers test the pivots before they write anything, so a failed
 * call leaves its right sides as they were. The polynomial solvers hand over to the next lower
 * degree while the leading coefficient is negligible.
 */
#include "cdtk/tools/CDtkTools_Solve.h"

#include <algorithm>
#include <numeric>

#include "cdtk/base/Tolerances.h"
#include "numeric/DenseSystem.h"
#include "numeric/PolynomialRoots.h"
#include "numeric/SymmetricEigen.h"

namespace {

// Call this only after the pivots have passed their test. Three sound pivots of 1e-5 multiply to
// 1e-15, which a caller would take for singular, so 1.1e-13 is given instead, without the sign.
double RegularDeterminant(const DenseSystem& system) {
  constexpr double kBarelyRegular = 1.1 * cdtk::kSingular;
  const double determinant = system.Determinant();
  return std::abs(determinant) < cdtk::kSingular ? kBarelyRegular : determinant;
}

// The matrix is factored once, and each coordinate of the points is then solved as a right side of
// its own. The result 0 is kept for a system that was not solved, which also covers n = 0 and
// spans that are too short.
template <class Pnt>
double SolveForPoints(size_t n, std::span<const double> matrix, std::span<Pnt> points,
                      std::span<double> scalars) {
  if (n == 0 || matrix.size() < n * n || points.size() < n) return 0;
  const DenseSystem system(matrix.first(n * n), n);
  if (system.SmallestPivot() < cdtk::kSingular) return 0;

  std::vector<double> column(n);
  for (int axis = 0; axis < cdtk::kDimension<Pnt>; ++axis) {
    for (size_t i = 0; i < n; ++i) column[i] = cdtk::Coordinate(points[i], axis);
    system.Solve(column);
    for (size_t i = 0; i < n; ++i) cdtk::Coordinate(points[i], axis) = column[i];
  }
  if (scalars.size() >= n) system.Solve(scalars.first(n));
  return RegularDeterminant(system);
}

// The root finder takes the lowest power first, so the coefficients are turned round. Its
// tolerance never goes below kRootRounding, even when the caller passes 0.
std::vector<MultipleRoot> RootsOf(std::span<const double> highestFirst, double tolerance) {
  const std::vector<double> lowestFirst(highestFirst.rbegin(), highestFirst.rend());
  return RootsWithMultiplicity(lowestFirst, std::max(tolerance, kRootRounding));
}

}  // namespace

// Linear systems

std::optional<CDtkTools_Inverse> CDtkTools_GaussJordan(std::span<const double> matrix, size_t n,
                                                       double tolerance) {
  // An empty matrix is its own inverse, and its determinant is the empty product, 1.
  if (n == 0) return CDtkTools_Inverse{{}, 1};
  const DenseSystem system(matrix.first(n * n), n);
  // A tolerance of 1e-12 rejects pivots below 1e-6. The matrix must hold n * n numbers, which
  // isn't checked here.
  if (system.IsSingular() || system.SmallestPivot() < std::sqrt(tolerance)) return std::nullopt;
  return CDtkTools_Inverse{system.Inverse(), RegularDeterminant(system)};
}

// The matrix must hold at least rows * vector.size() numbers; the row length comes from the
// vector.
std::vector<double> CDtkTools_MatVecMul(std::span<const double> matrix,
                                        std::span<const double> vector, size_t rows) {
  std::vector<double> product(rows);
  for (size_t i = 0; i < rows; ++i) {
    const auto row = matrix.subspan(i * vector.size(), vector.size());
    product[i] = std::inner_product(row.begin(), row.end(), vector.begin(), 0.0);
  }
  return product;
}

double CDtkTools_GaussSolve(size_t n, std::span<const double> matrix, std::span<Dtk_pnt> points,
                            std::span<double> scalars) {
  return SolveForPoints(n, matrix, points, scalars);
}

double CDtkTools_GaussSolve2d(size_t n, std::span<const double> matrix, std::span<Dtk_2dpnt> points,
                              std::span<double> scalars) {
  return SolveForPoints(n, matrix, points, scalars);
}

double CDtkTools_GaussSolvePoints(size_t n, std::span<const double> matrix,
                                  std::span<Dtk_pnt> points) {
  constexpr double kLargest = 1e200;
  return std::clamp(CDtkTools_GaussSolve(n, matrix, points), -kLargest, kLargest);
}

CDtkTools_Eigen CDtkTools_JacobiEigen(std::span<const double> lowerTriangle, size_t n,
                                      EigenOrder order) {
  // Only the upper triangle is filled and the rest stays 0. For n = 3 the second number, xy, goes
  // to index 1 and the fourth, xz, to index 2.
  std::vector<double> upper(n * n);
  for (size_t row = 0, next = 0; row < n; ++row) {
    for (size_t column = 0; column <= row; ++column)
      upper[column * n + row] = lowerTriangle[next++];
  }
  const EigenSystem rising = SymmetricEigen(upper, n);
  CDtkTools_Eigen eigen;
  for (size_t i = 0; i < n; ++i) {
    // The values arrive rising, so falling order reads them from the back: for n = 3, i = 0 takes
    // k = 2.
    const size_t k = order == EigenOrder::kRising ? i : n - 1 - i;
    const auto vector = std::span(rising.vectors).subspan(k * n, n);
    eigen.values.push_back(rising.values[k]);
    eigen.vectors.insert(eigen.vectors.end(), vector.begin(), vector.end());
  }
  return eigen;
}

// Roots

std::vector<double> CDtkTools_SolveQuadratic(std::span<const double, 3> c, double tolerance) {
  if (std::abs(c[0]) <= tolerance) {
    // With no x left there is nothing to solve, even if the constant is 0 as well.
    if (std::abs(c[1]) <= tolerance) return {};
    return {-c[2] / c[1]};
  }
  // The test is on the size, so a slightly negative discriminant still gives the double root: {1,
  // -2, 1} gives 1 once.
  if (std::abs(c[1] * c[1] - 4 * c[0] * c[2]) < tolerance) return {-c[1] / (2 * c[0])};
  std::vector<double> roots;
  for (const MultipleRoot& root : RootsOf(c, 0)) roots.push_back(root.x);
  // {-1, 0, 4} has the roots -2 and 2 and returns 2, -2.
  if (c[0] < 0) std::ranges::reverse(roots);
  return roots;
}

std::vector<double> CDtkTools_SolveCubic(std::span<const double, 4> c, double tolerance) {
  if (std::abs(c[0]) < tolerance) return CDtkTools_SolveQuadratic(c.last<3>(), tolerance);
  std::vector<double> roots;
  // {1, -4, 5, -2} is (x - 1)^2 (x - 2) and gives 1, 1, 2.
  for (const auto [x, multiplicity] : RootsOf(c, tolerance)) {
    roots.insert(roots.end(), static_cast<size_t>(multiplicity), x);
  }
  return roots;
}

std::vector<double> CDtkTools_SolveQuartic(std::span<const double, 5> c, double tolerance) {
  if (std::abs(c[0]) < tolerance) return CDtkTools_SolveCubic(c.last<4>(), tolerance);
  std::vector<double> roots;
  // The multiplicity is dropped here, so a double root at 1 appears once.
  for (const MultipleRoot& root : RootsOf(c, tolerance)) roots.push_back(root.x);
  return roots;
}

void CDtkTools_SortAscending(std::span<double> values) { std::ranges::sort(values); }

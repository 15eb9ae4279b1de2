/*
 * Solves quadratics directly and hands true cubics and quartics to a general root finder. Each
 * solver passes a polynomial whose leading coefficient is too small on to the one a degree lower,
 * and close roots are merged by IwAddDistinctRoot.
 */
#include "sources/tslib/geometry/PolynomialSolvers.h"

#include <algorithm>
#include <cmath>

#include "numeric/PolynomialRoots.h"

namespace {

constexpr double kNearMiss = 1e-6;  // a discriminant this far below 0 still gives a double root

IwRoots FallingRoots(std::span<const double> coefficients, double eps) {
  const std::vector<MultipleRoot> rising = RootsWithMultiplicity(coefficients);
  IwRoots roots;
  // Read from the back to turn the rising order round. Of roots closer than eps, the largest is
  // kept, as it is added first.
  for (size_t i = rising.size(); i-- > 0;) IwAddDistinctRoot(rising[i].x, eps, roots);
  return roots;
}

}  // namespace

void IwAddDistinctRoot(double x, double eps, IwRoots& roots) {
  if (std::ranges::none_of(roots, [&](double root) { return std::abs(x - root) < eps; })) {
    roots.Add(x);
  }
}

IwRoots IwSolveQuadratic(const std::array<double, 3>& coefficients, double eps) {
  const auto [c0, c1, c2] = coefficients;
  // The test for exact 0 still guards the divisions when eps is 0.
  const auto isZero = [&](double x) { return x == 0 || std::abs(x) < eps; };
  if (isZero(c2)) return isZero(c1) ? IwRoots{} : IwRoots{-c0 / c1};
  if (isZero(c0)) return isZero(c1) ? IwRoots{0} : IwRoots{0, -c1 / c2};

  const double p = c1 / (2 * c2);
  const double discriminant = p * p - c0 / c2;
  if (isZero(discriminant)) return {-p};
  if (discriminant < 0) return discriminant > -kNearMiss ? IwRoots{-p} : IwRoots{};
  // For x^2 - 3x + 2, p is -1.5 and the discriminant 2.25 - 2 = 0.25, which gives 0.5 + 1.5 = 2
  // and then 1.
  return {std::sqrt(discriminant) - p, -std::sqrt(discriminant) - p};
}

IwRoots IwSolveCubic(const std::array<double, 4>& coefficients, double eps) {
  const auto [c0, c1, c2, c3] = coefficients;
  return std::abs(c3) < eps ? IwSolveQuadratic({c0, c1, c2}, eps) : FallingRoots(coefficients, eps);
}

IwRoots IwSolveQuartic(const std::array<double, 5>& coefficients, double eps) {
  const auto [c0, c1, c2, c3, c4] = coefficients;
  if (std::abs(c4) >= eps) return FallingRoots(coefficients, eps);
  IwRoots roots;
  for (const double root : IwSolveCubic({c0, c1, c2, c3}, eps)) IwAddDistinctRoot(root, eps, roots);
  return roots;
}

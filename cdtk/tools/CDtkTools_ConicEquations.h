// The equations that say where one curve meets a conic or a torus.
//
// A coefficient is negligible when it is at most the tolerance times the largest one. Whether an
// equation that comes close to zero touches it can't be told from its numbers: `touches` is asked
// about each such place, and one that it accepts is a single root.
#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

using CDtkTools_TouchTest = std::function<bool(double)>;

// The highest power's coefficient comes first; negligible ones there lower the degree. The roots
// rise, but those of a quadratic that opens downwards fall.
std::vector<double> CDtkTools_SolveWithTouches(std::span<const double> coefficients,
                                               double tolerance,
                                               const CDtkTools_TouchTest& touches = {});

// A q^2 + 2 B q r + C q + D r + E = 0.
struct CDtkTools_MixedQuadratic {
  double A = 0, B = 0, C = 0, D = 0, E = 0;
};
// With q = cos x and r = sin x. The roots lie in (-pi, pi], those of an equation with only C or
// only D beside E in [0, 2 pi).
std::vector<double> CDtkTools_SolveTrigonometric(const CDtkTools_MixedQuadratic& equation,
                                                 double tolerance,
                                                 const CDtkTools_TouchTest& touches = {});
// With q = cosh x and r = sinh x.
std::vector<double> CDtkTools_SolveHyperbolic(const CDtkTools_MixedQuadratic& equation,
                                              double tolerance,
                                              const CDtkTools_TouchTest& touches = {});

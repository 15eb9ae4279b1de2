// Real roots of polynomials of degree two to four. The constant term stands first. A leading
// coefficient below eps lowers the degree, and a constant has no root.
#pragma once

#include <array>

#include "sources/tslib/geometry/IwFew.h"

using IwRoots = IwFew<double, 4>;

// The larger root first, unless one is 0. A discriminant down to -1e-6 counts as a double root.
IwRoots IwSolveQuadratic(const std::array<double, 3>& coefficients, double eps);
// In falling order; roots closer than eps are one.
IwRoots IwSolveCubic(const std::array<double, 4>& coefficients, double eps);
IwRoots IwSolveQuartic(const std::array<double, 5>& coefficients, double eps);

void IwAddDistinctRoot(double x, double eps, IwRoots& roots);

#pragma once

#include <span>

#include "numeric/BSpline.h"

// Curves made of polynomial segments, on their way to B-splines.

// Turns one coordinate's coefficients c0 + c1 s + c2 s^2 ... of a segment whose local parameter s
// runs from 0 to `length` into its Bezier values, in place.
void PowerToBezier(std::span<double> coefficients, double length);

// What successive segments have in common: parameter, point and derivatives at each junction and at
// both ends. Every list but the parameters holds `dimension` numbers for each of them.
struct JunctionData {
  int dimension = 0;
  std::span<const double> parameters;  // rising, two at least
  std::span<const double> points;
  std::span<const double> firstDerivatives;
  std::span<const double> secondDerivatives;  // empty for cubic segments
};

// The segments as one B-spline that has these points and derivatives: cubic with double inner
// knots, or, when second derivatives are given, of degree 5 with triple ones. Its points follow
// directly; no system is solved.
BSpline JoinSegments(const JunctionData& junctions);

// Where a curve is sampled for an interpolating B-spline of degree p >= 3, and that spline's knots.
// They are clamped, and each inner break occurs p - 2 times: the spline's curvature is continuous.
// n spans between rising breaks get (p - 2) n + 3 parameters.
#pragma once

#include <span>
#include <vector>

struct FitPlan {
  int degree = 0;
  std::vector<double> parameters;
  std::vector<double> knots;  // in full
};

// p - 2 equal steps in each span, with the breaks, and half a step inside either end.
FitPlan PlanAtBreaks(std::span<const double> breaks, int degree);

// p - 1 equal steps in each span, without the inner breaks, and half a step behind the start.
FitPlan PlanBetweenBreaks(std::span<const double> breaks, int degree);

// Each span in so many equal parts.
std::vector<double> Subdivided(std::span<const double> breaks, int parts);

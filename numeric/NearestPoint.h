#pragma once

#include <span>

#include "numeric/BSpline.h"

struct CurveLocation {
  double parameter = 0;
  double distance = 0;
};

// The nearest point of the curve's domain, and how far the target is from it. A nearer one is never
// missed. Where a closed curve's ends are the target, the answer is the start.
// target: as many coordinates as the curve's dimension.
CurveLocation NearestPoint(const BSpline& curve, std::span<const double> target);

// The same for a rational curve whose weight is nowhere 0. target: one coordinate less
// than the curve's dimension.
CurveLocation NearestPointRational(const BSpline& curve, std::span<const double> target);

/*
 * Makes random B-spline surfaces for tests and evaluates them in one way, whether they are
 * rational or not. The numbers come from the caller's RandomSpline, so the order of the draws
 * decides which surface a seed gives. The surface's dimension, 3 or 4, later tells DerivativesAt
 * which evaluation to use, and PointAt goes through that too.
 */
#pragma once

#include <array>
#include <cmath>

#include "numeric/BSplineSurface.h"
#include "tests/numeric/RandomSpline.h"

// In space, with coordinates between -1 and 1 and weights between 0.5 and 2.
inline BSplineSurface RandomSurface(RandomSpline& random, bool rational, bool clamped) {
  BSplineSurface surface{random.Integer(1, 4), random.Integer(1, 4), rational ? 4 : 3, {}, {}, {}};
  surface.uKnots = random.Knots(surface.uDegree, random.Integer(0, 2), surface.uDegree, clamped);
  surface.vKnots = random.Knots(surface.vDegree, random.Integer(0, 2), surface.vDegree, clamped);
  for (size_t i = 0; i < surface.UCount() * surface.VCount(); ++i) {
    const double weight = rational ? random.Number(0.5, 2) : 1;
    // Rational points are stored multiplied by their weight, which follows as the fourth number;
    // dividing by it gives coordinates between -1 and 1 again.
    for (int k = 0; k < 3; ++k) surface.points.push_back(weight * random.Number(-1, 1));
    if (rational) surface.points.push_back(weight);
  }
  return surface;
}

// The parameters at these parts of the domain.
inline std::array<double, 2> InDomain(const BSplineSurface& surface, double u, double v) {
  // The domain starts at the knot whose index is the degree and ends at the one whose index is the
  // number of points. Without clamping these aren't the outermost knots.
  return {std::lerp(surface.uKnots[surface.uDegree], surface.uKnots[surface.UCount()], u),
          std::lerp(surface.vKnots[surface.vDegree], surface.vKnots[surface.VCount()], v)};
}

inline std::vector<double> DerivativesAt(const BSplineSurface& surface, const SurfacePlace& place,
                                         const DerivativeOrders& orders = {}) {
  // Three numbers for a derivative in the rational case too, as the results are in space.
  std::vector<double> table(3 * orders.Count());
  if (surface.dimension == 4) {
    EvaluateRational(surface, place, orders, table);
  } else {
    Evaluate(surface, place, orders, table);
  }
  return table;
}

inline std::vector<double> PointAt(const BSplineSurface& surface, double u, double v) {
  return DerivativesAt(surface, Locate(surface, u, v));
}

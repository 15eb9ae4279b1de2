#pragma once

#include <cstddef>
#include <span>
#include <vector>

// Knots of B-splines, held in full: rising values, each repeated by its multiplicity. A spline of
// degree p with n points has n + p + 1 of them. Two knots are one when they are equal; whoever
// wants to snap a parameter to a knot near it does so first.

// Whether they suit a spline of this degree, 1 or more, with at least degree + 1 points: they are
// finite and rising, none occurs more than degree + 1 times, and the domain isn't empty.
bool AreValidKnots(std::span<const double> knots, int degree);

// The knot interval that t falls into: the k with knots[k] <= t < knots[k + 1]. The last interval
// includes its end; before the first knot and behind the last one it is the interval next to t.
// It is never empty, unless all knots are equal. Found by bisection.
size_t FindSpan(std::span<const double> knots, double t);

// The same, but a knot belongs to the interval that ends there: knots[k] < t <= knots[k + 1].
size_t FindSpanBefore(std::span<const double> knots, double t);

// How often t occurs among the knots.
int KnotMultiplicity(std::span<const double> knots, double t);

// The same knots as distinct values, each with its multiplicity.
struct DistinctKnots {
  std::vector<double> values;
  std::vector<int> multiplicities;
};
DistinctKnots ToDistinctKnots(std::span<const double> knots);
std::vector<double> ToFullKnots(const DistinctKnots& distinct);

// Moves and stretches the knots so that they run from start to end, which both are met exactly.
// Knots that are all equal, and a range with start >= end, leave everything as it is.
void MapKnots(std::span<double> knots, double start, double end);

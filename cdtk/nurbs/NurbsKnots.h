// Knot vectors of NURBS curves and surfaces, as plain numbers. A vector for n poles of some order
// has n + order knots; periodic ones are told apart by a flag (see NurbsShape.h).
#pragma once

#include <span>
#include <vector>

#include "numeric/KnotVector.h"

struct KnotRange {
  double start = 0, end = 1;
};

// Whether the knots can carry a curve of the order, which is 2 or more: there are enough of them,
// finite and rising, none more than `order` times, over a range that isn't empty.
bool AreSoundKnots(std::span<const double> knots, int order, bool periodic);

// The functions below expect at least 2 * order knots.

KnotRange KnotRangeOf(std::span<const double> knots, int order, bool periodic);
bool AreClamped(std::span<const double> knots, int order);

// Periodic knots with order - 1 more, which repeat the first spans of the range.
std::vector<double> UnrolledKnots(std::span<const double> knots, int order);

// Where t goes when a range is turned round, or laid on another. Ends go to ends exactly.
double Mirrored(double t, KnotRange range);
double Stretched(double t, KnotRange from, KnotRange to);

// Whether two curves or surfaces with the same poles are one: their knots agree within the
// tolerance once the other range lies on the first, and their weights differ by a factor. No
// weights: all 1.
bool AreSameKnots(std::span<const double> knots, KnotRange range, std::span<const double> others,
                  KnotRange othersRange, double tolerance);
bool AreSameWeights(std::span<const double> weights, std::span<const double> others);

// Equal steps over the range [0, 1], clamped unless periodic. Takes poleCount >= order.
std::vector<double> CDtkTools_MakeUniformKnots(int poleCount, int order, bool periodic);

// Each value as often as its multiplicity says; not at all for one below 1.
std::vector<double> CDtkTools_ExpandKnots(std::span<const double> values,
                                          std::span<const int> multiplicities);

// Stretches the range of open knots to [0, 1]. True when they then reach beyond it at both ends;
// otherwise they are clamped, too. An empty range stays as it is.
bool CDtkTools_NormalizeKnots(std::span<double> knots, int order);

// Knots within the tolerance of a value count as that value. An inner value takes no more than
// order - 1 of them, unless the next one is within 1e-7.
DistinctKnots GroupKnots(std::span<const double> knots, int order, double tolerance);

// The shortest distance between two knots of the range that rounding doesn't explain, or 1e-7 when
// that is less; on a range below 1, that part of it.
double SmallestKnotGap(std::span<const double> knots, int order);

// Every knot `more` times more. Those less than the tolerance above a knot become that knot.
std::vector<double> ElevateKnots(std::span<const double> knots, int more, double tolerance);

// Each value as often as the vector that has it more often. Within the tolerance the first holds.
std::vector<double> UniteKnots(std::span<const double> first, std::span<const double> second,
                               double tolerance);

// Clamped knots over the range of `knots` for as many poles as there are rising parameters, which
// are first stretched to that range. The inner ones of `knots` stay, as far as there is room. None
// for fewer parameters than the order.
std::vector<double> KnotsForParameters(std::span<const double> knots, int order, bool periodic,
                                       std::span<const double> parameters);

// Gives the knots within 1e-7 of `from` the value `to`. Neighbours that they would pass are pushed
// on by as much.
void ShiftKnot(std::span<double> knots, double from, double to);

// Makes the inner knots within the tolerance of t equal to it.
void SnapKnots(std::span<double> knots, int order, double t, double tolerance);

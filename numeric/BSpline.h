#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

// A B-spline in any dimension. Point i is points[i * dimension] onwards.
// A rational curve has the points (w*x, w*y, w*z, w).
// A surface's net is a curve whose points are whole rows of the net.
//
// The functions below expect a curve for which IsValid holds. A curve whose ends are not clamped is
// complete between knots[degree] and knots[number of points] only, its domain; for clamped ends
// that is the whole knot range.
struct BSpline {
  int degree = 0;
  int dimension = 0;
  std::vector<double> knots;  // rising, one for each repetition
  std::vector<double> points;
};

size_t PointCount(const BSpline& curve);
double DomainStart(const BSpline& curve);
double DomainEnd(const BSpline& curve);

// Degree and dimension are 1 or more, there are at least degree + 1 points, and points + degree + 1
// knots; these are finite and rising, none occurs more than degree + 1 times, and the domain isn't
// empty. Points and weights are not looked at.
bool IsValid(const BSpline& curve);

// Evaluation. Nothing is allocated for usual degrees and orders. Outside the knot range the
// polynomials of the end span are continued.

// The point at t and its derivatives up to the order, as stored: a rational curve's still hold the
// weight. `results` takes (order + 1) * dimension numbers, the k-th derivative from k * dimension
// on.
void Evaluate(const BSpline& curve, double t, int order, std::span<double> results);

// The same from the polynomials of a knot interval that isn't empty, such as FindSpanBefore's.
void EvaluateInSpan(const BSpline& curve, size_t span, double t, int order,
                    std::span<double> results);

// The same for a rational curve, the weight divided out: (order + 1) * (dimension - 1) numbers.
void EvaluateRational(const BSpline& curve, double t, int order, std::span<double> results);

// The quotient rule alone: from the derivatives of (w*x, w*y, ..., w) to those of (x, y, ...).
void DivideByWeight(std::span<const double> weighted, int dimension, int order,
                    std::span<double> results);

// Changes that keep the shape and the parameter of every point.

// Inserts the knot t so many times. False, and the curve unchanged, when t lies outside the domain
// or would occur more than degree + 1 times. An inner knot that occurs degree + 1 times separates
// the curve: the point there is held twice.
bool InsertKnot(BSpline& curve, double t, int times);

// Removes the inner knot t up to so many times, and answers how often that was done. Each removal
// moves one of the present points from `before` to `after`, and no point of a polynomial curve
// farther than that. The first one that isn't accepted is not done and ends the removal.
using AcceptsMove =
    std::function<bool(std::span<const double> before, std::span<const double> after)>;
int RemoveKnot(BSpline& curve, double t, int times, const AcceptsMove& accepts);

// Raises the degree; each knot's multiplicity grows by as much. A degree that isn't higher changes
// nothing.
void RaiseDegree(BSpline& curve, int degree);

// Leaves the part from start to end, clamped at both. False, and the curve unchanged, unless
// start < end and both lie in the domain.
bool CutToRange(BSpline& curve, double start, double end);

// Continues the domain's last polynomial piece up to a new end, and clamps both ends. False, and
// the curve unchanged, unless that lies beyond the domain. A rational curve's weight may reach 0 on
// the way.
bool ExtendEnd(BSpline& curve, double end);

// The same by the straight line with that slope: so many numbers as a point has. Where the slope is
// the curve's own, the joint is smooth, and its knot occurs degree - 1 times.
bool ExtendEndStraight(BSpline& curve, double end, std::span<const double> slope);

// The domain's polynomial pieces: the same curve with every knot degree + 1 times. Piece i has the
// points i * (degree + 1) to i * (degree + 1) + degree, its Bezier points, and runs from
// knots[i * (degree + 1)] to knots[(i + 1) * (degree + 1)].
BSpline ToBezierPieces(const BSpline& curve);

// Turns the curve round. The knots keep their range: t becomes first knot + last knot - t.
void Reverse(BSpline& curve);

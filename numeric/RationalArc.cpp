/*
 * Builds an arc from points on the circle and, between them, corners where the neighbouring
 * tangents meet.
 */
#include "numeric/RationalArc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

BSpline RationalArc(double start, double sweep, int pieces) {
  constexpr double kWholeTurnTolerance = 1e-12;
  BSpline arc{.degree = 2, .dimension = 3, .knots = {start}, .points = {}};
  const double halfPiece = sweep / (2 * pieces);
  for (int i = 0; i <= 2 * pieces; ++i) {
    const double angle = start + i * halfPiece;
    // A quarter turn in one piece has a corner of weight cos(pi / 4), about 0.707, which puts it
    // at (1, 1).
    const bool isCorner = i % 2 != 0;
    // A corner lies outside the circle by 1 / weight, so that its weighted coordinates are on it.
    arc.points.insert(arc.points.end(),
                      {std::cos(angle), std::sin(angle), isCorner ? std::cos(halfPiece) : 1.0});
    // With the single knots added before and after the loop, the end knots are triple and the
    // inner ones double.
    if (!isCorner) arc.knots.insert(arc.knots.end(), 2, i == 2 * pieces ? start + sweep : angle);
  }
  arc.knots.push_back(start + sweep);
  if (std::abs(sweep - 2 * std::numbers::pi) < kWholeTurnTolerance) {
    std::copy_n(arc.points.begin(), 3, arc.points.end() - 3);
  }
  return arc;
}

#pragma once

#include <algorithm>
#include <cstddef>
#include <limits>
#include <span>
#include <vector>

#include "numeric/BoxPairs.h"
#include "numeric/NearestPoint.h"

// What the searches for nearest points on curves and on surfaces have in common.

// Coordinates seen from a target are exact to this part of the largest one.
inline constexpr double kCoordinateRounding = 32 * std::numeric_limits<double>::epsilon();

// The row of Pascal's triangle.
inline std::vector<double> Binomials(size_t degree) {
  std::vector<double> row(degree + 1, 1);
  for (size_t k = 1; k <= degree; ++k) {
    row[k] = row[k - 1] * static_cast<double>(degree + 1 - k) / static_cast<double>(k);
  }
  return row;
}

// Of Bezier points with `dimension` numbers each, leaves the part from t to 1 and stores that from
// 0 to t in `front`.
inline void SplitBezier(std::span<double> points, size_t dimension, double t,
                        std::span<double> front) {
  for (size_t left = points.size(); left > 0; left -= dimension) {
    for (size_t k = 0; k < dimension; ++k) front[points.size() - left + k] = points[k];
    for (size_t i = 0; i + dimension < left; ++i)
      points[i] += t * (points[i + dimension] - points[i]);
  }
}

// A box about the first three coordinates of a Bezier curve or patch. It has no end where weights
// differ in sign, since the points then don't enclose the shape.
inline AxisBox BoxOfBezier(std::span<const double> points, size_t dimension, Rational rational) {
  constexpr double kNoEnd = std::numeric_limits<double>::infinity();
  const bool weighted = rational == Rational::kYes;
  AxisBox box;
  for (size_t k = 0; k < std::min<size_t>(dimension - (weighted ? 1 : 0), 3); ++k) {
    box.low[k] = kNoEnd;
    box.high[k] = -kNoEnd;
    for (size_t i = 0; i < points.size(); i += dimension) {
      const double weight = weighted ? points[i + dimension - 1] : 1;
      const bool encloses = !weighted || weight * points[dimension - 1] > 0;
      box.low[k] = std::min(box.low[k], encloses ? points[i + k] / weight : -kNoEnd);
      box.high[k] = std::max(box.high[k], encloses ? points[i + k] / weight : kNoEnd);
    }
  }
  return box;
}

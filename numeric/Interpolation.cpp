#include "numeric/Interpolation.h"

#include <algorithm>
#include <utility>

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"

namespace {

// Row i holds the basis functions at parameter i.
BandedMatrix CollocationMatrix(size_t degree, std::span<const double> knots,
                               std::span<const double> parameters) {
  const size_t size = parameters.size();
  std::vector<size_t> spans(size);
  size_t below = 0;
  size_t above = 0;
  for (size_t i = 0; i < size; ++i) {
    spans[i] = FindSpan(knots, parameters[i]);
    below = std::max(below, i + degree - std::min(i + degree, spans[i]));
    above = std::max(above, spans[i] - std::min(i, spans[i]));
  }

  BandedMatrix matrix(size, below, above);
  std::vector<double> values(degree + 1);
  for (size_t i = 0; i < size; ++i) {
    BasisValues(knots, static_cast<int>(degree), spans[i], parameters[i], values);
    // In the outer intervals of ends that aren't clamped some functions have no point.
    const size_t first = spans[i] - std::min(spans[i], degree);
    for (size_t column = first; column <= std::min(spans[i], size - 1); ++column) {
      matrix(i, column) = values[column + degree - spans[i]];
    }
  }
  return matrix;
}

}  // namespace

Interpolation::Interpolation(int degree, std::vector<double> knots, BandedMatrix factors)
    : degree_(degree), knots_(std::move(knots)), factors_(std::move(factors)) {}

std::optional<Interpolation> Interpolation::Create(int degree, std::vector<double> knots,
                                                   std::span<const double> parameters) {
  const size_t order = static_cast<size_t>(degree) + 1;
  if (parameters.size() < order || knots.size() != parameters.size() + order) return std::nullopt;
  BandedMatrix matrix = CollocationMatrix(order - 1, knots, parameters);
  if (!matrix.Factor()) return std::nullopt;
  return Interpolation(degree, std::move(knots), std::move(matrix));
}

BSpline Interpolation::Through(std::vector<double> points, int dimension) const {
  factors_.Solve(points, static_cast<size_t>(dimension));
  return {degree_, dimension, knots_, std::move(points)};
}

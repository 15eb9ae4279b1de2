/*
 * Builds the Gauss rules and integrates adaptively with them. The search keeps a list of pieces,
 * each with the integrals of its halves and an error, and splits the worst one until the summed
 * error is small enough. A half's integral is handed on as the whole of the new piece, so it isn't
 * computed again.
 */
#include "numeric/Quadrature.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "numeric/BracketedRoot.h"

namespace {

constexpr int kPointsPerPiece = 8;
constexpr size_t kMostPieces = 2000;
constexpr double kRounding = 16 * std::numeric_limits<double>::epsilon();

// By recurrence over the degree, which has to be at least 1. The slope is divided by x^2 - 1, so x
// must not be -1 or 1.
ValueAndSlope Legendre(int degree, double x) {
  double before = 1;
  double value = x;
  for (int k = 2; k <= degree; ++k) {
    const double next = ((2 * k - 1) * x * value - (k - 1) * before) / k;
    before = value;
    value = next;
  }
  return {value, degree * (x * value - before) / (x * x - 1)};
}

// The places are the roots of Legendre's polynomial, which Newton's method finds from Tricomi's
// estimate.
std::vector<GaussPoint> MakeRule(int count) {
  constexpr int kNewtonSteps = 6;
  std::vector<GaussPoint> rule;
  for (int i = 0; i < count; ++i) {
    double x = -std::cos(std::numbers::pi * (i + 0.75) / (count + 0.5));
    for (int step = 0; step < kNewtonSteps; ++step) {
      const auto [value, slope] = Legendre(count, x);
      x -= value / slope;
    }
    // Taken anew, as the loop's slope belongs to the place before its last step. Place and weight
    // are brought from [-1, 1] to [0, 1]: a single point gets place 0.5 and weight 1.
    const double slope = Legendre(count, x).slope;
    rule.push_back({(1 + x) / 2, 1 / ((1 - x * x) * slope * slope)});
  }
  return rule;
}

// A part of the range. Its error is what one rule over all of it differs from one for each half.
struct Piece {
  double start, middle, end;
  double front, back;
  double error;
};

Piece Measure(const std::function<double(double)>& function, double start, double end,
              double whole) {
  const double middle = (start + end) / 2;
  const double front = Integrate(function, start, middle, kPointsPerPiece);
  const double back = Integrate(function, middle, end, kPointsPerPiece);
  return {start, middle, end, front, back, std::abs(front + back - whole)};
}

}  // namespace

std::span<const GaussPoint> GaussRule(int count) {
  static const std::vector<std::vector<GaussPoint>> rules = [] {
    std::vector<std::vector<GaussPoint>> all;
    for (int points = 1; points <= kMostGaussPoints; ++points) all.push_back(MakeRule(points));
    return all;
  }();
  return rules[static_cast<size_t>(std::clamp(count, 1, kMostGaussPoints) - 1)];
}

Integral IntegrateToTolerance(const std::function<double(double)>& function, double start,
                              double end, double tolerance) {
  std::vector pieces{
      Measure(function, start, end, Integrate(function, start, end, kPointsPerPiece))};
  while (true) {
    Integral sum;
    double magnitude = 0;
    for (const Piece& piece : pieces) {
      sum.value += piece.front + piece.back;
      sum.error += piece.error;
      magnitude += std::abs(piece.front) + std::abs(piece.back);
    }
    // The magnitude sums absolute values, so it stays up where parts cancel: for a sine over a
    // whole turn it is about 4, though the integral is 0. An error that is NaN fails the
    // comparison and ends the search.
    const bool improvable = sum.error > std::max(tolerance, kRounding * magnitude);
    if (!improvable || pieces.size() == kMostPieces) return sum;
    const auto place = std::ranges::max_element(pieces, {}, &Piece::error);
    // A copy, because the piece is overwritten next and push_back may move the list.
    const Piece worst = *place;
    *place = Measure(function, worst.start, worst.middle, worst.front);
    pieces.push_back(Measure(function, worst.middle, worst.end, worst.back));
  }
}

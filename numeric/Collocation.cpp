#include "numeric/Collocation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "numeric/BSplineBasis.h"
#include "numeric/BandedMatrix.h"
#include "numeric/KnotVector.h"

namespace {

constexpr double kSingular = 1e-13;

// What the samples ask for.
struct Conditions {
  explicit Conditions(const SplineSamples& samples)
      : dimension(static_cast<size_t>(samples.dimension)),
        points(samples.parameters.size()),
        tangents(samples.tangents.size() / dimension),
        periodic(samples.closed && tangents == 0 && points > 2),
        count(points + (periodic ? 2 : tangents)),
        degree(std::min<size_t>(count - 1, 3)) {}

  size_t dimension, points, tangents;
  bool periodic;
  size_t count, degree;
};

std::vector<double> KnotsFor(std::span<const double> parameters, const Conditions& conditions) {
  const size_t degree = conditions.degree;
  std::vector<double> knots(degree + 1, parameters.front());
  if (conditions.count == conditions.points) {
    for (size_t first = 1; first + degree < conditions.points; ++first) {
      const auto run = parameters.subspan(first, degree);
      knots.push_back(std::accumulate(run.begin(), run.end(), 0.0) / static_cast<double>(degree));
    }
  } else {
    for (const double inner : parameters.subspan(1, conditions.points - 2)) {
      knots.insert(knots.end(), conditions.tangents == conditions.points ? 2 : 1, inner);
    }
  }
  knots.insert(knots.end(), degree + 1, parameters.back());
  return knots;
}

// The equations for the inner points of the curve; the outer two are the samples' own.
class System {
 public:
  System(const SplineSamples& samples, const Conditions& conditions)
      : samples_(samples),
        conditions_(conditions),
        size_(conditions.count - 2),
        knots_(KnotsFor(samples.parameters, conditions)),
        sides_(size_ * conditions.dimension) {}

  // They come in the order of their parameters, which keeps them near the diagonal.
  void AddEquations() {
    const size_t last = conditions_.points - 1;
    if (conditions_.periodic) AddSeam(1);
    if (conditions_.tangents > 0) AddValue(0, 1, Entry(samples_.tangents, 0));
    for (size_t i = 1; i < last; ++i) {
      AddValue(i, 0, Entry(samples_.points, i));
      if (conditions_.tangents == conditions_.points) AddValue(i, 1, Entry(samples_.tangents, i));
    }
    if (conditions_.tangents > 0) AddValue(last, 1, samples_.tangents.last(conditions_.dimension));
    if (conditions_.periodic) AddSeam(2);
  }

  std::optional<BSpline> Solve() {
    size_t width = 0;
    for (const Term& term : terms_) {
      width = std::max(width, std::max(term.row, term.column) - std::min(term.row, term.column));
    }
    BandedMatrix matrix(size_, width, width);
    for (const Term& term : terms_) matrix(term.row, term.column) += term.factor;
    if (!matrix.Factor() || matrix.SmallestPivot() < kSingular ||
        std::abs(matrix.Determinant()) < kSingular) {
      return std::nullopt;
    }
    matrix.Solve(sides_, conditions_.dimension);

    BSpline curve{static_cast<int>(conditions_.degree), samples_.dimension, knots_, {}};
    for (size_t i = 0; i < conditions_.count; ++i) {
      const auto point = IsOuter(i) ? OuterPoint(i) : Entry(sides_, Place(i - 1));
      curve.points.insert(curve.points.end(), point.begin(), point.end());
    }
    return curve;
  }

 private:
  struct Term {
    size_t row, column;
    double factor;
  };

  std::span<const double> Entry(std::span<const double> list, size_t i) const {
    return list.subspan(i * conditions_.dimension, conditions_.dimension);
  }
  bool IsOuter(size_t point) const { return point == 0 || point == conditions_.count - 1; }
  std::span<const double> OuterPoint(size_t point) const {
    return Entry(samples_.points, point == 0 ? 0 : conditions_.points - 1);
  }

  // The seam ties the first unknowns to the last. Taken from both ends in turn, they are
  // neighbours.
  size_t Place(size_t i) const {
    if (!conditions_.periodic) return i;
    return 2 * i < size_ ? 2 * i : 2 * (size_ - 1 - i) + 1;
  }

  void AddValue(size_t sample, size_t order, std::span<const double> value) {
    AddToSide(value, 1);
    AddDerivative(samples_.parameters[sample], order, 1);
    ++row_;
  }

  void AddSeam(size_t order) {
    AddDerivative(samples_.parameters.front(), order, 1);
    AddDerivative(samples_.parameters.back(), order, -1);
    ++row_;
  }

  void AddToSide(std::span<const double> value, double factor) {
    double* side = &sides_[Place(row_) * conditions_.dimension];
    for (const double coordinate : value) *side++ += factor * coordinate;
  }

  void AddDerivative(double t, size_t order, double sign) {
    const size_t degree = conditions_.degree;
    const size_t span = FindSpan(knots_, t);
    std::array<double, 3 * 4> basis;
    BasisDerivatives(knots_, static_cast<int>(degree), span, t, static_cast<int>(order), basis);
    for (size_t k = 0; k <= degree; ++k) {
      const size_t point = span - degree + k;
      const double factor = sign * basis[order * (degree + 1) + k];
      if (IsOuter(point)) {
        AddToSide(OuterPoint(point), -factor);
      } else {
        terms_.push_back({Place(row_), Place(point - 1), factor});
      }
    }
  }

  const SplineSamples& samples_;
  const Conditions conditions_;
  const size_t size_;
  const std::vector<double> knots_;
  std::vector<double> sides_;
  std::vector<Term> terms_;
  size_t row_ = 0;  // of the equation that is being added
};

}  // namespace

std::optional<BSpline> SplineByCollocation(const SplineSamples& samples) {
  System system(samples, Conditions(samples));
  system.AddEquations();
  return system.Solve();
}

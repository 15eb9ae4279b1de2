#include "numeric/PowerBasis.h"

#include "numeric/KnotVector.h"

void PowerToBezier(std::span<double> coefficients, double length) {
  const size_t degree = coefficients.size() - 1;
  // Coefficient j becomes the j-th difference of the Bezier values ...
  double factor = 1;
  for (size_t j = 1; j <= degree; ++j) {
    factor *= length * static_cast<double>(j) / static_cast<double>(degree - j + 1);
    coefficients[j] *= factor;
  }
  // ... and the differences are summed up, order by order.
  for (size_t order = degree; order > 0; --order) {
    for (size_t j = order; j <= degree; ++j) coefficients[j] += coefficients[j - 1];
  }
}

BSpline JoinSegments(const JunctionData& junctions) {
  const bool isQuintic = !junctions.secondDerivatives.empty();
  const std::span<const double> parameters = junctions.parameters;
  const size_t dimension = static_cast<size_t>(junctions.dimension);
  BSpline curve{.degree = isQuintic ? 5 : 3, .dimension = junctions.dimension, .knots{}, .points{}};

  // Each pole is a value of the curve's blossom: all parameters but two stay at the junction, and
  // these two may be at a neighbouring one.
  const auto addPole = [&](size_t junction, double shift1, double shift2) {
    for (size_t i = junction * dimension; i < (junction + 1) * dimension; ++i) {
      double pole = junctions.points[i];
      pole += (shift1 + shift2) / curve.degree * junctions.firstDerivatives[i];
      if (isQuintic) pole += shift1 * shift2 / 20 * junctions.secondDerivatives[i];
      curve.points.push_back(pole);
    }
  };
  const size_t last = parameters.size() - 1;
  for (size_t i = 0; i <= last; ++i) {
    const double back = i == 0 ? 0 : parameters[i - 1] - parameters[i];
    const double ahead = i == last ? 0 : parameters[i + 1] - parameters[i];
    if (isQuintic) {
      addPole(i, back, back);
      addPole(i, back, ahead);
      addPole(i, ahead, ahead);
    } else {
      addPole(i, back, 0);
      addPole(i, ahead, 0);
    }
  }

  DistinctKnots knots{{parameters.begin(), parameters.end()}, {}};
  knots.multiplicities.assign(parameters.size(), (curve.degree + 1) / 2);
  knots.multiplicities.front() = knots.multiplicities.back() = curve.degree + 1;
  curve.knots = ToFullKnots(knots);
  return curve;
}

#include "numeric/FitPlan.h"

#include <cstddef>

namespace {

std::vector<double> KnotsAt(std::span<const double> breaks, int degree) {
  std::vector<double> knots;
  for (size_t i = 0; i < breaks.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == breaks.size();
    knots.insert(knots.end(), static_cast<size_t>(isEnd ? degree + 1 : degree - 2), breaks[i]);
  }
  return knots;
}

void AddHalfStepAfter(std::vector<double>& parameters, size_t index) {
  const double middle = (parameters[index] + parameters[index + 1]) / 2;
  parameters.insert(parameters.begin() + static_cast<std::ptrdiff_t>(index) + 1, middle);
}

}  // namespace

std::vector<double> Subdivided(std::span<const double> breaks, int parts) {
  std::vector<double> values;
  for (size_t i = 0; i + 1 < breaks.size(); ++i) {
    const double step = (breaks[i + 1] - breaks[i]) / parts;
    for (int k = 0; k < parts; ++k) values.push_back(breaks[i] + k * step);
  }
  values.push_back(breaks.back());
  return values;
}

FitPlan PlanAtBreaks(std::span<const double> breaks, int degree) {
  std::vector<double> parameters = Subdivided(breaks, degree - 2);
  const double nearEnd = (parameters[parameters.size() - 2] + parameters.back()) / 2;
  AddHalfStepAfter(parameters, 0);
  parameters.insert(parameters.end() - 1, nearEnd);
  return {degree, parameters, KnotsAt(breaks, degree)};
}

FitPlan PlanBetweenBreaks(std::span<const double> breaks, int degree) {
  const std::vector<double> steps = Subdivided(breaks, degree - 1);
  std::vector<double> parameters;
  for (size_t i = 0; i < steps.size(); ++i)
    if (i % static_cast<size_t>(degree - 1) != 0 || i == 0 || i + 1 == steps.size())
      parameters.push_back(steps[i]);
  AddHalfStepAfter(parameters, 0);
  return {degree, parameters, KnotsAt(breaks, degree)};
}

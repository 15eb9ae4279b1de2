#include "cdtk/tools/CDtkTools_ConicEquations.h"

#include <algorithm>
#include <cmath>

#include "cdtk/base/Tolerances.h"
#include "numeric/PolynomialRoots.h"

namespace {

using cdtk::kPi;
using Roots = std::vector<double>;

double Largest(std::span<const double> coefficients) {
  double largest = 0;
  for (const double c : coefficients) largest = std::max(largest, std::abs(c));
  return largest;
}

// An equation in which what is negligible is 0, with all that its solving needs.
struct Equation : CDtkTools_MixedQuadratic {
  Equation(const CDtkTools_MixedQuadratic& given, double limit, const CDtkTools_TouchTest& test)
      : CDtkTools_MixedQuadratic(given), tolerance(limit), touches(test) {
    const double negligible = tolerance * Largest(std::array{A, B, C, D, E});
    for (double* c : {&A, &B, &C, &D}) {
      if (std::abs(*c) <= negligible) *c = 0;
    }
  }

  bool TouchesAt(double x) const { return touches && std::isfinite(x) && touches(x); }

  // The roots of a polynomial in another unknown. `toRoot` makes one of ours of it, or NaN.
  Roots Substituted(std::span<const double> polynomial, double (*toRoot)(double)) const {
    Roots roots = CDtkTools_SolveWithTouches(polynomial, tolerance,
                                             [&](double t) { return TouchesAt(toRoot(t)); });
    std::ranges::transform(roots, roots.begin(), toRoot);
    std::erase_if(roots, [](double x) { return !std::isfinite(x); });
    return roots;
  }

  // Appends middle + spread and middle - spread. Where a cosine is 1 in size they are one root, at
  // `meeting`; where it would have to be larger, the spread is NaN.
  void AddPair(Roots& roots, double cosine, double middle, double spread, double meeting) const {
    const bool isOne = std::abs(std::abs(cosine) - 1) <= tolerance;
    if (!isOne && !std::isnan(spread)) {
      roots.insert(roots.end(), {middle + spread, middle - spread});
    } else if ((isOne || TouchesAt(meeting)) && std::ranges::count(roots, meeting) == 0) {
      roots.push_back(meeting);
    }
  }

  // Of A c^2 + C c + E = 0.
  Roots Cosines(double (*toRoot)(double)) const {
    return CDtkTools_SolveWithTouches(std::array{A, C, E}, tolerance,
                                      [&](double c) { return TouchesAt(toRoot(c)); });
  }

  double tolerance;
  const CDtkTools_TouchTest& touches;
};

// The tangent of the half angle never reaches pi itself.
Roots AnglesByHalfTangent(const Equation& e) {
  constexpr double kNextToPi = 0.2;
  const std::array quartic{e.A - e.C + e.E, 2 * e.D - 4 * e.B, 2 * e.E - 2 * e.A, 2 * e.D + 4 * e.B,
                           e.A + e.C + e.E};
  const std::array quadratic{e.E - e.C, 2 * e.D, e.C + e.E};
  const auto polynomial = e.A == 0 && e.B == 0 ? std::span<const double>(quadratic) : quartic;
  Roots roots = e.Substituted(polynomial, [](double t) { return 2 * std::atan(t); });
  const auto isNextToPi = [](double x) { return std::abs(x) > kPi - kNextToPi; };
  if (std::abs(polynomial[0]) <= e.tolerance * Largest(polynomial) ||
      (std::ranges::none_of(roots, isNextToPi) && e.TouchesAt(kPi))) {
    roots.push_back(kPi);
  }
  return roots;
}

}  // namespace

std::vector<double> CDtkTools_SolveWithTouches(std::span<const double> coefficients,
                                               double tolerance,
                                               const CDtkTools_TouchTest& touches) {
  const double negligible = tolerance * Largest(coefficients);
  std::vector<double> lowestFirst(coefficients.rbegin(), coefficients.rend());
  while (!lowestFirst.empty() && std::abs(lowestFirst.back()) <= negligible) lowestFirst.pop_back();

  auto [roots, turns] = PolynomialRoots(lowestFirst);
  for (size_t i = 0; i < turns.size(); ++i) {
    const bool isZero = std::abs(turns[i].value) <= kRootRounding * turns[i].magnitude;
    if (!isZero && !(touches && touches(turns[i].x))) continue;
    const double before = i > 0 ? turns[i - 1].x : -HUGE_VAL;
    const double after = i + 1 < turns.size() ? turns[i + 1].x : HUGE_VAL;
    std::erase_if(roots, [&](double x) { return before < x && x < after; });
    roots.push_back(turns[i].x);
  }
  std::ranges::sort(roots);
  if (lowestFirst.size() == 3 && lowestFirst.back() < 0) std::ranges::reverse(roots);
  return roots;
}

std::vector<double> CDtkTools_SolveTrigonometric(const CDtkTools_MixedQuadratic& equation,
                                                 double tolerance,
                                                 const CDtkTools_TouchTest& touches) {
  const Equation e(equation, tolerance, touches);
  if (e.B != 0 || (e.D != 0 && (e.A != 0 || e.C != 0))) return AnglesByHalfTangent(e);

  Roots roots;
  if (e.D != 0) {
    const double sine = -e.E / e.D;
    e.AddPair(roots, sine, kPi / 2, -std::acos(sine), std::copysign(kPi / 2, sine));
  } else {
    for (const double cosine : e.Cosines([](double c) { return std::acos(c); }))
      e.AddPair(roots, cosine, 0, std::acos(cosine), cosine > 0 ? 0 : kPi);
  }
  for (double& x : roots) {
    if (e.A == 0 && x <= -tolerance) x += cdtk::kTwoPi;
  }
  return roots;
}

std::vector<double> CDtkTools_SolveHyperbolic(const CDtkTools_MixedQuadratic& equation,
                                              double tolerance,
                                              const CDtkTools_TouchTest& touches) {
  const Equation e(equation, tolerance, touches);
  if (e.B == 0 && e.D == 0) {
    Roots roots;
    for (const double cosine : e.Cosines([](double c) { return std::acosh(c); })) {
      if (cosine > 0) e.AddPair(roots, cosine, 0, std::acosh(cosine), 0);
    }
    return roots;
  }
  if (e.B == 0 && e.C == 0)
    return e.Substituted(std::array{e.A, e.D, e.A + e.E}, [](double s) { return std::asinh(s); });

  const auto fromHalfTangent = [](double t) { return 2 * std::atanh(t); };
  if (e.A == 0 && e.B == 0)
    return e.Substituted(std::array{e.C - e.E, 2 * e.D, e.C + e.E}, fromHalfTangent);
  return e.Substituted(std::array{e.A - e.C + e.E, 4 * e.B - 2 * e.D, 2 * e.A - 2 * e.E,
                                  4 * e.B + 2 * e.D, e.A + e.C + e.E},
                       fromHalfTangent);
}

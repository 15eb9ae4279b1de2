#pragma once

#include <span>
#include <vector>

// Real roots of c0 + c1 x + c2 x^2 ..., of any degree. The roots of the derivative cut the line
// into monotone pieces, and each change of sign holds one root, so none is missed and none depends
// on the polynomial's scale. Only leading coefficients that are exactly 0 lower the degree. A
// constant, and a polynomial with a coefficient that isn't finite, have no roots.

// A place where the derivative changes its sign.
struct TurningPoint {
  double x = 0;
  double value = 0;
  double magnitude = 0;  // the sum of |ci x^i|, against which the value is small or not
};

// Whether a polynomial touches zero can't be told from rounded numbers: it crosses twice or not at
// all. So the turning points come back too, and the caller decides what a near miss is worth.
struct RealRoots {
  std::vector<double> roots;                // rising: the changes of sign
  std::vector<TurningPoint> turningPoints;  // rising
};
RealRoots PolynomialRoots(std::span<const double> coefficients);

struct MultipleRoot {
  double x = 0;
  int multiplicity = 1;
};

// What rounding alone leaves of a multiple root, as a part of the magnitude.
inline constexpr double kRootRounding = 4e-15;

// All roots, rising. A root of the derivative where the value is at most tolerance * magnitude is a
// multiple root, and stands for the crossings right beside it.
std::vector<MultipleRoot> RootsWithMultiplicity(std::span<const double> coefficients,
                                                double tolerance = kRootRounding);

double PolynomialValue(std::span<const double> coefficients, double x);

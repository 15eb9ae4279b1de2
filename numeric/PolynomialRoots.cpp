/*
 * Finds real roots by recursion: the derivative's roots split the line into monotone pieces, and a
 * piece whose ends differ in sign is searched for its one root. Both searches walk from a post
 * left of all roots to one right of them, remembering the last post. One reports turning points
 * beside the sign changes, the other merges touching places into multiple roots. The recursion
 * ends at a constant, which Proper makes empty.
 */
#include "numeric/PolynomialRoots.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "numeric/BracketedRoot.h"

namespace {

using Polynomial = std::span<const double>;

// Without leading zeros; empty if it has no roots to look for.
Polynomial Proper(Polynomial polynomial) {
  if (!std::ranges::all_of(polynomial, [](double c) { return std::isfinite(c); })) return {};
  while (!polynomial.empty() && polynomial.back() == 0) {
    polynomial = polynomial.first(polynomial.size() - 1);
  }
  return polynomial.size() < 2 ? Polynomial() : polynomial;
}

std::vector<double> Derivative(Polynomial polynomial) {
  std::vector<double> derivative(polynomial.size() - 1);
  for (size_t i = 1; i < polynomial.size(); ++i) {
    derivative[i - 1] = static_cast<double>(i) * polynomial[i];
  }
  return derivative;
}

ValueAndSlope Horner(Polynomial polynomial, double x) {
  ValueAndSlope result;
  for (size_t i = polynomial.size(); i-- > 0;) {
    // Both parts come from the old result, so the slope takes in the value before this
    // coefficient.
    result = {result.value * x + polynomial[i], result.slope * x + result.value};
  }
  return result;
}

TurningPoint TurningPointAt(Polynomial polynomial, double x) {
  double magnitude = 0;
  for (size_t i = polynomial.size(); i-- > 0;) {
    magnitude = magnitude * std::abs(x) + std::abs(polynomial[i]);
  }
  return {x, PolynomialValue(polynomial, x), magnitude};
}

// Fujiwara's bound, with room to spare: no root of the polynomial or its derivatives lies so far
// out.
double RootBound(Polynomial polynomial) {
  const size_t degree = polynomial.size() - 1;
  // Above 0 even for a lone power such as x^2. For x^2 - 4 the ratio 4 gives 2, and the posts
  // stand at -8 and 8.
  double bound = std::numeric_limits<double>::min();
  for (size_t i = 0; i < degree; ++i) {
    const double ratio = std::abs(polynomial[i] / polynomial.back());
    bound = std::max(bound, std::pow(ratio, 1 / static_cast<double>(degree - i)));
  }
  // The cap keeps the distance between the two outer posts finite.
  return std::min(4 * bound, std::numeric_limits<double>::max() / 2);
}

// A place that bounds a monotone piece, and the polynomial's sign there.
struct Post {
  double x = 0;
  double sign = 0;
};

double Sign(double value) { return value > 0 ? 1 : value < 0 ? -1 : 0; }

// Far out the leading term decides the sign, so nothing is evaluated there. An even count of
// coefficients means an odd degree, whose ends have opposite signs.
Post FirstPost(Polynomial polynomial) {
  return {-RootBound(polynomial), Sign(polynomial.back()) * (polynomial.size() % 2 == 0 ? -1 : 1)};
}

Post LastPost(Polynomial polynomial) { return {RootBound(polynomial), Sign(polynomial.back())}; }

// The root between two posts of opposite signs.
double Crossing(Polynomial polynomial, const Post& from, const Post& to) {
  if (polynomial.front() == 0 && from.x <= 0 && 0 <= to.x) return 0;
  if (polynomial.size() == 2) return -polynomial[0] / polynomial[1];
  // Multiplied by the sign at the right end, the values go from negative to positive in either
  // case.
  const auto rising = [&](double x) {
    const auto [value, slope] = Horner(polynomial, x);
    return ValueAndSlope{to.sign * value, to.sign * slope};
  };
  return BracketedRoot(rising, from.x, to.x);
}

// Neighbouring places that all count as roots are one: the polynomial is flat between them.
void Absorb(MultipleRoot& root, const MultipleRoot& ofDerivative) {
  root.multiplicity += ofDerivative.multiplicity;
  // Weighted by multiplicity in the derivative, one less than in the polynomial. A double root at
  // 1 that absorbs a simple one of the derivative at 1.002 becomes a triple root at 1.001.
  root.x += (ofDerivative.x - root.x) * ofDerivative.multiplicity / (root.multiplicity - 1);
}

}  // namespace

double PolynomialValue(std::span<const double> coefficients, double x) {
  return Horner(coefficients, x).value;
}

RealRoots PolynomialRoots(std::span<const double> coefficients) {
  const Polynomial polynomial = Proper(coefficients);
  if (polynomial.empty()) return {};
  RealRoots found;
  Post last = FirstPost(polynomial);
  const auto walkTo = [&](const Post& post) {
    // A turning point exactly on 0 is passed over: x^2 - 2x + 1 gets no root, but a turning point
    // at 1 with the value 0.
    if (post.sign == 0) return;
    if (post.sign != last.sign) found.roots.push_back(Crossing(polynomial, last, post));
    last = post;
  };
  const RealRoots ofDerivative = PolynomialRoots(Derivative(polynomial));
  for (const double x : ofDerivative.roots) {
    found.turningPoints.push_back(TurningPointAt(polynomial, x));
    walkTo({x, Sign(found.turningPoints.back().value)});
  }
  walkTo(LastPost(polynomial));
  return found;
}

std::vector<MultipleRoot> RootsWithMultiplicity(std::span<const double> coefficients,
                                                double tolerance) {
  const Polynomial polynomial = Proper(coefficients);
  if (polynomial.empty()) return {};
  std::vector<MultipleRoot> roots;
  Post last = FirstPost(polynomial);
  const auto walkTo = [&](const Post& post) {
    // Beside a touching place, whose sign is 0, the product is 0 and no crossing is added.
    if (post.sign * last.sign < 0) roots.push_back({Crossing(polynomial, last, post), 1});
    last = post;
  };
  for (const MultipleRoot& flat : RootsWithMultiplicity(Derivative(polynomial), tolerance)) {
    const TurningPoint point = TurningPointAt(polynomial, flat.x);
    // Without the check for finite values, an infinite value would pass against an infinite
    // magnitude.
    const bool touches =
        std::isfinite(point.value) && std::abs(point.value) <= tolerance * point.magnitude;
    if (touches && last.sign == 0) {
      Absorb(roots.back(), flat);
    } else if (touches) {
      // For (x - 1)^3 the derivative has a double root at 1, which makes 2 + 1 = 3 here.
      roots.push_back({flat.x, flat.multiplicity + 1});
    }
    walkTo({flat.x, touches ? 0 : Sign(point.value)});
  }
  walkTo(LastPost(polynomial));
  return roots;
}

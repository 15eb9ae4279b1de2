#include "numeric/BSplineBasis.h"

#include <algorithm>
#include <vector>

namespace {

// The steps below turn the functions of degree - 1 that aren't zero in an interval into those of
// `degree`, in place. `next` points to the knot at the interval's end.

void RaiseValues(const double* next, int degree, double t, double* values) {
  double carried = 0;
  for (int i = 0; i < degree; ++i) {
    const double left = next[i - degree];
    const double ratio = (t - left) / (next[i] - left);
    const double value = values[i];
    values[i] = carried + (1 - ratio) * value;
    carried = ratio * value;
  }
  values[degree] = carried;
}

// From the derivatives of one order to those of the next.
void RaiseDerivatives(const double* next, int degree, double* values) {
  double carried = 0;
  for (int i = 0; i < degree; ++i) {
    const double slope = degree * values[i] / (next[i] - next[i - degree]);
    values[i] = carried - slope;
    carried = slope;
  }
  values[degree] = carried;
}

// Calls work(next) with the `degree` knots before and behind the interval's end in reach. The outer
// intervals of an end that isn't clamped lack some; there the outermost knot is repeated, which
// changes nothing for the functions that exist.
template <class Work>
void WithLocalKnots(std::span<const double> knots, int degree, size_t span, const Work& work) {
  const size_t reach = static_cast<size_t>(degree);
  if (span + 1 >= reach && span + reach < knots.size()) return work(&knots[span + 1]);
  std::vector<double> local(2 * reach);
  for (size_t i = 0; i < local.size(); ++i) {
    const size_t shifted = std::max(span + 1 + i, reach) - reach;
    local[i] = knots[std::min(shifted, knots.size() - 1)];
  }
  work(local.data() + reach);
}

}  // namespace

void BasisValues(std::span<const double> knots, int degree, size_t span, double t,
                 std::span<double> values) {
  BasisDerivatives(knots, degree, span, t, 0, values);
}

void BasisDerivatives(std::span<const double> knots, int degree, size_t span, double t, int order,
                      std::span<double> rows) {
  const int size = degree + 1;
  const int highest = std::min(order, degree);
  WithLocalKnots(knots, degree, span, [&](const double* next) {
    double* values = rows.data();
    values[0] = 1;
    for (int reached = 0; reached <= degree; ++reached) {
      if (reached > 0) RaiseValues(next, reached, t, values);
      // The k-th derivatives start from the functions of degree - k.
      const int k = degree - reached;
      if (k > 0 && k <= highest) std::copy_n(values, reached + 1, values + k * size);
    }
    for (int k = 1; k <= highest; ++k) {
      for (int raised = degree - k + 1; raised <= degree; ++raised) {
        RaiseDerivatives(next, raised, values + k * size);
      }
    }
    std::fill(values + (highest + 1) * size, values + (order + 1) * size, 0.0);
  });
}

void BlossomFactors(std::span<const double> knots, size_t span, std::span<const double> parameters,
                    std::span<double> factors) {
  const int degree = static_cast<int>(parameters.size());
  WithLocalKnots(knots, degree, span, [&](const double* next) {
    factors[0] = 1;
    for (int reached = 1; reached <= degree; ++reached) {
      RaiseValues(next, reached, parameters[static_cast<size_t>(reached) - 1], factors.data());
    }
  });
}

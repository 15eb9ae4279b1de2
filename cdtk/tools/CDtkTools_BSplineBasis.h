// The B-spline basis of one knot vector, periodic or not, for whoever sums poles by hand.
//
// After each call it holds a window of `order` functions: those of the span, numbered from 0. They
// belong to the poles PoleIndex(0) to PoleIndex(order - 1); all others are 0 there. Parameters may
// come in any order. Up to order 10 nothing is allocated.
#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "cdtk/base/CurveValues.h"

class CDtkTools_BSplineBasis {
 public:
  // The knots are sound (see AreSoundKnots) and outlive the basis.
  CDtkTools_BSplineBasis(std::span<const double> knots, int order, bool periodic);

  // A parameter on a knot belongs to the span that starts there. Outside the range of open knots
  // `beyond` holds; callers bring a periodic parameter into the range.
  void Compute(double t, Beyond beyond = {}) { ComputeUpTo(0, t, beyond); }
  void ComputeFirstDerivatives(double t, Beyond beyond = {}) { ComputeUpTo(1, t, beyond); }
  void ComputeSecondDerivatives(double t, Beyond beyond = {}) { ComputeUpTo(2, t, beyond); }
  void ComputeThirdDerivatives(double t, Beyond beyond = {}) { ComputeUpTo(3, t, beyond); }
  void ComputeUpTo(int derivatives, double t, Beyond beyond = {});  // 3 at most

  // The values become the shares that the present poles have in pole `index` on finer knots over
  // the same range. Periodic finer knots come unrolled (see UnrolledKnots).
  void Prepare(std::span<const double> finerKnots, size_t index);

  size_t PoleIndex(int function) const {
    const size_t index = m_first + static_cast<size_t>(function);
    return index < m_poleCount ? index : index - m_poleCount;
  }
  double Value(int function) const { return Derivative(0, function); }
  double Derivative(int derivative, int function) const {
    return Numbers()[static_cast<size_t>(derivative) * m_order + static_cast<size_t>(function)];
  }

  // The first knot from `low` to `high` that is above t - tolerance, or `high`.
  static size_t FindSpan(double t, std::span<const double> knots, size_t low, size_t high,
                         double tolerance);
  // A periodic knot, also one of the order - 1 that follow the last.
  double GetPeriodicKnot(size_t index) const;

 private:
  // Four rows of functions, and the knots about the span.
  static constexpr size_t kNumbersPerOrder = 6;
  static constexpr size_t kUsualOrder = 10;

  std::span<const double> InitSpan(double t);
  const double* Numbers() const { return m_large.empty() ? m_small.data() : m_large.data(); }
  double* Numbers() { return m_large.empty() ? m_small.data() : m_large.data(); }

  std::span<const double> m_knots;
  std::span<const double> m_range;  // the knots from the start of the range to its end
  size_t m_order;
  size_t m_poleCount;
  bool m_periodic;
  size_t m_first = 0;
  std::array<double, kNumbersPerOrder * kUsualOrder> m_small;
  std::vector<double> m_large;
};

#include "cdtk/tools/CDtkTools_BSplineBasis.h"

#include <algorithm>

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"

namespace {

constexpr size_t kRows = 4;

}  // namespace

CDtkTools_BSplineBasis::CDtkTools_BSplineBasis(std::span<const double> knots, int order,
                                               bool periodic)
    : knots_(knots),
      order_(static_cast<size_t>(order)),
      poleCount_(knots.size() - order_),
      periodic_(periodic) {
  range_ = knots.subspan(order_ - 1, periodic ? poleCount_ + 1 : poleCount_ - order_ + 2);
  if (order_ > kUsualOrder) large_.resize(kNumbersPerOrder * order_);
}

// Puts the window on the span of t. Answers the 2 * order knots whose middle two are that span.
std::span<const double> CDtkTools_BSplineBasis::InitSpan(double t) {
  first_ = ::FindSpan(range_, t);
  if (first_ + 2 * order_ <= knots_.size()) return knots_.subspan(first_, 2 * order_);
  const std::span<double> local(Numbers() + kRows * order_, 2 * order_);
  for (size_t i = 0; i < local.size(); ++i) local[i] = GetPeriodicKnot(first_ + i);
  return local;
}

void CDtkTools_BSplineBasis::ComputeUpTo(int derivatives, double t, Beyond beyond) {
  const std::span<const double> knots = InitSpan(t);
  const std::span<double> rows(Numbers(), kRows * order_);
  const int degree = static_cast<int>(order_) - 1;
  const double end = std::clamp(t, range_.front(), range_.back());
  if (end == t || periodic_ || beyond == Beyond::kPolynomial) {
    BasisDerivatives(knots, degree, order_ - 1, t, derivatives, rows);
    return;
  }
  std::ranges::fill(rows, 0.0);
  BasisDerivatives(knots, degree, order_ - 1, end, 1, rows);
  for (size_t i = 0; i < order_; ++i) rows[i] += (t - end) * rows[order_ + i];
}

void CDtkTools_BSplineBasis::Prepare(std::span<const double> finerKnots, size_t index) {
  // Any span under the new pole gives the same shares, and the first one the most accurate. A knot
  // of this vector may lie a rounding above its twin, so the span is looked up a little further on.
  constexpr double kMargin = 1e-6;
  const double from = std::max(finerKnots[index], range_.front());
  const double inside = from + kMargin * (finerKnots[index + order_] - from);
  BlossomFactors(InitSpan(inside), order_ - 1, finerKnots.subspan(index + 1, order_ - 1),
                 {Numbers(), order_});
}

size_t CDtkTools_BSplineBasis::FindSpan(double t, std::span<const double> knots, size_t low,
                                        size_t high, double tolerance) {
  const std::span<const double> searched = knots.subspan(low, high - low);
  return low +
         static_cast<size_t>(std::ranges::upper_bound(searched, t - tolerance) - searched.begin());
}

double CDtkTools_BSplineBasis::GetPeriodicKnot(size_t index) const {
  if (index < knots_.size()) return knots_[index];
  return knots_.back() + (range_[index + 1 - knots_.size()] - range_.front());
}

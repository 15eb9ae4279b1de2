// Knots go one copy at a time, the cheapest first. Each span carries a bound of how far the curve
// has moved over it, and a removal that would raise one beyond the tolerance is not done.
#include "sources/tslib/my_nurbs/BasisFunctions.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

namespace {

constexpr double kNoCandidate = DBL_MAX;
constexpr double kPeakTolerance = 1e-5;

size_t Degree(const gw_curve& curve) { return static_cast<size_t>(curve.degree); }

// The poles that inserting the knot would turn into the present ones, found from both sides.
struct Sweep {
  size_t first = 0;                // the index of the first of them
  std::vector<gw_hpoint> poles;    // with an unchanged one at each end
  size_t middle = 0;               // the index of the one that goes
  bool meetsBetweenPoles = false;  // then the next one stands for the same pole
  double error = 0;

  gw_hpoint& operator[](size_t i) { return poles[i - first]; }
};

double Ratio(const gw_curve& curve, size_t knot, size_t pole) {
  const std::vector<double>& u = curve.knots;
  return (u[knot] - u[pole]) / (u[pole + Degree(curve) + 1] - u[pole]);
}

Sweep SweepOut(const gw_curve& curve, size_t knot, size_t multiplicity) {
  size_t i = knot - Degree(curve);
  size_t j = knot - multiplicity;
  Sweep sweep{i - 1, {}, (i + j) / 2, (i + j) % 2 == 1};
  for (size_t k = i - 1; k <= j + 1; ++k) sweep.poles.push_back(curve.Pole(k));
  for (; i < j; ++i, --j) {
    const double a = Ratio(curve, knot, i);
    const double b = Ratio(curve, knot, j);
    sweep[i] = gw_hpoint_combine(1 / a, sweep[i], (a - 1) / a, sweep[i - 1]);
    sweep[j] = gw_hpoint_combine(1 / (1 - b), sweep[j], -b / (1 - b), sweep[j + 1]);
  }
  const size_t m = sweep.middle;
  const double a = Ratio(curve, knot, m);
  sweep.error = gw_hpoint_distance(
      sweep[m], sweep.meetsBetweenPoles ? sweep[m + 1]
                                        : gw_hpoint_combine(a, sweep[m + 1], 1 - a, sweep[m - 1]));
  return sweep;
}

class Remover {
 public:
  Remover(const gw_curve& curve, double tolerance)
      : m_curve(curve), m_tolerance(tolerance), m_knots(curve.knots.size()) {}

  gw_curve Run() {
    Appraise(0, m_knots.size());
    while (true) {
      const auto cheapest = std::ranges::min_element(m_knots, {}, &Knot::error);
      if (cheapest->error == kNoCandidate) break;
      cheapest->error = kNoCandidate;
      TryToRemove(static_cast<size_t>(cheapest - m_knots.begin()));
    }
    gw_curve_compact(m_curve);
    return std::move(m_curve);
  }

 private:
  struct Knot {
    double error = kNoCandidate;  // of removing it; only a last copy is a candidate
    double moved = 0;             // the bound over the span that starts here
  };

  size_t Multiplicity(size_t knot) const {
    size_t count = 1;
    while (m_curve.knots[knot - count] == m_curve.knots[knot]) ++count;
    return count;
  }

  void Appraise(size_t first, size_t last) {
    last = std::min(last, PointCount(m_curve) - 1);
    for (size_t r = std::max(first, Degree(m_curve) + 1); r <= last; ++r) {
      if (m_curve.knots[r] == m_curve.knots[r + 1]) continue;
      const double error = gw_knot_removal_error(m_curve, r, Multiplicity(r));
      m_knots[r].error = std::isfinite(error) ? error : kNoCandidate;
    }
  }

  std::vector<IwExtent1d> BoundsOf(size_t function) const {
    // The search holds a slope against its tolerance: long knots must not make it coarser.
    const double length = m_curve.knots.back() - m_curve.knots.front();
    const auto bounds = gw_basis_fun_bounds({m_curve.knots, m_curve.degree, function},
                                            kPeakTolerance * std::min(length, 1 / length));
    return bounds ? bounds->values : std::vector(Degree(m_curve) + 1, IwExtent1d{0, 1});
  }

  // Of the sweep from the right, in the pole on which both meet.
  double RightShare(size_t knot, size_t middle) const {
    const double ratio = Ratio(m_curve, knot, middle);
    return ratio / (ratio + Ratio(m_curve, knot, middle + 1));
  }

  // For each span from the middle pole's first on, the part of the error that the curve may move.
  std::vector<double> SharesOfError(size_t knot, const Sweep& sweep) const {
    std::vector<IwExtent1d> own = BoundsOf(sweep.middle);
    std::vector<double> shares;
    if (!sweep.meetsBetweenPoles) {
      for (const IwExtent1d& bound : own) shares.push_back(bound.max);
      return shares;
    }
    std::vector<IwExtent1d> next = BoundsOf(sweep.middle + 1);
    own.push_back({0, 0});
    next.insert(next.begin(), {0, 0});
    const double right = RightShare(knot, sweep.middle);
    const double a = right * Ratio(m_curve, knot, sweep.middle);
    const double b = (1 - right) * (1 - Ratio(m_curve, knot, sweep.middle + 1));
    for (size_t j = 0; j < own.size(); ++j) {
      shares.push_back(std::max(std::abs(a * own[j].max - b * next[j].min),
                                std::abs(b * next[j].max - a * own[j].min)));
    }
    return shares;
  }

  bool AcceptError(size_t knot, const Sweep& sweep) {
    std::vector<double> moved = SharesOfError(knot, sweep);
    for (size_t j = 0; j < moved.size(); ++j) {
      const size_t span = sweep.middle + j;
      const bool isEmpty = m_curve.knots[span] == m_curve.knots[span + 1];
      moved[j] = m_knots[span].moved + (isEmpty ? 0 : sweep.error * moved[j]);
      if (moved[j] > m_tolerance) return false;
    }
    for (size_t j = 0; j < moved.size(); ++j) m_knots[sweep.middle + j].moved = moved[j];
    return true;
  }

  void TryToRemove(size_t knot) {
    const size_t multiplicity = Multiplicity(knot);
    Sweep sweep = SweepOut(m_curve, knot, multiplicity);
    if (!AcceptError(knot, sweep)) return;
    const auto hasBadWeight = [](const gw_hpoint& pole) {
      return pole.w != GW_NO_WEIGHT && (pole.w < kGwLeastWeight || pole.w > kGwMostWeight);
    };
    if (std::ranges::any_of(sweep.poles, hasBadWeight)) return;

    const size_t m = sweep.middle;
    if (sweep.meetsBetweenPoles) {
      const double right = RightShare(knot, m);
      sweep[m + 1] = gw_hpoint_combine(right, sweep[m + 1], 1 - right, sweep[m]);
    }
    for (size_t i = 0; i < sweep.poles.size(); ++i)
      m_curve.SetPole(sweep.first + i, sweep.poles[i]);
    Erase(knot, m);
    Appraise(knot - Degree(m_curve), knot + Degree(m_curve) - multiplicity);
  }

  void Erase(size_t knot, size_t pole) {
    m_knots[knot - 1].moved = std::max(m_knots[knot - 1].moved, m_knots[knot].moved);
    m_knots.erase(m_knots.begin() + static_cast<ptrdiff_t>(knot));
    m_curve.knots.erase(m_curve.knots.begin() + static_cast<ptrdiff_t>(knot));
    const auto numbers = m_curve.points.begin() + static_cast<ptrdiff_t>(pole) * m_curve.dimension;
    m_curve.points.erase(numbers, numbers + m_curve.dimension);
  }

  gw_curve m_curve;
  double m_tolerance;  // in stored coordinates
  std::vector<Knot> m_knots;
};

}  // namespace

double gw_knot_removal_error(const gw_curve& curve, size_t index, size_t multiplicity) {
  return SweepOut(curve, index, multiplicity).error;
}

gw_curve gw_curve_remove_knots(const gw_curve& curve, double tolerance) {
  if (gw_knots_check_clamped(curve.knots, curve.degree) || !(tolerance >= 0)) return curve;
  if (gw_curve_is_rational(curve)) {
    const gw_pole_stats stats = gw_curve_pole_stats(curve);
    tolerance *= stats.leastWeight / (1 + stats.mostDistanceFromOrigin);
  }
  return Remover(curve, tolerance).Run();
}

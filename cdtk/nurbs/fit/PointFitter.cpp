/*
 * Runs the fit as a loop over a Descent, which works directly on the caller's curve. A round moves
 * the poles to the lowest error along their gradient with the parameters held, finds the feet
 * anew, and then moves the weights by a step that is halved until it is accepted; either half can
 * be switched off. Parameters, residuals and the largest error are shared state that must fit the
 * current curve before the next gradient is taken, so each step ends by computing the errors
 * again. The best curve met is kept as a copy, and RestoreBest has to come last to put it back.
 */
#include "cdtk/nurbs/fit/PointFitter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

#include "cdtk/tools/CDtkTools_BSplineBasis.h"

namespace {

using namespace cdtk;
using Fitter = CDtkTools_NurbsPointFitter;

constexpr double kNegligibleSum = 1e-10;  // of squares, or of weights

double Length(const std::vector<double>& numbers) {
  return std::sqrt(std::inner_product(numbers.begin(), numbers.end(), numbers.begin(), 0.0));
}

double SumOfSquares(const std::vector<Dtk_dir>& vectors) {
  double sum = 0;
  for (const Dtk_dir& vector : vectors) sum += vector.SquareNorm();
  return sum;
}

// One fit. Its points are the inner ones of the run.
class Descent {
 public:
  Descent(std::span<const Dtk_pnt> points, CDtk3d_CNurbs& curve, const Fitter::Tangents& tangents)
      : m_points(points),
        m_curve(curve),
        m_tangents{tangents.start.GetNormalized(), tangents.end.GetNormalized()},
        m_best(curve) {
    // Done before the first measuring, so that the first state kept as best already holds the
    // tangents.
    if (HoldsTangents()) PutPolesOnTangents();
    for (const Dtk_pnt& point : points) m_params.push_back(curve.ParamOfPoint(point));
    ComputeErrors();
    KeepBest();
  }

  double MaxError() const { return m_maxError; }
  double PoleGradientNorm() const { return m_poleGradientNorm; }

  // False when the step is too small to be taken.
  bool MovePoles() {
    const std::vector<Share> shares = ComputeBasisMatrix();
    const std::vector<Dtk_dir> gradient = ComputePoleGradient(shares);
    m_poleGradientNorm = std::sqrt(SumOfSquares(gradient));
    const double step = ComputePoleStep(shares, gradient);
    // Nothing has been changed yet at this point, so the curve and its residuals still belong
    // together.
    if (!(step >= kSingular)) return false;
    std::vector<Dtk_pnt> poles = m_curve.Shape().Tables().poles;
    for (size_t i = 0; i < poles.size(); ++i) poles[i] -= step * gradient[i];
    m_curve.SetPoles(poles);
    Measure();
    return true;
  }

  std::vector<double> ComputeWeightGradient() const {
    std::vector<double> gradient(PoleCount());
    for (const Share& share : ComputeBasisMatrix()) {
      const Dtk_dir& residual = m_residuals[share.point];
      // The point less its residual is the point on the curve. A larger weight draws that towards
      // its pole, so the gradient is negative where the pole lies on the side of the residual.
      const Dtk_dir toPole =
          m_curve.Shape().Poles()[share.pole] - (m_points[share.point] - residual);
      gradient[share.pole] -= 2 * share.value * residual.DotProduct(toPole) / Weight(share.pole);
    }
    return gradient;
  }

  // The step is halved until the error of a rational curve falls; the first step of a polynomial
  // one only has to leave positive weights.
  void MoveWeights(const std::vector<double>& gradient) {
    const bool mustImprove = m_curve.IsRational();
    const double error = SumOfSquares(m_residuals);
    std::vector<double> old(PoleCount()), weights(PoleCount());
    double step = 1;
    for (size_t i = 0; i < old.size(); ++i) {
      old[i] = Weight(i);
      // Keeps the weights from falling below zero. Weight 1 with gradient 4 cuts the step to 0.25,
      // which would still give 0, so the first trial is refused and the second leaves 0.5.
      if (gradient[i] > 0) step = std::min(step, old[i] / gradient[i]);
    }
    for (int trial = 0; trial < std::numeric_limits<double>::digits; ++trial, step /= 2) {
      for (size_t i = 0; i < old.size(); ++i) weights[i] = old[i] - step * gradient[i];
      if (!(std::ranges::min(weights) > kTolerance) || !m_curve.SetWeights(weights)) continue;
      ComputeErrors();
      if (!mustImprove || SumOfSquares(m_residuals) < error) return Measure();
    }
    // No trial was accepted. The residuals may belong to a refused one, so they are computed again
    // for the old weights.
    m_curve.SetWeights(old);
    ComputeErrors();
  }

  void RestoreBest() {
    if (!(m_bestError < m_maxError)) return;
    // Only the curve and its error go back; the parameters and residuals do not, so no further
    // step may follow.
    m_curve = m_best;
    m_maxError = m_bestError;
  }

 private:
  // How far the curve's point at a parameter follows one of its poles.
  struct Share {
    size_t point, pole;
    double value;
  };

  size_t PoleCount() const { return m_curve.Shape().Poles().size(); }
  double Weight(size_t pole) const { return m_curve.GetWeight(static_cast<int>(pole)); }
  // Only the start direction is asked, so a zero there frees both ends. Of two poles both are
  // ends, and none is left to hold.
  bool HoldsTangents() const { return m_tangents.start.SquareNorm() > 0 && PoleCount() > 2; }

  void PutPolesOnTangents() {
    const int last = m_curve.PoleCount() - 1;
    m_curve.SetPole(m_curve.GetPole(1).ProjectOnLine({m_curve.GetPole(0), m_tangents.start}), 1);
    m_curve.SetPole(
        m_curve.GetPole(last - 1).ProjectOnLine({m_curve.GetPole(last), m_tangents.end}), last - 1);
  }

  void Measure() {
    Reparametrize();
    ComputeErrors();
    KeepBest();
  }

  void Reparametrize() {
    for (size_t j = 0; j < m_points.size(); ++j) {
      const CDtk3d_Foot foot = m_curve.ProjectPoint(m_points[j], m_params[j], kTolerance);
      // The search from the last foot may fail or leave the range; the parameter is then sought
      // without it.
      const bool isGood = foot.found && m_curve.Start() <= foot.t && foot.t <= m_curve.End();
      m_params[j] = isGood ? foot.t : m_curve.ParamOfPoint(m_points[j]);
    }
  }

  // A foot beyond an end is not on the curve.
  void ComputeErrors() {
    m_residuals.clear();
    m_maxError = 0;
    for (size_t j = 0; j < m_points.size(); ++j) {
      m_params[j] = std::clamp(m_params[j], m_curve.Start(), m_curve.End());
      m_residuals.push_back(m_points[j] - m_curve.PointAt(m_params[j]));
      m_maxError = std::max(m_maxError, m_residuals.back().Norm());
    }
  }

  void KeepBest() {
    if (!(m_maxError < m_bestError)) return;
    m_best = m_curve;
    m_bestError = m_maxError;
  }

  // The `order` shares of each point, the weights included.
  std::vector<Share> ComputeBasisMatrix() const {
    std::vector<Share> shares;
    CDtkTools_BSplineBasis basis(m_curve.GetKnots(), m_curve.Order(), false);
    for (size_t j = 0; j < m_points.size(); ++j) {
      basis.Compute(m_params[j]);
      const double weight = m_curve.Shape().WeightAt(m_params[j]);
      const double denominator = std::abs(weight) < kNegligibleSum ? 1 : weight;
      for (int i = 0; i < m_curve.Order(); ++i) {
        const size_t pole = basis.PoleIndex(i);
        shares.push_back({j, pole, Weight(pole) * basis.Value(i) / denominator});
      }
    }
    return shares;
  }

  std::vector<Dtk_dir> ComputePoleGradient(const std::vector<Share>& shares) const {
    std::vector<Dtk_dir> gradient(PoleCount());
    for (const Share& share : shares)
      gradient[share.pole] -= 2 * share.value * m_residuals[share.point];
    // A zero gradient is what keeps the end poles in place; keepAlong then lets their neighbours
    // slide along the tangents only.
    gradient.front() = gradient.back() = {};
    if (!HoldsTangents()) return gradient;
    const auto keepAlong = [](Dtk_dir& g, const Dtk_dir& tangent) {
      g = g.DotProduct(tangent) * tangent;
    };
    keepAlong(gradient[1], m_tangents.start);
    keepAlong(gradient[PoleCount() - 2], m_tangents.end);
    return gradient;
  }

  // With the parameters held, the error is a parabola along the gradient: to its lowest point.
  double ComputePoleStep(const std::vector<Share>& shares,
                         const std::vector<Dtk_dir>& gradient) const {
    // How far each curve point would move in a step of 1. One point with residual 3 and a single
    // share of 1 has gradient -6, slope 36, bend 72 and step 0.5, so the pole moves by 3, right
    // onto the point.
    std::vector<Dtk_dir> changes(m_points.size());
    for (const Share& share : shares) changes[share.point] += share.value * gradient[share.pole];
    const double slope = SumOfSquares(gradient), bend = 2 * SumOfSquares(changes);
    return std::min(slope, bend) < kNegligibleSum ? 0 : slope / bend;
  }

  std::span<const Dtk_pnt> m_points;
  CDtk3d_CNurbs& m_curve;
  Fitter::Tangents m_tangents;
  std::vector<double> m_params;
  std::vector<Dtk_dir> m_residuals;  // from each foot to its point
  // The gradient norm is unbounded until the poles have been moved once, so it cannot end the fit
  // before that.
  double m_maxError = 0, m_poleGradientNorm = kUnbounded;
  CDtk3d_CNurbs m_best;
  double m_bestError = kUnbounded;
};

}  // namespace

void CDtkTools_NurbsPointFitter::Fit(std::span<const Dtk_pnt> run, CDtk3d_CNurbs& curve,
                                     const Limits& limits, const Tangents& tangents) {
  constexpr double kSettledPart = 1e-4;  // of the weights' first gradient
  constexpr double kChangeBeforeFirstStep = 4;
  // A run of two points or fewer has no inner ones, which leaves the largest error at 0.
  Descent descent(run.size() > 2 ? run.subspan(1, run.size() - 2) : run.first(0), curve, tangents);
  double weightGradient = Length(descent.ComputeWeightGradient());
  const double settled = kSettledPart * weightGradient;
  double change = kChangeBeforeFirstStep;
  for (int i = 0; i < limits.maxIterations && descent.MaxError() >= limits.tolerance; ++i) {
    // Both have to settle: a small pole gradient alone does not end the fit while the weights'
    // gradient still changes. If the weights are not moved, change stays at its first value.
    if (descent.PoleGradientNorm() < limits.gradientThreshold && change < settled) break;
    if (m_movesPoles && !descent.MovePoles()) break;
    if (!m_movesWeights) continue;
    const std::vector<double> gradient = descent.ComputeWeightGradient();
    change = std::abs(Length(gradient) - weightGradient);
    weightGradient = Length(gradient);
    descent.MoveWeights(gradient);
  }
  descent.RestoreBest();
  m_maxError = descent.MaxError();
}

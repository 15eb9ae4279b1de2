/*
 * Turns a curve into a cubic one by sampling points and first derivatives and joining them. Refine
 * goes over the samples it has and, through Append, halves intervals where Strays finds the cubic
 * too far off; BuildNurbs then joins what has been gathered. The sample list is also the signal of
 * failure: once it has grown too long, halving stops and BuildNurbs gives null.
 */
#include "sources/util/curves/Dtk_CurveHermiteSampler.h"

#include <utility>

#include "numeric/PowerBasis.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

Dtk_CurveHermiteSampler::Dtk_CurveHermiteSampler(const Dtk_Curve& curve, const Dtk_Range& range)
    : m_curve(curve) {
  for (const double fraction : {0.0, 0.25, 0.5, 0.75, 1.0})
    m_samples.push_back(At(range.start + fraction * range.Length()));
}

bool Dtk_CurveHermiteSampler::HasTooMany() const {
  constexpr size_t kMostSamples = 20'000;
  return m_samples.size() > kMostSamples;
}

Dtk_CurveHermiteSampler::Sample Dtk_CurveHermiteSampler::At(double t) const {
  return {t, m_curve.EvaluatePoint(t).value, m_curve.EvaluateDerivative(t, 1).value};
}

void Dtk_CurveHermiteSampler::Refine(double tolerance, int depth) {
  // The list is rebuilt from its first sample, as Append measures from the last one in it. With
  // depth 3, four intervals become 32 at most.
  const std::vector<Sample> before = std::exchange(m_samples, {});
  m_samples.push_back(before.front());
  for (size_t i = 1; i < before.size(); ++i) Append(before[i], tolerance, depth);
}

void Dtk_CurveHermiteSampler::Append(const Sample& end, double tolerance, int depth) {
  if (depth > 0 && !HasTooMany() && Strays(m_samples.back(), end, tolerance)) {
    // This call ends by appending the middle, so the next one starts there. The order keeps the
    // parameters rising.
    Append(At((m_samples.back().parameter + end.parameter) / 2), tolerance, depth - 1);
    Append(end, tolerance, depth - 1);
  } else {
    // Also reached when there are too many samples, so the list still runs to its end.
    m_samples.push_back(end);
  }
}

// The middle alone can lie on the cubic by chance.
bool Dtk_CurveHermiteSampler::Strays(const Sample& start, const Sample& end,
                                     double tolerance) const {
  const double length = end.parameter - start.parameter;
  for (const double s : {0.25, 0.5, 0.75}) {
    const double rest = 1 - s;
    // The cubic in Hermite form, with derivatives scaled by the interval's length. At s = 0.5 it
    // is the mean of both points plus length / 8 times the difference of the derivatives, start
    // less end.
    const Dtk_pnt ofCubic = start.point + s * s * (1 + 2 * rest) * (end.point - start.point) +
                            length * s * rest * (rest * start.derivative - s * end.derivative);
    const Dtk_pnt point = m_curve.EvaluatePoint(start.parameter + s * length).value;
    if ((point - ofCubic).Norm() > tolerance) return true;
  }
  return false;
}

Dtk_NurbsCurvePtr Dtk_CurveHermiteSampler::BuildNurbs() const {
  if (HasTooMany()) return nullptr;
  std::vector<double> parameters, points, derivatives;
  for (const auto& [parameter, point, derivative] : m_samples) {
    parameters.push_back(parameter);
    // Laid out flat, three numbers for each parameter, in the same order as the parameters.
    points.insert(points.end(), {point.x, point.y, point.z});
    derivatives.insert(derivatives.end(), {derivative.x, derivative.y, derivative.z});
  }
  return Dtk_NurbsCurve::Create(JoinSegments({3, parameters, points, derivatives, {}}));
}

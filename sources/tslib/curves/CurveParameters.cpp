/*
 * Finds parameters on a curve and moves those that nearly hit a knot or an end exactly onto it.
 * IwSortCrossingParameters takes the other curves one by one: IwParameterNearestTo searches,
 * IwSnapToKnot tidies the result, and a final sort orders all the lists together. A failed search
 * comes back as a status before the caller's lists are touched.
 */
#include "sources/tslib/curves/CurveParameters.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

double IwSnapToBreakParameter(const IwCurve& curve, double t, double tolerance) {
  return IwSnapToKnot(curve.GetKnotsAndMultiplicities().values, t, tolerance);
}

IwResult<IwEndSnap> IwSnapParameterToEnd(const IwCurve& curve, IwExtent1d interval,
                                         const std::optional<IwVector3d>& direction, double t,
                                         double tolerance) {
  IwEndSnap snap{t};
  if (!direction) return {kSuccess, snap};
  const auto point = curve.EvaluatePoint(t);
  if (!point) return {point.status};
  for (const IwEnd end : {IwEnd::kStart, IwEnd::kEnd}) {
    const bool atStart = end == IwEnd::kStart;
    // Sampled from inside the interval, since at a kink the derivative on the outer side may
    // differ.
    const auto sample = curve.EvaluateSample(IwEndOf(interval, end),
                                             atStart ? IwSide::kFromRight : IwSide::kFromLeft);
    if (!sample) return {sample.status};
    if (sample->point.DistanceTo(*point) >= tolerance) continue;
    // At the end the derivative leads out of the interval, so its sign turns. With derivative (1,
    // 0, 0) and direction (-1, 0, 0) the end gives 1 and agrees; the start gives -1 and doesn't
    // move t.
    snap.agrees = (atStart ? 1 : -1) * sample->derivative.Dot(*direction) >= 0;
    if (snap.agrees) snap.parameter = IwEndOf(interval, end);
  }
  return {kSuccess, snap};
}

double IwCrossingTolerance(const IwCurve& curve) {
  return 1e-6 * curve.ApproximateLength(curve.GetNaturalInterval());
}

IwResult<std::optional<double>> IwParameterNearestTo(const IwCurve& curve, const IwCurve& other,
                                                     double tolerance) {
  const auto nearest =
      curve.GlobalCurveSolve(curve.GetNaturalInterval(), other, other.GetNaturalInterval(),
                             {IwSolveMode::kMinimum, tolerance});
  if (!nearest || nearest->empty()) return {nearest.status};
  return {kSuccess, (*nearest)[0].start.parameters[0]};
}

IwResult<std::vector<double>> IwSortCrossingParameters(const IwCurve& curve,
                                                       std::span<const IwCurve*> others,
                                                       std::span<void*> companions) {
  if (!companions.empty() && companions.size() != others.size()) return {kError};
  const IwExtent1d interval = curve.GetNaturalInterval();
  const double tolerance = IwCrossingTolerance(curve);
  std::vector<double> parameters;
  for (const IwCurve* other : others) {
    const auto t = IwParameterNearestTo(curve, *other, tolerance);
    // A search that succeeds but finds nothing is an error here, as each curve needs its
    // parameter.
    if (!t || !*t) return {t ? kError : t.status};
    // On 0 to 10 the reach is 0.001, so 9.9995 becomes 10.
    parameters.push_back(IwSnapToKnot(std::array{interval.min, interval.max}, **t,
                                      kIwCrossingSnap * interval.GetLength()));
  }
  // {5, 2, 3} becomes {2, 5, 3} and then {2, 3, 5}; each swap also moves the curve and its
  // companion.
  for (size_t i = 0; i < parameters.size(); ++i) {
    for (size_t j = i + 1; j < parameters.size(); ++j) {
      if (parameters[j] >= parameters[i]) continue;
      std::swap(parameters[i], parameters[j]);
      std::swap(others[i], others[j]);
      if (!companions.empty()) std::swap(companions[i], companions[j]);
    }
  }
  return {kSuccess, std::move(parameters)};
}

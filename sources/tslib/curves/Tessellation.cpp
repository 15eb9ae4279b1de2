/*
 * Walks along a curve and collects points, with steps fitted to limits on chord length, chord
 * height and turning angle. Tessellator keeps the current parameter and its sample: NextStep tries
 * lengths, Judge tests one of them at its end and inside, and Take moves on. An evaluation that
 * fails is noted in m_status, which ends the search and the walk but keeps the points found so
 * far. The Tessellate methods at the end turn a caller's limits into those of a step.
 */
#include "sources/tslib/curves/Tessellation.h"

#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/IwHermiteCurve.h"

using enum IwStatus;
using enum IwStepVerdict;

namespace {

constexpr double kLeastStep = 1e-5;      // of the interval
constexpr int kMostTrials = 100;         // for one step
constexpr IwExtent1d kEvenPace{0.5, 2};  // the way that the start's speed promises, in chords
// Where a derivative is borrowed when the curve stands still: of the interval, and of the step.
constexpr double kBesideStart = 0.001;
constexpr double kBesideEnd = 0.99;

struct Step {
  double length = 0;
  IwCurveSample end;
};

// Good for one Run, since the position moves along and is not reset. The curve is held by
// reference and has to outlive it.
class Tessellator {
 public:
  Tessellator(const IwCurve& curve, IwExtent1d interval, const IwStepLimits& limits)
      : m_curve(curve),
        m_interval(interval),
        m_limits(limits),
        m_breaks(curve.GetKnotsAndMultiplicities().values),
        m_t(interval.min) {}

  IwResult<IwPolyline> Run() {
    IwPolyline polyline;
    // No earlier derivative exists to fall back on here, so an arbitrary direction stands in if
    // the curve is still at both places.
    m_sample = MovingSample(m_t, m_interval.Evaluate(kBesideStart), {1, 1, 1});
    if (IwFailed(m_status)) return {m_status};
    IwAppendTessellationSample(m_sample, m_t, polyline);
    if (m_curve.IsDegenerate(kIwZero)) return {kSuccess, std::move(polyline)};

    // The first trial is the whole interval. Later steps start from the length of the one before.
    double length = Rest();
    do {
      const Step step = NextStep(length);
      if (IwFailed(m_status)) break;
      Take(step);
      IwAppendTessellationSample(m_sample, m_t, polyline);
      length = step.length;
    } while (Rest() >= IwZeroBeside(m_t));
    return {m_status, std::move(polyline)};
  }

 private:
  double Rest() const { return m_interval.max - m_t; }
  // The least step ends there, since no step across a corner is short enough.
  double WayToNextBreak() const {
    // The search starts just past m_t, so that a break at the current position does not count as
    // the next one.
    const auto next = std::ranges::upper_bound(m_breaks, m_t + IwZeroBeside(m_t));
    return next == m_breaks.end() ? kIwHuge : *next - m_t;
  }

  IwCurveSample SampleAt(double t) {
    const auto sample = m_curve.EvaluateSample(t);
    if (!sample) m_status = sample.status;
    return *sample;
  }

  IwCurveSample MovingSample(double t, double beside, const IwVector3d& lastResort) {
    IwCurveSample sample = SampleAt(t);
    // A zero start derivative would give a pace ratio of 0, which IwCheckTessellationStep rejects
    // when it gets that far.
    if (sample.derivative.IsZero()) sample.derivative = SampleAt(beside).derivative;
    if (sample.derivative.IsZero()) sample.derivative = lastResort;
    return sample;
  }

  Step StepOf(double length) {
    return {length, MovingSample(m_t + length, m_t + kBesideEnd * length, m_sample.derivative)};
  }

  IwStepVerdict Judge(const Step& step) {
    const IwStepVerdict verdict =
        IwCheckTessellationStep(step.length, m_sample, step.end, m_limits);
    if (verdict == kReject) return kReject;
    // The ends alone can look flat while the curve swings out between them, so the stretch from
    // the start to each inner place has to pass too.
    for (const double t : IwGetStepTestParameters({m_t, m_t + step.length}, m_breaks)) {
      const IwCurveSample inside = SampleAt(t);
      if (inside.derivative.IsZero()) continue;
      if (IwCheckTessellationStep(t - m_t, m_sample, inside, m_limits) == kReject) return kReject;
    }
    // A step over a whole closed curve ends where it began, and its chord of 0 can pass for
    // flatness. Rejecting it instead of growing makes NextStep halve it.
    const bool closesCurve = IwAreEqual(step.length, m_interval.GetLength()) &&
                             step.end.point.DistanceTo(m_sample.point) < IwZeroAt(m_sample.point);
    return verdict == kGrow && closesCurve ? kReject : verdict;
  }

  // Doubles or halves the length until a step fits. With 10 left and a start of 1, if 1 and 2 may
  // grow and 4 is rejected, the step of 2 is returned.
  Step NextStep(double length) {
    const double least = kLeastStep * m_interval.GetLength();
    std::optional<Step> passed;
    for (int trial = 1; !IwFailed(m_status); ++trial) {
      // No sliver is left before the end.
      if (2 * length > Rest() + kIwZero || length > Rest()) length = Rest();
      if (length <= least - kIwZero) break;
      const Step step = StepOf(length);
      const IwStepVerdict verdict = Judge(step);
      // After the last trial the step is taken whatever the verdict, which bounds the search.
      if (verdict == kAccept || trial > kMostTrials) return step;
      if (verdict == kGrow) {
        if (2 * length > Rest() + kIwZero) return step;
        passed = step;
        length *= 2;
      } else {
        if (passed) return *passed;
        length /= 2;
        if (length < least) break;
      }
    }
    // Reached when no length down to the least one passed, or when an evaluation failed. This step
    // is not judged, so the walk still gets on at a corner.
    return StepOf(std::min({least, Rest(), WayToNextBreak()}));
  }

  void Take(const Step& step) {
    const double t = m_t + step.length;
    m_sample = step.end;
    if (t == m_t) m_sample = SampleAt(m_interval.max);  // the parameter has no digits for the step
    // Landing exactly on the end makes the last parameter equal the interval's, and lets the loop
    // in Run finish.
    const bool arrived =
        t == m_t || std::abs(t - m_interval.max) < IwZeroBeside(m_interval.GetLength());
    m_t = arrived ? m_interval.max : t;
  }

  const IwCurve& m_curve;
  const IwExtent1d m_interval;
  const IwStepLimits m_limits;
  const std::vector<double> m_breaks;
  double m_t;
  IwCurveSample m_sample;        // at m_t
  IwStatus m_status = kSuccess;  // of an evaluation that failed
};

}  // namespace

// Compares the step with each limit and keeps the largest share. A chord of 3 under a limit of 10
// is 0.3, and a height of 0.02 under 0.05 is 0.4, so the step may grow. A share from 0.5 to 1 is
// accepted, and above 1 rejected.
IwStepVerdict IwCheckTessellationStep(double step, const IwCurveSample& start,
                                      const IwCurveSample& end, const IwStepLimits& limits) {
  double used = 0;  // the largest share of a limit
  const double chord = start.point.DistanceTo(end.point);
  if (limits.chordLength * limits.chordLength > kIwZero) used = chord / limits.chordLength;
  if (used <= 1 && limits.chordHeight > kIwZero) {
    const double height = IwHermiteCurve::OverSpan(start, end, step).GetDeviationBound();
    used = std::max(used, height / limits.chordHeight);
  }
  if (used <= 1 && limits.degrees > kIwZero) {
    // A zero vector has no angle, so the step is accepted as it is, without growing.
    if (start.derivative.IsZero() || end.derivative.IsZero()) return kAccept;
    used =
        std::max(used, IwDegrees(*start.derivative.AngleBetween(end.derivative)) / limits.degrees);
  }
  if (used > 1) return kReject;
  // A speed of 2 over a step of 3 promises a way of 6. With a chord of 2 the ratio is 3, beyond
  // the range, so the step is rejected.
  if (chord > kIwZero && !kEvenPace.Contains(std::abs(start.derivative.Length() * step) / chord)) {
    return kReject;
  }
  return used < 0.5 ? kGrow : kAccept;
}

// The breaks must be sorted. For a step from 1 to 9 and breaks 0, 5, 7, 10, the pieces 1 to 5, 5
// to 7 and 7 to 9 give 2, 3, 4, then 5.5, 6, 6.5, then 7.5, 8, 8.5. Without any breaks only the
// two ends are returned.
std::vector<double> IwGetStepTestParameters(IwExtent1d step, std::span<const double> breaks) {
  if (breaks.empty()) return {step.min, step.max};
  std::span inside(std::ranges::lower_bound(breaks, step.min - kIwZero),
                   std::ranges::upper_bound(breaks, step.max + kIwZero));
  // A single break does not split the step: 1 to 9 with only 5 inside gives 3, 5 and 7.
  if (inside.size() < 2) inside = {};

  std::vector<double> parameters;
  double from = step.min;
  const auto addQuartersUpTo = [&](double to) {
    for (const double fraction : {0.25, 0.5, 0.75})
      parameters.push_back(from + fraction * (to - from));
    from = to;
  };
  for (const double knot : inside) addQuartersUpTo(knot);
  addQuartersUpTo(step.max);
  return parameters;
}

IwResult<IwPolyline> IwTessellateCurve(const IwCurve& curve, IwExtent1d interval,
                                       const IwStepLimits& limits) {
  // Written as a negation so that NaN is refused as well.
  if (!(interval.min <= interval.max) || !std::isfinite(interval.GetLength())) return {kError};
  return Tessellator(curve, interval, limits).Run();
}

IwResult<IwPolyline> IwSampleCurveUniformly(const IwCurve& curve, std::uint32_t steps) {
  return IwSampleEvenly(curve, curve.GetNaturalInterval(), steps);
}

IwResult<IwPolyline> IwCurve::Tessellate(IwExtent1d interval,
                                         const IwTessellationLimits& limits) const {
  // The step count becomes a limit on the chord: a length of 12 in 4 steps allows chords of 3.
  // Counts of 0 and 1 set no limit.
  const double chordLength = limits.steps > 1 ? ApproximateLength(interval) / limits.steps : 0;
  return IwTessellateCurve(*this, interval, {limits.chordHeight, limits.degrees, chordLength});
}

IwResult<IwPolyline> IwBSplineCurve::Tessellate(IwExtent1d interval,
                                                const IwTessellationLimits& limits) const {
  if (limits.steps == 0) return IwCurve::Tessellate(interval, limits);
  // With a step count given, a chord height or an angle is still required before the cache is
  // asked.
  if (std::abs(limits.chordHeight) < kIwZero && std::abs(limits.degrees) < kIwZero)
    return {kDegenerate};
  return TessellateThroughCache(interval, limits);
}

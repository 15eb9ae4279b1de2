// Lengths along a curve, and whether its ends meet.
#include "numeric/Quadrature.h"
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/solvers/FunctionObjects.h"

using enum IwStatus;

namespace {

constexpr double kPointLike = 1000;        // times the rounding of the curve's place
constexpr double kLengthPrecision = 1e-6;  // of a length that is sought
constexpr int kPatientRounds = 30;         // behind them a step that repeats itself is the last
constexpr int kMostRounds = 100;
constexpr double kShrinkingStep = 0.9999;  // a step back that is longer swings about the place
constexpr int kMostChordRounds = 30;
constexpr int kMostClampedSteps = 3;

// The span must have no break inside it: at degree 1 its two ends alone are measured, as the
// length of one straight piece. Each end is sampled from within the span, so that a break at the
// end doesn't bring in the neighbouring piece. At higher degrees the speed is integrated.
IwResult<double> LengthOfSpan(const IwCurve& curve, IwExtent1d span, double tolerance) {
  if (curve.GetDegree() == 1) {
    const auto start = curve.EvaluateSample(span.min, IwSide::kFromRight);
    const auto end = curve.EvaluateSample(span.max, IwSide::kFromLeft);
    return {start ? end.status : start.status, start->point.DistanceTo(end->point)};
  }
  IwStatus status = kSuccess;
  // The quadrature wants a plain number, so a failed evaluation is put aside in status and goes
  // out together with the length.
  const auto speed = [&](double t) {
    const IwResult<double> value = IwLengthIFEO(curve).Evaluate(t);
    if (!value) status = value.status;
    return *value;
  };
  const double length = IntegrateToTolerance(speed, span.min, span.max, tolerance).value;
  return {status, length};
}

}  // namespace

// The ends have to meet while the middle stays away from them; without the second test a curve
// that stands in one point would count as closed. On a full circle of radius 5 the ends are 0
// apart and the middle is 10 away. A tolerance of 0 stands for the rounding at the start point.
bool IwCurve::IsClosed(IwExtent1d interval, double tolerance) const {
  const auto start = EvaluatePoint(interval.min);
  const auto end = EvaluatePoint(interval.max);
  const auto middle = EvaluatePoint(interval.GetMid());
  if (!start || !end || !middle) return false;
  if (tolerance == 0) tolerance = IwZeroAt(*start);
  return start->DistanceTo(*end) < tolerance && start->DistanceTo(*middle) > tolerance;
}

bool IwCurve::IsClosedSmooth(IwExtent1d interval) const {
  if (!IsClosed(interval)) return false;
  // Both tangents are taken from inside the interval, since the curve may go on beyond it in
  // another direction. If no angle can be formed between them, the answer is false.
  const auto start = EvaluateSample(interval.min, IwSide::kFromRight);
  const auto end = EvaluateSample(interval.max, IwSide::kFromLeft);
  if (!start || !end) return false;
  const auto kink = start->derivative.AngleBetween(end->derivative);
  return kink && *kink < kIwKink;
}

// Tests the two ends and the middle. Position isn't enough, since a loop can pass through its
// start at all three; the derivative has to be as short as the tolerance too.
bool IwCurve::IsDegenerate(double tolerance) const {
  const IwExtent1d interval = GetNaturalInterval();
  const auto start = EvaluatePoint(interval.min);
  if (!start) return false;
  tolerance = std::max(tolerance, kPointLike * IwZeroAt(*start));
  const auto standsAtStart = [&](double t) {
    const auto sample = EvaluateSample(t);
    return sample && sample->point.DistanceTo(*start) < tolerance &&
           sample->derivative.Length() <= tolerance;
  };
  return std::ranges::all_of(std::array{interval.max, interval.min, interval.GetMid()},
                             standsAtStart);
}

// Sums chords between evenly stepped points, so the result doesn't exceed the true length: two
// chords on a quarter of a unit circle give 1.531 instead of 1.571. A point that fails is reported
// and left out, and the next chord runs from the last good point.
double IwCurve::ApproximateLength(IwExtent1d interval, std::uint32_t chords) const {
  double length = 0;
  std::optional<IwVector3d> previous;
  for (size_t i = 0; i <= chords; ++i) {
    const auto point = EvaluatePoint(IwStepParameter(interval, i, chords));
    if (!point) {
      IwReportStatus(point.status);
      continue;
    }
    if (previous) length += point->DistanceTo(*previous);
    previous = *point;
  }
  return length;
}

IwResult<double> IwCurve::GetLength(IwExtent1d interval, double tolerance) const {
  if (IsKindOf(IwType::kBSplineCurve) && !IsKindOf(IwType::kLine)) {  // it stops at its ends
    const IwExtent1d natural = GetNaturalInterval();
    if (natural.min > natural.max) return {kError};
    interval = {natural.Clamp(interval.min), natural.Clamp(interval.max)};
  }
  // This comes after the clamping: an interval wholly beyond the ends of a spline has shrunk to
  // one parameter by now and gets length 0 with success.
  if (interval.GetLength() < kIwZero) return {};
  const std::vector<double> breaks = IwBreaksIn(*this, interval);
  // The spans share the tolerance evenly, so that their errors add up to no more than the caller
  // allowed. With 4 breaks and 3e-6, each of the 3 spans gets 1e-6.
  const double share = tolerance / static_cast<double>(breaks.size() - 1);
  double length = 0;
  for (size_t i = 1; i < breaks.size(); ++i) {
    const auto span = LengthOfSpan(*this, {breaks[i - 1], breaks[i]}, share);
    if (!span) return {span.status};
    length += *span;
  }
  return {kSuccess, length};
}

// Newton's method. Where the curve stands still the step runs to an end, and is halved from there.
IwResult<double> IwCurve::GetParameterAtLength(double start, double signedLength) const {
  const IwExtent1d interval = GetNaturalInterval();
  const double leastStep = IwZeroBeside(interval.GetLength());
  // Relative for long lengths and absolute for short ones: a length of 9 is met to within 1e-5, a
  // length near 0 to within 1e-6.
  const double tolerance = (std::abs(signedLength) + 1) * kLengthPrecision;
  double t = start;
  double reached = 0;
  double previous = kIwHuge;
  for (int round = 1; round <= kMostRounds; ++round) {
    const auto sample = EvaluateSample(t);
    if (!sample) return {sample.status};
    // Length grows with the speed, so the missing length over the speed is the Newton step. The
    // lower limit keeps the division finite where the speed is 0.
    const double step = (signedLength - reached) / std::max(sample->derivative.Length(), kIwZero);
    if (std::abs(step) < leastStep) break;
    if (round > kPatientRounds && std::abs(step - previous) < leastStep) break;

    double taken = interval.Clamp(t + step) - t;
    // A step that turns back and is hardly shorter than the last one would swing between two
    // places without end. After 0.4 a step of -0.4 becomes -0.2.
    if (taken * previous < 0 && std::abs(taken) > kShrinkingStep * std::abs(previous)) taken /= 2;
    t = interval.Clamp(t + taken);
    // Measured from start in each round, not added up from the steps, so errors don't gather.
    // GetLength wants a rising interval, and copysign then puts back the direction.
    const auto length = GetLength({std::min(start, t), std::max(start, t)}, tolerance);
    if (!length) return {length.status};
    reached = std::copysign(*length, t - start);
    if (std::abs(signedLength - reached) < tolerance) break;
    previous = taken;
  }
  // Running out of rounds is no error. If the curve is shorter than the wanted length, t rests at
  // the end of the natural interval, and that end is returned.
  return {kSuccess, t};
}

// Looks for the parameter whose straight distance from start is the chord. Each round divides the
// missing distance by the speed, which is exact on an evenly run line and has to be repeated on a
// bend. When an evaluation fails, the returned parameter is start.
IwResult<IwChordStep> IwCurve::StepByChordLength(IwExtent1d interval, double start, IwTravel travel,
                                                 double chord, double relativeTolerance) const {
  if (std::abs(chord) < kIwZero) return {kSuccess, {start}};
  const auto from = EvaluateSample(start);
  if (!from) return {from.status, {start}};
  const double sense = travel == IwTravel::kForward ? 1 : -1;
  double t = start + sense * chord / from->derivative.Length();
  int clamped = 0;
  for (int round = 0; round < kMostChordRounds; ++round) {
    // Three steps beyond the interval are brought back to its end and tried again; the fourth
    // gives up, with the flag set and t left outside.
    if (!interval.Contains(t) && ++clamped > kMostClampedSteps) return {kError, {t, true}};
    t = interval.Clamp(t);
    const auto sample = EvaluateSample(t);
    if (!sample) return {sample.status, {start}};
    const double reached = sample->point.DistanceTo(from->point);
    // The tolerance is a share of the chord: with chord 2 and 0.01, distances between 1.98 and
    // 2.02 are accepted.
    if (std::abs(reached / chord - 1) < relativeTolerance) return {kSuccess, {t}};
    t += sense * (chord - reached) / sample->derivative.Length();
  }
  return {kError, {t}};
}

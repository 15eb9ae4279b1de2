// Any curve as a cubic B-spline, and the offset of a B-spline curve as another.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/HermiteSpans.h"
#include "sources/tslib/curves/IwOffsetCurve.h"

using enum IwStatus;

namespace {

// Compared with squared lengths, so it amounts to a speed of about 3e-10.
constexpr double kNoTangent = 1e-19;       // a squared speed
constexpr double kFirstLookInside = 1e-4;  // of the stretch, for a tangent that an end lacks
constexpr size_t kUsualSpans = 8;          // in a stretch; room is made for so many
constexpr std::uint32_t kArcSamples = 11;
constexpr double kArcShare = 0.01;  // of the offset's tolerance, for taking the basis as an arc

// At one end of a stretch, seen from inside.
IwResult<IwSampleAt> SampleAtBreak(const IwCurve& curve, double t, double otherEnd) {
  // Derivatives can differ on the two sides of a break, so the side facing the other end is taken.
  // The same function thereby serves both ends of a stretch.
  auto sample = curve.EvaluateSample(t, t <= otherEnd ? IwSide::kFromRight : IwSide::kFromLeft);
  // The step inward doubles from 0.0001 to 0.4096 of the stretch, at most 13 tries, until the
  // curve is found moving.
  for (double inside = kFirstLookInside;
       sample && inside <= 0.5 && sample->derivative.LengthSquared() < kNoTangent; inside *= 2) {
    const auto further = curve.EvaluateSample(t + inside * (otherEnd - t));
    // Only the derivative comes from further in; the position remains that of the end.
    sample = {further.status, {sample->point, further->derivative}};
  }
  return {sample.status, {t, *sample}};
}

// Builds up the spans stretch by stretch. The stack holds samples ahead of the current start, the
// nearest on top, and is empty again after each stretch that succeeds. Tolerance and deviation
// stay squared, which spares the roots until the end.
struct Approximator {
  const IwCurve& curve;
  double squaredTolerance = 0;
  IwHermiteSpans spans{};
  IwSampleStack waiting{};
  double squaredDeviation = 0;

  IwStatus AddStretch(IwExtent1d stretch) {
    auto start = SampleAtBreak(curve, stretch.min, stretch.max);
    const auto end = SampleAtBreak(curve, stretch.max, stretch.min);
    if (!start || !end) return start ? end.status : start.status;
    IwStretch ahead{stretch.GetLength()};
    // From the second stretch on, the start is set onto the last point already written, so the
    // result has no gap. The size of the jump goes along to the check of the spans.
    if (!spans.points.empty()) {
      // At a slight kink of its basis an offset jumps a little.
      ahead.jump = start->sample.point.DistanceTo(spans.points.back());
      start.value.sample.point = spans.points.back();
    }
    // The far end goes in first and so lies at the bottom; the loop is finished once it has been
    // taken off.
    IwPushSample(*end, waiting);
    return AddSpansFrom(*start, ahead);
  }

  // Halves the way to the next waiting sample until one span covers it.
  IwStatus AddSpansFrom(IwSampleAt start, const IwStretch& stretch) {
    while (const auto end = IwPeekSample(waiting)) {
      const auto fit = IwCheckHermiteSpan(curve, start, *end, stretch, squaredTolerance);
      if (!fit) return fit.status;
      if (!fit->acceptable) {
        // From 0 to 8, a poor fit pushes 4, and another pushes 2. Once 0 to 2 fits, the next try
        // is 2 to 4, then 4 to 8, so each middle is evaluated only once.
        const double t = (start.t + end->t) / 2;
        const auto middle = curve.EvaluateSample(t);
        if (!middle) return middle.status;
        IwPushSample({t, *middle}, waiting);
        continue;
      }
      squaredDeviation = std::max(squaredDeviation, fit->squaredDeviation);
      // The sample is still on the stack here. It is popped only after its span is written, and
      // then becomes the next start.
      if (const IwStatus s = IwAppendHermiteSpan(start, *end, spans); IwFailed(s)) return s;
      start = *IwPopSample(waiting);
    }
    return kSuccess;
  }
};

IwResult<IwBSplinePtr> OverInterval(IwResult<IwBSplinePtr> curve, IwExtent1d interval) {
  if (!curve) return curve;
  if (const IwStatus s = curve.value->Reparametrize(interval); IwFailed(s)) return {s};
  return curve;
}

IwResult<IwBSplinePtr> ConcentricArc(IwContext* context, IwArc arc, double growth,
                                     IwExtent1d interval, double tolerance) {
  const auto [centre, x, y] = arc.placement.GetAxes();
  arc.radius += growth;
  // Shrinking by more than the radius carries each point through the centre to the far side.
  // Radius 2 with growth -5 becomes radius 3 with x and y reversed, which keeps the normal and the
  // sense of turning.
  if (arc.radius < 0) {
    arc.radius = -arc.radius;
    arc.placement.Set(centre, -x, -y);
  }
  // An arc shrunk to nearly nothing is replaced by a curve that stays at the centre.
  if (arc.radius < tolerance) return IwBSplineCurve::CreateDegenerate(context, 3, centre);
  return OverInterval(IwBSplineCurve::CreateArc(context, 3, arc), interval);
}

}  // namespace

IwResult<IwApproximation> IwCurve::ApproximateByBSpline(IwContext* context,
                                                        std::span<const double> breaks,
                                                        double tolerance, IwArcs arcs) const {
  // One stretch needs two breaks, and the stretches must follow each other in rising order because
  // each joins onto the last.
  if (breaks.size() < 2 || !std::ranges::is_sorted(breaks)) return {kError};
  // A curve that is a single point has no tangents to fit, so it is dealt with before any
  // sampling.
  if (IsDegenerate(kIwZero)) {
    const auto point = EvaluatePoint(breaks.front());
    if (!point) return {point.status};
    auto curve = OverInterval(IwBSplineCurve::CreateDegenerate(context, GetDimension(), *point),
                              {breaks.front(), breaks.back()});
    return {curve.status, {std::move(curve.value)}};
  }
  Approximator approximator{*this, tolerance * tolerance};
  approximator.spans.parameters.reserve(kUsualSpans * breaks.size());
  // Three points for each span, as a cubic shares its end pole with the next one.
  approximator.spans.points.reserve(3 * kUsualSpans * breaks.size());
  for (size_t i = 1; i < breaks.size(); ++i) {
    // Each stretch is sampled from its own inside, so a break is the place where the derivative
    // may jump.
    const IwStatus status = approximator.AddStretch({breaks[i - 1], breaks[i]});
    if (IwFailed(status)) return {status};
  }
  auto curve =
      IwBuildCurveFromHermiteSpans(context, tolerance, std::move(approximator.spans), arcs);
  return {curve.status, {std::move(curve.value), std::sqrt(approximator.squaredDeviation)}};
}

IwResult<IwBSplinePtr> IwCurve::CreatePolynomialBSpline(IwContext* context,
                                                        double tolerance) const {
  const auto* spline = dynamic_cast<const IwBSplineCurve*>(this);
  // Already a polynomial B-spline, so a copy is exact and the tolerance plays no part.
  if (spline && !IsRational()) return {kSuccess, IwNew<IwBSplineCurve>(context, *spline)};
  auto result = ApproximateByBSpline(context, IwBreaksIn(*this, GetNaturalInterval()), tolerance,
                                     IwArcs::kAsCubics);
  return {result.status, std::move(result.value.curve)};
}

IwResult<IwBSplinePtr> IwApproximateOffsetCurve(const IwBSplineCurve& basis, IwContext* context,
                                                double tolerance, const IwVector3d& reference,
                                                double distance) {
  if (reference.IsZero()) return {kDegenerate};
  const auto continuity = basis.GetContinuityAtKnots();
  if (!continuity) return {continuity.status};
  // At a corner the tangent jumps, and the two sides of an offset would come apart.
  if (continuity->lowest <= IwContinuityType::kG0) return {kDegenerate};

  const IwExtent1d interval = basis.GetNaturalInterval();
  // The arc test gets only a hundredth of the tolerance, so that nearly all of it is left for the
  // offset.
  if (const auto arc = basis.IsCircularArc(kArcSamples, kArcShare * tolerance)) {
    // The reference vector gives the side of the offset. Along the arc's normal the radius grows
    // by the distance, against it the radius shrinks; at any other angle the offset is no
    // concentric arc and goes the general way.
    const double tilt = *arc->placement.GetZAxis().AngleBetween(reference);
    if (tilt < kIwZeroAngle) return ConcentricArc(context, *arc, distance, interval, tolerance);
    if (tilt > kIwPi - kIwZeroAngle)
      return ConcentricArc(context, *arc, -distance, interval, tolerance);
  }
  // Only a helper for sampling: it lives on the stack, has no context, and is gone when the call
  // ends.
  const IwOffsetCurve offset(nullptr, 3, basis, interval, reference, distance);
  return IwApproximateCurveAtBreaks(offset, context, tolerance);
}

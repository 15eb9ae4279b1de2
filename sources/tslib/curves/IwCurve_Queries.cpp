// Questions that any curve answers through its samples and the solvers.
#include "sources/tslib/curves/CurveParameters.h"
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr double kBoxHeight = 0.01;  // of the length: the chord height of the polyline in a box
constexpr double kBoxDegrees = 20;
constexpr double kBoxMargin = 4;  // chord heights

constexpr size_t kDeviationSamples = 22;  // and one for each knot, unless the caller says
constexpr double kInsideEnd = 0.001;      // an end without a foot is tried again so far inside
constexpr double kDeviationTolerance = 1e-6;

size_t BreakCount(const IwCurve& curve) {
  return curve.IsKindOf(IwType::kBSplineCurve) ? curve.GetKnotsAndMultiplicities().values.size()
                                               : 0;
}

// At degree 1, four knots leave 4 - 1 - 1 = 2 poles, hence a single straight piece.
bool IsSegment(const IwCurve& curve) { return curve.GetDegree() == 1 && curve.GetKnotCount() == 4; }

// The largest distance of another curve's samples from a curve.
struct DeviationSearch {
  const IwCurve& curve;
  IwExtent1d interval;
  const IwCurve& other;
  double otherStart;
  double otherEnd;
  std::optional<double> bound;
  double largest = 0;
  IwParameterPair where{};

  // otherStart may be the larger one, and the other curve is then run backwards: from 10 to 4, a
  // fraction of 0.25 gives 8.5.
  double OtherAt(double fraction) const { return otherStart + fraction * (otherEnd - otherStart); }

  // Of equal distances the first keeps its place. Nothing is noted for distance 0, so where holds
  // its initial value as long as the curves coincide.
  void Note(double distance, IwParameterPair at) {
    if (distance <= largest) return;
    largest = distance;
    where = at;
  }

  IwLocalSolution SolveNear(IwSolveMode mode, double t, double start) const {
    const auto point = other.EvaluatePoint(t);
    if (!point) return {point.status};
    return curve.LocalPointSolve(interval, *point, {.mode = mode, .secondValue = bound}, start);
  }

  // False for a foot at which the curves run against each other: it lies on another branch.
  IwResult<bool> NoteFoot(IwParameterPair at) {
    const auto foot = curve.EvaluateSample(at.s);
    const auto sample = other.EvaluateSample(at.t);
    if (!foot || !sample) return {foot ? sample.status : foot.status};
    const double distance = foot->point.DistanceTo(sample->point);
    const double sense = otherStart > otherEnd ? -1 : 1;
    // The direction matters just for a foot that would raise the maximum; a nearer one can't
    // change the result and passes unchecked. The sense turns the other tangent round when that
    // curve is run backwards. The empty result is a success that holds false, which sends
    // NoteSample on to NoteNearest.
    if (distance > largest && sense * foot->derivative.Dot(sample->derivative) < 0) return {};
    Note(distance, at);
    return {kSuccess, true};
  }

  // Notes the nearest point where no usable foot was found. A curve without a cache is searched
  // locally from start, the others over the whole interval.
  IwStatus NoteNearest(double t, double start) {
    const auto* spline = dynamic_cast<const IwBSplineCurve*>(&curve);
    if (!spline || spline->IsBorrowed() || !curve.GetContext()) {  // it has no cache to search
      const auto nearest = SolveNear(IwSolveMode::kMinimum, t, start);
      if (*nearest) Note((*nearest)->start.value, {(*nearest)->start.parameters[0], t});
      return nearest.status;
    }
    const auto nearest = curve.GlobalPointSolve(
        interval, *other.EvaluatePoint(t), {IwSolveMode::kMinimum, kDeviationTolerance, bound});
    if (!nearest) return nearest.status;
    if (!nearest->empty()) {
      Note((*nearest)[0].start.value, {(*nearest)[0].start.parameters[0], t});
    } else if (bound) {
      // No point was found within the bound, so the distance is larger by an unknown amount. Twice
      // the bound stands in for it, 0.2 for a bound of 0.1, which makes GetMaxDeviation stop. The
      // place isn't updated.
      largest = 2 * *bound;
    }
    return kSuccess;
  }

  // Pairs the curves by equal fractions of their intervals. The foot of the normal near that pair
  // is tried first, then the nearest point.
  IwStatus NoteSample(double fraction) {
    const double start = interval.Evaluate(fraction);
    double t = OtherAt(fraction);
    auto foot = SolveNear(IwSolveMode::kStationary, t, start);
    // At an end the foot may fall just outside the curve, so a point 0.1% further in is tried:
    // with the other curve running from 0 to 50, fraction 1 moves from 50 to 49.95. NoteNearest
    // then uses the moved point as well.
    if (foot && !*foot && (fraction == 0 || fraction == 1)) {
      t = OtherAt(fraction == 0 ? kInsideEnd : 1 - kInsideEnd);
      foot = SolveNear(IwSolveMode::kStationary, t, start);
    }
    if (!foot) return foot.status;
    if (*foot) {
      const auto noted = NoteFoot({(*foot)->start.parameters[0], t});
      // Returns on failure and on a noted foot alike; a foot on another branch falls through.
      if (!noted || *noted) return noted.status;
    }
    return NoteNearest(t, start);
  }

  // From the worst sample to the common normal beside it.
  IwStatus Refine() {
    // A deviation within rounding means that the curves coincide, and there is no direction for a
    // common normal.
    if (largest <= IwZeroAt(*curve.EvaluatePoint(where.s))) return kSuccess;
    const auto normal = curve.LocalCurveSolve(
        interval, other, {std::min(otherStart, otherEnd), std::max(otherStart, otherEnd)},
        {IwSolveMode::kStationary, kDeviationTolerance}, where);
    // Note takes the normal's distance if it is larger, so refining can't lower the maximum that
    // the samples found.
    if (normal && *normal) {
      const IwParameterPair at{(*normal)->start.parameters[0], (*normal)->start.parameters[1]};
      Note(curve.EvaluatePoint(at.s)->DistanceTo(*other.EvaluatePoint(at.t)), at);
    }
    return normal.status;
  }
};

// With a start the search is local and yields one place at most, whose distance isn't limited
// here; the caller has to compare it with the tolerance. Without a start the whole interval is
// searched.
IwSolutions NearestPlaces(const IwCurve& curve, IwExtent1d interval, const IwVector3d& point,
                          double tolerance, std::optional<double> start) {
  if (!start)
    return curve.GlobalPointSolve(interval, point, {IwSolveMode::kMinimum, tolerance, tolerance});
  const auto nearest = curve.LocalPointSolve(interval, point, {IwSolveMode::kMinimum}, *start);
  IwSolutions places{nearest.status};
  if (*nearest) places.value.Add(**nearest);
  return places;
}

}  // namespace

IwResult<IwCurveBoxes> IwCurve::CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const {
  // The polyline can cut inside the curve, so the boxes are widened by more than its chord height.
  // A length of 100 gives a height of 1 and a margin of 4 on each side. The boxes are therefore
  // roomy, not tight.
  const double height = kBoxHeight * ApproximateLength(interval);
  const auto polyline = Tessellate(interval, {height, kBoxDegrees});
  if (!polyline) return {polyline.status};
  IwCurveBoxes boxes = IwBoxesOfPoints(polyline->points, IwBulgeOf(polyline->points), kinds);

  const double margin = kBoxMargin * height;
  if (kinds != IwBoxKinds::kOriented) boxes.aligned = boxes.aligned.Widened(margin);
  if (kinds != IwBoxKinds::kAligned) {
    IwPseudoBox::Intervals intervals = boxes.oriented.GetIntervals();
    for (IwExtent1d& i : intervals) i = {i.min - margin, i.max + margin};
    boxes.oriented.SetIntervals(intervals);
  }
  return {kSuccess, boxes};
}

IwResult<double> IwCurve::GetMaxDeviation(IwExtent1d interval, const IwCurve& other,
                                          double otherStart, double otherEnd, std::uint32_t samples,
                                          std::optional<double> bound) const {
  // One sample would leave no step to divide the interval by. Between two segments run evenly the
  // distance is greatest at an end, so two samples are enough, and as samples is then no longer 0
  // the refinement is skipped too.
  if (samples == 1 || (IsSegment(*this) && IsSegment(other))) samples = 2;
  // Knots add samples, so that curves with many pieces are looked at more closely: 2 and 5
  // distinct knots give 22 + 2 + 5 = 29.
  const size_t count =
      samples > 0 ? samples : kDeviationSamples + BreakCount(*this) + BreakCount(other);

  DeviationSearch search{*this, interval, other, otherStart, otherEnd, bound};
  for (size_t i = 0; i < count; ++i) {
    const IwStatus status = search.NoteSample(IwStepParameter({0, 1}, i, count - 1));
    if (IwFailed(status)) return {status};
    // Past the bound the exact maximum no longer matters. The value returned here says that the
    // bound is exceeded, not by how much at most.
    if (bound && search.largest > *bound) return {kSuccess, search.largest};
  }
  const IwStatus status = samples == 0 ? search.Refine() : kSuccess;
  return {status, search.largest};
}

IwResult<std::optional<IwPointOnCurve>> IwCurve::FindPointParameter(
    IwExtent1d interval, const IwVector3d& point, double tolerance,
    std::optional<double> start) const {
  return FindPointParameterOriented(interval, point, std::nullopt, tolerance, start);
}

// Takes the first place that is nearer than the tolerance and, after snapping to an end, agrees
// with the direction. A place that disagrees is passed over for the next one, and if none is left
// the result is a success without a value.
IwResult<std::optional<IwPointOnCurve>> IwCurve::FindPointParameterOriented(
    IwExtent1d interval, const IwVector3d& point, const std::optional<IwVector3d>& direction,
    double tolerance, std::optional<double> start) const {
  const auto places = NearestPlaces(*this, interval, point, tolerance, start);
  if (!places) return {places.status};
  for (const IwSolution& place : *places) {
    if (place.start.value >= tolerance) continue;
    const auto snap =
        IwSnapParameterToEnd(*this, interval, direction, place.start.parameters[0], tolerance);
    if (!snap) return {snap.status};
    if (snap->agrees) return {kSuccess, IwPointOnCurve{snap->parameter, place.start.value}};
  }
  return {};
}

IwClosedForm IwCurve::AnalyticCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                             IwExtent1d otherInterval, double tolerance) const {
  // An empty return means that there is no closed form for this pair, which is not the same as a
  // success with no meetings.
  if (other.IsKindOf(IwType::kLine))
    return IntersectWithLine(interval, other, otherInterval, tolerance);
  if (!other.IsKindOf(IwType::kEllipse)) return {};
  return IntersectWithEllipse(interval, other, otherInterval, tolerance);
}

/*
 * Samples curves, snaps and splits their parameters, boxes lists of points, and builds or tests
 * solutions. The functions keep no state between calls. Both sampling functions step with
 * IwStepParameter, so that the last sample is exactly the interval's end and not a rounded
 * neighbour.
 */
#include "sources/tslib/curves/CurveSupport.h"

// Gives steps + 1 points, or the start alone for 0 steps.
IwResult<IwPolyline> IwSampleEvenly(const IwCurve& curve, IwExtent1d interval, size_t steps) {
  IwResult<IwPolyline> polyline;
  for (size_t i = 0; i <= steps; ++i) {
    const double t = IwStepParameter(interval, i, steps);
    const auto point = curve.EvaluatePoint(t);
    if (!point) return {point.status};
    polyline.value.parameters.push_back(t);
    polyline.value.points.push_back(*point);
  }
  return polyline;
}

double IwSnapToKnot(std::span<const double> knots, double t, double tolerance) {
  // Finds where the knots below t + tolerance stop; if there are none, t stays. With knots 0, 1, 2
  // and tolerance 0.1, 1.05 snaps to 1 and 1.5 is kept.
  const auto beyond =
      std::ranges::partition_point(knots, [&](double k) { return k - t < tolerance; });
  if (beyond == knots.begin()) return t;
  // Steps back to the first of several knots that are equal but for rounding.
  const double knot = *std::ranges::lower_bound(knots, beyond[-1] - kIwZero);
  return std::abs(knot - t) < tolerance ? knot : t;
}

std::vector<double> IwBreaksIn(const IwCurve& curve, IwExtent1d interval) {
  std::vector<double> breaks{interval.min};
  for (const double knot : curve.GetKnotsAndMultiplicities().values) {
    // Knots at the ends are left out, or the ends would stand twice and make empty spans.
    if (interval.min + kIwZero < knot && knot < interval.max - kIwZero) breaks.push_back(knot);
  }
  breaks.push_back(interval.max);
  return breaks;
}

std::vector<double> IwShapeSamples(const IwCurve& curve, IwExtent1d interval, std::uint32_t even) {
  std::vector<double> samples;
  // Both loops begin at 1, so the interval's start is no sample. An even count of 5 on a cubic
  // with two spans makes 4 + 2 * 6 = 16 samples, which don't rise from first to last.
  for (size_t i = 1; i < even; ++i) samples.push_back(IwStepParameter(interval, i, even - 1));
  const std::vector<double> breaks = IwBreaksIn(curve, interval);
  const size_t steps = 2 * static_cast<size_t>(curve.GetDegree());
  for (size_t span = 1; span < breaks.size(); ++span) {
    for (size_t i = 1; i <= steps; ++i) {
      samples.push_back(IwStepParameter({breaks[span - 1], breaks[span]}, i, steps));
    }
  }
  return samples;
}

IwCurveBoxes IwBoxesOfPoints(std::span<const IwVector3d> points,
                             const std::optional<IwVector3d>& hint, IwBoxKinds kinds) {
  IwCurveBoxes boxes;
  if (kinds != IwBoxKinds::kOriented) {
    for (const IwVector3d& point : points) boxes.aligned.AddPoint(point);
  }
  if (kinds == IwBoxKinds::kAligned) return boxes;

  // Needs at least one point, unlike the aligned box alone.
  const IwVector3d chord = points.back() - points.front();
  // A closed curve has no chord, so its box keeps the basis it was made with. The basis has to be
  // set before the points go in.
  if (chord.LengthSquared() >= kIwZero) {
    if (const auto frame = IwMakeOrthonormalFrame(chord, hint)) boxes.oriented.SetBasis(*frame);
  }
  for (const IwVector3d& point : points) boxes.oriented.AddPoint(point);
  return boxes;
}

std::optional<double> IwUniformScale(const IwVector3d& scale, IwSite site) {
  if (IwAreEqual(scale.x, scale.y) && IwAreEqual(scale.x, scale.z)) return scale.x;
  IwPrintStatus(IwStatus::kErrorWithMessage, site,
                "Unable to scale analytical curves non-uniformly\n");
  return std::nullopt;
}

std::optional<IwAxis2Placement> IwMotionOf(const IwTurn& turn) {
  const double angle = IwRadians(turn.degrees);
  if (std::abs(angle) <= kIwZero || turn.axis.direction.IsZero()) return std::nullopt;
  IwAxis2Placement motion;
  motion.RotateAboutAxis(angle, {turn.axis.point, *turn.axis.direction.Unitized()});
  return motion;
}

IwSolution IwSolutionOn(const IwCurve& curve, const IwPointOnCurve& place) {
  IwSolution solution;
  solution.parameterCount = 1;
  solution.start = {place.distance, {place.parameter}};
  solution.referenceCount = 1;
  solution.references[0] = &curve;
  return solution;
}

IwSolution IwSolutionOfPair(IwParameterPair parameters, double distance) {
  IwSolution solution;
  solution.parameterCount = 2;
  solution.start = {distance, {parameters.s, parameters.t}};
  return solution;
}

bool IwAnswersQuestion(double distance, const IwQuestion& question) {
  if (question.mode == IwSolveMode::kWithinTolerance) return distance <= question.tolerance;
  // Without a value any distance will do. With value 5 and tolerance 0.1, 5.05 passes and 5.2
  // doesn't.
  return !question.value || distance <= question.tolerance + *question.value;
}

/*
 * Finds the parameters at which a curve has a requested property, such as crossing a plane or
 * being nearest to an axis. The global way picks a search mode for the property and runs a solver
 * over the curve's cached tree, while the local way follows the property's function from a start.
 * Stretches above a plane are built from the global plane crossings.
 */
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCurvePropertyGS.h"

namespace {

constexpr double kAcceptedZero = 1e-6;  // of a property's function, where the search ends

IwSolveMode ModeFor(IwProperty property) {
  if (property == IwProperty::kLeastSignedAngle) return IwSolveMode::kPlaneSigned;
  if (property == IwProperty::kFarthestFromAxis) return IwSolveMode::kMaximum;
  const bool seeksLeast = IwIsRateProperty(property) || IwIsAngleProperty(property) ||
                          property == IwProperty::kNearestToAxis;
  return seeksLeast ? IwSolveMode::kMinimum : IwSolveMode::kZeros;
}

// The question is copied because its property is changed to the plane crossing, which also ends
// the recursion through GlobalPropertySolve.
IwSolutions RangesAbovePlane(const IwCurve& curve, IwExtent1d interval,
                             IwPropertyQuestion question) {
  question.property = IwProperty::kPlaneCrossing;
  IwSolutions crossings = curve.GlobalPropertySolve(interval, question);
  if (!crossings) return crossings;
  // The end of the interval closes the last stretch. For [0, 10] with crossings at 3 and 7, the
  // stretches are 0 to 3, 3 to 7 and 7 to 10. This needs the crossings in ascending order.
  crossings.value.Add(IwSolution::At(interval.max, 0));
  IwSolutions ranges;
  double start = interval.min;
  for (const IwSolution& crossing : *crossings) {
    const double end = crossing.start.parameters[0];
    const IwResult<IwVector3d> middle = curve.EvaluatePoint((start + end) / 2);
    if (!middle) return {middle.status};
    // No crossing lies within a stretch, so its middle speaks for all of it. The question must
    // carry a value, the constant term of the plane.
    if (question.reference.direction.Dot(*middle) + *question.value > question.tolerance) {
      ranges.value.Add(
          {.type = IwSolutionType::kRangeOfValues, .start = {0, {start}}, .end = {0, {end}}});
    }
    // A crossing may itself be a range, where the curve runs in the plane, and the next stretch
    // starts after it.
    start = crossing.Last().parameters[0];
  }
  return ranges;
}

}  // namespace

IwSolutions IwCurve::GlobalPropertySolve(IwExtent1d interval,
                                         const IwPropertyQuestion& question) const {
  if (question.property == IwProperty::kAbovePlane) {
    return RangesAbovePlane(*this, interval, question);
  }
  const IwCacheLock<IwCurveCache> cache = IwCurveCache::Of(*this);
  if (!cache) return {IwStatus::kNoObject};
  IwSolutions solutions;
  solutions.status = IwCurvePropertyGS(cache->GetTree(), interval, question)
                         .Solve({.mode = ModeFor(question.property),
                                 .tolerance = question.tolerance,
                                 .keepAll = true},
                                solutions.value);
  return solutions;
}

IwLocalSolution IwCurve::LocalPropertySolve(IwExtent1d interval, const IwPropertyQuestion& question,
                                            double start) const {
  const IwProperty property = question.property;
  IwCurvePropertyEFO function(*this,
                              {property, kIwZeroSquared, question.value, question.reference});
  const IwLocalSolve1d solver{
      .function = function,
      .interval = interval,
      .periodic = IsClosedSmooth(interval),
      .mode = IwIsRateProperty(property) ? IwSearch1d::kZeroOrMinimum : IwSearch1d::kZero,
      .functionTolerance = kIwZeroSquared};
  const IwResult<IwLocalSolve1d::Outcome> outcome = solver.Solve(start, kAcceptedZero);
  if (!outcome) return {IwStatus::kError};
  // A rate property may settle at a least value that isn't zero, so only the others need an
  // accepted zero.
  if (!outcome->accepted && !IwIsRateProperty(property)) return {};
  if (!IwIsAngleProperty(property) && !IwIsAxisDistanceProperty(property)) {
    return {.value = IwSolution::At(outcome->t, outcome->value)};
  }
  // For angles and axis distances the function's value isn't the wanted measure, which is taken
  // from the point instead.
  const IwResult<IwVector3d> point = EvaluatePoint(outcome->t);
  if (!point) return {point.status};
  const std::optional<double> measure = IwMeasureAboutAxis(question, *point);
  if (!measure) return {};
  return {.value = IwSolution::At(outcome->t, *measure)};
}

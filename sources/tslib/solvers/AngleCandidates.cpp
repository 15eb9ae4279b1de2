/*
 * Collects the lines between two curves that may make the least angle about a reference axis. Such
 * a line either passes through a corner of one curve, an end or a sharp joint, or touches both
 * curves as seen along the axis. The collector searches the corners of a, then those of b, then
 * the touching lines, and hands each line to the recorder with its angle as the value. The first
 * error ends the search.
 */
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCCGlobalSolver.h"

namespace {

struct Collector {
  IwGlobalSolver& recorder;
  const IwCurvePart& a;
  const IwCurvePart& b;
  const IwQuestion& question;

  void Add(IwParameterPair at, double angle) const {
    IwSolution candidate = IwSolution::At(at, angle);
    candidate.referenceCount = 2;
    recorder.AddSolution(candidate, IwSolutionOrder::kByValueThenParameters);
  }

  // Seen from a corner of b, the lines run backwards; against the opposite side their angles are
  // the same.
  IwStatus AddLinesFromCorners(const IwCurvePart& cornered, const IwCurveCache& cache) const {
    // The curves are told apart by address, so pass the collector's own a or b here; a copy of a
    // would be taken for b, with the side reversed and the parameters swapped.
    const bool isFirst = &cornered == &a;
    const IwCurvePart& other = isFirst ? b : a;
    IwPropertyQuestion least{
        IwProperty::kLeastSignedAngle, question.tolerance, {}, *question.reference};
    if (!isFirst) least.reference.side = -least.reference.side;
    const std::vector<double> knots = cornered.curve.GetKnotsAndMultiplicities().values;
    const std::span<const IwContinuityType> joints = cache.GetKnotContinuity();
    std::vector<double> corners{cornered.interval.min, cornered.interval.max};
    for (size_t i = 0; i < std::min(knots.size(), joints.size()); ++i) {
      // The interval's ends are in the list already, so knots there are left out. For an interval
      // from 0 to 2 and knots 0, 1, 2 with a sharp joint at 1, the corners are 0, 2 and 1.
      if (joints[i] <= IwContinuityType::kG0 &&
          IwIsStrictlyBetween(cornered.interval.min, knots[i], cornered.interval.max)) {
        corners.push_back(knots[i]);
      }
    }
    for (double corner : corners) {
      const IwResult<IwVector3d> point = cornered.curve.EvaluatePoint(corner);
      if (!point) return point.status;
      // Only the point changes from corner to corner; direction, side and tolerance stay.
      least.reference.point = *point;
      const IwSolutions lines = other.curve.GlobalPropertySolve(other.interval, least);
      if (!lines) return lines.status;
      for (const IwSolution& line : *lines) {
        const double t = line.start.parameters[0];
        // The pair has a's parameter first, whichever curve the corner is on.
        Add(isFirst ? IwParameterPair{corner, t} : IwParameterPair{t, corner}, line.start.value);
      }
    }
    return IwStatus::kSuccess;
  }

  IwStatus AddTouchingLines() const {
    const IwReference& axis = *question.reference;
    // All lines are kept, because their angles become known only in the loop below.
    const IwSolutions lines = a.curve.GlobalCurveSolve(a.interval, b.curve, b.interval,
                                                       {.mode = IwSolveMode::kProjectedStationary,
                                                        .tolerance = question.tolerance,
                                                        .reference = axis,
                                                        .keepAll = true});
    if (!lines) return lines.status;
    for (const IwSolution& line : *lines) {
      const IwParameterPair at = line.start.Pair();
      const IwResult<IwVector3d> from = a.curve.EvaluatePoint(at.s);
      const IwResult<IwVector3d> to = b.curve.EvaluatePoint(at.t);
      if (!from || !to) return from ? to.status : from.status;
      const IwVector3d way = IwAcrossAxis(*to - *from, axis.direction);
      // Points that lie above one another along the axis span no direction, and making a zero
      // vector unit would divide by zero.
      if (way.IsZero()) continue;
      const IwResult<double> angle = IwSignedAngle(axis.direction, axis.side, IwUnit(way));
      if (!angle) return angle.status;
      Add(at, *angle);
    }
    return IwStatus::kSuccess;
  }
};

}  // namespace

IwSolutions IwCollectAngleCandidates(IwGlobalSolver& recorder, const IwCurvePart& a,
                                     const IwCurvePart& b, const IwQuestion& question) {
  // Both locks are held to the end, since the joints are read as a span that the cache lends.
  const IwCacheLock<IwCurveCache> first = IwCurveCache::Of(a.curve);
  const IwCacheLock<IwCurveCache> second = IwCurveCache::Of(b.curve);
  // The collector dereferences the reference without a test, so a question without one must stop
  // here.
  if (!first || !second || !question.reference) return {IwStatus::kNoObject};
  IwSolutions found;
  // The recorder must know the mode and the list to fill before the first candidate is added.
  recorder.Prepare({.mode = IwSolveMode::kLeastAngle,
                    .tolerance = question.tolerance,
                    .keepAll = question.keepAll},
                   found.value);
  const Collector collector{recorder, a, b, question};
  found.status = collector.AddLinesFromCorners(a, *first);
  if (found) found.status = collector.AddLinesFromCorners(b, *second);
  if (found) found.status = collector.AddTouchingLines();
  return found;
}

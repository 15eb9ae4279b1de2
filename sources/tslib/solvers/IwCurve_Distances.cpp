/*
 * Solves for distances, contacts and projected crossings between a curve and a point or a second
 * curve. The global methods of IwCurve try closed forms where they apply and otherwise hand the
 * cached trees to a global solver. The local methods refine a single start, choosing by mode among
 * the helpers above them, which pass curves about with their intervals as IwCurvePart and
 * CurvePair. Throughout, a failed status is kept apart from a good status with no solution, which
 * means that nothing was found from there.
 */
#include "sources/tslib/curves/IwOffsetCurve.h"
#include "sources/tslib/curves/IwProjectedCurve.h"
#include "sources/tslib/geometry/SegmentIntersections.h"
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCCGlobalSolver.h"
#include "sources/tslib/solvers/IwCCIGlobalSolver.h"
#include "sources/tslib/solvers/IwCPGlobalSolver.h"

namespace {

using enum IwSolveMode;

constexpr double kResidualAtStart = 1e-13;  // a start below it needs no step
constexpr double kAcceptedFoot = 1e-8;      // tangent times gap, where the search ends
constexpr double kUsualCoordinate = 100;    // beyond it, rounding leaves more of that product
constexpr double kFirstSquare = 0.1;        // from which the squared differences start
constexpr double kTouching = 1e-6;          // of a height over a plane, and of a slope
constexpr double kAlongDirectionDegrees = 1;
constexpr std::uint32_t kStepsToDistance = 300;
constexpr std::uint32_t kMostClampedSteps = 8;

// A point and a curve.

IwLocalSolution DistanceAt(const IwCurve& curve, double t, const IwVector3d& point) {
  const IwResult<IwVector3d> onCurve = curve.EvaluatePoint(t);
  if (!onCurve) return {onCurve.status};
  return {.value = IwSolution::At(t, onCurve->DistanceTo(point))};
}

IwLocalSolution HitOfLine(const IwCurvePart& part, const IwLine3d& line, double radius,
                          double start) {
  // The line serves as an axis: the point of the curve nearest to it is found first and then
  // tested against the radius.
  IwLocalSolution found = part.curve.LocalPropertySolve(
      part.interval,
      {.property = IwProperty::kNearestToAxis, .reference = {line.direction, line.point}}, start);
  if (!found || !*found) return found;
  const IwResult<IwVector3d> point = part.curve.EvaluatePoint((*found)->start.parameters[0]);
  if (!point) return {point.status};
  const IwResult<double> along = IwLineParameterOfPoint(line, *point);
  // A point exactly at the radius is a miss. A miss returns the good status of along without a
  // solution, so callers can tell it from a failure.
  if (!along || line.At(*along).DistanceTo(*point) >= radius) return {along.status};
  // From here the value is the position along the line, no longer the distance from it.
  found.value->start.value = *along;
  return found;
}

IwLocalSolution PointAtDistance(const IwCurvePart& part, const IwVector3d& point,
                                double squaredDistance, double start) {
  IwCPDistAtENFO functions(part.curve, point, squaredDistance);
  const IwLocalSolveNd solver{.functions = functions,
                              .residualTolerance = kResidualAtStart,
                              .domain = {std::span(&part.interval, 1)}};
  // The unknowns are the curve parameter and three squared differences, one for each coordinate.
  // The domain holds an interval for the parameter alone, and only x[0] is used afterwards.
  std::array x{start, kFirstSquare, kFirstSquare, kFirstSquare};
  if (!solver.Solve(x, IwZeroBeside(squaredDistance)).Converged()) return {};
  // The distance is measured on the curve at the parameter reached, not copied from the one asked
  // for.
  return DistanceAt(part.curve, x[0], point);
}

// Finds the foot of a perpendicular from the point. Where the search stops at an end of the
// interval, that end is taken too, except for kStationary, which wants a true foot.
IwLocalSolution FootOrEnd(const IwCurvePart& part, const IwVector3d& point, IwSolveMode mode,
                          double start) {
  IwFindPCExtremaEFO function(part.curve, point, kIwZeroSquared, mode);
  const IwLocalSolve1d solver{
      .function = function, .interval = part.interval, .functionTolerance = kIwZero};
  // Up to a coordinate of 100 the accepted product stays at 1e-8; at 5000 the factor is 50 and
  // 5e-7 is accepted. Without this, points far from the origin could fail through rounding alone.
  const double rounding = std::max(1.0, point.LargestCoordinate() / kUsualCoordinate);
  const IwResult<IwLocalSolve1d::Outcome> outcome = solver.Solve(start, kAcceptedFoot * rounding);
  const bool endCounts = outcome->ending == IwSolveEnding::kAtBoundary && mode != kStationary;
  if (!outcome || !(outcome->accepted || endCounts)) return {};
  return DistanceAt(part.curve, outcome->t, point);
}

// The analytic copy may be a little off, so the curve itself has the last word.
void PolishOn(const IwCurvePart& part, const IwVector3d& point, IwSolveMode mode,
              IwSolution& solution) {
  const IwLocalSolution polished = FootOrEnd(part, point, mode, solution.start.parameters[0]);
  // Only a strictly nearer result replaces the solution, so a polish that fails or strays to a
  // worse place does no harm.
  if (polished && *polished && (*polished)->start.value < solution.start.value) {
    solution = **polished;
  }
}

// Two curves.

struct CurvePair {
  IwCurvePart a;
  IwCurvePart b;

  IwResult<std::array<IwCurveSample, 2>> SamplesAt(IwParameterPair at) const {
    const IwResult<IwCurveSample> p = a.curve.EvaluateSample(at.s);
    const IwResult<IwCurveSample> q = b.curve.EvaluateSample(at.t);
    return {p ? q.status : p.status, {*p, *q}};
  }
  IwResult<IwSegment> WayAt(IwParameterPair at) const {
    const IwResult<IwVector3d> p = a.curve.EvaluatePoint(at.s);
    const IwResult<IwVector3d> q = b.curve.EvaluatePoint(at.t);
    return {p ? q.status : p.status, {*p, *q}};
  }
  IwLocalSolution Intersect(double tolerance, IwParameterPair start) const {
    return a.curve.LocalCurveIntersect(a.interval, b.curve, b.interval, tolerance, start);
  }
};

// The centre is where the offsets towards each other cross.
IwLocalSolution TangentCircle(const CurvePair& pair, double radius, double tolerance,
                              IwParameterPair start) {
  // The tangents at the start fix both the plane of the circle and the side each curve is offset
  // to, so another start can lead to another circle. Parallel tangents span no plane and give no
  // solution.
  const auto samples = pair.SamplesAt(start);
  if (!samples) return {samples.status};
  const auto& [p, q] = *samples;
  const IwVector3d across = p.derivative.CrossProduct(q.derivative);
  if (across.IsZero()) return {};
  const IwVector3d normal = IwUnit(across);
  const auto offset = [&](const IwCurvePart& part, const IwCurveSample& from,
                          const IwVector3d& to) {
    // With the tangent along x, the normal along z and the other point towards y, the triple
    // product is -1, so that point lies left and the offset is -radius.
    const bool liesLeft = IwTripleProduct(to - from.point, from.derivative, normal) < 0;
    return IwOffsetCurve(nullptr, 3, part.curve, part.interval, normal,
                         liesLeft ? -radius : radius);
  };
  const IwOffsetCurve first = offset(pair.a, p, q.point);
  const IwOffsetCurve second = offset(pair.b, q, p.point);
  // Each offset keeps the interval of its curve, so the start serves for the offsets and the
  // parameters found serve as those of the touching points.
  const CurvePair offsets{{first, pair.a.interval}, {second, pair.b.interval}};
  IwLocalSolution found = offsets.Intersect(tolerance, start);
  if (!found || !*found) return found;
  const IwResult<IwSegment> gap = offsets.WayAt((*found)->start.Pair());
  if (!gap) return {gap.status};
  for (size_t axis = 0; axis < 3; ++axis) {
    // Parameters 0 and 1 are the touching points, and 2 to 4 take the centre. The offsets meet
    // only to within the tolerance, so the centre is put halfway across the gap left between them.
    found.value->start.parameters[2 + axis] = gap->At(0.5)[axis];
  }
  found.value->parameterCount = 5;
  return found;
}

IwResult<double> ValueAt(const CurvePair& pair, const IwQuestion& question, IwParameterPair at) {
  const IwResult<IwSegment> way = pair.WayAt(at);
  if (!way) return {way.status};
  // This relies on the order of the enumerators: a mode placed between these two would also be
  // measured as a signed distance. These modes and kRotationAngle need question.reference, which
  // is dereferenced unchecked.
  if (question.mode >= kPlaneSigned && question.mode <= kLineFarthest) {
    return IwSignedDistanceToLine(pair.b.curve, at.t, way->start, *question.reference,
                                  IwMeasureFrom::kPoint, question.mode);
  }
  if (question.mode == kRotationAngle) {
    return {.value = IwAngleAboutApex(way->start, way->end, *question.reference)};
  }
  return {.value = way->start.DistanceTo(way->end)};
}

IwLocalSolution CommonNormal(const CurvePair& pair, const IwQuestion& question,
                             IwParameterPair start) {
  const IwSolveMode mode = question.mode;
  IwQuestion condition = question;
  // The functions get this tight tolerance in place of the caller's, which goes to the solver
  // below instead.
  condition.tolerance = kIwZeroSquared;
  IwFindCCNormalENFO functions(pair.a.curve, pair.b.curve, condition);
  const std::array intervals{pair.a.interval, pair.b.interval};
  IwLocalSolveNd solver{.functions = functions,
                        .residualTolerance = kResidualAtStart,
                        .domain = {intervals},
                        .clampRule = IwClampRule::kWithoutProgress,
                        .clampLimit = kMostClampedSteps};
  if (mode == kAtDistance) solver.iterationLimit = kStepsToDistance;
  std::array x{start.s, start.t};
  const IwLocalSolveNd::Outcome outcome = solver.Solve(x, question.tolerance);
  // For a nearest or farthest pair, the search may properly end at the edge of an interval, where
  // no common normal exists. The other modes must converge.
  const bool anyPairCounts =
      mode == kMinimum || mode == kMaximum || mode == kLineNearest || mode == kLineFarthest;
  if (!outcome.Converged() && !(anyPairCounts && outcome.ending == IwSolveEnding::kAtBoundary)) {
    return {};
  }
  const IwResult<double> value = ValueAt(pair, question, {x[0], x[1]});
  if (!value) return {value.status};
  return {.value = IwSolution::At({x[0], x[1]}, *value)};
}

// For curves that lie in one plane with the direction, whose shadows have no single crossing.
IwLocalSolution TouchInPlane(const CurvePair& pair, const IwVector3d& direction, double tolerance,
                             IwParameterPair start) {
  const auto samples = pair.SamplesAt(start);
  if (!samples) return {samples.status};
  const auto& [p, q] = *samples;
  // The first tangent and the direction span the plane. If they are parallel, no plane is defined
  // and there is no solution.
  const IwVector3d across = p.derivative.CrossProduct(direction);
  if (across.IsZero()) return {};
  const IwVector3d normal = IwUnit(across);
  // The height allowed over the plane grows with the coordinates: 1e-6 near the origin and 1e-3 at
  // a largest coordinate of 999.
  if (std::abs(normal.Dot(q.point - p.point)) > (q.point.LargestCoordinate() + 1) * kTouching ||
      normal.Dot(q.derivative) > kTouching) {
    return {};
  }
  const IwReference plane{.direction = normal, .side = direction};
  const IwLocalSolution found =
      CommonNormal(pair, {.mode = kPlaneSigned, .tolerance = tolerance, .reference = plane}, start);
  if (!found || !*found) return found;
  const IwResult<IwSegment> way = pair.WayAt((*found)->start.Pair());
  // Curves that already meet there leave a way without direction, which has no angle to compare.
  // That counts as nothing found.
  if (!way || way->Line().direction.IsZero()) return {way.status};
  const double degrees = IwDegrees(*way->Line().direction.AngleBetween(direction));
  // The way may run with or against the direction: 179.5 degrees is 0.5 off and passes, 88 does
  // not.
  return std::min(degrees, 180 - degrees) <= kAlongDirectionDegrees ? found : IwLocalSolution{};
}

IwLocalSolution TouchAlong(const CurvePair& pair, const IwVector3d& direction, double tolerance,
                           IwParameterPair start) {
  // Both curves are projected along the direction, so where the shadows cross, a move along the
  // direction takes one curve onto the other.
  const IwProjectedCurve first(nullptr, pair.a.curve, {{}, direction});
  const IwProjectedCurve second(nullptr, pair.b.curve, {{}, direction});
  const CurvePair shadows{{first, pair.a.interval}, {second, pair.b.interval}};
  // Shadows that run along each other meet everywhere; the curves touch where they are parallel.
  const IwLocalSolution inPlane = TouchInPlane(pair, direction, tolerance, start);
  IwLocalSolution found = shadows.Intersect(tolerance, start);
  // A failure of either search is passed on. If only the shadows have no crossing, the contact in
  // the plane is the answer.
  if (!found || !inPlane) return found ? inPlane : found;
  if (!*found) return inPlane;
  const IwResult<IwSegment> way = pair.WayAt((*found)->start.Pair());
  if (!way) return {way.status};
  const IwVector3d move = way->Line().direction;
  // The value is the signed length of the move: a way of length 3 that runs against the direction
  // gives -3.
  found.value->start.value = move.Dot(direction) < 0 ? -move.Length() : move.Length();
  // The smaller value wins, and a tie goes to the crossing of the shadows.
  return *inPlane && (*inPlane)->start.value < (*found)->start.value ? inPlane : found;
}

std::optional<IwSolution> ProjectedLinesMeet(const CurvePair& lines, const IwQuestion& question) {
  const IwExtent1d a = lines.a.interval;
  const IwExtent1d b = lines.b.interval;
  const IwResult<IwSegment> starts = lines.WayAt({a.min, b.min});
  const IwResult<IwSegment> ends = lines.WayAt({a.max, b.max});
  if (!starts || !ends) return std::nullopt;
  // WayAt leads from line a to line b, so the ends of a are the two start points and the ends of b
  // the two end points.
  const IwResult<IwClosePairs> pairs =
      IwPlanarSegmentIntersections({starts->start, ends->start}, {starts->end, ends->end},
                                   question.reference->direction, question.tolerance);
  if (!pairs || pairs->empty()) return std::nullopt;
  const auto solution = [&](const IwClosePair& at) {
    // The pairs hold fractions of the segments: on an interval from 2 to 6, a fraction of 0.25
    // becomes the parameter 3.
    return IwSolution::At({a.Evaluate(at.s), b.Evaluate(at.t)}, at.distance);
  };
  if (pairs->size() == 1) return solution((*pairs)[0]);
  // More than one pair means that the lines overlap, and the range runs from the least s to the
  // greatest. Its t may fall along the way if the lines run in opposite directions.
  const auto [first, last] = std::ranges::minmax(*pairs, {}, &IwClosePair::s);
  return IwSolution::Between(solution(first), solution(last));
}

// A missing analytic copy comes as null and counts as no line.
bool IsLine(const IwCurve* curve) { return curve && curve->IsKindOf(IwType::kLine); }

}  // namespace

IwSolutions IwCurve::GlobalPointSolve(IwExtent1d interval, const IwVector3d& point,
                                      const IwQuestion& question) const {
  const bool hasClosedForm = question.mode == kWithinTolerance || question.mode == kMinimum;
  if (hasClosedForm) {
    // A good status ends the search even if no solution was found; only a failed one leads on to
    // the cache.
    if (IwSolutions found = AnalyticPointSolve(interval, point, question)) return found;
  }
  // The lock has to last until the return, because the analytic copy and the tree used below come
  // from the cache.
  const IwCacheLock<IwCurveCache> cache = IwCurveCache::Of(*this);
  if (!cache) return {IwStatus::kNoObject};
  if (const IwCurve* analytic = hasClosedForm ? cache->GetAnalyticCopy() : nullptr) {
    if (IwSolutions found = analytic->AnalyticPointSolve(interval, point, question)) {
      // Only the first solution is polished, against this curve and not the copy. An empty result
      // has none to polish.
      if (!found->empty()) PolishOn({*this, interval}, point, question.mode, found.value[0]);
      return found;
    }
  }
  // The solver walks two trees, so the point is wrapped in one of its own.
  const IwTree pointTree(point, 0);
  IwSolutions found;
  found.status =
      IwCPGlobalSolver(pointTree, cache->GetTree(), interval).Solve(question, found.value);
  return found;
}

IwLocalSolution IwCurve::LocalPointSolve(IwExtent1d interval, const IwVector3d& point,
                                         const IwQuestion& question, double start) const {
  const IwCurvePart part{*this, interval};
  switch (question.mode) {
    case kRayHit:
    case kAlongDirection:
      // Here question.value is the radius around the line within which the curve counts as hit.
      if (!question.value || !question.reference) return {IwStatus::kNoObject};
      return HitOfLine(part, {point, question.reference->direction}, *question.value, start);
    case kAtDistance:
      if (!question.secondValue) return {IwStatus::kNoObject};
      // The second value is passed on as a squared distance: to find points 3 away it has to be 9.
      return PointAtDistance(part, point, *question.secondValue, start);
    default:
      return FootOrEnd(part, point, question.mode, start);
  }
}

IwSolutions IwCurve::GlobalCurveSolve(IwExtent1d interval, const IwCurve& other,
                                      IwExtent1d otherInterval, const IwQuestion& question) const {
  const IwCacheLock<IwCurveCache> a = IwCurveCache::Of(*this);
  const IwCacheLock<IwCurveCache> b = IwCurveCache::Of(other);
  if (!a || !b) return {IwStatus::kNoObject};
  IwSolutions found;
  if (question.mode != kProjectedIntersect) {
    IwCCGlobalSolver solver(a->GetTree(), b->GetTree(), interval, otherInterval);
    if (question.mode == kLeastAngle) {
      return IwCollectAngleCandidates(solver, {*this, interval}, {other, otherInterval}, question);
    }
    found.status = solver.Solve(question, found.value);
    return found;
  }
  // Two lines can be settled without walking the trees, provided there is a reference to project
  // along.
  if (question.reference && IsLine(a->GetAnalyticCopy()) && IsLine(b->GetAnalyticCopy())) {
    const CurvePair lines{{*a->GetAnalyticCopy(), interval},
                          {*b->GetAnalyticCopy(), otherInterval}};
    if (const auto meeting = ProjectedLinesMeet(lines, question)) found.value.Add(*meeting);
    // No meeting of the lines is not taken as final: the global solver below still searches the
    // trees.
    if (!found->empty()) return found;
  }
  found.status = IwCCIGlobalSolver(a->GetTree(), b->GetTree(), interval, otherInterval)
                     .Solve(question, found.value);
  return found;
}

IwLocalSolution IwCurve::LocalCurveSolve(IwExtent1d interval, const IwCurve& other,
                                         IwExtent1d otherInterval, const IwQuestion& question,
                                         IwParameterPair start) const {
  const CurvePair pair{{*this, interval}, {other, otherInterval}};
  switch (question.mode) {
    case kTangentCircle:
      if (!question.value) return {IwStatus::kNoObject};
      return TangentCircle(pair, *question.value, question.tolerance, start);
    case kRayHit:
    case kAlongDirection: {
      if (!question.reference) return {IwStatus::kNoObject};
      const IwLocalSolution found =
          TouchAlong(pair, question.reference->direction, question.tolerance, start);
      // The margin keeps curves that already touch, whose distance rounding may leave slightly
      // negative. Only kRayHit drops what lies behind; kAlongDirection returns it with its
      // negative value.
      const bool liesBehind = found && *found && (*found)->start.value < -kIwZero;
      return question.mode == kRayHit && liesBehind ? IwLocalSolution{} : found;
    }
    default:
      return CommonNormal(pair, question, start);
  }
}

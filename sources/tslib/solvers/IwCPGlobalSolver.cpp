/*
 * Finds the places on a curve that are nearest to a point, farthest from it or otherwise related
 * to it, one leaf span at a time. The first node of a group stands for the point, held as the
 * minimum corner of its box, and the second for the curve. LocalSolve rules out spans by hull and
 * cone, then runs an IwPointSearch from several seeds and records what it finds. The search works
 * either by distance or by a geometric property that is afterwards measured again, depending on
 * the mode. Seeds that don't move are held back until the end, as together they may show a
 * constant value.
 */
#include "sources/tslib/solvers/IwCPGlobalSolver.h"

#include "sources/tslib/solvers/FunctionObjects.h"

namespace {

using enum IwSolveMode;

constexpr size_t kRestingForConstant = 3;  // so many seeds at rest mean a constant value

// Counts on the order of the enumerators: the plane modes and the line modes must stand together
// from kPlaneSigned to kLineFarthest.
bool GoesByProperty(IwSolveMode mode) {
  return (mode >= kPlaneSigned && mode <= kLineFarthest) || mode == kRotationAngle;
}

}  // namespace

// The search on one span.

IwLocalSolution IwPointSearch::From(double seed) const {
  if (!GoesByProperty(question.mode)) return ByDistance(seed);
  const IwResult<IwPropertyQuestion> property = Property();
  if (!property) return {property.status};
  const IwLocalSolution found = leaf.Curve().LocalPropertySolve(leaf.Range(), *property, seed);
  if (!found || !*found) return {};
  // The property search only tells where the place is. Its own value is a radius or a plane
  // offset, so the offset or angle that was asked for is measured anew.
  return MeasuredAt((*found)->start.parameters[0]);
}

IwResult<IwFew<IwSolution, 2>> IwPointSearch::AtSharpEnds() const {
  if (question.mode != kLineNearest && question.mode != kLineFarthest) return {};
  IwFew<IwSolution, 2> solutions;
  // At a corner a curve can be nearest to or farthest from the line without being stationary
  // there, which the local search would miss.
  for (const IwLeafSpan::End& end : leaf.SharpEnds()) {
    const IwLocalSolution measured = MeasuredAt(end.t);
    if (!measured) return {measured.status};
    solutions.Add(**measured);
  }
  return {.value = solutions};
}

IwLocalSolution IwPointSearch::ByDistance(double seed) const {
  // The local search gets the distance squared: a value of 3 goes in as 9, and a missing one as 0.
  // For kWithinTolerance it seeks the minimum, and the caller compares that with the tolerance.
  const double distance = question.value.value_or(0);
  const IwQuestion local{.mode = question.mode == kWithinTolerance ? kMinimum : question.mode,
                         .value = question.tolerance,
                         .secondValue = distance * distance,
                         .reference = question.reference};
  IwLocalSolution found = leaf.Curve().LocalPointSolve(leaf.Range(), point, local, seed);
  if (!found || !*found) return {};
  if (question.mode != kRayHit && question.mode != kAlongDirection) return found;
  double& along = found.value->start.value;
  // Seen from the curve, the way to the point runs backwards, so 5 becomes -5. This must come
  // before the ray test, which then drops it as lying behind the start, while kAlongDirection
  // keeps it.
  if (from == IwMeasureFrom::kCurve) along = -along;
  if (question.mode == kRayHit && along < -IwZeroBeside(point.LargestCoordinate())) return {};
  return found;
}

IwResult<IwPropertyQuestion> IwPointSearch::Property() const {
  const IwReference& reference = *question.reference;
  const IwReference line{.direction = reference.direction, .point = point};
  switch (question.mode) {
    case kLineNearest:
      return {.value = {.property = IwProperty::kNearestToAxis, .reference = line}};
    case kLineFarthest:
      return {.value = {.property = IwProperty::kFarthestFromAxis, .reference = line}};
    case kRotationAngle:
      // Turning about the axis keeps the radius, so only places as far from the axis as the point
      // can be reached.
      return {.value = {.property = IwProperty::kDistanceFromAxis,
                        .value = IwRadialVector(reference, point).Length(),
                        .reference = reference}};
    default: {
      // The plane holds the direction and the side and passes through the point. For a normal of
      // (0, 0, 1) and the point (1, 2, 5) the value is -5, which cancels the product of 5 at the
      // point.
      const auto normal = reference.side.CrossProduct(reference.direction).Unitized();
      return {normal.status,
              {.property = IwProperty::kPlaneCrossing,
               .value = -normal->Dot(point),
               .reference = {.direction = *normal}}};
    }
  }
}

IwLocalSolution IwPointSearch::MeasuredAt(double t) const {
  const IwReference& reference = *question.reference;
  if (question.mode != kRotationAngle) {
    const auto offset =
        IwSignedDistanceToLine(leaf.Curve(), t, point, reference, from, question.mode);
    return {offset.status, IwSolution::At(t, *offset)};
  }
  const IwResult<IwVector3d> onCurve = leaf.Curve().EvaluatePoint(t);
  // Swapping the arguments makes the angle run from the point to the curve or back, as from asks.
  const double angle = from == IwMeasureFrom::kPoint ? IwAngleAboutApex(point, *onCurve, reference)
                                                     : IwAngleAboutApex(*onCurve, point, reference);
  return {onCurve.status, IwSolution::At(t, angle)};
}

// The solver.

bool IwCPGlobalSolver::IsSolutionPossible(const IwNodeGroup& group) const {
  if (GetMode() != kStationary) return IwGlobalSolver::IsSolutionPossible(group);
  const std::optional<IwTangentCone> cone = IwConeOf(*group[1]);
  return !cone || !cone->HoldsNoFootOf(group[0]->box.min);
}

IwResult<IwGlobalSolver::Leaves> IwCPGlobalSolver::LocalSolve(const IwNodeGroup& group) {
  const IwCurveSpan* span = IwSpanOf(*group[1]);
  if (!span) return {IwStatus::kNoObject};
  const IwVector3d& point = group[0]->box.min;
  const IwLeafSpan leaf(*span, m_interval);
  if (!leaf.TakesPart() || !MayHoldSolution(leaf, point)) return {};

  const IwSolveMode mode = GetMode();
  // A span without a direction is treated as a single point: it has one distance and no chord from
  // which SearchFromSeeds could take a foot.
  if (leaf.Cone().Direction().IsZero()) {
    const double distance = point.DistanceTo(leaf.Cone().chord.end);
    if (mode == kMinimum || mode == kMaximum ||
        (mode == kWithinTolerance && distance <= GetTolerance())) {
      Record(IwSolution::At(leaf.Range().min, distance), group);
    }
    return {};
  }
  if (mode == kMinimum || mode == kMaximum) {
    for (const IwLeafSpan::End& end : leaf.RestingEnds()) {
      Record(IwSolution::At(end.t, point.DistanceTo(end.point)), group);
    }
  }
  const IwPointSearch search{leaf, point, GetQuestion()};
  if (const IwStatus status = SearchFromSeeds(search, group); IwFailed(status)) return {status};
  const auto atEnds = search.AtSharpEnds();
  for (const IwSolution& solution : *atEnds) Record(solution, group);
  return {atEnds.status};
}

bool IwCPGlobalSolver::MayHoldSolution(const IwLeafSpan& leaf, const IwVector3d& point) const {
  const IwSolveMode mode = GetMode();
  if (mode == kMinimum || mode == kWithinTolerance) {
    const IwResult<double> distance = leaf.Hull().DistanceToPoint(point);
    const double bound = mode == kMinimum ? GetBound() : 0;
    // The bound is squared, so with 25 and a tolerance of 0.1 a hull 5.2 away gives 26.01 and is
    // dropped. The sign matters for kWithinTolerance with its bound of 0: a hull closer than the
    // tolerance gives a negative value and stays. If the hull distance fails, nothing is ruled
    // out.
    if (distance && IwSignedSquare(*distance - GetTolerance()) > bound) return false;
  }
  if (mode == kStationary) return !leaf.Cone().HoldsNoFootOf(point);
  // Between smooth joints the nearest or farthest place must be a foot of the point, which the
  // cone can exclude. At a sharp joint it may be the corner itself.
  const bool needsFoot = (mode == kMinimum || mode == kMaximum) && leaf.Joints().AreSmooth();
  return !needsFoot || !leaf.ConeWithJoints().HoldsNoFootOf(point);
}

IwStatus IwCPGlobalSolver::SearchFromSeeds(const IwPointSearch& search, const IwNodeGroup& group) {
  const IwExtent1d range = search.leaf.Range();
  // Can be dereferenced because LocalSolve has already dealt with spans whose chord has no
  // direction.
  const double foot = *IwLineParameterOfPoint(search.leaf.Cone().chord.Line(), search.point);
  const std::array seeds{range.Evaluate(foot), range.GetMid(), range.min, range.max};
  std::optional<double> firstValue;
  Resting resting;
  // For kAtDistance the foot is left out, so three seeds remain and all of them must rest to show
  // a constant value.
  for (double seed : std::span(seeds).subspan(GetMode() == kAtDistance ? 1 : 0)) {
    const IwLocalSolution found = search.From(seed);
    if (!found) return found.status;
    if (!*found) continue;
    const IwSolutionEnd& at = (*found)->start;
    if (GetMode() == kWithinTolerance) {
      if (at.value <= GetTolerance()) Record(**found, group);
      // The first find decides for this span, whether or not it is close enough.
      break;
    }
    if (!firstValue) firstValue = at.value;
    // A seed that comes back unmoved with the first value is held for RecordResting; recorded
    // here, an arc would yield separate points.
    if (std::abs(at.parameters[0] - seed) < kIwZero && std::abs(at.value - *firstValue) < kIwZero) {
      resting.Add(**found);
    } else {
      Record(**found, group);
    }
  }
  RecordResting(resting, range, group);
  return IwStatus::kSuccess;
}

// Where the value is constant along the span, as on an arc about the point, that is one range.
void IwCPGlobalSolver::RecordResting(const Resting& resting, IwExtent1d range,
                                     const IwNodeGroup& group) {
  const auto at = [&](double t) {
    return std::ranges::find_if(resting, [&](const IwSolution& solution) {
      return std::abs(solution.start.parameters[0] - t) < kIwZero;
    });
  };
  // On an arc about the point with the range 0 to 2, the seeds 1, 1, 0 and 2 all rest and become
  // one record from 0 to 2. Both ends must be among them, or the finds stay single points.
  if (resting.size() >= kRestingForConstant && at(range.min) != resting.end() &&
      at(range.max) != resting.end()) {
    return Record(IwSolution::Between(*at(range.min), *at(range.max)), group);
  }
  for (const IwSolution& solution : resting) Record(solution, group);
}

void IwCPGlobalSolver::Record(const IwSolution& solution, const IwNodeGroup& group) {
  // When the best value is sought, records are ordered by value first; otherwise they follow the
  // curve by parameter.
  const bool seeksBest = IwExtremumKindOf(GetMode()) != IwExtremumKind::kNone;
  IwGlobalSolver::Record(
      solution, group,
      seeksBest ? IwSolutionOrder::kByValueThenParameters : IwSolutionOrder::kByFirstParameter);
}

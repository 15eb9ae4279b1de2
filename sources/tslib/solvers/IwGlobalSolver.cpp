/*
 * Searches one or two trees of bounding boxes from the roots down, dropping a group of nodes as
 * soon as its boxes can't hold a solution as good as the best so far. Prepare sets the question,
 * the output array and the starting bound, which the later steps share, so it has to run before
 * them. The descent tests a group, solves it if it is terminal, and otherwise splits one node and
 * visits both halves. Derived solvers can supply their own local solve, and the one here only
 * records the pair.
 */
#include "include/tslib/IwGlobalSolver.h"

#include "sources/tslib/solvers/SolverStatistics.h"

namespace {

using enum IwSolveMode;

constexpr double kPlaneSlackSquared = 1e-6;  // by which a box may miss the reference plane

struct Ball {
  // The ball reaches the corners of the box: a size of (2, 2, 1) has a diagonal of 3 and gives a
  // radius of 1.5.
  explicit Ball(const IwExtent3d& box) : centre(box.GetMid()), radius(box.GetSize().Length() / 2) {}

  IwVector3d centre;
  double radius;
};

// Whether two boxes may hold a pair of points that is a solution, and as good as the best so far.
struct BoxTest {
  const IwExtent3d& a;
  const IwExtent3d& b;
  const IwQuestion& question;
  // A squared distance, or a signed square in the modes whose values may be negative, so tests
  // must compare it with the same kind of number.
  double bound;

  double Radii() const { return Ball(a).radius + Ball(b).radius; }
  IwVector3d Way() const { return b.GetMid() - a.GetMid(); }
  // No two points of the boxes are farther apart than the diagonal of the box around both.
  double GreatestSquaredDistance() const { return a.Union(b).GetSize().LengthSquared(); }

  bool MayBeNearest() const {
    const double least = a.SquaredDistance(b);
    // The roots are needed only when the plain comparison fails. With boxes 3 apart and a best
    // distance of 2, a tolerance of 1 keeps the pair and 0.5 drops it.
    return least <= bound || std::sqrt(least) - question.tolerance <= IwSqrt(bound);
  }

  bool MayBeFarthest() const {
    const double most = GreatestSquaredDistance();
    return bound <= most || IwSqrt(bound) <= std::sqrt(most) + question.tolerance;
  }

  bool MayBeAtDistance() const {
    const double wanted = *question.value * *question.value;
    return a.SquaredDistance(b) <= wanted && wanted <= GreatestSquaredDistance();
  }

  bool MayBeHitByRay() const {
    // Only the lower corner of the first box is used, as the start of the ray. The parameter t is
    // compared with lengths below, which presumes a direction of unit length.
    const IwLine3d ray{a.min, question.reference->direction};
    const Ball ball(b);
    const IwResult<double> t = IwLineParameterOfPoint(ray, ball.centre);
    if (!t) return true;
    const double reach = ball.radius + question.tolerance;
    // Drops a box whose ball is too far from the line or lies wholly behind the start.
    if (ray.At(*t).DistanceTo(ball.centre) > reach || *t + ball.radius < 0) return false;
    // The earliest possible hit is at t - reach. For t = 10 and reach = 2 that is 8, so a bound of
    // 49 drops the pair because 64 is greater.
    if (*t > reach && IwSignedSquare(*t - reach) > bound) return false;
    // The last test uses the box itself and not its ball. The sampled piece of the line extends to
    // both sides, far enough to pass the whole ball.
    IwExtent3d swept;
    for (double side : {-2, 2}) swept.AddPoint(ray.At(side * (std::abs(*t) + ball.radius)));
    return !swept.Widened(question.tolerance).IsDisjoint(b);
  }

  bool MayTouchAlongDirection() const {
    const IwVector3d& direction = question.reference->direction;
    if (direction.IsZero()) return true;
    const IwVector3d unit = direction / direction.Length();
    const double reach = Radii() + question.tolerance;
    // The first part limits the sideways miss, and the second compares the least travel along the
    // direction with the bound.
    return IwPerpendicularComponent(Way(), unit).Length() <= reach &&
           IwSignedSquare(Way().Dot(unit) - reach) <= bound;
  }

  bool MayBeBestInPlane(IwSolveMode mode) const {
    const IwReference& reference = *question.reference;
    const IwVector3d normal = reference.side.CrossProduct(reference.direction);
    const IwVector3d inPlane = IwProjectPointOnPlane(Way(), {{}, normal});
    const double radii = Radii();
    // The way between the centres may leave the plane of side and direction only by as much as the
    // two balls can make up.
    if ((inPlane - Way()).LengthSquared() > radii * radii + kPlaneSlackSquared) return false;
    const IwVector3d offset = IwProjectPointOnPlane(inPlane, {{}, reference.direction});
    if (mode == kPlaneFarthest) return !(bound > IwSignedSquare(offset.Length() + radii));
    // In the signed mode an offset against the side counts as negative. An offset of 5 that way
    // with radii of 1 gives -6, whose signed square is -36.
    const double sign = mode == kPlaneSigned && offset.Dot(reference.side) < 0 ? -1 : 1;
    // Written as a negation so that a NaN, for which every ordering comparison is false, keeps the
    // pair instead of dropping it.
    return !(IwSignedSquare(sign * offset.Length() - radii) > bound);
  }

  bool MayBeBestAsSeen(IwSolveMode mode) const {
    const double apart = IwProjectPointOnPlane(Way(), {{}, question.reference->direction}).Length();
    const double reach = Radii() + question.tolerance;
    if (mode == kLineFarthest) return !(bound > IwSignedSquare(apart + reach));
    // Boxes that overlap in the view are kept. Apart from that, only the nearest mode may keep a
    // pair, when the gap still beats the bound, while a projected intersection needs the overlap.
    return !(apart > reach) || (mode == kLineNearest && IwSignedSquare(apart - reach) <= bound);
  }

  // Turning about the axis doesn't change the distance from it. Centres at 10 and 4 from the axis,
  // with radii of 5 in total and a tolerance of 0.5, can't meet: 6 - 0.5 is more than 5.
  bool MayTouchWhenTurned() const {
    const IwReference& axis = *question.reference;
    const auto radius = [&](const IwExtent3d& box) {
      return IwPerpendicularComponent(box.GetMid() - axis.point, axis.direction).Length();
    };
    return std::abs(radius(a) - radius(b)) - question.tolerance <= Radii();
  }
};

}  // namespace

IwExtremumKind IwExtremumKindOf(IwSolveMode mode) {
  switch (mode) {
    case kMinimum:
    case kRayHit:
    case kPlaneNearest:
    case kLineNearest:
      return IwExtremumKind::kMinimum;
    case kMaximum:
    case kPlaneFarthest:
    case kLineFarthest:
      return IwExtremumKind::kMaximum;
    case kAlongDirection:
    case kPlaneSigned:
    case kLeastAngle:
    case kRotationAngle:
      return IwExtremumKind::kSignedMinimum;
    default:
      return IwExtremumKind::kNone;
  }
}

void IwGlobalSolver::Prepare(const IwQuestion& question, IwSolutionArray& solutions) {
  m_question = question;
  m_solutions = &solutions;
  const IwExtremumKind kind = IwExtremumKindOf(question.mode);
  const double value = question.value.value_or(0);
  if (kind == IwExtremumKind::kMaximum) {
    // Without a given value the bound is 0, which any distance reaches.
    m_bound = value * value;
  } else {
    // A value limits the result only in a mode that seeks an extremum of distance: 3 gives a bound
    // of 9 for a minimum, but for kAtDistance it is the target and the bound stays huge. The
    // comparison relies on the angle modes coming last among the extremal ones.
    const bool isBound = question.value && kind != IwExtremumKind::kNone && GetMode() < kLeastAngle;
    m_bound = isBound ? IwSignedSquare(value) : kIwHuge;
  }
}

bool IwGlobalSolver::IsQuestionComplete() const {
  const IwSolveMode mode = GetMode();
  if (mode == kAtDistance || mode == kTangentCircle) return m_question.value.has_value();
  // Relies on the order of the enumerators: modes from kRayHit to kRotationAngle need a reference.
  // The box tests dereference it, and the value, without checking.
  return mode < kRayHit || mode > kRotationAngle || m_question.reference;
}

IwStatus IwGlobalSolver::Solve(const IwQuestion& question, IwSolutionArray& solutions) {
  Prepare(question, solutions);
  IwNodeGroup roots{};
  for (size_t i = 0; i < roots.size() && m_trees[i]; ++i) roots[i] = m_trees[i]->GetRoot();
  // A missing second tree is allowed, but a second tree without a root is not.
  if (!roots[0] || (m_trees[1] && !roots[1]) || !IsQuestionComplete()) return IwStatus::kNoObject;
  ++IwGetSolverStatistics().globalSolves;
  return SolveNodes(roots);
}

IwStatus IwGlobalSolver::SolveNodes(const IwNodeGroup& group) {
  ++IwGetSolverStatistics().nodesVisited;
  // A dropped group is a success without solutions, so the search goes on with its siblings.
  if (!IsSolutionPossible(group)) return IwStatus::kSuccess;
  if (IsTerminal(group)) {
    ++IwGetSolverStatistics().localSolves;
    const IwResult<Leaves> leaves = LocalSolve(group);
    // A derived solver may call a group terminal while its nodes can still be split. If its local
    // solve doesn't finish the matter, the descent continues, unless the base test finds nothing
    // left to split.
    if (!leaves || *leaves == Leaves::kFinished || IwGlobalSolver::IsTerminal(group)) {
      return leaves.status;
    }
  }
  const IwResult<std::array<IwNodeGroup, 2>> children = Subdivide(group);
  if (!children) return children.status;
  // The better child goes first, because the box test reads the bound anew for the second and can
  // drop it if the bound has tightened meanwhile.
  const IwStatus status = SolveNodes(children->front());
  return IwFailed(status) ? status : SolveNodes(children->back());
}

bool IwGlobalSolver::IsSolutionPossible(const IwNodeGroup& group) const {
  // With a single tree there is no second box to compare, so nothing is dropped here.
  if (!group[1]) return true;
  const BoxTest test{group[0]->box, group[1]->box, m_question, m_bound};
  switch (const IwSolveMode mode = GetBoxMode()) {
    case kWithinTolerance:
    case kInterference:
      return !test.a.Widened(GetTolerance()).IsDisjoint(test.b);
    case kMinimum:
      return test.MayBeNearest();
    case kMaximum:
      return test.MayBeFarthest();
    case kStationary:
    case kZeros:
      return true;
    case kAtDistance:
      return test.MayBeAtDistance();
    case kRayHit:
      return test.MayBeHitByRay();
    case kAlongDirection:
      return test.MayTouchAlongDirection();
    case kPlaneSigned:
    case kPlaneNearest:
    case kPlaneFarthest:
      return test.MayBeBestInPlane(mode);
    case kLineNearest:
    case kLineFarthest:
    case kProjectedIntersect:
      return test.MayBeBestAsSeen(mode);
    case kRotationAngle:
      return test.MayTouchWhenTurned();
    default:
      // A mode without a box test is reported, and the group is kept so that no solution is lost.
      IwReportStatus(IwStatus::kError, iw_site::kNoBoxTest);
      return true;
  }
}

bool IwGlobalSolver::IsTerminal(const IwNodeGroup& group) const {
  return std::ranges::none_of(group,
                              [](const IwTreeNode* node) { return node && node->IsSplittable(); });
}

// The larger node is split, and the child that promises the better value comes first.
IwResult<IwGlobalSolver::Split> IwGlobalSolver::ChooseSplit(const IwNodeGroup& group) const {
  if (!group[1]) return {};
  const auto size = [](const IwTreeNode* node) {
    // A node that can't be split gets -1 and loses even to a splittable box of size 0. On a tie
    // the second node is split.
    return node->IsSplittable() ? node->box.GetSize().LengthSquared() : -1;
  };
  const size_t index = size(group[0]) > size(group[1]) ? 0 : 1;
  const IwVector3d other = group[1 - index]->box.GetMid();
  const IwVector3d first = group[index]->first->box.GetMid() - other;
  const IwVector3d second = group[index]->second->box.GetMid() - other;
  switch (GetBoxMode()) {
    case kMinimum:
    case kPlaneSigned:
    case kPlaneNearest:
    case kLineNearest:
      // The child whose centre is closer to the other node goes first: squared distances of 25 and
      // 9 put the second child in front.
      return {.value = {index, first.LengthSquared() > second.LengthSquared()}};
    case kMaximum:
    case kPlaneFarthest:
    case kLineFarthest:
      return {.value = {index, second.LengthSquared() > first.LengthSquared()}};
    case kRayHit:
    case kAlongDirection: {
      const IwVector3d& direction = m_question.reference->direction;
      // The box test lets a zero direction through, so the descent ends here, at the first split,
      // with a status.
      if (direction.IsZero()) return {IwStatus::kDegenerate};
      return {.value = {index, first.Dot(direction) > second.Dot(direction)}};
    }
    default:
      return {.value = {index, false}};
  }
}

IwResult<std::array<IwNodeGroup, 2>> IwGlobalSolver::Subdivide(const IwNodeGroup& group) const {
  const IwResult<Split> split = ChooseSplit(group);
  if (!split) return {split.status};
  // Both groups start as copies, so the node that isn't split is paired with each half.
  std::array children{group, group};
  children[0][split->index] = group[split->index]->first;
  children[1][split->index] = group[split->index]->second;
  if (split->secondChildFirst) std::swap(children[0], children[1]);
  return {.value = children};
}

IwResult<IwGlobalSolver::Leaves> IwGlobalSolver::LocalSolve(const IwNodeGroup& group) {
  // The nodes are stored unsolved for the caller to read. Prepare must have set the array.
  m_solutions->Add({.type = IwSolutionType::kUnset, .nodes = {group[0], group[1]}});
  return {};
}

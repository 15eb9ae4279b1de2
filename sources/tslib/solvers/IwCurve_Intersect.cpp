/*
 * Intersects two curves, or one curve with itself, either near a given pair of parameters or over
 * whole intervals. The local way equalises two coordinates at a time, checks the distance left in
 * space and then polishes the pair. The global way first tries two lines in closed form, then
 * locks the cached trees of both curves and lets one object work through ever costlier steps: root
 * boxes, analytic copies, a single pair of leaves, and at last overlaps followed by a tree search
 * beside them. Failed statuses are passed up at once.
 */
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCCIGlobalSolver.h"
#include "sources/tslib/solvers/Overlaps.h"

namespace {

constexpr double kResidualAtStart = 1e-17;  // a start below it needs no step
constexpr double kExactShare = 1e-3;        // of the tolerance: closer than this is a true crossing
constexpr double kFlatDegrees = 20;         // a near miss at a flatter angle may be part of more

constexpr IwVector3d kX{1, 0, 0};
constexpr IwVector3d kY{0, 1, 0};
constexpr IwVector3d kZ{0, 0, 1};

// One point.

// Where the two points agree along both directions, and how far apart they are there.
IwLocalSolution AgreeAlong(const IwCurveMeeting& meeting,
                           const std::array<IwVector3d, 2>& directions, IwParameterPair start) {
  IwCCIntersectENFO functions(meeting.a.curve, meeting.b.curve, directions);
  const std::array intervals{meeting.a.interval, meeting.b.interval};
  const IwLocalSolveNd solver{
      .functions = functions, .residualTolerance = kResidualAtStart, .domain = {intervals}};
  std::array x{start.s, start.t};
  // The solve is given twice the tolerance, so a pair it accepts may still be too far apart.
  // LocalCurveIntersect makes the final test on the distance returned here.
  if (!solver.Solve(x, 2 * meeting.tolerance).Converged()) return {};
  const IwResult<IwVector3d> p = meeting.a.curve.EvaluatePoint(x[0]);
  const IwResult<IwVector3d> q = meeting.b.curve.EvaluatePoint(x[1]);
  if (!p || !q) return {p ? q.status : p.status};
  // The distance is measured in space, though the solve equalised only two directions. Curves that
  // cross in one view but pass at different depths show their gap here.
  return {.value = IwSolution::At({x[0], x[1]}, p->DistanceTo(*q))};
}

IwLocalSolution AgreeInTangentPlane(const IwCurveMeeting& meeting, IwParameterPair start) {
  const IwResult<IwCurveSample> p = meeting.a.curve.EvaluateSample(start.s);
  const IwResult<IwCurveSample> q = meeting.b.curve.EvaluateSample(start.t);
  if (!p || !q) return {p ? q.status : p.status};
  const IwVector3d& along = q->derivative;
  const IwVector3d across = IwAcrossAxis(p->derivative, along);
  // Without a second direction there is nothing to solve for, and the empty answer lets Polished
  // keep the pair it has.
  if (across.IsZero()) return {};
  return AgreeAlong(meeting, {IwUnit(along), IwUnit(across)}, start);
}

IwLocalSolution ComeClosest(const IwCurveMeeting& meeting, IwParameterPair start) {
  const auto& [a, b, tolerance] = meeting;
  // A stretch of no length leaves a parameter no room to move, so no minimum is sought.
  if (IwAreEqual(a.interval.min, a.interval.max) || IwAreEqual(b.interval.min, b.interval.max)) {
    return {};
  }
  return a.curve.LocalCurveSolve(a.interval, b.curve, b.interval,
                                 {.mode = IwSolveMode::kMinimum, .tolerance = tolerance}, start);
}

// Each improver starts from the best pair so far, and its answer replaces that pair only when
// strictly closer, so the result is never worse than the input. A failure in either is returned in
// place of the pair.
IwLocalSolution Polished(const IwCurveMeeting& meeting, IwSolution best) {
  for (const auto improve : {AgreeInTangentPlane, ComeClosest}) {
    if (best.start.value <= kIwZero) break;
    const IwLocalSolution other = improve(meeting, best.start.Pair());
    if (!other) return other;
    if (*other && (*other)->start.value < best.start.value) best = **other;
  }
  return {.value = best};
}

// A stretch of each curve. What lies outside of a pair that is known falls into four others.
using StretchPair = std::array<IwExtent1d, 2>;

// Cuts the known rectangle out of the whole one in parameter space. With both stretches [0, 10]
// and a known pair [2, 5] by [3, 6], the rest is [0, 2] and [5, 10], each against all of b, then
// [2, 5] against [0, 3] and against [6, 10]. The four don't overlap except along borders.
void AddRest(const StretchPair& whole, const StretchPair& known, std::vector<StretchPair>& rest) {
  const auto& [a, b] = whole;
  // Clamping handles a known pair that lies outside. For a = [0, 2] and known [5, 8], onA becomes
  // [2, 2], so the first pair is the whole again and the other three have no length on a.
  const IwExtent1d onA{a.Clamp(known[0].min), a.Clamp(known[0].max)};
  const IwExtent1d onB{b.Clamp(known[1].min), b.Clamp(known[1].max)};
  for (const StretchPair& pair : {StretchPair{{{a.min, onA.min}, b}},
                                  {{{onA.max, a.max}, b}},
                                  {{onA, {b.min, onB.min}}},
                                  {{onA, {onB.max, b.max}}}}) {
    if (std::min(pair[0].GetLength(), pair[1].GetLength()) >= kIwZero) rest.push_back(pair);
  }
}

// All points and overlaps. A step that answers an array has settled the question.

class Intersection {
 public:
  Intersection(const IwCurveMeeting& meeting, const IwCurveCache& a, const IwCurveCache& b)
      : m_meeting(meeting), m_a(a), m_b(b) {}

  IwSolutions Find() const {
    const IwExtent3d& box = m_a.GetTree().GetRoot()->box;
    // Widening one box by the tolerance is enough, because points within tolerance of each other
    // then lie in boxes that meet.
    if (box.Widened(m_meeting.tolerance).IsDisjoint(m_b.GetTree().GetRoot()->box)) return {};
    for (const auto shortcut : {&Intersection::ByAnalyticCopies, &Intersection::ByOneLeafPair}) {
      IwClosedForm found = (this->*shortcut)();
      if (!found) return {found.status};
      if (*found) return {.value = std::move(*found.value)};
    }
    return BySearch();
  }

 private:
  // Identity of the curves is read from the addresses of their caches, so both references must be
  // to the same cache when a curve is intersected with itself.
  bool IsOfOneCurve() const { return &m_a == &m_b; }

  IwQuestion Question(IwSolveMode mode) const {
    return {.mode = mode, .tolerance = m_meeting.tolerance, .keepAll = true};
  }

  IwClosedForm ByAnalyticCopies() const {
    const IwCurve* a = IsOfOneCurve() ? nullptr : m_a.GetAnalyticCopy();
    // The copy of b is asked for only when a has one, so the single test of b below also covers a
    // missing a and the case of one curve.
    const IwCurve* b = a ? m_b.GetAnalyticCopy() : nullptr;
    if (!b) return {};
    return a->AnalyticCurveIntersect(m_meeting.a.interval, *b, m_meeting.b.interval,
                                     m_meeting.tolerance);
  }

  // A first pass only gathers interfering leaves. With exactly one pair the tree descent can be
  // skipped and that pair solved directly; with more, the full search has to decide.
  IwClosedForm ByOneLeafPair() const {
    IwCCIGlobalSolver solver(m_a.GetTree(), m_b.GetTree(), m_meeting.a.interval,
                             m_meeting.b.interval);
    IwSolutionArray found;
    const IwStatus status = solver.Solve(Question(IwSolveMode::kInterference), found);
    // An empty array is an answer too: no leaves interfere, so there is no intersection and Find
    // stops here.
    if (IwFailed(status) || found.empty()) return {status, std::move(found)};
    if (IwInterference::From(found[0]).leafPairs > 1) return {};

    // The nodes are copied out first, since RemoveAll discards the record that holds them.
    const IwNodeGroup leaves{static_cast<const IwTreeNode*>(found[0].nodes[0]),
                             static_cast<const IwTreeNode*>(found[0].nodes[1])};
    found.RemoveAll();
    // Prepare sets the question and the output array without starting a descent, which LocalSolve
    // needs before it can be called on its own.
    solver.Prepare(Question(IwSolveMode::kWithinTolerance), found);
    if (const auto solved = solver.LocalSolve(leaves); !solved) return {solved.status};
    if (found.size() > 1) return {};
    const IwResult<bool> doubtful = found.empty() ? IwResult<bool>{} : IsFlatNearMiss(found[0]);
    if (!doubtful || *doubtful) return {doubtful.status};
    return {.value = std::move(found)};
  }

  IwResult<bool> IsFlatNearMiss(const IwSolution& solution) const {
    // With a tolerance of 0.01, a pair closer than 0.00001 counts as a true crossing and isn't
    // doubted.
    if (solution.IsRange() || solution.start.value <= kExactShare * m_meeting.tolerance) return {};
    const IwResult<IwCurveSample> p = m_meeting.a.curve.EvaluateSample(solution.start.Pair().s);
    const IwResult<IwCurveSample> q = m_meeting.b.curve.EvaluateSample(solution.start.Pair().t);
    if (!p || !q) return {p ? q.status : p.status};
    // A zero derivative has no angle to measure, so the point is left to the full search.
    if (p->derivative.IsZero() || q->derivative.IsZero()) return {.value = true};
    const double degrees = IwDegrees(*p->derivative.AngleBetween(q->derivative));
    // The sense in which the curves run doesn't matter: 170 degrees gives min(170, 10) = 10, which
    // is below 20 and so doubtful.
    return {.value = std::min(degrees, 180 - degrees) < kFlatDegrees};
  }

  IwSolutions BySearch() const {
    const auto& [a, b, tolerance] = m_meeting;
    IwSolutions found;
    // A curve compared with itself overlaps along its whole length, so end contacts would say
    // nothing about its crossings.
    if (!IsOfOneCurve()) {
      auto contacts =
          a.curve.FindEndContactsAndOverlaps(a.interval, b.curve, b.interval, tolerance);
      found = {contacts.status, std::move(contacts.value.solutions)};
      if (!found || !contacts->needsSearch) return found;
    }
    // The pairs are worked out once, before the loop adds records to the same array, so points
    // found by one search don't change the stretches of the next.
    for (const auto& [onA, onB] : BesideOverlaps(*found)) {
      found.status = IwCCIGlobalSolver(m_a.GetTree(), m_b.GetTree(), onA, onB)
                         .Solve(Question(IwSolveMode::kWithinTolerance), found.value);
      if (!found) return found;
    }
    // Mirror images go first, so that merging and checking see only pairs with the smaller
    // parameter in front.
    if (IsOfOneCurve()) DropMirrorImages(found.value);
    if (found) found.status = m_meeting.MergeNeighbours(found.value);
    if (found) found.status = m_meeting.CheckOverlaps(found.value);
    return found;
  }

  // A stretch that both share may be met again by the rest of either.
  std::vector<StretchPair> BesideOverlaps(const IwSolutionArray& records) const {
    std::vector<StretchPair> pairs{{m_meeting.a.interval, m_meeting.b.interval}};
    for (const IwSolution& record : records) {
      // Points leave the pairs as they are. Each range is cut out of every pair left by the ranges
      // before it.
      if (!record.IsRange()) continue;
      std::vector<StretchPair> rest;
      for (const StretchPair& pair : pairs) {
        AddRest(pair, IwSpansBetween(record.start.Pair(), record.end.Pair()), rest);
      }
      pairs = std::move(rest);
    }
    return pairs;
  }

  // A curve meets itself at (u, v), at (v, u), and trivially at (u, u).
  static void DropMirrorImages(IwSolutionArray& records) {
    // Of (0.2, 0.7) and (0.7, 0.2) the first stays, with a difference of 0.5, and the second goes
    // with -0.5. A trivial (0.4, 0.4) goes as well.
    const auto dropped = std::ranges::remove_if(records, [](const IwSolution& record) {
      return record.start.Pair().t - record.start.Pair().s < kIwZero;
    });
    // remove_if only moves the kept records forward and returns the leftover tail, whose length is
    // cut off here.
    records.ReSize(records.size() - dropped.size());
  }

  // Held by reference. GlobalCurveIntersect passes a temporary meeting that lives until the end of
  // that full expression, so Find has to be called within it.
  const IwCurveMeeting& m_meeting;
  const IwCurveCache& m_a;
  const IwCurveCache& m_b;
};

}  // namespace

IwLocalSolution IwCurve::LocalCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                             IwExtent1d otherInterval, double tolerance,
                                             IwParameterPair start) const {
  const IwCurveMeeting meeting{{*this, interval}, {other, otherInterval}, tolerance};
  // One view may be unusable, for instance where both tangents look parallel in it, so the three
  // coordinate planes are tried in turn and the first close enough pair wins.
  for (const auto& view : {std::array{kX, kY}, std::array{kY, kZ}, std::array{kZ, kX}}) {
    const IwLocalSolution found = AgreeAlong(meeting, view, start);
    if (!found) return found;
    if (*found && (*found)->start.value < tolerance) return Polished(meeting, **found);
  }
  return {};
}

IwSolutions IwCurve::GlobalCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                          IwExtent1d otherInterval, double tolerance) const {
  // Two different lines are tried before any cache is locked. An empty answer falls through to the
  // general way.
  if (this != &other && IsKindOf(IwType::kLine) && other.IsKindOf(IwType::kLine)) {
    IwClosedForm found = AnalyticCurveIntersect(interval, other, otherInterval, tolerance);
    if (!found) return {found.status};
    if (*found) return {.value = std::move(*found.value)};
  }
  // Both locks must outlive Find, which reads the trees through plain references.
  const IwCacheLock<IwCurveCache> a = IwCurveCache::Of(*this);
  const IwCacheLock<IwCurveCache> b = IwCurveCache::Of(other);
  if (!a || !b) return {IwStatus::kNoObject};
  return Intersection({{*this, interval}, {other, otherInterval}, tolerance}, *a, *b).Find();
}

IwSolutions IwCurve::GlobalSelfIntersect(IwExtent1d interval, double tolerance) const {
  return GlobalCurveIntersect(interval, *this, interval, tolerance);
}

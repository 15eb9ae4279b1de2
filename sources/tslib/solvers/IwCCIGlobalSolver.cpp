/*
 * Finds where two curves, or two stretches of one, come within the tolerance, one pair of leaf
 * spans at a time. LocalSolve drops pairs that are one smooth stretch or whose boxes lie apart,
 * then either adds the pair to a single summary record or hands it to a SpanPair. That object
 * tries end contacts, overlaps and ends that lie on the other span, each of which may settle the
 * pair, and only then searches inside. For a projected intersection the same steps work on the
 * shadows of the spans. Whether the spans can meet more than once is kept as shared state and
 * decides how much is searched.
 */
#include "sources/tslib/solvers/IwCCIGlobalSolver.h"

#include "sources/tslib/curves/IwProjectedCurve.h"
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/Refinements.h"

namespace {

constexpr double kFullTurn = 360;     // degrees; smoothly joined spans that turn less can't cross
constexpr double kCloseShare = 0.01;  // of the tolerance: closer than this is a true meeting
// Has to match the number of seeds that Seeds gives for spans that may meet more than once. Seeds
// from this index on are twins, which get no twins of their own.
constexpr size_t kFirstSeeds = 5;

// A fraction within kIwZero of 0 or 1 counts as an end, so a contact at a chord's own end is not
// inside.
bool IsInsideChord(double fraction) { return fraction >= kIwZero && fraction <= 1 - kIwZero; }

bool IsAtAnEnd(IwExtent1d range, double t) {
  return std::abs(t - range.min) < kIwZero || std::abs(t - range.max) < kIwZero;
}

// A span as it is intersected: itself, or its shadow.
class WorkingSpan {
 public:
  struct End {
    double t;
    IwVector3d point;
    IwVector3d inward;  // the chord from here
    IwContinuityType joint;
  };

  // With a screen the cone, and so the chord and the ends, are those of the shadow, while the
  // range and the joints still come from the span itself.
  WorkingSpan(const IwCurveSpan& span, IwExtent1d interval, const std::optional<IwPlane3d>& screen)
      : leaf(span, interval), cone(screen ? leaf.Cone().ProjectedOn(*screen) : leaf.Cone()) {
    if (screen) m_shadow.emplace(nullptr, leaf.Curve(), *screen);
  }

  const IwCurve& Curve() const { return m_shadow ? *m_shadow : leaf.Curve(); }
  IwExtent1d Range() const { return leaf.Range(); }
  IwCurvePart Part() const { return {Curve(), Range()}; }
  // The leaf's hull encloses the curve in space and says nothing about its shadow, so a shadow has
  // none. Callers must allow for null.
  const IwPseudoBox* Hull() const { return m_shadow ? nullptr : &leaf.Hull(); }
  std::array<End, 2> Ends() const {
    return {{{Range().min, cone.chord.start, cone.Direction(), leaf.Joints().start},
             {Range().max, cone.chord.end, -cone.Direction(), leaf.Joints().end}}};
  }

  // Must stay declared before cone, whose initializer reads it.
  const IwLeafSpan leaf;
  const IwTangentCone cone;

 private:
  std::optional<IwProjectedCurve> m_shadow;
};

// Spans 3 and 4 of one tree give kStart, 4 and 3 give kEnd, 3 and 5 give kNone. Adding 1 on either
// side keeps the unsigned indices from wrapping below zero.
IwYieldedEnd Adjacency(const IwNodeGroup& group) {
  if (group[0]->tree != group[1]->tree) return IwYieldedEnd::kNone;
  const std::uint32_t first = group[0]->range->firstSpan;
  const std::uint32_t second = group[1]->range->firstSpan;
  if (first + 1 == second) return IwYieldedEnd::kStart;
  return first == second + 1 ? IwYieldedEnd::kEnd : IwYieldedEnd::kNone;
}

// A span and itself, or its neighbour behind a smooth joint.
bool IsOneSmoothStretch(const IwNodeGroup& group) {
  if (group[0] == group[1]) return true;
  const IwYieldedEnd adjacency = Adjacency(group);
  if (adjacency == IwYieldedEnd::kNone) return false;
  const IwCurveSpanRange& first = *group[0]->range;
  const auto joint =
      adjacency == IwYieldedEnd::kStart ? first.endContinuity : first.startContinuity;
  // Turns of 200 and 100 degrees add up to 300 and drop the pair. With 200 and 170 the sum is 370,
  // enough to come round to a crossing, so the pair is searched.
  return joint >= IwContinuityType::kG1 && first.degrees + group[1]->range->degrees < kFullTurn;
}

}  // namespace

// The search on one pair of leaves. Each step answers whether it has settled the pair.
class IwCCIGlobalSolver::SpanPair {
 public:
  // Dereferences the spans of both nodes, so the caller must have checked them. The adjacency and
  // the cones' verdict are worked out once, from members declared before them.
  SpanPair(IwCCIGlobalSolver& solver, const IwNodeGroup& group,
           const std::optional<IwPlane3d>& screen)
      : m_solver(solver),
        m_group(group),
        m_tolerance(solver.GetTolerance()),
        m_a(*IwSpanOf(*group[0]), solver.m_intervals[0], screen),
        m_b(*IwSpanOf(*group[1]), solver.m_intervals[1], screen),
        m_adjacency(Adjacency(group)),
        m_transversal(m_a.cone.IsTransversalTo(m_b.cone)) {}

  IwStatus Solve() {
    if (!m_a.leaf.TakesPart() || !m_b.leaf.TakesPart() || MeetOnlyAtTheirJoint()) {
      return IwStatus::kSuccess;
    }
    // The order matters: the overlap step still goes by the cones' verdict on m_transversal, which
    // SettleByEndOnSpan may change for itself and for the search inside. A failed step ends the
    // pair with its status.
    for (const auto step : {&SpanPair::SettleByEndContact, &SpanPair::SettleByOverlap,
                            &SpanPair::SettleByEndOnSpan}) {
      const IwResult<bool> settled = (this->*step)();
      if (!settled || *settled) return settled.status;
    }
    return SearchInside();
  }

 private:
  using End = WorkingSpan::End;

  void Record(const IwSolution& solution) {
    m_solver.Record(solution, m_group, IwSolutionOrder::kByParameters);
  }

  IwResult<bool> Counts(const IwSolution& solution) const {
    return IwValidateIntersection(m_a.Part(), m_b.Part(), {m_a.leaf.Joints(), m_b.leaf.Joints()},
                                  m_adjacency, solution.start);
  }

  // Neighbours whose chords run on in the same general sense share only their joint, which is no
  // intersection. With a dot product of zero or less the second may fold back, so the pair is
  // searched.
  bool MeetOnlyAtTheirJoint() const {
    return m_adjacency != IwYieldedEnd::kNone && m_transversal &&
           m_a.cone.Direction().Dot(m_b.cone.Direction()) > 0;
  }

  IwResult<bool> SettleByEndContact() {
    for (const End& p : m_a.Ends()) {
      for (const End& q : m_b.Ends()) {
        const double distance = p.point.DistanceTo(q.point);
        // Each condition is needed before the pair may be closed with one record. Chords of zero
        // length are sorted out before ChordsGoOnFrom, which needs a line along the first chord.
        if (p.joint != IwContinuityType::kNone || q.joint != IwContinuityType::kNone ||
            distance >= m_tolerance || p.inward.IsZero() || q.inward.IsZero() || !PartFrom(p, q) ||
            ChordsGoOnFrom(p, q)) {
          continue;
        }
        Record(IwSolution::At({p.t, q.t}, distance));
        return {.value = true};
      }
    }
    return {};
  }

  // Whether spans that touch at these ends can't meet again.
  bool PartFrom(const End& p, const End& q) const {
    const bool areNarrow = m_a.cone.degrees + m_b.cone.degrees < kIwOpenCone;
    // Either the spans meet at most once anyway, or both are narrow and their chords lead away
    // from each other, as (1, 0, 0) and (-1, 0, 0) do with a product of -1.
    if (m_transversal || (areNarrow && p.inward.Dot(q.inward) < -kIwZero)) return true;
    if (m_a.Curve().GetDegree() >= 3 || m_b.Curve().GetDegree() >= 3) return false;
    const IwVector3d first = m_a.Curve().EvaluateSample(p.t)->derivative;
    const IwVector3d second = m_b.Curve().EvaluateSample(q.t)->derivative;
    // For degrees up to 2: the tangents at the contact are parallel but the chords are not, so the
    // spans touch there and bend apart.
    return !first.IsZero() && !second.IsZero() &&
           IwUnit(first).CrossProduct(IwUnit(second)).IsZero() &&
           IwUnit(p.inward).CrossProduct(IwUnit(q.inward)).LengthSquared() > kIwZero;
  }

  // Whether the chords cross, or overlap, beyond these ends.
  bool ChordsGoOnFrom(const End& p, const End& q) const {
    const IwLine3d line = m_a.cone.chord.Line();
    // Lines with one closest place: if it lies inside either chord, the spans may come together
    // again there.
    if (const auto at = IwClosestPointsOfLines(line, m_b.cone.chord.Line())) {
      return IsInsideChord(at->s) || IsInsideChord(at->t);
    }
    // What remains are parallel lines. Chords that lead the same way from the contact lie along
    // each other, and otherwise the other end must not fall inside the first chord.
    return p.inward.Dot(q.inward) >= kIwZero ||
           IsInsideChord(*IwLineParameterOfPoint(line, q.point));
  }

  IwResult<bool> SettleByOverlap() {
    if (m_transversal) return {};
    const IwSolutions found = m_a.Curve().FindEndOverlaps(m_a.Range(), m_b.Curve(), m_b.Range(),
                                                          m_tolerance, m_a.Hull(), m_b.Hull());
    if (!found) return {found.status};
    for (const IwSolution& solution : *found) {
      // An overlap is taken as it is, while a single point must first pass Counts. Only an overlap
      // settles the pair; after mere points the later steps still run.
      const IwResult<bool> counts =
          solution.IsRange() ? IwResult<bool>{.value = true} : Counts(solution);
      if (!counts) return counts;
      if (*counts) Record(solution);
    }
    return {.value = std::ranges::any_of(*found, &IwSolution::IsRange)};
  }

  // Boxes that share only a point allow one crossing; boxes that are apart only a near miss.
  void JudgeByBoxes() {
    const IwExtent3d& first = m_group[0]->box;
    const IwExtent3d& second = m_group[1]->box;
    if (first.IsDisjoint(second)) {
      // The cones' verdict no longer holds for a near miss, so the search must not stop after one
      // find and takes all the seeds.
      m_transversal = false;
      return;
    }
    const IwExtent3d common = *first.Intersect(second);
    // Boxes from 0 to 1 and from 1 to 2 on each axis share only the corner (1, 1, 1). The common
    // box has size 0, so there is room for one crossing at most.
    if (common.GetSize().LargestCoordinate() < IwZeroBeside(common.max.LargestCoordinate())) {
      m_transversal = true;
    }
  }

  IwResult<bool> SettleByEndOnSpan() {
    // The boxes are those of the spans in space, so shadows, which have no hull, are not judged by
    // them.
    if (m_a.Hull()) JudgeByBoxes();
    for (const WorkingSpan* span : {&m_a, &m_b}) {
      for (const IwLeafSpan::End& end : span->leaf.OwnSharpEnds()) {
        const IwResult<bool> settled = DropOnOther(*span, end.t);
        if (!settled || *settled) return settled;
      }
    }
    return {};
  }

  IwResult<bool> DropOnOther(const WorkingSpan& span, double t) {
    // Told apart by address, so span must be m_a or m_b itself and not a copy.
    const bool isFirst = &span == &m_a;
    const WorkingSpan& other = isFirst ? m_b : m_a;
    const IwSegment& chord = span.cone.chord;
    const IwLocalSolution found = other.Curve().LocalPointSolve(
        other.Range(), t == span.Range().min ? chord.start : chord.end,
        {.mode = IwSolveMode::kMinimum}, other.Range().GetMid());
    if (!found || !*found) return {};
    const double distance = (*found)->start.value;
    const double foot = (*found)->start.parameters[0];
    // With a tolerance of 0.01, a foot at an end of the other span counts only when closer than
    // 0.0001. One at 0.005 is left to the other steps, while inside the range anything below 0.01
    // is taken.
    if (distance >= m_tolerance ||
        (distance >= m_tolerance * kCloseShare && IsAtAnEnd(other.Range(), foot))) {
      return {};
    }
    Record(IwSolution::At(isFirst ? IwParameterPair{t, foot} : IwParameterPair{foot, t}, distance));
    m_foundEndOnSpan = true;
    if (!m_transversal) return {};
    const IwResult<IwVector3d> point = other.Curve().EvaluatePoint(foot);
    // If the spans meet at most once, the find settles the pair unless its foot falls inside the
    // chord, away from the dropped end. The test for a zero chord must come first, as the line
    // parameter needs a direction.
    return {point.status, span.cone.Direction().IsZero() ||
                              !IsInsideChord(*IwLineParameterOfPoint(chord.Line(), *point))};
  }

  std::vector<IwParameterPair> Seeds() const {
    if (m_transversal) {
      return {IwSeedFromChords(m_a.cone.chord, m_a.Range(), m_b.cone.chord, m_b.Range())};
    }
    const std::array corners = IwCornersOf(m_a.Range(), m_b.Range());
    return {IwMiddleOf(m_a.Range(), m_b.Range()), corners[0], corners[1], corners[2], corners[3]};
  }

  // Once an end has been recorded on the other span, a looser find at two ends, above a hundredth
  // of the tolerance, would only report the same meeting again.
  bool RepeatsEndOnSpan(const IwSolutionEnd& at) const {
    return m_foundEndOnSpan && IsAtAnEnd(m_a.Range(), at.Pair().s) &&
           IsAtAnEnd(m_b.Range(), at.Pair().t) && at.value > m_tolerance * kCloseShare;
  }

  IwStatus SearchInside() {
    if (m_a.Curve().IsDegenerate(kIwZero) || m_b.Curve().IsDegenerate(kIwZero)) {
      return IwStatus::kSuccess;
    }
    std::vector<IwParameterPair> seeds = Seeds();
    // Goes by index because twins are appended during the loop, which would invalidate iterators.
    // Each of the first five seeds adds at most one, so there are never more than ten.
    for (size_t i = 0; i < seeds.size(); ++i) {
      const IwLocalSolution found = m_a.Curve().LocalCurveIntersect(
          m_a.Range(), m_b.Curve(), m_b.Range(), m_tolerance, seeds[i]);
      if (!found) return found.status;
      if (!*found) continue;
      const IwSolution& crossing = **found;
      const IwResult<bool> counts = Counts(crossing);
      if (!counts) return counts.status;
      if (!*counts || RepeatsEndOnSpan(crossing.start)) continue;
      Record(crossing);
      if (m_transversal || i >= kFirstSeeds) continue;
      // Near a tangential contact a second crossing may lie close by. It is fed back as a seed so
      // that it passes the same checks as the others.
      const auto twin =
          IwRefineTangentialIntersection(m_a.Part(), m_b.Part(), crossing.start.Pair());
      if (!twin) return twin.status;
      if (*twin) seeds.push_back(**twin);
    }
    return IwStatus::kSuccess;
  }

  IwCCIGlobalSolver& m_solver;
  const IwNodeGroup& m_group;
  double m_tolerance;
  WorkingSpan m_a;
  WorkingSpan m_b;
  IwYieldedEnd m_adjacency;
  bool m_transversal;  // the spans meet at most once
  bool m_foundEndOnSpan = false;
};

IwResult<IwGlobalSolver::Leaves> IwCCIGlobalSolver::LocalSolve(const IwNodeGroup& group) {
  const IwCurveSpan* first = IwSpanOf(*group[0]);
  const IwCurveSpan* second = IwSpanOf(*group[1]);
  if (!first || !second) return {IwStatus::kNoObject};
  std::optional<IwVector3d> view;
  if (GetMode() == IwSolveMode::kProjectedIntersect) view = GetQuestion().reference->direction;
  // The boxes are computed afresh from the spans. Widening one by the tolerance is enough, since
  // only the gap between the two counts.
  if (IsOneSmoothStretch(group) || IwWidened(IwCurveCache::ComputeSpanBox(*first), GetTolerance())
                                       .Disjoint(IwCurveCache::ComputeSpanBox(*second), view)) {
    return {};
  }
  if (GetMode() == IwSolveMode::kInterference) {
    AddToInterference(group);
    return {};
  }
  return {
      SpanPair(*this, group, view ? std::optional(IwPlane3d{{}, *view}) : std::nullopt).Solve()};
}

// The running summary lives in the one record instead of in members: it is read back, extended by
// this pair and written again.
void IwCCIGlobalSolver::AddToInterference(const IwNodeGroup& group) {
  IwSolutionArray& records = GetSolutions();
  IwInterference summary;
  if (records.empty()) {
    records.Add({.parameterCount = 7, .nodes = {group[0], group[1]}});
  } else {
    summary = IwInterference::From(records[0]);
  }
  summary.box = summary.box.Union(*group[0]->box.Widened(GetTolerance()).Intersect(group[1]->box));
  ++summary.leafPairs;
  for (size_t i = 0; i < group.size(); ++i) {
    const auto [start, end] = IwSpanOf(*group[i])->GetInterval();
    // Ranges grow by whole leaves and fill gaps: spans over 0 to 1 and then 3 to 4 leave the range
    // 0 to 4.
    summary.ranges[i].AddValue(start);
    summary.ranges[i].AddValue(end);
  }
  summary.WriteTo(records[0]);
}

IwInterference IwInterference::From(const IwSolution& record) {
  const auto& s = record.start.parameters;
  const auto& e = record.end.parameters;
  return {{{s[0], s[1], s[2]}, {s[3], s[4], s[5]}}, s[6], {{{e[0], e[1]}, {e[2], e[3]}}}};
}

// Has to keep the same layout as From, which reads these values back for the next leaf pair.
void IwInterference::WriteTo(IwSolution& record) const {
  record.start.parameters = {box.min.x, box.min.y, box.min.z, box.max.x,
                             box.max.y, box.max.z, leafPairs};
  record.end.parameters = {ranges[0].min, ranges[0].max, ranges[1].min, ranges[1].max};
}

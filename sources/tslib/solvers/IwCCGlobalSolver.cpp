/*
 * Finds where two curves are nearest, farthest or stationary to each other, or at an asked
 * distance or angle, on pairs of leaf spans from two trees. LocalSolve takes a pair through a
 * fixed order: crossings and end pairs are recorded first, hulls and cones then try to rule the
 * pair out, and what is left is searched from sharp ends and from seeds. The early records tighten
 * the bound that the hulls are tested against. Seeds mostly begin as fractions of the chords and
 * become curve parameters before the local search uses them.
 */
#include "sources/tslib/solvers/IwCCGlobalSolver.h"

#include "sources/tslib/curves/IwProjectedCurve.h"
#include "sources/tslib/geometry/SegmentIntersections.h"
#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/IwCPGlobalSolver.h"

namespace {

using enum IwSolveMode;

// SeedsAtEqualRadii gives up with kError once this many seeds, the middle included, have come
// together, so at most 39 are searched.
constexpr size_t kTooManySeeds = 40;

// Counts on the order of the enumerators: a mode declared between kPlaneSigned and kPlaneFarthest
// is taken for a plane mode, so adding one there changes this test.
bool IsPlaneMode(IwSolveMode mode) { return mode >= kPlaneSigned && mode <= kPlaneFarthest; }
// Curves that cross in the view are nearest there.
bool SeeksNearestInView(IwSolveMode mode) { return mode == kPlaneNearest || mode == kLineNearest; }
bool IsLineMode(IwSolveMode mode) { return mode == kLineNearest || mode == kLineFarthest; }

// As fractions of the chords, each once.
std::vector<IwParameterPair> PairsAtDistance(const IwSegment& a, const IwSegment& b,
                                             double distance) {
  constexpr IwExtent1d kChord{0, 1};
  const auto pairs = IwEqualDistancePoints(a.Line(), b.Line(), distance);
  if (!pairs) return {};
  std::vector<IwParameterPair> distinct;
  for (const IwParameterPair& pair : *pairs) {
    // Clamping can make different pairs equal: (1.2, 0.5) and (1.7, 0.5) both become (1, 0.5). So
    // repeats are looked for only afterwards.
    const IwParameterPair at{kChord.Clamp(pair.s), kChord.Clamp(pair.t)};
    const auto isSame = [&](IwParameterPair o) {
      return IwAreEqual(o.s, at.s) && IwAreEqual(o.t, at.t);
    };
    if (std::ranges::none_of(distinct, isSame)) distinct.push_back(at);
  }
  return distinct;
}

// The place on the span next to a point of its chord. A straight rational span may run through most
// of its length in a small part of its range.
double ParameterNear(const IwLeafSpan& span, double fraction) {
  // The even share of the range, 3 for a fraction of 0.25 on a range from 2 to 6. It is also the
  // fallback when the search below fails or finds nothing, as the result is only a place to start
  // from.
  const double even = span.Range().Evaluate(fraction);
  if (!span.Curve().IsRational()) return even;
  const IwLocalSolution nearest = span.Curve().LocalPointSolve(
      span.Range(), span.Cone().chord.At(fraction), {.mode = kMinimum}, even);
  return nearest && *nearest ? (*nearest)->start.parameters[0] : even;
}

}  // namespace

// A curve is no point from which a ray could start.
IwSolveMode IwCCGlobalSolver::GetBoxMode() const {
  return GetMode() == kRayHit ? kAlongDirection : GetMode();
}

bool IwCCGlobalSolver::IsSolutionPossible(const IwNodeGroup& group) const {
  const IwSolveMode mode = GetMode();
  if (mode == kTangentCircle) {
    // A circle of radius value that touches both curves bridges at most its diameter. With a value
    // of 3, boxes 7 apart are dropped because 7 exceeds 6.
    return std::sqrt(group[0]->box.SquaredDistance(group[1]->box)) <= 2 * *GetQuestion().value;
  }
  if (mode != kStationary && mode != kProjectedStationary) {
    return IwGlobalSolver::IsSolutionPossible(group);
  }
  const std::optional<IwTangentCone> a = IwConeOf(*group[0]);
  const std::optional<IwTangentCone> b = IwConeOf(*group[1]);
  // Without both cones, or where the two together open too wide, directions prove nothing and the
  // pair has to stay.
  if (!a || !b || a->degrees + b->degrees > kIwOpenCone) return true;
  if (mode == kStationary) return !a->CrossesSteeply(*b) && !a->LiesApartFrom(*b);
  // Depth along the direction doesn't matter in this mode, so the cones are compared by their
  // shadows on a plane across it.
  const IwPlane3d plane{a->chord.start, GetQuestion().reference->direction};
  return !a->ProjectedOn(plane).CrossesSteeply(b->ProjectedOn(plane));
}

// Solutions go straight to Record, so the returned leaves stay empty and only the status tells the
// caller anything. HullsAllow has to come after RecordEndPairs, or it would test against a looser
// bound.
IwResult<IwGlobalSolver::Leaves> IwCCGlobalSolver::LocalSolve(const IwNodeGroup& group) {
  const IwCurveSpan* first = IwSpanOf(*group[0]);
  const IwCurveSpan* second = IwSpanOf(*group[1]);
  if (!first || !second) return {IwStatus::kNoObject};
  const Pair pair{{*first, m_intervals[0]}, {*second, m_intervals[1]}, group};
  if (!pair.a.TakesPart() || !pair.b.TakesPart()) return {};

  if (const IwStatus status = RecordCrossing(pair); IwFailed(status)) return {status};
  RecordEndPairs(pair);
  if (!HullsAllow(pair) || !ConesAllow(pair)) return {};
  if (const IwStatus status = SearchFromEnds(pair); IwFailed(status)) return {status};
  const IwResult<Seeds> seeds = SeedsFor(pair);
  if (!seeds) return {seeds.status};
  const bool found = SearchFrom(pair, *seeds);
  // The corners are a second try. A tangent circle gets it in any case, since one find doesn't
  // show that there are no others; the other modes get it only when a lone seed led nowhere.
  if (GetMode() == kTangentCircle || (!found && seeds->size() == 1)) {
    SearchFrom(pair, IwCornersOf(pair.a.Range(), pair.b.Range()));
  }
  return {};
}

void IwCCGlobalSolver::Record(const Pair& pair, IwSolution solution) {
  solution.parameterCount = 2;
  IwGlobalSolver::Record(solution, pair.group, IwSolutionOrder::kByValueThenParameters);
}

// Both shadows fall on the same plane through the origin, so they can be compared. Projection
// keeps fractions along a chord, which lets seeds found on the shadows serve the spans themselves.
std::array<IwSegment, 2> IwCCGlobalSolver::ChordsOf(const Pair& pair) const {
  if (!SeeksNearestInView(GetMode())) return {pair.a.Cone().chord, pair.b.Cone().chord};
  const IwPlane3d screen{{}, GetQuestion().reference->direction};
  return {pair.a.Cone().ProjectedOn(screen).chord, pair.b.Cone().ProjectedOn(screen).chord};
}

IwStatus IwCCGlobalSolver::RecordCrossing(const Pair& pair) {
  const auto& [a, b, group] = pair;
  std::optional<IwVector3d> view;
  if (SeeksNearestInView(GetMode())) view = GetQuestion().reference->direction;
  // Only kMinimum and the two modes that seek the nearest in the view go on from here. For them a
  // crossing is as near as curves can get, so it is worth finding before any other search.
  if ((GetMode() != kMinimum && !view) ||
      IwWidened(a.Hull(), GetTolerance()).Disjoint(b.Hull(), view)) {
    return IwStatus::kSuccess;
  }
  const auto crossingOf = [&](const IwCurve& first, const IwCurve& second) {
    const auto [p, q] = ChordsOf(pair);
    return first.LocalCurveIntersect(a.Range(), second, b.Range(), GetTolerance(),
                                     IwSeedFromChords(p, a.Range(), q, b.Range()));
  };
  // Without a view the normal is zero, but then the curves are intersected in space and the screen
  // isn't used.
  const IwPlane3d screen{{}, view.value_or(IwVector3d{})};
  const IwLocalSolution crossing = view ? crossingOf(IwProjectedCurve(nullptr, a.Curve(), screen),
                                                     IwProjectedCurve(nullptr, b.Curve(), screen))
                                        : crossingOf(a.Curve(), b.Curve());
  if (crossing && *crossing) Record(pair, **crossing);
  return crossing.status;
}

// The ends of the spans tighten the bound. As records they also see to it that a bound never stands
// without a solution.
void IwCCGlobalSolver::RecordEndPairs(const Pair& pair) {
  if (GetMode() != kMinimum && GetMode() != kMaximum) return;
  for (const IwLeafSpan::End& p : pair.a.Ends()) {
    for (const IwLeafSpan::End& q : pair.b.Ends()) {
      const double squared = (p.point - q.point).LengthSquared();
      // The bound is a squared distance, so the root is taken only for the record: ends that
      // differ by 3 and 4 along two axes give 25 here and 5 there. A tie with the bound is
      // recorded for the maximum but not for the minimum.
      if (GetMode() == kMinimum ? squared < GetBound() : squared >= GetBound()) {
        Record(pair, IwSolution::At({p.t, q.t}, std::sqrt(squared)));
      }
    }
  }
}

bool IwCCGlobalSolver::HullsAllow(const Pair& pair) const {
  if (GetBoxMode() == kAlongDirection) {
    return !IwWidened(pair.a.Hull(), GetTolerance())
                .Disjoint(pair.b.Hull(), GetQuestion().reference->direction);
  }
  if (GetMode() != kMinimum) return true;
  // Each hull takes half of the reach. With a bound of 25 and a tolerance of 0.01 both grow by
  // 2.505, so hulls more than 5.01 apart are ruled out.
  const double half = (IwSqrt(GetBound()) + GetTolerance()) / 2;
  return !IwWidened(pair.a.Hull(), half).Disjoint(IwWidened(pair.b.Hull(), half));
}

bool IwCCGlobalSolver::ConesAllow(const Pair& pair) const {
  const IwSolveMode mode = GetMode();
  const bool isSeen = IsPlaneMode(mode) || IsLineMode(mode);
  // Between smooth joints an extremum needs a common normal, which the cones can exclude. At a
  // sharp joint it may sit on the corner without one, so there the cones must not reject the pair.
  const bool needsNormal = (mode == kMinimum || mode == kMaximum || isSeen) &&
                           pair.a.Joints().AreSmooth() && pair.b.Joints().AreSmooth();
  if (mode != kStationary && !needsNormal) return true;
  const IwTangentCone a = needsNormal ? pair.a.ConeWithJoints() : pair.a.Cone();
  const IwTangentCone b = needsNormal ? pair.b.ConeWithJoints() : pair.b.Cone();
  if (!isSeen) return !a.CrossesSteeply(b) && !a.LiesApartFrom(b);

  const IwPlane3d plane{a.chord.start, GetQuestion().reference->direction};
  // Spans that seem to cross are nearest there, at whatever angle.
  if (mode == kLineNearest && !pair.a.Hull().Disjoint(pair.b.Hull(), plane.normal)) return true;
  if (a.CrossesSteeply(b)) return false;
  return IsPlaneMode(mode) ? !a.ProjectedOn(plane).CrossesSteeply(b.ProjectedOn(plane))
                           : !a.ProjectedOn(plane).LiesApartFrom(b.ProjectedOn(plane));
}

IwStatus IwCCGlobalSolver::SearchFromEnds(const Pair& pair) {
  if (IwExtremumKindOf(GetMode()) == IwExtremumKind::kNone) return IwStatus::kSuccess;
  // The first pass drops the ends of a onto b, the second those of b onto a. The value of from
  // tells the search which side its fixed point is on, so that signed offsets and angles run from
  // a to b in both passes.
  for (const IwMeasureFrom from : {IwMeasureFrom::kPoint, IwMeasureFrom::kCurve}) {
    const bool endsFirst = from == IwMeasureFrom::kPoint;
    const IwLeafSpan& searched = endsFirst ? pair.b : pair.a;
    for (const IwLeafSpan::End& end : (endsFirst ? pair.a : pair.b).OwnSharpEnds()) {
      const auto record = [&](const IwSolution& found) {
        const double t = found.start.parameters[0];
        // The parameter on a comes first whichever span was searched: an end of b at 2 with a find
        // at 0.3 on a gives {0.3, 2}.
        const auto at = endsFirst ? IwParameterPair{end.t, t} : IwParameterPair{t, end.t};
        Record(pair, IwSolution::At(at, found.start.value));
      };
      const IwPointSearch search{searched, end.point, GetQuestion(), from};
      const IwExtent1d range = searched.Range();
      // The first seed that finds something ends the tries for this end, while a failure ends the
      // whole search.
      for (const double seed : {range.GetMid(), range.min, range.max}) {
        const IwLocalSolution found = search.From(seed);
        if (!found) return found.status;
        if (!*found) continue;
        record(**found);
        break;
      }
      const auto atEnds = search.AtSharpEnds();
      if (!atEnds) return atEnds.status;
      std::ranges::for_each(*atEnds, record);
    }
  }
  return IwStatus::kSuccess;
}

IwResult<IwCCGlobalSolver::Seeds> IwCCGlobalSolver::SeedsFor(const Pair& pair) const {
  if (GetMode() == kRotationAngle) return SeedsAtEqualRadii(pair);
  const auto [a, b] = ChordsOf(pair);
  const bool seeksNearest = GetMode() == kMinimum || GetMode() == kLineNearest;
  Seeds seeds;
  if (GetMode() == kAtDistance) seeds = PairsAtDistance(a, b, *GetQuestion().value);
  // A chord without length has no direction to measure with, so such pairs keep only the middle
  // seed.
  if (seeksNearest && !(a.end - a.start).IsZero() && !(b.end - b.start).IsZero()) {
    const IwResult<IwClosePairs> closest = IwSegmentSegmentClosest(a, b, GetTolerance());
    if (!closest) return {closest.status};
    for (const IwClosePair& close : *closest) seeds.push_back({close.s, close.t});
  }
  // The middle joins the seeds unless kAtDistance already has pairs of its own, so the list is
  // never empty.
  if (seeds.empty() || GetMode() != kAtDistance) seeds.push_back({0.5, 0.5});
  for (auto& [s, t] : seeds) {
    s = ParameterNear(pair.a, s);
    t = ParameterNear(pair.b, t);
  }
  return {.value = std::move(seeds)};
}

// The middle, and where one span is as far from the axis as the start of the other.
IwResult<IwCCGlobalSolver::Seeds> IwCCGlobalSolver::SeedsAtEqualRadii(const Pair& pair) const {
  const IwParameterPair middle = IwMiddleOf(pair.a.Range(), pair.b.Range());
  const IwReference& axis = *GetQuestion().reference;
  Seeds seeds{middle};
  for (const size_t index : {1u, 0u}) {
    const IwLeafSpan& searched = index == 0 ? pair.a : pair.b;
    const IwVector3d& start = (index == 0 ? pair.b : pair.a).Cone().chord.start;
    // The cast holds only because the trees belong to curve caches; a tree with another kind of
    // owner must not reach this solver.
    const auto& cache = static_cast<const IwCurveCache&>(*pair.group[index]->tree->GetOwner());
    const IwSolutions found = cache.GetCurve().GlobalPropertySolve(
        searched.Range(), {IwProperty::kDistanceFromAxis, GetTolerance(),
                           IwRadialVector(axis, start).Length(), axis});
    for (const IwSolution& solution : *found) {
      // Only the searched parameter is replaced. With ranges from 0 to 1 and 0 to 4, a find at 3
      // on b gives the seed {0.5, 3}.
      IwParameterPair& seed = seeds.emplace_back(middle);
      (index == 0 ? seed.s : seed.t) = solution.start.parameters[0];
    }
  }
  if (seeds.size() >= kTooManySeeds) return {IwStatus::kError};
  return {.value = std::move(seeds)};
}

// A seed whose search fails is passed over like one that finds nothing, and the rest are still
// tried after a find.
bool IwCCGlobalSolver::SearchFrom(const Pair& pair, std::span<const IwParameterPair> seeds) {
  bool foundAny = false;
  for (const IwParameterPair& seed : seeds) {
    const IwLocalSolution found = pair.a.Curve().LocalCurveSolve(
        pair.a.Range(), pair.b.Curve(), pair.b.Range(), GetQuestion(), seed);
    if (!found || !*found) continue;
    Record(pair, **found);
    foundAny = true;
  }
  return foundAny;
}

/*
 * Finds where two curves meet at their ends and the stretch along which they run together. Both
 * entry points project the ends of each curve onto the other, order the hits along the first
 * curve, and take the outermost two as the limits of a possible overlap, which is then checked and
 * perhaps split at a much closer pair inside. For whole curves, closed ones are first halved, and
 * the caller also learns whether a search is still needed. For parts with optional hulls, ends
 * that don't bound an overlap are returned as points.
 */
#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/Overlaps.h"

namespace {

using EndContacts = IwCurve::EndContacts;

constexpr double kShortestOverlap = 1e-6;  // in parameter, of whole curves
constexpr double kTouchingEnd = 1e-10;     // an overlap with an end so close isn't split
constexpr double kInnerShare = 0.05;       // of an overlap, within which it isn't split

struct CurveEnd {
  double t = 0;
  IwVector3d point;
  // Points from the end into the part, so the derivative at the upper end is negated.
  IwVector3d inward;
};
using CurveEnds = std::array<CurveEnd, 2>;

IwResult<CurveEnds> EndsOf(const IwCurvePart& part) {
  const auto [min, max] = part.interval;
  const IwResult<IwCurveSample> start = part.curve.EvaluateSample(min);
  // Taken from the left, because at a break in the curve the derivative from the right would
  // belong to the piece beyond the part.
  const IwResult<IwCurveSample> end = part.curve.EvaluateSample(max, IwSide::kFromLeft);
  return {start ? end.status : start.status,
          {{{min, start->point, start->derivative}, {max, end->point, -end->derivative}}}};
}

// The ends of each curve that lie on the other, in order along the first. `locate` finds an end on
// a part.
template <class Locate>
IwResult<IwFew<IwSolution, 4>> EndsOnOther(const IwCurveMeeting& meeting, const CurveEnds& a,
                                           const CurveEnds& b, const Locate& locate) {
  IwFew<IwSolution, 4> found;
  // The ends of a limit its interval, so its start goes first and its end last, with the ends of b
  // between them. Each end adds at most one record, so four places suffice.
  for (const CurveEnd* end : {&a[0], &b[0], &b[1], &a[1]}) {
    const bool isOfFirst = end == &a[0] || end == &a[1];
    const IwResult<std::optional<IwPointOnCurve>> foot =
        locate(*end, isOfFirst ? meeting.b : meeting.a);
    if (!foot) return {foot.status};
    // A hit exactly at the tolerance is already too far.
    if (!*foot || (*foot)->distance >= meeting.tolerance) continue;
    const double t = (*foot)->parameter;
    found.Add(IwSolution::At(isOfFirst ? IwParameterPair{end->t, t} : IwParameterPair{t, end->t},
                             (*foot)->distance));
    const size_t last = found.size() - 1;
    // When b runs against a, its start may land at 0.8 on a and its end at 0.3. The two are then
    // swapped to keep the order along a. If the record before is the start of a, nothing can lie
    // below it and no swap happens.
    if (end == &b[1] && last > 0 && found[last - 1].start.Pair().s > t) {
      std::swap(found[last - 1], found[last]);
    }
  }
  return {.value = found};
}

// Two hits with the same parameter on either curve don't span a stretch. A single hit, passed as
// both first and last, also answers true.
bool ShareAParameter(const IwSolution& first, const IwSolution& last) {
  const auto [onA, onB] = IwSpansBetween(first.start.Pair(), last.start.Pair());
  return onA.GetLength() < kIwZero || onB.GetLength() < kIwZero;
}

// The closest pair of all, when it is much closer than both ends of an overlap.
IwLocalSolution WaistBetween(const IwCurveMeeting& meeting, const IwSolution& first,
                             const IwSolution& last, double touching) {
  const double narrower = std::min(first.start.value, last.start.value);
  // If one end already touches, no pair can be much closer than both ends, and the search is
  // spared.
  if (narrower <= touching) return {};
  // The search covers the whole intervals, so the result may lie outside the overlap and its place
  // has to be tested afterwards.
  const IwLocalSolution closest = meeting.ClosestPairIn(meeting.a.interval, meeting.b.interval);
  if (!closest || !*closest) return closest;
  const IwSolutionEnd& at = (*closest)->start;
  const bool isInside = IwIsStrictlyBetween(first.start.Pair().s, at.Pair().s, last.start.Pair().s);
  // With ends 0.004 and 0.006 apart, a waist must be closer than 0.002 and lie strictly between
  // them along the first curve.
  return isInside && at.value < narrower / 2 ? closest : IwLocalSolution{};
}

// A crossing well inside an overlap, found from its wider end.
IwLocalSolution CrossingBetween(const IwCurveMeeting& meeting, const IwSolution& first,
                                const IwSolution& last, double touching) {
  // Measured against the wider end, this also serves an overlap that touches at one end, where
  // WaistBetween gives up. With ends 0 and 0.008 apart, a crossing closer than 0.004 counts.
  const IwSolutionEnd& wider = first.start.value > last.start.value ? first.start : last.start;
  if (wider.value <= touching) return {};
  const auto [onA, onB] = IwSpansBetween(first.start.Pair(), last.start.Pair());
  const IwLocalSolution crossing = meeting.a.curve.LocalCurveIntersect(
      onA, meeting.b.curve, onB, meeting.tolerance, wider.Pair());
  if (!crossing || !*crossing) return crossing;
  const IwSolutionEnd& at = (*crossing)->start;
  // A crossing near an end would split off a sliver. For an overlap over [2, 4] it has to lie
  // between 2.1 and 3.9.
  const bool isInside =
      IwIsStrictlyBetween(onA.Evaluate(kInnerShare), at.Pair().s, onA.Evaluate(1 - kInnerShare));
  return isInside && at.value < wider.value / 2 ? crossing : IwLocalSolution{};
}

// With a waist, two ranges are added that share it, so its smaller distance is kept as the value
// of an end. Without one, a single range runs from first to last.
void AddOverlap(const IwSolution& first, const std::optional<IwSolution>& waist,
                const IwSolution& last, IwSolutionArray& records) {
  if (waist) records.Add(IwSolution::Between(first, *waist));
  records.Add(IwSolution::Between(waist.value_or(first), last));
}

// Whole curves.

void AddEndContacts(const CurveEnds& a, const CurveEnds& b, double tolerance,
                    IwSolutionArray& records) {
  for (const CurveEnd& p : a) {
    for (const CurveEnd& q : b) {
      const double distance = p.point.DistanceTo(q.point);
      // A negative product means the curves leave the common point in opposing directions, as two
      // pieces of one path do: (1, 0, 0) and (-1, 0, 0) give -1. Ends that set off the same way
      // give a positive product and are left to the overlap test.
      if (distance < tolerance && p.inward.Dot(q.inward) < 0) {
        records.Add(IwSolution::At({p.t, q.t}, distance));
      }
    }
  }
}

// Answers whether the overlap covers both curves.
IwResult<bool> AddOverlapOfEnds(const IwCurveMeeting& meeting, const CurveEnds& a,
                                const CurveEnds& b, IwSolutionArray& records) {
  const auto ends = EndsOnOther(meeting, a, b, [&](const CurveEnd& end, const IwCurvePart& part) {
    return part.curve.FindPointParameterOriented(part.interval, end.point, end.inward,
                                                 meeting.tolerance);
  });
  if (!ends || ends->empty()) return {ends.status};
  const IwSolution& first = (*ends)[0];
  const IwSolution& last = (*ends)[ends->size() - 1];
  const auto [onA, onB] = IwSpansBetween(first.start.Pair(), last.start.Pair());
  // A single hit has spans of zero length and ends here too. The answer is then false, so the
  // caller still searches.
  if (std::min(onA.GetLength(), onB.GetLength()) <= kShortestOverlap) return {};
  if (first.start.Pair().s > last.start.Pair().s) IwReportStatus(IwStatus::kError);
  // Hits at the ends don't prove an overlap, as the curves may bulge apart between them.
  const IwResult<bool> together = meeting.StayTogether(first.start.Pair(), last.start.Pair());
  if (!together || !*together) return {together.status};
  const IwLocalSolution waist = WaistBetween(meeting, first, last, kTouchingEnd);
  if (!waist) return {waist.status};
  AddOverlap(first, *waist, last, records);
  // Both curves have to be covered. With a over [0, 1] and b over [0, 2], an overlap over [1, 2]
  // of b covers a but not b, and the rest of b still needs a search.
  return {.value = std::abs(onA.GetLength() - meeting.a.interval.GetLength()) < kIwZero &&
                   std::abs(onB.GetLength() - meeting.b.interval.GetLength()) < kIwZero};
}

// A closed curve has no ends to go by, so its halves are asked.
IwResult<EndContacts> ContactsOfHalves(IwCurveMeeting meeting,
                                       IwCurvePart IwCurveMeeting::*closed) {
  const IwExtent1d whole = (meeting.*closed).interval;
  // Starts as false, since the loop can only switch it on: one half that needs a search is enough.
  EndContacts contacts{.solutions = IwSolutionArray(), .needsSearch = false};
  IwGlobalSolver recorder;
  // The solver has no trees to descend here and serves only to collect records. It keeps the
  // address of the array, so contacts must not be moved before the last AddSolution.
  recorder.Prepare({.mode = IwSolveMode::kWithinTolerance, .keepAll = true}, contacts.solutions);
  for (const IwExtent1d half :
       {IwExtent1d{whole.min, whole.GetMid()}, IwExtent1d{whole.GetMid(), whole.max}}) {
    (meeting.*closed).interval = half;
    const IwResult<EndContacts> found = meeting.a.curve.FindEndContactsAndOverlaps(
        meeting.a.interval, meeting.b.curve, meeting.b.interval, meeting.tolerance);
    if (!found) return found;
    for (const IwSolution& solution : found->solutions) {
      recorder.AddSolution(solution, IwSolutionOrder::kByParameters);
    }
    contacts.needsSearch |= found->needsSearch;
  }
  return {.value = std::move(contacts)};
}

}  // namespace

IwResult<EndContacts> IwCurve::FindEndContactsAndOverlaps(IwExtent1d interval, const IwCurve& other,
                                                          IwExtent1d otherInterval,
                                                          double tolerance) const {
  const IwCurveMeeting meeting{{*this, interval}, {other, otherInterval}, tolerance};
  EndContacts contacts{.solutions = IwSolutionArray()};
  if (IsDegenerate(kIwZero)) return {.value = contacts};
  if (IsClosed(interval, tolerance)) return ContactsOfHalves(meeting, &IwCurveMeeting::a);
  if (other.IsClosed(otherInterval, tolerance))
    return ContactsOfHalves(meeting, &IwCurveMeeting::b);

  const IwResult<CurveEnds> a = EndsOf(meeting.a);
  const IwResult<CurveEnds> b = EndsOf(meeting.b);
  if (!a || !b) return {a ? b.status : a.status, contacts};
  // The contacts of ends are recorded before the overlap, and the stable sort below keeps them in
  // front when both start at the same parameter of the first curve.
  AddEndContacts(*a, *b, tolerance, contacts.solutions);
  const IwResult<bool> covers = AddOverlapOfEnds(meeting, *a, *b, contacts.solutions);
  // Only an overlap over both whole curves settles the matter. Intersection::BySearch then returns
  // these records without searching, merging or checking.
  contacts.needsSearch = !*covers;
  std::ranges::stable_sort(contacts.solutions, {},
                           [](const IwSolution& solution) { return solution.start.Pair().s; });
  return {covers.status, std::move(contacts)};
}

IwSolutions IwCurve::FindEndOverlaps(IwExtent1d interval, const IwCurve& other,
                                     IwExtent1d otherInterval, double tolerance,
                                     const IwPseudoBox* box, const IwPseudoBox* otherBox) const {
  const IwCurveMeeting meeting{{*this, interval}, {other, otherInterval}, tolerance};
  const IwResult<CurveEnds> a = EndsOf(meeting.a);
  const IwResult<CurveEnds> b = EndsOf(meeting.b);
  if (!a || !b) return {a ? b.status : a.status};
  const auto locate = [&](const CurveEnd& end,
                          const IwCurvePart& part) -> IwResult<std::optional<IwPointOnCurve>> {
    // The hull is chosen by the address of the part, so EndsOnOther has to hand over the meeting's
    // own parts and not copies.
    const IwPseudoBox* hull = &part == &meeting.a ? box : otherBox;
    // The hull is optional. An end at least a tolerance away from it is passed over without the
    // cost of a local solve.
    if (hull && *hull->DistanceToPoint(end.point) >= tolerance) return {};
    const IwLocalSolution foot = part.curve.LocalPointSolve(
        part.interval, end.point, {.mode = IwSolveMode::kMinimum}, part.interval.GetMid());
    if (!foot || !*foot) return {foot.status};
    return {.value = IwPointOnCurve{(*foot)->start.parameters[0], (*foot)->start.value}};
  };
  const auto ends = EndsOnOther(meeting, *a, *b, locate);
  if (!ends || ends->empty()) return {ends.status};

  const IwSolution& first = (*ends)[0];
  const IwSolution& last = (*ends)[ends->size() - 1];
  const IwParameterPair from = first.start.Pair();
  const IwParameterPair to = last.start.Pair();
  const bool hasLength = !IwAreEqual(to.s, from.s) && !IwAreEqual(to.t, from.t);
  // Without length on both curves there is no overlap to check, and the default answer sends the
  // hits on as points.
  const IwResult<bool> together = hasLength ? meeting.StayTogether(from, to) : IwResult<bool>{};
  if (!together) return {together.status};
  IwSolutions found;
  if (!*together) {
    found.value.Add(first);
    // The second point is added only when it differs on both curves, so a single hit isn't
    // recorded twice.
    if (!ShareAParameter(first, last)) found.value.Add(last);
    return found;
  }
  // What counts as touching grows with the size of the coordinates: at 1000 it is a thousand times
  // kIwZero.
  const double rounding = (*a)[0].point.LargestCoordinate() * kIwZero;
  IwLocalSolution waist = WaistBetween(meeting, first, last, rounding);
  // A crossing is tried only when no waist was found, which includes the case of one touching end.
  if (waist && !*waist) waist = CrossingBetween(meeting, first, last, rounding);
  if (!waist) return {waist.status};
  AddOverlap(first, *waist, last, found.value);
  return found;
}

/*
 * Joins neighbouring records of an intersection into overlaps, and then corrects overlaps that are
 * really points or hide a crossing. MergeNeighbours compares the last kept record with the next
 * one through BelongTogether, which probes the curves if a gap lies between them, and Absorb
 * extends the kept record. CheckOverlaps looks for a waist in short overlaps and splits them
 * there. Both change the array in place and stop at the first failure, which can leave it partly
 * changed.
 */
#include "sources/tslib/solvers/Overlaps.h"

namespace {

constexpr int kSamplesBeyondDegree = 3;
constexpr double kCloseParameter = 1e-6;
constexpr double kFarShare = 0.1;       // of an interval: records so far apart on one curve are two
constexpr double kSmallGap = 1e-3;      // of an interval: over such a gap two probes are enough
constexpr double kProbeOnFirst = 0.45;  // fractions of a gap that no symmetry singles out
constexpr double kProbeOnSecond = 0.38;
constexpr double kPointShare = 0.1;  // of the tolerance: an overlap so short is a point
// Ratios of the distances at the two ends of an overlap, and of the lengths of two overlaps.
constexpr double kWedge = 1e5;
constexpr double kNarrowing = 100;
constexpr double kUnequalLengths = 1e3;
constexpr double kShortOverlap = 0.1;  // of the shorter curve; a longer one is taken as it is
constexpr double kTinySpan = 1e-10;    // of an interval and 1
constexpr double kInnerMargin = 0.01;  // of an overlap, within which it isn't split

bool IsWedge(const IwSolution& overlap, double rounding) {
  const auto [least, most] = IwExtent1d::Spanning(overlap.start.value, overlap.end.value);
  // Ends at distances 1e-3 and 1e-9 make a wedge, since their ratio is 1e6. Distances within
  // rounding have no meaningful ratio, so the larger one must exceed it.
  return most > rounding && most > kWedge * least;
}

// Where one curve turns round and runs back along the other.
bool TurnsBack(const IwSolution& kept, const IwSolution& next) {
  const double first = kept.end.Pair().t - kept.start.Pair().t;
  const double second = next.end.Pair().t - next.start.Pair().t;
  // Opposite signs mean opposite directions: t from 2 to 5 and then from 5 to 3 gives 3 and -2.
  // Very short runs are left out, because their direction may be noise.
  return first * second < 0 && std::min(std::abs(first), std::abs(second)) > kCloseParameter;
}

// Two overlaps that meet at a true crossing keep it as their common end.
bool StayApart(const IwSolution& kept, const IwSolution& next, double rounding) {
  if (!kept.IsRange() || !next.IsRange()) return false;
  if (TurnsBack(kept, next)) return true;
  if (!IsWedge(kept, rounding) && !IsWedge(next, rounding)) return false;
  const auto narrows = [](const IwSolution& s) { return s.start.value > kNarrowing * s.end.value; };
  const auto length = [](const IwSolution& s) {
    // The lower bound keeps the ratio of the lengths meaningful when an overlap has next to no
    // length.
    return std::max(s.end.Pair().s - s.start.Pair().s, kIwZero);
  };
  const auto [shorter, longer] = IwExtent1d::Spanning(length(kept), length(next));
  // At a crossing the first overlap narrows towards the joint and the second widens from it. If
  // both narrow, the joint is no such place, and if one is over a thousand times longer, the short
  // one is taken as part of it.
  return !(narrows(kept) && narrows(next)) && longer <= kUnequalLengths * shorter;
}

void ShrinkToPoint(IwSolution& overlap) {
  overlap.type = IwSolutionType::kSingleValue;
  // A single value is read from its start, so the closer end has to be moved there. On a tie the
  // start stays.
  if (overlap.end.value < overlap.start.value) overlap.start = overlap.end;
}

// The parameter on `onto` of the point of `from` at this fraction, when it lies there.
IwResult<std::optional<IwPointOnCurve>> Probe(const IwCurvePart& from, double fraction,
                                              const IwCurvePart& onto, double tolerance) {
  const IwResult<IwVector3d> point = from.curve.EvaluatePoint(from.interval.Evaluate(fraction));
  if (!point) return {point.status};
  return onto.curve.FindPointParameter(onto.interval, *point, tolerance, onto.interval.GetMid());
}

IwResult<bool> IsGapClosed(const IwCurveMeeting& meeting, IwParameterPair from,
                           IwParameterPair to) {
  const auto [onA, onB] = IwSpansBetween(from, to);
  const IwCurvePart a{meeting.a.curve, onA};
  const IwCurvePart b{meeting.b.curve, onB};
  const auto onSecond = Probe(a, kProbeOnFirst, b, meeting.tolerance);
  // A probe that misses gives false with a status of success; one that fails passes its status on.
  if (!onSecond || !*onSecond) return {onSecond.status};
  if (&a.curve == &b.curve) {  // the probe may have found itself
    const IwResult<IwCurveSample> p = a.curve.EvaluateSample(onA.Evaluate(kProbeOnFirst));
    const IwResult<IwCurveSample> q = b.curve.EvaluateSample((*onSecond)->parameter);
    // On one and the same curve, tangents that run the same way suggest the same stretch found
    // again, so the gap stays open. Only stretches that run against each other go on.
    if (!p || !q || p->derivative.Dot(q->derivative) > 0) return {p ? q.status : p.status};
  }
  const auto onFirst = Probe(b, kProbeOnSecond, a, meeting.tolerance);
  if (!onFirst || !*onFirst) return {onFirst.status};
  // On two intervals of length 10, gaps below 0.01 are settled by the probes. A wider gap on
  // either curve needs the costlier sampling.
  if (onA.GetLength() < kSmallGap * meeting.a.interval.GetLength() &&
      onB.GetLength() < kSmallGap * meeting.b.interval.GetLength()) {
    return {.value = true};
  }
  return meeting.StayTogether(from, to);
}

IwResult<bool> BelongTogether(const IwCurveMeeting& meeting, const IwSolution& kept,
                              const IwSolution& next) {
  const IwParameterPair end = kept.Last().Pair();
  const IwParameterPair start = next.start.Pair();
  const IwResult<IwVector3d> joint = meeting.a.curve.EvaluatePoint(end.s);
  if (!joint) return {joint.status};
  const double du = std::abs(end.s - start.s);
  const double dv = std::abs(end.t - start.t);
  // Nearly the same place on one curve but far apart on the other means two separate meetings:
  // with intervals of length 10, du = 0 and dv = 2 keep them apart. This has to come before the
  // test for a shared parameter, which would join them.
  if ((du < kCloseParameter && dv > kFarShare * meeting.b.interval.GetLength()) ||
      (dv < kCloseParameter && du > kFarShare * meeting.a.interval.GetLength()) ||
      StayApart(kept, next, IwZeroBeside(joint->LargestCoordinate()))) {
    return {.value = false};
  }
  if (IwAreEqual(end.s, start.s) || IwAreEqual(end.t, start.t)) return {.value = true};
  // The records overlap on the first curve, so there is no gap to probe. They join if the next one
  // also starts within the kept one on the second curve.
  if (start.s <= end.s) return {.value = IwIsStrictlyBetween(kept.start.Pair().t, start.t, end.t)};
  return IsGapClosed(meeting, end, start);
}

void Absorb(const IwCurveMeeting& meeting, IwSolution& kept, const IwSolution& next) {
  // The next record may end inside the kept one, whose end must then stay. A kept point takes the
  // new end in any case.
  if (!kept.IsRange() || next.Last().Pair().s > kept.end.Pair().s) kept.end = next.Last();
  kept.type = IwSolutionType::kRangeOfValues;
  const auto [onA, onB] = IwSpansBetween(kept.start.Pair(), kept.end.Pair());
  const double point = kPointShare * meeting.tolerance;
  // Both stretches must be short, since a stretch of real length on either curve is still an
  // overlap.
  if (meeting.a.curve.ApproximateLength(onA) < point &&
      meeting.b.curve.ApproximateLength(onB) < point) {
    ShrinkToPoint(kept);
  }
}

bool IsTiny(IwExtent1d span, IwExtent1d whole) {
  // Adding 1 keeps the limit above zero for very short intervals; an interval of length 9 gives a
  // limit of 1e-9.
  return span.GetLength() < (whole.GetLength() + 1) * kTinySpan;
}

// Where the curves come much closer than at both ends of the overlap.
IwLocalSolution WaistOf(const IwCurveMeeting& meeting, const IwSolution& overlap, double rounding) {
  const auto [onA, onB] = IwSpansBetween(overlap.start.Pair(), overlap.end.Pair());
  const double narrower = std::min(overlap.start.value, overlap.end.value);
  const auto isWaist = [&](const IwLocalSolution& at) {
    return *at && (*at)->start.value < narrower / 2;
  };
  // If one end already touches within rounding, a search for the closest pair would have little to
  // improve on, so only the search for a crossing is made.
  if (narrower > rounding) {
    const IwLocalSolution closest = meeting.ClosestPairIn(onA, onB);
    if (!closest || isWaist(closest)) return closest;
  }
  const IwSolutionEnd& wider =
      overlap.start.value > overlap.end.value ? overlap.start : overlap.end;
  // Starts from the wider end, away from the end where the curves are already close.
  const IwLocalSolution crossing = meeting.a.curve.LocalCurveIntersect(
      onA, meeting.b.curve, onB, meeting.tolerance, wider.Pair());
  if (!crossing || !isWaist(crossing)) return {crossing.status};
  // A crossing next to an end is taken as that end found again. On a stretch [0, 10] it has to lie
  // within [0.1, 9.9] to split the overlap.
  const IwExtent1d inner{onA.Evaluate(kInnerMargin), onA.Evaluate(1 - kInnerMargin)};
  return inner.Contains((*crossing)->start.Pair().s) ? crossing : IwLocalSolution{};
}

}  // namespace

// Expects from.s not to exceed to.s, because onA runs upwards while the t values are passed as
// they come. The deviation is measured both ways, as one curve may stay near the other while the
// other strays.
IwResult<bool> IwCurveMeeting::StayTogether(IwParameterPair from, IwParameterPair to) const {
  const auto samples = static_cast<std::uint32_t>(
      std::max(a.curve.GetDegree(), b.curve.GetDegree()) + kSamplesBeyondDegree);
  const auto [onA, onB] = IwSpansBetween(from, to);
  const IwResult<double> ofB =
      a.curve.GetMaxDeviation(onA, b.curve, from.t, to.t, samples, tolerance);
  if (!ofB || *ofB > tolerance) return {ofB.status};
  // The second pass runs along B, so the pairs are put in order of t. From (0, 5) to (1, 2)
  // becomes from (1, 2) to (0, 5), and s then runs down from 1 to 0.
  if (from.t > to.t) std::swap(from, to);
  const IwResult<double> ofA =
      b.curve.GetMaxDeviation(onB, a.curve, from.s, to.s, samples, tolerance);
  return {ofA.status, *ofA <= tolerance};
}

IwLocalSolution IwCurveMeeting::ClosestPairIn(IwExtent1d onA, IwExtent1d onB) const {
  return a.curve.LocalCurveSolve(onA, b.curve, onB,
                                 {.mode = IwSolveMode::kMinimum, .tolerance = tolerance},
                                 IwMiddleOf(onA, onB));
}

IwStatus IwCurveMeeting::MergeNeighbours(IwSolutionArray& records) const {
  if (records.empty()) return IwStatus::kSuccess;
  // Index of the last record of the result. It stays below i, so writing never overtakes reading.
  size_t kept = 0;
  for (size_t i = 1; i < records.size(); ++i) {
    const IwResult<bool> together = BelongTogether(*this, records[kept], records[i]);
    if (!together) return together.status;
    if (*together) {
      Absorb(*this, records[kept], records[i]);
    } else {
      records[++kept] = records[i];
    }
  }
  records.ReSize(kept + 1);
  return IwStatus::kSuccess;
}

IwStatus IwCurveMeeting::CheckOverlaps(IwSolutionArray& records) const {
  const double longest = kShortOverlap * std::min(a.curve.ApproximateLength(a.interval),
                                                  b.curve.ApproximateLength(b.interval));
  for (size_t i = 0; i < records.size();) {
    IwSolution& record = records[i++];
    if (!record.IsRange()) continue;
    const IwResult<IwVector3d> start = a.curve.EvaluatePoint(record.start.Pair().s);
    if (!start) return start.status;
    const double rounding = IwZeroBeside(start->LargestCoordinate());
    const auto [onA, onB] = IwSpansBetween(record.start.Pair(), record.end.Pair());
    // Overlaps that touch at both ends within rounding, or are longer than a tenth of the shorter
    // curve, are accepted as they are.
    if (std::max(record.start.value, record.end.value) < rounding ||
        a.curve.ApproximateLength(onA) > longest) {
      continue;
    }
    if (IsTiny(onA, a.interval) || IsTiny(onB, b.interval)) {
      ShrinkToPoint(record);
      continue;
    }
    const IwLocalSolution waist = WaistOf(*this, record, rounding);
    if (!waist) return waist.status;
    if (!*waist) continue;
    // Made before the record changes, as it needs the old start.
    const IwSolution firstHalf = IwSolution::Between(record, **waist);
    // Set before the insertion, which may move the records and leave this reference dangling.
    record.start = (*waist)->start;
    // Stepping back puts the first half at the old index and the second behind it. An overlap from
    // 0 to 4 with its waist at 1 becomes 0 to 1 and 1 to 4, and the loop goes on with 0 to 1.
    records.InsertAt(--i, firstHalf);  // both halves are checked in their turn
  }
  return IwStatus::kSuccess;
}

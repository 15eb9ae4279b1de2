/*
 * Cuts a curve into spans that keep within the cache's limits, then builds a binary tree of boxes
 * over them from the bottom up. The spans have to be complete and in order from left to right
 * before the tree is begun, because runs are pairs of indices and neighbours are taken to meet at
 * a joint. Each span keeps the measures it was accepted with. Parents combine these measures, so a
 * run of spans is tested against the same limits as a single one.
 */
#include "numeric/ClampedAcos.h"
#include "sources/tslib/solvers/IwCurveCache.h"

namespace {

constexpr double kMostDegrees = 90;          // that a span turns, whatever the settings
constexpr double kShortestHalf = 1e-6;       // in parameter; a shorter one isn't halved again
constexpr double kShortChordSquared = 1e-6;  // a run with a shorter chord has no direction

// When all poles coincide with the first, collapsed is set and the box size, height and degrees
// stay 0.
struct SpanMeasures {
  IwCurveSpanRange range;
  double boxSize = 0;  // the second largest side
  bool collapsed = false;
};

// A measure equal to its limit still passes.
bool Exceeds(double measure, double limit) { return limit != 0 && measure > limit; }

IwExtent1d IntervalOf(const gw_curve& piece) { return {piece.knots.front(), piece.knots.back()}; }

// The middle one of three values: for (5, 2, 3) it is max(2, min(5, 3)) = 3.
double SecondLargest(const IwVector3d& v) {
  return std::max(std::min(v.x, v.y), std::min(std::max(v.x, v.y), v.z));
}

// Measures the whole control polygon: a span that is kept only for being short needs its true cone.
SpanMeasures MeasureSpan(const gw_curve& piece, const IwCurveCacheSettings& settings) {
  const auto last = static_cast<size_t>(piece.degree);
  const IwVector3d start = piece.Point(0);
  SpanMeasures measures;
  IwVector3d chord = piece.Point(last) - start;
  if (settings.chordLength > kIwZero) measures.range.chordLength = chord.Length();
  // A closed piece has no chord from end to end, so the last pole that differs from the start
  // gives the direction. The chord length was taken before this and remains 0 for such a piece.
  for (size_t k = last - 1; k > 0 && chord.IsZero(); --k) chord = piece.Point(k) - start;
  measures.collapsed = chord.IsZero();
  if (measures.collapsed) return measures;

  const IwVector3d along = chord / chord.Length();
  IwExtent3d box(start, start);
  IwVector3d before = start;
  std::optional<IwVector3d> legBefore;
  for (size_t i = 1; i <= last; ++i) {
    const IwVector3d pole = piece.Point(i);
    box.AddPoint(pole);
    // Distance to a line is a convex function, so no point of the span lies farther out than the
    // farthest pole.
    measures.range.chordHeightSquared =
        std::max(measures.range.chordHeightSquared,
                 IwPerpendicularComponent(pole - start, along).LengthSquared());
    const IwVector3d leg = pole - std::exchange(before, pole);
    // Coinciding poles give a leg without direction. It is skipped and legBefore kept, so the turn
    // is measured between the legs on either side.
    if (leg.Length() < IwZeroBeside(pole.LargestCoordinate())) continue;
    const IwVector3d unit = leg / leg.Length();
    // Turns add up whatever their sense: 20 degrees one way and 20 back count as 40, so an
    // S-shaped span isn't taken for straight.
    if (legBefore) measures.range.degrees += IwDegrees(Dtk_ClampedAcos(unit.Dot(*legBefore)));
    legBefore = unit;
  }
  // The largest side would only reflect the span's length. A box of 100 by 2 by 1 counts as 2.
  measures.boxSize = SecondLargest(box.GetSize());
  return measures;
}

double DegreesAtJoint(const gw_curve& left, const gw_curve& right) {
  std::array<IwVector3d, 2> arriving;
  std::array<IwVector3d, 2> leaving;
  // The derivatives are taken from either side of the joint, so a corner shows as the angle
  // between them. Where one vanishes there is no direction to compare, and the joint counts as no
  // turn.
  gw_curve_derivs(left, left.knots.back(), IwSide::kFromLeft, arriving);
  gw_curve_derivs(right, right.knots.front(), IwSide::kFromRight, leaving);
  if (arriving[1].IsZero() || leaving[1].IsZero()) return 0;
  return IwDegrees(*arriving[1].AngleBetween(leaving[1]));
}

double SquaredHeightOver(const IwSegment& chord, std::span<const IwVector3d> points) {
  const IwVector3d way = chord.end - chord.start;
  // For a run that closes on itself, heights are taken from a line along x through its start. A
  // run from (0, 0) by way of (3, 4) and back has the squared height 16.
  const IwVector3d along =
      way.LengthSquared() < kShortChordSquared ? IwVector3d{1, 0, 0} : way / way.Length();
  double most = 0;
  for (const IwVector3d& point : points) {
    most = std::max(most, IwPerpendicularComponent(point - chord.start, along).LengthSquared());
  }
  return most;
}

}  // namespace

IwStatus IwCurveCache::Build() {
  // A straight line can't exceed the limits on height or turning, so only a segment count above 1
  // or a chord length could require cutting it.
  const bool isOneSpan = m_curve.IsKindOf(IwType::kLine) && m_settings.segmentCount <= 1 &&
                         m_settings.chordLength == 0;
  const IwStatus status = isOneSpan ? AddLineSpan() : AddBezierSpans();
  return IwFailed(status) ? status : BuildTree();
}

// The spans.

IwStatus IwCurveCache::AddLineSpan() {
  const IwResult<IwVector3d> start = m_curve.EvaluatePoint(m_interval.min);
  if (!start) return start.status;
  const IwResult<IwVector3d> end = m_curve.EvaluatePoint(m_interval.max);
  if (!end) return end.status;
  gw_curve piece = gw_curve_alloc(2, 1);
  // Two equal knots at each end make a piece of degree 1 run exactly from the first pole to the
  // second.
  piece.knots = {m_interval.min, m_interval.min, m_interval.max, m_interval.max};
  piece.SetPoint(0, *start);
  piece.SetPoint(1, *end);
  AddSpan(std::move(piece), {.startContinuity = IwContinuityType::kNone,
                             .endContinuity = IwContinuityType::kNone,
                             .chordLength = start->DistanceTo(*end)});
  return ReadContinuity();
}

IwStatus IwCurveCache::AddBezierSpans() {
  // Without a chord height or an angle there is no measure of flatness to cut by, so the request
  // is refused.
  if (std::abs(m_settings.chordHeight) < kIwZero && std::abs(m_settings.degrees) < kIwZero) {
    return IwStatus::kDegenerate;
  }
  const auto* spline = dynamic_cast<const IwBSplineCurve*>(&m_curve);
  const gw_curve* record = spline ? spline->GetCurveData() : nullptr;
  if (!record) return IwStatus::kError;
  IwResult<std::vector<gw_curve>> pieces = DecomposeCurve(*record);
  if (!pieces) return pieces.status;
  // This has to come before the loop, where ContinuityAt looks up what it reads.
  if (const IwStatus status = ReadContinuity(); IwFailed(status)) return status;

  const std::vector<double> knots = m_curve.GetKnotsAndMultiplicities().values;
  for (gw_curve& piece : pieces.value) {
    const IwExtent1d interval = IntervalOf(piece);
    const IwContinuityType start = ContinuityAt(knots, interval.min);
    const IwContinuityType end = ContinuityAt(knots, interval.max);
    // AddFlatSpans drops pieces that have shrunk to a point, and BuildTree fails without spans. So
    // if nothing has been added by the last piece, that one is kept even when collapsed, and a
    // curve that is a single point still gets one span.
    const bool isLastChance = m_spans.empty() && &piece == &pieces->back();
    if (isLastChance && MeasureSpan(piece, m_settings).collapsed) {
      AddSpan(std::move(piece), {.startContinuity = start, .endContinuity = end});
    } else if (const IwStatus status = AddFlatSpans(std::move(piece), start, end);
               IwFailed(status)) {
      return status;
    }
  }
  return IwStatus::kSuccess;
}

IwStatus IwCurveCache::ReadContinuity() {
  if (!m_settings.useContinuity) return IwStatus::kSuccess;
  const auto continuity = static_cast<const IwBSplineCurve&>(m_curve).GetContinuityAtKnots();
  m_knotContinuity.Copy(continuity->atKnots);
  return continuity.status;
}

// Found by the parameter: there are more pieces than distinct knots where two knots nearly agree.
IwContinuityType IwCurveCache::ContinuityAt(std::span<const double> distinctKnots, double t) const {
  // Finds the last knot that isn't greater than t. With knots 0, 1, 2, t = 1 gives upTo = 2 and so
  // the knot at index 1. For t = 1.5 the same knot is found but lies 0.5 away, so t is inside a
  // polynomial piece and counts as C2. That is also the answer when no continuity was read.
  const auto upTo =
      static_cast<size_t>(std::ranges::upper_bound(distinctKnots, t) - distinctKnots.begin());
  const bool isKnot =
      upTo > 0 && upTo <= m_knotContinuity.size() && t - distinctKnots[upTo - 1] <= kIwZero;
  return isKnot ? m_knotContinuity[upTo - 1] : IwContinuityType::kC2;
}

// The Bezier pieces, as far as they lie in the interval.
IwResult<std::vector<gw_curve>> IwCurveCache::DecomposeCurve(const gw_curve& record) const {
  const auto rounding = [](IwExtent1d of) {
    return IwZeroBeside(std::abs(of.min) + std::abs(of.max));
  };
  std::vector<gw_curve> pieces;
  for (gw_curve& piece : gw_curve_decompose(record)) {
    const IwExtent1d own = IntervalOf(piece);
    if (m_interval.min > own.max || own.min > m_interval.max) continue;
    // A piece that sticks out only by rounding is kept whole, since trimming it would cut off a
    // sliver.
    if (own.min + rounding(own) >= m_interval.min && own.max - rounding(own) <= m_interval.max) {
      pieces.push_back(std::move(piece));
      continue;
    }
    const IwExtent1d common{m_interval.Clamp(own.min), m_interval.Clamp(own.max)};
    // Pieces that merely touch the interval end here: for the interval [1, 3], the piece [0, 1] is
    // clamped to [1, 1], which has no length.
    if (common.GetLength() < rounding(common)) continue;
    gw_result<gw_curve> clipped = gw_curve_trim(piece, common.min, common.max);
    if (!clipped) return {IwStatus::kError};
    pieces.push_back(std::move(clipped.value));
  }
  return {.value = std::move(pieces)};
}

// Halves the piece until its parts are flat, and adds them from left to right.
IwStatus IwCurveCache::AddFlatSpans(gw_curve piece, IwContinuityType start, IwContinuityType end) {
  const size_t first = m_spans.size();
  // The factor 2 looks ahead to the halves. With an interval of 10 and a fraction of 1e-4, a part
  // of 0.002 may still be cut, giving halves of 0.001, but a shorter part may not.
  const double shortest = 2 * m_interval.GetLength() * m_settings.minimumFraction;
  std::vector<gw_curve> pending;
  pending.push_back(std::move(piece));
  for (bool isHalf = false; !pending.empty(); isHalf = true) {
    gw_curve part = std::move(pending.back());
    pending.pop_back();
    const SpanMeasures measures = MeasureSpan(part, m_settings);
    if (measures.collapsed) continue;
    const IwExtent1d interval = IntervalOf(part);
    const double length = interval.GetLength();
    const bool isFlat =
        IsWithinLimits(measures.range, length) && !Exceeds(measures.boxSize, m_settings.boxLimit);
    // Parts that are too short are kept although they aren't flat, which ends the halving at a
    // corner or cusp. The second length test spares the piece as it came in, which may be short
    // from the start.
    if (isFlat || length < shortest || (isHalf && length < kShortestHalf)) {
      AddSpan(std::move(part), measures.range);
      continue;
    }
    auto halves = my_N_toocsp(part, (interval.min + interval.max) / 2);
    if (!halves) return IwStatus::kError;
    // The right half goes onto the stack first, so the left one is handled next and the spans stay
    // in order.
    pending.push_back(std::move(halves.value.second));
    pending.push_back(std::move(halves.value.first));
  }
  // All parts may have collapsed. Then there is no span at first, and back() would be one from an
  // earlier piece. Joints made by halving keep the default C2, since both sides belong to one
  // polynomial.
  if (m_spans.size() > first) {
    m_spans[first].startContinuity = start;
    m_spans.back().endContinuity = end;
  }
  return IwStatus::kSuccess;
}

void IwCurveCache::AddSpan(gw_curve piece, IwCurveSpanRange measures) {
  // A single span is a run that starts and ends at itself, so MergeSpanRanges can treat spans and
  // runs alike.
  measures.firstSpan = measures.lastSpan = static_cast<std::uint32_t>(m_spans.size());
  m_spans.push_back({measures, std::move(piece), std::nullopt});
}

bool IwCurveCache::IsWithinLimits(const IwCurveSpanRange& measures, double parameterLength) const {
  // A count of 0 or 1 allows the whole interval. With an interval of 10 and a count of 4, no span
  // may cover more than 2.5.
  const double longest = m_interval.GetLength() / std::max(m_settings.segmentCount, 1u);
  return measures.degrees <= kMostDegrees && !Exceeds(measures.degrees, m_settings.degrees) &&
         !Exceeds(measures.chordHeightSquared, m_settings.chordHeight * m_settings.chordHeight) &&
         !Exceeds(measures.chordLength, m_settings.chordLength) && parameterLength <= longest;
}

// The tree.

IwStatus IwCurveCache::BuildTree() {
  if (m_spans.empty()) return IwStatus::kError;
  std::vector<IwTreeNode*> level;
  for (const IwCurveSpan& span : m_spans) {
    const IwBSplineCurve curve(nullptr, m_curve.GetDimension(), IwBorrowed{span.piece});
    const auto boxes = curve.CalculateBoundingBox(span.GetInterval(), IwBoxKinds::kAligned);
    if (!boxes) return boxes.status;
    IwTreeNode& leaf = m_tree.AddLeaf(boxes->aligned);
    leaf.kind = IwNodeKind::kSpan;
    // The node points at the span itself, so the spans must stay where they are while the tree is
    // in use.
    leaf.range = &span;
    level.push_back(&leaf);
  }
  while (level.size() > 1) {
    for (size_t i = 0; i < level.size(); i += 2) {
      // Pairs are written back into the same vector, which works because i / 2 is never ahead of
      // i. An odd node moves up unchanged: five nodes become three, then two, then one.
      level[i / 2] = i + 1 < level.size() ? &AddParent(*level[i], *level[i + 1]) : level[i];
    }
    level.resize((level.size() + 1) / 2);
  }
  m_tree.SetRoot(*level.front());
  return IwStatus::kSuccess;
}

IwTreeNode& IwCurveCache::AddParent(IwTreeNode& first, IwTreeNode& second) {
  IwTreeNode& parent = m_tree.AddParent(first, second);
  if (!m_settings.buildRanges) return parent;
  parent.kind = IwNodeKind::kRange;
  parent.range = &m_ranges.emplace_back(MergeSpanRanges(*first.range, *second.range));
  if (m_settings.useContinuity) return parent;
  const double length = GetSpanRangeEnds(*parent.range).interval.GetLength();
  if (IsWithinLimits(*parent.range, length) ||
      length < m_interval.GetLength() * m_settings.minimumFraction) {
    // Without children the run counts as a leaf, and tessellation draws one segment across it.
    parent.first = parent.second = nullptr;
  }
  return parent;
}

IwCurveSpanRange IwCurveCache::MergeSpanRanges(const IwCurveSpanRange& left,
                                               const IwCurveSpanRange& right) const {
  IwCurveSpanRange merged{.firstSpan = left.firstSpan,
                          .lastSpan = right.lastSpan,
                          .startContinuity = left.startContinuity,
                          .endContinuity = right.endContinuity,
                          .chordLength = left.chordLength + right.chordLength,
                          .degrees = left.degrees + right.degrees};
  if (!m_settings.useContinuity) {
    // Heights can't be added up like lengths, because the merged run has a new chord. With known
    // continuity no run is tested against the limits, so this work is saved.
    merged.chordHeightSquared =
        SquaredHeightOver(GetSpanRangeEnds(merged).chord, CollectSpanPoints(merged));
  }
  // Where the continuity isn't known, every joint may be a corner.
  if (!m_settings.useContinuity || left.endContinuity < IwContinuityType::kG1) {
    // Spans that turn 5 and 8 degrees and meet at an angle of 3 make a run of 16, which is over a
    // limit of 15 though each span is below it.
    merged.degrees += DegreesAtJoint(m_spans[left.lastSpan].piece, m_spans[right.firstSpan].piece);
  }
  return merged;
}

std::vector<IwVector3d> IwCurveCache::CollectSpanPoints(const IwCurveSpanRange& range) const {
  std::vector points{m_spans[range.firstSpan].piece.Point(0)};
  for (size_t index = range.firstSpan; index <= range.lastSpan; ++index) {
    const gw_curve& piece = m_spans[index].piece;
    // Pole 0 is the end of the span before, so it is left out: two cubic spans give 1 + 3 + 3 = 7
    // points.
    for (size_t i = 1; i <= static_cast<size_t>(piece.degree); ++i) {
      points.push_back(piece.Point(i));
    }
  }
  return points;
}

/*
 * Prepares one span of a curve for the local solvers and rules out cases by its cone of tangents.
 * The constructor cuts the span to the solve's interval, and settles its joints and chord, on
 * which the methods for its ends then rely. The cone tests compare angles between chords with the
 * spread of the tangents, and answer false when they can't prove their case. Other helpers read
 * cones and spans from tree nodes and make a starting pair for a search.
 */
#include "sources/tslib/solvers/LeafSpan.h"

#include "sources/tslib/geometry/SegmentIntersections.h"

namespace {

constexpr double kSafeShare = 0.99;  // of an angle that a test relies on
constexpr double kMostKinkDegrees = 1;

// Both ends of the other segment must deviate by more than the cone's degrees and at the same t.
// For a cone of 5 degrees, deviations of 8 and 12 pass, while 8 and 4 fail.
bool LiesBeyondAnEnd(const IwTangentCone& cone, const IwSegment& other) {
  if (cone.degrees >= kIwOpenCone || cone.Direction().IsZero()) return false;
  const auto first = IwSegmentEndAngleDeviation(cone.chord, other.start);
  const auto second = IwSegmentEndAngleDeviation(cone.chord, other.end);
  return first && second && std::min(first->degrees, second->degrees) > cone.degrees &&
         std::abs(first->t - second->t) < kIwZero;
}

}  // namespace

// Tangents that run nearly along the view spread much farther in it than they do in space.
IwTangentCone IwTangentCone::ProjectedOn(const IwPlane3d& plane) const {
  const IwSegment seen{IwProjectPointOnPlane(chord.start, plane),
                       IwProjectPointOnPlane(chord.end, plane)};
  // The sideways reach of the cone stays while the chord gets shorter in the view. A chord of
  // length 10 with 5 degrees reaches 0.87; seen with length 2, its cone opens to about 26 degrees.
  const double sine = std::sin(IwRadians(degrees)) * Direction().Length();
  const double spread = (seen.end - seen.start).Length();
  // Written as a negation so that a chord seen as a point, where both numbers may be 0, counts as
  // open and isn't divided by.
  const bool isOpen = degrees >= kIwOpenCone || !(sine < spread);
  return {seen, isOpen ? std::max(degrees, kIwOpenCone) : IwDegrees(std::asin(sine / spread))};
}

bool IwTangentCone::HoldsNoFootOf(const IwVector3d& point) const {
  if (degrees >= kIwOpenCone || Direction().IsZero()) return false;
  const IwResult<IwEndDeviation> deviation = IwSegmentEndAngleDeviation(chord, point);
  // The margin guards against rounding: for a cone of 10 degrees, a deviation of 10.05 shrinks to
  // 9.95 and proves nothing, while 10.2 is enough.
  return deviation && kSafeShare * deviation->degrees - kIwZero > degrees;
}

bool IwTangentCone::IsTransversalTo(const IwTangentCone& other) const {
  if (Direction().IsZero() || other.Direction().IsZero()) return false;
  const double angle = IwDegrees(*Direction().AngleBetween(other.Direction()));
  // Tangents count as lines without a sense, so 150 degrees between chords is taken as 30. Cones
  // of 10 and 15 degrees can close 25 of these, which still leaves them apart.
  return degrees + other.degrees < kSafeShare * std::min(angle, 180 - angle) - kIwZero;
}

bool IwTangentCone::CrossesSteeply(const IwTangentCone& other) const {
  if (!IsTransversalTo(other)) return false;
  const IwResult<IwParameterPair> at = IwClosestPointsOfLines(chord.Line(), other.chord.Line());
  return at && (chord.At(at->s) - other.chord.At(at->t)).IsZero();
}

bool IwTangentCone::LiesApartFrom(const IwTangentCone& other) const {
  return LiesBeyondAnEnd(*this, other.chord) || LiesBeyondAnEnd(other, chord);
}

std::optional<IwTangentCone> IwConeOf(const IwTreeNode& node) {
  if (!node.range) return std::nullopt;
  // The owner has to be a curve cache. The tree around a lone point has no owner, but its node has
  // no range either and has returned above.
  const auto& cache = static_cast<const IwCurveCache&>(*node.tree->GetOwner());
  return IwTangentCone{cache.GetSpanRangeEnds(*node.range).chord, node.range->degrees};
}

const IwCurveSpan* IwSpanOf(const IwTreeNode& node) {
  return node.kind == IwNodeKind::kSpan ? static_cast<const IwCurveSpan*>(node.range) : nullptr;
}

IwPseudoBox IwWidened(IwPseudoBox box, double margin) {
  IwPseudoBox::Intervals intervals = box.GetIntervals();
  for (IwExtent1d& interval : intervals) interval = {interval.min - margin, interval.max + margin};
  box.SetIntervals(intervals);
  return box;
}

// The span is held by reference and its piece is borrowed, so the span must outlive this object.
// Each early return leaves m_takesPart false.
IwLeafSpan::IwLeafSpan(const IwCurveSpan& span, IwExtent1d solveInterval)
    : m_span(span),
      m_curve(nullptr, 3, IwBorrowed{span.piece}),
      m_range(span.GetInterval()),
      m_joints{span.startContinuity, span.endContinuity},
      m_cone{span.GetChord(), span.degrees} {
  const auto [start, end] = m_range;
  if (start > solveInterval.max || solveInterval.min > end) return;
  if (start <= solveInterval.min) m_joints.start = IwContinuityType::kNone;
  if (solveInterval.max <= end) m_joints.end = IwContinuityType::kNone;
  const double rounding = IwZeroBeside(std::abs(start) + std::abs(end));
  if (start + rounding < solveInterval.min || solveInterval.max < end - rounding) {
    m_range = {std::max(start, solveInterval.min), std::min(end, solveInterval.max)};
    // A span that only touches the interval ends here: [2, 4] cut to [0, 2] leaves [2, 2].
    if (m_range.GetLength() < IwZeroBeside(m_range.max)) return;
    // Ends() takes its points from the chord, so the chord has to follow the cut range.
    m_cone.chord = {*m_curve.EvaluatePoint(m_range.min), *m_curve.EvaluatePoint(m_range.max)};
  }
  // Comes after the cut, since RestingEnds looks at the final range. Lowering the joint to kG0
  // makes SharpEnds report such an end; std::min keeps a kNone that is already there.
  for (const End& resting : RestingEnds()) {
    IwContinuityType& joint = resting.t == m_range.min ? m_joints.start : m_joints.end;
    joint = std::min(joint, IwContinuityType::kG0);
  }
  m_takesPart = true;
}

IwTangentCone IwLeafSpan::ConeWithJoints() const {
  return {m_cone.chord, m_cone.degrees + kMostKinkDegrees};
}

std::array<IwLeafSpan::End, 2> IwLeafSpan::Ends() const {
  return {{{m_range.min, m_cone.chord.start}, {m_range.max, m_cone.chord.end}}};
}

IwFew<IwLeafSpan::End, 2> IwLeafSpan::SharpEnds() const {
  IwFew<End, 2> ends;
  if (m_joints.StartIsSharp()) ends.Add(Ends()[0]);
  if (m_joints.EndIsSharp()) ends.Add(Ends()[1]);
  return ends;
}

IwFew<IwLeafSpan::End, 2> IwLeafSpan::OwnSharpEnds() const {
  IwFew<End, 2> ends;
  if (m_joints.StartIsSharp()) ends.Add(Ends()[0]);
  // The end counts only where the curve or the solve stops. At a corner between two spans, the
  // next span reports the point as its start, so it isn't handled twice.
  if (m_joints.end == IwContinuityType::kNone) ends.Add(Ends()[1]);
  return ends;
}

IwFew<IwLeafSpan::End, 2> IwLeafSpan::RestingEnds() const {
  IwFew<End, 2> ends;
  const auto last = static_cast<size_t>(m_span.piece.degree);
  const auto rests = [&](size_t pole, size_t next) {
    const IwVector3d point = m_span.piece.Point(pole);
    return point.DistanceTo(m_span.piece.Point(next)) < IwZeroBeside(point.LargestCoordinate());
  };
  // A range that was cut no longer reaches the span's own end, so the poles there say nothing
  // about it.
  if (m_range.min == m_span.GetInterval().min && rests(0, 1)) ends.Add(Ends()[0]);
  if (m_range.max == m_span.GetInterval().max && rests(last, last - 1)) ends.Add(Ends()[1]);
  return ends;
}

IwParameterPair IwSeedFromChords(const IwSegment& a, IwExtent1d aRange, const IwSegment& b,
                                 IwExtent1d bRange) {
  const IwResult<IwParameterPair> at = IwClosestPointsOfLines(a.Line(), b.Line());
  // Lines without a single closest pair, such as parallel ones, give no seed of their own.
  if (!at) return IwMiddleOf(aRange, bRange);
  // A fraction of the chord is taken as the same fraction of the range: 0.25 on [2, 6] gives 3.
  return {aRange.Evaluate(at->s), bRange.Evaluate(at->t)};
}

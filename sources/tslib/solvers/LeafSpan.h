// What the curve solvers work on once the walk has reached a leaf: one span as a curve of its own,
// cut to the interval of the solve, and the tests that its cone of tangents allows.
#pragma once

#include "sources/tslib/geometry/IwFew.h"
#include "sources/tslib/solvers/IwCurveCache.h"

// A curve, and the interval that a question is about.
struct IwCurvePart {
  const IwCurve& curve;
  IwExtent1d interval;
};

// No tangent of a span lies farther than these degrees from its chord.
struct IwTangentCone {
  IwSegment chord;
  double degrees = 0;

  IwVector3d Direction() const { return chord.end - chord.start; }
  IwTangentCone ProjectedOn(const IwPlane3d& plane) const;

  // Each is true only when it is proven, and false for a chord of no length.
  bool HoldsNoFootOf(const IwVector3d& point) const;
  bool IsTransversalTo(const IwTangentCone& other) const;  // no two tangents are parallel
  bool CrossesSteeply(const IwTangentCone& other) const;   // that, and the chords' lines meet
  bool LiesApartFrom(const IwTangentCone& other) const;    // one lies beyond an end of the other
};

inline constexpr double kIwOpenCone = 90;  // degrees; a cone so wide tells nothing

// Of a node of a curve's cache; none for a node without a record.
std::optional<IwTangentCone> IwConeOf(const IwTreeNode& node);
const IwCurveSpan* IwSpanOf(const IwTreeNode& node);  // null unless it is one span
IwPseudoBox IwWidened(IwPseudoBox box, double margin);

// The joints at the two ends of a span. The end of a solve's interval counts as an end of the
// curve.
struct IwSpanJoints {
  IwContinuityType start = IwContinuityType::kNone;
  IwContinuityType end = IwContinuityType::kNone;

  bool StartIsSharp() const { return start <= IwContinuityType::kG0; }
  bool EndIsSharp() const { return end <= IwContinuityType::kG0; }
  bool AreSmooth() const { return !StartIsSharp() && !EndIsSharp(); }
};

class IwLeafSpan {
 public:
  struct End {
    double t = 0;
    IwVector3d point;
  };

  IwLeafSpan(const IwCurveSpan& span, IwExtent1d solveInterval);

  // When false, nothing else may be asked.
  bool TakesPart() const { return m_takesPart; }

  const IwCurve& Curve() const { return m_curve; }
  IwExtent1d Range() const { return m_range; }
  IwCurvePart Part() const { return {m_curve, m_range}; }
  const IwSpanJoints& Joints() const { return m_joints; }
  const IwPseudoBox& Hull() const { return IwCurveCache::ComputeSpanBox(m_span); }
  const IwTangentCone& Cone() const { return m_cone; }
  // For the search of a best value. A joint that counts as smooth may have a kink of a degree, and
  // the best value may lie in it.
  IwTangentCone ConeWithJoints() const;

  std::array<End, 2> Ends() const;
  IwFew<End, 2> SharpEnds() const;
  IwFew<End, 2> OwnSharpEnds() const;  // a corner belongs to the span behind it
  // Those at which the curve stands still. It may turn round there, and no search can end there.
  IwFew<End, 2> RestingEnds() const;

 private:
  const IwCurveSpan& m_span;
  IwBSplineCurve m_curve;
  IwExtent1d m_range;
  IwSpanJoints m_joints;
  IwTangentCone m_cone;
  bool m_takesPart = false;
};

// The middle of two ranges, and their four corners.
inline IwParameterPair IwMiddleOf(IwExtent1d a, IwExtent1d b) { return {a.GetMid(), b.GetMid()}; }
inline std::array<IwParameterPair, 4> IwCornersOf(IwExtent1d a, IwExtent1d b) {
  return {{{a.min, b.min}, {a.min, b.max}, {a.max, b.min}, {a.max, b.max}}};
}
// Where the lines of two chords come closest, as parameters within the ranges; else the middle.
IwParameterPair IwSeedFromChords(const IwSegment& a, IwExtent1d aRange, const IwSegment& b,
                                 IwExtent1d bRange);

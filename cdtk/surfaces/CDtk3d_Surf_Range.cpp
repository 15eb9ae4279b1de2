// Ranges, periods and natural bounds of any surface.
#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"

using cdtk::Coordinate;
using cdtk::kTolerance;

namespace {

// More samples would show nothing new in such a direction.
bool IsStraightAlong(CDtk3d_Kind kind, Along along) {
  // A plane is straight both ways; below, the extrusion is straight in u, and the cylinder and
  // cone in v.
  if (kind == CDtk3d_Kind::kPlan) return true;
  if (along == kU) return kind == CDtk3d_Kind::kSExtrud;
  return kind == CDtk3d_Kind::kCylinder || kind == CDtk3d_Kind::kCone;
}

// A direction whose box is shorter than the tolerance keeps its old range, because SetRange
// refuses it.
void SetRanges(CDtk3d_Surf& surface, const CDtk2d_Box& box) {
  for (const Along along : kBothDirections)
    surface.SetRange(along, Coordinate(box.min, along), Coordinate(box.max, along));
}

// Ten points along the line are compared with the first of them, so the answer rests on samples.
// The running range must be finite, which DetectDegenerateBoundaries checks beforehand.
bool IsOnePoint(const CDtk3d_Surf& surface, Along fixed, double value, double tolerance) {
  constexpr int kSteps = 9;
  const CDtk3d_ParamRange& running = surface.Range(Across(fixed));
  const auto pointAt = [&](int step) {
    return surface.PointAt(cdtk::Uv(fixed, value, running.min + step * running.Length() / kSteps));
  };
  const Dtk_pnt first = pointAt(0);
  for (int step = 1; step <= kSteps; ++step) {
    if (cdtk::Distance(first, pointAt(step)) > tolerance) return false;
  }
  return true;
}

}  // namespace

void CDtk3d_Surf::SetRange(Along along, double from, double to) {
  constexpr int kFewestIntervals = 3;
  const double length = to - from;
  // Written as a negation so that a NaN length is refused too.
  if (!(std::abs(length) >= kTolerance)) return;
  CDtk3d_ParamRange& range = m_ranges[along];
  // The old values are copied because the step and the grid test below need them after the range
  // is overwritten.
  const CDtk3d_ParamRange old = range;
  range.min = from;
  range.max = to;
  if (std::abs(old.step) > kTolerance && !IsStraightAlong(Kind(), along)) {
    // The number of intervals follows the length, to keep the spacing of the samples near the old
    // step: a length of 4 with an old step of 0.5 gives 8. A straight direction, or one without a
    // step so far, keeps its number.
    range.intervals = range.IsFinite()
                          ? cdtk::CountOf(std::abs(length / old.step) + 0.5, kFewestIntervals)
                          : kFewestIntervals;
  }
  range.step = length / range.intervals;
  // A kept grid still fits only if its lines would fall on the same parameters: the same number of
  // intervals between practically the same ends.
  const bool gridFits = range.intervals == old.intervals && old.IsFinite() &&
                        std::abs(old.min - from) <= kTolerance &&
                        std::abs(old.max - to) <= kTolerance;
  if (!gridFits) ClearSampleGrid();
}

void CDtk3d_Surf::InitRange(Along along, double from, double to, int intervals) {
  // At least one interval, since SetRange divides the length by this number.
  m_ranges[along].intervals = std::max(1, intervals);
  // SetRange can't notice the new number of intervals, as it is already in the range that it takes
  // for the old one. So the grid is cleared here.
  ClearSampleGrid();
  SetRange(along, from, to);
}

void CDtk3d_Surf::InitParam(Along along, bool startIsPoint, bool endIsPoint, double from, double to,
                            int intervals) {
  m_ranges[along].startIsPoint = startIsPoint;
  m_ranges[along].endIsPoint = endIsPoint;
  InitRange(along, from, to, intervals);
}

void CDtk3d_Surf::ResetParamRange() { SetRanges(*this, GetParamBox(true)); }

void CDtk3d_Surf::ResetParamRangeFromExtendedBox() { SetRanges(*this, GetExtendedParamBox()); }

Dtk_Range CDtk3d_Surf::GetParamBounds(Along along) const {
  return {Range(along).boundMin, Range(along).boundMax};
}

void CDtk3d_Surf::SetParamBounds(Along along, double min, double max) {
  m_ranges[along].boundMin = min;
  m_ranges[along].boundMax = max;
}

bool CDtk3d_Surf::SetPeriodic(Along along, double period) {
  // Zero, negative, unbounded and NaN periods all fail this test and are stored as 0, which stands
  // for no period.
  const bool isLength = period > kTolerance && period < kUnbounded;
  m_ranges[along].period = isLength ? period : 0;
  return isLength;
}

CDtk3d_Surf::Period CDtk3d_Surf::GetPeriod(Along along) const {
  const CDtk3d_ParamRange& range = Range(along);
  // With a seam the length is that of one trip round; otherwise it is the length of the range, or
  // 0 if that is infinite.
  const double length = range.HasSeam()    ? range.WrapLength()
                        : range.IsFinite() ? range.Length()
                                           : 0;
  return {range.IsPeriodic(), range.closed, length};
}

Dtk_2ddir CDtk3d_Surf::GetPeriods() const {
  return {Range(kU).WrapLength(), Range(kV).WrapLength()};
}

void CDtk3d_Surf::DetectDegenerateBoundaries(Along along, double tolerance) {
  // The test for one point takes its samples along the other direction, so that one has to be
  // finite.
  if (!Range(Across(along)).IsFinite()) return;
  CDtk3d_ParamRange& range = m_ranges[along];
  const auto detect = [&](double end, bool& isPoint, double& bound) {
    // An unbounded end can't be evaluated, so its flag stays as it was.
    if (std::abs(end) >= kUnbounded) return;
    isPoint = IsOnePoint(*this, along, end, tolerance);
    if (!isPoint) return;
    // A direction that ends in a point can't run on round a seam, so it loses its period, and the
    // natural bound moves to that end. An end that turns out not to be a point changes nothing but
    // its flag.
    range.period = 0;
    bound = end;
  };
  detect(range.min, range.startIsPoint, range.boundMin);
  detect(range.max, range.endIsPoint, range.boundMax);
}

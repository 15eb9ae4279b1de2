#include "cdtk/surfaces/RangeRules.h"

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace cdtk {

Dtk_Range WithinPeriod(const Dtk_Range& range, const Dtk_Range& period) {
  const Dtk_Range common = Clipped(range, period);
  if (common.Length() >= kTolerance) return common;
  const double shift =
      period.Length() * std::floor((range.start + kTolerance - period.start) / period.Length());
  return Clipped({range.start - shift, range.end - shift}, period);
}

CDtk2d_Box BoxOf(const Dtk_Range& u, const Dtk_Range& v) {
  CDtk2d_Box box;
  box.AddPoint({u.start, v.start});
  box.AddPoint({u.end, v.end});
  return box;
}

void DivideByOldStep(CDtk3d_ParamRange& range, const Dtk_Range& ends, const Dtk_Range& domain) {
  range.min = ends.start;
  range.max = ends.end;
  const double inside = Clipped(ends, domain).Length();
  const bool hasStep = std::abs(range.step) > kTolerance;
  if (hasStep) {
    range.intervals = range.IsFinite()
                          ? CountOf(std::abs(inside / range.step) + 0.5, kFewestSweptIntervals)
                          : kFewestSweptIntervals;
  }
  range.step = inside / range.intervals;
  range.intervals += EndsOutside(ends, domain);
}

bool HasSameSamples(const CDtk3d_ParamRange& range, const CDtk3d_ParamRange& old) {
  return old.IsFinite() && range.intervals == old.intervals &&
         AreSameRange(InUse(range), InUse(old));
}

bool HasSameEnds(const CDtk3d_Surf& surface, Along along, const CDtk3d_ParamRange& old,
                 double across) {
  const auto areOnePoint = [&](double a, double b) {
    return a == b || Distance(surface.PointAt(Uv(along, a, across)),
                              surface.PointAt(Uv(along, b, across))) <= kTolerance;
  };
  const CDtk3d_ParamRange& range = surface.Range(along);
  return areOnePoint(range.min, old.min) && areOnePoint(range.max, old.max);
}

CDtk3d_Curve::Chords MeasureCurve(const CDtk3d_Curve& curve, const CDtk3d_SampleRequest& request,
                                  double tolerance) {
  if (curve.Kind() == CDtk3d_Kind::kLine) return {curve.GetLength(kCoarseTolerance), 2};
  if (const auto* circle = curve.As<CDtk3d_Circle>()) {
    return {curve.GetLength(kCoarseTolerance),
            circle->GetSegmentCount({request.perQuarterTurn, request.maxCount, tolerance})};
  }
  const auto* nurbs = curve.As<CDtk3d_CNurbs>();
  if (nurbs) nurbs->ClearAuxiliaryPoints();  // finer ones would count
  const auto chords =
      curve.ChordLength(curve.Start(), curve.End(), request.wantSmallestStep, tolerance);
  return {chords.length, std::min(chords.count, request.maxCount)};
}

std::unique_ptr<CDtk3d_Curve> ApproximateIsoCurve(const CDtk3d_Surf& surface, Along fixed,
                                                  double value, double from, double to,
                                                  bool approximate) {
  const auto line = CDtk2d_Line::Through(Uv(fixed, value, from), Uv(fixed, value, to));
  return line ? surface.ApproximateCurveOnSurface(*line, kCoarseTolerance, approximate) : nullptr;
}

std::unique_ptr<CDtk3d_Curve> PieceOfCurve(const CDtk3d_Curve& curve, double from, double to) {
  auto piece = curve.Clone();
  const auto [start, end] = Dtk_Range{from, to}.Rising();
  if (auto* nurbs = piece->As<CDtk3d_CNurbs>()) {
    if (!nurbs->Segment(start, end)) return nullptr;
  } else {
    piece->SetRange(start, end);
  }
  if (from > to) piece->Reverse();
  return piece;
}

}  // namespace cdtk

// A curve in space as a polyline, and what is measured along that.
#include <algorithm>
#include <climits>
#include <cmath>
#include <numeric>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "numeric/PeriodicValue.h"

namespace {

using namespace cdtk;

Dtk_Range KnotSpan(const CDtk3d_CNurbs& curve) {
  return {curve.Shape().KnotStart(), curve.Shape().KnotEnd()};
}

// --- Sampling ---

SamplingPlan PlanFor(const CDtk3d_Curve& curve, const Dtk_Range& range, double tolerance) {
  constexpr double kFewestSteps = 10, kSmallestPartOfStep = 0.001, kEvenness = 0.8;
  constexpr size_t kRefinedPoints = 200;
  double steps = kFewestSteps;
  std::vector<double> knots;
  if (const auto* nurbs = curve.As<CDtk3d_CNurbs>()) {
    knots = ToDistinctKnots(nurbs->GetKnots()).values;
    const double part = std::min(range.Length() / nurbs->Shape().KnotLength(), kFewestSteps);
    steps = std::max(steps, nurbs->Shape().PoleCount() * part);
  }
  return {.range = range,
          .tolerance = tolerance,
          .knots = std::move(knots),
          .closed = curve.IsClosed(),
          .firstStepPart = 1 / steps,
          .smallestStepPart = kSmallestPartOfStep / steps,
          .evenness = kEvenness,
          .refinedPoints = kRefinedPoints};
}

CDtk3d_Samples Sample(const CDtk3d_Curve& curve, const SamplingPlan& plan, Beyond beyond) {
  return SampleCurve<Dtk_pnt>([&](double t) { return curve.PointAt(t, beyond); }, plan);
}

// The sampling of the whole knot range is kept with the curve.
CDtk3d_Samples SampleWhole(const CDtk3d_CNurbs& curve, const SamplingPlan& plan) {
  constexpr int kTooManySteps = 1500;  // for a walk, where a coarse sampling will do
  if (const CDtk3d_Samples* kept = curve.GetAuxiliaryPoints(plan.tolerance)) return *kept;
  if (curve.SampleCount() > kTooManySteps && plan.tolerance >= kCoarseTolerance)
    return curve.GetSamplePoints();
  CDtk3d_Samples samples = Sample(curve, plan, Beyond::kStraight);
  curve.SetAuxiliaryPoints(samples, plan.tolerance);
  return samples;
}

// --- Walking a length ---

// Where a curve has a shape of its own. Beyond that it is measured along its end tangents.
Dtk_Range MeasuredRange(const CDtk3d_Curve& curve) {
  const auto* nurbs = curve.As<CDtk3d_CNurbs>();
  return nurbs ? KnotSpan(*nurbs) : curve.Range();
}

bool GoesRound(const CDtk3d_Curve& curve) {
  return curve.As<CDtk3d_CNurbs>() && curve.IsPeriodic();
}

struct Walk {
  double t = 0;     // how far it has come
  double left = 0;  // of its length
  bool hasArrived = false;
};

// A parameter between two samples, so far from the first. A chord can hide that the curve runs at
// an uneven speed.
double ParamOnChord(const CDtk3d_Curve& curve, double from, double to, double share, double length,
                    double tolerance) {
  constexpr int kMostSteps = 50;
  const Dtk_pnt start = curve.PointAt(from);
  double t = std::lerp(from, to, share);
  for (int step = 0; step < kMostSteps; ++step) {
    const double ahead = Distance(start, curve.PointAt(t)) - length;
    if (std::abs(ahead) <= tolerance) break;
    (ahead > 0 ? to : from) = t;
    t = std::midpoint(from, to);
  }
  return t;
}

// Goes on along the chords of the stretch between two parameters, in either direction.
Walk WalkOn(Walk walk, const CDtk3d_Curve& curve, double from, double to, double tolerance) {
  CDtk3d_Samples samples = curve.Discretize(std::min(from, to), std::max(from, to), tolerance);
  if (to < from) {
    std::ranges::reverse(samples.points);
    std::ranges::reverse(samples.params);
  }
  for (size_t i = 1; i < samples.points.size(); ++i) {
    const double chord = Distance(samples.points[i - 1], samples.points[i]);
    if (chord >= walk.left + kTolerance)
      return {ParamOnChord(curve, samples.params[i - 1], samples.params[i], walk.left / chord,
                           walk.left, tolerance),
              0, true};
    if (chord > walk.left - kTolerance) return {samples.params[i], 0, true};
    walk = {samples.params[i], walk.left - chord};
  }
  return walk;
}

// Stands in for a missing end: a parameter that lies the length or more away.
double FarEnough(const CDtk3d_Curve& curve, double from, double length) {
  const Dtk_pnt start = curve.PointAt(from);
  double step = std::copysign(kTolerance, length);
  while (std::abs(step) < kUnbounded &&
         Distance(start, curve.PointAt(from + step)) < std::abs(length))
    step *= 2;
  return from + step;
}

}  // namespace

CDtk3d_Samples CDtk3d_Curve::Discretize(double t1, double t2, double tolerance,
                                        Beyond beyond) const {
  SamplingPlan plan = PlanFor(*this, {t1, t2}, tolerance);
  if (const auto* nurbs = As<CDtk3d_CNurbs>()) {
    if (IsDegenerate()) return {};
    const Dtk_Range knots = KnotSpan(*nurbs);
    if (std::abs(t1 - knots.start) < kTolerance && std::abs(t2 - knots.end) < kTolerance)
      return SampleWhole(*nurbs, plan);
    if (beyond == Beyond::kStraight && !m_periodic) plan.curved = knots;
  }
  return Sample(*this, plan, beyond);
}

CDtk3d_Curve::Chords CDtk3d_Curve::ChordLength(double t1, double t2, bool wantSmallestStep,
                                               double tolerance) const {
  const CDtk3d_Samples samples = Discretize(t1, t2, tolerance);
  double count = static_cast<double>(samples.points.size());
  for (size_t i = 1; wantSmallestStep && i < samples.params.size(); ++i)
    count = std::max(count, (t2 - t1) / (samples.params[i] - samples.params[i - 1]));
  return {PolylineLength(samples.points), static_cast<int>(std::min<double>(count, INT_MAX))};
}

double CDtk3d_Curve::ArcLength(double t1, double t2, double tolerance) const {
  if (t1 > t2) return -ArcLength(t2, t1, tolerance);
  if (t1 <= -kUnbounded || t2 >= kUnbounded) return kUnbounded;
  const auto [start, end] = GoesRound(*this) ? Dtk_Range{t1, t2} : MeasuredRange(*this);
  double length = PolylineLength(
      Discretize(std::clamp(t1, start, end), std::clamp(t2, start, end), tolerance).points);
  if (t1 < start - kTolerance) length += DerivativeAt(start).Norm() * (std::min(start, t2) - t1);
  if (t2 > end + kTolerance) length += DerivativeAt(end).Norm() * (t2 - std::max(end, t1));
  return length;
}

double CDtk3d_Curve::ParamAtLength(double t0, double length, double tolerance) const {
  const Dtk_Range range = MeasuredRange(*this);
  if (GoesRound(*this)) t0 = PeriodicValue(t0, range.start, range.end);
  const double sense = length > 0 ? 1 : -1;
  const double behind = length > 0 ? range.start : range.end;
  double ahead = length > 0 ? range.end : range.start;
  if (std::abs(ahead) >= kUnbounded) ahead = FarEnough(*this, t0, length);

  Walk walk{t0, std::abs(length)};
  if (sense * (ahead - t0) > kTolerance) walk = WalkOn(walk, *this, t0, ahead, tolerance);
  if (walk.hasArrived || walk.left <= kTolerance) return walk.t;
  if (GoesRound(*this))
    return WalkOn({behind, walk.left}, *this, behind, t0, tolerance).t + sense * range.Length();
  const double speed = DerivativeAt(ahead).Norm();
  return speed > kTolerance ? walk.t + sense * walk.left / speed : walk.t;
}

Dtk_pnt CDtk3d_Curve::GetMidPoint() const {
  if (!IsBounded()) return PointAt(0);
  if (!As<CDtk3d_CNurbs>()) return PointAt((m_start + m_end) / 2);
  return PointAt(ParamAtLength(m_start, GetLength(kCoarseTolerance) / 2, kCoarseTolerance));
}

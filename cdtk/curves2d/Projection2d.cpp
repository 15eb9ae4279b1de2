// A curve in the plane as a polyline, and the foot of a point on it.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CurveComparison.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

namespace {

using namespace cdtk;

// --- Steps of one length ---

class LengthSteps {
 public:
  LengthSteps(const CDtk2d_Curve& curve, double length) : m_curve(curve), m_length(length) {}

  CDtk2d_Samples Along(const CDtk2d_Samples& fine) {
    Append(fine.params[0], fine.points[0]);
    for (size_t j = 1; m_length > kTolerance && j < fine.points.size(); ++j) FollowChord(fine, j);
    if (fine.points.size() > 1 && (m_walked > kTolerance || m_steps.points.size() == 1)) {
      if (m_walked <= m_length / 2 && m_steps.points.size() > 1) {
        m_steps.points.pop_back();
        m_steps.params.pop_back();
      }
      Append(fine.params.back(), fine.points.back());
    }
    return m_steps;
  }

 private:
  void Append(double t, const Dtk_2dpnt& point) {
    m_steps.params.push_back(t);
    m_steps.points.push_back(point);
    m_walked = 0;
  }

  // A foot counts only when it brings the walk nearer to the chord's end.
  void FollowChord(const CDtk2d_Samples& fine, size_t j) {
    const Dtk_2dpnt& end = fine.points[j];
    CDtk2d_Foot from{fine.params[j - 1], fine.points[j - 1]};
    double left = Distance(from.P, end);
    while (m_walked + left >= m_length + kTolerance) {
      const double stride = m_length - m_walked;
      const double t = std::lerp(from.t, fine.params[j], stride / left);
      from = m_curve.ProjectPoint(end.ScaleAbout(from.P, stride / left), t);
      const bool advances = Distance(from.P, end) < left - stride / 2;
      if (!from.found || !advances || !(m_steps.params.back() < from.t && from.t < fine.params[j]))
        from = {t, m_curve.PointAt(t), false};
      left = from.found ? Distance(from.P, end) : left - stride;
      Append(from.t, from.P);
    }
    m_walked += left;
    if (m_walked > m_length - kTolerance) Append(fine.params[j], end);
  }

  const CDtk2d_Curve& m_curve;
  double m_length;
  double m_walked = 0;  // since the last point
  CDtk2d_Samples m_steps;
};

// --- Feet ---

// A NURBS curve is searched over all its knots, with a point for each pole when these are many.
CDtk2d_Samples CoarseSamples(const CDtk2d_Curve& curve) {
  Dtk_Range range = curve.Range();
  int count = std::max(curve.SampleCount(), 1) + 1;
  if (const auto* nurbs = curve.As<CDtk2d_CNurbs>()) {
    const auto& shape = nurbs->Shape();
    range = {std::min(range.start, shape.KnotStart()), std::max(range.end, shape.KnotEnd())};
    if (shape.PoleCount() > 2 * count) count = shape.PoleCount();
  }
  return EvenSamples(curve, range, count - 1);
}

// A search that doesn't come to rest has found the foot all the same when it came near enough.
CDtk2d_Foot SearchFoot(const CDtk2d_Curve& curve, const Dtk_2dpnt& point, double t) {
  constexpr int kMostIterations = 15;
  constexpr double kNearEnough = 0.02;
  CDtk2d_CurvePoint at;
  CDtk2d_Foot best;
  Dtk_2dpnt previous;
  double smallest = 0, previousStep = 0;
  for (int i = 0; i < kMostIterations; ++i) {
    if (!curve.Evaluate(at, t, 2)) return {at.t, at.P, false};
    const double distance = (at.P - point).PeriodicNorm(curve.Periods());
    if (distance < kTolerance) return {at.t, at.P, true};
    if (i == 0 || distance < smallest) {
      smallest = distance;
      best = {at.t, at.P, distance < kNearEnough};
    }
    if (i > 0 && Distance(at.P, previous) < kTolerance) return {best.t, best.P, true};

    const CDtk_NewtonTerms terms = CDtk2d_Curve::ProjectionNewtonTerms(point, at);
    if (!(std::abs(terms.derivative) >= kSingular)) break;
    const double step = terms.value / terms.derivative;
    t = at.t - step;
    previous = at.P;
    const bool swings = i + 1 == kMostIterations && step * previousStep < 0;
    if (swings && curve.Evaluate(at, t + step / 2, 0) && Distance(at.P, point) < kNearEnough)
      return {at.t, at.P, true};
    previousStep = step;
  }
  return best;
}

}  // namespace

CDtk2d_Samples CDtk2d_Curve::Discretize(double t1, double t2, double chordTolerance,
                                        double minStepFraction) const {
  constexpr double kEvenness = 0.4;
  SamplingPlan plan{
      .range = {t1, t2}, .tolerance = chordTolerance, .closed = IsClosed(), .evenness = kEvenness};
  if (minStepFraction > 0) plan.smallestStepPart = minStepFraction;
  if (const auto* nurbs = As<CDtk2d_CNurbs>()) {
    const auto& shape = nurbs->Shape();
    plan.knots = ToDistinctKnots(shape.Knots()).values;
    if (!m_periodic) plan.curved = Dtk_Range{shape.KnotStart(), shape.KnotEnd()};
  }
  return SampleCurve<Dtk_2dpnt>([this](double t) { return PointAt(t); }, plan);
}

CDtk2d_Samples CDtk2d_Curve::DiscretizeByLength(double t1, double t2, double stepLength,
                                                double chordTolerance,
                                                double minStepFraction) const {
  const CDtk2d_Samples fine = Discretize(t1, t2, chordTolerance, minStepFraction);
  return fine.points.empty() ? fine : LengthSteps(*this, stepLength).Along(fine);
}

std::vector<Dtk_2dpnt> CDtk2d_Curve::SamplePoints(double t1, double t2, int count) const {
  if (const auto* nurbs = As<CDtk2d_CNurbs>(); nurbs && nurbs->Shape().Order() == 2 && !HasOffset())
    return nurbs->Shape().Clamped().Tables().poles;
  const int steps = std::max(count, 2) - 1;
  if (!((t2 - t1) / steps >= kTolerance) || t1 <= -kUnbounded || t2 >= kUnbounded) return {};
  std::vector<Dtk_2dpnt> points = EvenSamples(*this, {t1, t2}, steps).points;
  const bool isWhole = t2 - t1 > Range().Length() - kTolerance;
  if (m_closed && isWhole) points.back() = points.front();
  return points;
}

double CDtk2d_Curve::ArcLength(double t1, double t2, double tolerance) const {
  const CDtk2d_Samples samples = Discretize(t1, t2, tolerance, kSmallestStepPart);
  if (samples.points.size() < 2) return Distance(PointAt(t1), PointAt(t2));
  return PolylineLength(samples.points);
}

CDtk2d_Box CDtk2d_Curve::ComputeBoundingBoxBySampling(double tolerance) const {
  if (!IsBounded()) return ComputeBoundingBox();
  CDtk2d_Box box;
  for (const Dtk_2dpnt& point : Discretize(m_start, m_end, tolerance, kSmallestStepPart).points)
    box.AddPoint(point);
  return box;
}

double CDtk2d_Curve::ApproxParamOfPoint(const Dtk_2dpnt& point) const {
  const auto [points, params] = CoarseSamples(*this);
  double nearest = params[0], smallest = 0;
  const auto offer = [&](double t, double distance) {
    if (!(distance < smallest) || smallest < kTolerance) return;
    nearest = t;
    smallest = distance;
  };

  Dtk_2dpnt target = point, from = points[0];
  for (size_t i = 1; i < points.size(); ++i) {
    target = target.FoldNearPoint(Midpoint(from, points[i]), m_periods, 0.5);
    if (i == 1) smallest = Distance(target, from);
    offer(params[i], Distance(target, points[i]));
    Dtk_2ddir chord = points[i] - from;
    const double length = chord.Normalize();
    if (length <= kTolerance) continue;
    const double along = (target - from).DotProduct(chord);
    const double margin = i + 1 == points.size() ? kTolerance : 0;
    if (along >= kTolerance && along < length - margin)
      offer(std::lerp(params[i - 1], params[i], along / length), CrossNorm(target - from, chord));
    from = points[i];
  }
  return nearest;
}

CDtk2d_Foot CDtk2d_Curve::ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const {
  const auto footFrom = [&](double t) {
    const Dtk_2dpnt target = point.FoldNearPoint(PointAt(t), m_periods, 0.5);
    const CDtk2d_Foot foot = SearchFoot(*this, target, t);
    const auto* nurbs = As<CDtk2d_CNurbs>();
    return start || !nurbs ? foot : nurbs->NearerFoot(target, foot, Gap(*this, target, foot.P));
  };
  if (start) return footFrom(*start);

  const double t = ApproxParamOfPoint(point);
  const CDtk2d_Foot foot = footFrom(t);
  const double distance = Gap(*this, point, foot.P);
  if (m_periods.IsNull(kTolerance) || !(distance > kTolerance)) return foot;
  // A curve that goes round a surface may pass the point's twin, a period away, at its other end.
  const CDtk2d_Foot other = footFrom(t < Range().Middle() ? m_end : m_start);
  const bool isNearer = Gap(*this, point, other.P) < distance - kTolerance;
  return isNearer && IsWithin(other.t, Range(), kTolerance) ? other : foot;
}

CDtk_NewtonTerms CDtk2d_Curve::ProjectionNewtonTerms(const Dtk_2dpnt& point,
                                                     const CDtk2d_CurvePoint& at) {
  const Dtk_2ddir toPoint = point - at.P;
  return {toPoint.DotProduct(at.D1), toPoint.DotProduct(at.D2) - at.D1.SquareNorm()};
}

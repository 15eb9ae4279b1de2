// Giving a NURBS curve a range: by parameters, by points, or by both.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "cdtk/nurbs/CDtk_NurbsCurve.h"
#include "cdtk/nurbs/NurbsCut.h"
#include "cdtk/nurbs/NurbsExtend.h"
#include "cdtk/nurbs/NurbsJoin.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

// These limits on parameters shrink with a knot range below 1.
constexpr double kShortestCut = 1e-5;  // nearer parameters, and knots that near, count as one
constexpr double kSameParameter = 1e-10;

// A share of the knot range. Equal points that are farther apart on the curve are the ends of a
// loop; and a parameter nearer to the seam may have been found on the wrong side of it.
constexpr double kNeighbourhood = 0.01;

template <class Curve, class Pnt>
double FootFrom(const Curve& curve, const Pnt& point, double start) {
  const auto project = [&](std::optional<double> from) {
    if constexpr (cdtk::kDimension<Pnt> == 3) {
      return curve.ProjectPoint(point, from, kTolerance);
    } else {
      return curve.ProjectPoint(point, from);
    }
  };
  const CDtk_Foot<Pnt> foot = project(start);
  if (foot.found && Distance(foot.P, point) <= cdtk::kCoarseTolerance) return foot.t;
  return project(std::nullopt).t;
}

// A pcurve's points are the same after whole periods.
Dtk_dir WayBetween(const CDtk3d_Curve&, const Dtk_pnt& from, const Dtk_pnt& to) {
  return to - from;
}
Dtk_2ddir WayBetween(const CDtk2d_Curve& curve, const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
  return (to - from).PeriodicShortest(curve.Periods());
}

}  // namespace

// Small steps

// What a cut leaves on has to be short in itself: the curve may be long, or run fast at its end.
template <class Curve>
double CDtk_NurbsCurve<Curve>::SnappedToEnds(double t, double tolerance) const {
  const bool isInside = t > m_shape.KnotStart() && t < m_shape.KnotEnd();
  for (const double end : {m_shape.KnotStart(), m_shape.KnotEnd()}) {
    if (std::abs(t - end) < tolerance &&
        (!isInside || Distance(this->PointAt(t), this->PointAt(end)) < cdtk::kCoarseTolerance))
      return end;
  }
  return t;
}

// For the parameters of two equal points.
template <class Curve>
bool CDtk_NurbsCurve<Curve>::AreOnePlace(double t1, double t2) const {
  const double apart = this->m_periodic ? std::remainder(t2 - t1, this->m_period) : t2 - t1;
  return std::abs(apart) < kNeighbourhood * m_shape.KnotLength();
}

// The whole periods by which t lies above the knot range, whose end counts as the next start.
template <class Curve>
double CDtk_NurbsCurve<Curve>::PeriodsAbove(double t) const {
  if (!this->m_periodic) return 0;
  const double fromStart = t - m_shape.KnotStart() + ParameterLimit(kTolerance);
  return this->m_period * std::floor(fromStart / this->m_period);
}

// The points hold the offset already.
template <class Curve>
void CDtk_NurbsCurve<Curve>::MakeStraight(const Point& from, const Point& to) {
  if (SetShapeIfAny(NurbsShape::Straight(from, to))) this->m_offset = 0;
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::KeepWholeTurnFrom(double t) {
  this->m_start = t - PeriodsAbove(t);
  this->m_end =
      this->m_start == m_shape.KnotStart() ? m_shape.KnotEnd() : this->m_start + this->m_period;
  this->DropCaches();
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::KeepAllPoles(double t1, double t2) {
  this->m_start = t1;
  this->m_end = t2;
  const bool closed = this->PointAt(t1).IsEqual(this->PointAt(t2), kTolerance);
  if (closed != this->m_closed) SetClosed(closed);
  this->DropCaches();
}

// Restrict

template <class Curve>
void CDtk_NurbsCurve<Curve>::Restrict(double t1, const Point& first, double t2, const Point& last) {
  if (!std::isfinite(t2 - t1 + Distance(first, last))) return;
  const double shortest = ParameterLimit(kShortestCut);
  Limits limits{{SnappedToEnds(t1, shortest), first}, {SnappedToEnds(t2, shortest), last}};
  if (std::abs(t2 - t1) < shortest || limits.first.t == limits.last.t) {
    return MakeStraight(limits.first.P, limits.last.P);
  }

  if (!m_shape.IsClamped()) SetEquivalentShape(m_shape.Clamped());
  if (kInSpace && !this->HasOffset()) PinEndPoles(limits);
  limits = InRisingOrder(limits);
  const double tolerance = ParameterLimit(kTolerance);
  const KnotRange knots{m_shape.KnotStart(), m_shape.KnotEnd()};
  if (this->m_periodic && limits.last.t - limits.first.t > this->m_period - tolerance) {
    return KeepAllPoles(knots.start, knots.end);
  }

  if (this->m_periodic && limits.last.t > knots.end + tolerance) {
    auto twice = Chained(m_shape, m_shape, Joint::kAsItIs);
    if (!twice) return;
    m_shape = std::move(*twice);
  } else if (m_shape.EndPolesMeet()) {  // a closed curve has nothing beyond its ends
    if (limits.first.t < knots.start + tolerance) limits.first = LimitAt(knots.start);
    if (limits.last.t > knots.end - tolerance) limits.last = LimitAt(knots.end);
    if (!(limits.first.t < limits.last.t)) return MakeStraight(first, last);
  }
  if (limits.first.t < knots.start + tolerance && limits.last.t > m_shape.KnotEnd() - tolerance) {
    return KeepAllPoles(limits.first.t, limits.last.t);
  }
  Cut(limits);
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::PinEndPoles(const Limits& limits) {
  if (limits.first.t == m_shape.KnotStart()) m_shape.SetPole(0, limits.first.P);
  if (limits.last.t == m_shape.KnotEnd()) m_shape.SetPole(PoleCount() - 1, limits.last.P);
}

// On a periodic curve the first limit then lies in the knot range, and the last one behind it.
template <class Curve>
auto CDtk_NurbsCurve<Curve>::InRisingOrder(Limits limits) const -> Limits {
  auto& [first, last] = limits;
  if (!this->m_periodic) {
    if (last.t < first.t) std::swap(first, last);
    return limits;
  }
  const double shortfall = first.t + ParameterLimit(kTolerance) - last.t;
  if (shortfall > 0) last.t += this->m_period * std::ceil(shortfall / this->m_period);
  const double periods = PeriodsAbove(first.t);
  first.t -= periods;
  last.t -= periods;
  return limits;
}

// Where the carrier shall be at a limit.
template <class Curve>
auto CDtk_NurbsCurve<Curve>::PoleFor(const Limit& limit) const -> Point {
  const Point onCarrier = EvaluateGoingStraight(m_shape, limit.t, 0).P;
  if (this->HasOffset()) return onCarrier;
  if constexpr (kInSpace) return limit.P;
  return onCarrier + WayBetween(*this, onCarrier, limit.P);
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::Cut(const Limits& limits) {
  const auto [start, end] = KnotRange{limits.first.t, limits.last.t};
  const Point firstPole = PoleFor(limits.first);
  const Point lastPole = PoleFor(limits.last);
  if (PoleCount() == 2 && !IsRational()) {
    Init({.order = 2,
          .poles = {firstPole, lastPole},
          .knots = {start, start, end, end},
          .form = m_shape.Form()});
    return;
  }

  const double snapping = SnappingOfCuts(m_shape, ParameterLimit(kShortestCut));
  const double margin = kInSpace ? snapping : ParameterLimit(kTolerance);
  const KnotRange knots{m_shape.KnotStart(), m_shape.KnotEnd()};
  if (kInSpace && end < knots.start + margin) {  // all of it lies before the curve
    const double length = Distance(firstPole, lastPole);
    SetShapeIfAny(NurbsShape::Straight(firstPole, lastPole));
    return StretchParameters({0, length});
  }

  const auto cuts = [&](double t) { return t > knots.start + margin && t < knots.end - margin; };
  const KnotRange kept{cuts(start) ? start : knots.start, cuts(end) ? end : knots.end};
  NurbsShape part =
      cuts(start) || cuts(end) ? CutShape(m_shape, kept, snapping).value_or(m_shape) : m_shape;
  if (part.KnotStart() == start && cuts(start)) part.SetPole(0, firstPole);
  if (part.KnotEnd() == end && cuts(end)) part.SetPole(part.PoleCount() - 1, lastPole);
  SetPart(std::move(part), limits);
  if (cuts(end) && start < knots.start - kTolerance &&
      Distance(this->StartPoint(), limits.first.P) > kTolerance) {
    this->m_start = std::min(this->ParamOfPoint(limits.first.P), std::midpoint(knots.start, end));
    this->DropCaches();
  }
}

// A pcurve keeps its density of samples, if that is the higher one.
template <class Curve>
void CDtk_NurbsCurve<Curve>::SetPart(NurbsShape part, const Limits& limits) {
  constexpr double kMostSamples = 1e6;
  const double share = (limits.last.t - limits.first.t) / (this->m_end - this->m_start);
  const int samples = static_cast<int>(std::min(this->m_sampleCount * share, kMostSamples));
  SetShape(std::move(part));
  if (!kInSpace) this->m_sampleCount = std::max(this->m_sampleCount, samples);
  const bool endsMeet =
      this->HasOffset() ? limits.first.P.IsEqual(limits.last.P, kTolerance) : this->m_closed;
  SetClosed(endsMeet && IsParameterInKnotRange(limits.first.t) &&
            IsParameterInKnotRange(limits.last.t));
  this->m_start = limits.first.t;
  this->m_end = limits.last.t;
}

// SetRange

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetRange(double t1, double t2) {
  if (!std::isfinite(t2 - t1)) return;
  const Point first = this->PointAt(t1 - PeriodsAbove(t1));
  const Point last = this->PointAt(t2 - PeriodsAbove(t2));
  const bool isOnePoint = Distance(first, last) < kTolerance && AreOnePlace(t1, t2);
  if (!isOnePoint && std::abs(t2 - t1) >= ParameterLimit(kSameParameter)) {
    Restrict(t1, first, t2, last);
  } else if (this->m_periodic) {
    KeepWholeTurnFrom(t1);
  } else {
    KeepAllPoles(m_shape.KnotStart(), m_shape.KnotEnd());
  }
}

// SetLimits

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetLimits(const Point& first, const Point& last) {
  if (!std::isfinite(Distance(first, last))) return;
  const bool isOnePoint = Distance(first, last) < kTolerance;
  Limits limits = isOnePoint ? LimitsOfOnePoint(first, last) : LimitsOfTwoPoints(first, last);
  const bool isWhole = limits.first.t == m_shape.KnotStart() && limits.last.t == m_shape.KnotEnd();
  if (std::abs(limits.last.t - limits.first.t) < ParameterLimit(kTolerance) ||
      (isOnePoint && !isWhole && AreOnePlace(limits.first.t, limits.last.t))) {
    return SetLimitsWithoutRange(limits);
  }
  if (this->m_closed && !this->m_periodic) limits = SettledAtSeam(limits);
  Restrict(limits.first.t, limits.first.P, limits.last.t, limits.last.P);
}

template <class Curve>
auto CDtk_NurbsCurve<Curve>::LimitsOfTwoPoints(const Point& first, const Point& last) const
    -> Limits {
  constexpr double kAtEndOfPcurve = 1e-4;
  double t1 = this->ParamOfPoint(first);
  double t2 = this->ParamOfPoint(last);
  const double apart = std::abs(t2 - t1);
  double tolerance = ParameterLimit(kShortestCut);
  if (apart > ParameterLimit(kSameParameter) && apart < tolerance) tolerance = apart / 2;
  t1 = SnappedToEnds(t1, tolerance);
  t2 = SnappedToEnds(t2, tolerance);
  if (this->m_periodic) {  // on the seam a start is the first parameter, and an end the last
    t1 -= PeriodsAbove(t1);
    t2 -= PeriodsAbove(t2);
    if (t2 < m_shape.KnotStart() + tolerance) t2 = m_shape.KnotEnd();
  }

  const double gapAtEnd = WayBetween(*this, this->EndPoint(), last).Norm();
  if (this->m_closed && gapAtEnd < kTolerance) t2 = this->m_end;
  const auto areOutOfOrder = [&] { return t2 < t1 + ParameterLimit(kTolerance); };
  if (!kInSpace && !this->m_closed && areOutOfOrder()) {
    // On a closed surface the ends of an open pcurve may be one point. Of two places there, the one
    // farther from it may be a cut beside it.
    const double gapAtStart = WayBetween(*this, this->StartPoint(), first).Norm();
    const auto moveToEnd = [&](double& t, double end, double gap) {
      if (areOutOfOrder() && gap < kAtEndOfPcurve) t = end;
    };
    if (gapAtStart < gapAtEnd) moveToEnd(t1, this->m_start, gapAtStart);
    moveToEnd(t2, this->m_end, gapAtEnd);
    moveToEnd(t1, this->m_start, gapAtStart);
  }
  if (this->m_periodic && t2 - t1 > this->m_period) t2 -= this->m_period;
  return {{t1, first}, {t2, last}};
}

template <class Curve>
auto CDtk_NurbsCurve<Curve>::LimitsOfOnePoint(const Point& first, const Point& last) const
    -> Limits {
  const double t1 =
      SnappedToEnds(FootFrom(*this, first, this->m_start), ParameterLimit(kShortestCut));
  if (t1 == m_shape.KnotStart() || t1 == m_shape.KnotEnd()) {
    return {{m_shape.KnotStart(), first}, {m_shape.KnotEnd(), last}};
  }
  return {{t1, first}, {FootFrom(*this, last, this->m_end), last}};
}

// A closed curve with a corner at its seam has no way over it: limits out of order are exchanged.
// But one that is near the seam belongs to the other side. Where that moves its point too far, the
// curve gets a second turn for it.
template <class Curve>
auto CDtk_NurbsCurve<Curve>::SettledAtSeam(Limits limits) -> Limits {
  auto& [first, last] = limits;
  const KnotRange knots{m_shape.KnotStart(), m_shape.KnotEnd()};
  const double firstToEnd = std::abs(first.t - knots.end);
  const double lastToStart = std::abs(last.t - knots.start);
  if (last.t < first.t &&
      std::min(firstToEnd, lastToStart) < kNeighbourhood * m_shape.KnotLength()) {
    Limit& misplaced = firstToEnd <= lastToStart ? first : last;
    const bool isAtSeam =
        WayBetween(*this, this->PointAt(knots.start), misplaced.P).Norm() <= cdtk::kCoarseTolerance;
    auto twice = isAtSeam ? std::nullopt : Chained(m_shape, m_shape, Joint::kAsItIs);
    if (twice) {
      m_shape = std::move(*twice);
      last.t += knots.end - knots.start;
      return limits;
    }
    misplaced.t = Mirrored(misplaced.t, knots);
  }
  for (Limit* limit : {&first, &last}) {
    const double inside = std::clamp(limit->t, knots.start, knots.end);
    if (inside != limit->t) *limit = LimitAt(inside);
  }
  return limits;
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetLimitsWithoutRange(const Limits& limits) {
  const auto& [first, last] = limits;
  const double distance = Distance(first.P, last.P);
  const bool isTinyPiece =
      distance > kTolerance && std::abs(last.t - first.t) > ParameterLimit(kSameParameter);
  if (!isTinyPiece && this->m_periodic) return KeepWholeTurnFrom(first.t);
  if (!isTinyPiece) KeepAllPoles(m_shape.KnotStart(), m_shape.KnotEnd());
  if (!isTinyPiece && this->m_closed) return;
  if (kInSpace || distance >= kTolerance) return MakeStraight(first.P, last.P);
  // A pcurve keeps a direction.
  const Vector along = EvaluateGoingStraight(m_shape, first.t, 1).D1.GetNormalized();
  MakeStraight(first.P, first.P + along * kTolerance);
}

template void CDtk_NurbsCurve<CDtk3d_Curve>::Restrict(double, const Dtk_pnt&, double,
                                                      const Dtk_pnt&);
template void CDtk_NurbsCurve<CDtk2d_Curve>::Restrict(double, const Dtk_2dpnt&, double,
                                                      const Dtk_2dpnt&);
template void CDtk_NurbsCurve<CDtk3d_Curve>::SetRange(double, double);
template void CDtk_NurbsCurve<CDtk2d_Curve>::SetRange(double, double);
template void CDtk_NurbsCurve<CDtk3d_Curve>::SetLimits(const Dtk_pnt&, const Dtk_pnt&);
template void CDtk_NurbsCurve<CDtk2d_Curve>::SetLimits(const Dtk_2dpnt&, const Dtk_2dpnt&);

#include "cdtk/curves/CurveSampling.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "cdtk/tools/CDtkTools_Constructions.h"

namespace cdtk {
namespace {

constexpr int kMostStepsInChord = 19;
constexpr double kShrinking = 0.75;
constexpr double kFreshStart = 10;      // smallest steps, where the last chord tells nothing
constexpr double kSamePointPart = 0.1;  // of the tolerance
constexpr int kStepsOfSmallLoop = 4;
constexpr double kProbePart = 1e-6;  // of a chord, to see which way the curve runs at its ends
constexpr int kStepsToTurn = 60;     // each leaves two thirds of the way

template <class Pnt>
class Sampler {
 public:
  Sampler(const std::function<Pnt(double)>& pointAt, const SamplingPlan& plan)
      : m_pointAt(pointAt), m_plan(plan) {}

  CDtk_Samples<Pnt> Run() {
    const Dtk_Range& wanted = m_plan.range;
    const Dtk_Range curved = CurvedPart();
    if (curved.start > wanted.start) AddStraightStart(curved.start);
    Walk(curved);
    if (curved.end < wanted.end) AddStraightEnd();
    if (m_plan.closed && m_samples.points.size() < 3) SampleSmallLoop();
    return std::move(m_samples);
  }

 private:
  struct Place {
    double t = 0;
    Pnt P{};
  };
  struct Chord {
    Place end, middle;
    bool isGood = false;
    bool foldsBack = false;  // the middle lies on the chord's line, but beyond its ends
  };

  Place At(double t) const { return {t, m_pointAt(t)}; }
  bool IsAtEnd(double t) const { return t >= m_end - m_slack; }
  bool IsFullyRefined() const { return m_samples.points.size() > m_plan.refinedPoints; }

  void Append(const Place& place) {
    m_samples.points.push_back(place.P);
    m_samples.params.push_back(place.t);
  }
  void DropLast() {
    m_samples.points.pop_back();
    m_samples.params.pop_back();
  }

  Dtk_Range CurvedPart() const {
    Dtk_Range part = m_plan.range;
    if (!m_plan.curved || !(part.start < part.end)) return part;
    const auto [first, last] = *m_plan.curved;
    if (part.start < first - kTolerance) part.start = std::min(first, part.end);
    if (part.end > last + kTolerance) part.end = std::max(last, part.start);
    return part;
  }

  void AddStraightStart(double curvedStart) {
    const Place start = At(m_plan.range.start);
    if (Distance(start.P, m_pointAt(curvedStart)) > m_plan.tolerance) Append(start);
  }

  void AddStraightEnd() {
    const Place end = At(m_plan.range.end);
    const bool isNear = Distance(m_samples.points.back(), end.P) <= m_plan.tolerance;
    if (isNear && m_samples.points.size() > 1) DropLast();
    Append(end);
  }

  void SampleSmallLoop() {
    m_samples = {};
    for (int i = 0; i <= kStepsOfSmallLoop; ++i)
      Append(At(EvenParam(m_plan.range, i, kStepsOfSmallLoop)));
  }

  void Walk(const Dtk_Range& range) {
    m_end = range.end;
    m_slack = kTolerance * std::clamp(range.Length(), 0.0, 1.0);
    m_step = m_firstStep = range.Length() * m_plan.firstStepPart;
    m_smallestStep = range.Length() * m_plan.smallestStepPart;
    Place place = At(range.start);
    Append(place);
    while (!IsAtEnd(place.t)) {
      const Place next = Advance(place);
      place = next.t > place.t ? next : At(m_end);  // steps that rounding swallows lead nowhere
      Record(place);
    }
  }

  // A point that is hardly off the last one is left out. The end takes that one's place instead,
  // unless it is the start.
  void Record(const Place& place) {
    if (place.P.IsEqual(m_samples.points.back(), kSamePointPart * m_plan.tolerance)) {
      if (!IsAtEnd(place.t)) return;
      if (m_samples.points.size() > 1) DropLast();
    }
    Append(place);
  }

  // Steps of rounding don't count.
  bool FoldsBack(const Place& from, const Place& middle, const Place& to) const {
    constexpr double kBackwards = -kTolerance * kTolerance;
    const std::array way{from.P, m_pointAt(std::midpoint(from.t, middle.t)), middle.P,
                         m_pointAt(std::midpoint(middle.t, to.t)), to.P};
    for (size_t i = 2; i < way.size(); ++i)
      if ((way[i - 1] - way[i - 2]).DotProduct(way[i] - way[i - 1]) < kBackwards) return true;
    return false;
  }

  Chord Try(const Place& from, int steps) const {
    const double t = from.t + steps * m_step;
    Chord chord;
    chord.end = At(IsAtEnd(t) ? m_end : t);
    chord.middle = At((from.t + chord.end.t) / 2);
    const auto [height, toStart, toEnd] =
        CDtkTools_TriangleMeasures(from.P, chord.middle.P, chord.end.P);
    const bool isFlat = height < kTolerance;
    const bool isEven = std::min(toStart, toEnd) > m_plan.evenness * std::max(toStart, toEnd);
    chord.isGood = isFlat || (height < m_plan.tolerance && isEven);
    chord.foldsBack = isFlat && FoldsBack(from, chord.middle, chord.end);
    return chord;
  }

  // The place between two others that lies farthest ahead, if it is well beyond both.
  template <class Direction>
  std::optional<Place> FarthestAhead(const Place& from, const Place& to, Direction ahead) const {
    ahead = ahead / ahead.Norm();
    const auto advance = [&](const Place& place) { return (place.P - from.P).DotProduct(ahead); };
    Place low = from, high = to;
    for (int step = 0; step < kStepsToTurn; ++step) {
      const Place first = At(std::lerp(low.t, high.t, 1.0 / 3));
      const Place second = At(std::lerp(low.t, high.t, 2.0 / 3));
      (advance(first) < advance(second) ? low : high) =
          advance(first) < advance(second) ? first : second;
    }
    const bool isBeyond =
        advance(low) > std::max(0.0, advance(to)) + kSamePointPart * m_plan.tolerance;
    return isBeyond ? std::optional(low) : std::nullopt;
  }

  // Where the curve runs back over itself along a good chord.
  std::optional<Place> TurnBetween(const Place& from, const Place& to) const {
    const double probe = kProbePart * (to.t - from.t);
    const auto way = to.P - from.P;
    const auto leaving = m_pointAt(from.t + probe) - from.P;
    const auto arriving = to.P - m_pointAt(to.t - probe);
    if (leaving.DotProduct(way) > 0 && arriving.DotProduct(way) > 0) return std::nullopt;
    const auto turn = FarthestAhead(from, to, leaving);
    return turn ? turn : FarthestAhead(to, from, -arriving);
  }

  Place Advance(const Place& from) {
    const Place reached = FollowChord(from);
    const auto turn = TurnBetween(from, reached);
    if (turn) m_step = IsFullyRefined() ? kFreshStart * m_smallestStep : m_firstStep;
    return AtMissedKnot(from, turn.value_or(reached));
  }

  // The first knot that lies beside the chord, or behind which the curve runs back along it; the
  // chord's end if there is none.
  Place AtMissedKnot(const Place& from, const Place& to) const {
    const double length = Distance(from.P, to.P);
    const auto along = [&](const Place& place) {
      return length > 0 ? (place.P - from.P).DotProduct(to.P - from.P) / length : 0;
    };
    Place before = from;
    const auto first = std::ranges::upper_bound(m_plan.knots, from.t);
    for (auto knot = first; knot != m_plan.knots.end() && *knot < to.t; ++knot) {
      const Place place = At(*knot);
      const double advance = along(place);
      const bool runsBack = advance < along(before) - kSamePointPart * m_plan.tolerance;
      if (runsBack && before.t > from.t) return AtMissedKnot(from, before);
      const double share = length > 0 ? std::clamp(advance / length, 0.0, 1.0) : 0;
      if (Distance(place.P, from.P + share * (to.P - from.P)) > m_plan.tolerance)
        return AtMissedKnot(from, place);
      before = place;
    }
    return to;
  }

  // Shrinks the step until it gives a good chord.
  Place FollowChord(const Place& from) {
    m_step = std::max(m_step, m_smallestStep);
    Chord chord = Try(from, 1);
    while (!chord.isGood) {
      m_step *= kShrinking;
      if (IsFullyRefined() || m_step < m_smallestStep) {
        const double left = m_end - chord.end.t;
        m_step = left <= m_smallestStep ? left : kFreshStart * m_smallestStep;
        return chord.end;
      }
      chord = Try(from, 1);
    }
    if (chord.foldsBack && m_step > m_firstStep) {
      m_step = m_firstStep;
      return FollowChord(from);
    }
    if (chord.foldsBack) return chord.middle;
    return IsAtEnd(chord.end.t) ? chord.end : Lengthen(from, chord.end);
  }

  // Adds whole steps to a good chord as long as it stays good; its length is the next step.
  Place Lengthen(const Place& from, Place reached) {
    int steps = 1;
    for (;; ++steps) {
      const Chord longer = Try(from, steps + 1);
      const bool turnsBack =
          longer.foldsBack || (longer.end.P - reached.P).DotProduct(reached.P - from.P) < 0;
      if (IsAtEnd(longer.end.t)) {
        m_step = m_end - reached.t;
        return longer.isGood && !turnsBack ? longer.end : reached;
      }
      if (!longer.isGood || turnsBack || steps == kMostStepsInChord) break;
      reached = longer.end;
    }
    m_step *= steps;
    return reached;
  }

  const std::function<Pnt(double)>& m_pointAt;
  const SamplingPlan& m_plan;
  CDtk_Samples<Pnt> m_samples;
  double m_end = 0, m_slack = 0;  // a parameter that is nearer to the end is the end
  double m_step = 0, m_firstStep = 0, m_smallestStep = 0;
};

}  // namespace

template <class Pnt>
CDtk_Samples<Pnt> SampleCurve(const std::function<Pnt(double)>& pointAt, const SamplingPlan& plan) {
  if (!(std::abs(plan.range.start) < kUnbounded && std::abs(plan.range.end) < kUnbounded))
    return {};
  return Sampler<Pnt>(pointAt, plan).Run();
}

template CDtk3d_Samples SampleCurve(const std::function<Dtk_pnt(double)>&, const SamplingPlan&);
template CDtk2d_Samples SampleCurve(const std::function<Dtk_2dpnt(double)>&, const SamplingPlan&);

}  // namespace cdtk

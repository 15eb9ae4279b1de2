// The feet of a curve's samples, each looked for where the last two point to, so that they stay on
// one sheet of (u, v). The march goes from one sample to the end and then back to the start; after
// a jump it begins anew from another sample.
#include <algorithm>
#include <deque>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/ProjectCurve.h"

namespace cdtk::projection {
namespace {

constexpr int kAttempts = 3;
// A curve that lies farther from a free-form surface isn't on it.
constexpr double kOffSurface = 10;
// How near a pole a point counts as on it.
constexpr double kNearPole = 0.01;
// Of a period or of the natural bounds: a longer step is a jump.
constexpr double kJump = 0.75;

CDtk3d_Samples SamplesToMarch(const Task& task) {
  constexpr int kAlongLine = 5, kAlongChord = 2, kAlongShortCurve = 10;
  const CDtk3d_Curve& curve = task.curve;
  if (curve.Kind() == CDtk3d_Kind::kLine && task.IsRuledOrNurbs())
    return task.EvenSamples(kAlongLine);
  CDtk3d_Samples samples = curve.Discretize(curve.Start(), curve.End(), task.tolerance);
  const size_t count = samples.points.size();
  if (count == 2) return task.EvenSamples(kAlongChord);
  const auto* nurbs = curve.As<CDtk3d_CNurbs>();
  const bool isPolyline = nurbs && nurbs->Order() <= 2;
  if ((count == 3 || count == 4) && !isPolyline) return task.EvenSamples(kAlongShortCurve);
  return samples;
}

class Marcher {
 public:
  // Three samples at least.
  Marcher(const Task& task, CDtk3d_Samples samples)
      : task_(task),
        surface_(task.surface),
        samples_(std::move(samples)),
        last_(samples_.points.size() - 1),
        half_(samples_.points.size() / 2) {}

  Nodes Run() {
    const bool endsMayBePoles =
        surface_.HasDegenerateBoundary() || surface_.HasDegenerateCorner(kNearPole);
    start_ = endsMayBePoles ? half_ : 0;
    for (attempt_ = 0; attempt_ < kAttempts; ++attempt_) {
      const auto first = FindStart();
      if (!first) return {};
      nodes_ = {{*first, samples_.params[start_]}};
      Outcome outcome = Walk(*first, true);
      if (outcome == Outcome::kGoOn) outcome = Walk(*first, false);
      if (outcome == Outcome::kFail) return {};
      if (outcome == Outcome::kJumped)
        start_ = NextStart();
      else if (start_ != 0 || nodes_.size() >= 2)
        break;
    }
    return {nodes_.begin(), nodes_.end()};
  }

 private:
  enum class Outcome { kGoOn, kJumped, kFail };

  // The way from the start to one end.
  struct Pass {
    bool forwards = true;
    Dtk_2dpnt previous;                 // the last node
    std::optional<Dtk_2dpnt> lastFoot;  // none after a sample that had to be skipped
    Dtk_2ddir step{};
    bool hasNodes = false;  // besides the start
  };

  bool IsInner(size_t j) const { return j > 0 && j < last_; }
  bool IsEnd(size_t j) const { return j == (pass_.forwards ? last_ : 0); }
  size_t Before(size_t j) const { return pass_.forwards ? j - 1 : j + 1; }
  bool IsPlain() const { return !surface_.HasSeam() && !surface_.HasDegenerateBoundary(); }
  bool IsOffSurface(const Foot& foot) const {
    return !surface_.IsAnalytic() && foot.distance > kOffSurface;
  }
  bool IsGood(const Foot& foot, bool mustBeNear, bool perDirection) const {
    constexpr double kFarOutside = 2;
    return foot.IsWithin(mustBeNear ? task_.LargestDistance() : kUnbounded) &&
           !surface_.IsFarOutsideBounds(foot.uv, kFarOutside, perDirection);
  }
  double ParamOnWayTo(size_t j, double share) const {
    return std::lerp(samples_.params[Before(j)], samples_.params[j], share);
  }

  // The start

  // Moves start_ to a sample that has a foot.
  std::optional<Foot> FindStartFoot() {
    const bool inner = IsInner(start_);
    const auto tryStart = [&](bool perDirection) {
      const Foot foot = task_.FootOf(samples_.points[start_]);
      return IsGood(foot, inner, perDirection) ? std::optional(foot) : std::nullopt;
    };
    if (const auto foot = tryStart(false)) return foot;
    start_ = start_ == 0 ? half_ : attempt_ == 1 ? 1 : last_ - 1;
    if (const auto foot = tryStart(true)) return foot;
    samples_.params[start_] = (samples_.params[start_ - 1] + samples_.params[start_]) / 2;
    samples_.points[start_] = task_.curve.PointAt(samples_.params[start_]);
    if (const auto foot = tryStart(true)) return foot;
    start_ = last_;
    return tryStart(true);
  }

  std::optional<Dtk_2dpnt> FindStart() {
    constexpr double kOnAxis = 0.001;
    const bool inner = IsInner(start_);
    const auto foot = FindStartFoot();
    if (!foot || (!inner && IsOffSurface(*foot))) return std::nullopt;
    if (surface_.Kind() == CDtk3d_Kind::kSRevol && surface_.HasDegenerateBoundary() &&
        surface_.IsSingular(foot->uv, kOnAxis))
      return std::nullopt;
    return task_.Settled(foot->uv, task_.precision);
  }

  size_t NextStart() const {
    if (attempt_ > 0) return start_ > half_ ? 1 : last_ - 1;
    if (start_ == (pass_.forwards ? 0 : last_)) return half_;
    return (pass_.forwards ? start_ >= half_ : start_ <= half_) ? 1 : last_ - 1;
  }

  // The way

  Outcome Walk(const Dtk_2dpnt& from, bool forwards) {
    pass_ = {forwards, from, from};
    for (size_t j = start_; !IsEnd(j);) {
      j = forwards ? j + 1 : j - 1;
      if (const Outcome outcome = StepTo(j); outcome != Outcome::kGoOn) return outcome;
    }
    return Outcome::kGoOn;
  }

  Outcome StepTo(size_t j) {
    const Foot foot = FootOfSample(j);
    if (!foot.accepted) {
      pass_.lastFoot.reset();
      return IsInner(j) && IsOffSurface(foot) ? Outcome::kFail : Outcome::kGoOn;
    }
    if (IsEnd(j) && IsOffSurface(foot)) return Outcome::kFail;
    pass_.lastFoot = foot.uv;

    Dtk_2dpnt uv = task_.Settled(foot.uv, task_.precision);
    if (HasLeftBounds(uv)) uv = ApproachInSmallSteps(j).value_or(uv);
    uv = OnSheetOfPrevious(uv, j);
    if (last_ > 2 && attempt_ + 1 < kAttempts) {
      if (Jumps(uv, j)) return Outcome::kJumped;
      uv = SteadiedAtPole(uv);
      if (DoublesBack(uv)) return Outcome::kJumped;
    }
    Store(uv, j);
    return Outcome::kGoOn;
  }

  // It is accepted only when it is good.
  Foot FootOfSample(size_t j) const {
    const auto search = [&](std::optional<Dtk_2dpnt> start) {
      Foot foot = task_.FootOf(samples_.points[j], start);
      foot.accepted = IsGood(foot, IsInner(j), false);
      return foot;
    };
    if (!pass_.lastFoot) return search({});
    const Foot guided = search(*pass_.lastFoot + pass_.step);
    if (!guided.accepted) return search({});

    // A foot beside the surface, or on a pole that drew the search to it, with the point well off
    // it, may have a better one inside.
    constexpr double kWellOff = 0.01, kBeside = 0.001;
    const auto hasGoneAstray = [&] {
      if (!IsPlain()) return surface_.IsSingular(guided.uv, kNearPole);
      return pass_.forwards && surface_.IsFarOutsideBounds(guided.uv, kBeside, false);
    };
    if (guided.distance > kWellOff && hasGoneAstray()) {
      const Foot free = task_.FootOf(samples_.points[j]);
      if (free.accepted && free.distance < guided.distance) return free;
    }
    return guided;
  }

  bool HasLeftBounds(const Dtk_2dpnt& uv) const {
    constexpr double kMargin = 0.1;
    return IsPlain() && std::ranges::any_of(kBothDirections, [&](Along along) {
             const CDtk3d_ParamRange& range = surface_.Range(along);
             const double margin = kMargin * range.BoundLength(), value = Coordinate(uv, along);
             return value < range.boundMin - margin || value > range.boundMax + margin;
           });
  }

  std::optional<Dtk_2dpnt> ApproachInSmallSteps(size_t j) const {
    const std::array shares = pass_.forwards ? std::array{0.3, 0.6} : std::array{0.4, 0.7};
    const Foot first = task_.FootOf(task_.curve.PointAt(ParamOnWayTo(j, shares[0])));
    if (!first.accepted) return std::nullopt;
    const Foot second = task_.FootOf(task_.curve.PointAt(ParamOnWayTo(j, shares[1])));
    if (!second.accepted) return std::nullopt;
    const Foot foot = task_.FootOf(samples_.points[j], second.uv + (second.uv - first.uv));
    return foot.accepted ? std::optional(foot.uv) : std::nullopt;
  }

  // The curve's first point, which may lie on a seam or a pole, goes to the second one's side.
  Dtk_2dpnt OnSheetOfPrevious(const Dtk_2dpnt& uv, size_t j) {
    constexpr double kSamePoint = 0.001, kShortChord = 0.1, kNoChord = 1e-6;
    const double chord = Distance(samples_.points[j], samples_.points[Before(j)]);
    const double tolerance = kSamePoint * (chord > kNoChord && chord < kShortChord ? chord : 1);
    const bool isSecond = pass_.forwards && j == 1 && nodes_.size() == 1;
    if (!isSecond || !(surface_.HasSeam() || surface_.IsSingular(pass_.previous, kNearPole)))
      return surface_.AdjustParamNear(uv, pass_.previous, tolerance);
    nodes_.front().uv = pass_.previous = surface_.AdjustParamNear(pass_.previous, uv, tolerance);
    return uv;
  }

  double StepLength(const Dtk_2dpnt& uv, Along along) const {
    return std::abs(Coordinate(uv - pass_.previous, along));
  }
  bool StepsOver(const Dtk_2dpnt& uv, Along along, double share) const {
    return StepLength(uv, along) > share * surface_.Range(along).Extent();
  }

  // Over most of a period; or, where one direction is far longer, far more than the step before.
  bool Jumps(const Dtk_2dpnt& uv, size_t j) const {
    constexpr double kFarMore = 50;
    const bool underWay = pass_.forwards ? j > start_ + 2 : j + 2 < start_;
    return std::ranges::any_of(kBothDirections, [&](Along along) {
      const CDtk3d_ParamRange& range = surface_.Range(along);
      if (range.HasSeam() && StepsOver(uv, along, kJump)) return true;
      const double usual = std::max(std::abs(Coordinate(pass_.step, along)), kTolerance);
      return underWay && range.Extent() > kFarMore * surface_.Range(Across(along)).Extent() &&
             StepLength(uv, along) > kFarMore * usual;
    });
  }

  // On the pole itself any parameter will do; a curve that passes beside it does step far.
  Dtk_2dpnt SteadiedAtPole(const Dtk_2dpnt& uv) const {
    constexpr double kAboutHalf = 0.45;
    if (!surface_.HasDegenerateBoundary()) return uv;
    for (const Along along : kBothDirections) {
      if (!surface_.Range(along).HasSeam() || !StepsOver(uv, along, kAboutHalf)) continue;
      const Dtk_2dpnt steady =
          Uv(along, Coordinate(pass_.previous, along), Coordinate(uv, Across(along)));
      const bool isOnPole = surface_.IsSingular(uv, kNearPole) &&
                            Distance(surface_.PointAt(uv), surface_.PointAt(steady)) < kNearPole;
      return isOnPole ? steady : uv;
    }
    return uv;
  }

  bool DoublesBack(const Dtk_2dpnt& uv) const {
    constexpr double kBackwards = -0.95;
    if (start_ != 0 || nodes_.size() != 3) return false;
    const Dtk_2ddir soFar = (pass_.previous - nodes_.front().uv).Normalized();
    return soFar.DotProduct((uv - pass_.previous).Normalized()) < kBackwards;
  }

  void Store(const Dtk_2dpnt& uv, size_t j) {
    const auto isNew = [&] { return !task_.AreWithin(kSameNode, uv, pass_.previous); };
    if (!isNew() && !IsEnd(j)) {
      pass_.step = uv - pass_.previous;
      return;
    }
    const bool isOuterStep = pass_.forwards && (j == 1 || j == last_) && last_ > 2;
    if (isOuterStep && !surface_.HasDegenerateBoundary() &&
        (StepsOver(uv, kU, kJump) || StepsOver(uv, kV, kJump)))
      FillGapBefore(j);

    const Node node{uv, samples_.params[j]};
    if (pass_.hasNodes && !isNew())
      (pass_.forwards ? nodes_.back() : nodes_.front()) = node;
    else
      nodes_.insert(pass_.forwards ? nodes_.end() : nodes_.begin(), node);
    pass_ = {pass_.forwards, uv, uv, uv - pass_.previous, true};
  }

  void FillGapBefore(size_t j) {
    constexpr int kSteps = 10;
    for (int i = 1; i < kSteps; ++i) {
      const double t = ParamOnWayTo(j, 1.0 * i / kSteps);
      const Foot foot = task_.FootOf(task_.curve.PointAt(t));
      if (!IsGood(foot, true, true)) continue;
      nodes_.push_back({foot.uv, t});
      pass_.previous = foot.uv;
    }
  }

  const Task& task_;
  const CDtk3d_Surf& surface_;
  CDtk3d_Samples samples_;
  size_t last_, half_;
  size_t start_ = 0;
  int attempt_ = 0;
  Pass pass_;
  std::deque<Node> nodes_;
};

}  // namespace

Nodes March(const Task& task) {
  CDtk3d_Samples samples = SamplesToMarch(task);
  if (samples.points.size() < 2) return {};
  return Marcher(task, std::move(samples)).Run();
}

}  // namespace cdtk::projection

// Halves the stretches between nodes until a cubic through their ends follows the curve.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/surfaces/ProjectCurve.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace cdtk::projection {
namespace {

// A stretch that is shorter in space stays whole.
constexpr double kShortest = 0.005;
constexpr double kNearPole = 0.02;

bool IsTooShort(const Task& task, const Node& a, const Node& b) {
  constexpr double kShortestInUv = 1e-4, kShortestInT = 0.001;
  return task.AreWithin(kShortestInUv, a.uv, b.uv) || std::abs(b.t - a.t) < kShortestInT ||
         Distance(task.curve.PointAt(a.t), task.curve.PointAt(b.t)) < kShortest;
}

bool IsInBounds(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv) {
  return std::ranges::all_of(kBothDirections, [&](Along along) {
    const double value = Coordinate(uv, along);
    return surface.Range(along).boundMin <= value && value <= surface.Range(along).boundMax;
  });
}

double ParamAt(const CDtk2d_Curve& cubic, double share) {
  return std::lerp(cubic.Start(), cubic.End(), share);
}

// What the pcurve will look like between the nodes. Null where that is no fair guess.
std::unique_ptr<CDtk2d_Hermite> TrialCubic(const Task& task, const Node& a, const Node& b) {
  constexpr double kNearlyStraight = 0.995;
  const CDtk3d_Surf& surface = task.surface;
  const Dtk_2ddir chord = b.uv - a.uv;
  const auto heading = [&](const Node& node) {
    if (surface.IsSingular(node.uv, kNearPole)) return chord.Normalized();
    const Dtk_dir tangent = task.curve.DerivativeAt(node.t).GetNormalized();
    return surface.ParamDirFromTangent(tangent, node.uv).value_or(chord).Normalized();
  };
  const Dtk_2ddir atA = heading(a), atB = heading(b);
  if (surface.Kind() < CDtk3d_Kind::kSRuled && atA.DotProduct(atB) < kNearlyStraight)
    return nullptr;
  auto cubic = CDtk2d_Hermite::Make(std::array{a.uv, b.uv},
                                    std::array{chord.Norm() * atA, chord.Norm() * atB});
  const bool swingsOut = cubic && IsInBounds(surface, a.uv) && IsInBounds(surface, b.uv) &&
                         !IsInBounds(surface, cubic->PointAt(ParamAt(*cubic, 0.5)));
  return swingsOut ? nullptr : std::move(cubic);
}

// Measured on the surface, so that a curve which lies a little beside it doesn't count as missed.
bool Follows(const Task& task, const CDtk2d_Curve& cubic, const Node& a, const Node& b) {
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double share) {
    const Dtk_2dpnt uv = cubic.PointAt(ParamAt(cubic, share));
    const Dtk_pnt image = task.surface.PointAt(uv);
    const auto onCurve = task.curve.ProjectPoint(image, std::lerp(a.t, b.t, share), kTolerance);
    if (!onCurve.found) return true;
    const Foot foot = task.FootOf(onCurve.P, uv);
    if (!foot.accepted) return Distance(onCurve.P, image) < task.tolerance;
    const Dtk_2dpnt nearest = cubic.ProjectPoint(foot.uv, ParamAt(cubic, share)).P;
    return Distance(task.surface.PointAt(nearest), foot.point) < task.tolerance;
  });
}

// The (u, v) of the curve's point at t, on the sheet of the first node. None when it leaps away
// from the guess, and farther than the nodes are.
std::optional<Dtk_2dpnt> PlaceOf(const Task& task, double t, const Dtk_2dpnt& guess, const Node& a,
                                 const Node& b) {
  constexpr double kNear = 0.1, kFar = 5, kSamePoint = 0.001;
  const CDtk3d_Surf& surface = task.surface;
  const Dtk_pnt point = task.curve.PointAt(t);
  const bool exact = surface.IsAnalytic();
  Foot foot = task.FootOf(point, guess);
  if (!foot.IsWithin(exact ? kUnbounded : kNear)) foot = task.FootOf(point);
  if (!foot.IsWithin(exact ? kUnbounded : kFar)) return std::nullopt;

  const double snap = exact ? task.precision : std::max(task.precision, kSamePoint);
  const Dtk_2dpnt uv = surface.AdjustParamNear(task.Settled(foot.uv, snap), a.uv, kSamePoint);
  constexpr double kJumpAtPole = 0.05, kJump = 0.75, kAboutHalf = 0.51, kNoBound = 1e5;
  const double jump = surface.IsSingular(uv, kNearPole) ? kJumpAtPole : kJump;
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    const bool bounded = range.boundMin > -kNoBound && range.boundMax < kNoBound;
    const double reach =
        std::max(jump * range.BoundLength(), kAboutHalf * std::abs(Coordinate(b.uv - a.uv, along)));
    if (bounded && std::abs(Coordinate(uv - guess, along)) > reach) return std::nullopt;
  }
  return uv;
}

// The point lies between the ends, and off their chord or off the cubic.
bool IsWorthANode(const Task& task, const Dtk_2dpnt& uv, const Node& a, const Node& b,
                  const CDtk2d_Curve* cubic) {
  const CDtk3d_Surf& surface = task.surface;
  const Dtk_pnt point = surface.PointAt(uv), from = surface.PointAt(a.uv);
  const Dtk_pnt to = surface.PointAt(b.uv);
  if ((point - to).DotProduct(point - from) > 0 || Distance(point, to) < kShortest) return false;
  if (CDtkTools_TriangleMeasures(from, point, to).height >= task.tolerance) return true;
  if (!cubic) {
    // Over a pole the curve is flat in space while (u, v) swings half a turn round.
    const Dtk_pnt halfway = surface.PointAt(a.uv + (b.uv - a.uv) / 2);
    return surface.HasDegenerateBoundary() && Distance(halfway, point) >= task.tolerance;
  }
  const double middle = ParamAt(*cubic, 0.5);
  const CDtk2d_Foot foot = cubic->ProjectPoint(uv, middle);
  const Dtk_2dpnt onCubic = foot.found ? foot.P : cubic->PointAt(middle);
  return Distance(surface.PointAt(onCubic), point) >= kCoarseTolerance;
}

std::optional<Node> NodeBetween(const Task& task, const Node& a, const Node& b) {
  if (IsTooShort(task, a, b)) return std::nullopt;
  const auto cubic = TrialCubic(task, a, b);
  if (cubic && Follows(task, *cubic, a, b)) return std::nullopt;
  const Dtk_2dpnt guess = cubic ? cubic->PointAt(ParamAt(*cubic, 0.5)) : a.uv + (b.uv - a.uv) / 2;
  const double t = (a.t + b.t) / 2;
  const auto uv = PlaceOf(task, t, guess, a, b);
  if (!uv || !IsWorthANode(task, *uv, a, b, cubic.get())) return std::nullopt;
  return Node{*uv, t};
}

// Appends `to`, after the nodes that the way there needs.
void RefinePCurveSegment(const Task& task, Nodes& nodes, const Node& to) {
  while (const auto middle = NodeBetween(task, nodes.back(), to))
    RefinePCurveSegment(task, nodes, *middle);
  nodes.push_back(to);
}

}  // namespace

Nodes Refined(const Task& task, const Nodes& nodes) {
  Nodes refined{nodes.front()};
  for (const Node& node : std::span(nodes).subspan(1)) RefinePCurveSegment(task, refined, node);
  return refined;
}

}  // namespace cdtk::projection

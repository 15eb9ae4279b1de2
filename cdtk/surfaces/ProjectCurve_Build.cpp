// The pcurve through the nodes: a line along u or v, a cubic with the curve's own parameters, or as
// the last resort a Hermite curve.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/surfaces/ProjectCurve.h"
#include "numeric/CubicSpline.h"

namespace cdtk::projection {
namespace {

using Headings = std::vector<Dtk_2ddir>;

std::vector<Dtk_2dpnt> PointsOf(const Nodes& nodes) {
  std::vector<Dtk_2dpnt> points;
  for (const Node& node : nodes) points.push_back(node.uv);
  return points;
}

// Lines and seams

// A pcurve that spreads less in a direction may be constant in it.
double NarrowStrip(const CDtk3d_ParamRange& range) {
  return 0.01 * (range.HasSeam() ? range.WrapLength() : 1);
}

std::optional<Along> ConstantParameter(const Task& task, const Nodes& nodes,
                                       const CDtk2d_Box& box) {
  constexpr double kNoSpread = 1e-6;
  const CDtk3d_Surf& surface = task.surface;
  const Dtk_2ddir strip(NarrowStrip(surface.Range(kU)), NarrowStrip(surface.Range(kV)));
  Dtk_2ddir spread = box.max - box.min;
  if (spread.x < strip.x && spread.y < strip.y) {
    const Along running = spread.y > spread.x ? kV : kU;
    Coordinate(spread, running) = 2 * Coordinate(strip, running);
  }
  const auto staysPut = [&](Along fixed, const auto& areOne) {
    return std::ranges::all_of(nodes, [&](const Node& node) {
      return areOne(node.uv,
                    Uv(fixed, Coordinate(box.Center(), fixed), Coordinate(node.uv, Across(fixed))));
    });
  };
  const auto areWithin = [&](const Dtk_2dpnt& a, const Dtk_2dpnt& b) {
    return task.AreWithin(kNoSpread, a, b);
  };
  if (spread.y > spread.x && spread.x < kNoSpread && staysPut(kU, areWithin)) return kU;
  if (spread.y < kNoSpread && staysPut(kV, areWithin)) return kV;

  const Along narrow = spread.x < strip.x ? kU : kV;
  if (Coordinate(spread, narrow) >= Coordinate(strip, narrow)) return std::nullopt;
  const auto areOnePoint = [&](const Dtk_2dpnt& a, const Dtk_2dpnt& b) {
    return Distance(surface.PointAt(a), surface.PointAt(b)) < task.precision;
  };
  return staysPut(narrow, areOnePoint) ? std::optional(narrow) : std::nullopt;
}

// A line would leave out what the curve goes twice.
bool RunsBack(const Task& task, const Nodes& nodes, Along along) {
  const double sense = Coordinate(nodes.back().uv - nodes.front().uv, along) < 0 ? -1 : 1;
  Dtk_2dpnt farthest = nodes.front().uv;
  return std::ranges::any_of(nodes, [&](const Node& node) {
    if (sense * Coordinate(node.uv - farthest, along) >= 0) farthest = node.uv;
    return Distance(task.surface.PointAt(node.uv), task.surface.PointAt(farthest)) > task.tolerance;
  });
}

// A pcurve that passes a seam goes one period the other way.
Dtk_2ddir SeamShift(const CDtk3d_Surf& surface, const CDtk2d_Box& box) {
  const auto shift = [&](Along along) -> double {
    const CDtk3d_ParamRange& range = surface.Range(along);
    const double period = range.WrapLength(), strip = NarrowStrip(range);
    if (Coordinate(box.min, along) < range.boundMin - strip) return period;
    return Coordinate(box.max, along) > range.boundMin + period + strip ? -period : 0;
  };
  return {shift(kU), shift(kV)};
}

// Beside a pole the last stretch can be far longer in (u, v) than the one before.
void DivideLongLastStretch(const Task& task, Nodes& nodes) {
  constexpr size_t kFewNodes = 5;
  constexpr double kFarLonger = 10, kSamePoint = 0.001;
  const size_t count = nodes.size();
  if (count <= kFewNodes) return;
  const Node from = nodes[count - 2], to = nodes.back();
  const double length = Distance(from.uv, to.uv), before = Distance(nodes[count - 3].uv, from.uv);
  if (length <= kFarLonger * before) return;

  const int steps = CountOf(length / before, 1, static_cast<int>(count / 2));
  nodes.pop_back();
  for (int i = 1; i < steps; ++i) {
    const double share = 1.0 * i / steps, t = std::lerp(from.t, to.t, share);
    const Dtk_pnt point = task.curve.PointAt(t);
    Foot foot = task.FootOf(point, from.uv + share * (to.uv - from.uv));
    if (!foot.IsWithin(task.LargestDistance())) foot = task.FootOf(point);
    if (!foot.IsWithin(task.LargestDistance())) continue;
    const Dtk_2dpnt uv = task.Settled(foot.uv, task.precision);
    nodes.push_back({task.surface.AdjustParamNear(uv, nodes.back().uv, kSamePoint), t});
  }
  nodes.push_back(to);
}

// The cubic

std::optional<Dtk_2ddir> HeadingAt(const Task& task, double t, const Dtk_2dpnt& uv) {
  return task.surface.ParamDirFromTangent(task.curve.DerivativeAt(t), uv);
}

Dtk_2ddir PartAlong(const Dtk_2ddir& vector, const Dtk_2ddir& direction) {
  const Dtk_2ddir unit = direction.Normalized();
  return vector.DotProduct(unit) * unit;
}

bool IsPole(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv) {
  constexpr double kOnPole = 0.001;
  return surface.HasDegenerateBoundary() && surface.IsSingular(uv, kOnPole);
}

struct EndHeading {
  Dtk_2ddir heading;
  bool atPole = false;
};

// At a pole it is taken halfway to the neighbour. It only strays far from the chord on a bend that
// the neighbour's heading completes.
std::optional<EndHeading> HeadingAtEnd(const Task& task, const Node& end, const Node& neighbour,
                                       bool isStart) {
  constexpr double kAlongChord = 0.998, kHalfThatAngle = 0.9995;
  const bool atPole = IsPole(task.surface, end.uv);
  const Dtk_2ddir inwards = neighbour.uv - end.uv;
  const auto heading = HeadingAt(task, end.t, atPole ? end.uv + inwards / 2 : end.uv);
  if (!heading) return std::nullopt;
  const Dtk_2ddir chord = (isStart ? inwards : -inwards).Normalized();
  const auto completesBend = [&] {
    const auto next = HeadingAt(task, neighbour.t, neighbour.uv);
    const Dtk_2ddir both = next ? heading->Normalized() + next->Normalized() : Dtk_2ddir();
    return both.Normalized().DotProduct(chord) >= kHalfThatAngle;
  };
  const bool trusted =
      !atPole && (heading->Normalized().DotProduct(chord) >= kAlongChord || completesBend());
  return EndHeading{trusted ? *heading : PartAlong(*heading, chord), atPole};
}

// One for each node; or those at the ends alone, or none, as far as they can be had.
Headings HeadingsForCubic(const Task& task, const Nodes& nodes) {
  const size_t last = nodes.size() - 1;
  const auto start = HeadingAtEnd(task, nodes[0], nodes[1], true);
  const auto end = HeadingAtEnd(task, nodes[last], nodes[last - 1], false);
  if (!start || !end) return {};
  Headings headings{start->heading};
  for (size_t i = 1; i < last; ++i) {
    auto heading = HeadingAt(task, nodes[i].t, nodes[i].uv);
    // A spline without inner headings would ring with the sharp turn at a pole.
    if (!heading && IsPole(task.surface, nodes[i].uv)) heading = headings.back();
    if (!heading) return {headings.front(), end->heading};
    if (i == 1 && start->atPole) headings.front() = PartAlong(headings.front(), *heading);
    headings.push_back(*heading);
  }
  headings.push_back(end->atPole ? PartAlong(end->heading, headings.back()) : end->heading);
  return headings;
}

// When the ends meet they become one point, and have one heading if theirs are alike.
bool CloseEnds(Nodes& nodes, Headings& headings) {
  constexpr double kMeet = 1e-8, kNoHeading = 1e-6, kAlike = 0.98;
  Dtk_2dpnt &first = nodes.front().uv, &last = nodes.back().uv;
  if (Distance(first, last) >= kMeet) return false;
  first = last = first + (last - first) / 2;
  if (headings.empty()) return true;
  Dtk_2ddir &leaving = headings.front(), &arriving = headings.back();
  if (std::min(leaving.Norm(), arriving.Norm()) > kNoHeading &&
      leaving.Normalized().DotProduct(arriving.Normalized()) > kAlike)
    leaving = arriving = (leaving + arriving) / 2;
  return true;
}

struct CubicData {
  CubicData(const Task& task, Nodes nodes) {
    Headings headings = HeadingsForCubic(task, nodes);
    closed = CloseEnds(nodes, headings);
    for (const Node& node : nodes) {
      points.insert(points.end(), {node.uv.x, node.uv.y});
      params.push_back(node.t);
    }
    for (const Dtk_2ddir& heading : headings)
      tangents.insert(tangents.end(), {heading.x, heading.y});
  }
  SplineSamples Samples() const { return {2, points, tangents, params, closed}; }

  std::vector<double> points, tangents, params;
  bool closed;
};

std::unique_ptr<CDtk2d_Curve> PCurveOf(const std::optional<BSpline>& spline) {
  auto shape = spline ? CDtk2d_CNurbs::NurbsShape::FromSpline(*spline) : std::nullopt;
  return shape ? std::make_unique<CDtk2d_CNurbs>(std::move(*shape)) : nullptr;
}

std::unique_ptr<CDtk2d_Curve> CubicThrough(const Task& task, Nodes nodes) {
  return PCurveOf(CubicThroughPoints(CubicData(task, std::move(nodes)).Samples()));
}

// Legs between corners

// The leg's nodes, from the place where the leg before has ended.
Nodes NodesOfLeg(const Task& leg, const Dtk_2dpnt& start) {
  Nodes nodes = March(leg);
  if (nodes.size() < 2) return {};
  nodes = Refined(leg, nodes);
  const Dtk_2dpnt own = nodes.front().uv;
  // By whole periods on a pole, too: what is free there isn't at the other nodes.
  const Dtk_2ddir periods = own.FoldNearPoint(start, leg.surface.GetPeriods(), 0.5) - own;
  for (Node& node : nodes) node.uv += periods;
  nodes.front().uv = start;
  BuildWithEnoughNodes(leg, nodes, CubicThrough);
  return nodes;
}

// The Hermite curve, which reads only the directions of its tangents

Dtk_2ddir DirectionAt(const Task& task, const Nodes& nodes, size_t i) {
  constexpr double kNearPole = 0.02;
  const Node& node = nodes[i];
  Dtk_2ddir byChords;
  if (i > 0) byChords += (node.uv - nodes[i - 1].uv).Normalized();
  if (i + 1 < nodes.size()) byChords += (nodes[i + 1].uv - node.uv).Normalized();
  const bool isEnd = i == 0 || i + 1 == nodes.size();
  if (isEnd && task.surface.IsSingular(node.uv, kNearPole)) return byChords;
  return HeadingAt(task, node.t, node.uv).value_or(byChords).Normalized();
}

std::unique_ptr<CDtk2d_Curve> HermiteThrough(const Task& task, const Nodes& nodes) {
  Headings directions;
  for (size_t i = 0; i < nodes.size(); ++i) directions.push_back(DirectionAt(task, nodes, i));
  return CDtk2d_Hermite::Make(PointsOf(nodes), directions);
}

}  // namespace

std::unique_ptr<CDtk2d_Curve> BuildPCurve(const Task& task, Nodes nodes) {
  CDtk2d_Box box;
  for (const Node& node : nodes) box.AddPoint(node.uv);
  const auto constant = ConstantParameter(task, nodes, box);
  const Dtk_2ddir shift = SeamShift(task.surface, box);
  for (Node& node : nodes) {
    node.uv += shift;
    if (constant) Coordinate(node.uv, *constant) = Coordinate(box.Center(), *constant);
  }
  if (constant && !RunsBack(task, nodes, Across(*constant)))
    return LineBetweenExtremes(PointsOf(nodes), Across(*constant), 0);

  if (task.surface.HasDegenerateBoundary()) DivideLongLastStretch(task, nodes);
  auto pcurve = CubicThrough(task, nodes);
  if (!pcurve) pcurve = HermiteThrough(task, nodes);
  if (pcurve) pcurve->SetPeriods(task.surface.GetPeriods());
  return pcurve;
}

std::unique_ptr<CDtk2d_Curve> BuildLegByLeg(const Task& task, std::span<const double> corners,
                                            const Dtk_2dpnt& start) {
  CubicSegments whole{2, {task.curve.Start()}, {}};
  Dtk_2dpnt reached = start;
  for (size_t i = 0; i <= corners.size(); ++i) {
    const double from = whole.breaks.back(),
                 to = i < corners.size() ? corners[i] : task.curve.End();
    const auto piece = task.curve.Clone();
    piece->SetRange(from, to);
    const Task leg{task.surface, *piece, task.tolerance, task.precision};
    const Nodes nodes = NodesOfLeg(leg, reached);
    if (nodes.empty()) return nullptr;
    auto segments = FitCubicSpline(CubicData(leg, nodes).Samples(), TangentRepair::kOn);
    if (!segments) return nullptr;
    whole.breaks.insert(whole.breaks.end(), segments->breaks.begin() + 1, segments->breaks.end());
    whole.cubics.insert(whole.cubics.end(), segments->cubics.begin(), segments->cubics.end());
    reached = nodes.back().uv;
  }
  auto pcurve = PCurveOf(ToBSpline(whole, KeptJunctions::kCorners));
  if (pcurve) pcurve->SetPeriods(task.surface.GetPeriods());
  return pcurve;
}

}  // namespace cdtk::projection

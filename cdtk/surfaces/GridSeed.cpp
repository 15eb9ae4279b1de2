// A first (u, v) for a point, read off the surface's grid.
#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/SampleGrid.h"
#include "numeric/PeriodicValue.h"

namespace {

using FloatPnt = CDtkTools_FloatPnt;
using Index = SampleGrid::Index;

// Grid points that are closer are one point.
constexpr float kSamePoint = 1e-4f;

Index With(Index node, Along along, size_t index) {
  node[along] = index;
  return node;
}

// All nodes of a boundary that is one point are equally near. The one to take is that whose grid
// line leaves towards the target.
Index FacingNode(const SampleGrid& grid, const CDtk3d_ParamRange& range, Along along, Index node,
                 const FloatPnt& target) {
  constexpr float kClearlyBetter = 1e-7f;
  const size_t last = grid.Lines(along).Intervals();
  const bool atStart = range.startIsPoint && node[along] == 0;
  if (!atStart && !(range.endIsPoint && node[along] == last)) return node;

  float bestCosine = -2;
  for (size_t k = 0; k <= grid.Lines(Across(along)).Intervals(); ++k) {
    const Index from = With(node, Across(along), k);
    const FloatPnt line = grid.At(With(from, along, atStart ? 1 : last - 1)) - grid.At(from);
    const float cosine = line.GetNormalized().Dot((target - grid.At(from)).GetNormalized());
    if (cosine <= bestCosine + kClearlyBetter) continue;
    bestCosine = cosine;
    node = from;
  }
  return node;
}

// The target's parameter in one direction, by its foot on the grid line through the node.
double ParamBeside(const SampleGrid& grid, Along along, const Index& node, const FloatPnt& target) {
  const std::vector<double>& params = grid.Lines(along).params;
  const size_t at = node[along];
  const FloatPnt way = target - grid.At(node);
  const auto shareTowards = [&](size_t neighbour) -> double {
    const FloatPnt edge = grid.At(With(node, along, neighbour)) - grid.At(node);
    return edge.Length() > kSamePoint ? edge.Dot(way) / edge.SquareLength() : 0;
  };
  const auto towards = [&](size_t neighbour, double share) {
    return std::lerp(params[at], params[neighbour], std::min(share, 1.0));
  };

  if (way.Length() <= kSamePoint) return params[at];
  if (at + 1 == params.size()) {
    const double share = std::abs(shareTowards(at - 1));
    return share < 1 ? towards(at - 1, share) : params[at];
  }
  const double forwards = shareTowards(at + 1);
  if (forwards >= 0) return towards(at + 1, forwards);
  return at > 0 ? towards(at - 1, std::abs(shareTowards(at - 1))) : params[at];
}

}  // namespace

std::optional<CDtk3d_Surf::Seed> CDtk3d_Surf::SeedFromSampleGrid(const Dtk_pnt& point,
                                                                 double tolerance) const {
  const SampleGrid* grid = BuildSampleGrid();
  if (!grid) return std::nullopt;
  const auto cell = grid->NearestCell(point, tolerance);
  const SampleGrid::Nearest nearest = cell ? *cell : grid->NearestNode(point, tolerance);
  const FloatPnt target(cell ? cell->point : point);

  Index node = nearest.index;
  if (nearest.distance > double{kSamePoint}) {
    for (const Along along : {kV, kU}) node = FacingNode(*grid, Range(along), along, node, target);
  }
  const auto param = [&](Along along) {
    const CDtk3d_ParamRange& range = Range(along);
    return PeriodicValue(ParamBeside(*grid, along, node, target), range.boundMin,
                         range.boundMin + range.WrapLength());
  };
  const Dtk_2dpnt uv{param(kU), param(kV)};
  const auto at = Evaluated(uv, 0, 0);
  if (!at) return std::nullopt;
  return Seed{uv, at->P, cdtk::Distance(at->P, point)};
}

#include "cdtk/loops/WrappingLoops.h"

#include <algorithm>

using cdtk::kTolerance;

namespace {

constexpr uint32_t kRunsInV = WireFlag::kAcrossVSeam | WireFlag::kBetweenPolesPeriodicU;

// The face lies to the left of a loop when its normal is the surface's opposite, else to the right.
WrappingLoop Describe(CDtkTopo_Wire& wire, uint32_t mask, const Dtk_2dpnt& origin) {
  const Dtk_2ddir way =
      wire.GetLastCoEdge()->GetEndPoint2d() - wire.GetFirstCoEdge()->GetStartPoint2d();
  // A loop that was added along a pole has the flag of the u seam whichever way it runs.
  const bool keepsU = std::abs(way.x) < kTolerance && std::abs(way.y) > kTolerance;
  const Along runs = keepsU || wire.Has(mask & kRunsInV) ? kV : kU;
  const bool rises = runs == kU ? way.x >= 0 : way.y >= 0;
  return {&wire, runs, wire.GetSignedAreaFrom(origin, runs == kU ? AreaAxis::kX : AreaAxis::kY),
          (rises == (runs == kU)) == wire.Face()->IsSameSense()};
}

}  // namespace

void WrappingLoop::Reverse() {
  wire->Reverse();
  area = -area;
  faceIsBelow = !faceIsBelow;
}

std::vector<WrappingLoop> FindWrappingLoops(const CDtkTopo_Face& face, uint32_t mask,
                                            const Dtk_2dpnt& origin) {
  std::vector<WrappingLoop> loops;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.Has(mask) && !wire.CoEdges().IsEmpty()) loops.push_back(Describe(wire, mask, origin));
  }
  std::ranges::stable_sort(loops, {}, [](const auto& loop) { return std::abs(loop.area); });
  return loops;
}

Dtk_2dpnt OriginBelow(const CDtkTopo_Face& face) {
  const CDtk2d_Box box = face.GetUVBox();
  return box.valid ? Dtk_2dpnt{std::min(box.min.x, 0.0), std::min(box.min.y, 0.0)} : Dtk_2dpnt();
}

bool LiesOverSeam(const std::vector<WrappingLoop>& loops) {
  return loops.front().faceIsBelow && !loops.back().faceIsBelow;
}

bool IsBetweenPoles(const CDtk3d_ParamRange& range) {
  return range.startIsPoint && range.endIsPoint;
}

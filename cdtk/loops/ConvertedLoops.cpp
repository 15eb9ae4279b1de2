#include "cdtk/loops/ConvertedLoops.h"

#include <algorithm>
#include <unordered_map>

#include "cdtk/faces/LoopNesting.h"
#include "cdtk/faces/OldPeriod.h"
#include "cdtk/faces/PeriodPlacement.h"
#include "cdtk/loops/GapFilling.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/PCurveRenewal.h"
#include "cdtk/loops/SpherePoles.h"

namespace {

void RenewPCurves(CDtkTopo_Wire& wire) {
  std::unordered_map<const CDtkTopo_CoEdge*, Dtk_2dpnt> middles;
  for (const CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (coedge.PCurve()) middles[&coedge] = MiddleOf(*coedge.PCurve());
  }
  ComputePCurves(wire, RenewalFlag::kPCurvesOnly, {});
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (const auto old = middles.find(&coedge); old != middles.end())
      MoveIntoPeriod(*coedge.EditPCurve(), old->second);
  }
}

}  // namespace

void FixWires(CDtkTopo_Face& face) {
  constexpr double kTolerance = 0.001;
  for (CDtkTopo_Wire& wire : face.Wires()) RenewPCurves(wire);
  face.RemoveEmptyWires();
  for (CDtkTopo_Wire& wire : face.Wires()) {
    AlignPCurvePeriods(wire, kTolerance, AtPoles::kLeave);
    CloseAlongBoundary(wire, face.GetSolid(), JumpsInSpace::kLeave, kTolerance, kTolerance);
  }
}

bool FixSphereLoops(CDtkTopo_Face& face, double tolerance) {
  if (face.Has(FaceFlag::kNoPoleRepair) || !face.Surface() ||
      face.Surface()->Kind() != CDtk3d_Kind::kSphere)
    return false;
  bool changed = false;
  for (CDtkTopo_Wire& wire : face.Wires()) changed |= FixSpherePoles(wire, tolerance);
  face.RemoveEmptyWires();
  return changed;
}

int OrientWires(CDtkTopo_Face& face) {
  if (face.Wires().IsEmpty()) return 0;
  if (face.CountWires() == 1) {
    CDtkTopo_Wire& loop = *face.Wires().First();
    if (loop.GetSignedArea() < 0) loop.Reverse();
    return 1;
  }

  constexpr double kSmallArea = 1e-5;
  std::vector<CDtkTopo_LoopRecord> loops;
  for (CDtkTopo_Wire& wire : face.Wires()) loops.push_back({.box = wire.GetUVBox(), .wire = &wire});
  FindLoopContainers(face, loops, HolesBy::kDepth);
  const auto negligible = FindNegligibleLoops(face, LoopMode::kRemoveSeams);
  int outerLoops = 0;
  for (const CDtkTopo_LoopRecord& loop : loops) {
    const double area = loop.wire->GetSignedArea();
    if (std::abs(area) < kSmallArea && std::ranges::count(negligible, loop.wire) > 0) {
      face.RemoveWire(*loop.wire);
      continue;
    }
    const bool isHole = loop.container != nullptr;
    outerLoops += !isHole;
    if (isHole ? area > 0 : area < 0) loop.wire->Reverse();
  }
  return outerLoops;
}

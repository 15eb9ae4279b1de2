#include "cdtk/loops/PCurveRenewal.h"

#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/Chaining.h"
#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/GapFilling.h"
#include "cdtk/loops/LoopClassification.h"
#include "cdtk/loops/Spikes.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"

namespace {

// On a small sphere these lengths are large.
PCurveRenewal LimitsOn(const CDtk3d_Surf& surface, PCurveRenewal limits) {
  constexpr double kPartOfRadius = 0.1;
  const auto* sphere = surface.As<CDtk3d_Sphere>();
  if (!sphere) return limits;
  if (limits.tolerance > kPartOfRadius * sphere->Radius()) {
    limits.tolerance = kPartOfRadius * sphere->Radius();
    limits.shortestEdge *= limits.tolerance;
  } else if (sphere->Radius() < 1) {
    limits.tolerance *= sphere->Radius();
    limits.shortestEdge *= sphere->Radius();
  }
  return limits;
}

bool IsLongEnough(CDtkTopo_Edge& edge, const PCurveRenewal& limits) {
  const bool isLong = edge.Curve()->GetLength(limits.tolerance) >= limits.shortestEdge;
  if (!isLong && edge.Has(EdgeFlag::kCurveToRelease)) edge.SetCurve(nullptr);
  edge.Set(EdgeFlag::kCurveToRelease, !isLong || !edge.Curve());
  return isLong;
}

std::unique_ptr<CDtk2d_Curve> ProjectEdge(const CDtkTopo_CoEdge& coedge, const CDtk3d_Surf& surface,
                                          const PCurveRenewal& limits) {
  if (!coedge.Curve() || !IsLongEnough(*coedge.Edge(), limits)) return nullptr;
  auto pcurve = surface.ProjectCurve(*coedge.Curve(), limits.tolerance, limits.shortestEdge);
  if (pcurve) pcurve->SetPeriods(surface.GetPeriods());
  return pcurve;
}

void RebuildLoop(CDtkTopo_Wire& wire, uint32_t flags, const PCurveRenewal& limits) {
  CDtkTopo_Face& face = *wire.Face();
  RestrictSurfaceRanges(face, 1);
  const auto loops = RechainByConnectivity(wire, limits.shortestEdge);
  ClassifyLoops(*loops, limits.closureTolerance, limits.shortestEdge, AtPoles::kLeave);
  CDtkTopo_Wire& merged = *loops->MergeWires();
  wire.flags = merged.flags;
  wire.TakeCoEdges(loops->RemoveWire(merged), StoredAt::kBack);
  CloseAlongBoundary(wire, face.GetSolid(),
                     flags & RenewalFlag::kLeaveJumps ? JumpsInSpace::kLeave : JumpsInSpace::kFill,
                     limits.closureTolerance, limits.shortestEdge);
  if (!(flags & RenewalFlag::kClean)) return;
  RemoveSpikes(wire, limits.shortestEdge, limits.tolerance);
  RemoveCancellingPairs(wire);
}

}  // namespace

void ComputePCurves(CDtkTopo_Wire& wire, uint32_t flags, const PCurveRenewal& limits) {
  CDtkTopo_Face* face = wire.Face();
  if (!face || !face->Surface() || !face->GetSolid()) return;
  const PCurveRenewal onSurface = LimitsOn(*face->Surface(), limits);
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (auto pcurve = ProjectEdge(coedge, *face->Surface(), onSurface)) {
      coedge.SetPCurve(std::move(pcurve));
    } else {
      wire.RemoveCoEdge(coedge);
    }
  }
  if (wire.CoEdges().IsEmpty()) {
    face->Set(FaceFlag::kWireEmptied);
  } else if (!(flags & RenewalFlag::kPCurvesOnly)) {
    RebuildLoop(wire, flags, onSurface);
  }
}

#include "cdtk/loops/LoopClassification.h"

#include <algorithm>

namespace {

// Where a loop should close.
struct Joint {
  Dtk_2dpnt end, start;
  bool meetsInSpace = false;
  bool isAtPole = false;  // both points are
};

Joint JointOf(const CDtk3d_Surf& surface, const CDtkTopo_CoEdge& last, const CDtkTopo_CoEdge& first,
              double tolerance) {
  const Dtk_2dpnt end = last.GetEndPoint2d(), start = first.GetStartPoint2d();
  const CDtkTopo_Vertex* vertex = last.GetEndVertex();
  return {.end = end,
          .start = start,
          .meetsInSpace = vertex && vertex->IsCoincident(first.GetStartVertex(), tolerance),
          .isAtPole = surface.IsSingular(end, tolerance) && surface.IsSingular(start, tolerance)};
}

// Ends that are one vertex may lie a part of a period apart.
double ReachAt(const CDtk3d_Surf& surface, const Joint& joint, double gapTolerance) {
  constexpr double kPartAtPoles = 0.01, kPart = 0.1;
  const Along along = surface.Range(kU).HasSeam() ? kU : kV;
  if (!joint.meetsInSpace || !surface.Range(along).HasSeam()) return gapTolerance;
  return std::max(gapTolerance,
                  (joint.isAtPole ? kPartAtPoles : kPart) * surface.GetPeriod(along).length);
}

bool IsLoneCoEdgeWithoutLoop(const CDtkTopo_Wire& wire) {
  const CDtkTopo_CoEdge& coedge = *wire.CoEdges().First();
  if (wire.CountCoEdges() != 1) return false;
  if (!coedge.Curve()) return true;
  return !coedge.Curve()->IsClosed() && coedge.PCurve() && !coedge.PCurve()->IsClosed();
}

LoopStatus OpenLoopStatus(const CDtk3d_Surf& surface, const Joint& joint, CDtkTopo_Wire& wire) {
  wire.Set(WireFlag::kEndsApart, !joint.meetsInSpace);
  if (!joint.isAtPole) return LoopEnds::kOpen;
  if (joint.meetsInSpace) {
    constexpr int kLoopsOfALune = 2;
    return wire.Face()->CountWires() == kLoopsOfALune ? LoopEnds::kThroughPole : LoopEnds::kOpen;
  }
  if (surface.Range(kU).HasSeam()) {
    wire.Set(WireFlag::kBetweenPolesPeriodicU);
    return LoopEnds::kOpen | LoopEnds::kBetweenPolesPeriodicU;
  }
  if (surface.Range(kV).HasSeam()) {
    wire.Set(WireFlag::kBetweenPolesPeriodicV);
    return LoopEnds::kOpen | LoopEnds::kBetweenPolesPeriodicV;
  }
  return LoopEnds::kOpen;
}

LoopStatus Classify(CDtkTopo_Wire& wire, double gapTolerance, double tolerance) {
  const CDtk3d_Surf& surface = *wire.Face()->Surface();
  const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
  const Joint joint = JointOf(surface, *loop.back(), *loop.front(), tolerance);
  const LoopStatus closed =
      joint.end.CompareOnSurface(&surface, joint.start, ReachAt(surface, joint, gapTolerance));
  wire.Clear(WireFlag::kBetweenPolesPeriodicU | WireFlag::kBetweenPolesPeriodicV);
  if (!closed) return OpenLoopStatus(surface, joint, wire);
  wire.Clear(WireFlag::kOpen | WireFlag::kEndsApart);
  wire.Set(WireFlag::kDegenerate, IsLoneCoEdgeWithoutLoop(wire));
  return closed;
}

}  // namespace

LoopStatus ClassifyLoops(CDtkTopo_Face& face, double gapTolerance, double tolerance,
                         AtPoles atPoles) {
  LoopStatus all = 0;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.CoEdges().IsEmpty() || !face.Surface()) continue;
    wire.Set(WireFlag::kOpen);
    AlignPCurvePeriods(wire, gapTolerance, atPoles);
    const LoopStatus status = Classify(wire, gapTolerance, tolerance);
    wire.Set(WireFlag::kAcrossUSeam, status & LoopEnds::kAcrossUSeam);
    wire.Set(WireFlag::kAcrossVSeam, status & LoopEnds::kAcrossVSeam);
    all |= status;
  }
  return all;
}

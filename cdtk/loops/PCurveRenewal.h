// New pcurves for a loop whose surface was exchanged or whose old ones can't be trusted.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

struct PCurveRenewal {
  double tolerance = 0.001;         // of the projection
  double closureTolerance = 0.001;  // in (u, v), where the loop is put together anew
  double shortestEdge = 0.001;
};
struct RenewalFlag {
  enum : uint32_t {
    kLeaveJumps = 0x10,   // when closing the loop: see JumpsInSpace
    kPCurvesOnly = 0x80,  // the loop isn't put together anew
    kClean = 0x200,       // what was put together loses its spikes and doubled edges
  };
};

// Coedges that can't have a pcurve are deleted: of edges without a curve or shorter than the limit,
// and where the projection fails. An edge that is too short loses its curve with the second of
// them. A face whose wire is left empty gets kWireEmptied. Nothing happens outside a solid.
void ComputePCurves(CDtkTopo_Wire& wire, uint32_t flags, const PCurveRenewal& limits);

// Faces whose loops cross themselves or each other.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

struct LoopChecks {
  bool selfIntersections = false, mutualIntersections = false;
};
// Returns how many checks failed; a face of one loop fails the second, though nothing is wrong with
// it. If any did, unused edges and vertices go, and each face with kCrossingLoops gets new loops,
// and becomes several faces when it has several outer ones.
int RepairIntersectingLoops(CDtkTopo_Solid& solid, const LoopChecks& checks, double tolerance);

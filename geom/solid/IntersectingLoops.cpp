#include "geom/solid/IntersectingLoops.h"

#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/faces/LoopNesting.h"
#include "cdtk/faces/OuterLoops.h"
#include "cdtk/loops/ConvertedLoops.h"
#include "cdtk/loops/LoopCrossings.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "geom/solid/Purge.h"

namespace {

// Where a hole reached beyond the boundary, a loop is left around that part. It runs like a hole
// but lies in no other loop, and would become a face where there was none.
void RemovePartsOfHolesOutside(CDtkTopo_Face& face) {
  std::vector<CDtkTopo_LoopRecord> loops;
  for (CDtkTopo_Wire& wire : face.Wires()) loops.push_back({.box = wire.GetUVBox(), .wire = &wire});
  FindLoopContainers(face, loops, HolesBy::kDepth);
  for (const CDtkTopo_LoopRecord& loop : loops) {
    if (!loop.container && loop.wire->GetSignedArea() < 0) face.RemoveWire(*loop.wire);
  }
}

}  // namespace

int RepairIntersectingLoops(CDtkTopo_Solid& solid, const LoopChecks& checks, double tolerance) {
  constexpr double kRebuildTolerance = 0.01;
  int failures = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    failures += checks.selfIntersections && !CheckWireSelfIntersections(face, tolerance);
    failures += checks.mutualIntersections && !CheckWireIntersections(face, tolerance);
  }
  if (failures == 0) return 0;

  RenumberAndPurge(solid, EdgeCurves::kFitToVertices);
  std::vector<CDtkTopo_Face*> severalFaces;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (!face.Has(FaceFlag::kCrossingLoops)) continue;
    const bool crossedEachOther = face.CountWires(WireFlag::kCrossing) > 1;
    RebuildLoops(face, LoopMode::kLeaveDomain, kRebuildTolerance);
    if (crossedEachOther && GetSignedArea(face) > 0) RemovePartsOfHolesOutside(face);
    if (OrientWires(face) > 1) severalFaces.push_back(&face);
  }
  for (CDtkTopo_Face* face : severalFaces) SplitByOuterLoops(*face, LoopSenses::kTrust);
  return failures;
}

// What repairs loops leaves sound ones as they are, on every kind of surface.
#include <gtest/gtest.h>

#include "cdtk/faces/FaceSense.h"
#include "cdtk/faces/OuterLoops.h"
#include "cdtk/faces/PeriodPlacement.h"
#include "cdtk/faces/PinchedLoops.h"
#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/ConvertedLoops.h"
#include "cdtk/loops/Junctions.h"
#include "cdtk/loops/LoopCrossings.h"
#include "cdtk/loops/Spikes.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

void ForEachWire(CDtkTopo_Face& face, auto&& repair) {
  for (CDtkTopo_Wire& wire : face.Wires()) repair(wire);
}

TEST(SoundLoops, StayAsTheyAre) {
  const struct {
    const char* name;
    void (*repair)(CDtkTopo_Face&);
  } repairs[] = {
      {"RemoveCancellingPairs", [](auto& face) { ForEachWire(face, RemoveCancellingPairs); }},
      {"ResolveEdgePairs",
       [](auto& face) {
         ForEachWire(face, [](auto& wire) { ResolveEdgePairs(wire, DistanceTest::kRun); });
       }},
      {"RemoveSlitEdges", [](auto& face) { RemoveSlitEdges(face, EdgesAtSlits::kKeep); }},
      {"RemoveWireSpikes", [](auto& face) { RemoveWireSpikes(face, 0.001, 0.001); }},
      {"CloseWireJunctions",
       [](auto& face) { CloseWireJunctions(face, GapBridges::kLines, 1e-4); }},
      {"CloseLoopJunctions", [](auto& face) { CloseLoopJunctions(face, 0.1); }},
      {"FixWires", FixWires},
      {"OrientWires", [](auto& face) { OrientWires(face); }},
      {"CheckWireSelfIntersections", [](auto& face) { CheckWireSelfIntersections(face, 0.001); }},
      {"AlignPCurvePeriods",
       [](auto& face) {
         ForEachWire(face, [](auto& wire) { AlignPCurvePeriods(wire, 0.001, AtPoles::kLeave); });
       }},
      {"SnapPCurvesToPeriodBounds", [](auto& face) { SnapPCurvesToPeriodBounds(face, 0.001); }},
      {"MoveSeamAwayFromLoops", [](auto& face) { MoveSeamAwayFromLoops(face); }},
      {"ReduceSurfaceToDomain", [](auto& face) { ReduceSurfaceToDomain(face); }},
      {"SplitByOuterLoops", [](auto& face) { SplitByOuterLoops(face, LoopSenses::kOrient); }},
      {"SplitPinchedLoops", [](auto& face) { SplitPinchedLoops(face); }},
      {"SettleOrientation", [](auto& face) { SettleOrientation(face, 0.92); }},
  };
  for (const auto& [name, repair] : repairs) {
    for (const SolidRow& row : SolidTable()) {
      SolidBuilder body;
      row.BuildIn(body);
      for (CDtkTopo_Face& face : body.solid.Faces()) repair(face);
      EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << name << ": " << row.name;
    }
  }
}

}  // namespace

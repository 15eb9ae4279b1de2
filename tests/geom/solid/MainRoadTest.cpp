// What the writer does with every body by default, between the ways from the model and back.
#include <gtest/gtest.h>

#include "cdtk/faces/EdgeJoining.h"
#include "geom/solid/ClosedFaces.h"
#include "geom/solid/EdgeConsolidation.h"
#include "geom/solid/FaceGroups.h"
#include "geom/solid/FacePasses.h"
#include "geom/solid/LoopCleanup.h"
#include "geom/solid/NonManifoldVertices.h"
#include "geom/solid/NurbsFaces.h"
#include "geom/solid/SharedEdges.h"
#include "geom/solid/SolidMarks.h"
#include "geom/solid/VertexTolerance.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

struct Pass {
  const char* name;
  void (*run)(CDtkTopo_Solid&);
  // From the first pass with this set, the looser limits hold for that pass and those after it.
  bool smoothes = false;
};

void RebuildLoops(CDtkTopo_Solid& solid) {
  // The marking has to come first, because the loop below and the rebuilding both go by kSelected.
  // Junctions are closed only on faces without that flag.
  MarkFacesOnClosedSurfaces(solid);
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (!face.Has(FaceFlag::kSelected)) CloseLoopJunctions(face, 0.1);
  }
  RebuildFaceLoops(solid, FaceFlag::kSelected, LoopMode::kRetrim | LoopMode::kBridgeLoosely, 0.001);
}

// The passes run in this order on one body, so each gets what the one before left. RebuildLoops
// stands here as itself and not inside a lambda, since FaultOnMainRoad recognises it by its
// address.
constexpr Pass kMainRoad[] = {
    {"part faces", SeparateNonManifoldFaces},
    {"classify edges", [](auto& solid) { ClassifyEdges(solid, 0.03); }},
    {"rebuild loops", RebuildLoops},
    {"consolidate edges", [](auto& solid) { ConsolidateEdges(solid, {}); }},
    {"merge edges", [](auto& solid) { MergeEdges(solid, 0.034); }},
    {"NURBS faces", [](auto& solid) { PrepareNurbsFaces(solid, 0.05); }, true},
    {"NURBS edges", [](auto& solid) { FixNurbsEdges(solid); }},
    {"outer loops",
     [](auto& solid) { SplitFacesByOuterLoops(solid, FaceFlag::kSelected, LoopSenses::kTrust); }},
    {"part edges", SplitNonManifoldEdges},
    {"part vertices", SplitNonManifoldVertices},
    {"part shells", [](auto& solid) { SplitShellsIntoComponents(solid); }},
    {"vertex tolerances", FitVertexTolerances},
};

// Knots that occur as often as the degree are smoothed away within this.
constexpr Closeness kAfterSmoothing{0.0005, 1e-5};

enum class Start { kSound, kSpoilt };

// Spoilt loops are only judged once they have been rebuilt.
std::string FaultOnMainRoad(CDtkTopo_Solid& solid, double volume, Start start) {
  // Returns the first fault with the name of the pass after which it appeared, or an empty string.
  // A sound body is judged after each pass, so that a fault is pinned to the pass that made it.
  Closeness limits;
  bool judges = start == Start::kSound;
  for (const Pass& pass : kMainRoad) {
    pass.run(solid);
    // Once true, this stays true. For a spoilt body the first two passes go unjudged, and the
    // rebuilding is the first to be judged. If no entry matched, such a body would pass without a
    // look at it.
    judges |= pass.run == RebuildLoops;
    if (pass.smoothes) limits = kAfterSmoothing;
    const std::string fault = judges ? FaultBeside(solid, volume, limits) : "";
    if (!fault.empty()) return pass.name + (": " + fault);
  }
  return {};
}

TEST(MainRoad, KeepsEverySolid) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    EXPECT_EQ(FaultOnMainRoad(body.solid, row.volume, Start::kSound), "") << row.name;
  }
}

TEST(MainRoad, MendsWhatMeansNothingInSpace) {
  constexpr size_t kSpoilingsOfEach = 3;  // of all kinds in turn
  // A fixed seed, so each run spoils the same places.
  std::mt19937 generator(11);
  size_t next = 0;
  for (const SolidRow& row : SolidTable()) {
    for (size_t i = 0; i < kSpoilingsOfEach; ++i) {
      // The first solid gets kinds 0, 1 and 2, the next one 4, 5 and 6, and so on, wrapped around
      // at the number of kinds.
      const Spoiling& spoiling = kSpoilings[next++ % std::size(kSpoilings)];
      SolidBuilder body;
      row.BuildIn(body);
      spoiling.apply(body, generator);
      // The volume is still that of the unspoilt solid, so a repair that merely gives some valid
      // body isn't enough.
      EXPECT_EQ(FaultOnMainRoad(body.solid, row.volume, Start::kSpoilt), "")
          << row.name << ", " << spoiling.name;
    }
    ++next;  // so that neighbours in the table differ
  }
}

// What can be missing in a body that reaches us. The faces elsewhere stay.
TEST(MainRoad, SurvivesWhatIsMissing) {
  const struct {
    const char* name;
    void (*apply)(CDtkTopo_CoEdge& coedge);
  } damages[] = {{"a side of a loop", [](auto& coedge) { coedge.Wire()->RemoveCoEdge(coedge); }},
                 {"a curve", [](auto& coedge) { coedge.Edge()->SetCurve(nullptr); }},
                 {"a pcurve", [](auto& coedge) { coedge.SetPCurve(nullptr); }},
                 {"a surface", [](auto& coedge) { coedge.Face()->SetSurface(nullptr); }},
                 {"the ends of a surface", [](auto& coedge) {
                    for (const Along along : kBothDirections)
                      coedge.Face()->EditSurface()->SetRange(along, -kUnbounded, kUnbounded);
                  }}};
  std::mt19937 generator(5);
  size_t next = 0;
  for (const SolidRow& row : SolidTable()) {
    // The five damages take turns along the table, so the first and the sixth solid lose the same
    // kind of thing.
    const auto& damage = damages[next++ % std::size(damages)];
    SCOPED_TRACE(row.name + " without " + damage.name);
    SolidBuilder body;
    row.BuildIn(body);
    const int faces = body.solid.CountFaces();
    std::vector<CDtkTopo_CoEdge*> coedges;
    // Gathered from all faces, so a face with many sides is hit more often than one with few.
    for (const CDtkTopo_Face& face : body.solid.Faces())
      std::ranges::copy(face.CoEdges(), std::back_inserter(coedges));
    damage.apply(*coedges[generator() % coedges.size()]);
    OrientFaces(body.solid, FaceFlag::kSameSense);
    for (const Pass& pass : kMainRoad) pass.run(body.solid);
    // At most the damaged face may go. More faces than before are fine, as some passes split them.
    // Faults aren't looked for here, because a body that lacks something needn't become whole.
    EXPECT_GE(body.solid.CountFaces(), faces - 1);
  }
}

}  // namespace

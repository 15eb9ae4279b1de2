#include <gtest/gtest.h>

#include "cdtk/faces/EdgeJoining.h"
#include "geom/solid/EdgeConsolidation.h"
#include "geom/solid/FaceGroups.h"
#include "geom/solid/NonManifoldVertices.h"
#include "geom/solid/Purge.h"
#include "geom/solid/SharedEdges.h"
#include "geom/solid/SolidMarks.h"
#include "geom/solid/SolidTransforms.h"
#include "geom/solid/VertexTolerance.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

struct Pass {
  const char* name;
  std::function<void(CDtkTopo_Solid&)> run;
};

const Pass kPasses[] = {
    {"purge", [](auto& solid) { RenumberAndPurge(solid, EdgeCurves::kFitToVertices); }},
    {"relink", RelinkVertexEdges},
    {"rebuild links", [](auto& solid) { RebuildVertexEdgeLinks(solid, EdgeSenses::kOrient); }},
    {"classify edges", [](auto& solid) { ClassifyEdges(solid, 0.03); }},
    {"move and scale",
     [](auto& solid) {
       Translate(solid, {-5, 7, 3});
       Scale(solid, {1, 2, 3}, 50);
       Scale(solid, {1, 2, 3}, 0.02);
       Translate(solid, {5, -7, -3});
     }},
    {"collapsed edges", RemoveCollapsedEdges},
    {"merge edges", [](auto& solid) { MergeEdges(solid, 0.034); }},
    {"separate faces", SeparateNonManifoldFaces},
    {"split edges", SplitNonManifoldEdges},
    {"split vertices", SplitNonManifoldVertices},
    {"split shells", [](auto& solid) { SplitShellsIntoComponents(solid); }},
    {"consolidate edges", [](auto& solid) { ConsolidateEdges(solid, {}); }},
    {"consolidate edges and shells",
     [](auto& solid) {
       ConsolidateEdges(solid, {.shells = ShellOrder::kConnectedFirst, .mergesEdges = true});
     }},
    {"consolidate edges and faces",
     [](auto& solid) {
       ConsolidateEdges(solid, {.shells = ShellOrder::kByOppositeUse, .mergesFaces = true});
     }},
    {"take open shells apart",
     [](auto& solid) { ConsolidateEdges(solid, {.shells = ShellOrder::kOpenOnesApart}); }},
    {"regroup", [](auto& solid) { RegroupFaces(solid, 0, Crossing::kOppositeOnly); }},
    {"tolerances", FitVertexTolerances},
};

TEST(SolidPasses, KeepWhatIsSound) {
  std::vector<SolidRow> rows = SolidTable();
  rows.push_back({"cylinder that ends in half a ball", 1750 * cdtk::kPi / 3, [](auto& body) {
                    auto profile = SolidBuilder::Polyline({{0, -20}, {5, -20}, {5, 0}});
                    profile.push_back(SolidBuilder::Arc({0, 0}, 5, 0, cdtk::kPi / 2));
                    body.Revolve(profile);
                  }});
  for (const SolidRow& row : rows) {
    SolidBuilder body;
    row.BuildIn(body);
    for (const Pass& pass : kPasses) {
      pass.run(body.solid);
      ASSERT_EQ(FirstFault(body.solid), "") << row.name << ", " << pass.name;
    }
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
    for (const CDtkTopo_Edge& edge : body.solid.Edges())
      EXPECT_LT(edge.tolerance, 1e-6) << row.name;
  }
}

}  // namespace

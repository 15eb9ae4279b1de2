#include "geom/bodies/BodyNeedsRepair.h"

#include <gtest/gtest.h>

#include <numbers>

#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "tests/xt/BodyBuilder.h"

namespace {

constexpr RepairChecks kUVCurves{.uvCurves = true}, kEdgeCurves{.edgeCurves = true},
    kSpan{.span = true};

Dtk_BodyPtr Block(const BodyStyle& style = {}) {
  BodyBuilder builder(style);
  return builder.Sheet(builder.Block({0, 0, 0}, {1, 1, 1}));
}

}  // namespace

TEST(BodyNeedsRepair, MissingCurves) {
  const Dtk_BodyPtr whole = Block(), bare = Block({.hasUVCurves = false});
  for (const RepairChecks& checks : {RepairChecks(), kUVCurves, kEdgeCurves, kSpan})
    EXPECT_FALSE(Dtk_BodyNeedsRepair(whole, checks));
  EXPECT_TRUE(Dtk_BodyNeedsRepair(bare, kUVCurves));
  EXPECT_FALSE(Dtk_BodyNeedsRepair(bare, kEdgeCurves));
  EXPECT_FALSE(Dtk_BodyNeedsRepair(bare, kSpan)) << "nobody looked for curves";
  EXPECT_TRUE(Dtk_BodyNeedsRepair(bare, {.edgeCurves = true, .span = true}));

  const Dtk_EdgePtr edge = whole->GetEntities<Dtk_Edge>()[0];
  edge->SetCurve(nullptr);
  EXPECT_TRUE(Dtk_BodyNeedsRepair(whole, kEdgeCurves));
  for (size_t i = 0; i < edge->GetNumCoedges(); ++i) edge->GetCoedge(i).value->InitUseAttribute();
  EXPECT_FALSE(Dtk_BodyNeedsRepair(whole, kEdgeCurves));
}

TEST(BodyNeedsRepair, FacesThatGoAllButRound) {
  const Dtk_SurfacePtr cylinder = Dtk_CylindricalSurface::Create(
      {{0, 0, 0}, Dtk_dir(0, 0, 1), Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0)}, 10);
  cylinder->TrimByDomain({0, 2 * std::numbers::pi, 0, 1});
  for (const Dtk_SurfacePtr& surface :
       {cylinder, Dtk_SurfacePtr(cylinder->ToNurbs()),
        Dtk_SurfacePtr(Dtk_OffsetSurface::Create(cylinder->ToNurbs(), 1))}) {
    for (const auto& [part, isTooWide] :
         {std::pair{1.0, true}, {0.96, true}, {0.94, false}, {0.5, false}}) {
      const Dtk_FacePtr face = Dtk_Face::Create(Dtk_Body::Create());
      face->SetSurface(surface);
      face->SetDomain({0, part * 2 * std::numbers::pi, 0, 1});
      EXPECT_EQ(Dtk_FaceNeedsRepair(face, kSpan), isTooWide) << surface->GetType() << " " << part;
    }
  }
}

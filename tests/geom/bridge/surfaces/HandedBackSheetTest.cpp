// A face on a surface that came back from the library is sound transmit data.
#include "geom/bridge/surfaces/CDtk_SurfFromDtkSurface.h"
#include "geom/bridge/surfaces/CDtk_SurfToDtkSurface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/NaturalLoop.h"
#include "tests/RunCommand.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/sources/util/surfaces/ShapeTable.h"
#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"
#include "tests/xt/writer/WriterSession.h"

namespace {

// Over the inner part of the row's box.
Dtk_BodyPtr SheetThatCameBack(const ShapeRow& row) {
  const auto surface = CDtk_SurfFromDtkSurface(row.MakeBounded());
  const CDtk_ParamMapping there = surface->GetParamTransform();
  const Dtk_SurfacePtr back = CDtk_SurfToDtkSurface(*surface, kForTransmitData);
  CDtk2d_Box box;
  for (const double share : {0.2, 0.6}) {
    const Dtk_2dVector uv = row.At(share, share);
    box.AddPoint(surface->GetParamTransform().ToSource(there.FromSource({uv.u, uv.v})));
  }
  back->TrimByDomain({box.min.x, box.max.x, box.min.y, box.max.y});

  BodyBuilder builder;
  const Dtk_FacePtr face = Dtk_Face::Create(builder.Body());
  face->SetSurface(back);
  EXPECT_EQ(Dtk_TopologyTools::BuildNaturalLoop(face, builder.Body()), dtkNoError);
  return builder.Sheet({{face, Dtk_Orientation::kForward}});
}

using HandedBackSheets = WriterSession;

TEST_F(HandedBackSheets, AreSound) {
  const std::vector<ShapeRow> rows = BareShapes();
  ASSERT_EQ(writer.OpenFile(folder / "sheets.x_t"), 0);
  for (const ShapeRow& row : rows)
    EXPECT_EQ(writer.WriteBody(SheetThatCameBack(row)), 0) << row.name;
  ASSERT_EQ(writer.EndWrite(XtEndMode::kWrite), 0);

  const std::string text = Text("sheets.x_t");
  const std::vector<BodyReport> bodies = CheckBodies(std::as_bytes(std::span(text)));
  // Rails of unlike weights, here a circle and an apex, are written within 0.01 of where they are.
  const std::vector<BodyReport> loosely = CheckBodies(std::as_bytes(std::span(text)), 0.01);
  ASSERT_EQ(bodies.size(), rows.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    EXPECT_THAT((rows[i].name == "ConeRuled" ? loosely : bodies)[i].faults, testing::IsEmpty())
        << rows[i].name;
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(RunCommand("python3 ../shared/formats/xtcheck.py " + folder / "sheets.x_t").status,
              0);
  }
}

}  // namespace

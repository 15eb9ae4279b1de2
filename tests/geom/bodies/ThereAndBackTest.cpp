// Bodies on every class of surface go into the geometry library and come back.
#include "geom/bodies/DtkToCDtk_Body.h"
#include "geom/bodies/SolidToBody.h"
#include "geom/bodies/SolidsFromBody.h"
#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/NaturalLoop.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/sources/util/surfaces/ShapeTable.h"
#include "tests/sources/util/topology/ClosedBodies.h"
#include "tests/xt/BodyRules.h"
#include "tests/xt/writer/WriterSession.h"

namespace {

using cdtk::Distance;

constexpr ConversionOptions kForWriter = 0x3220004;

struct Style {
  std::string name;
  BodyStyle style;
};
const std::vector<Style> kStyles{
    {"as usual", {}},
    {"without curves in (u, v)", {.hasUVCurves = false}},
    {"without seams", {.hasSeams = false}},
    {"without collapsed coedges", {.hasCollapsedCoedges = false}},
    {"with vertex loops", {.hasSeams = false, .hasCollapsedCoedges = false}},
    {"left-handed", {.isLeftHanded = true}},
    {"stored backwards", {.hasTurnedBits = true}},
    {"with long axes", {.axisLength = 20}},
};

std::string Snapshot(const Dtk_Body& body) {
  char* bytes = nullptr;
  size_t size = 0;
  std::FILE* const stream = open_memstream(&bytes, &size);
  Dtk_SerialFile file(stream, Dtk_SerialFile::kWrite);
  for (Dtk_ID id = 1; id <= body.GetLastId(); ++id)
    EXPECT_EQ(body.GetEntityById(id)->Serialize(file), 0);
  std::fclose(stream);
  const std::string snapshot(bytes, size);
  std::free(bytes);
  return snapshot;
}

}  // namespace

TEST(ThereAndBack, BodiesKeepTheirVolume) {
  for (const auto& [name, style] : kStyles) {
    for (const ClosedBody& row : ClosedBodies(style)) {
      SCOPED_TRACE(row.name + ", " + name);
      CDtkTopo_Model model;
      const CDtk_Solids solids = CDtk_SolidsFromDtkBody(model, row.body, kForWriter);
      EXPECT_EQ(solids.size(), 1);
      if (solids.size() != 1) continue;
      EXPECT_EQ(FirstFault(*solids[0]), "");
      Dtk_BodyPtr back;
      CDtk_SolidToDtkBody(back, *solids[0], row.body, kForWriter);
      EXPECT_NEAR(MeasuresOf(*back).volume, row.volume, 1e-6 * row.volume);
    }
  }
}

TEST(ThereAndBack, EndlessConicsGoAsFarAsTheyAreUsed) {
  const auto [name, body, volume] = ParabolicPrism();
  const RepairedBody repaired = DtkToCDtk_Body(body, {.options = kForWriter});
  ASSERT_EQ(repaired.lostFaces, 0);
  EXPECT_NEAR(MeasuresOf(*repaired.body).volume, volume, 1e-6 * volume);
}

// Areas tell it, and around seams the neighbours.
TEST(ThereAndBack, LoopsMayLackTheirOrientation) {
  for (const auto& [name, style] : kStyles) {
    for (const ConversionOptions mode : {0u, 0u + kUVCurveMode}) {
      for (const ClosedBody& row : ClosedBodies(style)) {
        SCOPED_TRACE(testing::Message() << row.name << ", " << name << ", mode " << mode);
        for (const Dtk_LoopPtr& loop : row.body->GetEntities<Dtk_Loop>())
          loop->SetOrientation(Dtk_Orientation::kUnset);
        const RepairedBody repaired = DtkToCDtk_Body(row.body, {.options = kForWriter | mode});
        EXPECT_EQ(repaired.lostFaces, 0);
        EXPECT_NEAR(MeasuresOf(*repaired.body).volume, row.volume, 1e-6 * row.volume);
      }
    }
  }
}

TEST(ThereAndBack, SheetsOnEverySurfaceKeepTheirArea) {
  constexpr double kFitted = 1e-3;  // of the area: some surfaces have no exact form in the library
  for (const ShapeRow& row : AllShapes()) {
    for (const bool hasUVCurves : {true, false}) {
      SCOPED_TRACE(row.name + (hasUVCurves ? "" : ", without curves in (u, v)"));
      BodyBuilder builder;
      const Dtk_FacePtr face = Dtk_Face::Create(builder.Body());
      face->SetSurface(row.MakeBounded());
      ASSERT_EQ(Dtk_TopologyTools::BuildNaturalLoop(face, builder.Body()), dtkNoError);
      const Dtk_BodyPtr sheet = builder.Sheet({{face, Dtk_Orientation::kForward}});
      const double area = std::abs(MeasuresOf(*sheet).area);
      if (!hasUVCurves) {
        for (const Dtk_CoedgePtr& coedge : sheet->GetEntities<Dtk_Coedge>())
          coedge->SetUVCurve(nullptr);
      }
      const RepairedBody repaired = DtkToCDtk_Body(sheet, {.options = kForWriter});
      EXPECT_EQ(repaired.lostFaces, 0);
      EXPECT_TRUE(repaired.body);
      if (repaired.body) {
        EXPECT_NEAR(std::abs(MeasuresOf(*repaired.body).area), area, kFitted * area);
      }
    }
  }
}

TEST(ThereAndBack, ASmallFaceOfALargeSurfaceKeepsItsHole) {
  for (const bool hasUVCurves : {true, false}) {
    BodyBuilder builder({.hasUVCurves = hasUVCurves});
    const BodyBuilder::Faces sheet =
        builder.Flat({RectangleContour({0, 0, 0}, 10, 6), RoundHole({5, 3, 0}, 2)});
    const Dtk_SurfacePtr plane = Dtk_CloneSurface(sheet[0].face->GetSurface());
    plane->TrimByDomain({-5000, 5000, -5000, 5000});
    sheet[0].face->SetSurface(plane->ToNurbs());
    const RepairedBody repaired = DtkToCDtk_Body(builder.Sheet(sheet), {.options = kForWriter});
    ASSERT_TRUE(repaired.body);
    EXPECT_NEAR(std::abs(MeasuresOf(*repaired.body).area), 60 - 4 * std::numbers::pi, 1e-3);
    const Dtk_FacePtr face = repaired.body->GetEntities<Dtk_Face>()[0];
    EXPECT_EQ(face->GetNumLoops(), 2);
    const Dtk_Domain natural = *face->GetSurface()->GetNaturalDomain();
    EXPECT_LT(Distance(*face->GetSurface()->EvaluatePoint(natural.uMin, natural.vMin),
                       *face->GetSurface()->EvaluatePoint(natural.uMax, natural.vMax)),
              20);
  }
}

TEST(ThereAndBack, SoundBodiesPassEveryRepairUnharmed) {
  const BodyRepair repairs[] = {
      {.options = 0x3200004},
      {.options = kForWriter | kSplitNurbsFaces},
      {.options = kForWriter | kSplitAtOuterLoops},
      {.options = kForWriter | kExtraHealing | kThoroughLoopRebuild},
      {.options = kForWriter | kKeepNonManifoldEdges},
      {.options = kForWriter | kRepairMode},
      {.options = kForWriter | kRenewPCurves},
      {.options = kForWriter | kRespaceKnots | kCutAtCorners},
      {.options = kForWriter | kKeepLoopGeometry},
      {.options = kForWriter | kOrientLoopsByArea},
      {.options = kForWriter | kUVCurveMode},
      {.options = kForWriter | kUVCurveMode | kRepairMode | kThoroughLoopRebuild},
      {.options = kForWriter | kUVCurveMode | kTrustPCurves},
      {.options = kForWriter | kSewSheets},
      {.options = kKeepPeriodicFaces | kReorientFaces},
      {.options = kReorientFaces},
      {.options = kForWriter, .healing = kHealFaceLoops},
      {.options = kForWriter, .healing = kHealLoopCrossings},
      {.options = kForWriter, .healing = kHealSliverFaces},
      {.options = kForWriter, .healing = kHealOffsetFaces},
      {.options = kForWriter, .healing = kHealEdgeCurves | kHealTolerantEdges},
      {.options = kForWriter, .healing = kHealByNewCurves},
  };
  for (const BodyRepair& how : repairs) {
    for (const ClosedBody& row : ClosedBodies()) {
      SCOPED_TRACE(testing::Message() << row.name << std::hex << ", options " << how.options
                                      << ", healing " << how.healing);
      const RepairedBody repaired = DtkToCDtk_Body(row.body, how);
      EXPECT_EQ(repaired.lostFaces, 0);
      EXPECT_TRUE(repaired.body);
      if (repaired.body) {
        EXPECT_NEAR(MeasuresOf(*repaired.body).volume, row.volume, 1e-6 * row.volume);
      }
    }
  }
}

TEST(ThereAndBack, LayersAndShellsBecomeSolidsOfTheirOwn) {
  const auto facesOf = [](const CDtk_Solids& solids) {
    std::vector<int> counts;
    for (const auto& solid : solids) counts.push_back(solid->CountFaces());
    return counts;
  };
  const auto solidsOf = [](CDtkTopo_Model& model, const Dtk_BodyPtr& body) {
    return CDtk_SolidsFromDtkBody(model, body, kForWriter | kSplitByLayer);
  };
  BodyBuilder builder({.isLeftHanded = true});
  const Dtk_BodyPtr block = builder.Solid(builder.Block({0, 0, 0}, {1, 2, 3}));
  const Dtk_tab<Dtk_FacePtr> faces = block->GetEntities<Dtk_Face>();
  CDtkTopo_Model model;
  for (const Dtk_FacePtr& face : faces) face->EditInfo().SetLayer(4);
  EXPECT_EQ(facesOf(solidsOf(model, block)), std::vector{6});

  size_t i = 0;
  for (const int layer : {5, -1, 3, 5, 5, 3}) faces[i++]->EditInfo().SetLayer(layer);
  const CDtk_Solids layers = solidsOf(model, block);
  EXPECT_EQ(facesOf(layers), (std::vector{3, 2, 1}));
  for (const auto& solid : layers) {
    EXPECT_FALSE(solid->Has(SolidFlag::kMade));
    for (const CDtkTopo_Face& face : solid->Faces())
      EXPECT_EQ(face.IsSameSense(), !face.Surface()->GetParamTransform().TurnsOver());
  }
  EXPECT_TRUE(solidsOf(model, Dtk_Body::Create()).empty());

  const auto shell = CDtk_SolidFromDtkShell(model, block->GetShells()[0], kForTransmitData);
  ASSERT_TRUE(shell);
  EXPECT_TRUE(shell->HasAll(SolidFlag::kMade | SolidFlag::kNoClosedShell));
  EXPECT_EQ(FirstFault(*shell), "");
  EXPECT_EQ(shell->CountEdges(), 12);
  EXPECT_FALSE(CDtk_SolidFromDtkShell(model, Dtk_Shell::Create(block), kForTransmitData));
}

using RepairedBodies = WriterSession;

TEST_F(RepairedBodies, MakeSoundTransmitData) {
  std::vector<ClosedBody> rows;
  std::vector<Dtk_BodyPtr> bodies;
  for (const auto& [name, style] : kStyles) {
    for (ClosedBody& row : ClosedBodies(style)) {
      row.name += ", " + name;
      SCOPED_TRACE(row.name);
      const std::string before = Snapshot(*row.body);
      const RepairedBody repaired = DtkToCDtk_Body(row.body, {.options = kForWriter});
      EXPECT_TRUE(Snapshot(*row.body) == before);
      const RepairedBody again = DtkToCDtk_Body(repaired.body, {.options = kForWriter});
      EXPECT_EQ(repaired.lostFaces + again.lostFaces, 0);
      EXPECT_NEAR(MeasuresOf(*again.body).volume, row.volume, 1e-6 * row.volume);
      rows.push_back(row);
      bodies.push_back(repaired.body);
    }
  }
  const std::vector<std::byte> data = Write(bodies);
  const std::vector<BodyReport> reports = CheckBodies(data), loosely = CheckBodies(data, 0.001);
  ASSERT_EQ(reports.size(), rows.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    SCOPED_TRACE(rows[i].name);
    // Arcs between which a surface is ruled are fitted by polynomials.
    const bool isFitted = rows[i].name.starts_with("ruled");
    EXPECT_THAT((isFitted ? loosely : reports)[i].faults, testing::IsEmpty());
    EXPECT_NEAR(reports[i].volume, rows[i].volume, (isFitted ? 1e-5 : 1e-6) * rows[i].volume);
  }
  if (TransmitChecker::IsPresent()) {  // it takes its time, so it gets those of one style
    bodies.resize(bodies.size() / kStyles.size());
    EXPECT_EQ(TransmitChecker::FaultsOf({Write(bodies)}), "");
  }
}

TEST_F(RepairedBodies, FacesThatAreLostAreNamed) {
  BodyBuilder builder;
  const Dtk_BodyPtr block = builder.Solid(builder.Block({0, 0, 0}, {1, 1, 1}));
  const Dtk_FacePtr face = block->GetEntities<Dtk_Face>()[2];
  face->EditInfo().SetId(77);
  face->SetSurface(nullptr);
  const RepairedBody repaired = DtkToCDtk_Body(block, {.options = kForWriter});
  EXPECT_EQ(repaired.lostFaces, 1);
  EXPECT_EQ(repaired.body->GetNumEntities(DTK_TYPE_FACE), 5);
  EXPECT_EQ(face->GetTopologyStatus(), dtkTopologyFaceHasNoUVGeom);
  EXPECT_THAT(Text("log"), testing::HasSubstr("null trimmed area discarded : ID  77\n"));
}

TEST_F(RepairedBodies, AHoleIsntFilledInSilence) {
  for (const bool isLost : {false, true}) {
    BodyBuilder builder({.hasUVCurves = false});
    const BodyBuilder::Faces sheet =
        builder.Flat({RectangleContour({0, 0, 0}, 10, 6), RoundHole({5, 3, 0}, 2)});
    const Dtk_EdgePtr rim = *(*sheet[0].face->GetLoop(1))->GetCoedge(0)->coedge->GetEdge();
    if (isLost)
      rim->SetCurve(nullptr);
    else
      rim->GetStartVertex().value->SetPoint(nullptr);  // the curve still tells the place
    const RepairedBody repaired = DtkToCDtk_Body(builder.Sheet(sheet), {.options = kForWriter});
    EXPECT_EQ(repaired.lostFaces, isLost);
    EXPECT_EQ(repaired.body->GetEntities<Dtk_Face>()[0]->GetNumLoops(), isLost ? 1 : 2);
  }
}

TEST_F(RepairedBodies, MeshesWithoutLoopsComeAsTheyAre) {
  BodyBuilder builder;
  const Dtk_FacePtr mesh = Dtk_Face::Create(builder.Body());
  mesh->SetSurface(Dtk_MeshSurface::Create({{0, 0, 9}, {2, 0, 9}, {0, 1, 9}}, {0, 1, 2}));
  BodyBuilder::Faces faces = builder.Block({0, 0, 0}, {1, 1, 1});
  faces.push_back({mesh, Dtk_Orientation::kReversed});
  const RepairedBody repaired = DtkToCDtk_Body(builder.Sheet(faces), {.options = kForWriter});
  EXPECT_EQ(repaired.lostFaces, 0);
  ASSERT_EQ(repaired.body->GetNumOpenShells(), 1);
  const Dtk_OrientedFace copy = *repaired.body->GetOpenShell(0).value->GetFace(0);
  EXPECT_EQ(copy.face->GetSurface(), mesh->GetSurface());
  EXPECT_EQ(copy.orientation, Dtk_Orientation::kReversed);
  EXPECT_NEAR(MeasuresOf(*repaired.body).volume, 1, 1e-9);
}

TEST_F(RepairedBodies, EndInOneOfFourWays) {
  const Dtk_string kSplitMark = "_dtk_body_splitted";
  const auto cylinder = [] {
    BodyBuilder builder;
    return builder.Solid(builder.Turned({{0, 0}, {5, 0}, {5, 20}, {0, 20}}));
  };
  const auto repair = [](const Dtk_BodyPtr& body, ConversionOptions options) {
    return DtkToCDtk_Body(body, {.options = options}).body;
  };
  const Dtk_BodyPtr fromKernel = cylinder();
  fromKernel->EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
  EXPECT_EQ(repair(fromKernel, kForWriter), fromKernel);

  // Without kKeepPeriodicFaces the wall is cut, and the body says so if nothing else is cut.
  for (const auto& [options, faces, hasMark] :
       {std::tuple{0x3220004u, 3, false}, {0x3200004u, 4, false}, {0x4u, 4, true}}) {
    const Dtk_BodyPtr source = cylinder();
    source->EditInfo();
    const Dtk_BodyPtr body = repair(source, options);
    ASSERT_TRUE(body);
    EXPECT_EQ(body->GetNumEntities(DTK_TYPE_FACE), faces) << options;
    EXPECT_EQ(body->GetInfo(), source->GetInfo());
    EXPECT_EQ(source->GetInfo()->GetAttributePtr(kSplitMark) != nullptr, hasMark);
  }

  const Dtk_BodyPtr wires = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(wires);
  shell->AddWire({Dtk_CurvePtr(Dtk_Line::Create({0, 0, 0}, {1, 0, 0}))});
  wires->AddWireShell(shell);
  wires->EditInfo();
  const Dtk_BodyPtr copy = repair(wires, kForWriter);
  ASSERT_TRUE(copy);
  EXPECT_NE(copy, wires);
  EXPECT_EQ(copy->GetWireCurves().Count(), 1);
  EXPECT_EQ(copy->GetInfo(), wires->GetInfo());

  for (const ConversionOptions mode : {0u, uint32_t{kUVCurveMode}}) {
    const Dtk_BodyPtr lost = cylinder();
    for (const Dtk_FacePtr& face : lost->GetEntities<Dtk_Face>()) face->SetSurface(nullptr);
    const RepairedBody result = DtkToCDtk_Body(lost, {.options = kForWriter | mode});
    EXPECT_EQ(result.lostFaces, 3);
    EXPECT_EQ(static_cast<bool>(result.body), mode != 0);
    if (result.body) {
      EXPECT_EQ(result.body->GetTopologyStatus(), dtkTopologyFaceHasNoUVGeom);
    }
  }
}

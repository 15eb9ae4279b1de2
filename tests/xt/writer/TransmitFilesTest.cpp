// Whole outputs: their files, their failures, their report.
#include "sources/util/BaseTypes/Clock.h"
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"
#include "tests/MemoryRequests.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"
#include "tests/xt/writer/WriterSession.h"
#include "xt/graph/XMT_Resaver.h"
#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/XMT_MeshBuilder.h"
#include "xt/writer/BodySeparation.h"
#include "xt/writer/SchemaVersion.h"

namespace {

using namespace testing;
using TransmitFiles = WriterSession;

Dtk_BodyPtr Block() {
  BodyBuilder builder;
  return builder.Solid(builder.Block({0, 0, 0}, {10, 20, 30}));
}

Dtk_BodyPtr SheetOn(const Dtk_SurfacePtr& surface) {
  BodyBuilder builder;
  const Dtk_FacePtr face = Dtk_Face::Create(builder.Body());
  face->SetSurface(surface);
  return builder.Sheet({{face, Dtk_Orientation::kForward}});
}

// Every kind that a body and its faces can have.
Dtk_BodyPtr BlockWithAttributes(const char* name) {
  const Dtk_BodyPtr body = Block();
  body->SetName(name);
  for (Dtk_Entity* entity :
       std::initializer_list<Dtk_Entity*>{body.get(), body->GetEntities<Dtk_Face>()[2].get()}) {
    Dtk_Info& info = entity->EditInfo();
    info.SetColor({127, 128, 255, 100});
    info.SetId(40);
    info.SetLayer(7);
    info.SetBlankedStatus(1);
    info.SetPN(
        "a number that is long enough to run over the end of a line, wherever in that it may "
        "begin");
    info.SetRefEntityFlag(1);
    info.AddAttribute("_dtk_geometrychange", 1);
  }
  return body;
}

// The names of the attributes that the list of a body leads to.
std::vector<std::string> ListedAttributes(const XMT_Lowlevel_Accessors& graph, int body) {
  std::vector<std::string> names;
  const int block =
      graph.GetNodeRefField(graph.GetNodeRefField(body, "attribute_chains"), "list_block");
  for (int attribute : graph.GetNodeRefArrayField(block, "entries")) {
    for (; attribute != 0; attribute = graph.GetNodeRefField(attribute, "next_of_type")) {
      EXPECT_EQ(graph.FindPart(graph.GetNodeRefField(attribute, "owner")), body);
      names.push_back(graph.GetStringField(
          graph.GetNodeRefField(graph.GetNodeRefField(attribute, "definition"), "identifier"),
          "string"));
    }
  }
  return names;
}

void ExpectSameNodes(const XMT_Lowlevel_Accessors& a, const XMT_Lowlevel_Accessors& b) {
  ASSERT_EQ(a.GetNodeCount(), b.GetNodeCount());
  for (int node = 1; node < a.GetNodeCount(); ++node) {
    ASSERT_EQ(a.GetNodeType(node), b.GetNodeType(node));
    if (!a.HasNode(node)) continue;
    for (const XMT_SchemaField& field : a.Graph().schema[a.GetNodeType(node)]->Fields()) {
      SCOPED_TRACE(std::to_string(node) + ' ' + field.name);
      // A blank of a name can't stand at the end of a line.
      std::vector<int32_t> first = a.GetIntArrayField(node, field.key),
                           second = b.GetIntArrayField(node, field.key);
      for (auto* letters : {&first, &second}) {
        if (field.code == 'c') std::ranges::replace(*letters, ' ', '_');
      }
      EXPECT_EQ(first, second);
      EXPECT_THAT(a.GetRealArrayField(node, field.key),
                  Pointwise(DoubleNear(1e-14), b.GetRealArrayField(node, field.key)));
    }
  }
}

TEST_F(TransmitFiles, TextAndBinaryHoldTheSame) {
  Clock::Fix(86400 * 365 + 43200);
  for (const char* name : {"pair.x_t", "pair.X_B"}) {
    ASSERT_EQ(writer.OpenFile(folder / name), 0);
    for (const char* part : {"Pièce", "部品 ａ"})
      ASSERT_EQ(writer.WriteBody(BlockWithAttributes(part)), 0);
    ASSERT_EQ(writer.EndWrite(XtEndMode::kWrite), 0);
  }
  Clock::Fix(std::nullopt);
  EXPECT_THAT(Text("pair.x_t"),
              ContainsRegex("\nKEY=unknown;\nFILE=pair.x_t;\nDATE=..._Jan__._..:..:00_1971_;\n"));
  EXPECT_THAT(Text("pair.X_B"), StartsWith("PS"));
  const XMT_Resaver text(folder / "pair.x_t"), binary(folder / "pair.X_B");
  ExpectSameNodes(text, binary);

  const std::vector<int> bodies = binary.GetNodeRefArrayField(1, "entries");
  ASSERT_EQ(bodies, binary.CollectNodes(kXmtBody));
  const auto first = ListedAttributes(binary, bodies[0]),
             second = ListedAttributes(binary, bodies[1]);
  EXPECT_EQ(first.size() + second.size(), binary.CollectNodes(kXmtAttribute).size());
  EXPECT_THAT(
      first, IsSupersetOf({"SDL/TYSA_COLOUR", "SDL/TYSA_NAME", "SDL/TYSA_TRANSLUCENCY", "DTK_LAYER",
                           "DTK_BLANKED_STATUS", "DTK_ID", "DTK_PERSISTENTNAME", "DTK_CHANGED",
                           "DTK_REFENTITY", "SDL/TYSA_COLOUR_2", "SDL/TYSA_TRANSLUCENCY_2"}));
  EXPECT_THAT(second, Contains("SDL/TYSA_UNAME"));
  EXPECT_EQ(std::ranges::count(first, "DTK_LAYER"), 2);  // of the body and of the face
  EXPECT_THAT(binary.GetRealArrayField(binary.CollectNodes(kXmtRealValues).at(0), "values"),
              ElementsAre(0.5, 128 / 255.0, 1));
  for (const BodyReport& body : CheckBodies(text)) EXPECT_THAT(body.faults, IsEmpty());
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(RunCommand("python3 ../shared/formats/xtcheck.py " + folder / "pair.*").status, 0);
  }
}

TEST_F(TransmitFiles, AnswersOutOfTurn) {
  std::vector<std::byte> data;
  EXPECT_EQ(writer.WriteBody(Block()), dtkErrorInputFile);
  EXPECT_EQ(writer.EndWrite(XtEndMode::kWrite), 0);
  EXPECT_EQ(writer.OpenFile(folder / "no/such.x_t"), dtkErrorOpenOutputFile);
  ASSERT_EQ(writer.OpenBuffer(data), 0);
  EXPECT_EQ(writer.WriteBody(Dtk_Point::Create({})), dtkWarningNoEntitiesWritten);
  EXPECT_EQ(writer.EndWrite(XtEndMode::kWrite), dtkErrorEmptyFile);
  EXPECT_EQ(data.size(), 100u);
  EXPECT_THAT(Text("log"),
              ContainsRegex("file : stream.x_b\n\t_+\n\t ERROR :  NO ENTITY WRITTEN\n"));
  Dtk_API::StopAPI(false);
  EXPECT_EQ(writer.OpenBuffer(data), dtkErrorAPINotStarted);
}

TEST_F(TransmitFiles, WhatFailsLeavesTheOldFile) {
  const Dtk_BodyPtr unsound = Block();
  unsound->EditInfo().AddAttribute(kXtPreparedMark, 1);  // the repair would find a better one
  std::ofstream(folder / "old.x_b") << "old";
  const auto write = [&](const Dtk_BodyPtr& body, int version) {
    EXPECT_EQ(writer.OpenFile(folder / "old.x_b"), 0);
    writer.GetContext()->RequireVersion(version);
    EXPECT_EQ(writer.WriteBody(body), 0);
    return writer.EndWrite(XtEndMode::kWrite);
  };
  for (const double tolerance : {double{INFINITY}, 1e300}) {
    unsound->GetEntities<Dtk_Vertex>()[0]->SetTolerance(tolerance);
    EXPECT_EQ(write(unsound, 180), dtkErrorCannotCompute);
  }
  const Dtk_BodyPtr endless = Block();
  endless->EditInfo().AddAttribute(kXtPreparedMark, 1);
  endless->GetEntities<Dtk_Face>()[0]->SetSurface(
      Dtk_PlaneSurface::Create({{0, 0, 0}, {0, 0, 1}}, {1e300, 0, 0}, {0, 1, 0}));
  EXPECT_EQ(write(endless, 180), dtkErrorCannotCompute);
  EXPECT_EQ(write(Block(), 990), dtkErrorCannotCompute);
  Dtk_OutputFile::FailWritesAfter(500);
  EXPECT_EQ(write(Block(), 180), dtkErrorOutputFile);
  Dtk_OutputFile::FailWritesAfter(std::nullopt);
  const auto& errors = Dtk_API::GetAPI()->GetLog().Data().m_Errors;
  EXPECT_EQ(errors.Count(), 5u);
  for (const Dtk_LogMessage& error : errors)
    EXPECT_THAT(error.m_Text.ToUtf8(), EndsWith("old.x_b"));

  ASSERT_EQ(writer.OpenFile(folder / "old.x_b"), 0);
  Write({Block()});  // abandons it
  EXPECT_EQ(Text("old.x_b"), "old");
}

TEST_F(TransmitFiles, TheReportLineByLine) {
  const auto write = [&](XtEndMode mode) {
    const Dtk_BodyPtr body = Dtk_Body::Create();
    const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
    shell->AddWirePoints({Dtk_Point::Create(1, 2, 3)});
    body->AddWireShell(shell);
    std::vector<std::byte> data;
    writer.OpenBuffer(data);
    writer.WriteBody(body);
    writer.GetContext()->Report(XtReport::kEdgeToleranceTooBig, 12);
    writer.GetContext()->Report(XtReport::kFaceNotWritten, 3);
    EXPECT_EQ(writer.EndWrite(mode), dtkErrorCannotCompute);
    return data;
  };
  const std::string before = Text("log"), rule = "\t__________________________________________\n";
  const std::vector<std::byte> data = write(XtEndMode::kWrite);
  EXPECT_EQ(write(XtEndMode::kWriteQuietly), data);
  EXPECT_EQ(Text("log"),
            before + "\n    Writing PARASOLID file : stream.x_b\n" + rule + "\tENTITY LIST\n" +
                rule + "\tCount\t\t\t Entity Type\n" + rule +
                "\t     1\t\t12  : BODY\n\t     1\t\t13  : SHELL\n\t     1\t\t18  : VERTEX\n"
                "\t     1\t\t19  : REGION\n\t     1\t\t29  : POINT\n" +
                rule + "\t     5\t\tTOTAL \n" + rule + "\tSCALE = 1.000000\n" + rule +
                "\tTRANSLATION : 0.000000,\t0.000000,\t0.000000\n" + rule + "\t     1\t\tERROR \n" +
                rule + "\tFace not written\tF/E/V ID :\t     3\n" + rule +
                "\t     1\t\tWARNING \n" + rule + "\tEdge tolerance too big\tF/E/V ID :\t    12\n" +
                rule);
  const Dtk_LogData& log = Dtk_API::GetAPI()->GetLog().Data();
  EXPECT_EQ(std::tuple(log.m_Errors.Count(), log.m_Warnings.Count(), log.m_Infos.Count()),
            std::tuple(2, 2, 4));
  EXPECT_THAT(write(XtEndMode::kReportOnly), IsEmpty());
}

TEST_F(TransmitFiles, TheLevelOfAttributesHoldsForOneOutput) {
  const auto attributesAt = [&](std::optional<int> level) {
    std::vector<std::byte> data;
    writer.OpenBuffer(data);
    if (level) writer.SetOption(*level);
    writer.WriteBody(BlockWithAttributes("block"));
    EXPECT_EQ(writer.EndWrite(XtEndMode::kWrite), 0);
    const XMT_Lowlevel_Accessors graph(data);
    return ListedAttributes(graph, graph.CollectNodes(kXmtBody).at(0));
  };
  EXPECT_THAT(attributesAt(0), IsEmpty());
  EXPECT_THAT(attributesAt(std::nullopt), Contains("DTK_LAYER"));
  Dtk_API::GetAPI()->EditConfiguration().WRITE_BODY_ATTRIBUTES = 0;
  EXPECT_THAT(attributesAt(std::nullopt),
              AllOf(Contains("SDL/TYSA_COLOUR"), Not(Contains(StartsWith("DTK_")))));
}

TEST_F(TransmitFiles, AMeshTakesABlockAlongIntoRelease31) {
  const std::vector<Dtk_pnt> corners = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}};
  const Dtk_BodyPtr mesh = SheetOn(Dtk_MeshSurface::Create(Dtk_tab<Dtk_pnt>(corners), {0, 1, 2}));
  mesh->EditInfo().AddAttribute("#IsMesh", 1);
  const XMT_Lowlevel_Accessors graph(Write({Block(), mesh}));
  EXPECT_EQ(graph.Graph().schemaKey, "SCH_3101042_31001");
  EXPECT_EQ(writer.GetWrittenVersion(), 310);
  const std::vector<BodyReport> bodies = CheckBodies(graph);
  ASSERT_EQ(bodies.size(), 2u);
  for (const BodyReport& body : bodies) EXPECT_THAT(body.faults, IsEmpty());
  EXPECT_NEAR(bodies[0].volume, 6000, 1e-6);
  EXPECT_NEAR(bodies[1].area, 50, 1e-9);
}

TEST_F(TransmitFiles, MeshesOfTheBuilderReplaceTheirStandIns) {
  std::vector<std::byte> data;
  writer.OpenBuffer(data);
  ASSERT_EQ(writer.WriteBody(SheetOn(Dtk_SphericalSurface::Create({.origin = {1000, 0, 0}}, 1))),
            0);
  DtkParasolidWriteContext& context = *writer.GetContext();
  context.meshBuilder = std::make_shared<XMT_MeshBuilder>();
  const DtkXtNode& face = **std::ranges::find(context.model.Nodes(), kXmtFace, &DtkXtNode::type);
  EXPECT_EQ(
      context.meshBuilder->CreateMesh(
          face, std::vector<Dtk_pnt>{{0, 0, 0}, {0.01, 0, 0}, {0, 0.01, 0}}, std::vector{0, 1, 2}),
      1);
  ASSERT_EQ(writer.EndWrite(XtEndMode::kWrite), 0);
  const XMT_Lowlevel_Accessors graph(data);
  const int surface = graph.GetNodeRefField(graph.CollectNodes(kXmtFace).at(0), "surface");
  EXPECT_EQ(graph.GetIntField(
                graph.GetNodeRefField(graph.GetNodeRefField(surface, "psm_imesh"), "position_pool"),
                "n_vectors"),
            3);
}

TEST_F(TransmitFiles, ASmallBodyTakesLittleAndNothingStays) {
  const Dtk_BodyPtr body = Block();
  body->GetEntities<Dtk_Face>()[0]->EditInfo().SetId(1 << 30);
  largestMemoryRequest = 0;
  Write({body});
  EXPECT_LT(largestMemoryRequest, 100'000u);
  EXPECT_EQ(body->ReferenceCount(), 1);
}

TEST_F(TransmitFiles, NamesOfFiles) {
  const std::string process = folder / std::to_string(getpid());
  EXPECT_EQ(Dtk_InternalXmtWriter::MakeTemporaryXbName("a").ToUtf8(), process + "0a.x_b");
  DtkParasolidWriter::Register();
  Dtk_InternalXmtWriter::MakeTemporaryXbName("");
  EXPECT_EQ(Dtk_InternalXmtWriter::MakeTemporaryXbName("").ToUtf8(), process + "2.x_b");
  std::ofstream(folder / "a.xmt_bin") << "";
  EXPECT_EQ(Dtk_InternalXmtWriter::ResolveXmtBinPath(folder / "a.x_t").ToUtf8(),
            folder / "a.xmt_bin");
  EXPECT_EQ(Dtk_InternalXmtWriter::ResolveXmtBinPath(folder / "b.x_t").ToUtf8(), folder / "b.x_t");
  Dtk_API::StopAPI(false);
  EXPECT_FALSE(Dtk_InternalXmtWriter::GetCurrentWriter());
}

TEST(SchemaKey, IsTheLastPlainOneOfTheVersion) {
  const std::string names[] = {"sch_31002.sch_txt", "sch_31003_1.sch_txt", "sch_31001.sch_txt",
                               "sch_32001.sch_txt"};
  EXPECT_EQ(FindSchemaKey(310, names), "31002");
  EXPECT_EQ(FindSchemaKey(300, names), std::nullopt);
}

TEST(BodySeparation, PiecesKeepTheirVoidsAndWhatIsSaidOfThem) {
  BodyBuilder builder;
  builder.Solid(builder.Block({}, {9, 9, 9}), {builder.Block({1, 1, 1}, {2, 2, 2})});
  const Dtk_BodyPtr body = builder.Solid(builder.Block({20, 0, 0}, {1, 1, 1}));
  body->SetName("body");
  for (const Dtk_VolumePtr& volume : body->GetEntities<Dtk_Volume>()) volume->SetName("volume");
  for (const Dtk_ShellPtr& shell : body->GetEntities<Dtk_Shell>()) shell->SetName("shell");
  const Dtk_tab<Dtk_BodyPtr> pieces = SeparateBodyByShells(body, false);
  ASSERT_EQ(pieces.Count(), 2u);
  for (const auto& [piece, shells] : {std::pair(pieces[0], 2u), {pieces[1], 1u}}) {
    ASSERT_EQ(piece->GetNumEntities(DTK_TYPE_VOLUME), 1u);
    EXPECT_EQ(piece->GetNumEntities(DTK_TYPE_SHELL), shells);
    EXPECT_EQ(piece->GetNumEntities(DTK_TYPE_FACE), 6 * shells);
    EXPECT_EQ(piece->GetNumEntities(DTK_TYPE_EDGE), 12 * shells);
    EXPECT_EQ(piece->GetName(), "body");
    EXPECT_EQ(piece->GetEntities<Dtk_Volume>()[0]->GetName(), "volume");
    for (const Dtk_ShellPtr& shell : piece->GetEntities<Dtk_Shell>())
      EXPECT_EQ(shell->GetName(), "shell");
  }
}

TEST(BodySeparation, OpenShellsOfOneVolume) {
  struct Case {
    bool hasSolid;
    size_t sheets;
    bool together;
    std::vector<size_t> faces;  // of the pieces
  };
  for (const Case& c : {Case{true, 0, false, {}},
                        {true, 1, true, {6, 1}},
                        {false, 2, false, {1, 1}},
                        {false, 2, true, {2}},
                        {false, 1, true, {}}}) {
    BodyBuilder builder;
    Dtk_VolumePtr volume;
    if (c.hasSolid)
      volume = builder.Solid(builder.Block({0, 0, -9}, {1, 1, 1}))->GetEntities<Dtk_Volume>()[0];
    for (size_t i = 0; i < c.sheets; ++i) {
      builder.Body()->AddOpenShell(
          builder.Shell(builder.Flat({RectangleContour({5.0 * i, 0, 0}, 1, 1)})), volume);
    }
    std::vector<size_t> faces;
    for (const Dtk_BodyPtr& piece : SeparateBodyByShells(builder.Body(), c.together)) {
      faces.push_back(piece->GetNumEntities(DTK_TYPE_FACE));
    }
    EXPECT_EQ(faces, c.faces);
  }
}

}  // namespace

// Bodies of the model with faces, as a part takes them in.
#include "ugw/writer/bodies/FaceBodies.h"

#include <gmock/gmock.h>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"
#include "ugw/writer/session/PartWriting.h"
#include "xt/writer/DtkParasolidWriter.h"

namespace Dtk_Ugw {
namespace {

using namespace testing;

struct FaceBodies : TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Formats, FaceBodies, Values(45, 60));

// Gives one volume per body over all Parasolid blocks, in their order, and expects each body to be
// free of faults on the way. Rounding to six decimals lets a test compare with whole numbers.
std::vector<double> Volumes(const SavedPart& saved) {
  std::vector<double> volumes;
  for (const ParasolidBloc* block : saved.GetFile().GetParasolidBlocs()) {
    for (const BodyReport& body : CheckBodies(block->transmitData)) {
      EXPECT_THAT(body.faults, IsEmpty());
      volumes.push_back(std::round(body.volume * 1e6) / 1e6);
    }
  }
  return volumes;
}

TEST_P(FaceBodies, TwoSolidsAndTwoWiresWithAllThatIsSaidOfThem) {
  TestPart part(GetParam());
  BodyBuilder builder;
  // The builder gathers both solids in one body, so writing what the second call returns writes
  // both. The first is a block with a cavity, 6000 - 27 = 5973, and the second has 1 * 2 * 3 = 6.
  builder.Solid(builder.Block({0, 0, 0}, {10, 20, 30}), {builder.Block({1, 1, 1}, {3, 3, 3})});
  const Dtk_BodyPtr body = builder.Solid(builder.Block({20, 0, 0}, {1, 2, 3}));
  const Dtk_tab<Dtk_FacePtr> faces = body->GetEntities<Dtk_Face>();
  Sample::AddWires(
      body, {Dtk_Line::Create({0, 0, 0}, {0, 0, -5}), Dtk_Line::Create({5, 0, 0}, {5, 0, -5})});
  faces[3]->SetInfo(Sample::Info("Pièce"));
  faces[3]->EditInfo().SetColor({255, 0, 0});
  faces[3]->EditInfo().SetLayer(7);
  // Two faces share an id on purpose: each has to keep its own name, so the way back from a
  // written face to its source can't rest on this id alone.
  for (const auto& [face, name] : {std::pair{0, "one"}, {1, "twin"}}) {
    faces[face]->SetInfo(Sample::Info(name));
    faces[face]->EditInfo().SetId(1);
  }

  ASSERT_EQ(WriteDtkBody(*part, body), 0);
  // faces[3] was given no id, and writing must leave the source as it was.
  EXPECT_EQ(faces[3]->GetInfo()->GetId(), -1);
  EXPECT_EQ(Dtk_API::GetAPI()->GetLog().Data().m_Errors.Count(), 0u);
  // Lengths of the model are millimetres, while the box of the analysis is in metres: 10, 20, 30
  // become 0.01, 0.02, 0.03.
  EXPECT_EQ(part->accum.bodies.at(0).box.max, Dtk_pnt(0.01, 0.02, 0.03));
  const SavedPart saved = part.Save();
  EXPECT_THAT(Volumes(saved), ElementsAre(5973, 6));
  EXPECT_EQ(saved.ForeignFindings(), "");

  const auto red = Stored::RecordNamed<UGS::Solid::Face>(saved, "Pièce");
  EXPECT_EQ(red->color, Stored::kRed);
  EXPECT_EQ(red->layer, 7);
  EXPECT_NE(Stored::RecordNamed<UGS::Solid::Face>(saved, "one"),
            Stored::RecordNamed<UGS::Solid::Face>(saved, "twin"));
  const auto edges = saved.All<UGS::Solid::Edge>();
  // Twelve edges for each of the three blocks, the cavity included; the two wires add no edge
  // record.
  EXPECT_EQ(edges.size(), 36u);
  for (const auto& edge : edges)
    EXPECT_EQ(edge->topolSubType, static_cast<int16_t>(UGS::Solid::CurveKind::kLine));
  // The data name the release of their key, which is the one that wrote them.
  const std::vector<std::byte>& data = saved.GetFile().GetParasolidBlocs().at(0)->transmitData;
  EXPECT_THAT(std::string(reinterpret_cast<const char*>(data.data()), 80),
              HasSubstr("modeller version 1800141"));
}

TEST_P(FaceBodies, TheBoxReachesRoundTheRims) {
  TestPart part(GetParam());
  BodyBuilder builder;
  // The profile gives radius and height: a cone frustum of radius 5 below and 3 above, 10 high.
  // The box needs the whole lower circle, -0.005 to 0.005 in both directions, and not just the
  // points of the profile.
  ASSERT_EQ(WriteDtkBody(*part, builder.Solid(builder.Turned({{0, 0}, {5, 0}, {3, 10}, {0, 10}}))),
            0);
  EXPECT_EQ(part->accum.bodies.at(0).box.min, Dtk_pnt(-0.005, -0.005, 0));
  EXPECT_EQ(part->accum.bodies.at(0).box.max, Dtk_pnt(0.005, 0.005, 0.01));
}

TEST_P(FaceBodies, TheAnswerTellsWhatIsMissing) {
  const auto block = [](const Dtk_pnt& corner) {
    BodyBuilder builder;
    return builder.Solid(builder.Block(corner, {10, 20, 30}));
  };
  const Dtk_BodyPtr lacking = block({}), unsound = block({}), apart = block({});
  lacking->GetEntities<Dtk_Face>()[2]->SetSurface(nullptr);
  unsound->GetEntities<Dtk_Face>()[0]->SetSurface(
      Dtk_PlaneSurface::Create({{INFINITY, 0, 0}, {0, 0, 1}}, {1, 0, 0}, {0, 1, 0}));
  apart->GetEntities<Dtk_Loop>()[2]->SetOrientation(Dtk_Orientation::kReversed);
  const Dtk_BodyPtr mesh =
      Sample::FaceBody(Dtk_MeshSurface::Create({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {0, 1, 2}));
  const bool takesMeshes = GetParam() == 60;
  struct Case {
    const char* name;
    Dtk_BodyPtr body;
    int answer;
    size_t faces;
  };
  // Answer and number of faces are tested separately, as a part may take in what is left: without
  // one of six faces five records remain, while a face that is turned over stays among the six.
  // The corner at 6e5 is 600 m out, past the 500 m that Parasolid allows on either side of the
  // origin. For the mesh takesMeshes doubles as the count, 1 or 0.
  for (const Case& c :
       {Case{"a face without surface", lacking, dtkErrorCannotCompute, 5},
        {"a face that is turned over", apart, dtkErrorCannotCompute, 6},
        {"a number that isn't finite", unsound, dtkErrorCannotCompute, 5},
        {"outside the size box", block({0, 0, 6e5}), dtkWarningNoEntitiesWritten, 0},
        {"a mesh", mesh, takesMeshes ? 0 : dtkErrorVersionNotSupported, takesMeshes}}) {
    SCOPED_TRACE(c.name);
    TestPart part(GetParam());
    EXPECT_EQ(WriteDtkBody(*part, c.body), c.answer);
    // The part notes a refusal for each answer here other than 0, the warning included.
    EXPECT_EQ(part->refusal.empty(), c.answer == 0);
    EXPECT_EQ(part.Save().All<UGS::Solid::Face>().size(), c.faces);
  }
}

TEST_P(FaceBodies, AKernelsCurvesInAPlaneAreNotWrittenTooSmall) {
  for (const bool hasAllCurves : {true, false}) {
    BodyBuilder builder;
    const Dtk_BodyPtr body = builder.Sheet(builder.Flat({RectangleContour({}, 1, 1)}));
    body->EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
    // With the attribute set and one curve gone, the sheet is turned down as a whole, and no body
    // reaches the part.
    if (!hasAllCurves) body->GetEntities<Dtk_Edge>()[0]->SetCurve(nullptr);
    TestPart inInches(GetParam(), false);
    EXPECT_EQ(WriteDtkBody(*inInches, body), hasAllCurves ? 0 : dtkErrorCannotCompute);
    EXPECT_EQ(Volumes(inInches.Save()).size(), hasAllCurves ? 1u : 0u);
  }
}

TEST_P(FaceBodies, AWriterWithoutMemoryOutputGoesThroughAFile) {
  struct FileWriter : DtkParasolidWriter {
    // Turning down memory output makes AddFaces fall back to OpenFile. There the ending is
    // exchanged for the one of the case, and the path is kept so that the test can look for the
    // file.
    int OpenBuffer(std::vector<std::byte>&) override { return dtkErrorNotYetImplemented; }
    int OpenFile(const Dtk_string& path) override {
      const Dtk_PathParts parts = path.SplitPath();
      return DtkParasolidWriter::OpenFile(file =
                                              parts.drive + parts.directory + parts.name + ending);
    }
    const char* ending = nullptr;
    Dtk_string file;
  } writer;
  TestPart part(GetParam(), false);
  for (const auto& [ending, answer] :
       {std::pair(".x_b", 0), {".xmt_bin", 0}, {".elsewhere", dtkErrorOutputFile}}) {
    writer.ending = ending;
    BodyBuilder builder;
    EXPECT_EQ(AddFaces(*part, builder.Solid(builder.Block({}, {1, 1, 1})), writer), answer);
    // After success the file is gone again. With the ending ".elsewhere" the part doesn't get at
    // it, so the answer is an error and the file stays.
    EXPECT_EQ(writer.file.FileExists(), answer != 0);
  }

  const Dtk_BodyPtr known = Dtk_Body::Create();  // only to such a writer
  known->EditInfo().AddAttribute("Dtk_Parasolid", 1);
  EXPECT_EQ(AddFaces(*part, known, writer), dtkWarningNoEntitiesWritten) << "it isn't asked";
  // Two of the three blocks got in. A side of 1 is an inch in this part, so each measures 25.4 mm
  // cubed.
  EXPECT_THAT(Volumes(part.Save()), AllOf(SizeIs(2), Each(DoubleNear(25.4 * 25.4 * 25.4, 1e-5))));
}

}  // namespace
}  // namespace Dtk_Ugw

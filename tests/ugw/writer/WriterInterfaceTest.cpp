// The writer as a host sees it: calls go in, answers and files come out.
#include "ugw/writer/WriterInterface.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <algorithm>
#include <fstream>
#include <functional>
#include <future>
#include <limits>
#include <map>
#include <thread>

#include "sources/util/BaseTypes/Clock.h"
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/facet/FacetRecords.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/annotations/AnnotationSettings.h"
#include "ugw/writer/bodies/BodyExtent.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Key;
using testing::Pair;

// Calls the writer through its DtkUgw_ functions as a host does, then reads the saved files back
// and compares them with what went in. Calls without a session argument share one current writer,
// so a test starts it, opens, fills and closes parts, ends it and then looks at the files.
// Components and CubeLengths reduce an assembly to short texts, in which cubes of different
// lengths tell the parts apart. The fixture supplies the folder and the running Dtk_API, and
// clears up what a test leaves behind.
constexpr int kMetric = 1, kInches = 0, kThreaded = 1, kNotThreaded = 0;

// Unturned axes and a shift along x, which Components reads back from the matrix of the
// occurrence.
Dtk_transfo ShiftedBy(double x) { return {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {x, 0, 0}}; }

// ASSERT macros need a function that returns void, and a failure leaves just this helper: the test
// itself goes on with its next step.
void Open(const Dtk_string& name, double x = 0) {
  ASSERT_EQ(DtkUgw_OpenPart(name, ShiftedBy(x), nullptr), 0);
}
void Close() { ASSERT_EQ(DtkUgw_ClosePart(), 0); }
void WriteCube(double length) {
  ASSERT_EQ(DtkUgw_WriteParasolidBody(Sample::Cube(length), nullptr), 0);
}
void AddCubePart(const Dtk_string& name, double length, double x = 0) {
  Open(name, x);
  WriteCube(length);
  Close();
}

// Of each body in the part's transmit data, in millimetres.
std::vector<long> CubeLengths(const SavedPart& part) {
  std::vector<long> lengths;
  for (const ParasolidBloc* block : part.GetFile().GetParasolidBlocs()) {
    const XMT_Lowlevel_Accessors graph(block->transmitData);
    const auto topology = Parasolid::SAnalyse::FindTopology(graph);
    // The cubes start at the origin, so the largest x is the length. Transmit data are in metres:
    // 0.03 times 1e3 rounds to 30.
    lengths.push_back(
        std::lround(Parasolid::SAnalyse::FindBox(graph, topology.value()).max.x * 1e3));
  }
  return lengths;
}

// The components at all depths as a reader finds them: "file at x: its cubes".
std::vector<std::string> Components(const SavedPart& assembly) {
  std::vector<std::string> found;
  for (const auto& occurrence : assembly.All<OCC_part_occurrence>(BlocType::kOCC)) {
    // The link to another file runs through a Tail2 node. For the assembly's own occurrence the
    // cast gives null.
    const auto link = DynamicCast<Tail2>(occurrence->partReference.GetTarget()->target.Target());
    if (!link) continue;  // the assembly itself
    const std::string file(link->assocFile->GetFileName());
    // Element 3 of the matrix is the shift along x as seen from the top assembly: a wheel at -10
    // in an axle at 100 is reported at 90.
    std::string text = file + " at " + std::to_string(std::lround(occurrence->matrix.values[3]));
    // The component is looked up beside the assembly and opened as a SavedPart, so its structure
    // is checked as well. A part with cubes of 1 and 2 would end in ": 1: 2".
    for (const long length : CubeLengths(SavedPart(assembly.Path().parent_path() / file))) {
      text += ": " + std::to_string(length);
    }
    found.push_back(text);
  }
  return found;
}

using Files = std::map<std::string, std::vector<std::byte>>;

Files FilesIn(const std::filesystem::path& folder) {
  Files files;
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    // Folders are left out, so a test may block a path with a folder and still compare the files.
    // The map sorts by name, which gives the order that ElementsAre has to list.
    if (file.is_regular_file()) files[file.path().filename()] = FileBytes(file);
  }
  return files;
}

// Ties a test to one private folder and one running Dtk_API. The members are destroyed after the
// body of the destructor, so a writer left over from a failed test is abandoned while the API is
// still there.
struct Writer : testing::Test {
  ~Writer() override {
    DtkUgw_AbandonWriter();
    // The write limit and the fixed clock are set through static calls and would otherwise carry
    // over into the next test of the same process.
    Dtk_OutputFile::FailWritesAfter(std::nullopt);
    Clock::Fix(std::nullopt);
  }

  void Start(int format = 60, int threaded = kNotThreaded) const {
    ASSERT_EQ(DtkUgw_StartWriter(folder / "root.prt", format, kMetric, threaded), 0);
  }
  SavedPart Saved(const std::string& name) const { return SavedPart(folder / (name + ".prt")); }
  Files AllFiles() const { return FilesIn(folder.Path()); }
  void PutOldFile(const std::string& name) const { std::ofstream(folder / name) << "old " << name; }

  // Has to stay ahead of the reference below, which is bound to a member of it.
  const ModelSession session;
  const TemporaryFolder& folder = session.folder;
};
using WriterThreads = Writer;

struct WriterFormats : Writer, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, WriterFormats, testing::Values(45, 60),
                         testing::PrintToStringParamName());
using WriterFormatsThreads = WriterFormats;
// TEST_P files its tests under the alias as a suite of its own, so the alias needs its own
// instantiation; googletest reports a suite without one as a failure.
INSTANTIATE_TEST_SUITE_P(, WriterFormatsThreads, testing::Values(45, 60),
                         testing::PrintToStringParamName());

// --- Content ---

TEST_P(WriterFormats, EachKindOfContentMakesAFileThatOtherReadersTakeApart) {
  // The content is made inside the functions and not in the table, so it comes into being after
  // Start, just before it is handed over.
  const struct {
    const char* name;
    std::function<int()> write;
    std::function<void(const SavedPart&)> check;
  } cases[] = {
      {"box", [] { return DtkUgw_WriteParasolidBody(Sample::Cube(30), nullptr); },
       [](const SavedPart& part) {
         EXPECT_THAT(CubeLengths(part), ElementsAre(30));
         // One body, six faces and twelve edges make 19 records; the corners of the box get none
         // in this list.
         EXPECT_EQ(part.Listed(PartList::kSolids).size(), 1 + 6 + 12);
       }},
      {"line",
       [] {
         return DtkUgw_WriteDtkBody(Sample::LineBody({1, 2, 3}, {4, 6, 8}));
       },
       [](const SavedPart& part) {
         const auto lines = part.All<WireFrame::Line>();
         ASSERT_EQ(lines.size(), 1);
         EXPECT_THAT(lines[0]->ends, ElementsAre(1, 2, 3, 4, 6, 8));
       }},
      {"mesh", [] { return DtkUgw_WriteDtkMesh(Sample::SquareMesh(10)); },
       [](const SavedPart& part) {
         EXPECT_EQ(part.GetFile().GetFBBlocs().size(), 1);
         EXPECT_EQ(part.All<FACET_topology>().size(), 1);
       }},
      {"label", [] { return DtkUgw_WriteAnnotations(MakeSampleAnnotation()); },
       [](const SavedPart& part) { EXPECT_EQ(part.Listed(PartList::kAnnotations).size(), 1); }},
  };
  for (const auto& [name, write, check] : cases) {
    SCOPED_TRACE(name);
    // Every case writes root.prt again, over the file of the case before.
    Start(GetParam());
    EXPECT_EQ(write(), 0);
    ASSERT_EQ(DtkUgw_EndWriter(), 0);
    const SavedPart part = Saved("root");
    EXPECT_EQ(part.GetFile().format(), GetParam());
    check(part);
    EXPECT_EQ(part.ForeignFindings(), "");
  }
}

TEST_F(Writer, WorkGeometryBecomesDatumsAndNoCurves) {
  Start();
  EXPECT_EQ(DtkUgw_WriteWorkGeometry(Sample::LineBody({0, 0, 0}, {0, 0, 5})), 0);
  EXPECT_EQ(DtkUgw_WriteAxisSystem(Dtk_AxisSystem::Create()), 0);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  const SavedPart part = Saved("root");
  // One axis comes from the line and three come from the axis system.
  EXPECT_EQ(part.Listed(PartList::kDatumAxes).size(), 1 + 3);
  EXPECT_THAT(part.Listed(PartList::kLines), IsEmpty());
}

TEST_P(WriterFormats, AnAssemblyOfTwoLevels) {
  Start(GetParam());
  Open("axle", 100);
  AddCubePart("wheel", 7, -10);
  // The name is known by now, so this adds a second instance of the wheel and no new file.
  Open("wheel", 10);
  Close();
  Close();
  AddCubePart("frame", 50);
  Open("axle", 300);
  Close();
  ASSERT_EQ(DtkUgw_EndWriter(), 0);

  EXPECT_THAT(AllFiles(),
              ElementsAre(Key("axle.prt"), Key("frame.prt"), Key("root.prt"), Key("wheel.prt")));
  // The parts come depth first, with the shifts added up: 100 - 10 and 100 + 10 for the first
  // axle, 300 - 10 and 300 + 10 for the second, whose wheels are there although it was opened
  // without any content.
  EXPECT_THAT(Components(Saved("root")),
              ElementsAre("axle.prt at 100", "wheel.prt at 90: 7", "wheel.prt at 110: 7",
                          "frame.prt at 0: 50", "axle.prt at 300", "wheel.prt at 290: 7",
                          "wheel.prt at 310: 7"));
  EXPECT_THAT(Components(Saved("axle")), ElementsAre("wheel.prt at -10: 7", "wheel.prt at 10: 7"));
  const SavedPart axle = Saved("axle");
  for (const auto& instance : axle.All<OCC_instance>(BlocType::kOCC)) {
    // A reference carries the identity from the header of the file that it links, so both have to
    // be written from the same value.
    EXPECT_EQ(instance->identity.text, Saved("wheel").GetFile().GetHeader().identity);
  }
  for (const char* name : {"root", "axle", "wheel"}) EXPECT_EQ(Saved(name).ForeignFindings(), "");
}

TEST_P(WriterFormats, TransmitDataThatAreCutLeaveNoTrace) {
  // Both runs get the same time, so that whole files can be compared.
  Clock::Fix(1'700'000'000);
  const std::vector<std::byte> cube = Sample::Cube(30);
  Start(GetParam());
  WriteCube(20);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  const Files withoutCuts = AllFiles();

  Start(GetParam());
  // Tries every shorter beginning of the cube, from no bytes to all but the last. Each has to be
  // refused without using up anything that would show in the file, such as a number for a record.
  for (size_t size = 0; size < cube.size(); ++size) {
    ASSERT_EQ(DtkUgw_WriteParasolidBody(std::span(cube).first(size), nullptr), dtkErrorNullPointer)
        << size;
  }
  WriteCube(20);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  // A plain comparison inside EXPECT_TRUE keeps googletest from printing whole files when they
  // differ.
  EXPECT_TRUE(AllFiles() == withoutCuts);
}

TEST_F(Writer, EachPartKeepsItsPreferencesAndStartsWithThoseOfItsParent) {
  const auto setTolerance = [](const char* value) {
    const auto entry = Sample::MetaData("Distance Tolerance", value, "Modeling Preferences");
    ASSERT_EQ(DtkUgw_SetModelingPreferences(entry), 0);
  };
  Start();
  setTolerance("0.1");
  Open("own");
  setTolerance("0.2");
  AddCubePart("inside", 1);
  Close();
  AddCubePart("beside", 1);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);

  // "inside" is opened after its parent went to 0.2 and takes that over. "beside" is opened once
  // "own" is closed, so it starts from the 0.1 of the root, which the change in "own" must not
  // have touched.
  const std::map<std::string, double> tolerances = {
      {"root", 0.1}, {"own", 0.2}, {"inside", 0.2}, {"beside", 0.1}};
  for (const auto& [name, tolerance] : tolerances) {
    EXPECT_EQ(Saved(name).All<Solid::Parameter>().at(0)->distanceTolerance, tolerance) << name;
  }
}

TEST_F(Writer, OtherEntriesThanPreferencesBecomeUserAttributes) {
  Start();
  EXPECT_EQ(
      DtkUgw_SetModelingPreferences(Sample::MetaData("Density", "123456", "Modeling Preferences")),
      0);
  EXPECT_EQ(DtkUgw_SetModelingPreferences(Sample::MetaData("Density", "987654", "Purchase")), 0);
  EXPECT_EQ(DtkUgw_SetModelingPreferences(nullptr), dtkErrorNullPointer);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);

  EXPECT_EQ(Saved("root").All<Solid::Parameter>().at(0)->density, 123456);
  const std::vector<std::byte> bytes = FileBytes(folder / "root.prt");
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // The same title goes two ways by its category. The user attribute is kept as text, so its
  // digits can be found in the file; the preference is kept as a number, so its digits must not
  // turn up as text too.
  EXPECT_NE(text.find("987654"), text.npos);
  EXPECT_EQ(text.find("123456"), text.npos);
}

// --- Parts and their files ---

TEST_F(Writer, PartsWhoseNamesAreCleanedToOneKeepTheirOwnContent) {
  // Cleaning turns "gear.1" into gear_1, which then forces the real "gear_1" to gear_1_2. "Pièce"
  // and "piece" collide although they differ in case, and "root" collides with the root's own
  // file.
  Start();
  AddCubePart("gear.1", 1);
  AddCubePart("gear_1", 2);
  AddCubePart("Pièce", 3);
  AddCubePart("piece", 4);
  AddCubePart("root", 5);
  // Parts are found again by the host's name and not by the file's: this has to give another
  // instance of the cube of 2, not of the one in gear_1.prt. The part is left open for the end of
  // the session to close.
  Open("gear_1", 9);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  EXPECT_THAT(Components(Saved("root")),
              ElementsAre("gear_1.prt at 0: 1", "gear_1_2.prt at 0: 2", "Piece.prt at 0: 3",
                          "piece_2.prt at 0: 4", "root_2.prt at 0: 5", "gear_1_2.prt at 9: 2"));
}

TEST_F(Writer, ComponentsLieBesideTheRootUnderTheNameThatItLinks) {
  const std::filesystem::path place = folder.Path() / "a:b.c";
  std::filesystem::create_directory(place);
  ASSERT_EQ(DtkUgw_StartWriter((place / "model.v2.dat").string(), 60, kInches, kNotThreaded), 0);
  // Both dots and the slash become underscores, so the component can't leave the folder. The root
  // keeps its path as given, with its further dots and its own extension.
  AddCubePart("../gear", 1);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);

  EXPECT_THAT(FilesIn(place), ElementsAre(Key("___gear.prt"), Key("model.v2.dat")));
  EXPECT_THAT(Components(SavedPart(place / "model.v2.dat")), ElementsAre("___gear.prt at 0: 1"));
  // The unit is given once, at the start, and has to reach the components too.
  EXPECT_FALSE(SavedPart(place / "___gear.prt").GetFile().GetHeader().isMetric);
  const Dtk_LogData& report = Dtk_API::GetAPI()->GetLog().Data();
  EXPECT_EQ(report.m_OutputFileName, (place / "model.v2.dat").string());
  EXPECT_THAT(report.m_OutputFiles,
              ElementsAre(report.m_OutputFileName, (place / "___gear.prt").string()));
}

TEST_F(Writer, APartThatComesAgainSaysSoAndTakesNothingIn) {
  const Dtk_InfoPtr attributes = Dtk_Info::Create();
  for (int run = 0; run < 2; ++run) {  // the second meets what the first left on the attributes
    Start();
    ASSERT_EQ(DtkUgw_OpenPart("bolt", {}, attributes), 0);
    // The mark is absent on a first opening. In the second run it is still there from the first,
    // so the writer has to take it away and not just leave it unset.
    EXPECT_FALSE(attributes->FindAttribute("WasAlreadyInstancied"));
    WriteCube(1);
    Close();

    ASSERT_EQ(DtkUgw_OpenPart("bolt", {}, attributes), 0);
    EXPECT_EQ(attributes->FindAttribute("WasAlreadyInstancied")->GetInt(), 1);
    // A known part that is opened again is a mere instance: it refuses content and components
    // until it is closed. The cube of 2 must not appear in the file.
    EXPECT_EQ(DtkUgw_WriteParasolidBody(Sample::Cube(2), nullptr), dtkErrorNullPointer);
    EXPECT_EQ(DtkUgw_OpenPart("nut", {}, nullptr), dtkErrorNullPointer);
    ASSERT_EQ(DtkUgw_EndWriter(), 0);
    EXPECT_THAT(Components(Saved("root")), ElementsAre("bolt.prt at 0: 1", "bolt.prt at 0: 1"));
  }
}

TEST_F(Writer, AComponentFromNameAndColour) {
  Start();
  for (const bool isKnown : {false, true}) {
    // The value tells whether the part was known already: false on the first opening, true on the
    // second.
    const Dtk_Result<bool> opened = DtkUgw_OpenPart("bolt", {}, "left bolt", {255, 0, 0});
    EXPECT_EQ(opened.status, 0);
    EXPECT_EQ(opened.value, isKnown);
    Close();
  }
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  const SavedPart root = Saved("root");
  EXPECT_TRUE(root.All<OCC_part_occurrence>(BlocType::kOCC).at(1)->flags &
              OCC_part_occurrence::kHasColor);
}

TEST_F(Writer, APartThatWouldContainItselfIsRefusedAndTheRestIsSaved) {
  Start();
  EXPECT_EQ(DtkUgw_ClosePart(), dtkErrorNullPointer);  // the root stays open
  EXPECT_EQ(DtkUgw_OpenPart("", {}, nullptr), dtkErrorNullPointer);
  Open("A");
  Open("B");
  EXPECT_EQ(DtkUgw_OpenPart("A", {}, nullptr), dtkErrorComponentAlreadyLoaded);
  EXPECT_EQ(DtkUgw_OpenPart("B", {}, nullptr), dtkErrorComponentAlreadyLoaded);
  // The refused openings must leave B as the current part. If they had opened or closed anything,
  // this cube would turn up elsewhere than in B.
  WriteCube(2);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);  // closes both
  EXPECT_THAT(Components(Saved("root")), ElementsAre("A.prt at 0", "B.prt at 0: 2"));
}

TEST_P(WriterFormats, APartOfAnEarlierSessionBecomesAComponent) {
  Start(GetParam());
  Open("axle");
  AddCubePart("wheel", 7);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  PutOldFile("scrap.prt");
  const Files before = AllFiles();

  DtkUgw_Session own;
  // This session belongs to the handle and not to the calls without one, so it is filled through
  // the handle and ended with it. Ending it sets the handle to null.
  ASSERT_EQ(DtkUgw_StartWriter(own, folder / "cart.prt", GetParam(), kMetric, kNotThreaded), 0);
  EXPECT_EQ(own->InstanceExistingPart("lost", {}, nullptr), dtkErrorFileNotExist);
  // The file is there but holds a line of text and no part.
  EXPECT_EQ(own->InstanceExistingPart("scrap", {}, nullptr), dtkErrorCorruptedFile);
  EXPECT_EQ(own->InstanceExistingPart("cart", {}, nullptr), dtkErrorComponentAlreadyLoaded);
  EXPECT_EQ(own->InstanceExistingPart("wheel", ShiftedBy(1), nullptr), 0);
  EXPECT_EQ(own->InstanceExistingPart("axle", ShiftedBy(2), nullptr), 0);
  EXPECT_EQ(own->InstanceExistingPart("wheel", ShiftedBy(3), nullptr), 0);
  ASSERT_EQ(DtkUgw_EndWriter(own), 0);
  EXPECT_EQ(own, nullptr);

  const SavedPart cart = Saved("cart");
  // The wheel inside the axle isn't listed: for an existing part the cart records its instance and
  // leaves its components to its own file.
  EXPECT_THAT(Components(cart),
              ElementsAre("wheel.prt at 1: 7", "axle.prt at 2", "wheel.prt at 3: 7"));
  EXPECT_EQ(cart.All<OCC_instance>(BlocType::kOCC).at(0)->identity.text,
            Saved("wheel").GetFile().GetHeader().identity);
  const auto linksAnArrangement = [](const auto& data) {
    return data->partLink.Target() != nullptr;
  };
  // Of the three instances just the axle is an assembly itself, and just its data link an
  // arrangement.
  EXPECT_EQ(
      std::ranges::count_if(cart.All<CONFG_component_data>(BlocType::kOCC), linksAnArrangement),
      1);  // the axle's
  Files after = AllFiles();
  after.erase("cart.prt");
  EXPECT_TRUE(after == before);
}

// --- The session ---

std::vector<int> AnswersOfAllCalls() {
  // A braced list is evaluated from left to right. Many arguments are null on purpose: the state
  // of the session has to be checked before them, or the answers would differ.
  return {DtkUgw_OpenPart("part", {}, nullptr),
          DtkUgw_ClosePart(),
          DtkUgw_WriteParasolidBody(Sample::Cube(1), nullptr),
          DtkUgw_WriteDtkBody(Sample::LineBody({0, 0, 0}, {1, 0, 0})),
          DtkUgw_WriteDtkMesh(Sample::SquareMesh(1)),
          DtkUgw_WriteJtMesh({}, nullptr),
          DtkUgw_WriteWorkGeometry(nullptr),
          DtkUgw_WriteAxisSystem(nullptr),
          DtkUgw_WriteAnnotations(nullptr),
          DtkUgw_SetModelingPreferences(nullptr),
          DtkUgw_SetColorDefinitionFile("colours.cdf"),
          DtkUgw_SetGroups("group", nullptr),
          DtkUgw_SetLayers(nullptr, {}, {})};
}

TEST_F(Writer, WithoutASessionEveryCallSaysWhy) {
  EXPECT_THAT(AnswersOfAllCalls(), Each(dtkErrorAPINotStarted));
  // A start that is refused for its format still leaves a writer behind, one that can't be used.
  // That changes the answer of the other calls until EndWriter removes it.
  EXPECT_EQ(DtkUgw_StartWriter(folder / "root.prt", 50, kMetric, kNotThreaded),
            dtkErrorVersionNotSupported);
  EXPECT_THAT(AnswersOfAllCalls(), Each(dtkErrorUnavailableWriter));
  EXPECT_EQ(DtkUgw_EndWriter(), 0);
  EXPECT_THAT(AnswersOfAllCalls(), Each(dtkErrorAPINotStarted));
  EXPECT_EQ(DtkUgw_EndWriter(), dtkErrorAPINotStarted);
  EXPECT_EQ(DtkUgw_AbandonWriter(), dtkErrorAPINotStarted);

  Dtk_API::StopAPI(false);
  EXPECT_EQ(DtkUgw_StartWriter(folder / "root.prt", 60, kMetric, kNotThreaded),
            dtkErrorAPINotStarted);
  EXPECT_THAT(AllFiles(), IsEmpty());
}

TEST_F(Writer, ANewStartEndsTheWriterBeforeItAndLogsItsFailure) {
  // A folder of that name stops the component from being written, whatever rights the test runs
  // with.
  std::filesystem::create_directory(folder / "blocked.prt");
  Start();
  WriteCube(3);
  AddCubePart("blocked", 1);
  // The answer belongs to the new writer, so it is 0. The failure of the one before it has no
  // caller left to go to and is found in the log, while FailedPart stays empty.
  ASSERT_EQ(DtkUgw_StartWriter(folder / "next.prt", 60, kMetric, kNotThreaded), 0);

  EXPECT_THAT(CubeLengths(Saved("root")), ElementsAre(3));
  const auto& errors = Dtk_API::GetAPI()->GetLog().Data().m_Errors;
  ASSERT_EQ(errors.Count(), 1);
  EXPECT_THAT(errors[0].m_Text.ToUtf8(), HasSubstr(folder / "blocked.prt"));
  EXPECT_EQ(DtkUgw_EndWriter(), 0);
  EXPECT_TRUE(DtkUgw_FailedPart().IsEmpty());
}

TEST_F(WriterThreads, AnAbandonedSessionSavesOnlyTheClosedParts) {
  PutOldFile("root.prt");
  const Files before = AllFiles();
  Start(60, kThreaded);
  AddCubePart("first", 1);
  // At the moment of abandoning, "first" and "second" are closed, while "outer", "inner" and the
  // root are open. A closed part is saved even though its parent is not, and the old root.prt
  // keeps its bytes.
  Open("outer");
  AddCubePart("second", 2);
  Open("inner");
  WriteCube(3);
  EXPECT_EQ(DtkUgw_AbandonWriter(), 0);
  EXPECT_EQ(DtkUgw_EndWriter(), dtkErrorAPINotStarted);

  EXPECT_THAT(AllFiles(), ElementsAre(Key("first.prt"), Pair("root.prt", before.at("root.prt")),
                                      Key("second.prt")));
  EXPECT_THAT(CubeLengths(Saved("second")), ElementsAre(2));
}

// --- Failure ---

TEST_P(WriterFormatsThreads, OnAFullDiskTheOldFilesStandAndTheEndNamesThePart) {
  PutOldFile("root.prt");
  PutOldFile("gear.prt");
  const Files before = AllFiles();
  // With no room the first write fails, with 5000 a later one, when part of a file is already out.
  for (const uint64_t room : {0, 5000}) {
    for (const std::string failing : {"root", "gear"}) {
      SCOPED_TRACE(failing + " after " + std::to_string(room));
      Dtk_OutputFile::FailWritesAfter(room);
      Start(GetParam(), kThreaded);
      // When the component fails, the root must not replace its old file either, and the end names
      // the component.
      if (failing == "gear") AddCubePart("gear", 1);
      EXPECT_EQ(DtkUgw_EndWriter(), GetParam() == 60 ? -1002 : -1003);
      EXPECT_EQ(DtkUgw_FailedPart().ToUtf8(), folder / (failing + ".prt"));
      EXPECT_EQ(AllFiles(), before);  // and no others
    }
  }
}

TEST_F(WriterThreads, OnePartThatCannotBeWrittenFailsTheSessionButNotTheOthers) {
  std::filesystem::create_directory(folder / "blocked.prt");
  Start(60, kThreaded);
  AddCubePart("blocked", 1);
  AddCubePart("free", 2);
  EXPECT_NE(DtkUgw_EndWriter(), 0);
  EXPECT_EQ(DtkUgw_FailedPart().ToUtf8(), folder / "blocked.prt");
  // The root is saved although it links a component that is missing on disk.
  EXPECT_THAT(AllFiles(), ElementsAre(Key("free.prt"), Key("root.prt")));
}

// The component goes into a pipe, and so is saved only when that is read.
TEST_F(WriterThreads, TheRootAppearsWhenItsComponentsAreThere) {
  ASSERT_EQ(mkfifo((folder / "slow.prt").c_str(), 0600), 0);
  // This has to run on a thread of its own. Were it deferred until get(), EndWriter would wait for
  // a reader that starts after it.
  auto wasRootEarly = std::async(std::launch::async, [this] {
    // Gives a root that doesn't wait the time to appear. On a slow machine the test may miss such
    // a fault, but it won't fail without one.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    const bool isThere = std::filesystem::exists(folder / "root.prt");
    std::ifstream(folder / "slow.prt").ignore(std::numeric_limits<std::streamsize>::max());
    return isThere;
  });
  Start(60, kThreaded);
  AddCubePart("slow", 1);
  EXPECT_EQ(DtkUgw_EndWriter(), 0);
  EXPECT_FALSE(wasRootEarly.get());
  EXPECT_TRUE(std::filesystem::exists(folder / "root.prt"));
}

TEST_F(Writer, ARootThatCannotBeWrittenFailsTheStartAndTheEnd) {
  std::filesystem::create_directory(folder / "folder.prt");
  for (const std::string& path : {folder / "missing/root.prt", folder / "folder.prt"}) {
    // The start reports the failure but leaves a session, which still has to be ended; the end
    // fails as well and names the path.
    EXPECT_EQ(DtkUgw_StartWriter(path, 60, kMetric, kNotThreaded), dtkErrorOutputFile);
    EXPECT_NE(DtkUgw_EndWriter(), 0);
    EXPECT_EQ(DtkUgw_FailedPart().ToUtf8(), path);
    EXPECT_THAT(AllFiles(), IsEmpty());
  }
}

TEST_F(Writer, APartWhoseRecordsCannotBeMadeCountsAsNotSaved) {
  struct Failing : BlocContent {
    // Stands in for the content of one block, so that the part fails while its records are made
    // and before its file is written.
    int Build(StandardBloc&) override { return dtkErrorUnspecified; }
  };
  Assembly writer({folder / "root.prt"});
  ASSERT_EQ(writer.OpenRoot(), 0);
  ASSERT_EQ(writer.OpenPart("gear", {}, nullptr), 0);
  writer.GetCurrentPart()
      ->file.GetBloc<StandardBloc>(BlocType::kESS)
      ->SetContent(std::make_unique<Failing>());
  // The end gives its own code for a part that was not saved, not the one that Build returned.
  EXPECT_EQ(writer.End(), dtkErrorEmptyFile);
  EXPECT_EQ(writer.GetFirstFailure().path.ToUtf8(), folder / "gear.prt");
  EXPECT_THAT(AllFiles(), ElementsAre(Key("root.prt")));
}

// --- Threads ---

TEST_F(WriterThreads, AClosedPartHoldsNothingOfTheModel) {
  // Notes the thread that drops the last reference. The pointers made for the calls are gone once
  // these return, so an id of another thread shows that a worker still held the object. One that
  // is never released leaves the id empty and fails too.
  struct WatchedInfo : Dtk_Info {
    explicit WatchedInfo(std::thread::id& lettingGo) : lettingGo(lettingGo) {}
    ~WatchedInfo() override { lettingGo = std::this_thread::get_id(); }
    std::thread::id& lettingGo;
  };
  std::thread::id ofSolid, ofJtData, ofGroup;
  Start(60, kThreaded);
  Open("part");
  ASSERT_EQ(DtkUgw_WriteParasolidBody(Sample::Cube(1), new WatchedInfo(ofSolid)), 0);
  ASSERT_EQ(DtkUgw_WriteJtMesh(Sample::Cube(1), new WatchedInfo(ofJtData)), 0);
  ASSERT_EQ(DtkUgw_SetGroups("group", new WatchedInfo(ofGroup)), 0);
  Close();
  ASSERT_EQ(DtkUgw_EndWriter(), 0);
  EXPECT_THAT((std::array{ofSolid, ofJtData, ofGroup}), Each(std::this_thread::get_id()));
}

// The parts share their curves, attributes and layers, and the host goes on changing those.
void WriteManyParts() {
  // 20 assemblies with 9 components each make 20 * (1 + 9) = 200 parts, and the root makes 201
  // files.
  constexpr int kAssemblies = 20, kComponents = 9;

  const Dtk_InfoPtr attributes = Dtk_Info::Create();
  const Dtk_BodyPtr curves =
      Sample::WireBody({Dtk_Line::Create({0, 0, 0}, {1, 2, 3}),
                        Dtk_Ellipse::CreateCircle({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}}, 5)});
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(257);
  layers->AddLayerFilter("SOLIDS", "All solids", false, false)->SelectLayer(7);
  int number = 0;
  const auto openAndFill = [&] {
    ++number;
    // The same object is changed for every part while threads may still be saving earlier ones. A
    // part that reads it late would get the layer or colour of a later one and differ from the run
    // without threads.
    attributes->SetLayer(number);
    // The number runs to 200, so 255 - number stays at 55 or above.
    attributes->SetColor({number, 255 - number, 0});
    Open("part" + std::to_string(number), number);
    EXPECT_EQ(DtkUgw_WriteParasolidBody(Sample::Cube(number), attributes), 0);
    EXPECT_EQ(DtkUgw_WriteDtkBody(curves), 0);
    EXPECT_EQ(DtkUgw_SetLayers(layers, {0, 1, number % 2}, {0, 1, 0}), 0);
  };
  for (int i = 0; i < kAssemblies; ++i) {
    openAndFill();
    for (int j = 0; j < kComponents; ++j) {
      openAndFill();
      Close();
    }
    Close();
  }
}

TEST_P(WriterFormatsThreads, TwoHundredPartsComeOutAsWithoutThreads) {
  Clock::Fix(1'700'000'000);
  const auto write = [&](int threaded) {
    Start(GetParam(), threaded);
    WriteManyParts();
    EXPECT_EQ(DtkUgw_EndWriter(), 0);
    Files files = AllFiles();
    // The second run starts in an empty folder, so a file that it fails to write can't be mistaken
    // for one of the first.
    for (const auto& [name, bytes] : files) std::filesystem::remove(folder / name);
    return files;
  };
  const Files expected = write(kNotThreaded), found = write(kThreaded);
  ASSERT_EQ(found.size(), 201);
  for (const auto& [name, bytes] : found) {
    // at() throws for a name that the run without threads didn't produce; together with the count
    // of 201 this also compares the sets of names.
    EXPECT_TRUE(bytes == expected.at(name)) << name;
    EXPECT_THAT(StructureFindings(bytes), IsEmpty()) << name;
  }
}

}  // namespace
}  // namespace Dtk_Ugw

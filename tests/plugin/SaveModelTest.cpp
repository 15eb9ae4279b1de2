// The example program as a user runs it, and what stands in its files afterwards.
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <string>
#include <vector>

#include "tests/RunCommand.h"
#include "tests/TemporaryFolder.h"
#include "tests/framework/TransmitVolume.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/file/ExternLinks.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/facet/FacetRecords.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/GROUP.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/solid/SolidRecords.h"

namespace Dtk_Ugw {
namespace {

using namespace Stored;
using namespace UGS;
using namespace testing;

// Runs the program on an empty folder.
class SaveModel : public Test {
 protected:
  CommandResult Run(const std::string& arguments) const {
    // SAVE_MODEL has to be a macro for a string literal, as it is joined with the literal after
    // it. The arguments go to the shell as they are, so one string can hold several.
    return RunCommand(SAVE_MODEL " '" + folder / "example.prt" + "' " + arguments);
  }
  SavedPart Open(const std::string& name) const { return SavedPart(folder / (name + ".prt")); }

  // The path of a new file with these bytes, in another folder.
  std::string Given(const std::string& name, std::span<const std::byte> bytes) const {
    // The stream is a temporary object, closed at the end of this statement, so the file is
    // complete before anyone gets its path.
    std::ofstream(m_given / name, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return m_given / name;
  }
  std::string Given(const std::string& name, std::string_view text) const {
    return Given(name, std::as_bytes(std::span(text)));
  }

  // In the order in which the file system lists them, which isn't defined, so callers must not
  // rely on it.
  std::vector<std::string> FileNames() const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
      names.push_back(entry.path().filename());
    }
    return names;
  }

  const TemporaryFolder folder;

 private:
  // Kept apart from the output, so that FileNames lists what the program wrote and not what it was
  // given.
  const TemporaryFolder m_given;
};

// In cubic millimetres, of the only solid.
double SolidVolume(const SavedPart& part) {
  // With no block at all, at(0) throws after the failed expectation, which ends the test.
  const std::vector<ParasolidBloc*> blocks = part.GetFile().GetParasolidBlocs();
  EXPECT_EQ(blocks.size(), 1u) << part.Path();
  return TransmitVolume::Of(TransmitNodes(blocks.at(0)->transmitData));
}

// --- The example model, in both formats and both units, through both back ends ---

struct Variant {
  int format;
  bool isInch;
  // Whether to save with --legacy, through the second back end.
  bool isLegacy = false;

  // GoogleTest finds this by its name and shows a failing case as, say, "60inlegacy" instead of as
  // raw bytes.
  friend void PrintTo(const Variant& variant, std::ostream* text) {
    *text << variant.format << (variant.isInch ? "in" : "mm") << (variant.isLegacy ? "legacy" : "");
  }
};

class SavedExample : public SaveModel, public WithParamInterface<Variant> {
 protected:
  // Each test starts with the example saved without further options. Tests that need others call
  // Save again, which writes over these files.
  void SetUp() override { Save(""); }
  void Save(const std::string& options) {
    const CommandResult result = Run("--format " + std::to_string(GetParam().format) +
                                     (GetParam().isInch ? " --inch " : " ") +
                                     (GetParam().isLegacy ? "--legacy " : "") + options);
    // A failed assertion leaves just this function; when it was called from SetUp, GoogleTest then
    // skips the body of the test.
    ASSERT_EQ(result.status, 0) << result.output;
    output = result.output;
  }

  // Parts store lengths in their own unit: 25.4 mm become 1 in an inch part.
  double InPartUnits(double millimetres) const {
    return GetParam().isInch ? millimetres / 25.4 : millimetres;
  }
  // Takes millimetres and matches stored coordinates, so a test states one position for all
  // variants: an x of 200 is 7.874 in an inch part.
  auto IsAt(double x, double y, double z) const {
    return Pointwise(DoubleNear(1e-12), std::array{InPartUnits(x), InPartUnits(y), InPartUnits(z)});
  }

  std::string output;
};
INSTANTIATE_TEST_SUITE_P(, SavedExample,
                         Values(Variant{45, false}, Variant{45, true}, Variant{60, false},
                                Variant{60, true}, Variant{45, false, true},
                                Variant{60, true, true}));

TEST_P(SavedExample, IsSixteenSoundFiles) {
  // No two names are equal even where case is ignored: "Piece" is joined by "piece_2". "AUX" names
  // a device on Windows, hence the underscore after it.
  ASSERT_THAT(FileNames(),
              UnorderedElementsAre("example.prt", "Fixture.prt", "Plate.prt", "Pin.prt",
                                   "Wires.prt", "Datums.prt", "Meshes.prt", "Notes.prt",
                                   "gear_1.prt", "gear_1_2.prt", "Piece.prt", "piece_2.prt",
                                   "AUX_.prt", "歯車 😀.prt", "bracket.prt", "Model.prt"));
  for (const std::string& name : FileNames()) {
    const SavedPart part(folder / name);
    EXPECT_EQ(part.GetFile().format(), GetParam().format) << name;
    EXPECT_EQ(part.GetFile().GetHeader().isMetric, !GetParam().isInch) << name;
  }
  // An empty text means that there was nothing to report.
  for (const char* name : {"example", "Plate", "Pin", "Wires", "Datums", "Meshes", "Notes"}) {
    EXPECT_EQ(Open(name).ForeignFindings(), "") << name;
  }
}

TEST_P(SavedExample, IsToldFileByFile) {
  // Format 45 gets one annotation fewer than format 60, and the program has to say so.
  const std::map<std::string, std::string> contents = {
      {"example", "14 components"},
      {"Plate", "1 solid, 7 faces"},
      {"Wires", "11 curves, 2 points"},
      {"Datums", "1 point, 2 datum planes, 1 datum axis"},
      {"Meshes", "2 meshes"},
      {"Notes", GetParam().format == 45 ? "1 annotation" : "2 annotations"}};
  for (const auto& [name, content] : contents) {
    const std::string path = folder / (name + ".prt");
    // The size told must be the one on disk, so it has to be taken when the file is complete.
    EXPECT_THAT(output, HasSubstr(path + ", " + std::to_string(std::filesystem::file_size(path)) +
                                  " bytes: " + content + "\n"));
  }
  EXPECT_THAT(output, ContainsRegex("Saved in [0-9.]+ seconds"));
}

struct Occurrence {
  std::string file;
  std::array<double, 3> origin;
};

// All that lie below one, each before its own components.
void CollectBelow(const OCC_part_occurrence& parent, bool isBackwards,
                  std::vector<Occurrence>& all) {
  // A copy, so reversing it leaves the part as it was read.
  auto children = ChildrenOf(parent);
  if (isBackwards) std::ranges::reverse(children);
  for (const auto& child : children) {
    // Leads from the occurrence through its part reference to the link that names the file. A
    // target of another type makes the cast to a reference throw, which ends the test.
    const auto& link = dynamic_cast<Tail2&>(*child->partReference.GetTarget()->target.GetTarget());
    // The matrix already leads into the space of the root, so nothing is multiplied on the way
    // down. It is stored by rows, which puts the origin at elements 3, 7 and 11.
    const auto& matrix = child->matrix.values;
    all.push_back({std::string(link.assocFile->GetFileName()), {matrix[3], matrix[7], matrix[11]}});
    CollectBelow(*child, isBackwards, all);
  }
}

TEST_P(SavedExample, PlacesEachComponentAndLeadsToItsFile) {
  const SavedPart root = Open("example");
  std::vector<Occurrence> all;
  CollectBelow(*root.Block(BlocType::kOCC).GetPartObject<OCC_part>()->rootOccurrence.GetTarget(),
               GetParam().isLegacy, all);  // it adds an assembly's last child first
  // The root has 14 components, as the program also says. The other ten lie within the two
  // fixtures, whose contents count once for each placement.
  ASSERT_EQ(all.size(), 24u);

  const auto originsOf = [&](const std::string& file) {
    std::vector<std::array<double, 3>> origins;
    for (const Occurrence& occurrence : all) {
      if (occurrence.file == file) origins.push_back(occurrence.origin);
    }
    return origins;
  };
  EXPECT_THAT(originsOf("Fixture.prt"), ElementsAre(IsAt(0, 0, 0), IsAt(200, 0, 0)));
  // The first four pins are those of the fixture at the origin. The second fixture is turned by a
  // quarter and moved by 200, so (x, y) becomes (200 - y, x): the pin at (85, 15) turns up at
  // (185, 85). The order is checked too, which is why the children had to be reversed above.
  EXPECT_THAT(
      originsOf("Pin.prt"),
      ElementsAre(IsAt(15, 15, 10), IsAt(85, 15, 10), IsAt(15, 45, 10), IsAt(85, 45, 10),
                  IsAt(185, 15, 10), IsAt(185, 85, 10), IsAt(155, 15, 10), IsAt(155, 85, 10)));

  // The last eight are the boxes, whose names were hard to make file names of.
  double edge = 10;
  // The edges run from 10 to 17 mm, the volumes from 1000 to 4913. A link to the wrong box would
  // show in the volume, whatever the file is called. This relies on the boxes being the last
  // components of the root.
  for (const Occurrence& box : std::span(all).last(8)) {
    EXPECT_NEAR(SolidVolume(SavedPart(folder / box.file)), edge * edge * edge, 1e-6) << box.file;
    ++edge;
  }
}

TEST_P(SavedExample, KeepsTheSolidsWithTheirColoursAndLayers) {
  const SavedPart plate = Open("Plate"), pin = Open("Pin");
  // The same numbers for inch parts, since SolidVolume works on the transmit data and doesn't look
  // at the unit of the part.
  EXPECT_NEAR(SolidVolume(plate), 55476.106579, 1e-6);
  EXPECT_NEAR(SolidVolume(pin), 1256.637061, 1e-6);

  // A record holds just a number, which the part's own colour table turns into red, green and
  // blue.
  const auto colourOf = [](const SavedPart& part, const RM_displayable_entity& record) {
    const auto palette = part.Records().GetFirstInPartTab(PartList::kColorTables);
    const auto& rgb = RecordOf<CLRDEF>(*palette, record.color)->doubles;
    return std::array{rgb[0], rgb[1], rgb[2]};
  };
  const auto plateBody = RecordNamed<Solid::Body>(plate, "Plate"),
             pinBody = RecordNamed<Solid::Body>(pin, "Pin");
  // A grey from the table that is near enough will do, with components from 0.39 to 0.61. The pure
  // blue and red below have to be exact.
  EXPECT_THAT(colourOf(plate, *plateBody), Each(DoubleNear(0.5, 0.11)));
  EXPECT_THAT(colourOf(pin, *pinBody), ElementsAre(0, 0, 1));
  std::vector<std::array<double, 3>> ownColours;
  for (const auto& face : plate.All<Solid::Face>()) {
    // A newly made record has the default colour, so this leaves the faces that were given one of
    // their own.
    if (face->color != RM_displayable_entity().color) ownColours.push_back(colourOf(plate, *face));
  }
  EXPECT_THAT(ownColours, ElementsAre(ElementsAre(1, 0, 0)));
  EXPECT_EQ(plateBody->layer, 5);
  EXPECT_EQ(pinBody->layer, 44);
}

TEST_P(SavedExample, GivesEachPartItsOwnTolerances) {
  const auto tolerancesOf = [&](const std::string& name) {
    const SavedPart part = Open(name);
    const auto record = part.All<Solid::Parameter>().at(0);
    // Format 60 has fields for the tolerances. Format 45 keeps them in a list of numbers that
    // belongs to the record, as the second and third.
    if (GetParam().format == 60)
      return std::pair(record->distanceTolerance, record->angleTolerance);
    constexpr int32_t kDensityAndTolerances = 0xC040020;
    const auto values = DoublesOf(*record, kDensityAndTolerances);
    return std::pair(values.at(1), values.at(2));
  };
  // The distance follows the unit of the part, so 0.01 mm become about 0.000394 in; the angle
  // doesn't.
  EXPECT_THAT(tolerancesOf("Plate"), Pair(DoubleEq(InPartUnits(0.01)), 0.05));
  // Here the distance is 0.001 in either unit, without conversion, and the back ends differ in the
  // angle.
  EXPECT_THAT(tolerancesOf("example"), Pair(0.001, GetParam().isLegacy ? 0.05 : 0.5));
}

TEST_P(SavedExample, KeepsCurvesAndPoints) {
  const SavedPart wires = Open("Wires"), empty = Open("Fixture");
  // The lists may hold records that a part has in any case. Those of Fixture, which has no curves
  // or points of its own, are therefore subtracted.
  const auto added = [&](int32_t list) {
    return wires.Listed(list).size() - empty.Listed(list).size();
  };
  // Together with the arcs, the ellipse and the splines these make the 11 curves that the program
  // reports.
  EXPECT_EQ(added(PartList::kLines), 5u);
  EXPECT_EQ(added(PartList::kArcs), 3u);
  EXPECT_EQ(added(PartList::kEllipses), 1u);
  EXPECT_EQ(added(PartList::kSplines), 2u);
  EXPECT_EQ(added(PartList::kPoints), 2u);

  const auto circle = RecordNamed<ARC>(wires, "Circle");
  // The centre comes first, then the radius. All are lengths, so the radius of 5 mm is 0.19685 in
  // an inch part.
  EXPECT_THAT(std::span(circle->values).first(3), IsAt(20, 0, 0));
  EXPECT_DOUBLE_EQ(circle->values[3], InPartUnits(5));
  EXPECT_FALSE(circle->isShown);  // its set is hidden
  EXPECT_EQ(RecordNamed<ELLIPSE>(wires, "Half ellipse")->layer, 12);
  EXPECT_THAT(RecordNamed<POINT>(wires, "Point 2")->coordinates, IsAt(10, 10, 5));
  // Sets leave no groups behind unless --groups is given.
  EXPECT_THAT(wires.All<GROUP>(), IsEmpty());
}

TEST_P(SavedExample, MakesGroupsOfSetsWhenAsked) {
  Save("--groups");
  const SavedPart wires = Open("Wires");
  constexpr uint32_t kGroupsOfMember = 0xA8010601;
  EXPECT_EQ(wires.Listed(PartList::kLines).size(), 5u);  // the line of two sets is there once
  // Both groups lead to the same record instead of to copies of it, so the links of the line name
  // the two.
  EXPECT_THAT(LabelsOf(LinksOf(*RecordNamed<WireFrame::Line>(wires, "Line"), kGroupsOfMember)),
              ElementsAre("Outer", "Other"));
  EXPECT_EQ(wires.ForeignFindings(), "");
}

TEST_P(SavedExample, KeepsWorkGeometry) {
  const SavedPart datums = Open("Datums");
  EXPECT_EQ(datums.Listed(PartList::kDatumPlanes).size(), 2u);
  EXPECT_EQ(datums.Listed(PartList::kDatumAxes).size(), 1u);
  EXPECT_THAT(RecordNamed<POINT>(datums, "Origin")->coordinates, IsAt(5, 5, 0));
}

TEST_P(SavedExample, KeepsTheVolumesOfMeshes) {
  const SavedPart meshes = Open("Meshes");
  std::vector<double> cubicMillimetres;
  // 1e9 turns cubic metres into cubic millimetres, for inch parts as well. The sign counts: a mesh
  // turned inside out would give a negative volume.
  for (const auto& mesh : MeshesOf(meshes)) cubicMillimetres.push_back(1e9 * SignedVolume(*mesh));
  EXPECT_THAT(cubicMillimetres, ElementsAre(DoubleNear(1000, 0.001), DoubleNear(8000, 0.008)));
  for (const auto& mesh : meshes.All<FACET_topology>()) EXPECT_EQ(mesh->layer, 256);
}

// One line for each record that can be seen, sorted.
std::vector<std::string> AppearanceOf(const SavedPart& part) {
  std::vector<std::string> lines;
  for (const auto& record : part.All<RM_displayable_entity>()) {
    // The back ends differ in the parts that declare a group, and in whether a point takes the
    // colour of its part.
    if (DynamicCast<GROUP>(record)) continue;
    // Points all get 0 here, so that their colour never makes a difference.
    const int colour = DynamicCast<POINT>(record) ? 0 : record->color;
    lines.push_back(std::string(record->GetClassName()) + " '" + NameOf(*record) + "', colour " +
                    std::to_string(colour) + ", layer " + std::to_string(record->layer) +
                    (record->isShown ? "" : ", hidden"));
  }
  // The back ends may write the same records in another order, which isn't a difference in
  // content.
  std::ranges::sort(lines);
  return lines;
}

TEST_F(SaveModel, GivesTheSameContentThroughBothBackEnds) {
  for (const std::string options : {"--format 45", "--format 60", "--inch --groups"}) {
    ASSERT_EQ(Run(options).status, 0);
    std::map<std::string, std::vector<std::string>> usual;
    for (const std::string& name : FileNames()) {
      usual[name] = AppearanceOf(SavedPart(folder / name));
      // Otherwise a file that the second run fails to write would still be there from the first
      // and be compared with itself.
      std::filesystem::remove(folder / name);
    }
    ASSERT_EQ(Run(options + " --legacy").status, 0);
    for (const auto& [name, lines] : usual) {
      EXPECT_THAT(AppearanceOf(SavedPart(folder / name)), ContainerEq(lines))
          << options << ": " << name;
    }
  }
}

// --- What the command line names ---

TEST_F(SaveModel, SavesABodyFromAPartOfNx) {
  // The block comes from sample data that needn't be on every machine.
  if (!SavedBody::ArePresent()) GTEST_SKIP();
  const std::string body = Given("block.x_b", kBlock.Data());
  for (const std::string format : {"45", "60"}) {
    // The part takes its name from the file given, so block.x_b becomes block.prt.
    ASSERT_EQ(Run("--format " + format + " " + body).status, 0);
    const SavedPart block = Open("block");
    EXPECT_EQ(block.All<Solid::Face>().size(), 6u);
    EXPECT_NEAR(SolidVolume(block), 196644.768, 0.001);
    EXPECT_EQ(block.ForeignFindings(), "");
  }
}

TEST_F(SaveModel, PutsJtDataIntoThePartAsTheyAre) {
  // Not a valid JT file, which shows that the program passes the bytes on without reading them.
  const std::string jt = "Version 9.5 JT, and what else a JT file holds";
  ASSERT_EQ(Run("--jt " + Given("cube.jt", jt)).status, 0);
  const std::vector<std::byte> file = FileBytes(folder / "Meshes.prt");
  // Finds the bytes just when they stand in the part in one piece and uncompressed; otherwise the
  // range is empty.
  EXPECT_FALSE(std::ranges::search(file, std::as_bytes(std::span(jt))).empty());
  // The two meshes of the example and one more for the JT data.
  EXPECT_EQ(Open("Meshes").Listed(PartList::kFacetBodies).size(), 3u);
}

TEST_F(SaveModel, IsNotStoppedByABrokenLinkInTheFolder) {
  // The link bears the name of a part but leads to nothing, so asking for its target fails. A
  // program that looks through the folder has to get past it.
  std::filesystem::create_symlink("nowhere", folder / "broken.prt");
  const CommandResult result = Run(Given("box.x_b", SketchedBox()));
  EXPECT_EQ(result.status, 0) << result.output;
}

// As from a variable of the shell that isn't set.
TEST_F(SaveModel, TakesNoBodyForTheOutputWhenThatIsEmpty) {
  // The empty argument still counts as the output. If it were dropped, the body would move up into
  // its place and be written over. The status is that of a finished process, from which
  // WEXITSTATUS takes the exit code.
  EXPECT_EQ(WEXITSTATUS(RunCommand(SAVE_MODEL " '' " + folder / "box.x_b").status), 2);
  EXPECT_THAT(FileNames(), IsEmpty());
}

TEST_F(SaveModel, NamesWhatItCannotSaveAndEndsWithOne) {
  const std::vector<std::byte> box = SketchedBox();
  // With data of version 18, which format 45 needs. The plain SketchedBox lacks them, as the
  // second case shows.
  const std::string good = Given("good.x_b", SketchedBox(ZEK::TransmitVersion::k18));
  const struct {
    std::string arguments, message;
  } cases[] = {
      {good + " " + Given("cut.x_b", std::span(box).first(box.size() / 2)),
       "cut: not written to cut.prt: the transmit data are damaged"},
      {good + " --format 45 " + Given("new.x_b", box), "new: no transmit data of version 18"},
      {good + " --legacy " + Given("cut.x_b", std::span(box).first(box.size() / 2)),
       "cut: not written to cut.prt: the transmit data are damaged"},
      {good + " --legacy --colours absent.cdf", "absent.cdf"},
      {good + " --colours absent.cdf",
       "absent.cdf: not written to good.prt: the file can't be read"},
  };
  for (const auto& [arguments, message] : cases) {
    // A file left by the case before would otherwise pass for the one that this run should write.
    std::filesystem::remove(folder / "good.prt");
    const CommandResult result = Run(arguments);
    EXPECT_EQ(WEXITSTATUS(result.status), 1) << arguments;
    EXPECT_THAT(result.output, HasSubstr(message));
    // A run that lost something must not end like a successful one.
    EXPECT_THAT(result.output, testing::Not(HasSubstr("Saved in")));
    // One bad input doesn't keep the others from being saved, even when the missing colour table
    // was meant for this very part.
    EXPECT_NEAR(SolidVolume(Open("good")), 6000, 1e-6) << "the rest is saved";
  }
}

TEST_F(SaveModel, HelpsWhenAskedAndComplainsOnce) {
  const CommandResult help = RunCommand(SAVE_MODEL " --help");
  EXPECT_EQ(WEXITSTATUS(help.status), 0);
  EXPECT_THAT(help.output, HasSubstr("--format"));

  // A folder in the place of the output can't be opened for writing, whatever rights the user has.
  std::filesystem::create_directory(folder / "taken.prt");
  // Adds the error output, where the complaint may appear, to what is captured.
  const std::string output = RunCommand(SAVE_MODEL " " + folder / "taken.prt" + " 2>&1").output;
  EXPECT_THAT(output, HasSubstr("Cannot write"));
  // The first and last places are the same, so the message occurs once. Without the check before,
  // a missing message would pass as well, as both searches would give npos.
  EXPECT_EQ(output.find("Cannot write"), output.rfind("Cannot write"));
}

}  // namespace
}  // namespace Dtk_Ugw

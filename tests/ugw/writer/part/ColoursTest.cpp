// The palettes that parts start with, and those from colour definition files.
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <fstream>
#include <random>

#include "tests/ugw/writer/AddSamples.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/solid/SolidRecords.h"
#include "ugw/writer/part/ColourDefinitionFile.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::ElementsAre;

struct Entry {
  std::string name;
  std::array<long, 3> rgb;  // from 0 to 255

  bool operator==(const Entry&) const = default;
  friend void PrintTo(const Entry& entry, std::ostream* out) {
    *out << entry.name << ' ' << testing::PrintToString(entry.rgb);
  }
};

std::vector<Entry> PaletteOf(const COLOR_table& table) {
  std::vector<Entry> palette;
  for (const auto& item : table.FindValue<RM_complex_record_area>(0x130AC6)->value) {
    const auto& fractions = item.GetObject()->doubles;
    const auto byte = [&](size_t i) { return std::lround(255 * fractions[i]); };
    palette.push_back({item.GetObject()->strings3[0].text, {byte(0), byte(1), byte(2)}});
  }
  return palette;
}

std::vector<int32_t> NumbersOf(const COLOR_table& table) {
  const auto& numbers = table.FindValue<RM_int_record_area>(0x10040)->value;
  return {numbers.begin(), numbers.end()};
}

// In whole numbers, so that there is no doubt about ties.
size_t Nearest(const std::vector<Entry>& palette, const Dtk_RGB& colour) {
  const auto distance = [&](const Entry& entry) {
    const long r = entry.rgb[0] - colour.red, g = entry.rgb[1] - colour.green,
               b = entry.rgb[2] - colour.blue;
    return r * r + g * g + b * b;
  };
  return std::ranges::min_element(palette.begin() + 1, palette.end(), {}, distance) -
         palette.begin();
}

TEST(Palettes, TheNearestColour) {
  for (const int format : {45, 60}) {
    TestPart part(format);
    COLOR_table& table = *part->colors;
    const std::vector<Entry> palette = PaletteOf(table);
    ASSERT_EQ(palette.size(), 217u);
    std::mt19937 random(format);
    const auto component = [&] { return static_cast<int32_t>(random() % 256); };
    for (int i = 0; i < 1000; ++i) {
      const Dtk_RGB colour = {component(), component(), component()};
      ASSERT_EQ(table.FindNearestColor(colour), Nearest(palette, colour))
          << format << ": " << colour.red << ' ' << colour.green << ' ' << colour.blue;
    }
    EXPECT_EQ(table.FindNearestColor({204, 204, 204}), 44);
    EXPECT_EQ(table.FindNearestColor({0, 0, 0}), 216);
    EXPECT_EQ(table.FindNearestColor({255, 255, 255}), 1);  // not the background
  }
}

// Long enough to count.
std::string Line(std::string text, const char* end = "\n") {
  if (text.size() < 40) text.resize(40, ' ');
  return text + end;
}

std::string Repeated(const std::string& line, size_t count) {
  std::string text;
  while (count-- > 0) text += line;
  return text;
}

int Read(TestPart& part, const std::string& text) {
  const std::string path = part.Folder() / "colours.cdf";
  std::ofstream(path, std::ios::binary) << text;
  return ReadColorDefinitionFile(*part, path);
}

TEST(ColourDefinitionFile, GivesThePaletteOfTheFile) {
  for (const auto& [format, end] : {std::pair(45, "\n"), {45, "\r\n"}, {60, "\n"}, {60, "\r\n"}}) {
    SCOPED_TRACE(testing::PrintToString(std::pair(format, end)));
    TestPart part(format);
    std::vector<Entry> expected = PaletteOf(*part->colors);
    const std::string text = std::string("Title: 33 bytes make one heading.") + end +
                             "Back               0.0 0.0 0.0   3" + end +  // 34
                             end + Line("  Light   Grey 0.8 .8 0,8 5", end) +
                             Line("Gr\xFCn -1 0 1 0.5", end) +  // not UTF-8
                             Line("Blé 0 0 1 -1", "");
    ASSERT_EQ(Read(part, text), 0);
    expected[0] = {"Back", {0, 0, 0}};
    expected[1] = {"Light Grey", {204, 204, 204}};
    expected[2] = {"Grün -1", {0, 255, 127}};
    expected[3] = {"Blé", {0, 0, 255}};

    const SavedPart saved = part.Save();
    const auto table = saved.All<COLOR_table>().at(0);
    EXPECT_EQ(PaletteOf(*table), expected);
    EXPECT_THAT(NumbersOf(*table), ElementsAre(1, 1, 1, 0, 1, 1));
    EXPECT_EQ(table->GetColor(2)->color, (Dtk_RGB{0, 255, 127}));
    EXPECT_EQ(table->GetColor(2)->name, "Grün -1");
  }
}

TEST(ColourDefinitionFile, ARefusedFileChangesNothing) {
  TestPart part;
  const std::vector<Entry> palette = PaletteOf(*part->colors);
  const std::vector<int32_t> numbers = NumbersOf(*part->colors);
  const std::string good = Line("Good 0.1 0.2 0.3 4");
  for (const std::string& bad : {
           Line("0.1 0.2 0.3 4"),
           Line("Nothing but words"),
           Line(""),
           Line("Two 0.1 0.2"),
           Line("Tabs\t0.1\t0.2\t0.3"),
           Line("Word 0.1 green 0.3"),
           Line("Bytes 255 0 0"),
           Line("Negative 0.1 -0.2 0.3"),
           Line("Endless 0.1 0.2 1e999"),
           Line("Number 0.1 0.2 0.3 -5"),
           Line("Number 0.1 0.2 0.3 32767"),
           Line("Number 0.1 0.2 0.3 2000000000"),
           Line("Number 0.1 0.2 0.3 4294967297"),
           Line("Number 0.1 0.2 0.3 99999999999999999999999"),
           Line(std::string(5000, 'x') + " 0.1 0.2 0.3"),
           std::string(100, '\0'),
           Repeated(good, 217),
       }) {
    SCOPED_TRACE(bad.substr(0, 50));
    EXPECT_EQ(Read(part, good + bad), dtkErrorCorruptedFile);
  }
  EXPECT_EQ(ReadColorDefinitionFile(*part, part.Folder() / "missing.cdf"), dtkErrorFileNotExist);
  EXPECT_EQ(ReadColorDefinitionFile(*part, part.Folder().Path().string()), dtkErrorFileNotExist);
  EXPECT_EQ(PaletteOf(*part->colors), palette);
  EXPECT_EQ(NumbersOf(*part->colors), numbers);

  // Just within the limits.
  EXPECT_EQ(Read(part, Repeated(good, 216) + Line("Last 1 1 0 32766")), 0);
  EXPECT_EQ(PaletteOf(*part->colors).back(), (Entry{"Last", {255, 255, 0}}));
  EXPECT_EQ(NumbersOf(*part->colors).at(32766), 216);
}

TEST(ColourDefinitionFile, ALineBeyondThePaletteChangesNothing) {
  TestPart part;
  part->colors->FindValue<RM_complex_record_area>(0x130AC6)->value.resize(1);
  EXPECT_EQ(Read(part, Line("Back 0 0 0 1") + Line("Beyond 1 0 0 2")), 0);
  EXPECT_THAT(PaletteOf(*part->colors), ElementsAre(Entry{"Back", {0, 0, 0}}));
  EXPECT_THAT(NumbersOf(*part->colors), ElementsAre(1, 0));
}

TEST(ColourDefinitionFile, LaterRecordsGetTheNewIndex) {
  TestPart part;
  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->SetColor({255, 0, 0});
  EXPECT_EQ(part->colors->FindNearestColor(info->GetColor()), Stored::kRed);
  ASSERT_EQ(Read(part, Line("Back 1 0 0") + Line("White 1 1 1") + Line("Red 1 0 0")), 0);
  Sample::AddSolid(*part, info);
  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.All<Solid::Body>().at(0)->color, 2);
}

}  // namespace
}  // namespace Dtk_Ugw

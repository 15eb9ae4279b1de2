/*
 * Opens the part that MakeSeedPart builds, for formats 45 and 60, and checks it in two states: in
 * memory just after opening, through OpenedPart, and after a save to a temporary folder and a read
 * back, through SavedPart. The tests look records up by list, class and record code and compare
 * them with fixed tables. The clock is fixed meanwhile, because a comparison byte for byte needs
 * equal times. A second fixture sets a format 45 seed beside a part file from NX and is skipped
 * where there is no such file.
 */
#include "ugw/writer/seed/SeedPart.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/writer/StoredValues.h"
#include "ugw/file/BlocClasses.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/registry/UnreadBloc.h"
#include "ugw/om/solid/SolidRecords.h"
#include "ugw/om/view/Camera.h"
#include "ugw/om/view/Views.h"

namespace Dtk_Ugw {
namespace {

using namespace Stored;
using namespace UGS;
using testing::ElementsAre;
using testing::IsEmpty;
using Bytes = std::vector<std::byte>;
using Names = std::vector<std::string>;

// Record codes for FindValue. One code can serve several classes: kIntegers finds the integers of
// the colour table as well as those of the application parameters.
constexpr int32_t kIntegers = 0x10040, kLinks = 0x40010581;

// Without "UGS::".
template <class Objects>
Names ClassesOf(const Objects& objects) {
  // The order of the objects is kept, so comparing two results checks order as well as classes.
  // UGS::OM::RootObject gives OM::RootObject; a name shorter than the five dropped characters
  // would make substr throw.
  Names names;
  for (const auto& object : objects) names.emplace_back(object->GetClassName().substr(5));
  return names;
}

// A part as it is opened, before anything is added.
struct OpenedPart : File {
  // An empty seed stands for a freshly made one. Other bytes are opened as they are, which lets a
  // saved part go round again.
  OpenedPart(int format, bool isMetric, const std::string& path = "", const Bytes& seed = {})
      : File("part", path, {format, "identity", isMetric, {}}) {
    // EXPECT and not ASSERT, because a constructor cannot return the way a fatal assertion does.
    EXPECT_EQ(OpenFromSeed(seed.empty() ? MakeSeedPart(format, isMetric) : seed), 0);
  }

  // The reference points into the open part and must not outlive it.
  const RM_part& Records() const {
    return *GetBloc<StandardBloc>(BlocType::kRM)->GetPartObject<RM_part>();
  }
};

class SeedPart : public testing::TestWithParam<int> {
 protected:
  // Two saves can be equal byte for byte only if they see the same time. Clock::Fix is static, so
  // TearDown has to undo it for the tests that follow.
  void SetUp() override { Clock::Fix(1'000'000'000); }
  void TearDown() override { Clock::Fix({}); }

  int format() const { return GetParam(); }
  // Both arguments must deduce to one type, so braced lists need an explicit T. Taking them by
  // value lets literals of different lengths decay to const char*.
  template <class T>
  T ByFormat(T in45, T in60) const {
    return format() == 45 ? in45 : in60;
  }

  // The temporary part is gone before the file is read back. The path stays the same, so a second
  // save in one test replaces the first file.
  SavedPart Saved(bool isMetric = true) {
    EXPECT_EQ(OpenedPart(format(), isMetric, Path()).Save(), 0);
    return SavedPart(Path());
  }
  std::string Path() const { return m_folder / "part.prt"; }

  TemporaryFolder m_folder;
};
INSTANTIATE_TEST_SUITE_P(Formats, SeedPart, testing::Values(45, 60));

TEST_P(SeedPart, ComesOutTheSameHoweverOftenItIsReadAndSaved) {
  for (const bool isMetric : {true, false}) {
    EXPECT_EQ(Saved(isMetric).GetFile().GetHeader().isMetric, isMetric);
    // Taken before the second save, which writes to the same path. The part stream in these bytes
    // becomes the seed of the second part, so whatever opening or saving changes, adds or reorders
    // shows up as a difference.
    const Bytes first = FileBytes(Path());
    ASSERT_EQ(OpenedPart(format(), isMetric, Path(), ReadPartStreams(first).part).Save(), 0);
    EXPECT_TRUE(FileBytes(Path()) == first);
  }
}

TEST_P(SeedPart, AnotherReaderTakesEveryRecord) { EXPECT_EQ(Saved().ForeignFindings(), ""); }

// A record that no other one names is lost when the part is opened and saved.
TEST_P(SeedPart, LosesNothingOnTheWay) {
  // The seed is read straight from its bytes, without a save, and serves as the list of what has
  // to arrive. Comparing the classes in order also catches records that changed places.
  File seed("seed", "", {});
  ASSERT_EQ(seed.ReadFromBuffer(MakeSeedPart(format(), true), {}, {}), 0);
  const SavedPart saved = Saved();
  for (const BlocType type : {BlocType::kRM, BlocType::kCM, BlocType::kESS, BlocType::kOCC}) {
    EXPECT_EQ(ClassesOf(saved.Block(type).GetObjects()),
              ClassesOf(seed.GetBloc<StandardBloc>(type)->GetObjects()));
  }
}

TEST_P(SeedPart, BlocksAndTags) {
  const SavedPart saved = Saved();
  // Pairs of block number and type in file order. The order counts: block 6 comes before block 5.
  std::vector<std::pair<uint32_t, int>> contents;
  for (const auto& block : saved.GetFile().GetBlocs()) {
    contents.emplace_back(block->UGID(), static_cast<int>(block->Type()));
    // Blocks of another kind have no root or part object to check here, but are still counted in
    // the contents.
    if (const auto* records = dynamic_cast<const StandardBloc*>(block.get())) {
      EXPECT_EQ(records->GetRootObject().tag, 1);
      EXPECT_EQ(records->GetPartObject<OM::StorableObject>()->GetTag(), 3);
    }
  }
  EXPECT_EQ(contents, (decltype(contents){{1, 1}, {3, 3}, {4, 4}, {6, 6}, {5, 5}}));

  EXPECT_THAT(ClassesOf(saved.Block(BlocType::kOCC).GetObjects()),
              ElementsAre("OM::RootObject", "OCC_part"));
  // With a nextID of at most 13, the number 13 is still free when the first feature is added.
  EXPECT_LE(saved.Block(BlocType::kCM).GetRootObject().nextID, 13);  // that of the first feature
  EXPECT_THAT(saved.Features().features, IsEmpty());
  EXPECT_EQ(saved.Features().featureRecord.GetTarget()->kind.text, "DELETE");
  EXPECT_EQ(saved.Features().featureRecord.GetTarget()->featureIndex, -77);
}

TEST_P(SeedPart, Expressions) {
  const SavedPart saved = Saved();
  const auto& objects = saved.Block(BlocType::kESS).GetObjects();
  ASSERT_EQ(ClassesOf(objects),
            ByFormat<Names>(
                {"OM::RootObject", "ESS_part", "OM::OldHashSet", "OM::OldHashSet", "OM::HashSet"},
                {"OM::RootObject", "ESS_part", "OM::OldHashSet", "OM::HashSet",
                 "ExpKf::ExpGroupManager", "ExpKf::ExpGroup"}));
  if (format() == 45) return;
  // The group is carried as bytes, and with them the number of its manager.
  const auto& group = dynamic_cast<const UnreadBloc<OM::VersionedObject>&>(*objects[5]);
  EXPECT_EQ(ByteCursor(group.remainder, group.remainder.size() - 6).Get<int32_t>(), 4);
}

TEST_P(SeedPart, HasWhatTheWriterLooksUp) {
  const OpenedPart part(format(), true);
  const RM_part& records = part.Records();
  // The number of a list, how many records it has, and the class and name of the first one. The
  // counts are exact, so a record added to one of these lists needs a change here.
  const struct {
    int32_t list;
    size_t count;
    std::string firstClass, firstName;
  } lists[] = {
      {11, 1, "ES_part_attribute", ""},
      {12, 1, "LAYER_category", "ALL"},
      {27, 1, "UGFONT_table", ""},
      {28, 1, "COLOR_table", ""},
      {53, ByFormat(14u, 7u), "ACOM_parameter", ""},
      {55, 8, "MATRIX", ""},
      {59, 8, "Display::Camera", ByFormat("TOP", "Top")},
      {60, 8, "VIEW_base", ByFormat("TOP", "Top")},
      {61, 7, "LAYOUT_canned", "L1"},
      {64, 1, ByFormat("ASSY_reference_design", "Assy::ReferenceSet"), "Empty"},
      {182, 14, "LIGHT_source", "Standard Eye"},
  };
  for (const auto& [list, count, firstClass, firstName] : lists) {
    SCOPED_TRACE(list);
    // Has to stop on a wrong count, since an empty list has no element 0 to read below.
    ASSERT_EQ(records.GetPartTabList(list).size(), count);
    EXPECT_EQ(ClassesOf(records.GetPartTabList(list))[0], firstClass);
    EXPECT_EQ(NameOf(*records.GetFirstInPartTab(list)), firstName);
  }
  // Looked up by class and then sought in its list: finding it alone would not show that it is
  // filed under 53.
  const auto control = records.FindInPartTabByClass("UGS::DWG_control_parameter");
  EXPECT_THAT(records.GetPartTabList(53), testing::Contains(control));
  // In format 45 these parameters share list 53; format 60 files them under 1606 and 651.
  EXPECT_THAT(records.GetPartTabList(ByFormat(53, 1606)),
              testing::Contains(records.Find<Solid::Parameter>()));
  EXPECT_THAT(records.GetPartTabList(ByFormat(53, 651)),
              testing::Contains(records.Find<LAYER_parameter>()));
  EXPECT_EQ(records.FindInPartTabByClass("UGS::MNT_navigation_data"), nullptr);

  EXPECT_EQ(control->FindValue<RM_link_record_area>(kLinks)->value.size(), 2u);
  // Two axes of three values each. Their cross product gives the third, here (0, 0, 1).
  EXPECT_THAT(OrientationOf(*records.GetFirstInPartTab(64))->axes, ElementsAre(1, 0, 0, 0, 1, 0));
}

TEST_P(SeedPart, Fonts) {
  const OpenedPart part(format(), true);
  const auto table = part.Records().Find<UGFONT_table>();
  Names fonts;
  for (const auto& entry : table->entries) fonts.push_back(entry.GetObject()->name.text);
  // This font is optional: without the area FindValue gives null and nothing is added. Its name
  // comes after those of the entries.
  if (const auto area = table->FindValue<RM_one_complex_record_area>(FTE::kRecordCode)) {
    fonts.push_back(area->value.GetObject()->strings3[0].text);
  }
  EXPECT_EQ(fonts, ByFormat<Names>({"blockfont"}, {"Arial", "blockfont", "NX ANSI Symbols"}));
}

TEST_P(SeedPart, Palette) {
  const OpenedPart part(format(), true);
  const auto table = part.Records().Find<COLOR_table>();
  const auto& palette = table->FindValue<RM_complex_record_area>(0x130AC6)->value;
  // In format 45 these are the 6 * 6 * 6 colours of the cube checked below and entry 0 before
  // them.
  ASSERT_EQ(palette.size(), 217u);
  EXPECT_EQ(table->FindValue<RM_int_record_area>(kIntegers)->value.size(), ByFormat(30u, 60u));
  const auto nameOfNearest = [&](const Dtk_RGB& color) {
    return palette[table->FindNearestColor(color)].GetObject()->strings3[0].text;
  };
  EXPECT_EQ(nameOfNearest({255, 0, 0}), "Red");
  EXPECT_EQ(nameOfNearest({0, 0, 255}), "Blue");
  EXPECT_EQ(nameOfNearest({0, 0, 0}), "Black");
  EXPECT_EQ(nameOfNearest({255, 153, 0}), ByFormat("Orange Orange Yellow", "Orange"));
  for (int i = 0; i < 216 && format() == 45; ++i) {  // a cube of fifths
    // Green changes slowest, then red, then blue, each from full down to none. For i = 40, green
    // is 5 - 1 = 4, red 5 - 6 % 6 = 5 and blue 5 - 4 = 1, so (255, 204, 51) must be entry 41.
    // White is entry 1 and black entry 216.
    const int green = 5 - i / 36, red = 5 - i / 6 % 6, blue = 5 - i % 6;
    EXPECT_EQ(table->FindNearestColor({51 * red, 51 * green, 51 * blue}), i + 1);
  }
}

TEST_P(SeedPart, EachCameraLooksAtTheOriginAlongItsView) {
  const SavedPart saved = Saved();
  const auto cameras = saved.All<Display::Camera>();
  ASSERT_EQ(cameras.size(), 8u);
  for (const auto& camera : cameras) {
    SCOPED_TRACE(NameOf(*camera));
    const auto view = camera->view.GetTarget();
    EXPECT_EQ(NameOf(*view), NameOf(*camera));
    // Camera and view lead to each other: the camera links its view, and what the view shows links
    // the same camera again.
    EXPECT_EQ(DynamicCast<VIEW_canned>(view->shown.GetObject())->camera.Target(), camera);
    const auto& a = OrientationOf(*view)->axes;
    // Two unit vectors at right angles, which makes their cross product below a unit vector too.
    EXPECT_NEAR(std::hypot(a[0], a[1], a[2]), 1, 1e-14);
    EXPECT_NEAR(std::hypot(a[3], a[4], a[5]), 1, 1e-14);
    EXPECT_NEAR(a[0] * a[3] + a[1] * a[4] + a[2] * a[5], 0, 1e-14);
    // The eye stands on the normal of the view, 0.1 beyond the front clipping distance. With the
    // axes (1, 0, 0) and (0, 1, 0) it is at (0, 0, distance). The tolerance is wider than above
    // because rounding errors grow with the distance.
    const double distance = camera->frontZclip + 0.1;
    const auto& eye = camera->eye.GetTarget()->coordinates;
    EXPECT_NEAR(eye[0], distance * (a[1] * a[5] - a[2] * a[4]), 1e-9);
    EXPECT_NEAR(eye[1], distance * (a[2] * a[3] - a[0] * a[5]), 1e-9);
    EXPECT_NEAR(eye[2], distance * (a[0] * a[4] - a[1] * a[3]), 1e-9);
    EXPECT_THAT(camera->target.GetTarget()->coordinates, ElementsAre(0, 0, 0));
  }
}

TEST_P(SeedPart, Units) {
  // 3.175 is 0.125 * 25.4, the same length in millimetres and inches. The facet tolerances agree
  // only roughly: 0.0079 inches are about 0.2007 mm. Format 45 has a tolerance of 0 in both units.
  const struct {
    bool isMetric;
    int32_t unit;
    double fourthValue, facetTolerance;
  } cases[] = {{true, 1, 3.175, 0.2}, {false, 2, 0.125, 0.0079}};
  for (const auto& c : cases) {
    const OpenedPart part(format(), c.isMetric);
    const auto application = part.Records().Find<ACOM_parameter>();
    const auto& numbers = application->FindValue<RM_int_record_area>(kIntegers)->value;
    const auto& values = application->FindValue<RM_double_record_area>(kPointsArea)->value;
    ASSERT_EQ(numbers.size(), 90u);
    ASSERT_EQ(values.size(), 42u);
    EXPECT_EQ(numbers[49], c.unit);
    EXPECT_EQ(values[3], c.fourthValue);
    EXPECT_EQ(part.Records().Find<Solid::Parameter>()->facetDistanceTolerance,
              ByFormat(0.0, c.facetTolerance));
  }
}

TEST_P(SeedPart, LeavesNoObjectAlive) {
  // Holds a further reference to the records of both parts, beyond the life of the parts. A cycle
  // of owning links would keep a count above one.
  std::vector<ShaPtr<OM::StorableObject>> objects;
  for (const bool isSaved : {false, true}) {
    // Goes out of scope with each pass, so both parts are gone before the counts are looked at.
    OpenedPart part(format(), true);
    for (int32_t list = 0; list < 256; ++list) {
      const RM_part::List& records = part.Records().GetPartTabList(list);
      objects.insert(objects.end(), records.begin(), records.end());
    }
    // Builds the stream without writing a file. FinalizeForSave comes first and has to succeed.
    if (isSaved && part.FinalizeForSave() == 0) part.GetPartStream();
  }
  // Keeps the test from passing on next to nothing. A record standing in two of the lists would be
  // gathered twice and fail below.
  EXPECT_GT(objects.size(), 150u);
  for (const auto& object : objects) ASSERT_EQ(object->ReferenceCount(), 1u);  // ours
}

// ---- Beside a part that NX saved in format 45

class SeedPartBesideNx : public testing::Test {
 protected:
  // A skip in SetUp keeps the test bodies from running, so they can rely on both files being
  // there.
  void SetUp() override {
    const auto files = RealPartFiles("part-45-block");
    if (files.empty()) GTEST_SKIP() << "no part of NX";
    m_real.OpenFromFile(files[0].string());  // some of its records are of unknown kinds
    ASSERT_EQ(m_seed.ReadFromBuffer(MakeSeedPart(45, false), {}, {}), 0);
  }

  static const StandardBloc& RecordsOf(const File& file) {
    return *file.GetBloc<StandardBloc>(BlocType::kRM);
  }

  // Without its links, and without the saves that it has seen.
  Bytes ValuesOf(OM::StorableObject& record) {
    if (auto* versioned = dynamic_cast<OM::VersionedObject*>(&record)) {
      versioned->versionMin = versioned->versionMax = 0;
    }
    WFlux f(45, &m_elsewhere);
    f(record);
    return f.TakeBytes();
  }

  File m_real{"real", "", {}}, m_seed{"seed", "", {}};
  // Refers to m_seed and so has to be declared after it.
  RMStandard m_elsewhere{m_seed, 1, BlocType::kRM};
};

TEST_F(SeedPartBesideNx, ListsBeginWithTheSameClasses) {
  const auto ours = RecordsOf(m_seed).GetPartObject<RM_part>();
  const auto theirs = RecordsOf(m_real).GetPartObject<RM_part>();
  std::vector<int32_t> onlyTheirs;
  for (int32_t list = 0; list < 256; ++list) {
    const auto first = ours->GetFirstInPartTab(list), real = theirs->GetFirstInPartTab(list);
    if (first) {
      // A list that is empty in the real part compares with an empty name and fails. The lengths
      // of the lists may differ.
      EXPECT_EQ(first->GetClassName(), real ? real->GetClassName() : "") << list;
    } else if (real) {
      onlyTheirs.push_back(list);
    }
  }
  // Its notes, its drawing and its body.
  EXPECT_THAT(onlyTheirs, ElementsAre(25, 42, 62, 70, 139, 183, 203, 215, 219));
}

TEST_F(SeedPartBesideNx, RecordsHaveTheSameValues) {
  const std::set<std::string_view> ofThisPartAlone = {
      // What was saved and what the part holds.
      "UGS::OM::RootObject", "UGS::RM_part", "UGS::ES_part_attribute", "UGS::MATRIX",
      "UGS::LAYOUT_base", "UGS::CSYSTEM", "UGS::LAYER_parameter", "UGS::Solid::Parameter",
      // The size of its picture.
      "UGS::POINT", "UGS::Display::Camera", "UGS::VIEW_base", "UGS::LAYOUT_view_cache",
      "UGS::LIGHT_source", "UGS::MDL_BND_parameter",
      // Leftovers, and the colour of the background cut to seven digits.
      "UGS::OM::OldHashSet", "UGS::ACOM_parameter", "UGS::LAYER_category", "UGS::COLOR_table"};
  // A set is enough: several equal records of the seed may match one real record, and real records
  // without a counterpart do not matter.
  std::set<Bytes> theirs;
  for (const auto& record : RecordsOf(m_real).GetObjects()) theirs.insert(ValuesOf(*record));
  int compared = 0;
  for (const auto& record : RecordsOf(m_seed).GetObjects()) {
    if (ofThisPartAlone.contains(record->GetClassName())) continue;
    EXPECT_TRUE(theirs.contains(ValuesOf(*record))) << record->GetClassName();
    ++compared;
  }
  EXPECT_GT(compared, 360);  // with 65 measures and their 278 units
}

}  // namespace
}  // namespace Dtk_Ugw

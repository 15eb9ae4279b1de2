/*
 * Saves part files in formats 45 and 60, opens them again and damages them, and compares what
 * comes back with what went in. The helpers fill a File with blocks, bodies and a link between
 * blocks. Save writes into a temporary folder, and the tests then look at the bytes through File
 * itself or through ReadPartStreams, which shares no code with it. The clock stands still during
 * the tests of the fixture, so that equal content gives equal bytes. The remaining tests cover
 * files of NX, block numbers and the external references of format 60.
 */
#include "ugw/file/File.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sources/util/BaseTypes/Clock.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "ugw/file/BlocClasses.h"
#include "ugw/file/ExtRefStream.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/VideBloc.h"
#include "ugw/om/base/RecordAreas.h"
#include "ugw/om/base/SmallBases.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/solid/SolidRecords.h"

namespace Dtk_Ugw {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using Bytes = std::vector<std::byte>;

Header HeaderOf(int format) { return {.format = format, .identity = "a.1", .date = {}}; }

void AddBody(File& file, size_t size) {
  auto bloc = std::make_unique<ParasolidBloc>(file, file.NextBlocID(), BlocType::kParasolid);
  bloc->transmitData.assign(size, std::byte{'B'});
  file.AddBloc(std::move(bloc));
}

// The blocks of a new part, each with one record.
void AddBlocs(File& file) {
  for (const BlocType type : {BlocType::kRM, BlocType::kCM, BlocType::kESS, BlocType::kOCC}) {
    // These blocks get their type's number as ID, that is 1, 3, 4 and 6. Tests below count on
    // these IDs and on their order.
    auto bloc = NewStandardBloc(file, static_cast<uint32_t>(type), type);
    bloc->GetRootObject().partObject = MakeShared<UGS::ES_part_attribute>();
    file.AddBloc(std::move(bloc));
  }
  file.AddBloc(std::make_unique<VideBloc>(file));
}

ShaPtr<UGS::OM::StorableObject> PartRecord(const File& file) {
  return file.GetBloc<StandardBloc>(BlocType::kRM)->GetPartObject<UGS::OM::StorableObject>();
}

// A record that links one of another block.
struct Linking : UGS::OM::TaggedObject {
  StrongLink<UGS::OM::StorableObject> link;

  std::string_view GetClassName() const override { return "UGS::IM::SaveInstance"; }
  void Serialize(Flux& f) override { f(link); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(link); }
};

void LinkPartRecord(File& file) {
  auto& features = *file.GetBloc<StandardBloc>(BlocType::kCM);
  auto linking = MakeShared<Linking>();
  // The Tail1 names part.prt, the file itself, and its block R, so that the link leads to the part
  // record of the same file.
  linking->link =
      MakeShared<UGS::Tail2>(MakeShared<Tail1>(features, "part.prt", "RM", "R"), PartRecord(file));
  features.GetRootObject().partObject = std::move(linking);
}

std::vector<uint32_t> IDs(const File& file) {
  std::vector<uint32_t> ids;
  for (const auto& bloc : file.GetBlocs()) ids.push_back(bloc->UGID());
  return ids;
}

class FileTest : public testing::TestWithParam<int> {
 protected:
  // Saved bytes depend on the time. SeedsComeOutTheSame compares whole files and would fail with a
  // running clock.
  void SetUp() override { Clock::Fix(1'000'000'000); }
  void TearDown() override { Clock::Fix({}); }

  std::string Path() const { return m_folder / "part.prt"; }
  // Save takes only the folder from this path; the file name comes from the first argument. So
  // any.prt never appears, and the result lies at Path().
  File NewFile() const { return {"part", m_folder / "any.prt", HeaderOf(GetParam())}; }
  size_t CountFiles() const {
    return std::distance(std::filesystem::directory_iterator(m_folder.Path()), {});
  }

  TemporaryFolder m_folder;
};
INSTANTIATE_TEST_SUITE_P(Formats, FileTest, testing::Values(45, 60));

TEST_P(FileTest, ComesBackAsItWasSaved) {
  File file = NewFile();
  AddBlocs(file);
  AddBody(file, 100);
  AddBody(file, 5000);
  file.jtData.AddChunk(PartRecord(file), Bytes(70, std::byte{'J'}));
  LinkPartRecord(file);
  ASSERT_EQ(file.Save(), 0);
  const Bytes saved = FileBytes(Path());
  EXPECT_THAT(StructureFindings(saved), IsEmpty());

  File copy("copy", m_folder / "copy.prt", {});
  ASSERT_EQ(copy.OpenFromFile(Path()), 0);
  EXPECT_EQ(copy.format(), GetParam());
  EXPECT_EQ(copy.GetHeader().identity, "a.1");
  // The bodies got 8 and 9. The empty block 5 was added before them but comes last in the saved
  // file.
  EXPECT_THAT(IDs(copy), ElementsAre(1, 3, 4, 6, 8, 9, 5));
  const auto link = DynamicCast<UGS::Tail2>(copy.GetBloc<StandardBloc>(BlocType::kCM)->Object(2));
  ASSERT_TRUE(link && PartRecord(copy));
  // The link must lead to the record of the copy and not to an object of its own with equal
  // content.
  EXPECT_EQ(link->object, PartRecord(copy));
  const auto bodies = copy.GetParasolidBlocs();
  ASSERT_EQ(bodies.size(), 2u);
  // The first body comes back with a header of 243 bytes and a trailer of one, which AddBody never
  // set; the second has neither.
  EXPECT_EQ(bodies[0]->header.size(), 243u);
  EXPECT_EQ(bodies[0]->transmitData, Bytes(100, std::byte{'B'}));
  EXPECT_EQ(bodies[0]->trailer, Bytes(1, std::byte{'0'}));
  EXPECT_TRUE(bodies[1]->header.empty() && bodies[1]->trailer.empty());
  EXPECT_EQ(bodies[1]->transmitData.size(), 5000u);
  EXPECT_EQ(copy.jtData.chunks.at(0).bytes, file.jtData.chunks[0].bytes);
}

TEST_P(FileTest, ContentsAndPlaces) {
  File file = NewFile();
  AddBlocs(file);
  AddBody(file, 100);
  ASSERT_EQ(file.Save(), 0);
  const Bytes part = ReadPartStreams(FileBytes(Path())).part;
  // The table of blocks starts behind the header of 540 bytes.
  ByteCursor at(part, 540);
  const bool isOld = GetParam() == 45;
  EXPECT_EQ(at.Get<int32_t>(), isOld ? 1 : 2);
  EXPECT_EQ(at.Get<int32_t>(), 6);
  EXPECT_EQ(at.Get<int32_t>(), 9);
  const struct {
    int32_t id, type, lastNumber;
  } entries[] = {{1, 1, 0}, {3, 3, 0}, {4, 4, 0}, {6, 6, 0}, {8, 10, 34}, {5, 5, 8}};
  int64_t place = 0;
  for (const auto& entry : entries) {
    EXPECT_EQ(at.Get<int32_t>(), entry.id);
    EXPECT_EQ(at.Get<int32_t>(), entry.type);
    // Places take four bytes in format 45 and eight in format 60, so an entry has 16 or 20 bytes.
    place = isOld ? at.Get<int32_t>() : at.Get<int64_t>();
    if (entry.id == 1) {
      // Format 45 counts from the start of the header: 540, three numbers of 4 bytes, six entries
      // of 16 and 4 more bytes make 652. Format 60 counts from behind the header: 12 + 6 * 20 + 4
      // = 136.
      EXPECT_EQ(place, isOld ? 652 : 136);
    }
    EXPECT_EQ(at.Get<int32_t>(), entry.lastNumber);
  }
  // The last entry is the empty block, which takes up the final two bytes. Format 60 needs the 540
  // bytes of the header added to its place.
  EXPECT_EQ(place + (isOld ? 0 : 540) + 2, std::ssize(part));
}

TEST_P(FileTest, RecordsGetUnitsAndPreferences) {
  Header header = HeaderOf(GetParam());
  header.isMetric = false;
  File file("part", Path(), header);
  AddBlocs(file);
  const auto part = MakeShared<UGS::RM_part>();
  const auto application = MakeShared<UGS::ACOM_parameter>();
  const auto modelling = MakeShared<UGS::Solid::Parameter>();
  part->AddToPartTab(53, application);
  part->AddToPartTab(53, modelling);
  file.GetBloc<StandardBloc>(BlocType::kRM)->GetRootObject().partObject = part;
  file.preferences = {
      .distanceTolerance = 0.25, .angleTolerance = 2, .density = 7, .densityUnits = 1};
  ASSERT_EQ(file.Save(), 0);
  EXPECT_THAT(StructureFindings(FileBytes(Path())), IsEmpty());

  // The checks look at the objects in memory, since Save enters the values into the records
  // themselves before they are written.
  EXPECT_EQ(application->FindValue<UGS::RM_int_record_area>(65600)->value[49], 2);
  // Format 60 keeps the preferences in fields of the record. Format 45 keeps them in areas of
  // values, where the order counts: density, distance, angle.
  if (GetParam() == 60) {
    EXPECT_EQ(modelling->distanceTolerance, 0.25);
    EXPECT_EQ(modelling->angleTolerance, 2);
    EXPECT_EQ(modelling->density, 7);
    EXPECT_EQ(modelling->densityUnits, 1);
  } else {
    EXPECT_THAT(modelling->FindValue<UGS::RM_double_record_area>(0x0C040020)->value,
                ElementsAre(7, 0.25, 2));
    EXPECT_THAT(modelling->FindValue<UGS::RM_int_record_area>(65600)->value, ElementsAre(0, 1));
  }
}

// Opened from a seed, saved, and opened from that again.
TEST_P(FileTest, SeedsComeOutTheSame) {
  File first = NewFile();
  AddBlocs(first);
  ASSERT_EQ(first.Save(), 0);
  const Bytes saved = FileBytes(Path());

  const Bytes seed = ReadPartStreams(saved).part;
  File second("part", m_folder / "any.prt", {.format = GetParam(), .identity = "b.2", .date = {}});
  ASSERT_EQ(second.OpenFromSeed(seed), 0);
  EXPECT_EQ(second.GetHeader().identity, "b.2");
  ASSERT_EQ(second.Save(), 0);
  Bytes again = FileBytes(Path());
  // The other identity must show up in the file. This also proves that the equality below isn't
  // owed to a Save that wrote nothing.
  EXPECT_NE(again, saved);
  // With the identity of the first file, the way through the seed must leave no trace: the bytes
  // are those of the first save.
  File third = NewFile();
  ASSERT_EQ(third.OpenFromSeed(seed), 0);
  ASSERT_EQ(third.Save(), 0);
  EXPECT_EQ(FileBytes(Path()), saved);

  // A seed has to be in the format of the file that opens it; nothing is converted.
  File other("part", "", HeaderOf(GetParam() == 45 ? 60 : 45));
  EXPECT_EQ(other.OpenFromSeed(seed), dtkErrorCorruptedFile);
}

TEST_P(FileTest, FailedSavesLeaveTheOldFile) {
  struct Unbuilt : BlocContent {
    // Makes Save fail while the blocks are being built, in contrast to the write limits, which
    // make it fail on output.
    int Build(StandardBloc&) override { return dtkErrorAllocation; }
  };
  const int notWritten = GetParam() == 45 ? -1003 : -1002;
  File file = NewFile();
  AddBlocs(file);
  ASSERT_EQ(file.Save(), 0);
  const Bytes saved = FileBytes(Path());
  AddBody(file, 5000);

  // Limit 0 stops the very first write, 4000 one in the middle: with the body of 5000 bytes the
  // file is longer than that.
  for (const uint64_t limit : {0, 4000}) {
    Dtk_OutputFile::FailWritesAfter(limit);
    EXPECT_EQ(file.Save(), notWritten);
    // The limit is set for the class and not for one file, so it has to be lifted before the next
    // save.
    Dtk_OutputFile::FailWritesAfter({});
  }
  file.GetBloc<StandardBloc>(BlocType::kESS)->SetContent(std::make_unique<Unbuilt>());
  EXPECT_EQ(file.Save(), -34);
  EXPECT_EQ(FileBytes(Path()), saved);
  // Only the old file may be there; a failed save must not leave a half-written one beside it.
  EXPECT_EQ(CountFiles(), 1u);

  // The folder "no" doesn't exist, so the file can't even be created.
  File lost("part", m_folder / "no/any.prt", HeaderOf(GetParam()));
  AddBlocs(lost);
  EXPECT_EQ(lost.Save(), notWritten);
}

TEST_P(FileTest, ReportsDamage) {
  File file = NewFile();
  AddBlocs(file);
  AddBody(file, 10);
  ASSERT_EQ(file.Save(), 0);
  const PartStreams sound = ReadPartStreams(FileBytes(Path()));
  // Each call reads into a new File, so that damage from one round can't reach the next.
  const auto read = [this](ByteSpan part) { return NewFile().ReadFromBuffer(part, {}, {}); };
  ASSERT_EQ(read(sound.part), 0);
  for (size_t i = 0; i < sound.part.size(); ++i) {
    // Every shorter length has to be refused, beginning with the empty one.
    EXPECT_EQ(read(ByteSpan(sound.part).first(i)), dtkErrorCorruptedFile) << i;
    for (const int change : {0x01, 0x80, 0xFF}) {
      Bytes part = sound.part;
      part[i] ^= static_cast<std::byte>(change);
      // The result is left open because some changes, such as one within the data of a body, still
      // give a readable part. What counts is that reading returns at all, with the lowest bit, the
      // highest or all bits of a byte flipped.
      read(part);
    }
  }
  constexpr size_t kBlockCount = 544;
  Bytes withoutBlocks = sound.part;
  // The count stands behind the header and one number of 4 bytes, 540 + 4. It is 6 here, so
  // clearing its lowest byte makes it zero.
  withoutBlocks[kBlockCount] = std::byte{0};
  EXPECT_EQ(read(withoutBlocks), dtkErrorCorruptedFile);
}

TEST(File, OpensWhatNxSaved) {
  const auto files = RealPartFiles();
  if (files.empty()) GTEST_SKIP() << "no files of NX";
  for (const auto& path : files) {
    SCOPED_TRACE(path);
    File file("part", "", {});
    const int status = file.OpenFromFile(path.string());
    EXPECT_TRUE(status == dtkErrorVersionNotSupported || file.format() == 45);
    if (path.filename().string().starts_with("part-60")) {
      EXPECT_THAT(file.GetParasolidBlocs(), Not(IsEmpty()));
    }
    if (path.filename() == "part-45-centre.prt") {
      EXPECT_THAT(IDs(file), ElementsAre(1, 3, 4, 6, 8, 11, 5, 7));
      EXPECT_EQ(file.GetBlocByUGID(8)->Type(), BlocType::kEmpty);
    }
    for (const ParasolidBloc* bloc : file.GetParasolidBlocs())
      EXPECT_GT(bloc->transmitData.size(), 1000u);
  }
}

TEST(File, ReportsFilesThatAreNoParts) {
  File file("part", "", {});
  EXPECT_EQ(file.OpenFromFile("no/such.prt"), dtkErrorFileNotExist);
  // This file exists but is no part. The tests have to run in a folder that contains it, or the
  // status would be that of a file that doesn't exist.
  EXPECT_EQ(file.OpenFromFile("CMakeLists.txt"), dtkErrorCorruptedFile);
  File other("part", "", HeaderOf(49));
  EXPECT_EQ(other.OpenFromSeed({}), -1);
}

TEST(File, NumbersWhatIsAdded) {
  File file("part", "", {});
  AddBlocs(file);
  // The highest ID so far is 6, yet counting goes on at 8. Each call uses up a number, even if no
  // block is added.
  EXPECT_EQ(file.NextBlocID(), 8u);
  EXPECT_EQ(file.NextBlocID(), 9u);
  EXPECT_EQ(file.NextBodyTags().feature, 13);
  EXPECT_EQ(file.NextBodyTags().bodyReference, 16);
}

// ---- The external references of format 60

TEST(ExternalReferences, Layout) {
  File file("plate", "", HeaderOf(60));
  AddBlocs(file);
  file.AddBloc(NewStandardBloc(file, file.NextBlocID(), BlocType::kFB));
  EXPECT_EQ(file.GetFBBlocs().size(), 1u);
  WFlux f(60);
  WriteExternalReferences(file, f);
  ByteCursor at(f.Written());
  EXPECT_EQ(at.Text(12), "EXTREFSTREAM");
  EXPECT_EQ(at.Get<int32_t>(), 1);
  // The place of the texts. The head takes 12 + 4 + 4 + 1 + 4 = 25 bytes.
  EXPECT_EQ(at.Get<int32_t>(), 134);
  EXPECT_EQ(at.Get<int8_t>(), 2);
  EXPECT_EQ(at.Get<int32_t>(), 5);
  // 25 bytes of head, five entries of 8 and 4 more bytes make 69. Each block then takes 13 bytes,
  // as none refers to a file, and 69 + 5 * 13 = 134 is where the texts begin. The empty block 5
  // isn't listed.
  int32_t place = 69;
  for (const int32_t id : {1, 3, 4, 6, 8}) {
    EXPECT_EQ(at.Get<int32_t>(), id);
    EXPECT_EQ(at.Get<int32_t>(), place);
    place += 13;
  }
  at = ByteCursor(f.Written(), 134);
  EXPECT_EQ(at.Get<int32_t>(), 1);
  EXPECT_EQ(at.Text<int16_t>(), "plate.prt");
  EXPECT_EQ(at.Left(), 0u);
}

TEST(ExternalReferences, NameTheirTexts) {
  File file("plate", "/parts/x.prt", HeaderOf(60));
  AddBlocs(file);
  auto& features = *file.GetBloc<StandardBloc>(BlocType::kCM);
  for (const char* name : {"bolt.prt", "nut.prt"}) {
    features.AddAssocFile(MakeShared<Tail1>(features, name, "RM", "O"));
  }
  WFlux f(60);
  WriteExternalReferences(file, f);
  // The place of the texts stands behind the 12 letters of the signature and one number of 4
  // bytes.
  const uint32_t texts = ByteCursor(f.Written(), 16).Get<uint32_t>();
  ByteCursor at(f.Written(), texts);
  EXPECT_EQ(at.Get<int32_t>(), 6);
  // Each text is stored once and referred to by its number, although both links use RM, O and the
  // folder.
  for (const char* text : {"plate.prt", "O", "/parts/", "RM", "bolt.prt", "nut.prt"}) {
    EXPECT_EQ(at.Text<int16_t>(), text);
  }

  // Numbers of texts and blocks that don't exist.
  constexpr size_t kSecondID = 33, kFirstFileName = 84;
  // Six texts have the numbers 0 to 5, so 6 is the first that doesn't exist. The link to bolt.prt
  // is dropped, while the one to nut.prt behind it is still read and the status stays 0.
  f.Written()[kFirstFileName] = std::byte{6};
  File copy("plate", "", HeaderOf(60));
  AddBlocs(copy);
  EXPECT_EQ(ReadExternalReferences(copy, RFlux(f.Written(), 60)), 0);
  const auto& assocFiles = copy.GetBloc<StandardBloc>(BlocType::kCM)->GetAssocFiles();
  ASSERT_EQ(assocFiles.size(), 1u);
  EXPECT_EQ(assocFiles[0]->GetFileName(), "nut.prt");
  // There is no block 99, so its links are passed over without an error and the block that had
  // them before gets no second nut.prt.
  f.Written()[kSecondID] = std::byte{99};
  EXPECT_EQ(ReadExternalReferences(copy, RFlux(f.Written(), 60)), 0);
  EXPECT_EQ(assocFiles.size(), 1u);

  // The length of a text is a signed 16-bit number, at most 32767, so this name is one character
  // too long.
  features.AddAssocFile(MakeShared<Tail1>(features, std::string(32768, 'a'), "RM", "O"));
  EXPECT_THROW(WriteExternalReferences(file, f), FluxError);
}

}  // namespace
}  // namespace Dtk_Ugw

// Reads the records of parts that NX saved in format 45 and writes them again. It prints a line for
// each class and a line for each record that it doesn't get right.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <ranges>

#include "sources/util/BaseTypes/Clock.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;
using Counts = std::map<std::string, int>;

constexpr int kFormat = 45;
constexpr int32_t kNow = 0x5A17C3E9;  // what every date is written as
constexpr size_t kLengthSize = 4;     // in front of a block

// Where a date was written, the stored one isn't compared.
void TakeDates(ByteSpan written, std::span<std::byte> stored) {
  const auto now = std::as_bytes(std::span(&kNow, 1));
  // Dates have no known places here, so each offset is tried, aligned or not. Where the written
  // bytes hold kNow, the four stored bytes at the same offset are overwritten with it. Bytes
  // behind the shorter of the two stay untouched, so a difference in length still shows in the
  // comparison.
  for (size_t i = 0; i + now.size() <= std::min(written.size(), stored.size()); ++i) {
    if (std::ranges::equal(written.subspan(i, now.size()), now)) {
      std::ranges::copy(now, stored.begin() + static_cast<ptrdiff_t>(i));
    }
  }
}

template <class T>
Bytes Written(T&& write, StandardBloc& block) {
  // The flux gets the block because records hold links, which are written as numbers of objects in
  // it.
  WFlux f(kFormat, &block);
  write(f);
  return f.TakeBytes();
}

// The counts overlap. A record counts as same or replaced only if it is exact, and never as both.
// The count unread depends on the class alone, so such a record may be exact as well.
struct Tally {
  int objects = 0;
  int unread = 0;         // of classes that aren't modelled
  int exact = 0;          // read to the last byte
  int unknownInside = 0;  // hold a sub-object that can't be read
  int same = 0;           // written as they were
  int replaced = 0;       // differ only where they may

  // A count that is added to the struct has to be added here too, or it is lost when blocks and
  // parts are summed up.
  void operator+=(const Tally& other) {
    objects += other.objects;
    unread += other.unread;
    exact += other.exact;
    unknownInside += other.unknownInside;
    same += other.same;
    replaced += other.replaced;
  }
};

// One record of a block that was read: reads it once more from its bytes and writes it.
class RecordCheck {
 public:
  // The stored bytes are copied because Run overwrites the dates in them.
  RecordCheck(StandardBloc& block, UGS::OM::StorableObject& object, ByteSpan stored)
      : m_block(block), m_object(object), m_stored(stored.begin(), stored.end()) {}

  // Results of Run. The written bytes are there only if the record was read to its end, and
  // unknownClass only if such a class stopped the reading. An empty fault doesn't mean that the
  // record came out the same: bytes may be left over.
  std::string fault, unknownClass;
  size_t leftOver = 0;
  Bytes written;

  // Ends at the first of these outcomes: reading throws, bytes are left over, or the record is
  // written again and compared. Only the last one counts as exact.
  Tally Run() {
    const UGS::ClassEntry* entry = UGS::FindClass(m_object.GetClassName());
    Tally tally{.objects = 1, .unread = !entry || !entry->make};
    // Reads into the object that the block already holds, so the stored bytes must be those of
    // this very object.
    RFlux f(m_stored, kFormat, &m_block);
    try {
      f(m_object);
    } catch (const FluxError& error) {
      // A sub-object of an unknown class is counted and not reported as a fault. The message of
      // this error serves as the name of the class.
      if (error.reason == FluxError::kUnknownClass) {
        tally.unknownInside = 1;
        unknownClass = error.what();
      } else {
        fault = error.what();
      }
      return tally;
    }
    leftOver = f.Left();
    // No fault is set here; BlockCheck looks at leftOver and decides whether it matters.
    if (leftOver > 0) return tally;
    tally.exact = 1;
    written = Written([this](WFlux& w) { w(m_object); }, m_block);
    // Has to come before the comparison, as the dates just written are those of the fixed clock.
    TakeDates(written, m_stored);
    if (written == m_stored) {
      tally.same = 1;
    } else if (DiffersWhereItMay(f.Replaced())) {
      tally.replaced = 1;
    } else {
      // If one vector is the beginning of the other, mismatch stops at the end of the shorter one,
      // and its length is the place reported.
      const auto place = std::ranges::mismatch(written, m_stored).in1 - written.begin();
      fault = "written otherwise from byte " + std::to_string(place) + " on";
    }
    return tally;
  }

 private:
  // Every byte that differs needs an excuse: it lies in a range that the reader reported as
  // replaced, it belongs to a link of -2, or it lost bits of the flags. Other lengths have no
  // excuse. The flags are looked at last because that check writes the object once more.
  bool DiffersWhereItMay(std::span<const RFlux::Range> replaced) const {
    if (written.size() != m_stored.size()) return false;
    for (size_t i = 0; i < written.size(); ++i) {
      const bool isReplaced = std::ranges::any_of(
          replaced, [i](const RFlux::Range& range) { return range.begin <= i && i < range.end; });
      if (written[i] != m_stored[i] && !isReplaced && !IsLinkBelowNone(i) && !IsLostFlag(i)) {
        return false;
      }
    }
    return true;
  }

  // -2 comes back as -1.
  bool IsLinkBelowNone(size_t i) const {
    static constexpr std::byte kMinusTwo[] = {std::byte{0xFE}, std::byte{0xFF}, std::byte{0xFF},
                                              std::byte{0xFF}};
    // In little-endian order -2 is FE FF FF FF and -1 is FF FF FF FF. They differ in the first
    // byte only, so testing the place of that byte covers the whole link. The bound is tested
    // first because subspan must not reach beyond the end.
    return i + 4 <= m_stored.size() &&
           std::ranges::equal(ByteSpan(m_stored).subspan(i, 4), kMinusTwo) &&
           written[i] == std::byte{0xFF};
  }

  // The flags word ends the part of this base.
  bool IsLostFlag(size_t i) const {
    auto* entity = dynamic_cast<UGS::RM_displayable_entity*>(&m_object);
    if (!entity) return false;
    // The qualified name switches off the virtual call, so only the part of the base is written.
    // As that part begins the record, its size is also the offset at which it ends.
    const auto base = [entity](WFlux& f) { entity->RM_displayable_entity::Serialize(f); };
    const size_t end = Written(base, m_block).size();
    // The word is the last two bytes of that part. Bits may be missing but none may be new: stored
    // 05 and written 01 pass, since 01 & ~05 is 0, while written 02 leaves 02 and fails.
    return end - 2 <= i && i < end && (written[i] & ~m_stored[i]) == std::byte{0};
  }

  StandardBloc& m_block;
  UGS::OM::StorableObject& m_object;
  Bytes m_stored;
};

// All records of a block, and what stands around them.
class BlockCheck {
 public:
  BlockCheck(StandardBloc& block, ByteSpan stored)
      : m_block(block), m_stored(stored.begin(), stored.end()) {}

  std::map<std::string, Tally, std::less<>> classes;
  Counts unknownClasses;  // of sub-objects: the records that they end
  // Stays false if a class has no row, and the part's check then counts the block among the frames
  // left out.
  bool isFrameCompared = false;

  // Checks the records one by one and then the block in two ways: first the frame around the
  // stored records, then everything as written from the objects. So a fault in a record can be
  // told from one in the frame.
  void Run() {
    StandardBloc::Records records;
    Bytes expected = m_stored;
    bool isWhole = true;
    for (size_t i = 0; i < m_block.GetObjects().size(); ++i) {
      // Objects and places run in parallel. The places count from behind the length in front of
      // the block, hence kLengthSize wherever they are applied to the stored bytes.
      const auto [begin, end] = m_block.GetRecordPlaces()[i];
      const ByteSpan stored = ByteSpan(m_stored).subspan(kLengthSize + begin, end - begin);
      // The records are packed one behind the other here, so they get new places, counted from the
      // beginning of this buffer.
      records.places.push_back(records.bytes.size());
      records.bytes.insert(records.bytes.end(), stored.begin(), stored.end());

      UGS::OM::StorableObject& object = *m_block.GetObjects()[i];
      RecordCheck check(m_block, object, stored);
      const Tally tally = check.Run();
      classes[std::string(object.GetClassName())] += tally;
      if (tally.unknownInside) ++unknownClasses[check.unknownClass];
      EXPECT_EQ(check.fault, "") << object.GetClassName() << " in block " << m_block.UGID()
                                 << " at " << begin;
      if (check.leftOver > 0) TellLeftOver(i, check.leftOver);
      // Once a record is neither same nor replaced, this stays false for the rest of the block,
      // and the block isn't compared as written from its objects.
      isWhole = isWhole && tally.same + tally.replaced == 1;
      if (isWhole) {
        // The differences allowed in this record go into the expected bytes, so that the
        // comparison of the whole block doesn't report them again. The record fits its old place,
        // because same and replaced both require equal lengths.
        std::ranges::copy(check.written,
                          expected.begin() + static_cast<ptrdiff_t>(kLengthSize + begin));
      }
    }
    if (!HasRowsForAllClasses(records)) return;
    Compare(Written([&](WFlux& f) { m_block.WriteAround(f, records); }, m_block), m_stored);
    if (isWhole) Compare(Written([&](WFlux& f) { m_block.Write(f); }, m_block), expected);
  }

 private:
  // The reader lets a record of an unknown class be read as its ancestor, and names other faults.
  // One DRAWINGS_root in thousands has texts where we expect bytes; the writer makes none.
  void TellLeftOver(size_t object, size_t bytes) const {
    const std::string name(m_block.GetObjects()[object]->GetClassName());
    std::printf("%s in block %u leaves %zu bytes\n", name.c_str(), m_block.UGID(), bytes);
    // Left bytes are printed in any case, but fail the test only if the block also lists a read
    // fault for this object.
    const bool isFault = std::ranges::count(m_block.GetReadFaults(), static_cast<int32_t>(object),
                                            &StandardBloc::ReadFault::object) > 0;
    EXPECT_TRUE(!isFault || name == "UGS::DRAWINGS_root") << name;
  }

  bool HasRowsForAllClasses(const StandardBloc::Records& records) {
    try {
      // A trial whose bytes are dropped: it shows whether the frame can be written before anything
      // is compared. Errors other than an unknown class are passed on.
      Written([&](WFlux& f) { m_block.WriteAround(f, records); }, m_block);
      isFrameCompared = true;
    } catch (const FluxError& error) {
      if (error.reason != FluxError::kUnknownClass) throw;
      std::printf("block %u: no row for %s\n", m_block.UGID(), error.what());
    }
    return isFrameCompared;
  }

  // Takes copies because it changes both: the bulk is appended to the written bytes, and dates are
  // overwritten in the expected ones.
  void Compare(Bytes written, Bytes expected) {
    for (const auto run : m_block.GetBulk()) written.insert(written.end(), run.begin(), run.end());
    TakeDates(written, expected);
    EXPECT_TRUE(written == expected)
        << "block " << m_block.UGID() << " differs from byte "
        << std::ranges::mismatch(written, expected).in1 - written.begin() << " on";
  }

  StandardBloc& m_block;
  Bytes m_stored;
};

// The bytes are a view into the part, which has to outlive it.
struct StoredBlock {
  uint32_t ugid;
  ByteSpan bytes;
};

// From the table of contents; in front of each block stands a delimiter.
std::vector<StoredBlock> StoredBlocks(ByteSpan part) {
  constexpr size_t kHeaderSize = 540, kDelimiterSize = 4, kEndMarkSize = 2;
  // The count stands at byte 544 and the rows start at 552. A row has 16 bytes, of which the
  // number of the block and its place are used.
  ByteCursor at(part, kHeaderSize + 4);
  const auto count = at.Get<uint32_t>();
  at.Take(4);
  std::vector<StoredBlock> blocks;
  for (uint32_t i = 0; i < count; ++i) {
    const auto ugid = at.Get<uint32_t>();
    at.Take(4);
    // For now the view runs to the end of the part; the loop below cuts it.
    blocks.push_back({ugid, part.subspan(at.Get<uint32_t>())});
    at.Take(4);
  }
  for (size_t i = 0; i < blocks.size(); ++i) {
    const bool isLast = i + 1 == blocks.size();
    // Runs forward because it needs the next view uncut. With blocks at 600 and 800 in a part of
    // 1000 bytes, the views have 400 and 200 bytes. The first is cut to 400 - 200 - 4 = 196, the
    // last to 198. The rows must be in the order of the places.
    const size_t behind = isLast ? kEndMarkSize : blocks[i + 1].bytes.size() + kDelimiterSize;
    blocks[i].bytes = blocks[i].bytes.first(blocks[i].bytes.size() - behind);
  }
  return blocks;
}

// The name that the part had when it was saved, without its ".prt".
std::string_view StoredName(ByteSpan block) {
  ByteCursor at(block, 23);
  at.Text<int32_t>();
  const std::string_view name = at.Text<int32_t>();
  return name.substr(0, name.size() - 4);
}

// The format follows the 8 characters that open the header.
int FormatOf(const PartStreams& streams) { return ByteCursor(streams.part, 8).Get<int16_t>(); }

class RealParts : public testing::Test {
 protected:
  // Makes every date that is written equal to kNow, which TakeDates searches for.
  void SetUp() override { Clock::Fix(kNow); }
  void TearDown() override { Clock::Fix({}); }

  void CheckPart(const std::filesystem::path& path, ByteSpan part) {
    const std::vector<StoredBlock> blocks = StoredBlocks(part);
    // The file is opened under its stored name and not that of the path, since a name that is
    // written would differ if the part had been renamed.
    File file(std::string(StoredName(blocks[0].bytes)), "", {});
    const int status = file.OpenFromFile(path.string());
    size_t faults = 0;
    for (const auto& [ugid, bytes] : blocks) {
      auto* block = dynamic_cast<StandardBloc*>(file.GetBlocByUGID(ugid));
      // Blocks of other kinds are passed over and don't enter the counts.
      if (!block) continue;
      ++m_blocks;
      BlockCheck check(*block, bytes);
      check.Run();
      m_framesLeftOut += !check.isFrameCompared;
      for (const auto& [name, tally] : check.classes) m_classes[name] += tally;
      for (const auto& [name, count] : check.unknownClasses) m_unknownClasses[name] += count;
      m_objectsOfPart[path.filename()] += static_cast<int>(block->GetObjects().size());
      faults += block->GetReadFaults().size();
    }
    // The status of opening must agree with the faults that the blocks list: a single one makes
    // the file count as corrupted.
    EXPECT_EQ(status, faults == 0 ? dtkNoError : dtkErrorCorruptedFile);
  }

  Tally Print() const {
    Tally all;
    std::printf("%-50s objects   exact    same  replaced\n", "class");
    for (const auto& [name, tally] : m_classes) {
      std::printf("%-50s %7d %7d %7d %7d%s\n", name.c_str(), tally.objects, tally.exact, tally.same,
                  tally.replaced, tally.unread ? "  not modelled" : "");
      all += tally;
    }
    std::printf("%d of %d blocks name classes without a row\n", m_framesLeftOut, m_blocks);
    return all;
  }

  int m_blocks = 0, m_framesLeftOut = 0;
  std::map<std::string, Tally> m_classes;
  Counts m_objectsOfPart, m_unknownClasses;
};

TEST_F(RealParts, RecordsAreReadToTheEndAndComeOutTheSame) {
  for (const std::filesystem::path& path : RealPartFiles()) {
    const PartStreams streams = ReadPartStreams(FileBytes(path), SavedBy::kNx);
    if (FormatOf(streams) != kFormat) continue;
    SCOPED_TRACE(path);
    CheckPart(path, streams.part);
  }
  // Also skips if there are parts but none of them has the format or a block to check.
  if (m_blocks == 0) GTEST_SKIP() << "no parts of NX";
  const Tally all = Print();

  const Counts measured = {
      {"part-45-block.prt", 726}, {"part-45-centre.prt", 791}, {"part-45-standoff.prt", 715}};
  // The numbers below hold for exactly these three parts. With other parts, the checks of the
  // single records and blocks are what counts.
  if (!std::ranges::equal(std::views::keys(m_objectsOfPart), std::views::keys(measured))) return;
  EXPECT_EQ(m_objectsOfPart, measured);
  EXPECT_EQ(m_blocks, 15);
  EXPECT_EQ(m_framesLeftOut, 0);
  EXPECT_EQ(all.unread, 119);
  // The counts add up: the parts have 726 + 791 + 715 = 2232 objects, of which 2201 are exact and
  // 31 end at an unknown class. Of the exact ones 2181 are the same and 20 are replaced, which is
  // the sum of the map at the end.
  EXPECT_EQ(all.exact, 2201);
  EXPECT_EQ(all.unknownInside, 31);
  EXPECT_EQ(all.same, 2181);
  EXPECT_EQ(m_unknownClasses, (Counts{{"UGS::XFORM_dim_inf_plane_parms", 15},
                                      {"UGS::EREF_curve_snapshot", 3},
                                      {"UGS::VIEW_imported", 2},
                                      {"UGS::DRAWNG", 2},
                                      {"UGS::VMODSG", 2},
                                      {"UGS::SL_parms", 2},
                                      {"UGS::POINT_on_curve_parms", 1},
                                      {"UGS::POINT_center_of_conic_parms", 1},
                                      {"UGS::BLOCK_PARMS", 1},
                                      {"UGS::CBORE_HOLE_PARMS", 1},
                                      {"UGS::PBCLN4", 1}}));
  Counts replaced;
  for (const auto& [name, tally] : m_classes) {
    // Classes without replaced records are left out, as an entry of 0 would make the maps unequal.
    if (tally.replaced > 0) replaced[name] = tally.replaced;
  }
  EXPECT_EQ(replaced, (Counts{{"UGS::FEATURE_RECORD", 7},
                              {"UGS::VIEW_base", 3},
                              {"UGS::Solid::Edge", 3},
                              {"UGS::DISPLAY_root", 3},
                              {"UGS::ESS_part", 3},
                              {"UGS::OM::HashSet", 1}}));
}

}  // namespace
}  // namespace Dtk_Ugw

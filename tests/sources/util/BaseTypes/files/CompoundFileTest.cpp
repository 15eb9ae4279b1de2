/*
 * Checks writing and reading of compound documents, which hold named streams in chains of sectors.
 * Documents are written into a MemoryFile and read back twice: by the code under test and by
 * CompoundReader, which shares no code with it. Further documents are built by hand, damaged or
 * cut short to see that reading refuses them. Patterned contents make misplaced sectors visible.
 */
#include "sources/util/BaseTypes/files/CompoundFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "tests/sources/util/BaseTypes/files/CompoundReader.h"
#include "tests/ugw/file/RealPartFiles.h"

namespace {

using Bytes = std::vector<std::byte>;

constexpr size_t kSector = 4096;

// A file in memory that takes no more than its capacity. Sectors of zeros cost nothing.
class MemoryFile {
 public:
  // One byte more than the capacity is allocated, so a capacity of 0 still gets a block. The
  // stream keeps this object's address, so the object must stay where it is. There is no function
  // for seeking, so documents have to be written from front to back.
  explicit MemoryFile(size_t capacity)
      : m_capacity(capacity),
        m_bytes(static_cast<std::byte*>(std::calloc(capacity + 1, 1)), std::free),
        m_stream(fopencookie(this, "wb", {nullptr, Write, nullptr, nullptr}), std::fclose) {
    // Without a buffer, Written is up to date after each write, and a full file is reported by the
    // write that hits the limit.
    std::setvbuf(m_stream.get(), nullptr, _IONBF, 0);
  }

  std::FILE* Stream() { return m_stream.get(); }
  ByteSpan Written() const { return {m_bytes.get(), m_size}; }

 private:
  static ssize_t Write(void* cookie, const char* bytes, size_t count) {
    auto& file = *static_cast<MemoryFile*>(cookie);
    // Taking fewer bytes than offered is how the stream learns of a failure.
    const size_t taken = std::min(count, file.m_capacity - file.m_size);
    static constexpr std::array<char, kSector> kZeros = {};
    for (size_t i = 0; i < taken; i += kSector) {
      const size_t part = std::min(kSector, taken - i);
      // The memory came zeroed from calloc, so a part that is all zeros needs no copy and its
      // pages stay untouched.
      if (std::memcmp(bytes + i, kZeros.data(), part) != 0)
        std::memcpy(file.m_bytes.get() + file.m_size + i, bytes + i, part);
    }
    file.m_size += taken;
    return static_cast<ssize_t>(taken);
  }

  size_t m_capacity;
  size_t m_size = 0;
  std::unique_ptr<std::byte, decltype(&std::free)> m_bytes;
  // Declared last so that it is closed first, while the memory it writes to still exists.
  std::unique_ptr<std::FILE, decltype(&std::fclose)> m_stream;
};

// The cast is harmless as the stream is opened for reading only. It reads the caller's bytes in
// place, so they must outlive it.
Dtk_OpenFile Opened(ByteSpan file) {
  return Dtk_OpenFile(fmemopen(const_cast<std::byte*>(file.data()), file.size(), "rb"));
}

std::optional<Dtk_CompoundContent> ReadDocument(ByteSpan file, std::u16string_view storage) {
  return dtk_ReadCompoundFile(Opened(file).get(), storage);
}

// Each byte is taken from bits 24 to 31 of its index times an odd number, so a sector in the wrong
// place doesn't match.
Bytes Pattern(size_t size) {
  Bytes bytes(size);
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<std::byte>(i * 2654435761u >> 24);
  return bytes;
}

// The runs must cover the expected bytes exactly: a surplus fails in the loop, a shortage at the
// end.
bool Holds(const StreamRuns& runs, ByteSpan expected) {
  for (const ByteSpan run : runs) {
    if (run.size() > expected.size()) return false;
    if (std::memcmp(run.data(), expected.data(), run.size()) != 0) return false;
    expected = expected.subspan(run.size());
  }
  return expected.empty();
}

constexpr size_t kDirectory = kSector;  // places in the document below
constexpr size_t kSmallTable = 2 * kSector;
// The header fills the first 4096 bytes, so sector n starts at (n + 1) * 4096. The table is sector
// 5 and starts at 6 * 4096.
constexpr size_t kTable = 6 * kSector;

// As a part without much in it is saved. Its sectors: header, directory, small table, "JT",
// two of "UG_PART", table.
Bytes SmallDocument() {
  const Bytes jt = Pattern(100);
  const Bytes part = Pattern(5000);
  MemoryFile file(1 << 20);
  EXPECT_TRUE(dtk_WriteCompoundFile(
      file.Stream(), u"UG_PART",
      std::array<Dtk_CompoundStream, 2>{{{u"JT", {jt}}, {u"UG_PART", {part}}}}));
  return {file.Written().begin(), file.Written().end()};
}

TEST(CompoundFile, StreamsOfAllSizesComeBack) {
  // The sizes lie on both sides of 4096, where streams move from small sectors to whole ones. The
  // names differ in length and case, and one has 31 characters, the most that fit.
  const std::vector<std::pair<std::u16string, Bytes>> streams = {
      {u"UG_PART", Pattern(9 << 20)},
      {u"JT", {}},
      {u"b", Pattern(4095)},
      {u"C", Pattern(4096)},
      {u"a", Pattern(1)},
      {u"thirty-one characters are a lot", Pattern(4097)}};
  std::vector<Dtk_CompoundStream> written;
  for (const auto& [name, bytes] : streams) {
    const ByteSpan all = bytes;
    // The two parts need not end at a sector's edge; for the sizes 0 and 1 the first part is
    // empty.
    written.push_back({name, {all.first(bytes.size() / 3), all.subspan(bytes.size() / 3)}});
  }
  MemoryFile file(10 << 20);
  ASSERT_TRUE(dtk_WriteCompoundFile(file.Stream(), u"Parts", written));

  const std::map<std::string, StreamRuns> found = CompoundStreams(file.Written());
  const std::optional<Dtk_CompoundContent> read = ReadDocument(file.Written(), u"Parts");
  ASSERT_TRUE(read);
  EXPECT_EQ(found.size(), streams.size());
  EXPECT_EQ(read->size(), streams.size());
  for (const auto& [name, bytes] : streams) {
    const std::string path = "Parts/" + std::string(name.begin(), name.end());
    ASSERT_TRUE(found.contains(path)) << path;
    EXPECT_TRUE(Holds(found.at(path), bytes)) << path;
    EXPECT_TRUE(read->at(name) == bytes) << path;
  }
  // The name of a storage is matched with its case.
  EXPECT_FALSE(ReadDocument(file.Written(), u"parts"));
}

// The header lists 109 sectors of the table, enough for 436 MiB.
TEST(CompoundFile, LargeDocuments) {
  // 109 table sectors of 1024 entries, each for 4 KiB, cover 436 MiB, so 440 MiB needs a further
  // sector to list the rest of the table.
  constexpr size_t kSize = 440 << 20;
  const std::unique_ptr<std::byte, decltype(&std::free)> zeros(
      static_cast<std::byte*>(std::calloc(kSize, 1)), std::free);
  const std::span stream(zeros.get(), kSize);
  // One byte per MiB differs from its neighbours, which is enough to notice moved parts while
  // MemoryFile can skip nearly all sectors.
  for (size_t i = 0; i < kSize; i += 1 << 20)
    stream[i] = static_cast<std::byte>(1 + (i >> 20) % 251);

  MemoryFile file(kSize + (1 << 20));
  ASSERT_TRUE(dtk_WriteCompoundFile(file.Stream(), u"UG_PART",
                                    std::array<Dtk_CompoundStream, 1>{{{u"UG_PART", {stream}}}}));
  EXPECT_TRUE(Holds(CompoundStreams(file.Written()).at("UG_PART/UG_PART"), stream));

  MemoryFile none(1 << 20);
  // The same memory five times makes 2200 MiB. The writer must refuse before its first byte, as
  // the empty file shows.
  const std::array<Dtk_CompoundStream, 5> twoGigabytes = {
      {{u"a", {stream}}, {u"b", {stream}}, {u"c", {stream}}, {u"d", {stream}}, {u"e", {stream}}}};
  EXPECT_FALSE(dtk_WriteCompoundFile(none.Stream(), u"UG_PART", twoGigabytes));
  EXPECT_TRUE(none.Written().empty());
}

TEST(CompoundFile, ReportsFailedWrites) {
  const Bytes part = Pattern(5000);
  const std::array<Dtk_CompoundStream, 1> streams = {{{u"UG_PART", {part}}}};
  MemoryFile whole(1 << 20);
  ASSERT_TRUE(dtk_WriteCompoundFile(whole.Stream(), u"UG_PART", streams));
  // The write fails at once, within the header, and at the very last byte.
  for (const size_t capacity : {size_t{0}, size_t{4000}, whole.Written().size() - 1}) {
    MemoryFile file(capacity);
    EXPECT_FALSE(dtk_WriteCompoundFile(file.Stream(), u"UG_PART", streams)) << capacity;
  }
}

// As other programs save it: version 3, sectors of 512 bytes. The stream lies in the file from back
// to front, and its table is so long that two more sectors are needed to list the table's own. The
// directory begins in the first sector and ends in the last one.
Bytes Version3Document(const Bytes& stream) {
  constexpr size_t kSectorSize = 512;
  constexpr uint32_t kEnd = 0xFFFFFFFE;
  // The header lists 109 table sectors, the first list sector 127 and the second one more.
  constexpr uint32_t kTables = 109 + 127 + 1;
  const auto streamEnd = static_cast<uint32_t>(stream.size() / kSectorSize + 1);
  const uint32_t firstList = streamEnd + kTables;
  const auto place = [](uint32_t sector) { return (sector + 1) * kSectorSize; };
  const uint32_t directoryEnd = firstList + 2;
  Bytes file(place(directoryEnd + 1));
  // Numbers are copied as they lie in memory, so this relies on a little-endian machine, the byte
  // order of the format.
  const auto put = [&file](size_t at, std::initializer_list<uint32_t> values) {
    for (const uint32_t value : values) {
      std::memcpy(file.data() + at, &value, sizeof(value));
      at += sizeof(value);
    }
  };

  put(0, {0xE011CFD0, 0xE11AB1A1});
  put(24, {0x0003003E, 0x0009FFFE, 6});
  // The directory starts in sector 0, and there is no small table.
  put(44, {kTables, 0, 0, 4096, kEnd, 0, firstList, 2});
  for (uint32_t i = 0; i < 109; ++i) put(76 + 4 * i, {streamEnd + i});
  for (uint32_t i = 0; i < 127; ++i) put(place(firstList) + 4 * i, {streamEnd + 109 + i});
  // The second value runs over into the next sector: the last slot of the first list names the
  // second list, whose first slot holds the last table sector.
  put(place(firstList) + 4 * 127, {firstList + 1, streamEnd + 109 + 127});
  std::fill_n(file.begin() + place(firstList + 1) + 4, kSectorSize - 4, std::byte{0xFF});
  put(place(firstList + 2) - 4, {kEnd});

  const size_t table = place(streamEnd);
  std::fill_n(file.begin() + table, kTables * kSectorSize, std::byte{0xFF});
  // Sector 0 continues at directoryEnd, while sector 1 holds the end of the stream. The loop below
  // links each other stream sector to the one before it.
  put(table, {directoryEnd, kEnd});
  put(table + 4 * directoryEnd, {kEnd});
  for (uint32_t i = 2; i < streamEnd; ++i) put(table + 4 * i, {i - 1});
  for (uint32_t i = 0; i < kTables; ++i) put(table + 4 * (streamEnd + i), {0xFFFFFFFD});
  put(table + 4 * firstList, {0xFFFFFFFC, 0xFFFFFFFC});
  for (uint32_t i = 1; i < streamEnd; ++i)
    std::copy_n(stream.begin() + (streamEnd - 1 - i) * kSectorSize, kSectorSize,
                file.begin() + place(i));

  const auto putEntry = [&](size_t entry, char name, uint32_t kind, uint32_t child) {
    file[entry] = static_cast<std::byte>(name);
    // Two characters with the terminating zero make 4 bytes of name. Both neighbours are none, so
    // each folder holds a single entry.
    put(entry + 64, {4 | kind << 16, 0xFFFFFFFF, 0xFFFFFFFF, child});
  };
  putEntry(place(0), 'R', 5, 1);
  // Four entries fill a sector, so child 4 is the first entry of the directory's second sector.
  putEntry(place(0) + 128, 'P', 1, 4);
  putEntry(place(directoryEnd), 'S', 2, 0xFFFFFFFF);
  put(place(0) + 116, {kEnd});
  // The chain starts at the stream's highest sector. The number after the size is its upper half,
  // which readers must ignore in version 3.
  put(place(directoryEnd) + 116, {streamEnd - 1, static_cast<uint32_t>(stream.size()), 0xABCD});
  return file;
}

TEST(CompoundFile, ReadsLongVersion3Documents) {
  const Bytes stream = Pattern(30'000 * 512);
  const Bytes file = Version3Document(stream);
  ASSERT_TRUE(Holds(CompoundStreams(file).at("P/S"), stream));
  const std::optional<Dtk_CompoundContent> content = ReadDocument(file, u"P");
  ASSERT_TRUE(content);
  EXPECT_TRUE(content->at(u"S") == stream);
  // The name is found although the stream lies inside a storage.
  EXPECT_TRUE(dtk_CompoundFileHolds(Opened(file).get(), u"S"));
  EXPECT_FALSE(dtk_CompoundFileHolds(Opened(file).get(), u"Q"));
}

TEST(CompoundFile, ReportsDamage) {
  const Bytes sound = SmallDocument();
  ASSERT_TRUE(ReadDocument(sound, u"UG_PART"));
  constexpr size_t kEntry = 128;
  // Each case overwrites four bytes of a sound document. Entry 1 is the storage, 2 is "JT" and 3
  // is "UG_PART", whose chain runs from sector 3 to 4. Writing 3 into the table's entry 4 thus
  // sends it back to its start, and the end mark in entry 3 leaves one sector for 5000 bytes.
  const struct {
    const char* what;
    size_t place;
    uint32_t value;
  } damages[] = {
      {"signature", 0, 0},
      {"no directory", 48, 0xFFFFFFFE},
      {"table listed twice", 80, 5},
      {"table behind the end", 76, 6},
      {"storage among its own streams", kDirectory + kEntry + 76, 1},
      {"entry behind the end", kDirectory + kEntry + 76, 500},
      {"stream its own neighbour", kDirectory + 2 * kEntry + 72, 2},
      {"small stream larger than all of them", kDirectory + 2 * kEntry + 120, 4000},
      {"stream starts behind the end", kDirectory + 3 * kEntry + 116, 1000},
      {"stream larger than the file", kDirectory + 3 * kEntry + 120, 1 << 30},
      {"small chain in a circle", kSmallTable, 0},
      {"chain in a circle", kTable + 4 * 4, 3},
      {"chain into nothing", kTable + 4 * 4, 0xFFFFFFFF},
      {"chain too short", kTable + 4 * 3, 0xFFFFFFFE},
      {"chain into another stream", kTable + 4 * 4, 2},
  };
  for (const auto& damage : damages) {
    Bytes file = sound;
    std::memcpy(file.data() + damage.place, &damage.value, sizeof(damage.value));
    EXPECT_FALSE(ReadDocument(file, u"UG_PART")) << damage.what;
  }
  // The table is the last sector, so a document cut anywhere lacks part of it.
  for (size_t size = 0; size < sound.size(); size += 61)
    EXPECT_FALSE(ReadDocument(std::span(sound).first(size), u"UG_PART")) << size;
}

// Whatever a byte outside the streams is changed to, what comes back fits into the file.
TEST(CompoundFile, SurvivesAnyChangedByte) {
  Bytes file = SmallDocument();
  const struct {
    size_t start, size;
  } parts[] = {{0, 512}, {kDirectory, 512}, {kSmallTable, 16}, {kTable, 32}};
  for (const auto& part : parts) {
    for (size_t i = part.start; i < part.start + part.size; ++i) {
      for (const int change : {0x01, 0x80, 0xFF}) {
        const std::byte old = std::exchange(file[i], file[i] ^ static_cast<std::byte>(change));
        size_t size = 0;
        // Some changes do no harm, so reading may succeed or fail; only the total size is checked.
        // The byte is put back before the next change.
        if (const auto content = ReadDocument(file, u"UG_PART"))
          for (const auto& [name, bytes] : *content) size += bytes.size();
        EXPECT_LE(size, file.size()) << i;
        file[i] = old;
      }
    }
  }
}

TEST(CompoundFile, ReadsWhatNxSaved) {
  const std::vector<std::filesystem::path> files = RealPartFiles("part-45");
  if (files.empty()) GTEST_SKIP() << "no files of NX";
  for (const std::filesystem::path& path : files) {
    SCOPED_TRACE(path);
    const Bytes file = FileBytes(path);
    const std::map<std::string, StreamRuns> streams = CompoundStreams(file);
    const std::optional<Dtk_CompoundContent> content = ReadDocument(file, u"UG_PART");
    ASSERT_TRUE(content);
    EXPECT_EQ(content->size(), 2u);
    EXPECT_TRUE(Holds(streams.at("UG_PART/UG_PART"), content->at(u"UG_PART")));
    EXPECT_TRUE(Holds(streams.at("UG_PART/JT"), content->at(u"JT")));
  }
}

}  // namespace

// Takes a compound document apart, without any code of the system. Whatever the published layout
// forbids throws std::runtime_error, also where a more lenient reader gets by.
#pragma once

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "tests/ugw/file/ByteCursor.h"

// Where a stream lies in the file: the places of its parts, neighbours joined.
using StreamRuns = std::vector<ByteSpan>;

inline std::vector<std::byte> Joined(const StreamRuns& runs) {
  std::vector<std::byte> bytes;
  for (const ByteSpan run : runs) bytes.insert(bytes.end(), run.begin(), run.end());
  return bytes;
}

// The order in the constructor matters: the table comes first because Chain follows it, and the
// directory must be joined before the root entry can name the sectors of the small streams.
// Results are views into the file, so its bytes must outlive them. Streams hands over its map and
// doesn't reset the count of visited entries, so it is good for one call.
class CompoundReader {
 public:
  explicit CompoundReader(ByteSpan file) : m_file(file) {
    const auto version = At<uint16_t>(file, 26);
    const int shift = version == 3 ? 9 : 12;
    m_sectorSize = size_t{1} << shift;
    Require((version == 3 || version == 4) && At<uint16_t>(file, 30) == shift,
            "version and size of sectors");
    Require(At<uint16_t>(file, 28) == 0xFFFE && At<uint16_t>(file, 32) == 6 &&
                At<uint32_t>(file, 56) == 4096,
            "constants of the header");
    ReadTable();
    const Sectors directory = Chain(At<uint32_t>(file, 48));
    // Version 3 doesn't count its directory sectors and has 0 here.
    Require(At<uint32_t>(file, 40) == (version == 3 ? 0 : directory.size()), "directory sectors");
    m_directory = Joined(directory);
    const Sectors smallTable = Chain(At<uint32_t>(file, 60));
    Require(At<uint32_t>(file, 64) == smallTable.size(), "sectors of the small table");
    AppendNumbers(m_smallNext, smallTable);
    // The root entry's start, at place 116, leads to the sectors that hold all small streams.
    m_smallStreams = Chain(At<uint32_t>(m_directory, 116));
  }

  std::map<std::string, StreamRuns> Streams() {
    VisitFolder(0, "");
    return std::move(m_streams);
  }

 private:
  using Sectors = std::vector<ByteSpan>;
  using Numbers = std::vector<uint32_t>;

  static constexpr uint32_t kListMark = 0xFFFFFFFC;
  static constexpr uint32_t kTableMark = 0xFFFFFFFD;
  static constexpr uint32_t kEnd = 0xFFFFFFFE;
  static constexpr uint32_t kNone = 0xFFFFFFFF;
  static constexpr size_t kSmallSector = 64;
  static constexpr size_t kEntrySize = 128;

  static void Require(bool isSound, const std::string& fault) {
    if (!isSound) throw std::runtime_error("container: " + fault);
  }

  template <class T>
  static T At(ByteSpan bytes, size_t place) {
    return ByteCursor(bytes, place).Get<T>();
  }

  ByteSpan Sector(uint32_t number) const {
    // The header takes up the first sector, so sector 0 of a version 4 file starts at 4096. The
    // last sector may be cut short by the end of the file.
    const size_t place = (size_t{number} + 1) * m_sectorSize;
    Require(place < m_file.size(), "a sector lies behind the end");
    return m_file.subspan(place, std::min(m_sectorSize, m_file.size() - place));
  }

  static void AppendNumbers(Numbers& numbers, const Sectors& sectors) {
    for (const ByteSpan sector : sectors)
      for (ByteCursor at(sector); at.Left() > 0;) numbers.push_back(at.Get<uint32_t>());
  }

  void ReadTable() {
    Numbers tables;
    // These 436 bytes are the 109 table sectors listed in the header.
    AppendNumbers(tables, {m_file.subspan(76, 436)});
    Numbers lists;
    // The last number of a list sector names the next list, not a table sector. It is read at the
    // end of the body and dropped by the loop's step.
    for (uint32_t list = At<uint32_t>(m_file, 68); list != kEnd; tables.pop_back()) {
      Require(lists.size() < m_file.size() / m_sectorSize, "a circle in the list of tables");
      lists.push_back(list);
      AppendNumbers(tables, {Sector(list)});
      list = tables.back();
    }
    std::erase(tables, kNone);
    Require(At<uint32_t>(m_file, 44) == tables.size() && At<uint32_t>(m_file, 72) == lists.size(),
            "number of table sectors");
    for (const uint32_t table : tables) AppendNumbers(m_next, {Sector(table)});
    // The marks can be checked only now, as they stand in the table that was just put together.
    for (const uint32_t table : tables) Require(Next(m_next, table) == kTableMark, "table mark");
    for (const uint32_t list : lists) Require(Next(m_next, list) == kListMark, "list mark");
  }

  static uint32_t Next(const Numbers& next, uint32_t sector) {
    // This also stops at free and marked sectors, whose numbers exceed the size of any table here.
    Require(sector < next.size(), "a chain leaves its table");
    return next[sector];
  }

  Sectors Chain(uint32_t first) const {
    Sectors chain;
    for (uint32_t sector = first; sector != kEnd; sector = Next(m_next, sector)) {
      // A chain with more sectors than the table has entries must have passed one twice. A chain
      // that starts with the end mark is empty.
      Require(chain.size() < m_next.size(), "a chain runs in a circle");
      chain.push_back(Sector(sector));
    }
    return chain;
  }

  Sectors SmallChain(uint32_t first) const {
    Sectors chain;
    for (uint32_t sector = first; sector != kEnd; sector = Next(m_smallNext, sector)) {
      Require(chain.size() < m_smallNext.size(), "a small chain runs in a circle");
      // With sectors of 4096 bytes, small sector 65 is at place 4160: 64 bytes into the second
      // sector of the small streams.
      const size_t place = sector * kSmallSector;
      Require(place / m_sectorSize < m_smallStreams.size(), "a small sector lies behind the end");
      chain.push_back(
          m_smallStreams[place / m_sectorSize].subspan(place % m_sectorSize, kSmallSector));
    }
    return chain;
  }

  // Cuts the chain to the stream's size and joins sectors that touch in the file: 5000 bytes in
  // two neighbouring sectors of 4096 become 4096 + 904, one run. A chain may be longer than its
  // stream, but not shorter.
  static StreamRuns Merged(const Sectors& sectors, size_t size) {
    StreamRuns runs;
    for (const ByteSpan sector : sectors) {
      const size_t count = std::min(size, sector.size());
      size -= count;
      if (!runs.empty() && runs.back().data() + runs.back().size() == sector.data())
        runs.back() = ByteSpan(runs.back().data(), runs.back().size() + count);
      else
        runs.push_back(sector.first(count));
    }
    Require(size == 0, "a chain ends before its stream");
    return runs;
  }

  // Other programs search a folder's tree by the length of the names, then by their capital
  // letters.
  using Key = std::pair<size_t, std::string>;

  void VisitFolder(uint32_t index, const std::string& path) {
    // Each folder is a tree of its own, so its order starts afresh with a key that is less than
    // that of any name.
    Key last;
    VisitTree(At<uint32_t>(m_directory, index * kEntrySize + 76), path, last);
  }

  // Goes through the left tree, the entry and the right tree, so names must arrive in rising
  // order. The last key is passed by reference to carry over from one subtree to the next.
  void VisitTree(uint32_t index, const std::string& folder, Key& last) {
    if (index == kNone) return;
    // The root isn't counted, so a sound directory has fewer visits than entries; more mean that
    // an entry was reached twice.
    Require(++m_visited < m_directory.size() / kEntrySize, "a circle in the directory");
    ByteCursor entry(m_directory, index * kEntrySize);
    const std::string_view wideName = entry.Text(64);
    // The length is in bytes and includes the terminating zero: 6 for "JT" gives 2. A stored 0
    // wraps round to a huge number and fails the check below.
    const size_t length = entry.Get<uint16_t>() / 2u - 1;
    Require(length < 32, "length of a name");
    std::string name;
    // Keeps the low byte of each two-byte character, enough for plain ASCII names.
    for (size_t i = 0; i < length; ++i) name += wideName[2 * i];
    const auto kind = entry.Get<uint8_t>();
    entry.Take(1);
    VisitTree(entry.Get<uint32_t>(), folder, last);
    Key key(length, name);
    for (char& c : key.second) c = static_cast<char>(std::toupper(c));
    Require(last < key, "names out of order");
    last = key;
    if (kind == 1) VisitFolder(index, folder + name + "/");
    if (kind == 2) {
      const auto start = At<uint32_t>(m_directory, index * kEntrySize + 116);
      const auto size = At<uint32_t>(m_directory, index * kEntrySize + 120);
      // Streams below 4096 bytes lie in small sectors with their own table, so the size decides
      // which table the start refers to.
      m_streams[folder + name] = Merged(size < 4096 ? SmallChain(start) : Chain(start), size);
    }
    // The cursor still stands behind the left neighbour's number, so this reads the right one.
    VisitTree(entry.Get<uint32_t>(), folder, last);
  }

  ByteSpan m_file;
  size_t m_sectorSize;
  Numbers m_next;
  Numbers m_smallNext;
  std::vector<std::byte> m_directory;
  Sectors m_smallStreams;
  size_t m_visited = 0;
  std::map<std::string, StreamRuns> m_streams;
};

// The streams of a compound document by path ("UG_PART/JT").
inline std::map<std::string, StreamRuns> CompoundStreams(ByteSpan file) {
  return CompoundReader(file).Streams();
}

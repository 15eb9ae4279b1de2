#include "ugw/file/CompoundFile.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <cstdint>
#include <cstring>
#include <utility>

namespace Dtk_Ugw {

namespace {

static_assert(std::endian::native == std::endian::little);

// Streams below 4,096 bytes lie together in one stream, which is divided into small sectors. Each
// kind of sector has a table that names for every sector the next one of its chain.
constexpr size_t kSmallStreamEnd = 4096;
constexpr size_t kSmallSectorSize = 64;

constexpr uint32_t kTableListSector = 0xFFFFFFFC;  // marks of a table, in place of a next sector
constexpr uint32_t kTableSector = 0xFFFFFFFD;
constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
constexpr uint32_t kFree = 0xFFFFFFFF;

constexpr std::array<uint8_t, 8> kSignature = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};

struct Header {
  std::array<uint8_t, 8> signature = kSignature;
  uint8_t classId[16] = {};
  uint16_t minorVersion = 0x3E;
  uint16_t version = 4;
  uint16_t byteOrder = 0xFFFE;
  uint16_t sectorShift = 12;
  uint16_t smallSectorShift = 6;
  uint8_t reserved[6] = {};
  uint32_t directorySectors = 0;
  uint32_t tableSectors = 0;
  uint32_t directory = kEndOfChain;
  uint32_t transaction = 0;
  uint32_t smallStreamEnd = kSmallStreamEnd;
  uint32_t smallTable = kEndOfChain;
  uint32_t smallTableSectors = 0;
  uint32_t tableList = kEndOfChain;  // where the list of the table's sectors goes on
  uint32_t tableListSectors = 0;
  std::array<uint32_t, 109> tables;
};
static_assert(sizeof(Header) == 512);

constexpr uint32_t kNoEntry = 0xFFFFFFFF;

enum class EntryKind : uint8_t { kUnused = 0, kStorage = 1, kStream = 2, kRoot = 5 };

struct Entry {
  std::array<char16_t, 32> name = {};
  uint16_t nameBytes = 0;  // with the closing zero
  EntryKind kind = EntryKind::kUnused;
  uint8_t isBlack = 1;  // a tree without red entries needs no balance
  uint32_t left = kNoEntry;
  uint32_t right = kNoEntry;
  uint32_t child = kNoEntry;
  uint8_t classId[16] = {};
  uint32_t state = 0;
  uint32_t times[4] = {};
  uint32_t start = 0;
  uint64_t size = 0;
};
static_assert(sizeof(Entry) == 128);

constexpr size_t DivideUp(size_t value, size_t unit) { return (value + unit - 1) / unit; }

// ---- Writing

constexpr size_t kSectorSize = 4096;
constexpr size_t kNumbersInSector = kSectorSize / sizeof(uint32_t);
// Sectors of content. With header and tables the document stays below 2 GiB, where a lock would
// need a sector of its own, and one sector holds what the header can't list of the table.
constexpr size_t kMostContent = 523'000;

using Table = std::vector<uint32_t>;

// Adds a chain of sectors that lie one behind the other. Its first sector.
uint32_t AppendChain(Table& table, size_t sectors) {
  if (sectors == 0) return kEndOfChain;
  const size_t first = table.size();
  for (size_t i = 1; i < sectors; ++i) table.push_back(static_cast<uint32_t>(first + i));
  table.push_back(kEndOfChain);
  return static_cast<uint32_t>(first);
}

template <class T>
uint32_t FillSectors(std::vector<T>& items, const T& filler) {
  constexpr size_t kInSector = kSectorSize / sizeof(T);
  const size_t sectors = DivideUp(items.size(), kInSector);
  items.resize(sectors * kInSector, filler);
  return static_cast<uint32_t>(sectors);
}

// All of a document but the larger streams. Its sectors lie in this order: directory, small table,
// small streams, larger streams, table, list of table sectors.
struct Frame {
  Header header{};
  std::vector<Entry> directory;
  Table smallTable;
  std::vector<std::byte> smallStreams;
  Table table;
  std::vector<uint32_t> tableList;
};

Entry NamedEntry(std::u16string_view name, EntryKind kind) {
  Entry entry;
  assert(name.size() < entry.name.size());
  std::ranges::copy(name, entry.name.begin());
  entry.nameBytes = static_cast<uint16_t>(2 * (name.size() + 1));
  entry.kind = kind;
  return entry;
}

// The order of siblings in a directory.
bool Precedes(const CompoundStream& a, const CompoundStream& b) {
  if (a.name.size() != b.name.size()) return a.name.size() < b.name.size();
  const auto upper = [](char16_t c) { return c >= u'a' && c <= u'z' ? c - u'a' + u'A' : int{c}; };
  return std::ranges::lexicographical_compare(a.name, b.name, {}, upper, upper);
}

bool IsSmall(size_t size) { return size < kSmallStreamEnd; }

// The chain of the stream in the small table.
uint32_t AppendSmallStream(Frame& frame, std::span<const std::byte> bytes) {
  const size_t sectors = DivideUp(bytes.size(), kSmallSectorSize);
  frame.smallStreams.insert(frame.smallStreams.end(), bytes.begin(), bytes.end());
  frame.smallStreams.resize((frame.smallTable.size() + sectors) * kSmallSectorSize);
  return AppendChain(frame.smallTable, sectors);
}

// Root, storage, and the streams, each to the right of the one before.
void BuildDirectory(Frame& frame, std::u16string_view storage,
                    std::span<const CompoundStream> streams) {
  std::vector<Entry>& directory = frame.directory;
  directory = {NamedEntry(u"Root Entry", EntryKind::kRoot),
               NamedEntry(storage, EntryKind::kStorage)};
  directory[0].child = 1;
  for (const CompoundStream& stream : streams) {
    const auto index = static_cast<uint32_t>(directory.size());
    (index == 2 ? directory[1].child : directory.back().right) = index;
    Entry& entry = directory.emplace_back(NamedEntry(stream.name, EntryKind::kStream));
    entry.size = stream.bytes.size();
    if (IsSmall(entry.size)) entry.start = AppendSmallStream(frame, stream.bytes);
  }
  directory[0].size = frame.smallStreams.size();
}

void PlaceContent(Frame& frame) {
  Header& header = frame.header;
  header.directorySectors = FillSectors(frame.directory, Entry{});
  header.smallTableSectors = FillSectors(frame.smallTable, kFree);
  header.directory = AppendChain(frame.table, header.directorySectors);
  header.smallTable = AppendChain(frame.table, header.smallTableSectors);
  for (Entry& entry : frame.directory)
    if (entry.kind == EntryKind::kRoot || !IsSmall(entry.size))
      entry.start = AppendChain(frame.table, DivideUp(entry.size, kSectorSize));
}

// The table describes its own sectors as well.
void PlaceTable(Frame& frame) {
  Header& header = frame.header;
  const size_t content = frame.table.size();
  size_t sectors = 0;
  size_t listSectors = 0;
  do {
    ++sectors;
    listSectors = sectors > header.tables.size() ? 1 : 0;
  } while (sectors * kNumbersInSector < content + sectors + listSectors);
  frame.table.insert(frame.table.end(), sectors, kTableSector);
  frame.table.insert(frame.table.end(), listSectors, kTableListSector);
  header.tableSectors = FillSectors(frame.table, kFree);

  header.tables.fill(kFree);
  for (size_t i = 0; i < sectors; ++i) {
    const auto sector = static_cast<uint32_t>(content + i);
    if (i < header.tables.size())
      header.tables[i] = sector;
    else
      frame.tableList.push_back(sector);
  }
  if (listSectors == 0) return;
  header.tableList = static_cast<uint32_t>(content + sectors);
  header.tableListSectors = FillSectors(frame.tableList, kFree);
  frame.tableList.back() = kEndOfChain;
}

// Writes the bytes and fills the last sector up.
bool Write(std::FILE* file, std::span<const std::byte> bytes) {
  if (bytes.empty()) return true;
  static constexpr std::array<std::byte, kSectorSize> kZeros = {};
  const size_t rest = DivideUp(bytes.size(), kSectorSize) * kSectorSize - bytes.size();
  return std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() &&
         std::fwrite(kZeros.data(), 1, rest, file) == rest;
}

template <class T>
bool Write(std::FILE* file, const std::vector<T>& items) {
  return Write(file, std::as_bytes(std::span(items)));
}

// ---- Reading

struct Damage {};

void Require(bool isSound) {
  if (!isSound) throw Damage{};
}

using Bytes = std::vector<std::byte>;

// The whole items that the bytes hold.
template <class T>
std::vector<T> ItemsIn(std::span<const std::byte> bytes) {
  std::vector<T> items(bytes.size() / sizeof(T));
  if (!items.empty()) std::memcpy(items.data(), bytes.data(), items.size() * sizeof(T));
  return items;
}

// Bytes divided into sectors of one size. Every sector belongs to one chain: one that is met again
// is damage. So chains that run in circles end, and nothing outgrows the file.
class Sectors {
 public:
  Sectors(std::span<const std::byte> bytes, size_t sectorSize)
      : m_bytes(bytes), m_sectorSize(sectorSize), m_isTaken(DivideUp(bytes.size(), sectorSize)) {}

  Table table;

  Table TakeNumbers(uint32_t sector) {
    const std::span bytes = Take(sector);
    Require(bytes.size() == m_sectorSize);
    return ItemsIn<uint32_t>(bytes);
  }

  Bytes Chain(uint32_t first, size_t expectedSize = 0) {
    Bytes chain;
    chain.reserve(std::min(expectedSize + m_sectorSize, m_bytes.size()));
    for (uint32_t sector = first; sector != kEndOfChain; sector = table[sector]) {
      Require(chain.size() % m_sectorSize == 0);
      const std::span bytes = Take(sector);
      chain.insert(chain.end(), bytes.begin(), bytes.end());
      Require(sector < table.size());
    }
    return chain;
  }

  Bytes Stream(const Entry& entry) {
    if (entry.size == 0) return {};
    Require(entry.size <= m_bytes.size());
    Bytes stream = Chain(entry.start, entry.size);
    Require(stream.size() >= entry.size);
    stream.resize(entry.size);
    return stream;
  }

 private:
  // The last sector of a file may be cut short.
  std::span<const std::byte> Take(uint32_t sector) {
    Require(sector < m_isTaken.size() && !m_isTaken[sector]);
    m_isTaken[sector] = true;
    const size_t place = sector * m_sectorSize;
    return m_bytes.subspan(place, std::min(m_sectorSize, m_bytes.size() - place));
  }

  std::span<const std::byte> m_bytes;
  size_t m_sectorSize;
  std::vector<bool> m_isTaken;
};

Header ReadHeader(std::span<const std::byte> file) {
  Header header;
  Require(file.size() >= sizeof(header));
  std::memcpy(&header, file.data(), sizeof(header));
  const Header expected{};
  Require(header.signature == expected.signature && header.byteOrder == expected.byteOrder &&
          ((header.version == 3 && header.sectorShift == 9) ||
           (header.version == 4 && header.sectorShift == 12)) &&
          header.smallSectorShift == expected.smallSectorShift &&
          header.smallStreamEnd == expected.smallStreamEnd);
  return header;
}

// Gathers the table from the sectors that the header lists, and the sectors that go on with the
// list.
void ReadTable(Sectors& sectors, const Header& header) {
  const auto append = [&sectors](std::span<const uint32_t> list) {
    for (const uint32_t sector : list) {
      if (sector == kFree) continue;
      const Table part = sectors.TakeNumbers(sector);
      sectors.table.insert(sectors.table.end(), part.begin(), part.end());
    }
  };
  append(header.tables);
  for (uint32_t sector = header.tableList; sector != kEndOfChain;) {
    const Table list = sectors.TakeNumbers(sector);
    append(std::span(list).first(list.size() - 1));
    sector = list.back();
  }
}

class Directory {
 public:
  Directory(std::span<const std::byte> bytes, uint16_t version)
      : m_entries(ItemsIn<Entry>(bytes)), m_isTaken(m_entries.size()) {
    Require(!m_entries.empty() && Root().kind == EntryKind::kRoot);
    if (version > 3) return;
    for (Entry& entry : m_entries) entry.size &= 0xFFFFFFFF;  // the other half may hold anything
  }

  const Entry& Root() const { return m_entries[0]; }

  // In no order. Every entry has one place in the tree.
  std::vector<Entry> Children(const Entry& parent) {
    std::vector<Entry> children;
    std::vector<uint32_t> open = {parent.child};
    while (!open.empty()) {
      const uint32_t index = open.back();
      open.pop_back();
      if (index == kNoEntry) continue;
      Require(index < m_entries.size() && !m_isTaken[index]);
      m_isTaken[index] = true;
      const Entry& child = children.emplace_back(m_entries[index]);
      open.insert(open.end(), {child.left, child.right});
    }
    return children;
  }

 private:
  std::vector<Entry> m_entries;
  std::vector<bool> m_isTaken;
};

std::u16string_view Name(const Entry& entry) {
  Require(entry.nameBytes >= 2 && entry.nameBytes <= sizeof(entry.name));
  return {entry.name.data(), entry.nameBytes / 2u - 1};
}

CompoundContent ReadStorage(std::span<const std::byte> file, std::u16string_view name) {
  const Header header = ReadHeader(file);
  const size_t sectorSize = size_t{1} << header.sectorShift;
  Sectors sectors(file.subspan(std::min(sectorSize, file.size())), sectorSize);
  ReadTable(sectors, header);
  Directory directory(sectors.Chain(header.directory), header.version);
  const Bytes smallStreams = sectors.Stream(directory.Root());
  Sectors smallSectors(smallStreams, kSmallSectorSize);
  smallSectors.table = ItemsIn<uint32_t>(sectors.Chain(header.smallTable));

  const std::vector<Entry> storages = directory.Children(directory.Root());
  const auto storage = std::ranges::find_if(storages, [name](const Entry& entry) {
    return entry.kind == EntryKind::kStorage && Name(entry) == name;
  });
  Require(storage != storages.end());
  CompoundContent content;
  for (const Entry& entry : directory.Children(*storage)) {
    if (entry.kind != EntryKind::kStream) continue;
    Bytes stream = (IsSmall(entry.size) ? smallSectors : sectors).Stream(entry);
    Require(content.emplace(Name(entry), std::move(stream)).second);
  }
  return content;
}

}  // namespace

bool WriteCompoundFile(std::FILE* file, std::u16string_view storage,
                       std::span<const CompoundStream> streams) {
  std::vector<CompoundStream> sorted(streams.begin(), streams.end());
  std::ranges::sort(sorted, Precedes);
  Frame frame;
  BuildDirectory(frame, storage, sorted);
  PlaceContent(frame);
  if (frame.table.size() > kMostContent) return false;
  PlaceTable(frame);
  return Write(file, std::as_bytes(std::span(&frame.header, 1))) && Write(file, frame.directory) &&
         Write(file, frame.smallTable) && Write(file, frame.smallStreams) &&
         std::ranges::all_of(sorted,
                             [file](const CompoundStream& stream) {
                               return IsSmall(stream.bytes.size()) || Write(file, stream.bytes);
                             }) &&
         Write(file, frame.table) && Write(file, frame.tableList);
}

std::optional<CompoundContent> ReadCompoundFile(std::span<const std::byte> file,
                                                std::u16string_view storage) {
  try {
    return ReadStorage(file, storage);
  } catch (const Damage&) {
    return std::nullopt;
  }
}

}  // namespace Dtk_Ugw

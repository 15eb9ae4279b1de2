#include "sources/util/BaseTypes/files/CompoundFile.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <cstdint>
#include <cstring>
#include <utility>

#include "sources/util/BaseTypes/files/FilePaths.h"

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
  uint8_t isBlack = 0;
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
  entry.isBlack = 1;  // a tree without red entries needs no balance
  return entry;
}

// The order of siblings in a directory.
bool Precedes(const Dtk_CompoundStream& a, const Dtk_CompoundStream& b) {
  if (a.name.size() != b.name.size()) return a.name.size() < b.name.size();
  const auto upper = [](char16_t c) { return c >= u'a' && c <= u'z' ? c - u'a' + u'A' : int{c}; };
  return std::ranges::lexicographical_compare(a.name, b.name, {}, upper, upper);
}

bool IsSmall(size_t size) { return size < kSmallStreamEnd; }

// The chain of the stream in the small table.
uint32_t AppendSmallStream(Frame& frame, const Dtk_ByteRuns& runs) {
  const size_t sectors = DivideUp(dtk_CountBytes(runs), kSmallSectorSize);
  for (const auto& run : runs)
    frame.smallStreams.insert(frame.smallStreams.end(), run.begin(), run.end());
  frame.smallStreams.resize((frame.smallTable.size() + sectors) * kSmallSectorSize);
  return AppendChain(frame.smallTable, sectors);
}

// Root, storage, and the streams, each to the right of the one before.
void BuildDirectory(Frame& frame, std::u16string_view storage,
                    std::span<const Dtk_CompoundStream> streams) {
  std::vector<Entry>& directory = frame.directory;
  directory = {NamedEntry(u"Root Entry", EntryKind::kRoot),
               NamedEntry(storage, EntryKind::kStorage)};
  directory[0].child = 1;
  for (const Dtk_CompoundStream& stream : streams) {
    const auto index = static_cast<uint32_t>(directory.size());
    (index == 2 ? directory[1].child : directory.back().right) = index;
    Entry& entry = directory.emplace_back(NamedEntry(stream.name, EntryKind::kStream));
    entry.size = dtk_CountBytes(stream.bytes);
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
bool Write(std::FILE* file, Dtk_ByteRuns runs) {
  static constexpr std::array<std::byte, kSectorSize> kZeros = {};
  const size_t size = dtk_CountBytes(runs);
  const size_t rest = DivideUp(size, kSectorSize) * kSectorSize - size;
  runs.push_back(std::span(kZeros).first(rest));
  return dtk_WriteBytes(file, runs);
}

template <class T>
bool Write(std::FILE* file, const std::vector<T>& items) {
  return Write(file, {std::as_bytes(std::span(items))});
}

// ---- Reading

struct Damage {};

void Require(bool isSound) {
  if (!isSound) throw Damage{};
}

using Bytes = std::vector<std::byte>;

// The whole items that the bytes hold.
template <class T>
std::vector<T> ItemsIn(const Bytes& bytes) {
  std::vector<T> items(bytes.size() / sizeof(T));
  if (!items.empty()) std::memcpy(items.data(), bytes.data(), items.size() * sizeof(T));
  return items;
}

// The sectors of a file, or the entries of a directory. Each has one use: one that is met again is
// damage. So chains that run in circles end, and nothing outgrows the file.
class Places {
 public:
  explicit Places(size_t count) : m_isTaken(count) {}

  void Take(uint32_t place) {
    Require(place < m_isTaken.size() && !m_isTaken[place]);
    m_isTaken[place] = true;
  }

  template <class GetNext>
  std::vector<uint32_t> TakeChain(uint32_t first, GetNext getNext) {
    std::vector<uint32_t> chain;
    for (uint32_t sector = first; sector != kEndOfChain; sector = getNext(sector)) {
      Take(sector);
      chain.push_back(sector);
    }
    return chain;
  }

 private:
  std::vector<bool> m_isTaken;
};

class Document {
 public:
  explicit Document(std::FILE* file)
      : m_file(file),
        m_header(ReadHeader(file)),
        m_sectorSize(size_t{1} << m_header.sectorShift),
        m_sectors(DivideUp(static_cast<size_t>(dtk_GetStreamSize(file).value), m_sectorSize) - 1) {
    ListTableSectors();
  }

  std::vector<Entry> ReadDirectory() {
    auto directory = ItemsIn<Entry>(ReadChain(m_header.directory));
    Require(!directory.empty() && directory[0].kind == EntryKind::kRoot);
    if (m_header.version == 3) {
      for (Entry& entry : directory) entry.size &= 0xFFFFFFFF;  // the other half may hold anything
    }
    return directory;
  }

  void ReadSmallStreams(const Entry& root) {
    m_smallTable = ItemsIn<uint32_t>(ReadChain(m_header.smallTable));
    m_smallStreams = ReadStreamOf(root, ReadChain(root.size == 0 ? kEndOfChain : root.start));
    m_smallSectors = Places(m_smallStreams.size() / kSmallSectorSize);
  }

  Bytes ReadStream(const Entry& entry) {
    if (entry.size == 0) return {};
    return ReadStreamOf(entry,
                        IsSmall(entry.size) ? ReadSmallChain(entry.start) : ReadChain(entry.start));
  }

 private:
  static Header ReadHeader(std::FILE* file) {
    Header header;
    const Bytes bytes = dtk_ReadBytes(file, 0, sizeof header);
    Require(bytes.size() == sizeof header);
    std::memcpy(&header, bytes.data(), sizeof header);
    const Header expected{};
    Require(header.signature == expected.signature && header.byteOrder == expected.byteOrder &&
            ((header.version == 3 && header.sectorShift == 9) ||
             (header.version == 4 && header.sectorShift == 12)) &&
            header.smallSectorShift == expected.smallSectorShift &&
            header.smallStreamEnd == expected.smallStreamEnd);
    return header;
  }

  static Bytes ReadStreamOf(const Entry& entry, Bytes chain) {
    Require(chain.size() >= entry.size);
    chain.resize(entry.size);
    return chain;
  }

  // Sectors that lie one behind the other. The last one of a file may be cut short.
  Bytes ReadSectors(uint32_t first, size_t count) {
    return dtk_ReadBytes(m_file, (size_t{first} + 1) * m_sectorSize, count * m_sectorSize);
  }

  std::vector<uint32_t> ReadNumbers(uint32_t sector) {
    auto numbers = ItemsIn<uint32_t>(ReadSectors(sector, 1));
    Require(numbers.size() == m_sectorSize / sizeof(uint32_t));
    return numbers;
  }

  // The header lists the first sectors of the table. The list goes on in sectors of its own.
  void ListTableSectors() {
    const auto append = [this](std::span<const uint32_t> list) {
      for (const uint32_t sector : list) {
        if (sector == kFree) continue;
        m_sectors.Take(sector);
        m_tableSectors.push_back(sector);
      }
    };
    append(m_header.tables);
    for (uint32_t sector = m_header.tableList; sector != kEndOfChain;) {
      m_sectors.Take(sector);
      const std::vector<uint32_t> list = ReadNumbers(sector);
      append(std::span(list).first(list.size() - 1));
      sector = list.back();
    }
  }

  // Keeps the sector of the table that it read last: neighbours have their numbers together.
  uint32_t GetNext(uint32_t sector) {
    const size_t numbersInSector = m_sectorSize / sizeof(uint32_t);
    const size_t part = sector / numbersInSector;
    Require(part < m_tableSectors.size());
    if (m_loadedPart != part) m_loadedTable = ReadNumbers(m_tableSectors[part]);
    m_loadedPart = part;
    return m_loadedTable[sector % numbersInSector];
  }

  Bytes ReadChain(uint32_t first) {
    const auto chain =
        m_sectors.TakeChain(first, [this](uint32_t sector) { return GetNext(sector); });
    Bytes bytes;
    bytes.reserve(chain.size() * m_sectorSize);
    for (size_t i = 0, end = 0; i < chain.size(); i = end) {
      for (end = i + 1; end < chain.size() && chain[end] == chain[end - 1] + 1;) ++end;
      Require(bytes.size() == i * m_sectorSize);
      const Bytes run = ReadSectors(chain[i], end - i);
      bytes.insert(bytes.end(), run.begin(), run.end());
    }
    return bytes;
  }

  Bytes ReadSmallChain(uint32_t first) {
    const auto getNext = [this](uint32_t sector) {
      Require(sector < m_smallTable.size());
      return m_smallTable[sector];
    };
    Bytes bytes;
    for (const uint32_t sector : m_smallSectors.TakeChain(first, getNext)) {
      const auto begin = m_smallStreams.begin() + std::ptrdiff_t{sector} * kSmallSectorSize;
      bytes.insert(bytes.end(), begin, begin + kSmallSectorSize);
    }
    return bytes;
  }

  std::FILE* m_file;
  Header m_header;
  size_t m_sectorSize;
  Places m_sectors;
  std::vector<uint32_t> m_tableSectors;
  std::vector<uint32_t> m_loadedTable;
  std::optional<size_t> m_loadedPart;

  std::vector<uint32_t> m_smallTable;
  Bytes m_smallStreams;
  Places m_smallSectors{0};
};

// The entries below a storage, in no order. Every entry has one place in the tree.
std::vector<Entry> ChildrenOf(const Entry& parent, const std::vector<Entry>& directory,
                              Places& entries) {
  std::vector<Entry> children;
  std::vector<uint32_t> open = {parent.child};
  while (!open.empty()) {
    const uint32_t index = open.back();
    open.pop_back();
    if (index == kNoEntry) continue;
    entries.Take(index);
    const Entry& child = children.emplace_back(directory[index]);
    open.insert(open.end(), {child.left, child.right});
  }
  return children;
}

std::u16string_view NameOf(const Entry& entry) {
  Require(entry.nameBytes >= 2 && entry.nameBytes <= sizeof(entry.name));
  return {entry.name.data(), entry.nameBytes / 2u - 1};
}

Dtk_CompoundContent ReadStorage(std::FILE* file, std::u16string_view name) {
  Document document(file);
  const std::vector<Entry> directory = document.ReadDirectory();
  Places entries(directory.size());
  const std::vector<Entry> storages = ChildrenOf(directory[0], directory, entries);
  const auto storage = std::ranges::find_if(storages, [name](const Entry& entry) {
    return entry.kind == EntryKind::kStorage && NameOf(entry) == name;
  });
  Require(storage != storages.end());

  document.ReadSmallStreams(directory[0]);
  Dtk_CompoundContent content;
  for (const Entry& entry : ChildrenOf(*storage, directory, entries)) {
    if (entry.kind != EntryKind::kStream) continue;
    Require(content.emplace(NameOf(entry), document.ReadStream(entry)).second);
  }
  return content;
}

}  // namespace

bool dtk_WriteCompoundFile(std::FILE* file, std::u16string_view storage,
                           std::span<const Dtk_CompoundStream> streams) {
  std::vector<Dtk_CompoundStream> sorted(streams.begin(), streams.end());
  std::ranges::sort(sorted, Precedes);
  Frame frame;
  BuildDirectory(frame, storage, sorted);
  PlaceContent(frame);
  if (frame.table.size() > kMostContent) return false;
  PlaceTable(frame);
  const auto isWritten = [file](const Dtk_CompoundStream& stream) {
    return IsSmall(dtk_CountBytes(stream.bytes)) || Write(file, stream.bytes);
  };
  return Write(file, {std::as_bytes(std::span(&frame.header, 1))}) &&
         Write(file, frame.directory) && Write(file, frame.smallTable) &&
         Write(file, frame.smallStreams) && std::ranges::all_of(sorted, isWritten) &&
         Write(file, frame.table) && Write(file, frame.tableList);
}

std::optional<Dtk_CompoundContent> dtk_ReadCompoundFile(std::FILE* file,
                                                        std::u16string_view storage) {
  try {
    return ReadStorage(file, storage);
  } catch (const Damage&) {
    return std::nullopt;
  }
}

bool dtk_CompoundFileHolds(std::FILE* file, std::u16string_view name) {
  try {
    return std::ranges::any_of(Document(file).ReadDirectory(), [name](const Entry& entry) {
      return entry.kind != EntryKind::kUnused && NameOf(entry) == name;
    });
  } catch (const Damage&) {
    return false;
  }
}

/*
 * Writes and reads a container laid out as a start of fixed length, a directory, the header behind
 * its length, a check value and then the streams. Writing works out all places before the first
 * byte goes out, since the directory stands in front of what it points to. Reading compares the
 * check value before it uses a size or place from the directory. Damage travels as a FluxError
 * inside and leaves as an empty result.
 */
#include "ugw/file/StreamContainer.h"

#include <xxhash.h>

#include <algorithm>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "ugw/file/BytesOf.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw {
namespace {

// The stored length of Start, 8 + 1 + 8 + 8 bytes; a change to its fields must change this number
// too.
constexpr size_t kCheckedFrom = 25;  // the check value covers directory and header

struct Start {
  BrutChain<8> signature{"SPLMSSTR"};
  int8_t version = 6;
  uint64_t partPlace = 0;
  int64_t end = -1;  // of further streams, which NX adds

  void Serialize(Flux& f) { f(signature, version, partPlace, end); }
};

struct DirectoryEntry {
  PrefixedString<int32_t> name;
  uint64_t place = 0, size = 0;

  void Serialize(Flux& f) { f(name, place, size); }
};

struct Directory {
  BrutChain<6> mark{"HEADER"};
  LTab<DirectoryEntry> entries;

  void Serialize(Flux& f) { f(mark, entries); }
};

uint32_t CheckValue(std::span<const std::byte> start) {
  return XXH32(start.data() + kCheckedFrom, start.size() - kCheckedFrom, 0);
}

// The streams lie in the order of the directory, one behind the other.
void PlaceStreams(Directory& directory, uint64_t place) {
  for (DirectoryEntry& entry : directory.entries) {
    // An empty stream keeps place 0 and takes no room: sizes 0, 100 and 50 from place 171 on give
    // the second 171 and the third 271.
    if (entry.size == 0) continue;
    entry.place = place;
    place += entry.size;
  }
  // NX has these numbers in every file.
  DirectoryEntry& root = directory.entries.front();
  if (root.size == 0) {
    root.place = 0x11D160FAB3C91E61;
    root.size = 0x02B32F360008D98A;
  }
}

void Require(bool isSound) {
  if (!isSound) throw FluxError(FluxError::kDamaged, "container of a part file");
}

std::vector<std::byte> ReadStream(std::FILE* file, const DirectoryEntry& entry) {
  std::vector<std::byte> bytes = dtk_ReadBytes(file, entry.place, entry.size);
  Require(bytes.size() == entry.size);
  return bytes;
}

StreamContainer ReadContainer(std::FILE* file) {
  const std::vector<std::byte> startBytes = dtk_ReadBytes(file, 0, kCheckedFrom);
  Start start;
  RFlux(startBytes, 60)(start);
  Require(start.signature.text == Start().signature.text && start.version == Start().version);

  // Directory and header lie somewhere in front of the part.
  const std::vector<std::byte> bytes = dtk_ReadBytes(file, 0, start.partPlace);
  RFlux f(bytes, 60);
  Directory directory;
  uint16_t headerPairs = 0;
  f(start, directory, headerPairs);
  const auto header = f.Take(size_t{2} * headerPairs);
  const size_t checkedTo = f.Position();
  uint32_t checkValue = 0;
  f(checkValue);
  Require(checkValue == CheckValue(std::span(bytes).first(checkedTo)) &&
          std::ranges::count(directory.entries, start.partPlace, &DirectoryEntry::place) > 0);

  StreamContainer container;
  container.header.assign(header.begin(), header.end());
  auto left = static_cast<uint64_t>(dtk_GetStreamSize(file).value);  // streams don't overlap
  for (const DirectoryEntry& entry : directory.entries) {
    // A folder has no bytes to fetch, and the fixed numbers that PlaceStreams gives an empty first
    // entry would fail the size test below.
    if (entry.name.bytes.ends_with('/')) continue;
    // Tested before the read, so that a false size can't ask for more bytes than the file has. In
    // a file of 1000 bytes, sizes 600 and 500 fail at the second, as only 400 are left.
    Require(entry.size <= left);
    left -= entry.size;
    container.streams[entry.name.bytes] = ReadStream(file, entry);
  }
  return container;
}

}  // namespace

bool WriteStreamContainer(std::FILE* file, std::span<const std::byte> header,
                          std::span<const ContainerStream> streams) {
  Directory directory;
  for (const ContainerStream& stream : streams) {
    directory.entries.push_back({{std::string(stream.name)}, 0, dtk_CountBytes(stream.bytes)});
  }
  Start start;
  auto headerPairs = static_cast<uint16_t>(header.size() / 2);
  uint32_t checkValue = 0;
  // The places have a fixed width, so the directory can be measured while they are still 0. A
  // directory of 100 bytes and a header of 40 put the first stream at 25 + 100 + 2 + 40 + 4 = 171.
  start.partPlace = kCheckedFrom + BytesOf(directory, 60).size() + sizeof headerPairs +
                    header.size() + sizeof checkValue;
  PlaceStreams(directory, start.partPlace);

  WFlux f(60);
  f(start, directory, headerPairs);
  f.Append(header);
  checkValue = CheckValue(f.Written());
  f(checkValue);
  return dtk_WriteBytes(file, {f.Written()}) &&
         std::ranges::all_of(streams, [file](const ContainerStream& stream) {
           return dtk_WriteBytes(file, stream.bytes);
         });
}

std::optional<StreamContainer> ReadStreamContainer(std::FILE* file) {
  try {
    return ReadContainer(file);
  } catch (const FluxError&) {
    return std::nullopt;
  }
}

}  // namespace Dtk_Ugw

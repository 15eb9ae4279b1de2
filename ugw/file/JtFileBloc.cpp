/*
 * Reads and writes the JT stream: a version, a count, a table of tags and places, then the chunks
 * that the places point to. Write puts out what stands before the chunks and GetBulk hands over
 * their bytes, so both have to go through the chunks in the same order.
 */
#include "ugw/file/JtFileBloc.h"

#include "ugw/file/WideNumber.h"

namespace Dtk_Ugw {
namespace {

constexpr int32_t kOldVersion = 7;  // numbers of 32 bits; the next one has a wide count
constexpr int32_t kNewVersion = 9;  // all numbers wide

struct TableEntry {
  int64_t tag = 0, place = 0;

  void Serialize(Flux& f, int32_t version) {
    const bool isWide = version >= kNewVersion;
    f(WideNumber{tag, isWide}, WideNumber{place, isWide});
  }
};

}  // namespace

void JtFileBloc::Read(RFlux f) {
  if (f.Left() == 0) return;
  const auto size = static_cast<int64_t>(f.Left());
  int32_t version = 0;
  int64_t count = 0;
  f(version);
  f(WideNumber{count, version > kOldVersion});
  std::vector<TableEntry> table;
  while (std::ssize(table) < count) table.emplace_back().Serialize(f, version);
  // An end mark at the size of the stream: the last chunk then ends like the others, where the
  // next entry's place is.
  table.push_back({0, size});

  // A place before the one that is reached comes out as more than there is.
  const auto takeUntil = [&f](int64_t place) {
    return f.Take(static_cast<size_t>(place) - f.Position());
  };
  takeUntil(table[0].place);
  for (size_t i = 0; i + 1 < table.size(); ++i) {
    const auto bytes = takeUntil(table[i + 1].place);
    chunks.push_back({nullptr, {bytes.begin(), bytes.end()}, table[i].tag});
  }
}

void JtFileBloc::Write(WFlux& f) const {
  if (chunks.empty()) return;
  const bool isNew = f.format() == 60;
  int32_t version = isNew ? kNewVersion : kOldVersion;
  int64_t count = std::ssize(chunks);
  f(version, WideNumber{count, isNew});
  const int64_t entrySize = isNew ? 16 : 8;
  // Two chunks in the new layout, in a stream that was empty: 4 + 8 bytes for version and count
  // and 2 * 16 for the table put the first chunk at 44.
  int64_t place = static_cast<int64_t>(f.Size()) + count * entrySize;
  for (const Chunk& chunk : chunks) {
    TableEntry{chunk.record ? chunk.record->GetTag() : chunk.tag, place}.Serialize(f, version);
    place += std::ssize(chunk.bytes);
  }
}

Dtk_ByteRuns JtFileBloc::GetBulk() const {
  Dtk_ByteRuns runs;
  for (const Chunk& chunk : chunks) runs.push_back(chunk.bytes);
  return runs;
}

}  // namespace Dtk_Ugw

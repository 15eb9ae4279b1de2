/*
 * Writes scattered runs in their order, stopping at the first that fails, and reads a stretch
 * back, cut to what the file holds.
 */
#include "sources/util/BaseTypes/files/ByteRuns.h"

#include <algorithm>

#include "sources/util/BaseTypes/files/FilePaths.h"

uint64_t dtk_CountBytes(const Dtk_ByteRuns& runs) {
  uint64_t count = 0;
  for (const auto& run : runs) count += run.size();
  return count;
}

bool dtk_WriteBytes(std::FILE* file, const Dtk_ByteRuns& runs) {
  return std::ranges::all_of(runs, [file](std::span<const std::byte> run) {
    return run.empty() || std::fwrite(run.data(), 1, run.size(), file) == run.size();
  });
}

std::vector<std::byte> dtk_ReadBytes(std::FILE* file, uint64_t place, uint64_t count) {
  // A negative size counts as 0, so every place then lies behind the end.
  const auto size = static_cast<uint64_t>(std::max<int64_t>(dtk_GetStreamSize(file).value, 0));
  if (place >= size || fseeko(file, static_cast<off_t>(place), SEEK_SET) != 0) return {};
  // Cut before allocating: place 90 of 100 bytes gives at most 10, however large the count.
  std::vector<std::byte> bytes(std::min(count, size - place));
  bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
  return bytes;
}

// Takes the outer container of a part file apart, without any code of the system. Whatever the
// published layouts forbid throws std::runtime_error, also where a more lenient reader gets by.
#pragma once

#include <vector>

#include "tests/ugw/file/ByteCursor.h"

struct PartStreams {
  bool isCompound = false;
  std::vector<std::byte> part;  // with its header of 540 bytes
  std::vector<std::byte> jt;
  std::vector<std::byte> externalReferences;
};

// The streams of a part file in either container. Ours always have one of JT data.
enum class SavedBy { kUs, kNx };
PartStreams ReadPartStreams(ByteSpan file, SavedBy savedBy = SavedBy::kUs);

// Unpacks xz data that lie in memory.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

enum class Dtk_XzStatus {
  kComplete = 0,
  kCutShort,  // the stream doesn't end in the data; also without any data
  kDamaged,   // no xz stream, or one that fails its checks
  kUnsupported,
  kOutOfMemory,
};

struct Dtk_XzResult {
  Dtk_XzStatus status;
  std::vector<uint8_t> bytes;  // what was unpacked before the end or the failure
};

// Reads one stream. What follows it is ignored.
Dtk_XzResult Dtk_XzDecodeToBuffer(std::span<const uint8_t> packed);

/*
 * Supplies bodies as Transmit bytes for the tests: a box sketched in memory, and slices of saved
 * part files, each given by an offset and a size. Callers ask ArePresent before they call Data,
 * which reads the file anew on each call.
 */
#pragma once

#include <zlib.h>

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "framework/SolidSketch.h"

inline std::vector<std::byte> SketchedBox(
    ZEK::TransmitVersion version = ZEK::TransmitVersion::k33) {
  ZEK::SolidSketch sketch;
  sketch.Box({0, 0, 0}, {10, 20, 30});
  return sketch.Transmit(version);
}

// Transmit data from a part that NX saved. The parts may lie beside the checkout; tests that need
// them skip themselves where they are absent.
struct SavedBody {
  static constexpr const char* kFolder = "../shared/formats/parts/";
  static bool ArePresent() { return std::filesystem::exists(kFolder); }

  std::vector<std::byte> Data() const {
    std::ifstream file(std::string(kFolder) + part, std::ios::binary);
    file.seekg(offset);
    const std::string stored{std::istreambuf_iterator<char>(file), {}};
    std::vector<std::byte> data(size);
    auto* to = reinterpret_cast<Bytef*>(data.data());
    // zlib takes the available room from this variable and puts the unpacked length in its place.
    // A size below the real one makes it fail, and Data throws. The input may run on to the end of
    // the file, as zlib finds the end of the packed stream itself.
    uLongf unpacked = size;
    if (!isPacked) {
      stored.copy(reinterpret_cast<char*>(to), size);
    } else if (uncompress(to, &unpacked, reinterpret_cast<const Bytef*>(stored.data()),
                          stored.size()) != Z_OK) {
      throw std::runtime_error("no packed data in " + part);
    }
    return data;
  }

  std::string part;
  std::streamoff offset;
  size_t size;
  bool isPacked;
};

inline const SavedBody kBlock{"part-45-block.prt", 139229, 4808, false};
inline const SavedBody kBracket{"part-60-bracket.prt", 69983, 18879, true};
inline const SavedBody kPattern{"part-60-pattern.prt", 73401, 36385, true};

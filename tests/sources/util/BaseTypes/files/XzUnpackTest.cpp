/*
 * Checks the xz decoder against streams packed by the xz command. Test data of several sizes are
 * packed, decoded and compared, and then decoded again after being cut or changed at chosen
 * places. Success may be reported only for a whole, unchanged stream.
 */
#include "sources/util/BaseTypes/files/XzUnpack.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <random>

#include "tests/RunCommand.h"
#include "tests/TemporaryFolder.h"

namespace {

using Bytes = std::vector<uint8_t>;

// 65,536 bytes are the most that an LZMA2 chunk can hold uncompressed. From there on the data also
// exceed the dictionary of 16 KiB set in Pack.
constexpr size_t kSizes[] = {0, 1, 3'000, 65'536, 65'537, 1'000'000};

Bytes Pack(const Bytes& data) {
  const TemporaryFolder folder;
  // The unnamed stream is closed at the end of this statement, so xz finds the whole file.
  std::ofstream(folder / "data") << std::string(data.begin(), data.end());
  const CommandResult xz = RunCommand("xz --lzma2=dict=16KiB '" + folder / "data" + "'");
  EXPECT_EQ(xz.status, 0) << "needs the package xz-utils: " << xz.output;
  std::ifstream packed(folder / "data.xz");
  return {std::istreambuf_iterator<char>(packed), {}};
}

// All places in a short stream; in a long one a few at each end and some between.
std::vector<size_t> PlacesIn(const Bytes& packed) {
  constexpr size_t kShort = 1'000, kEnds = 4, kBetween = 8;
  const size_t size = packed.size();
  std::vector<size_t> places;
  for (size_t i = 0; i < size; ++i) {
    // A stream of 8,000 bytes gives 4 + 4 places at the ends and every 1,000th between, 15 in all.
    // The division is reached only for long streams, so its result is never 0.
    if (size < kShort || i < kEnds || i + kEnds >= size || i % (size / kBetween) == 0)
      places.push_back(i);
  }
  return places;
}

// Packs well, but not to nothing.
Bytes TestData(size_t size) {
  std::mt19937 random(1);
  Bytes data(size);
  for (size_t i = 0; i < size; ++i) data[i] = uint8_t(i % 64 == 0 ? random() : i / 7);
  return data;
}

TEST(XzUnpack, PackedDataComeBack) {
  for (const size_t size : kSizes) {
    const Bytes data = TestData(size);
    Bytes packed = Pack(data);
    packed.insert(packed.end(), {1, 2, 3});  // what follows is ignored
    const Dtk_XzResult result = Dtk_XzDecodeToBuffer(packed);
    EXPECT_EQ(result.status, Dtk_XzStatus::kComplete) << size;
    EXPECT_TRUE(result.bytes == data) << size;
  }
}

TEST(XzUnpack, CutOrChangedDataNeverSucceed) {
  for (const size_t size : kSizes) {
    const Bytes data = TestData(size), packed = Pack(data);
    for (const size_t place : PlacesIn(packed)) {
      const Dtk_XzResult cut = Dtk_XzDecodeToBuffer({packed.data(), place});
      ASSERT_EQ(cut.status, Dtk_XzStatus::kCutShort) << size << ' ' << place;
      // What was decoded before the cut must be a true beginning of the data.
      ASSERT_TRUE(std::equal(cut.bytes.begin(), cut.bytes.end(), data.begin()));
      Bytes changed = packed;
      changed[place] ^= 0x10;
      // Any failure will do, since a changed bit in a size can look like a cut.
      ASSERT_NE(Dtk_XzDecodeToBuffer(changed).status, Dtk_XzStatus::kComplete)
          << size << ' ' << place;
    }
  }
}

}  // namespace

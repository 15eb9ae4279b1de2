#include "sources/util/BaseTypes/files/XzUnpack.h"

#include <gtest/gtest.h>
#include <lzma.h>

#include <random>

namespace {

using Bytes = std::vector<uint8_t>;

Bytes Pack(const Bytes& data) {
  Bytes packed(lzma_stream_buffer_bound(data.size()));
  size_t size = 0;
  EXPECT_EQ(lzma_easy_buffer_encode(6, LZMA_CHECK_CRC64, nullptr, data.data(), data.size(),
                                    packed.data(), &size, packed.size()),
            LZMA_OK);
  packed.resize(size);
  return packed;
}

// Packs well, but not to nothing.
Bytes TestData(size_t size) {
  std::mt19937 random(1);
  Bytes data(size);
  for (size_t i = 0; i < size; ++i) data[i] = uint8_t(i % 64 == 0 ? random() : i / 7);
  return data;
}

TEST(XzUnpack, PackedDataComeBack) {
  for (const size_t size : {0, 1, 65'536, 65'537, 1'000'000}) {
    const Bytes data = TestData(size);
    Bytes packed = Pack(data);
    packed.insert(packed.end(), {1, 2, 3});  // what follows is ignored
    const Dtk_XzResult result = Dtk_XzDecodeToBuffer(packed);
    EXPECT_EQ(result.status, Dtk_XzStatus::kComplete) << size;
    EXPECT_TRUE(result.bytes == data) << size;
  }
}

TEST(XzUnpack, CutOrChangedDataNeverSucceed) {
  const Bytes data = TestData(3'000), packed = Pack(data);
  for (size_t length = 0; length < packed.size(); ++length) {
    const Dtk_XzResult result = Dtk_XzDecodeToBuffer({packed.data(), length});
    ASSERT_EQ(result.status, Dtk_XzStatus::kCutShort) << length;
    ASSERT_TRUE(std::equal(result.bytes.begin(), result.bytes.end(), data.begin()));
  }
  for (size_t i = 0; i < packed.size(); ++i) {
    Bytes changed = packed;
    changed[i] ^= 0x10;
    ASSERT_NE(Dtk_XzDecodeToBuffer(changed).status, Dtk_XzStatus::kComplete) << i;
  }
}

}  // namespace

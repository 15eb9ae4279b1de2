/*
 * Compares Adler32 with a plain sum that reduces after every byte, and with one known value. Sums
 * of two neighbouring pieces, added with +, must equal the sum over the whole.
 */
#include "ugw/file/Adler32.h"

#include <gtest/gtest.h>

#include <random>
#include <string_view>
#include <vector>

namespace Dtk_Ugw {
namespace {

// As RFC 1950 defines it.
uint32_t ByteByByte(std::span<const std::byte> bytes) {
  uint32_t low = 1, high = 0;
  for (const std::byte byte : bytes) {
    low = (low + std::to_integer<uint32_t>(byte)) % 65521;
    high = (high + low) % 65521;
  }
  return high << 16 | low;
}

TEST(Adler32, AKnownValue) {
  EXPECT_EQ(Adler32(std::as_bytes(std::span(std::string_view("Wikipedia")))).Value(), 0x11E60398u);
}

// Bytes of 255 give the largest sums.
TEST(Adler32, AnyLengthWholeOrInTwoPieces) {
  std::vector<std::byte> full(300'000, std::byte{255}), mixed(full.size());
  std::mt19937 random(1);
  for (std::byte& byte : mixed) byte = static_cast<std::byte>(random());
  for (const auto* all : {&full, &mixed}) {
    // The lengths lie around 16 and around the modulus 65521, where work in blocks or a late
    // reduction would go wrong first.
    for (const size_t size : {0, 1, 15, 16, 17, 65'520, 65'521, 65'536, 65'553, 300'000}) {
      const auto bytes = std::span(*all).first(size);
      // The cut at a third also gives empty pieces: size 1 splits into 0 and 1 bytes, size 16 into
      // 5 and 11.
      const Adler32 first(bytes.first(size / 3)), second(bytes.subspan(size / 3));
      EXPECT_EQ(Adler32(bytes).Value(), ByteByByte(bytes)) << size;
      EXPECT_EQ((first + second).Value(), ByteByByte(bytes)) << size;
    }
  }
}

}  // namespace
}  // namespace Dtk_Ugw

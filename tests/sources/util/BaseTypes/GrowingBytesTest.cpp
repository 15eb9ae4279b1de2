/*
 * Fills the buffer in random steps and compares it with a plain vector, once before and once after
 * Take has emptied it. Extend adds an exact size, while Room offers more than is used and EndAt
 * then sets the real end.
 */
#include "sources/util/BaseTypes/GrowingBytes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

TEST(GrowingBytes, StepsOfAnySizeBeginWithZerosAndKeepWhatIsThere) {
  Dtk_GrowingBytes bytes;
  std::mt19937 random(1);
  for (const size_t size : {5'000'000, 1000}) {  // the second time after all was taken
    std::vector<std::byte> expected;
    while (expected.size() < size) {
      const size_t count = random() % (size_t{1} << random() % 17);
      const bool isOpenEnded = random() % 2;
      const size_t room = isOpenEnded ? 2 * count : count;
      std::byte* const to = isOpenEnded ? bytes.Room(room) : bytes.Extend(room);
      ASSERT_EQ(size_t(std::count(to, to + room, std::byte{0})), room);

      // Never zero, so bytes left over from an earlier step would be noticed.
      const auto value = static_cast<std::byte>(random() | 1);
      const std::byte* const end = std::fill_n(to, count, value);
      if (isOpenEnded) bytes.EndAt(end);
      expected.insert(expected.end(), count, value);
    }
    EXPECT_TRUE(bytes.Take() == expected);
  }
}

}  // namespace

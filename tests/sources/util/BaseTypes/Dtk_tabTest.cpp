/*
 * Checks the growing array and its bit counterpart at their edges: arguments that lie in the
 * array's own storage, places just past the end, and the order and clearing of bits within bytes.
 */
#include "sources/util/BaseTypes/Dtk_tab.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "sources/util/BaseTypes/Dtk_BitTab.h"

namespace {

TEST(Dtk_tab, AppendsItsOwnElementsWhileItGrows) {
  const std::string text(100, 'x');  // too long to lie in the element itself
  Dtk_tab<std::string> table = {text};
  while (table.Count() < 70) table.PushBack(table[0]);
  table.Append(table);
  table.Resize(300, table[0]);
  EXPECT_EQ(table, Dtk_tab<std::string>(300, text));
}

TEST(Containers, ThrowOutsideTheirRangeAndStayAsTheyWere) {
  Dtk_tab<int> empty, one = {7};
  Dtk_BitTab noBits, eightBits(8);
  // Each index equals the count, the first one that is out of range.
  const std::function<void()> misuses[] = {
      [&] { empty.PopBack(); },   [&] { one[1] = 0; },   [&] { one.RemoveAt(1); },
      [&] { noBits.PopBack(); },  [&] { eightBits[8]; }, [&] { eightBits.Set(8, true); },
      [&] { eightBits.Flip(8); },
  };
  for (const auto& misuse : misuses) {
    try {
      misuse();
      ADD_FAILURE() << "no exception";
    } catch (const Dtk_Exception& exception) {
      EXPECT_STREQ(exception.what(), "Out Of Range");
    }
  }
  EXPECT_TRUE(empty.IsEmpty() && noBits.IsEmpty());
  EXPECT_EQ(one, Dtk_tab<int>{7});
  EXPECT_EQ(eightBits, Dtk_BitTab(8));
}

TEST(Dtk_BitTab, KeepsTheLowestBitOfAByteFirst) {
  Dtk_BitTab bits;
  // Bits 0, 2 and 7 give 1 + 4 + 128 = 0x85; the ninth and tenth give 0x02. Flip returns the new
  // value of the bit.
  for (const bool bit : {1, 0, 1, 0, 0, 0, 0, 1, 0, 1}) bits.PushBack(bit);
  EXPECT_THAT(bits.Bytes(), testing::ElementsAre(0x85, 0x02));
  EXPECT_TRUE(bits.Flip(3));
  EXPECT_FALSE(bits.Flip(0));
  EXPECT_THAT(bits.Bytes(), testing::ElementsAre(0x8C, 0x02));
}

TEST(Dtk_BitTab, NewBitsAreClearWhereOldOnesWereDropped) {
  const uint8_t full[] = {0xFF, 0xFF};
  Dtk_BitTab bits(full);
  bits.Resize(3);
  bits.Resize(16);
  EXPECT_THAT(bits.Bytes(), testing::ElementsAre(0x07, 0x00));
}

}  // namespace

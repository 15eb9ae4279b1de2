/*
 * Checks two compact stores for 32-bit integers: a table with one bit width for all values, and a
 * stream whose codes vary in length. Both must return the same values, including the extremes that
 * RandomValues puts first.
 */
#include "sources/util/BaseTypes/PackedIntTab.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>
#include <string>

namespace {

constexpr int32_t kLeast = std::numeric_limits<int32_t>::min();
constexpr int32_t kGreatest = std::numeric_limits<int32_t>::max();

Dtk_tab<int32_t> RandomValues() {
  std::mt19937 random(1);
  // Going from the least to the greatest integer is a step that 32 bits with a sign can't hold.
  Dtk_tab<int32_t> values = {0, kGreatest, kLeast, kGreatest, kGreatest, kLeast, -1};
  while (values.Count() < 10'000) values.PushBack(static_cast<int32_t>(random()));
  return values;
}

TEST(Dtk_PackedIntTab, KeepsAllIntegers) {
  const Dtk_tab<int32_t> values = RandomValues();
  const Dtk_PackedIntTab atOnce(values);
  EXPECT_EQ(atOnce.Width(), 32u);
  EXPECT_EQ(atOnce.Values(), values);

  Dtk_PackedIntTab oneByOne;
  for (const int32_t value : values) oneByOne.PushBack(value);
  EXPECT_EQ(oneByOne.Values(), values);
}

TEST(Dtk_PackedIntTab, FitsItsWidthToTheRange) {
  Dtk_PackedIntTab table({7, 7, 7});
  EXPECT_EQ(table.Width(), 1u);
  table.PushBack(3);
  EXPECT_EQ(table.Width(), 3u);
  table.Set(1, 1000);
  EXPECT_EQ(table.Values(), (Dtk_tab<int32_t>{7, 1000, 7, 3}));
  table.Set(1, 5);
  // After 1000 has gone, the range is 3 to 7 again; its offsets 0 to 4 need three bits.
  table.Compact();
  EXPECT_EQ(table.Width(), 3u);
  EXPECT_EQ(table.Values(), (Dtk_tab<int32_t>{7, 5, 7, 3}));
}

TEST(Dtk_PackedIntStream, WritesShortCodesForSmallSteps) {
  Dtk_PackedIntStream stream;
  stream.Append({5, 6, 7});
  std::string bits;
  for (size_t i = 0; i < stream.Bits().Count(); ++i) bits += stream.Bits()[i] ? '1' : '0';
  // Sixteen bits hold three values. The first eight are the byte 0xA7, lowest bit first, which the
  // last test decodes to 5.
  EXPECT_EQ(bits,
            "11100101"
            "10101"
            "001");
}

TEST(Dtk_PackedIntStream, KeepsAllIntegers) {
  const Dtk_tab<int32_t> values = RandomValues();
  Dtk_PackedIntStream stream;
  stream.Append(values);
  EXPECT_EQ(stream.Values(), values);
}

TEST(Dtk_PackedIntStream, RefusesBytesThatAreNoStream) {
  // The first array has bits for just one value, so asking for two must throw; the second is forty
  // ones without an end.
  const uint8_t cut[] = {0xA7}, endlessLength[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
  EXPECT_EQ(Dtk_PackedIntStream::Decode(cut, 1), Dtk_tab<int32_t>{5});
  EXPECT_THROW(Dtk_PackedIntStream::Decode(cut, 2), Dtk_Exception);
  EXPECT_THROW(Dtk_PackedIntStream::Decode(endlessLength, 1), Dtk_Exception);
}

}  // namespace

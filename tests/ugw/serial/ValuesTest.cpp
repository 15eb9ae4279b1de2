// What each value looks like in a file, and what becomes of damaged data.
#include <gtest/gtest.h>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/ugw/serial/TestBlock.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/Dates.h"
#include "ugw/serial/RawData.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw {
namespace {

TestBlock block;

// Takes a copy, so whatever writing changes in the value doesn't reach the caller's object.
template <class T>
std::string HexOf(T value) {
  return WrittenHex(value, 45, block);
}

// The second argument is what the value holds before it is read, which shows whether reading
// replaces old contents. Given alone, it also settles T.
template <class T>
T Read(std::span<const std::byte> bytes, T value = {}) {
  RFlux f(bytes, 45, &block);
  f(value);
  return value;
}

TEST(Values, Bytes) {
  struct Case {
    std::string written, expected;
  };
  // Present but empty, unlike UgString<3>("") which is written as a single 00. The count includes
  // the closing zero, so this one has a count of 1 and "AB" has 3.
  UgString<3> emptyText;
  emptyText.isNull = false;
  int32_t length = 0x01020304;
  const Case cases[] = {
      {HexOf(0x01020304), "04 03 02 01"},
      {HexOf(1.0), "00 00 00 00 00 00 F0 3F"},
      {HexOf(BigEndian{length}), "01 02 03 04"},
      {HexOf(UgString<3>("AB")), "03 03 00 00 00 41 42 00"},
      {HexOf(UgString<4>("AB")), "04 03 00 00 00 41 42 00"},
      {HexOf(UgString<3>("")), "00"},
      {HexOf(emptyText), "03 01 00 00 00 00"},
      {HexOf(PrefixedString<int32_t>{"AB"}), "02 00 00 00 41 42"},
      {HexOf(PrefixedString<int16_t>{"AB"}), "02 00 41 42"},
      {HexOf(BrutChain<4>{"AB"}), "41 42 00 00"},
      {HexOf(BrutChain<4>{"ABCDE"}), "41 42 43 44"},
      {HexOf(Tab<int16_t>{7, 9}), "07 00 09 00"},
      {HexOf(LTab<int16_t>{7, 9}), "02 00 00 00 07 00 09 00"},
      {HexOf(JLTab<int32_t>{7, 9}), "01 02 00 00 00 07 00 00 00 09 00 00 00"},
      {HexOf(JLTab<int32_t>{}), "00"},
      {HexOf(JLTab<UgString<3>>{"", "A"}), "01 02 00 00 00 00 03 02 00 00 00 41 00"},
      {HexOf(FixedSizeTab<int8_t, 3>{}), "00 00 00"},
      {HexOf(constants<int16_t>(-1, 2)), "FF FF FF FF"},
      {HexOf(fixedBytes("001FA0")), "00 1F A0"},
  };
  for (const Case& c : cases) EXPECT_EQ(c.written, c.expected);
}

// One Serialize serves writing and reading, so the order of the fields is set in a single place.
// Tables within tables and absent texts are among them.
struct Everything {
  int64_t number = -5;
  UgString<3> name = "first";
  PrefixedString<int16_t> function{"EXP_hash"};
  LTab<double> doubles{1, 2, 3};
  JLTab<UgString<4>> texts{"one", "", "three"};
  FixedSizeTab<JLTab<int16_t>, 2> tables{JLTab<int16_t>{4}, JLTab<int16_t>{}};
  UnreadData<3> raw;

  void Serialize(Flux& f) { f(number, name, function, doubles, texts, tables, constant(7), raw); }
};

TEST(Values, ComeBackAndEveryPrefixThrows) {
  Everything value;
  value.raw = {std::byte{1}, std::byte{2}, std::byte{3}};
  const auto bytes = Written(value, 45, block);

  // Compared as bytes written again, so Everything needs no comparison of its own.
  EXPECT_EQ(HexOf(Read<Everything>(bytes)), Hex(bytes));
  // Runs from no bytes at all to one byte short of the whole.
  for (size_t length = 0; length < bytes.size(); ++length) {
    const std::vector<std::byte> prefix(bytes.begin(), bytes.begin() + static_cast<long>(length));
    EXPECT_THROW(Read<Everything>(prefix), FluxError) << length;
  }
}

// None of these may ask for the memory that they announce.
TEST(Values, CountsBeyondTheDataThrow) {
  // The first number is the count and the second leaves just four bytes of data. So 5 is too many
  // by one even for items of a single byte, such as absent texts.
  for (int32_t count : {0x7FFFFFFF, 5, -1}) {
    const auto bytes = Written(FixedSizeTab<int32_t, 2>{count, 0}, 45, block);
    EXPECT_THROW(Read<LTab<int8_t>>(bytes), FluxError);
    EXPECT_THROW(Read<LTab<UgString<3>>>(bytes), FluxError);
    EXPECT_THROW(Read<PrefixedString<int32_t>>(bytes), FluxError);
  }
  // One more than 32767, the largest count that an int16_t holds.
  EXPECT_THROW(HexOf(PrefixedString<int16_t>{std::string(32768, 'x')}), FluxError);
}

TEST(Values, AbsentEmptiesWhatWasThere) {
  // A single zero byte marks both a table and a text as absent.
  const std::byte absent[1] = {};
  EXPECT_TRUE(Read(absent, JLTab<int32_t>{1, 2}).empty());
  EXPECT_EQ(Read(absent, UgString<3>("old")).text, "");
}

// The count comes from the data, so it may disagree with the characters. Zero characters, and
// characters with no closing zero, are still read as texts.
TEST(Values, TextsWithOddCounts) {
  const auto read = [](int32_t count, std::string characters) {
    WFlux f(45);
    f(constant<int8_t>(3), count);
    f.Items(std::span(characters));
    return Read<UgString<3>>(f.TakeBytes()).text;
  };
  EXPECT_EQ(read(0, ""), "");
  EXPECT_EQ(read(2, "AB"), "AB");
  // All four characters are taken from the data, but the text ends at the first zero.
  EXPECT_EQ(read(4, std::string("A\0B\0", 4)), "A");
  EXPECT_THROW(read(-1, "AB"), FluxError);
  EXPECT_THROW(read(0x7FFFFFFF, "ABCD"), FluxError);
}

TEST(Values, TextsFromTheChainTable) {
  block.chainStrings = {"zero", "one"};
  // A leading 5 in place of the text's own 3 means that an index into the chain strings follows.
  // Written again, the text carries its own characters. With two strings, index 2 is the first
  // that fails.
  const auto reference = [](int32_t index) {
    WFlux f(60);
    f(constant<int8_t>(5), index);
    return f.TakeBytes();
  };
  EXPECT_EQ(HexOf(Read<UgString<3>>(reference(1))), "03 04 00 00 00 6F 6E 65 00");
  EXPECT_THROW(Read<UgString<3>>(reference(2)), FluxError);
}

TEST(Values, PlacesOfConstantsAndDates) {
  const std::vector<std::byte> bytes(20);
  RFlux f(bytes, 45);
  int32_t number;
  UGDate date;
  // The offsets are 0 to 4 for the number, 4 to 6 and 6 to 7 for the constants, 7 to 11 for the
  // number again and 11 to 15 for the date. The two constants touch, so they make one range.
  f(number, constant<int16_t>(3), constant<int8_t>(1), number, date);

  ASSERT_EQ(f.Replaced().size(), 2u);
  EXPECT_EQ(f.Replaced()[0].begin, 4u);
  EXPECT_EQ(f.Replaced()[0].end, 7u);
  EXPECT_EQ(f.Replaced()[1].begin, 11u);
  EXPECT_EQ(f.Replaced()[1].end, 15u);
}

TEST(Values, Dates) {
  // Both dates are made at this time and written after the clock has moved on, so their bytes show
  // that the time of making is written: 59 is 3B.
  Clock::Fix(59);
  UGDate2 shortDate;
  UGDateExtended date;
  Clock::Fix(2'500'000'000);  // in 2049
  EXPECT_EQ(HexOf(shortDate), "03 00 09 00");
  EXPECT_EQ(HexOf(date), "3B 00 00 00 00 00 00 00");

  (void)Written(date, 45, block);
  // Writing has set the object itself to the current time. The value is above 2'147'483'647, so it
  // would not fit a signed 32-bit number.
  EXPECT_EQ(date.date, 2'500'000'000u);
  // 2'500'000'000 / 86'400 gives 28935 whole days. The short date above, made on day 0, has day 3,
  // so 3 is added here as well.
  EXPECT_EQ(UGDate2().day, 28938);
  Clock::Fix({});
}

}  // namespace
}  // namespace Dtk_Ugw

/*
 * Writes headers in formats 45 and 60, compares bytes at fixed offsets and reads the same bytes
 * back into a fresh header. A second test covers an identity that is too long for its field.
 */
#include "ugw/file/Header.h"

#include <gtest/gtest.h>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/ugw/file/ByteCursor.h"

namespace Dtk_Ugw {
namespace {

std::vector<std::byte> Written(Header header) {
  WFlux f(header.format);
  f(header);
  return f.TakeBytes();
}

TEST(Header, Layout) {
  const struct {
    int format;
    bool isMetric;
    uint8_t letter, units, later;  // bytes 28, 408, 425
  } cases[] = {
      {45, true, 0x4F, 1, 0x00},
      {60, true, 0x52, 1, 0x20},
      {60, false, 0x52, 2, 0x20},
  };
  Clock::Fix(59);
  for (const auto& c : cases) {
    Header header{.format = c.format, .identity = "Pièce", .isMetric = c.isMetric, .date = {}};
    header.date.day = 1;
    const auto bytes = Written(header);
    ASSERT_EQ(bytes.size(), 540u);
    ByteCursor at(bytes);
    EXPECT_EQ(at.Text(8), "\x0D\x01UGII  ");
    EXPECT_EQ(at.Get<int16_t>(), c.format);
    EXPECT_EQ(ByteCursor(bytes, 22).Get<uint16_t>(), 1);   // the last save
    EXPECT_EQ(ByteCursor(bytes, 300).Get<uint16_t>(), 3);  // this one
    // The è takes two bytes, so five characters and the closing zero make 7.
    EXPECT_EQ(ByteCursor(bytes, 304).Text(7), std::string_view("Pièce\0", 7));
    EXPECT_EQ(ByteCursor(bytes, 28).Get<uint8_t>(), c.letter);
    EXPECT_EQ(ByteCursor(bytes, 408).Get<uint8_t>(), c.units);
    EXPECT_EQ(ByteCursor(bytes, 425).Get<uint8_t>(), c.later);

    Header read;
    // The flux starts with format 0, so the format that it has after reading must come from the
    // header's own bytes.
    RFlux f(bytes, 0);
    f(read);
    EXPECT_EQ(f.format(), c.format);
    EXPECT_EQ(read.format, c.format);
    EXPECT_EQ(read.identity, "Pièce");
    EXPECT_EQ(read.isMetric, c.isMetric);
  }
  Clock::Fix({});
}

TEST(Header, CutsALongIdentityBetweenCharacters) {
  const auto bytes = Written({.format = 60, .identity = std::string(99, 'a') + "é", .date = {}});
  // The 99 letters and the two bytes of é make 101. Half of é would still fit into the 100 bytes,
  // but the character is dropped whole and a zero stands in its place.
  EXPECT_EQ(ByteCursor(bytes, 304).Text(100), std::string(99, 'a') + '\0');
}

}  // namespace
}  // namespace Dtk_Ugw

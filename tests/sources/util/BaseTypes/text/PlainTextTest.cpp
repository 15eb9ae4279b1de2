/*
 * Checks bounded copies, comparisons without regard to case and the decoding of hexadecimal text,
 * mainly at the limits of their sizes and counts.
 */
#include "sources/util/BaseTypes/text/PlainText.h"

#include <gtest/gtest.h>

namespace {

TEST(PlainText, BoundedCopiesCutBetweenCharacters) {
  const struct {
    const char* text;
    size_t size;
    int status;
    const char* copy;
  } cases[] = {
      {"hello", 6, 0, "hello"}, {"hello", 5, -1, "hell"},  {"hello", 1, -1, ""},
      {"", 1, 0, ""},           {"ab\u00E9", 4, -1, "ab"}, {"ab\u00E9", 5, 0, "ab\u00E9"},
  };
  for (const auto& c : cases) {
    char copy[8] = "-------";
    EXPECT_EQ(dtk_strncpy(copy, c.size, c.text), c.status) << c.text << c.size;
    EXPECT_STREQ(copy, c.copy);
    // The largest size is 6, so this byte lies behind the buffer the function was given.
    EXPECT_EQ(copy[6], '-');
  }
  EXPECT_EQ(dtk_CutUtf8("ab\u00E9", 3), "ab");
  EXPECT_EQ(dtk_CutUtf8("ab\u00E9", 4), "ab\u00E9");
  EXPECT_EQ(dtk_CutUtf8("\x80\x80", 1), "");  // no text, and no way out of it
  char16_t wide[4];
  // One unit is left for a pair of two.
  EXPECT_EQ(dtk_wcsncpy(wide, 4, u"ab\U0001F600"), -1);
  EXPECT_EQ(std::u16string(wide), u"ab");

  char untouched = '-';
  // Size 0 has no room even for an end mark.
  EXPECT_EQ(dtk_strncpy(&untouched, 0, "a"), -1);
  EXPECT_EQ(dtk_strncpy_s(&untouched, 0, "a", 1), -1);
  EXPECT_EQ(untouched, '-');

  const char unterminated[] = {'a', 'b', 'c'};
  char copy[8];
  EXPECT_EQ(dtk_strncpy_s(copy, 8, unterminated, 3), 0);
  EXPECT_STREQ(copy, "abc");
  // Unlike dtk_strncpy, this returns 0 although the text was cut.
  EXPECT_EQ(dtk_strncpy_s(copy, 3, "abcdef", 5), 0);
  EXPECT_STREQ(copy, "ab");
}

TEST(PlainText, EqualButForTheCase) {
  EXPECT_EQ(dtk_EqualNoCase("Part", "pART"), 0);
  EXPECT_EQ(dtk_EqualNoCase("Part", "Parts"), -1);
  EXPECT_EQ(dtk_EqualNoCaseN("Part", "Parts", 4), 0);
  EXPECT_EQ(dtk_EqualNoCaseN("Part", "Parts", 5), -1);
  EXPECT_EQ(dtk_EqualNoCaseN("a", "b", -1), 0);
}

TEST(PlainText, HexToChars) {
  // The pair 00 becomes a blank.
  EXPECT_EQ(dtk_HexToChars("4100C3A9"), "A \u00E9");
  EXPECT_EQ(dtk_HexToChars("414"), "A");
  // Decoding stops at the pair "-1".
  EXPECT_EQ(dtk_HexToChars("41-142"), "A");
}

}  // namespace

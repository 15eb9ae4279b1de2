/*
 * Checks Dtk_string, a text of UTF-16 units that is built from UTF-8 bytes or char16_t literals,
 * in the locale "C" and in one with a decimal comma. The tests run an operation and compare its
 * result with units, bytes or another string. Null is a state of its own beside the empty text:
 * operator== tells the two apart, so an expected "" does not accept null, nor the reverse. The
 * edge cases in the tables fix what callers get for null, empty and out-of-range arguments.
 */
#include "sources/util/BaseTypes/text/Dtk_string.h"

#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "tests/sources/util/BaseTypes/text/LocaleTest.h"

namespace {

using namespace std::string_literals;

class DtkString : public LocaleTest {};
IN_EVERY_LOCALE(DtkString);

// Encodes by cutting c into base-64 digits, the lowest in the last byte, and adding the mark of
// the length to the first. U+00E9 is 233 = 3 * 64 + 41, which gives C3 A9. Surrogates are not
// refused here, so the caller has to leave them out.
std::string Utf8(char32_t c) {
  if (c < 0x80) return {char(c)};
  if (c < 0x800) return {char(0xC0 + c / 64), char(0x80 + c % 64)};
  if (c < 0x10000) return {char(0xE0 + c / 4096), char(0x80 + c / 64 % 64), char(0x80 + c % 64)};
  return {char(0xF0 + c / 262144), char(0x80 + c / 4096 % 64), char(0x80 + c / 64 % 64),
          char(0x80 + c % 64)};
}

TEST_P(DtkString, EveryCharacterSurvivesUtf16) {
  int count = 0;
  std::string all;
  for (char32_t c = 1; c <= 0x10FFFF; ++c) {
    // The 2048 surrogates have no UTF-8 form and would fail the round trip.
    if (c == 0xD800) c = 0xE000;
    const std::string bytes = Utf8(c);
    const Dtk_string text = Dtk_string::FromUTF8(bytes);
    // From U+10000 on a character takes a surrogate pair, hence two units.
    ASSERT_EQ(text.Length(), c < 0x10000 ? 1 : 2) << std::hex << unsigned(c);
    ASSERT_EQ(text.ToUtf8(), bytes);
    all += bytes;
    ++count;
  }
  // 1,114,111 code points from U+0001 to U+10FFFF, less the 2048 surrogates.
  EXPECT_EQ(count, 1'112'063);
  // With EXPECT_EQ a failure would print both texts, each of more than four million bytes.
  EXPECT_TRUE(Dtk_string(all).ToUtf8() == all);
}

// A byte that belongs to no valid sequence becomes the unit of the same value, as Latin-1 would
// read it. This is decided sequence by sequence: in C3 A9 E2 82 the first two bytes still give
// U+00E9, and only the cut rest is widened. The last case holds a zero byte, kept in the input by
// the suffix s, and the text ends there.
TEST_P(DtkString, BytesThatAreNoUtf8AreWidened) {
  const struct {
    std::string bytes;
    std::u16string units;
  } cases[] = {
      {"\xC3\xA9", u"\u00E9"},
      {"\xF0\x9F\x98\x80", u"\xD83D\xDE00"},
      {"\xE9 A", u"\u00E9 A"},                            // Latin-1
      {"\xE9", u"\u00E9"},                                // cut
      {"\xC3\xA9\xE2\x82", u"\u00E9\u00E2\u0082"},        // cut behind a good character
      {"\xC0\x80", u"\u00C0\u0080"},                      // too long a form
      {"\xE0\x9F\xBF", u"\u00E0\u009F\u00BF"},            // likewise
      {"\xED\xA0\x80", u"\u00ED\u00A0\u0080"},            // a surrogate
      {"\xF4\x90\x80\x80", u"\u00F4\u0090\u0080\u0080"},  // behind U+10FFFF
      {"ab\0cd"s, u"ab"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Dtk_string::FromUTF8(c.bytes).Units(), c.units) << testing::PrintToString(c.bytes);
  }
}

TEST_P(DtkString, LoneSurrogatesBecomeReplacementCharacters) {
  // The literal is in two pieces because \xD83D followed directly by "a" would be read as one
  // longer hexadecimal escape. The first two units are a pair in the wrong order, so each is
  // replaced by itself; only D83D DE00 after the "a" forms a character.
  const Dtk_string text(
      u"\xDE00\xD83D"
      u"a\xD83D\xDE00\xD83D");
  EXPECT_EQ(text.ToUtf8(), "\uFFFD\uFFFDa\U0001F600\uFFFD");
}

TEST_P(DtkString, NullComesBeforeEmptyBeforeText) {
  // The order is that of the unit values, so "B" (66) comes before "a" (97), and a prefix comes
  // before the longer text. The first element is null.
  const std::vector<Dtk_string> ascending = {{}, "", "A", "AB", "B", "a", u"\u00E9", u"\xFFFD"};
  for (size_t i = 0; i < ascending.size(); ++i) {
    for (size_t k = 0; k < ascending.size(); ++k) {
      // The comparison i > k yields 0 or 1, so cmp has to return exactly -1, 0 or 1 and not just
      // the right sign.
      const int order = i < k ? -1 : i > k;
      EXPECT_EQ(ascending[i].cmp(ascending[k]), order) << i << ' ' << k;
      EXPECT_EQ(ascending[i] == ascending[k], i == k) << i << ' ' << k;
      EXPECT_EQ(ascending[i] < ascending[k], i < k) << i << ' ' << k;
    }
  }
}

TEST_P(DtkString, CaseFollowsUnicode) {
  const Dtk_string small = "pi\u00E8ce \u03C9 1", large = "PI\u00C8CE \u03A9 1";
  EXPECT_EQ(small.icmp(large), 0);
  // By unit value "a" (97) would come after "B" (66); without regard to case it comes before.
  EXPECT_EQ(Dtk_string("a").icmp("B"), -1);
  EXPECT_EQ(Dtk_string().icmp(""), -1);
  // The count limits both sides: only "ab" and "ab" are compared.
  EXPECT_EQ(Dtk_string("abc").ncmp("abd", 2), 0);
  EXPECT_EQ(Dtk_string("abd").ncmp("abc", 3), 1);
  EXPECT_EQ(Dtk_string("ABc").nicmp("abd", 2), 0);
  EXPECT_EQ(Dtk_string("ABc").nicmp("abd", 3), -1);
  // With a count of 0 nothing is compared, so even null equals a text.
  EXPECT_EQ(Dtk_string().nicmp("a", 0), 0);
  Dtk_string text = small;
  text.ToUpper();
  EXPECT_EQ(text, large);
  text.ToLower();
  EXPECT_EQ(text, small);
}

TEST_P(DtkString, NullAndEmptyPartsOfASum) {
  const Dtk_string null, empty = "";
  EXPECT_TRUE((null + empty).IsNotNull());
  EXPECT_TRUE((empty + null).IsNotNull());
  // Two empty texts add up to null, although one empty text and one null do not.
  EXPECT_TRUE((empty + empty).IsNull());
  EXPECT_TRUE((null + null).IsNull());
  Dtk_string text = "ab";
  // Source and target are the same object, so the append must still read the old "ab" while the
  // text grows to "abab".
  text += text;
  text += null;
  EXPECT_EQ(text + "c", "ababc");
  EXPECT_EQ(null + "c", "c");
}

TEST_P(DtkString, EditsInPlace) {
  Dtk_string text;
  // Takes five units, "a-b-c". The minus of -7 is appended after the replacement and therefore
  // stays.
  text.ncpy("a-b-c-d", 5);
  text.replace('-', '+');
  text.AppendInteger(-7);
  EXPECT_EQ(text, "a+b+c-7");
  text.removechar('+');
  EXPECT_EQ(text, "abc-7");
  // Replacing by 0 puts an end mark at the first match, which cuts "abc-7" to "abc".
  text.replace('-', 0);
  EXPECT_EQ(text, "abc");
  text.ncpy({}, 2);
  EXPECT_TRUE(text.IsNull());
}

TEST_P(DtkString, PrintsAsUtf8) {
  std::ostringstream stream;
  stream << Dtk_string(u"\u00E9") << Dtk_string("") << Dtk_string();
  // Null is printed as the word NULL, the empty text as nothing.
  EXPECT_EQ(stream.str(), "\xC3\xA9NULL");
}

TEST_P(DtkString, TrimTrailingKeepsTheFirstUnit) {
  const struct {
    const char *text, *leading, *trailing, *both;
  } cases[] = {
      {"  a b ", "a b ", "  a b", "a b"},
      {"   ", "", " ", ""},
      {" ", "", " ", ""},
      {"", "", "", ""},
  };
  for (const auto& c : cases) {
    Dtk_string leading = c.text, trailing = c.text, both = c.text;
    leading.TrimLeadingCharacters(' ');
    trailing.TrimTrailingCharacters(' ');
    // For a text of blanks only, trimming both ends leaves nothing, whereas trimming the trailing
    // end alone leaves one blank.
    both.TrimLeadingAndTrailingCharacters(' ');
    EXPECT_EQ(leading, c.leading);
    EXPECT_EQ(trailing, c.trailing);
    EXPECT_EQ(both, c.both);
  }
}

TEST_P(DtkString, SearchCountsFromZero) {
  const Dtk_string text = "clicABclacCDclacDEclacDFclacAF", null;
  EXPECT_EQ(text.find_first('D'), 11);
  EXPECT_EQ(text.find_last('D'), 22);
  EXPECT_EQ(text.find_first('x'), -1);
  EXPECT_EQ(text.find_substring("clacD"), 12);
  EXPECT_EQ(text.find_substring(null), -1);
  EXPECT_EQ(text.count_char_occurrences('D'), 3);
  // Null answers -1, which keeps it apart from a text without a match, where the count is 0.
  EXPECT_EQ(null.count_char_occurrences('D'), -1);
  EXPECT_EQ(text.count_substring_occurrences("CD"), 1);
  EXPECT_EQ(text.count_substring_occurrences(""), 0);
  // Matches do not overlap: they are found at 0 and 2, where overlapping ones would make 4.
  EXPECT_EQ(Dtk_string("aaaaa").count_substring_occurrences("aa"), 2);
}

// left and right include the unit at the index, the exclusive forms leave it out. Valid indices
// run from 0 to 3 for "abcd"; with -1 or 4 the result is null, not empty.
TEST_P(DtkString, CutsOutsideTheTextAreNull) {
  const Dtk_string text = "abcd", null;
  const struct {
    int32_t at;
    Dtk_string left, before, right, behind;
  } cases[] = {
      {-1, null, null, null, null},
      {0, "a", "", "abcd", "bcd"},
      {3, "abcd", "abc", "d", ""},
      {4, null, null, null, null},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(text.left(c.at), c.left) << c.at;
    EXPECT_EQ(text.LeftExclusive(c.at), c.before) << c.at;
    EXPECT_EQ(text.right(c.at), c.right) << c.at;
    EXPECT_EQ(text.RightExclusive(c.at), c.behind) << c.at;
  }
  EXPECT_EQ(text.Substring(1, 2), "bc");
  EXPECT_EQ(text.Substring(1, 4), "bcd");  // the count may reach the end mark
  EXPECT_EQ(text.Substring(4, 1), "");
  // Start plus count may be at most 5, the length and the end mark; here it is 6.
  EXPECT_EQ(text.Substring(1, 5), null);
  EXPECT_EQ(text.Substring(5, 0), null);
  // In 64 bits 2 + UINT64_MAX wraps to 1, so a bounds check on the plain sum would let this count
  // pass.
  EXPECT_EQ(text.Substring(2, UINT64_MAX), null);
}

TEST_P(DtkString, SplitDropsEmptyTokens) {
  // Each character of the argument separates on its own, so the run ",, " yields no token between
  // "a" and "bc".
  const Dtk_tab<Dtk_string> tokens = Dtk_string(" a,, bc ,d").Split(" ,");
  EXPECT_EQ(tokens, (Dtk_tab<Dtk_string>{"a", "bc", "d"}));
  EXPECT_TRUE(Dtk_string(",,").Split(",").IsEmpty());
  EXPECT_TRUE(Dtk_string("a").Split({}).IsEmpty());
}

TEST_P(DtkString, NumbersAreThoseOfTheCLibrary) {
  EXPECT_EQ(Dtk_string(2.5), "2.500000");
  EXPECT_EQ(Dtk_string(2.5, true), "2.50000000");
  EXPECT_EQ(Dtk_string(0.15, true), "1.50000000e-01");
  EXPECT_EQ(Dtk_string(0.0, true), "0.000000");
  EXPECT_EQ(Dtk_string::FromInteger(INT64_MIN), "-9223372036854775808");
  const struct {
    const char* text;
    int32_t integer;
    double real;
  } cases[] = {{"42", 42, 42}, {" -7,5 mm", -7, -7.5}, {"+1.5e3", 1, 1500}, {"abc", 0, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(Dtk_string(c.text).ToDtkInt32().value, c.integer) << c.text;
    EXPECT_EQ(Dtk_string(c.text).ToDtkDouble64().value, c.real) << c.text;
  }
  EXPECT_EQ(Dtk_string().ToDtkInt32().status, -1);
  EXPECT_EQ(Dtk_string().ToDtkDouble64().status, -1);
  // This is 2^32 + 1, which would become 1 if it were cut to 32 bits; the result has to report
  // failure instead.
  EXPECT_FALSE(Dtk_string("4294967297").ToDtkInt32());
}

}  // namespace

#include "xt/model/TextEncodings.h"

#include <gtest/gtest.h>

#include <string>

#include "xt/model/SurfaceKindName.h"

namespace {

TEST(CodePage932, EveryCharacterComesBack) {
  constexpr int kSingleBytes = 127 + 63, kJis = 6879, kNec = 83 + 374, kIbm = 388, kOwn = 1880;
  int characters = 0;
  const auto goThereAndBack = [&characters](const std::string& bytes) {
    // Codes without a character are passed over in silence, so only the final count tells whether
    // one was refused wrongly. It has to be 190 + 6879 + 457 + 388 + 1880 = 9794.
    if (CheckCp932Text(bytes) != 0) return;
    const Dtk_string character = Cp932TextToUnicode(bytes);
    // Some characters have two codes, and one of them comes back.
    EXPECT_EQ(Cp932TextToUnicode(UnicodeTextToCp932(character)), character);
    ASSERT_EQ(character.Length(), 1);
    ++characters;
  };
  for (int first = 1; first < 256; ++first) {
    const std::string lead(1, static_cast<char>(first));
    // A byte that is a character by itself cannot begin a pair, so second bytes are tried only
    // behind the others.
    if (CheckCp932Text(lead) == 0) {
      goThereAndBack(lead);
      continue;
    }
    for (int second = 0x40; second < 0xFD; ++second) {
      goThereAndBack(lead + static_cast<char>(second));
    }
  }
  EXPECT_EQ(characters, kSingleBytes + kJis + kNec + kIbm + kOwn);
}

TEST(CodePage932, BytesOfCharacters) {
  const struct {
    std::u16string text;
    std::string bytes;
  } cases[] = {{u"A\\~", "A\\~"},
               {u"\u3000", "\x81\x40"},
               {u"\u90E8\u54C1\uFF71\uFF9D2", "\x95\x94\x95\x69\xB1\xDD\x32"}};  // half-width kana
  for (const auto& [text, bytes] : cases) {
    EXPECT_EQ(UnicodeTextToCp932(Dtk_string(text)), bytes);
    EXPECT_EQ(Cp932TextToUnicode(bytes), Dtk_string(text));
  }
}

TEST(CodePage932, SingleCodes) {
  for (const auto& [character, code] :
       {std::pair{u'A', 0x41}, {u'\uFF71', 0xB1}, {u'\u3000', 0x8140}}) {
    EXPECT_EQ(UnicodeToCp932(character), code);
    EXPECT_EQ(Cp932ToUnicode(static_cast<uint16_t>(code)), character);
  }
  EXPECT_EQ(UnicodeToCp932(u'\u00E9'), std::nullopt);
  // 0x81 is only the first half of a pair, and 0x4142 would be two characters, A and B. Neither is
  // one code.
  EXPECT_EQ(Cp932ToUnicode(0x81), std::nullopt);
  EXPECT_EQ(Cp932ToUnicode(0x4142), std::nullopt);
  // This function takes each byte by itself, so 0x81 and 0x40 do not join to the wide blank U+3000
  // as they do in a text.
  EXPECT_EQ(Cp932BytesToUnicode("\x81\x40\xB1"), Dtk_string(u"\u0081@\uFF71"));
}

TEST(CodePage932, WhatHasNoCounterpart) {
  // The last character takes two UTF-16 units but gives one pair of 0xFF bytes, just like the
  // single unit before it. The literal is split because b and c would be read as further hex
  // digits.
  EXPECT_EQ(UnicodeTextToCp932(u"a\u00E9b\U0001F600c"),
            "a\xFF\xFF"
            "b\xFF\xFF"
            "c");
  // A first byte without its second comes through as the character of the same number. The check
  // refuses the same text, so callers that need sound input have to ask it first.
  EXPECT_EQ(Cp932TextToUnicode("a\x81"), Dtk_string(u"a\u0081"));
  EXPECT_EQ(Cp932TextToUnicode("\xFF\x41"), Dtk_string(u"\u00FFA"));
  EXPECT_EQ(CheckCp932Text("a\x81"), -1005);
  EXPECT_EQ(UnicodeTextToCp932({}), "");
}

TEST(SurfaceKindName, OtherTypesShowTheirNumber) {
  EXPECT_EQ(SurfaceKindName(205), "TORE");
  EXPECT_EQ(SurfaceKindName(999), "UNKNOW (999)");
}

}  // namespace

/*
 * Checks the conversions between UTF-8 and UTF-16, the splitting of paths and the numbering of
 * names that are taken. The tests run tables of inputs and expected results. With UniqueName the
 * order of the calls counts, because a name given out is taken for the calls that follow.
 */
#include "framework/Strings.h"

#include <gtest/gtest.h>

#include <set>

namespace ZEK {
namespace {

TEST(Strings, TurnIntoEachOtherWhateverTheyHold) {
  const struct {
    std::string utf8;
    std::u16string utf16;
    std::string back;
  } cases[] = {
      {"", u"", ""},
      {"Pièce 日 😀", u"Pi\u00E8ce \u65E5 \xD83D\xDE00", "Pièce 日 😀"},
      {"\xE9 A", u"\u00E9 A", "é A"},                         // Latin-1
      {"A\xE6\x97", u"A\u00E6\u0097", "Aæ\xC2\x97"},          // cut short
      {"\xED\xA0\xBD", u"\u00ED\u00A0\u00BD", "í\xC2\xA0½"},  // half a pair
      {std::string(1000, 'x') + "é", std::u16string(1000, u'x') + u"é",
       std::string(1000, 'x') + "é"},
  };
  for (const auto& text : cases) {
    // Bytes that aren't valid UTF-8 are read one by one as Latin-1, so the way back gives proper
    // UTF-8 and not the bytes that went in.
    const UTF16String wide = UTF8String(text.utf8);
    EXPECT_EQ(wide.Value(), text.utf16);
    EXPECT_EQ(UTF8String(wide).Value(), text.back);
  }
  // Half a pair on its own becomes U+FFFD. The literal is split because \xD83D would otherwise
  // swallow the b as another hex digit.
  EXPECT_EQ(UTF8String(UTF16String(u"a\xD83D"
                                   u"b\xDE00"))
                .Value(),
            "a\uFFFDb\uFFFD");
}

TEST(Strings, PathsMayComeFromWindows) {
  const struct {
    const char *path, *folder, *name;
  } cases[] = {
      {"D:\\out\\My.Model.prt", "D:/out", "My.Model"},
      {"/out/model", "/out", "model"},
      {"/model.prt", "/", "model"},
      {"model.prt", "", "model"},
  };
  for (const auto& expected : cases) {
    // The root keeps its slash, a bare file name has an empty folder, and just the last extension
    // is dropped.
    EXPECT_EQ(StringUtil::ExtractBranchPath(expected.path), expected.folder);
    EXPECT_EQ(StringUtil::ExtractFileNameNoExtension(expected.path), expected.name);
  }
}

TEST(UniqueName, NumbersNamesThatAreTaken) {
  UniqueName names;
  const char* const cases[][2] = {{"gear", "gear"},      {"gear", "gear_2"}, {"gear_3", "gear_3"},
                                  {"Gear", "Gear_4"},    {"Pièce", "Pièce"}, {"PIÈCE", "PIÈCE_2"},
                                  {"gear_2", "gear_2_2"}};
  // Case doesn't count, beyond ASCII either: Gear meets gear, finds _2 and _3 taken and becomes
  // Gear_4. A taken gear_2 gets a second number.
  for (const auto& [asked, given] : cases) EXPECT_EQ(names.MakeUniqueName(asked), given);
}

TEST(UniqueName, TenThousandNamesDifferWithoutRegardToCase) {
  UniqueName names;
  std::set<UTF8String> given;
  const char* const asked[] = {"A", "a", "A_2", "a", "a", "a"};
  for (int i = 0; i < 10'000; ++i) {
    const UTF8String name = names.MakeUniqueName(asked[i % 6]);
    EXPECT_TRUE(given.insert(name.ToUpper()).second) << name.Value();
  }
}

}  // namespace
}  // namespace ZEK

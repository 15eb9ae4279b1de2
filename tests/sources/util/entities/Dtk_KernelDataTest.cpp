/*
 * Checks Dtk_KernelData, which edits a run of small fields kept as one byte array attribute. A
 * field is a key byte, a length byte and then its value, lowest byte first. A Dtk_KernelData is
 * built from an attribute set, changed by its setters and put back with StoreIn. Many cases hold
 * damaged fields, which must neither be read past their end nor be lost when others are set.
 */
#include "sources/util/entities/Dtk_KernelData.h"

#include <gtest/gtest.h>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

const Dtk_string kAttribute = "#keepkerneldata";

Dtk_InfoPtr InfoWith(const Dtk_tab<char>& bytes) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->AddAttribute(kAttribute, bytes);
  return info;
}
Dtk_tab<char> BytesOf(const Dtk_Info& info) {
  return info.GetAttributePtr(kAttribute)->GetCharArray().value();
}

}  // namespace

TEST(Dtk_KernelDataTest, FindsTheFirstCompleteFieldIfItIsLongEnough) {
  // An empty field is stepped over, and a field of 8 bytes still yields its first four. One that
  // is too short for the type, or cut off, yields nothing. A length of -2 is 254 as an unsigned
  // byte, more than the six bytes left, so the search ends before key 5.
  const struct {
    Dtk_tab<char> bytes;
    std::optional<int32_t> value;  // under key 5
  } cases[] = {{{}, {}},
               {{5, 4, 42, 0, 0, 0}, 42},
               {{6, 4, 42, 0, 0, 0}, {}},
               {{7, 0, 5, 4, 42, 0, 0, 0, 5, 4, 43, 0, 0, 0}, 42},
               {{5, 8, 42, 0, 0, 0, 0, 0, 0, 0}, 42},
               {{5, 2, 42, 0, 7, 0}, {}},
               {{5, 4, 42, 0}, {}},
               {{5}, {}},
               {{7, -2, 5, 4, 42, 0, 0, 0}, {}}};
  for (const auto& [bytes, value] : cases)
    EXPECT_EQ(Dtk_KernelData(*InfoWith(bytes)).GetField<int32_t>(5), value)
        << testing::PrintToString(std::vector<char>(bytes.begin(), bytes.end()));
}

TEST(Dtk_KernelDataTest, TheIndexKnowsTheLastFieldOfAKey) {
  Dtk_KernelData data(*InfoWith({5, 4, 42, 0, 0, 0, 7, 0, 5, 4, 7, 0, 0, 0}));
  data.BuildFieldIndex();
  // Without the index the search would give 42, the first field. A field set after the index was
  // built must be found through it too, also with a key above 127.
  EXPECT_EQ(data.GetField<int32_t>(5), 7);
  EXPECT_EQ(data.GetField<int32_t>(6), std::nullopt);
  data.SetField(200, 9);
  EXPECT_EQ(data.GetField<int32_t>(200), 9);
}

TEST(Dtk_KernelDataTest, ABlockIsNoLongerThanTheBytesThatAreLeft) {
  const char bytes[] = {2, 0, 0, 0, 'a', 'b', -1, -1, -1, -1, 2, 0, 0, 0, 'c'};
  std::span<const char> rest = bytes;
  EXPECT_EQ(DtkXt_ReadSizedBlock(rest).value().back(), 'b');
  // A length of -1 stands for an empty block and uses up its four bytes. The last block claims two
  // bytes where one is left, so it fails and leaves all five in place.
  EXPECT_TRUE(DtkXt_ReadSizedBlock(rest).value().empty());
  EXPECT_FALSE(DtkXt_ReadSizedBlock(rest));
  EXPECT_EQ(rest.size(), 5u);
}

TEST(Dtk_KernelDataTest, SetsFieldsWithoutHarmToOthers) {
  // 0x0201 is stored as 1, 2. A field of the same length is overwritten, one of another length is
  // left alone, and a new field goes in front of a broken tail, since behind it no search would
  // reach it.
  const struct {
    Dtk_tab<char> before, after;
  } cases[] = {{{}, {5, 2, 1, 2}},
               {{7, 1, 9}, {7, 1, 9, 5, 2, 1, 2}},
               {{5, 2, 8, 8, 7, 1, 9}, {5, 2, 1, 2, 7, 1, 9}},
               {{5, 3, 8, 8, 8}, {5, 3, 8, 8, 8}},
               {{7, 1, 9, 6, 100, 1}, {7, 1, 9, 5, 2, 1, 2, 6, 100, 1}}};
  for (const auto& [before, after] : cases) {
    const Dtk_InfoPtr info = InfoWith(before);
    Dtk_KernelData data(*info);
    data.SetField<int16_t>(5, 0x0201);
    data.StoreIn(*info);
    EXPECT_EQ(BytesOf(*info), after);
  }
}

TEST(Dtk_KernelDataTest, SetsTheFirstByteOfAFieldOrAppendsOne) {
  // Only the first byte of the first field changes, and the rest of a longer field stays. A field
  // of length 0 has no byte to set, so nothing happens and none is added.
  const struct {
    Dtk_tab<char> before, after;
  } cases[] = {{{}, {5, 1, 'C'}},
               {{7, 1, 9, 5, 2, 8, 8}, {7, 1, 9, 5, 2, 'C', 8}},
               {{5, 1, 1, 5, 1, 2}, {5, 1, 'C', 5, 1, 2}},
               {{5, 0, 7, 1, 9}, {5, 0, 7, 1, 9}},
               {{6, -2, 5, 1, 9}, {5, 1, 'C', 6, -2, 5, 1, 9}},
               {{5, 2, 9}, {5, 1, 'C', 5, 2, 9}}};
  for (const auto& [before, after] : cases) {
    const Dtk_InfoPtr info = InfoWith(before);
    Dtk_KernelData data(*info);
    data.SetByteField(5, 'C');
    data.StoreIn(*info);
    EXPECT_EQ(BytesOf(*info), after);
  }
}

TEST(Dtk_KernelDataTest, EndPointsMoveWithTheCurve) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  const Dtk_transfo move({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 7});
  Dtk_KernelData::TransformCurvePoints(*info, move);
  EXPECT_EQ(info->GetAttributePtr(kAttribute), nullptr);

  Dtk_KernelData data(*info);
  for (const uint8_t key : {kKeptTrimStart, kKeptTrimEnd, kKeptCentre})
    data.SetField(key, Dtk_pnt{1, 2, 3});
  data.StoreIn(*info);
  // Three fields of 26 bytes: key, length and three doubles.
  EXPECT_EQ(BytesOf(*info).Count(), 3 * 26);
  Dtk_KernelData::TransformCurvePoints(*info, move);
  const Dtk_KernelData moved(*info);
  EXPECT_EQ(moved.GetField<Dtk_pnt>(kKeptTrimStart), (Dtk_pnt{1, 2, 10}));
  EXPECT_EQ(moved.GetField<Dtk_pnt>(kKeptTrimEnd), (Dtk_pnt{1, 2, 10}));
  // The centre is not moved along with the two trim points.
  EXPECT_EQ(moved.GetField<Dtk_pnt>(kKeptCentre), (Dtk_pnt{1, 2, 3}));
}

// The root object, the optional values and the display attributes of an entity.
#include <gtest/gtest.h>

#include "tests/ugw/om/RecordBlock.h"
#include "ugw/om/base/RootObject.h"
#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {
namespace {

// Checks that the root object, the optional values and the display flags of an entity survive
// being saved, and where the calls that fill them put things. ExpectRoundTrip writes one object,
// reads the bytes into a second and writes that one too: no bytes left over and an equal second
// dump mean that the reader took in what the writer put out. Both passes use the fixture's one
// block, so numbers given out while writing still hold while reading.
struct BaseRecords : testing::Test {
  // Written, read into the second object and written again.
  void ExpectRoundTrip(Serializable& written, Serializable& read, int format) {
    const auto bytes = Written(written, format, block);
    RFlux f(bytes, format, &block);
    f(read);
    EXPECT_EQ(f.Left(), 0u);
    EXPECT_EQ(WrittenHex(read, format, block), Hex(bytes));
  }

  RecordBlock block;
};

TEST_F(BaseRecords, RootObjectTellsWhoSaved) {
  // The sizes differ by one because the release text of format 60 is one character longer. For 45
  // they add up as 7 + 18 + 4 + 10 + 2 + 12 + 4 + 8 = 65, a text taking six bytes more than its
  // characters. A second trail would make both sizes larger, so the two calls below must leave
  // just one.
  for (const auto& [format, size] : {std::pair(45, 65u), std::pair(60, 66u)}) {
    OM::RootObject root, copy;
    root.AddSaveAuditTrail(format);
    root.AddSaveAuditTrail(format);
    root.SetNextID(41);
    EXPECT_EQ(Written(root, format, block).size(), size);
    EXPECT_EQ(root.nextID, 42);
    ExpectRoundTrip(root, copy, format);
    EXPECT_EQ(copy.trails.at(0).saves.at(0).lastTag, 41);
  }
}

// Bits 16 to 23 of a code tell the size of the record.
TEST_F(BaseRecords, RecordCodesAgreeWithTheShapes) {
  int count = 0;
  for (const ClassEntry& entry : BaseClasses()) {
    if (entry.base != "UGS::RM_complex_record") continue;
    const auto object = entry.make();
    const auto& record = dynamic_cast<const RM_complex_record&>(*object);
    // A double counts 4, a string 6, a link and an int 1 each. ATTDIS with three doubles, one link
    // and one int comes to 12 + 1 + 1 = 14. PBFMDP is the exception and has 11 in its code.
    const size_t size = 4 * record.doubles.size() +
                        6 * (record.strings3.size() + record.strings4.size()) +
                        record.links.size() + record.ints.size();
    const size_t inCode = static_cast<size_t>(record.GetRecordCode()) >> 16 & 0xFF;
    EXPECT_EQ(inCode, entry.name == "UGS::PBFMDP" ? 11 : size) << entry.name;
    ++count;
  }
  // Without this count the loop would also pass if the filter on the base class let nothing
  // through.
  EXPECT_EQ(count, 23);
}

TEST_F(BaseRecords, FlagsWord) {
  RM_displayable_entity entity, copy;
  entity.isShown = false;
  entity.flagBit5 = entity.flagBit6 = true;
  entity.lineWidth = 13;
  entity.lineFont = 7;
  const std::string written45 = WrittenHex(entity, 45, block);
  const std::string written60 = WrittenHex(entity, 60, block);
  // Low byte first this is 0x1D64: font 7 from bit 10 (0x1C00), width class 1 from bit 8 (0x100),
  // bits 5 and 6 (0x60), and 4 for an entity that isn't shown. Format 60 keeps the width itself
  // from bit 15, so 13 adds 0x68000 there.
  EXPECT_EQ(written45.substr(written45.size() - 5), "64 1D");
  EXPECT_EQ(written60.substr(written60.size() - 23), "64 9C 46 00 FF 7F 01 00");
  ExpectRoundTrip(entity, copy, 45);
  ExpectRoundTrip(entity, copy, 60);

  for (const auto& [width, index] : {std::pair(0.065, 0u), std::pair(0.155, 5u), std::pair(0.6, 9u),
                                     std::pair(5.0, 13u), std::pair(-1.0, 0u)}) {
    EXPECT_EQ(RM_displayable_entity::GetWidthIndex(width), index) << width;
  }
}

// Format 45 knows three widths and eight fonts.
TEST_F(BaseRecords, WidthsAndFontsOfFormat45) {
  RM_displayable_entity entity, copy;
  entity.lineFont = 9;
  // Each pair is the width written and the width read back. The three classes come back as 8, 10
  // and 12, and font 9, which has no place among eight, comes back as 1.
  for (const auto& [width, read] :
       {std::pair(0u, 10u), {1, 8}, {9, 8}, {10, 10}, {11, 12}, {13, 12}}) {
    entity.lineWidth = width;
    ExpectRoundTrip(entity, copy, 45);
    EXPECT_EQ(copy.lineWidth, read) << width;
    EXPECT_EQ(copy.lineFont, 1u);
  }

  auto bytes = Written(entity, 45, block);
  // The last byte is the high half of the flags word, and its two low bits hold the width class.
  // The copy still has width 12 from the loop, so the 10 below must come from reading the unknown
  // class.
  bytes.back() |= std::byte{3};  // a class of widths that doesn't exist
  RFlux(bytes, 45, &block)(copy);
  EXPECT_EQ(copy.lineWidth, 10u);
}

TEST_F(BaseRecords, RecordsOfOneCodeJoin) {
  using OM::OptPointerValue;
  const auto named = [](const char* name) {
    const auto record = MakeShared<NAMREC>();
    record->strings3[0] = name;
    return record;
  };
  RM_entity entity, copy;
  auto& values = entity.GetOptPointerValue();
  values.AddRecordArea(65600, 1);
  values.AddComplexRecord(named("a"));
  values.AddDoubleRecordArea(7, {1, 2});
  // Joins the area of "a" although an area of doubles was added in between. "d" comes without
  // kJoin and starts an area of its own, which makes four items, and FindValue returns the earlier
  // of the two areas with this code.
  values.AddComplexRecord(named("b"), OptPointerValue::kJoin);
  values.AddComplexRecord(named("c"), OptPointerValue::kJoin);
  values.AddComplexRecord(named("d"));
  ASSERT_EQ(values.stack.items.size(), 4u);

  const auto area = entity.FindValue<RM_complex_record_area>(NAMREC::kRecordCode);
  ASSERT_TRUE(area);
  EXPECT_EQ(values.stack.items[1], area);
  std::string names;
  for (const auto& item : area->value) names += item.GetObject()->strings3[0].text;
  EXPECT_EQ(names, "abc");
  EXPECT_EQ(entity.FindValue<RM_int_record_area>(65600), nullptr);  // another kind of area

  ExpectRoundTrip(entity, copy, 45);
  ExpectRoundTrip(entity, copy, 60);
}

TEST_F(BaseRecords, OptionalValuesStandFirst) {
  RM_entity entity;
  const auto a = MakeShared<NAMREC>(), b = MakeShared<NAMREC>();
  entity.AddSubObject(a);
  entity.AddSubObject(b);
  EXPECT_EQ(entity.FindValue(1), nullptr);
  entity.GetOptPointerValue();

  ASSERT_EQ(entity.subObjects.items.size(), 3u);
  EXPECT_EQ(entity.subObjects.items[0].get(), &entity.GetOptPointerValue());
  // A new sub-object goes in front of the earlier ones, so b stands before a. The optional values
  // were made last and stand before both.
  EXPECT_EQ(entity.subObjects.items[1], b);
  EXPECT_EQ(entity.subObjects.items[2], a);

  entity.RemoveOptPointerValues("first_record_area");
  EXPECT_EQ(entity.subObjects.items.size(), 2u);
}

// In the later formats they are optional values too, and may be there before the name.
TEST_F(BaseRecords, ANameDoesNotGoAmongTheUserAttributes) {
  RM_entity entity;
  // This list has the same class as the optional values and differs only in its attribute name, so
  // looking for the class alone would put the name in here.
  const auto attributes = MakeShared<OM::OptPointerValue>("m_userAttributeList");
  entity.AddSubObject(attributes);
  entity.GetOptPointerValue().SetName("a");
  EXPECT_TRUE(attributes->stack.items.empty());
  EXPECT_TRUE(entity.FindValue(NAMREC::kRecordCode));
}

TEST_F(BaseRecords, TheOwnerSharesThePartTableIndex) {
  const auto owner = MakeShared<RM_entity>();
  RM_entity entity;
  owner->indexInRMPartTab = 5;
  entity.SetOwner(owner);
  EXPECT_EQ(entity.indexInRMPartTab, 5);
  entity.indexInRMPartTab = 7;
  // Now both have an index and the entity's 7 replaces the owner's 5. In the first call the entity
  // had none of its own and took the owner's.
  entity.SetOwner(owner);
  EXPECT_EQ(owner->indexInRMPartTab, 7);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

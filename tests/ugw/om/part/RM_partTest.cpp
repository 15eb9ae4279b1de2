// The part table: lists of records that a file stores as chains.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/part/ReferenceSets.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PartTable : RecordFields {
  // Added first, so the part is object 0 of the block, which Reopen relies on, and the records of
  // a test count from 1.
  ShaPtr<RM_part> part = Add<RM_part>();

  ShaPtr<CSET> AddRecord(int32_t code) {
    const auto record = Add<CSET>();
    part->AddToPartTab(code, record);
    return record;
  }

  // Writes the block's objects and reads them into new ones.
  void Reopen(int format) {
    std::vector<std::vector<std::byte>> files;
    // A link is written as the number of the object that is in the block at that moment, so
    // everything is written before the first object is replaced.
    for (const auto& object : block.objects) files.push_back(Written(*object, format, block));
    for (auto& object : block.objects) object = FindClass(object->GetClassName())->make();
    // Reading turns numbers back into links to the block's objects, so the new ones must all be in
    // place by now.
    for (size_t i = 0; i < files.size(); ++i) RFlux(files[i], format, &block)(*block.objects[i]);
    // The old objects may hold each other in rings; ReleaseGraph takes them apart, starting from
    // the old part that exchange hands over.
    ReleaseGraph({std::exchange(part, DynamicCast<RM_part>(block.objects[0]))});
  }

  int32_t NumberOfNext(int32_t record) {
    // In a chain the owner leads to the next record. -1 means that there is none.
    const auto& entity = dynamic_cast<const RM_entity&>(*block.objects.at(size_t(record)));
    return entity.owner ? block.IndexOf(*entity.owner.Target()) : -1;
  }
};

TEST_F(PartTable, Fields) {
  AddRecord(53);
  AddRecord(2);
  AddRecord(2);
  AddRecord(300);
  part->link = Add();
  part->flags = 7;
  const std::string name = "03 0F 00 00 00 55 47 5F 41 50 50 5F 47 41 54 45 57 41 59 00 ";
  // Format 45 has 256 places, one for each code, with the first record of its chain: 2 empty, code
  // 2, 50 empty, code 53, 202 empty. Code 300 has no place there. Format 60 stores the heads 2, 1,
  // 4 and, further on, their codes 2, 0x35 = 53 and 0x12C = 300, in rising order.
  ExpectFields(*part,
               "FF*8 02 00 00 00 FF*200 01 00 00 00 FF*808 "
               "00 FF*4 05 00 00 00 07 00 00 00",
               "01 03 00 00 00 02 00 00 00 01 00 00 00 04 00 00 00 "
               "00 FF*4 05 00 00 00 FF*4 "
               "01 03 00 00 00 02 00 00 00 35 00 00 00 2C 01 00 00 " +
                   name + "FF FF 20 01 01 01 00 08 0A 0C");
  EXPECT_THAT(Referenced(*part), ElementsAre(2, 3, 1, 4, 5));
  EXPECT_EQ(part->GetFirstInPartTab(300)->indexInRMPartTab, 94);
  EXPECT_EQ(part->GetFirstInPartTab(53)->indexInRMPartTab, 53);
}

TEST_F(PartTable, ChainsBecomeListsAgain) {
  for (int i = 0; i < 3; ++i) AddRecord(53);
  // The last record of a chain leads back to the first in format 45 and nowhere in format 60.
  for (const auto& [format, behindLast] : {std::pair(45, 1), {60, -1}}) {
    Reopen(format);
    EXPECT_THAT(Referenced(*part), ElementsAre(1));
    EXPECT_EQ(NumberOfNext(1), 2);
    EXPECT_EQ(NumberOfNext(2), 3);
    EXPECT_EQ(NumberOfNext(3), behindLast);

    part->PrepareForSave();
    // A second call must change nothing, though the owners that formed the chain are gone by then.
    part->PrepareForSave();
    EXPECT_THAT(Referenced(*part), ElementsAre(1, 2, 3));
    EXPECT_EQ(NumberOfNext(1), -1);
  }
}

TEST_F(PartTable, AChainEndsAtTheFirstRepeat) {
  for (int i = 0; i < 3; ++i) AddRecord(53);
  Reopen(60);
  const auto second = DynamicCast<RM_entity>(block.objects[2]);
  // The ring 2, 3, 2 leaves out the head, so a walk that only looks for the first record would
  // never end.
  DynamicCast<RM_entity>(block.objects[3])->owner = second;
  part->PrepareForSave();
  EXPECT_THAT(Referenced(*part), ElementsAre(1, 2, 3));
}

TEST_F(PartTable, ARecordHasOnePlace) {
#ifdef NDEBUG
  constexpr bool kStops = false;
#else
  constexpr bool kStops = true;
#endif
  const auto first = AddRecord(53), second = AddRecord(53), third = AddRecord(53);
  EXPECT_DEBUG_DEATH(part->AddToPartTab(53, first), "listed already");
  EXPECT_FALSE(part->HasRecordInTwoLists());
  EXPECT_THAT(part->GetPartTabList(53), ElementsAre(first, second, third));

  // In a debug build the call dies in a child process, and this part never sees it. In a release
  // build it returns: the list of 64 stays empty, but the part remembers the conflict. Adding to
  // the same list twice, as above, is no conflict.
  EXPECT_DEBUG_DEATH(part->AddToPartTab(64, first), "listed already");
  EXPECT_EQ(part->HasRecordInTwoLists(), !kStops);
  EXPECT_THAT(part->GetPartTabList(64), IsEmpty());
}

TEST_F(PartTable, SettingsAreFoundByTheirClass) {
  AddRecord(53);
  EXPECT_EQ(part->Find<ACOM_parameter>(), nullptr);
  const auto parameter = Add<ACOM_parameter>();
  parameter->applicationName = "X";
  part->AddToPartTab(653, parameter);
  EXPECT_EQ(part->Find<ACOM_parameter>(), parameter);
  EXPECT_EQ(part->GetFirstInPartTab(54), nullptr);
  // The part's own fields in format 60 take the name from the settings record.
  EXPECT_THAT(OwnFields(*part, 60), testing::HasSubstr("03 02 00 00 00 58 00 FF FF"));
}

// The writer gives the part its own.
TEST_F(PartTable, UserAttributesOfTheSeedAreDropped) {
  AddRecord(11)->AddSubObject(MakeShared<OM::OptPointerValue>("m_userAttributeList"));
  Reopen(60);
  part->PrepareForSave();
  EXPECT_THAT(part->GetFirstInPartTab(11)->subObjects.items, IsEmpty());
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

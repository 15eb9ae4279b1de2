#include "ugw/om/registry/ObjectFactory.h"

#include <gtest/gtest.h>

#include <set>

#include "tests/ugw/om/RecordBlock.h"
#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {
namespace {

using Names = std::vector<std::string_view>;

// "UGS::SO" is never made by its name, "UGS::Own" is no class of this system.
TEST(ObjectFactory, TakesTheNearestKnownClass) {
  // If a class that can be made is found, the object is of that class and has its name: Own before
  // DPLANE gives DPLANE. If there are only bases behind it, as in the third and fourth case, the
  // object keeps the first name.
  const struct {
    Names ancestry;
    std::string_view className;
  } cases[] = {
      {{"UGS::DPLANE", "UGS::SO", "UGS::RM_displayable_entity"}, "UGS::DPLANE"},
      {{"UGS::Own", "UGS::DPLANE", "UGS::SO", "UGS::RM_displayable_entity"}, "UGS::DPLANE"},
      {{"UGS::SO", "UGS::RM_displayable_entity", "UGS::RM_entity"}, "UGS::SO"},
      {{"UGS::Own", "UGS::RM_displayable_entity", "UGS::RM_entity"}, "UGS::Own"},
      {{"UGS::OM::TaggedObject", "UGS::OM::StorableObject"}, "UGS::OM::TaggedObject"},
      {{"UGS::CUTTER_display"}, "UGS::CUTTER_display"},
  };
  for (const auto& [ancestry, className] : cases) {
    const auto object = CreateStorableObject(ancestry);
    ASSERT_TRUE(object) << className;
    EXPECT_EQ(object->GetClassName(), className);
  }
  // The name is that of the unknown class, but the type is the nearest known base, so code that
  // works on the base still finds the object.
  EXPECT_TRUE(DynamicCast<RM_displayable_entity>(
      CreateStorableObject(Names{"UGS::Own", "UGS::RM_displayable_entity", "UGS::RM_entity"})));

  // Names must match exactly, including case. NAMREC is a sub-object, which can't be made as a
  // storable one.
  for (std::string_view name : {"", "UGS::", "UGS::dplane", "UGS::DPLANE2", "UGS::NAMREC"}) {
    EXPECT_FALSE(CreateStorableObject(Names{name})) << name;
  }
}

TEST(ObjectFactory, MakesSubObjectsOfKnownClassesOnly) {
  EXPECT_EQ(CreateSubObject("UGS::NAMREC")->GetClassName(), "UGS::NAMREC");
  for (std::string_view name : {"UGS::RM_complex_record", "UGS::OM::SubObject", "UGS::DPLANE"}) {
    EXPECT_FALSE(CreateSubObject(name)) << name;
  }
}

// Twelve bytes of a versioned object: its versions, and eight that only its own class knows.
TEST(ObjectFactory, KeepsWhatItCannotRead) {
  TestBlock block;
  const Names ancestry = {"UGS::Own", "UGS::OM::VersionedObject"};
  std::vector<std::byte> bytes(12);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::byte(i);

  const auto object = CreateStorableObject(ancestry);
  RFlux f(bytes, 45, &block);
  f(*object);
  // Byte i holds the value i, so bytes 2 and 3, low byte first, give 0x0302.
  EXPECT_EQ(DynamicCast<OM::VersionedObject>(object)->versionMax, 0x0302);
  EXPECT_EQ(Written(*object, 45, block), bytes);

  // Three bytes end inside the second version. Only bytes behind the known fields may be left
  // unread; missing ones are an error.
  RFlux tooShort = RFlux(bytes, 45, &block).Slice(3);
  EXPECT_THROW(tooShort(*object), FluxError);
}

// Follows the names of the bases up to the root. An entry counts as derived from itself, and a
// base that FindClass doesn't know ends the walk.
bool DerivesFrom(const ClassEntry* entry, std::string_view root) {
  while (entry && entry->name != root) entry = FindClass(entry->base);
  return entry != nullptr;
}

// Of the 357 classes, two storable ones belong to the blocks and five are plain values.
TEST(ObjectFactory, KnowsAllClasses) {
  std::set<std::string_view> names;
  int storable = 0, subObjects = 0, madeStorable = 0, madeSubObjects = 0;
  for (const ClassEntry& entry : AllClasses()) {
    names.insert(entry.name);
    storable += DerivesFrom(&entry, "UGS::OM::StorableObject");
    subObjects += DerivesFrom(&entry, "UGS::OM::SubObject");
    madeStorable += entry.make && CreateStorableObject(Names{entry.name});
    madeSubObjects += CreateSubObject(entry.name) != nullptr;
  }
  EXPECT_EQ(AllClasses().size(), 357u - 2 - 5);
  // A name listed twice would make the set smaller than the table.
  EXPECT_EQ(names.size(), AllClasses().size());
  EXPECT_EQ(storable, 188 - 2);
  EXPECT_EQ(subObjects, 163);
  EXPECT_EQ(madeStorable, 129);
  EXPECT_EQ(madeSubObjects, 127);
}

TEST(ObjectFactory, ClassesWithoutAModelKeepNameAndBytes) {
  RecordBlock block;
  EXPECT_EQ(UnreadClasses().size(), 52u);
  for (const UnreadClass& unread : UnreadClasses()) {
    for (int format : {45, 60}) {
      const auto object = CreateStorableObject(Names{unread.name});
      ASSERT_TRUE(object) << unread.name;
      auto bytes = Written(*object, format, block);
      // Three bytes more than the object wrote: it must take them as the rest that it can't read,
      // and write them again at the end.
      bytes.insert(bytes.end(), {std::byte{1}, std::byte{2}, std::byte{3}});
      RFlux(bytes, format, &block)(*object);
      EXPECT_EQ(object->GetClassName(), unread.name);
      EXPECT_EQ(Written(*object, format, block), bytes) << unread.name;
    }
  }
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

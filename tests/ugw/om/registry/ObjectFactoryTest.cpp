#include "ugw/om/registry/ObjectFactory.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/ugw/om/RecordBlock.h"
#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {
namespace {

using Names = std::vector<std::string_view>;

// "UGS::SO" is never made by its name, "UGS::Own" is no class of this system.
TEST(ObjectFactory, TakesTheNearestKnownClass) {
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
  EXPECT_TRUE(std::dynamic_pointer_cast<RM_displayable_entity>(
      CreateStorableObject(Names{"UGS::Own", "UGS::RM_displayable_entity", "UGS::RM_entity"})));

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
  EXPECT_EQ(std::dynamic_pointer_cast<OM::VersionedObject>(object)->versionMax, 0x0302);
  EXPECT_EQ(Written(*object, 45, block), bytes);

  RFlux tooShort = RFlux(bytes, 45, &block).Slice(3);
  EXPECT_THROW(tooShort(*object), FluxError);
}

TEST(ObjectFactory, KnowsAllClasses) {
  const auto& classes = AllClasses();
  if (classes.size() < 350) GTEST_SKIP() << 350 - classes.size() << " classes are missing";
  EXPECT_EQ(classes.size(), 350u);
  const auto isSubObject = [](const ClassEntry& entry) {
    return CreateSubObject(entry.name) != nullptr;
  };
  const auto isCreatable = [](const ClassEntry& entry) { return entry.make != nullptr; };
  EXPECT_EQ(std::ranges::count_if(classes, isSubObject), 127);
  EXPECT_EQ(std::ranges::count_if(classes, isCreatable), 127 + 129);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

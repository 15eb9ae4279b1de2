/*
 * Gives parts to a registry and checks the file names and identities they come out with, then adds
 * instances to a parent and checks their tags. Names must differ by more than case, while Find
 * goes by the name as given.
 */
#include "ugw/writer/session/PartRegistry.h"

#include <gmock/gmock.h>

#include <string_view>

#include "sources/util/entities/Dtk_Info.h"

namespace Dtk_Ugw {
namespace {

using testing::ElementsAre;

TEST(PartRegistry, EveryPartGetsANameThatAFileCanHaveAndNoOtherHas) {
  // The order matters. GEAR:1 becomes GEAR_1, which is taken but for case, and so is GEAR_1_2,
  // which leaves _3.
  const struct {
    std::string_view given, name;
  } parts[] = {
      {"a.b/c", "a_b_c"},
      {R"(..\:*?"<>|)", "__________"},
      {"M8 bolt", "M8 bolt"},
      {"àâèéêëîïôöûç", "aaeeeeiioouc"},
      {"PIÈCE áùü 歯車", "PIÈCE áùü 歯車"},
      {"gear.1", "gear_1"},
      {"gear_1", "gear_1_2"},
      {"GEAR:1", "GEAR_1_3"},
      {"gear_1_2", "gear_1_2_2"},
      {"Model", "Model_2"},  // the root's, but for case
  };
  PartRegistry registry;
  const auto add = [&](const PartEntry& entry) -> const PartEntry& {
    return registry.Register(std::make_unique<PartEntry>(entry));
  };
  const PartEntry& root = add(registry.NewRoot("model"));
  for (const auto& [given, name] : parts) {
    ASSERT_EQ(registry.Find(given), nullptr) << given;
    EXPECT_EQ(add(registry.NewComponent(given)).name.ToUtf8(), name);
  }
  // Later registrations must not rename earlier parts.
  for (const auto& [given, name] : parts) EXPECT_EQ(registry.Find(given)->name.ToUtf8(), name);
  EXPECT_EQ(root.identity, "vasteli.GenuineInt.1429263878.0.448.0");
  EXPECT_EQ(registry.Find("Model")->identity, "vasteli.GenuineInt.1429263878.0.448.10");
}

TEST(PartRegistry, EachInstanceHasTagsOfItsOwn) {
  PartEntry parent, a, b;
  EXPECT_EQ(parent.configurationTag, -1);
  // The second instance of a still gets tags of its own, and adding instances also sets the
  // configuration tag.
  for (const PartEntry* part : {&a, &b, &a}) parent.AddInstance(*part, {}, nullptr);
  EXPECT_THAT(parent.instanceTags, ElementsAre(0x10000000, 0x10000001, 0x10000002));
  EXPECT_THAT(parent.componentTags, ElementsAre(0x20000000, 0x20000001, 0x20000002));
  EXPECT_EQ(parent.configurationTag, 0x30000000);
}

}  // namespace
}  // namespace Dtk_Ugw

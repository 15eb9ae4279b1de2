// Layers, groups, reference sets and attributes.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/part/GROUP.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/ReferenceSets.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using PartRecords = RecordFields;

constexpr int32_t kNumbers = 0x10040;

TEST_F(PartRecords, ApplicationParameter) {
  ACOM_parameter parameter;
  const auto area = parameter.FindValue<RM_int_record_area>(kNumbers);
  ASSERT_TRUE(area);
  EXPECT_EQ(area->value, JLTab<int32_t>(90));
  parameter.applicationName = "AB";
  // The first string holds the bytes in format 45, the second those in format 60. The length 3
  // counts the closing zero: 41 42 00.
  ExpectFields(parameter, "03 03 00 00 00 41 42 00", "03 03 00 00 00 41 42 00");

  LayerMasks masks;
  masks.visible[1] = masks.visible[256] = masks.selectable[32] = true;
  parameter.SetLayerMasks(masks);
  parameter.SetWorkLayer(7);
  parameter.SetUnitFlag(false);
  // Bit n lies in word n / 32 at place n % 32. The visible mask starts at bit 2208, so layer 1 is
  // bit 2209 = 69 * 32 + 1 and gives 2 in word 69. The selectable mask starts at 1632, so layer 32
  // is bit 1664 = 52 * 32 and gives 1 in word 52.
  JLTab<int32_t> expected(90);
  expected[49] = 2;
  expected[50] = 7;
  expected[52] = 1;  // bit 1632 + 32
  expected[69] = 2;  // bit 2208 + 1
  expected[77] = 1;  // bit 2208 + 256
  // The area was fetched before the setters ran, so they have to change it in place and not put a
  // new one there.
  EXPECT_EQ(area->value, expected);
  parameter.SetUnitFlag(true);
  EXPECT_EQ(area->value[49], 1);
}

TEST_F(PartRecords, LayerSettings) {
  LAYER_parameter parameter;
  LayerMasks masks;
  masks.visible.set();
  masks.selectable[9] = true;
  parameter.SetLayerMasks(masks);
  parameter.SetWorkLayer(5);
  // Each mask takes 68 bytes. Layer 9 is bit 1 of byte 1, hence 02. FE shows that bit 0 stays
  // clear although set() turned it on, and the lone 01 in byte 32 is layer 256.
  const std::string selectable = "00 02 00*66 ", visible = "FE FF*31 01 00*35 ";
  ExpectFields(parameter, "",
               selectable + visible + selectable + visible + "05 00 00 00 01 00 00 00");

  // In format 45 the masks are in a record area; writing again doesn't add another.
  Written(parameter, 45, block);
  const auto bytes = Written(parameter, 45, block);
  EXPECT_EQ(parameter.GetOptPointerValue().stack.items.size(), 1u);
  LAYER_parameter copy;
  RFlux(bytes, 45, &block)(copy);
  EXPECT_EQ(copy.selectable, parameter.selectable);
  EXPECT_EQ(copy.visible, parameter.visible);
  EXPECT_EQ(copy.FindValue<RM_int_record_area>(kNumbers)->value.size(), 51u);
}

TEST_F(PartRecords, Group) {
  GROUP group("Sub");
  ExpectFields(group, "FF FF 01 00", "FF FF 02 00 00 00 FF*4 00*5 01 00 00 00");
  // The name isn't among the fields compared above: it is in a NAMREC inside a record area, found
  // by its record code.
  const auto name = group.FindValue<RM_one_complex_record_area>(NAMREC::kRecordCode);
  ASSERT_TRUE(name);
  EXPECT_EQ(name->value.GetObject()->strings3[0].text, "Sub");
  EXPECT_TRUE(group.FindValue<RM_one_complex_record_area>(ATTDIS::kRecordCode));
  EXPECT_EQ(group.rmeFlags, 3);
}

TEST_F(PartRecords, ReferenceSetsOfFormat45) {
  ASSY_reference_design_model design;
  EXPECT_EQ(design.layer, 257);
  ExpectFields<ES_base_reference_set>(design, "FF FF 01", "FF FF 01");

  // A single member gets into the file through its own list.
  auto& values = design.GetOptPointerValue();
  values.AddLinkRecord(ASSY_reference_design::kMembers, Add());
  EXPECT_THAT(Referenced(design), IsEmpty());
  // Joined to the first, this member makes a list of two, and now the design refers to both. The
  // numbers are places in the block, in the order of Add.
  values.AddLinkRecord(ASSY_reference_design::kMembers, Add(), OM::OptPointerValue::kJoin);
  EXPECT_THAT(Referenced(design), ElementsAre(0, 1));
}

TEST_F(PartRecords, ReferenceSetsOfFormat60) {
  const auto bodies = Add<Assy::ReferenceSetContents>(), models = Add<Assy::ReferenceSetContents>();
  Assy::ReferenceSet set(true);
  set.solidBodies = bodies;
  set.facetModels = models;
  const std::string links = "00 00 00 00 FF*4 01 00 00 00";
  ExpectFields(set, links, links);
  EXPECT_THAT(Referenced(set), ElementsAre(0, 1));

  bodies->AddMembers(std::vector{models});
  bodies->AddMembers(std::vector{bodies, models});
  // Three members, 1, 0 and 1 again: AddMembers appends in the given order and keeps repeats.
  const std::string members = "01 03 00 00 00 01 00 00 00 00*4 01 00 00 00";
  ExpectFields(*bodies, members, members);
}

TEST_F(PartRecords, SetsOfComponents) {
  const auto first = Add(), second = Add();
  CSET set;
  set.firstLinks = {first};
  set.members.resize(2);
  set.members[0] = second;
  set.number = 3;
  // Each list has a leading 01 and its count. An empty link keeps its place as FF*4, but
  // Referenced leaves it out.
  const std::string fields = "01 01 00*7 01 02 00 00 00 01 00 00 00 FF*4 03 00";
  ExpectFields(set, fields, fields);
  EXPECT_THAT(Referenced(set), ElementsAre(1));

  const auto made = MakeComponentSet("Current", second);
  // Sixteen places: nine empty ones (36 bytes), the component as the tenth, then six empty ones
  // (24 bytes). Without a component there are no places at all.
  const std::string tenth = "00 01 10 00 00 00 FF*36 01 00 00 00 FF*24 FF FF";
  ExpectFields(*made, tenth, tenth);
  EXPECT_THAT(MakeComponentSet("Current", nullptr)->members, IsEmpty());

  MNT_navigation_data navigation;
  navigation.navLinks[MNT_navigation_data::kPlaceOfDesign] = second;
  const std::string slots = "01 10 00 00 00 FF*28 01 00 00 00 FF*32";
  ExpectFields(navigation, slots, slots);
}

TEST_F(PartRecords, UserAttributes) {
  Attr::LWStringCAttribute attribute("A", "BC", "D");
  attribute.flags = 0x100;
  const std::string value = "00 01 00 00 04 02 00 00 00 41 00 04 03 00 00 00 42 43 00 ";
  const std::string category = "04 02 00 00 00 44 00";
  // Seen through LWStringTAttribute, the flags and the first two strings come ahead of the
  // category; the class's own fields are the category alone.
  ExpectFields<Attr::LWStringTAttribute>(attribute, value + category, value + category);
  ExpectFields(attribute, category, category);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

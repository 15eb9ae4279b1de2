#include "ugw/writer/part/RecordAttributes.h"

#include <gmock/gmock.h>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {
namespace {

using namespace Stored;
using Sample::MetaData;
using testing::ElementsAre;
using testing::IsEmpty;

struct RecordAttributes : testing::Test {
  static ShaPtr<UGS::COLOR_table> Palette() {
    const auto table = MakeShared<UGS::COLOR_table>();
    for (double red : {0.0, 1.0, 0.5, 0.1}) {
      const auto color = MakeShared<UGS::CLRDEF>();
      color->doubles = {red, 0, 0};
      table->GetOptPointerValue().AddComplexRecord(color, UGS::OM::OptPointerValue::kJoin);
    }
    return table;
  }

  const ModelSession session;  // colours and line types live in it
  Dtk_InfoPtr info = Dtk_Info::Create();
  UGS::RM_displayable_entity record;
};

TEST_F(RecordAttributes, Display) {
  SetDisplayFromInfo(record, nullptr, nullptr);
  EXPECT_EQ(record.color, kNoColor);

  info->SetLayer(257);
  info->SetColor({120, 0, 0});
  info->SetBlankedStatus(1);
  info->SetCurveThicknessInMM(0.35);
  info->SetCurveLineType(3);
  SetDisplayFromInfo(record, info, Palette().get());
  EXPECT_EQ(record.layer, 257);
  EXPECT_EQ(record.color, 2);
  EXPECT_FALSE(record.isShown);
  EXPECT_EQ(record.lineWidth, 8u);
  EXPECT_EQ(record.lineFont, 3u);

  // Without colour and with a layer that NX doesn't have.
  const Dtk_InfoPtr plain = Dtk_Info::Create();
  plain->SetLayer(258);
  SetDisplayFromInfo(record, plain, Palette().get());
  EXPECT_EQ(record.layer, 257);
  EXPECT_EQ(record.color, 2);
  EXPECT_TRUE(record.isShown);

  plain->SetColor({.alpha = 128});  // translucent, but of no colour: not black
  SetDisplayFromInfo(record, plain, Palette().get());
  EXPECT_EQ(record.color, 2);
}

TEST_F(RecordAttributes, Names) {
  info->SetName("Pièce");
  SetNameFromInfo(record, info, "NXNAME");
  EXPECT_THAT(record.subObjects.items, IsEmpty());
  SetNameFromInfo(record, info);
  EXPECT_EQ(NameOf(record),
            "Pi\xC3\xA8"
            "ce");

  UGS::RM_entity other;
  info->AddAttribute("NXNAME", Dtk_string("X"));
  SetNameFromInfo(other, info, "NXNAME");
  EXPECT_EQ(NameOf(other), "X");
}

TEST_F(RecordAttributes, UserAttributesOfFormat45) {
  SetUserAttributes(record, {MetaData("A", "1"), MetaData("B", "2", "C"), MetaData("D", "")}, 45);
  ASSERT_EQ(record.GetOptPointerValue().stack.items.size(), 1u);
  EXPECT_THAT(UserAttributesOf(record), ElementsAre("A", "1", "B", "2", "D", ""));
}

// They have a container of their own, and names and links another.
TEST_F(RecordAttributes, UserAttributesOfFormat60) {
  SetUserAttributes(record, {}, 60);
  EXPECT_EQ(SetUserAttributesFromInfo(record, nullptr, 60), -1);
  EXPECT_THAT(record.subObjects.items, IsEmpty());

  info->SetMetaData({MetaData("A", "1"), MetaData("B", "2", "C")});
  EXPECT_EQ(SetUserAttributesFromInfo(record, info, 60), 0);
  record.GetOptPointerValue().SetName("X");
  ASSERT_EQ(record.subObjects.items.size(), 2u);
  const auto& list = dynamic_cast<const UGS::OM::OptPointerValue&>(*record.subObjects.items[1]);
  EXPECT_EQ(list.attributeName, "m_userAttributeList");
  ASSERT_EQ(list.stack.items.size(), 2u);
  EXPECT_EQ(list.stack.items[0]->GetClassName(), "UGS::Attr::LWStringTAttribute");
  const auto& last = dynamic_cast<const UGS::Attr::LWStringCAttribute&>(*list.stack.items[1]);
  EXPECT_THAT((std::vector{last.title.text, last.value.text, last.category.text}),
              ElementsAre("B", "2", "C"));
}

TEST_F(RecordAttributes, Translucency) {
  EXPECT_EQ(GetTranslucency(nullptr), std::nullopt);
  EXPECT_EQ(GetTranslucency(info), std::nullopt);
  for (const auto& [alpha, percent] : {std::pair(0, 100), {128, 49}, {255, 0}, {300, 0}}) {
    info->SetColor({1, 2, 3, alpha});
    EXPECT_EQ(GetTranslucency(info), percent);
  }
}

TEST_F(RecordAttributes, JtBody) {
  UGS::RM_part part;
  part.AddToPartTab(28, Palette());
  info->SetName("mesh");
  info->SetColor({250, 0, 0});
  const auto body = CreateJtBody(part, info);
  EXPECT_THAT(part.GetPartTabList(139), ElementsAre(body));
  EXPECT_EQ(NameOf(*body), "mesh");
  const auto level = DynamicCast<UGS::Facet::JT::BodyLOD>(body->levels.at(0).GetObject());
  ASSERT_TRUE(level);
  EXPECT_THAT(level->colors, ElementsAre(1));
}

}  // namespace
}  // namespace Dtk_Ugw

/*
 * Checks metadata items, each with a title, value, type, unit and category, and their storage as
 * one string attribute. SetMetaData joins the items into length-prefixed fields and GetMetaData
 * splits them again, so texts may hold any character, even the separator. Formulas are packed into
 * the type and value of an item in a similar way, and the last test converts items from and to
 * properties.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "sources/util/entities/Dtk_Properties.h"

namespace {

const Dtk_string kListKey = "#DtkMetadata";

Dtk_string RandomText(std::mt19937& random) {
  std::u16string text;
  // The digits and @ imitate the length marks of the stored form. The last piece takes two UTF-16
  // units, which shows up any mix-up between units and characters. The text may also be empty.
  const std::u16string_view pieces[] = {u"@", u"7", u"10@", u"a", u"-", u" ", u"\U0001F527"};
  for (size_t i = random() % 6; i > 0; --i) text += pieces[random() % std::size(pieces)];
  return std::u16string_view(text);
}

TEST(MetaData, SurvivesTheAttributeSet) {
  // A fixed seed repeats the same texts on every run.
  std::mt19937 random(3);
  for (int round = 0; round < 1000; ++round) {
    Dtk_tab<Dtk_MetaDataPtr> items;
    for (size_t i = 1 + random() % 4; i > 0; --i) {
      const auto text = [&] { return RandomText(random); };
      items.PushBack(random() % 2
                         ? Dtk_MetaData::CreateMetaData(MetaDataTypeEnum::TypeParameter, text(),
                                                        text(), text())
                         : Dtk_MetaDataWithUnit::CreateMetaDataWithUnits(
                               MetaDataTypeEnum::Unknown, text(), text(), text() + "m", text()));
      items[items.Count() - 1]->SetCategory(text());
    }
    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->SetMetaData(items);
    const Dtk_tab<Dtk_MetaDataPtr> read = info->GetMetaData();
    ASSERT_EQ(read.Count(), items.Count());
    for (size_t i = 0; i < items.Count(); ++i) {
      EXPECT_EQ(read[i]->GetTitle().Units(), items[i]->GetTitle().Units());
      EXPECT_EQ(read[i]->GetValue().Units(), items[i]->GetValue().Units());
      EXPECT_EQ(read[i]->GetType().Units(), items[i]->GetType().Units());
      EXPECT_EQ(read[i]->GetUnitsText(), items[i]->GetUnitsText());
      EXPECT_EQ(read[i]->GetCategory().Units(), items[i]->GetCategory().Units());
      // The kind is not stored, so even a parameter comes back as Unknown.
      EXPECT_EQ(read[i]->GetMetaDataType(), MetaDataTypeEnum::Unknown);
    }
  }
}

TEST(MetaData, IsStoredAsFieldsWithTheirLengths) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->SetMetaData({Dtk_MetaDataWithUnit::CreateMetaDataWithUnits(
      MetaDataTypeEnum::TypeMassProperty, "Mass", "25", "kg", "INTEGER")});
  // Title, value, type, unit and an empty category, each after its length: 4@Mass, 2@25,
  // 7@INTEGER, 2@kg, 0@.
  const Dtk_string stored = "4@Mass2@257@INTEGER2@kg0@";
  EXPECT_EQ(*info->FindAttribute(kListKey)->GetString(), stored);
  info->SetMetaData({});  // changes nothing
  EXPECT_EQ(info->GetProperties()[0]->GetTitle(), "Mass");

  // The second item claims two characters for its unit but has one, so it is dropped and the first
  // is kept.
  info->AddAttribute(kListKey, stored + "4@Mass2@257@INTEGER2@k");
  EXPECT_EQ(info->GetMetaData().Count(), 1u);
}

TEST(MetaData, SplitsFormulas) {
  const Dtk_MetaDataPtr item =
      Dtk_MetaData::CreateMetaData(MetaDataTypeEnum::TypeParameter, "", "", "");
  EXPECT_EQ(item->GetFormula().status, -33);
  EXPECT_EQ(item->GetUnits().status, -1009);
  EXPECT_EQ(item->GetUnitsText(), u"None");
  item->SetFormula(
      {.formula = "a@b", .estimatedValue = "1@5", .title = "sum", .resultType = "REAL"});
  EXPECT_EQ(item->GetType(), "FORMULA@REAL");
  // The closing 3 is the length of the estimate "1@5". Counting back from the end splits the text
  // correctly although both parts contain an @.
  EXPECT_EQ(item->GetValue(), "a@b@1@5@3");

  // Without a usable length at the end, the whole value is the formula: 9 is more than the text
  // before it, and the others are negative or missing. A type with nothing after FORMULA gives
  // STRING.
  const struct {
    const char *type, *value, *formula, *estimate, *resultType;
  } cases[] = {
      {"FORMULA@REAL", "a@b@1@5@3", "a@b", "1@5", "REAL"},
      {"FORMULA@INTEGER", "a+b@125@3", "a+b", "125", "INTEGER"},
      {"FORMULA", "a+b", "a+b", "", "STRING"},
      {"FORMULA", "a@b@9", "a@b@9", "", "STRING"},
      {"FORMULA", "a@b@-2147483648", "a@b@-2147483648", "", "STRING"},
      {"FORMULA", "a@b@-2", "a@b@-2", "", "STRING"},
  };
  for (const auto& expected : cases) {
    item->SetType(expected.type);
    item->SetValue(expected.value);
    const Dtk_Formula formula = item->GetFormula().value;
    EXPECT_EQ(formula.formula, expected.formula);
    EXPECT_EQ(formula.estimatedValue, expected.estimate);
    EXPECT_EQ(formula.resultType, expected.resultType);
    EXPECT_EQ(item->GetValue(Dtk_MetaData::WithEstimate()).value, expected.formula);
  }
}

TEST(MetaData, BecomesPropertiesOfItsKindOnly) {
  const Dtk_PropertiesPtr properties = Dtk_Properties::Create();
  properties->SetTitle("Number");
  properties->SetValue("12");
  properties->SetIntegerType();
  const Dtk_MetaDataPtr item = Dtk_MetaData::CreateFromProperties(*properties);
  // Items made from properties are of the kind TypeProperty, so asking for another kind gives
  // null.
  EXPECT_FALSE(item->ToProperties(MetaDataTypeEnum::TypeParameter));
  const Dtk_PropertiesPtr back = item->ToProperties(MetaDataTypeEnum::TypeProperty);
  EXPECT_EQ(back->GetTitle(), "Number");
  EXPECT_EQ(back->GetValue(), "12");
  EXPECT_TRUE(back->IsInteger());
}

}  // namespace

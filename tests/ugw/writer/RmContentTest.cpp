// The record manager's block of a finished part.
#include <gmock/gmock.h>

#include <fstream>
#include <map>

#include "sources/util/Dtk_MetaData.h"
#include "tests/ugw/writer/SmallContent.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/ColourDefinitionFile.h"
#include "ugw/writer/LayerData.h"

namespace Dtk_Ugw {
namespace {

using namespace SmallContent;
using namespace UGS;
using testing::ElementsAre;

// Writes small parts in formats 45 and 60 and looks at the records that come back. The fixture
// opens a fresh part for the format under test; a test fills it through *part, then calls Save(),
// which ends the writer session and reopens the file as a SavedPart. Content therefore has to go
// in before Save().
struct RmBlock : testing::TestWithParam<int> {
  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, RmBlock, testing::Values(45, 60));

// Titles and values in turn, wherever the format keeps them.
Labels UserAttributesOf(const RM_entity& record) {
  Labels texts;
  // This asks for the area type that holds several records. A lone attribute could sit in the type
  // for one record and be missed, so callers give a part at least two.
  if (const auto area = record.FindValue<RM_complex_record_area>(ATTRBT::kRecordCode)) {
    for (const auto& item : area->value) {
      for (const auto& text : item.GetObject()->strings4) texts.push_back(text.text);
    }
  }
  for (const auto& subObject : record.subObjects.items) {
    const auto list = std::dynamic_pointer_cast<OM::OptPointerValue>(subObject);
    if (!list || list->attributeName != "m_userAttributeList") continue;
    for (const auto& item : list->stack.items) {
      // The cast is to a reference, so an item of another class throws and fails the test instead
      // of being skipped.
      const auto& attribute = dynamic_cast<const Attr::LWStringTAttribute&>(*item);
      texts.insert(texts.end(), {attribute.title.text, attribute.value.text});
    }
  }
  return texts;
}

void AddUserAttribute(NewPart& part, const char* title, const char* value) {
  constexpr auto kKind = MetaDataTypeEnum::TypeUserAttribute;
  EXPECT_EQ(AddMetaData(part, Dtk_MetaData::CreateMetaData(kKind, title, value, "STRING")), 0);
}

TEST_P(RmBlock, ApplicationAndUserAttributesOfThePart) {
  AddUserAttribute(*part, "Material", "Stahl");
  // Letters outside ASCII have to come back unchanged, and an empty value has to keep its place
  // after its title.
  AddUserAttribute(*part, "Größe", "");
  const SavedPart saved = part.Save();
  EXPECT_THAT(UserAttributesOf(*saved.Listed(PartList::kPartAttributes).at(0)),
              ElementsAre("Material", "Stahl", "Größe", ""));
  EXPECT_EQ(saved.All<ACOM_parameter>().at(0)->applicationName.text, "UG_APP_MODELING");
}

TEST_P(RmBlock, APartWithEverythingPassesTheOtherReaders) {
  const std::string colours = part.Folder() / "colours.cdf";
  std::ofstream(colours) << "Background of the window   0.5 0.5 0.5   2\n";
  EXPECT_EQ(ReadColorDefinitionFile(*part, colours), 0);
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(257);
  layers->AddLayerFilter("Curves", "All of them", false, false)->SelectLayer(7);
  EXPECT_EQ(SetLayers(*part, layers, {1, 1, 0}, {}), 0);
  AddUserAttribute(*part, "Material", "Stahl");
  const auto info = Info("one", {{"NXGROUPS", "Out\\In\\"}, {"NXREFERENCESET", "Mine\\"}});
  for (const auto add : {AddSolid, AddMesh, AddJt, AddLine, AddPoint, AddWorkAxis})
    add(*part, info);
  const auto axisSystem = Dtk_AxisSystem::Create();
  axisSystem->SetInfo(info);
  EXPECT_EQ(AddAxisSystem(*part, axisSystem), 0);

  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.ForeignFindings(), "");

  // No record has lost its place: the chains of the lists meet each one once.
  std::map<const RM_entity*, int> meetings;
  // A record in a list numbered 3000 or higher would count as never met, so raise the bound if
  // such a list is added. Listed() stops where a ring closes, so the rings of format 45 don't
  // count their first record twice.
  for (int32_t list = 0; list < 3000; ++list) {
    for (const auto& record : saved.Listed(list)) ++meetings[record.get()];
  }
  for (const auto& record : saved.All<RM_entity>()) {
    // A count of 0 means that no chain reaches the record; 2 means that two chains share it or
    // that one runs back into itself.
    EXPECT_EQ(meetings[record.get()], 1) << Label(record);
  }
}

}  // namespace
}  // namespace Dtk_Ugw

// The record manager's block of a finished part.
#include <gmock/gmock.h>

#include <fstream>
#include <map>

#include "tests/ugw/writer/AddSamples.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/part/ColourDefinitionFile.h"
#include "ugw/writer/structure/LayerData.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;
using testing::ElementsAre;

struct RmBlock : testing::TestWithParam<int> {
  // A new part for each test, in the format of the parameter.
  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, RmBlock, testing::Values(45, 60));

TEST_P(RmBlock, ApplicationAndUserAttributesOfThePart) {
  EXPECT_EQ(AddMetaData(*part, MetaData("Material", "Stahl")), 0);
  // An attribute without a value is kept. The expected list alternates names and values in the
  // order in which they were added.
  EXPECT_EQ(AddMetaData(*part, MetaData("Größe", "")), 0);
  const SavedPart saved = part.Save();
  EXPECT_THAT(UserAttributesOf(*saved.Listed(PartList::kPartAttributes).at(0)),
              ElementsAre("Material", "Stahl", "Größe", ""));
  EXPECT_EQ(saved.All<ACOM_parameter>().at(0)->applicationName.text, "UG_APP_MODELING");
}

TEST_P(RmBlock, APartWithEverythingPassesTheOtherReaders) {
  const std::string colours = part.Folder() / "colours.cdf";
  // The temporary stream is closed at the end of this statement, so the file is complete when it
  // is read.
  std::ofstream(colours) << "Background of the window   0.5 0.5 0.5   2\n";
  EXPECT_EQ(ReadColorDefinitionFile(*part, colours), 0);
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(257);
  layers->AddLayerFilter("Curves", "All of them", false, false)->SelectLayer(7);
  EXPECT_EQ(SetLayers(*part, layers, {1, 1, 0}, {}), 0);
  EXPECT_EQ(AddMetaData(*part, MetaData("Material", "Stahl")), 0);
  const auto info = Info("one", {{"NXGROUPS", "Out\\In\\"}, {"NXREFERENCESET", "Mine\\"}});
  // All samples carry the same info, so they share its nested groups and its reference set.
  for (const auto add : {AddSolid, AddMesh, AddJt, AddLine, AddPoint, AddWorkAxis, AddSystem}) {
    add(*part, info);
  }

  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.ForeignFindings(), "");

  // No record has lost its place: the chains of the lists meet each one once.
  std::map<const RM_entity*, int> meetings;
  for (int32_t list = 0; list < 3000; ++list) {
    for (const auto& record : saved.Listed(list)) ++meetings[record.get()];
  }
  // For a record that no list reached, operator[] gives 0; one that stands in two chains gives 2.
  // Either fails. The raw pointers stay valid because saved keeps the records.
  for (const auto& record : saved.All<RM_entity>()) {
    EXPECT_EQ(meetings[record.get()], 1) << Label(record);
  }
}

}  // namespace
}  // namespace Dtk_Ugw

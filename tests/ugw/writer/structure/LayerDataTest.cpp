// Layers as a reader of the file finds them.
#include "ugw/writer/structure/LayerData.h"

#include <gmock/gmock.h>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"

namespace Dtk_Ugw {
namespace {

using namespace Stored;
using namespace UGS;
using testing::ElementsAre;

using Words = std::vector<uint32_t>;  // layer L is bit L mod 32 of word L / 32
// Bit 0 of the first word is clear because there is no layer 0. The ninth word holds just layer
// 256, as 256 / 32 is 8 with no remainder.
const Words kAllLayers = {0xFFFFFFFE, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, 1};

// Up to layer 256: those behind it are NX's own, for grids and the like.
template <class Integers>
Words MaskAt(const Integers& integers, size_t place = 0) {
  // Needs nine integers from the given place on. Of the ninth, bit 0 alone is kept, so layers 257
  // to 287 have no say in the comparison.
  Words words(integers.begin() + place, integers.begin() + place + 9);
  words.back() &= 1;
  return words;
}

struct Layers : testing::TestWithParam<int> {
  // Two records hold the masks and the work layer.
  void ExpectSettings(const SavedPart& saved, const Words& visible, const Words& selectable,
                      int32_t workLayer) {
    // This record keeps everything in one run of integers: the work layer at 50, the selectable
    // mask from 51 and the visible mask from 69.
    const auto& application =
        saved.All<ACOM_parameter>().at(0)->FindValue<RM_int_record_area>(0x10040)->value;
    EXPECT_EQ(MaskAt(application, 69), visible);
    EXPECT_EQ(MaskAt(application, 51), selectable);
    EXPECT_EQ(application.at(50), workLayer);

    const auto settings = saved.All<LAYER_parameter>().at(0);
    EXPECT_EQ(MaskAt(settings->visible), visible);
    EXPECT_EQ(MaskAt(settings->selectable), selectable);
    // In format 45 the work layer is checked through the integers above alone.
    if (GetParam() == 60) {
      EXPECT_EQ(settings->workLayer, workLayer);
    }
  }

  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, Layers, testing::Values(45, 60));

TEST_P(Layers, AllAreOnAtFirst) { ExpectSettings(part.Save(), kAllLayers, kAllLayers, 1); }

// Entry L of a list stands for layer L. The second call turns layer 1 off and 2 on and leaves 33
// and 256 as they were, so the visible words are 4, 2 and, at the end, 1. Its null layer set keeps
// work layer 33. For selection, layers 2 and 3 go off, which turns 0xFFFFFFFE into 0xFFFFFFF2.
TEST_P(Layers, ALaterCallChangesWhatItNames) {
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(257);
  layers->SetDefaultLayer(33);
  Dtk_tab<int32_t> visible(300, 0);
  for (const size_t layer : {0, 1, 33, 256, 257, 299}) visible[layer] = 1;
  EXPECT_EQ(SetLayers(*part, layers, visible, {}), 0);
  EXPECT_EQ(SetLayers(*part, nullptr, {1, 0, 1}, {1, 1, 0, 2}), 0);  // only 1 is yes

  Words selectable = kAllLayers;
  selectable[0] = 0xFFFFFFF2;
  ExpectSettings(part.Save(), {4, 2, 0, 0, 0, 0, 0, 0, 1}, selectable, 33);
}

TEST_P(Layers, TheDefaultLayerIsTheWorkLayer) {
  // The work layer may be 257, one beyond the masks. Values outside 1 to 257 fall back to 1. Each
  // value gets a new part, since settings last from one call to the next.
  for (const auto& [given, stored] : {std::pair(0, 1), {257, 257}, {258, 1}, {1000, 1}}) {
    SCOPED_TRACE(given);
    TestPart other(GetParam());
    const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(300);
    layers->SetDefaultLayer(given);  // 1000 leaves it without one
    SetLayers(*other, layers, {}, {});
    ExpectSettings(other.Save(), kAllLayers, kAllLayers, stored);
  }
}

// The filters are added after SetLayers, so they are found only if the set is read when the part
// is saved. Filters without selected layers, here both spellings of "all", stand for all 256
// layers.
TEST_P(Layers, FiltersBecomeCategories) {
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(1000);
  SetLayers(*part, layers, {}, {});
  layers->AddLayerFilter("ALL", "", false, false);
  layers->AddLayerFilter("all", "", true, false);
  layers->AddLayerFilter("Maße", "Größen", false, false)->SelectLayers({0, 2, 32, 256, 257, 600});

  const SavedPart saved = part.Save();
  const auto categories = saved.Listed(PartList::kLayerCategories);
  ASSERT_THAT(LabelsOf(categories), ElementsAre("ALL", "all", "Maße"));
  const Words expected[] = {kAllLayers, kAllLayers, {4, 1, 0, 0, 0, 0, 0, 0, 1}};
  for (size_t i = 0; i < categories.size(); ++i) {
    const auto& integers = categories[i]->FindValue<RM_int_record_area>(0x110620)->value;
    // Compared whole, without MaskAt: layers 0, 257 and 600 must really be gone, and the eight
    // words behind the mask must be zero.
    Words padded = expected[i];
    padded.resize(17);
    EXPECT_EQ(Words(integers.begin(), integers.end()), padded) << i;
    EXPECT_EQ(categories[i]->rmeFlags, 3);
  }
  // An empty description is left out instead of being stored as empty text.
  EXPECT_FALSE(categories[1]->FindValue(0x605A4));
  const auto description = categories[2]->FindValue<RM_string_record_area>(0x605A4);
  ASSERT_TRUE(description);
  EXPECT_EQ(description->value.at(0).text, "Größen");
}

// The first field follows the blanked status, the second the attribute, and neither changes the
// other. Without either, both are 1.
TEST(LayerState, FromTheAttributesOfALayer) {
  const Dtk_InfoPtr layer = Dtk_Info::Create();
  EXPECT_THAT(GetLayerState(*layer), testing::FieldsAre(1, 1));
  layer->SetBlankedStatus(2);
  EXPECT_THAT(GetLayerState(*layer), testing::FieldsAre(0, 1));
  layer->AddAttribute("NXLAYER_SELECTABLE", 0);
  EXPECT_THAT(GetLayerState(*layer), testing::FieldsAre(0, 0));
}

}  // namespace
}  // namespace Dtk_Ugw

/*
 * Collects the layer settings of a part and writes them into its records when the part is closed.
 * SetLayers only stores masks and the layer set in the accumulator, and may be called repeatedly.
 * BuildLayerRecords then puts masks and work layer into two parameter records that the part
 * already has, and adds a category record for each filter but "ALL".
 */
#include "ugw/writer/structure/LayerData.h"

#include <algorithm>
#include <cassert>

#include "sources/util/entities/Dtk_Info.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {
namespace {

// The record areas of a category.
constexpr int32_t kCategoryLayers = 0x110620, kCategoryDescription = 0x605A4;
constexpr size_t kIntegersOfLayers = 17;

constexpr int32_t kUsualWorkLayer = 1, kHighestWorkLayer = 257;

// Only 1 counts as yes. A table of three entries sets layers 0 to 2 and leaves the rest; entries
// beyond the mask are ignored.
void TakeStates(FileAccum::LayerMask& mask, const Dtk_tab<int32_t>& states) {
  const size_t count = std::min<size_t>(states.Count(), mask.size());
  for (size_t layer = 0; layer < count; ++layer) mask[layer] = states[layer] == 1;
}

int32_t GetWorkLayer(const Dtk_LayerInfosSetPtr& layers) {
  const int64_t layer = layers ? layers->GetDefaultLayer().value : kUsualWorkLayer;
  // Without a set, or with a number outside 1 to 257 such as 0 or 300, the work layer is 1. The
  // range is checked before the narrowing cast.
  return layer >= 1 && layer <= kHighestWorkLayer ? static_cast<int32_t>(layer) : kUsualWorkLayer;
}

void WriteCategory(UGS::RM_part& part, const Dtk_LayerFilterInfos& filter) {
  const auto category = MakeShared<UGS::LAYER_category>();
  category->SetRecordFlags(0, 3, 0);
  UGS::OM::OptPointerValue& values = category->GetOptPointerValue();
  values.SetName(filter.GetName().ToUtf8());

  values.AddIntRecordArea(kCategoryLayers, JLTab<int32_t>(kIntegersOfLayers));
  // The area is looked up again because the bits are to be set in the stored record.
  const auto layers = values.FindValue<UGS::RM_int_record_area>(kCategoryLayers);
  for (size_t layer = 1; layer <= UGS::kLayers; ++layer) {
    layers->SetBit(layer, filter.IsLayerSelected(layer));
  }

  const Dtk_string& description = filter.GetDescription();
  if (!description.IsEmpty()) {
    values.AddStringRecordArea(kCategoryDescription, {UgString<3>(description.ToUtf8())});
  }
  part.AddToPartTab(UGS::PartList::kLayerCategories, category);
}

void WriteCategories(UGS::RM_part& part, const Dtk_LayerInfosSet& layers) {
  for (size_t i = 0; i < layers.GetNumLayerFilters(); ++i) {
    const Dtk_LayerFilterInfosPtr filter = layers.GetLayerFilterByPos(i);
    if (filter->GetName() != "ALL") WriteCategory(part, *filter);  // every part has that one
  }
}

}  // namespace

int SetLayers(NewPart& part, const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
              const Dtk_tab<int32_t>& selectable) {
  if (layers) part.accum.layers = layers;
  TakeStates(part.accum.visibleLayers, visible);
  TakeStates(part.accum.selectableLayers, selectable);
  return dtkNoError;
}

LayerState GetLayerState(const Dtk_Info& layer) {
  // A missing attribute, or one that holds no integer, means selectable.
  const Dtk_Val* const selectable = layer.GetAttributePtr("NXLAYER_SELECTABLE");
  return {layer.GetBlankedStatus() == 0, selectable ? selectable->GetInt().value_or(1) : 1};
}

void BuildLayerRecords(NewPart& part) {
  const FileAccum& accum = part.accum;
  const auto application = part.records->Find<UGS::ACOM_parameter>();
  const auto settings = part.records->Find<UGS::LAYER_parameter>();
  assert(application && settings && "the seed has both");

  // Both records carry the same masks and work layer, so a change to one needs the same for the
  // other.
  const UGS::LayerMasks masks = {accum.visibleLayers, accum.selectableLayers};
  application->SetLayerMasks(masks);
  settings->SetLayerMasks(masks);
  const int32_t workLayer = GetWorkLayer(accum.layers);
  application->SetWorkLayer(workLayer);
  settings->SetWorkLayer(workLayer);
  if (accum.layers) WriteCategories(*part.records, *accum.layers);
}

}  // namespace Dtk_Ugw

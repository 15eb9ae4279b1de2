/*
 * Converts layer masks between bit sets, the members of LAYER_parameter and the two ways they are
 * stored. Format 45 carries them in an integer record area, formats from 60 on as fields behind
 * the base's.
 */
#include "ugw/om/part/LayerRecords.h"

#include <algorithm>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

// The area of format 45 has three masks of 17 integers; the last one is empty.
constexpr int32_t kMasks = 0x10040;
constexpr size_t kMaskSize = 17, kMaskCount = 3;

// Layer 33 sets bit 1 of number 1. Layer 256 sets bit 0 of number 8, which is why a mask needs
// nine numbers.
LAYER_parameter::Mask MaskOf(const std::bitset<kLayers + 1>& layers) {
  LAYER_parameter::Mask mask;
  for (size_t layer = 1; layer <= kLayers; ++layer) {
    if (layers[layer]) mask[layer / 32] |= uint32_t{1} << layer % 32;
  }
  return mask;
}

}  // namespace

void LAYER_parameter::SetLayerMasks(const LayerMasks& masks) {
  selectable = selectableCopy = MaskOf(masks.selectable);
  visible = visibleCopy = MaskOf(masks.visible);
}

void LAYER_parameter::Serialize(Flux& f) {
  // The area has to be filled before the base writes it, and can be read only after the base has
  // read it.
  if (f.format() == 45 && f.IsWriting()) StoreMasksInArea();
  RM_entity::Serialize(f);
  if (f.format() == 45 && f.IsReading()) TakeMasksFromArea();
  if (f.format() < 60) return;

  // Eight constants follow the nine numbers of each mask, which gives the same 17 as in format 45.
  for (Mask* mask : {&selectable, &visible, &selectableCopy, &visibleCopy}) {
    f(*mask, constants<int32_t>(0, 8));
  }
  f(workLayer, constant<int32_t>(1));
}

void LAYER_parameter::StoreMasksInArea() {
  JLTab<int32_t> numbers(kMaskCount * kMaskSize);
  std::ranges::copy(selectable, numbers.begin());
  std::ranges::copy(visible, numbers.begin() + kMaskSize);
  if (const auto area = FindValue<RM_int_record_area>(kMasks)) {
    area->value = std::move(numbers);
  } else {
    GetOptPointerValue().AddIntRecordArea(kMasks, std::move(numbers));
  }
}

void LAYER_parameter::TakeMasksFromArea() {
  const auto area = FindValue<RM_int_record_area>(kMasks);
  // Without a complete area of 51 integers the masks keep their values.
  if (!area || area->value.size() < kMaskCount * kMaskSize) return;
  std::copy_n(area->value.begin(), selectable.size(), selectable.begin());
  std::copy_n(area->value.begin() + kMaskSize, visible.size(), visible.begin());
}

}  // namespace Dtk_Ugw::UGS

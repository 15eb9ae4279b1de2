/*
 * Keeps the part's unit, work layer and layer masks at fixed places of one integer record area.
 * The setters reach it through GetSettings, which makes it when missing, so they need no order
 * among themselves.
 */
#include "ugw/om/part/ParameterRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr int32_t kSettings = 0x10040;
constexpr size_t kSettingsCount = 90;

// Places of integers, and of bits from the first integer on.
constexpr size_t kUnit = 49, kWorkLayer = 50;
// Layer 1 is selectable by bit 1633, in integer 51, right behind the work layer. Layer 256 is
// visible by bit 2464, in integer 77, within the 90.
constexpr size_t kSelectableLayers = 1632, kVisibleLayers = 2208;

}  // namespace

ACOM_parameter::ACOM_parameter() { GetSettings(); }

ShaPtr<RM_int_record_area> ACOM_parameter::GetSettings() {
  auto settings = FindValue<RM_int_record_area>(kSettings);
  if (!settings) {
    settings = MakeShared<RM_int_record_area>(kSettings, JLTab<int32_t>());
    // The area that is listed is the one returned, so what a setter changes is what gets stored.
    GetOptPointerValue().stack.items.push_back(settings);
  }
  // A shorter area is lengthened so that the fixed places exist; a longer one keeps its size.
  if (settings->value.size() < kSettingsCount) settings->value.resize(kSettingsCount);
  return settings;
}

void ACOM_parameter::SetLayerMasks(const LayerMasks& masks) {
  for (size_t layer = 1; layer <= kLayers; ++layer) {
    SetLayerRange(layer, layer, masks.visible[layer], masks.selectable[layer]);
  }
}

void ACOM_parameter::SetLayerRange(size_t first, size_t last, bool isVisible, bool isSelectable) {
  const auto settings = GetSettings();
  // Limits the range to layers 1 to 256: 0 to 300 sets all 256, and a first above the last sets
  // none.
  for (size_t layer = std::max<size_t>(first, 1); layer <= last && layer <= kLayers; ++layer) {
    settings->SetBit(kVisibleLayers + layer, isVisible);
    settings->SetBit(kSelectableLayers + layer, isSelectable);
  }
}

void ACOM_parameter::SetWorkLayer(int32_t layer) { GetSettings()->value[kWorkLayer] = layer; }

void ACOM_parameter::SetUnitFlag(bool isMetric) { GetSettings()->value[kUnit] = isMetric ? 1 : 2; }

void ACOM_parameter::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  f(applicationName);
  if (f.format() == 49) f(constant<int8_t>(0));
}

}  // namespace Dtk_Ugw::UGS

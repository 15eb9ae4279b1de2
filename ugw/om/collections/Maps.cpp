/*
 * Fills and stores the maps keyed by objects, and stores the one safe map of texts. Filling sets
 * the keys first, because the values are then brought to the same number of slots.
 */
#include "ugw/om/collections/Maps.h"

#include <numeric>

#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void OM::SafeStringObjectMap::Serialize(Flux& f) {
  OM_string_object_map::Serialize(f);
  f(numbers);
}

void OM_index_for_tag_map::SetKeys(const Keys& objects) {
  keys.assign(objects.begin(), objects.end());
  // With 3 objects there are 16 slots, 13 of them empty; with 16 objects there are 32.
  keys.resize(OM::CountSlots(objects.size()));
  slotCount = static_cast<int32_t>(keys.size());
  count = usedSlots = static_cast<int32_t>(objects.size());
}

void OM_index_for_tag_map::Serialize(Flux& f) {
  OM_index_for_map::Serialize(f);
  f(keys);
  if (f.format() == 60) f(constants<int8_t>(0, 5));
}

void OM_tag_int_map::Fill(const Keys& objects) {
  SetKeys(objects);
  values.resize(objects.size());
  // Numbered before the table grows, so that only slots with a key count up.
  std::iota(values.begin(), values.end(), 0);
  values.resize(keys.size());
}

void OM_tag_int_map::Serialize(Flux& f) {
  OM_index_for_tag_map::Serialize(f);
  f(values);
}

void OM_tag_object_map::Fill(const std::vector<ShaPtr<CONFG_component_data>>& components,
                             const Keys& instances) {
  // Components and instances must match in number and order, as a slot pairs them by position.
  SetKeys(instances);
  values.assign(components.begin(), components.end());
  values.resize(keys.size());
}

void OM_tag_object_map::Serialize(Flux& f) {
  OM_index_for_tag_map::Serialize(f);
  f(values);
}

}  // namespace Dtk_Ugw::UGS

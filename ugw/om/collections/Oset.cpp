/*
 * Fills a set's slots in order and picks objects out of them by exact class name, passing over
 * empty slots.
 */
#include "ugw/om/collections/Oset.h"

#include <algorithm>
#include <bit>

namespace Dtk_Ugw::UGS::OM {

void Oset::Fill(StorableObjects objects) {
  // Unlike with CountSlots, no slot need stay free: 16 objects get 16 slots, 17 get 32.
  slots.assign(std::bit_ceil(std::max<size_t>(objects.size(), 16)), {});
  std::ranges::move(objects, slots.begin());
  count = secondCount = static_cast<int32_t>(objects.size());
}

StorableObjects Oset::Collect(std::string_view className) const {
  StorableObjects found;
  for (const auto& slot : slots) {
    const ShaPtr<StorableObject> object = slot.GetTarget();
    if (object && object->GetClassName() == className) found.push_back(object);
  }
  return found;
}

}  // namespace Dtk_Ugw::UGS::OM

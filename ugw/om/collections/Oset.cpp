#include "ugw/om/collections/Oset.h"

#include <bit>

namespace Dtk_Ugw::UGS::OM {

void Oset::Fill(const std::vector<ShaPtr<StorableObject>>& objects) {
  slots.assign(objects.begin(), objects.end());
  slots.resize(std::bit_ceil(std::max<size_t>(objects.size(), 16)));
  count = secondCount = static_cast<int32_t>(objects.size());
}

}  // namespace Dtk_Ugw::UGS::OM

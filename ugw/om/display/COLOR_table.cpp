#include "ugw/om/display/COLOR_table.h"

#include <cmath>
#include <limits>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

uint16_t COLOR_table::FindNearestColor(const Dtk_RGB& color) {
  const auto [found, isNew] = m_found.try_emplace(color, uint16_t{1});
  const auto palette = FindValue<RM_complex_record_area>(CLRDEF::kRecordCode);
  if (!isNew || !palette) return found->second;

  double smallest = std::numeric_limits<double>::max();
  for (size_t i = 1; i < palette->value.size(); ++i) {
    const auto entry = std::dynamic_pointer_cast<CLRDEF>(palette->value[i].GetObject());
    if (!entry) continue;
    const double distance =
        std::hypot(color.red / 255.0 - entry->doubles[0], color.green / 255.0 - entry->doubles[1],
                   color.blue / 255.0 - entry->doubles[2]);
    if (distance < smallest) {
      smallest = distance;
      found->second = static_cast<uint16_t>(i);
    }
  }
  return found->second;
}

void RM_sketch_color_prefs::Serialize(Flux& f) {
  constexpr int32_t kColors45[] = {144, 212, 78, 146, 105, 105, 141, 78, 175, 96, 60, 198};
  constexpr int32_t kColors49[] = {100, 134, 186, 181, 191, 191, 112, 155, 139, 104, 124, 60, 160};
  if (f.format() == 45) {
    for (int32_t color : kColors45) f(constant(color));
  } else if (f.format() == 49) {
    for (int32_t color : kColors49) f(constant(color));
  }
}

}  // namespace Dtk_Ugw::UGS

/*
 * Packs a colour into one number, red in the lowest byte.
 */
#include "sources/util/entities/PackedColor.h"

#include <algorithm>

#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/entities/Dtk_Info.h"

uint32_t Dtk_GetPackedColor(const Dtk_InfoPtr& info) {
  constexpr int32_t kLargest = 255;
  if (!info) return 0;
  const Dtk_RGB color = info->GetColor();
  const auto [least, most] = std::minmax({color.red, color.green, color.blue});
  // Larger or negative components would spill into other bytes: red 256 would read as green 1.
  if (least < 0 || most > kLargest) return 0;
  return static_cast<uint32_t>(color.red | color.green << 8 | color.blue << 16);
}

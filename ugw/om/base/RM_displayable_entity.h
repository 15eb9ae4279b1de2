// The base of the records that are drawn.
#pragma once

#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

struct RM_displayable_entity : Named<"UGS::RM_displayable_entity", RM_entity> {
  uint16_t color = 0x7FFF;  // an index into the part's palette
  uint16_t layer = 1;
  uint32_t lineWidth = 0;  // 0 to 13, see GetWidthIndex
  uint32_t lineFont = 1;
  bool isShown = true;
  bool flagBit5 = false, flagBit6 = false;

  // The nearest of the 14 standard widths; of two that are as near, the thinner one.
  static uint32_t GetWidthIndex(double millimetres);

  void Serialize(Flux& f) override;

 private:
  // The display attributes as the flags word of a format.
  uint32_t EncodeFlags(int format) const;
  void DecodeFlags(int format, uint32_t flags);
};

}  // namespace Dtk_Ugw::UGS

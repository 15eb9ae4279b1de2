/*
 * Stores the code of an area and reads or changes single bits of its integers.
 */
#include "ugw/om/base/RecordAreas.h"

namespace Dtk_Ugw::UGS {

void RM_record_area::Serialize(Flux& f) { f(code); }

bool RM_int_record_area::GetBit(size_t i) const {
  return static_cast<uint32_t>(value.at(i / 32)) >> i % 32 & 1;
}

void RM_int_record_area::SetBit(size_t i, bool isSet) {
  // Bit 37 is bit 5 of integer 1, which must exist already.
  const uint32_t bit = uint32_t{1} << i % 32;
  const uint32_t others = static_cast<uint32_t>(value.at(i / 32)) & ~bit;
  value[i / 32] = static_cast<int32_t>(isSet ? others | bit : others);
}

}  // namespace Dtk_Ugw::UGS

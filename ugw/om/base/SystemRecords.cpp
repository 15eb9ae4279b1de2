/*
 * Lays out four small records, with fixed values standing between the members that are kept. What
 * a member means isn't needed here, but its place and width are.
 */
#include "ugw/om/base/SystemRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void System::NativeVersion::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(versions, number, constant<int16_t>(0));
}

void Modl::NXParasolidVersioningService::Serialize(Flux& f) {
  NativeVersioningService::Serialize(f);
  f(constants<int8_t>(1, 2), constants<int8_t>(0, 11), versions, constant<int8_t>(0));
  // The numbers come between first and second, so this order differs from that of the
  // declarations.
  f(constant<int16_t>(-1), first, constant<int32_t>(0), numbers, second, third);
}

void ModlUtils::CachedWaveLinkData::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(constants<int8_t>(0, 7), constant<int16_t>(-1));
}

void RM_creation_display_data::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(numbers, first, second, flag);
}

}  // namespace Dtk_Ugw::UGS

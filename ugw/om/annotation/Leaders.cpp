/*
 * Reads and writes leaders and their attachments through one call sequence for both directions, so
 * the order of arguments is the record layout.
 */
#include "ugw/om/annotation/Leaders.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void Leader::Plain::Serialize(Flux& f) {
  PlainBase::Serialize(f);
  // The link lies between the two numbers, though the class declares it after both.
  f(first, link, second, constants<int16_t>(1, 2), constant<int32_t>(0));
  f(point, links, constant<int8_t>(0));
}

void Annot::ScreenPositionAssociativity::Serialize(Flux& f) {
  f(constant<int16_t>(-1), constant<int8_t>(0), constant<int32_t>(-1), position);
}

void Annot::LeaderAssociativity::Serialize(Flux& f) {
  f(constant<int16_t>(-1), constant<int8_t>(0), object);
}

void Annot::LeaderOriginParms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  f(constant<int32_t>(0), constant<int32_t>(1), first, second);
}

}  // namespace Dtk_Ugw::UGS

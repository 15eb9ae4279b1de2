/*
 * Stores what two entity bases add to the displayable entity's own data; both add something only
 * from format 60 on.
 */
#include "ugw/om/base/SmallBases.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void SO::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  if (f.format() >= 60) f(constant<int16_t>(-1), soValue);
}

void ES_part_attribute::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  if (f.format() >= 60) f(constant<int16_t>(0));
}

}  // namespace Dtk_Ugw::UGS

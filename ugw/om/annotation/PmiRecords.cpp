/*
 * Stores the settings for both format families, carrying the stretches without known meaning
 * between the links and subobjects in place.
 */
#include "ugw/om/annotation/PmiRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void PMI_root::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  f(filters, constant<int32_t>(-1), constant<int8_t>(0));
}

void PMI::Root::Serialize(Flux& f) {
  ExtendedObject::Serialize(f);
  f(first, firstRest, firstSubObject, second, third, secondSubObject, secondRest);
}

}  // namespace Dtk_Ugw::UGS

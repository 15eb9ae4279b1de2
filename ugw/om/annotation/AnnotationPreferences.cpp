/*
 * Fixes the order of stored fields for the larger settings records, the same for reading and
 * saving, with constants in between for fields that have no member.
 */
#include "ugw/om/annotation/AnnotationPreferences.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void TOLCOM_parameter::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  // In formats below 60 the record ends with its base's fields.
  if (f.format() >= 60) f(rest);
}

void Annot::BalloonPrefs::Serialize(Flux& f) { f(constant<int32_t>(0), flag); }

void Annot::Root::Serialize(Flux& f) {
  ExtendedObject::Serialize(f);
  f(values, constants<int32_t>(-1, 2), constant<int16_t>(0), constant<int32_t>(-1));
  f(text5, constant<int32_t>(-1), constant<int8_t>(0), text8, texts9, firstLink, texts11);
  f(constants<int32_t>(-1, 2), text14, subObjects, secondLink, text18, lastSubObject);
  f(texts20, tables, floats, rest);
}

}  // namespace Dtk_Ugw::UGS

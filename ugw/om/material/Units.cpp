/*
 * Stores units, measures, their tables and the roots that link to a table. Each serialiser passes
 * the base's fields first, then its own in stored order.
 */
#include "ugw/om/material/Units.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void UNIT_type::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(factors);
  // The order is texts[0], utf8Texts[0], texts[1] and so on, not one table after the other.
  for (size_t i = 0; i < texts.size(); ++i) f(texts[i], utf8Texts[i]);
  f(number, flag);
}

void UNIT_measure::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(name, types, numbers);
}

void UNIT_measures_table::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(measures);
}

void UNIT_root::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  f(table);
}

void Part::Unit::MeasuresTable::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(measures);
}

void Part::Unit::Root::Serialize(Flux& f) {
  ExtendedObject::Serialize(f);
  f(table, constant<int32_t>(-1), constant<int32_t>(0), constant<int32_t>(1000));
}

}  // namespace Dtk_Ugw::UGS

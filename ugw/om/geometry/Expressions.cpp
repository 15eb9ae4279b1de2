/*
 * Passes expressions and their group manager through a Flux; an expression has one layout in
 * format 45 and another in the rest, which share only the members value, definition and link.
 */
#include "ugw/om/geometry/Expressions.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void EXP_expression::Serialize(Flux& f) {
  EXP_generic::Serialize(f);
  if (f.format() == 45) {
    f(texts, objects, definition, number, flagA, flagB, value, constant<int32_t>(-1), link);
  } else {
    f(utf8Texts, constant<int32_t>(-1), constant<int8_t>(0), definition, constant<int16_t>(0));
    f(numbers, value, link);
  }
}

void ExpKf::ExpGroupManager::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(groups, names);
}

}  // namespace Dtk_Ugw::UGS

/*
 * Reads and writes the links to the tables of expressions and a flag, which the formats share, and
 * then an ending for formats 45, 49 and 60. Only that of 60 contains groupManager; any other
 * format has no ending.
 */
#include "ugw/om/feature/ESS_part.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void ESS_part::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(spareLinks[0], spareLinks[1], spareLinks[2]);
  f(expressionsByName, fileReferences, expressions, flag, spareLinks[3]);
  if (f.format() == 45) {
    f(constants<int8_t>(0, 16), fixedBytes("0E01"));
  } else if (f.format() == 49) {
    f(constants<int8_t>(0, 19), fixedBytes("0E01"));
  } else if (f.format() == 60) {
    f(constants<int8_t>(0, 3), groupManager, constants<int8_t>(0, 2), constant<int32_t>(-1));
    f(constants<int8_t>(0, 16), fixedBytes("1E01000101"));
  }
}

}  // namespace Dtk_Ugw::UGS

/*
 * Makes a named group with an ATTDIS record, and stores a fixed run of bytes behind the base's
 * fields, shorter in format 45 than otherwise.
 */
#include "ugw/om/part/GROUP.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

GROUP::GROUP(std::string_view name) {
  GetOptPointerValue().SetName(name);
  GetOptPointerValue().AddComplexRecord(MakeShared<ATTDIS>());
  SetRecordFlags(0, 3, 0);
}

void GROUP::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  if (f.format() == 45) {
    f(fixedBytes("FFFF0100"));
  } else {
    f(fixedBytes("FFFF02000000FFFFFFFF000000000001000000"));
  }
}

}  // namespace Dtk_Ugw::UGS

/*
 * Stores a number, followed by a zero in format 45 and by a link and zero bytes otherwise.
 */
#include "ugw/om/assembly/InstanceValues.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS::IM {

void NumberInstanceValue::Serialize(Flux& f) {
  f(value);
  if (f.format() == 45)
    f(constant<int32_t>(0));
  else
    f(link, constants<int8_t>(0, 10));
}

}  // namespace Dtk_Ugw::UGS::IM

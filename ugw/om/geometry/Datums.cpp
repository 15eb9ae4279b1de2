#include "ugw/om/geometry/Datums.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void DPLANE::Serialize(Flux& f) {
  SO::Serialize(f);
  f(size, definition);
  if (f.format() == 60) f(constant<int32_t>(0));
  f(flagA, flagB);
}

}  // namespace Dtk_Ugw::UGS

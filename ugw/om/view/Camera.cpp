/*
 * Streams a camera record, whose layout changes after format 49.
 */
#include "ugw/om/view/Camera.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void Display::Camera::Serialize(Flux& f) {
  const bool isOld = f.format() <= 49;
  RM_entity::Serialize(f);
  // Sized before streaming; writing an old format cuts four values to two.
  values.resize(isOld ? 2 : 4);
  f(angle, scale, frontZclip, backZclip, values, perspective, constant<int8_t>(0));
  f(eye, target, numbers, view);
  if (!isOld) f(constant<int32_t>(0));
  f(first, second);
}

}  // namespace Dtk_Ugw::UGS

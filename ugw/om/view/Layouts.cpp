/*
 * Streams layouts and view caches, with fixed values between their members.
 */
#include "ugw/om/view/Layouts.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void LAYOUT_base::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(members, caches, mainView, constant<int16_t>(1), flag);
}

void LAYOUT_base::CollectReferencedObjects(ReferencedObjects& objects) const {
  // Only the first cache is followed; front() needs a list that isn't empty.
  if (!caches.empty()) objects.Add(caches.front());
}

void LAYOUT_view_cache::Serialize(Flux& f) {
  constexpr double kWindow = 32000;
  f(values, constants(0.0, 3), constant(1.0), frontZclip, backZclip);
  // The whole window, as x from and to, then y.
  f(constant(-kWindow), constant(kWindow), constant(-kWindow), constant(kWindow));
  f(matrix, placement, constant<int8_t>(0), perspective, constant<int8_t>(0));
  f(constant<int16_t>(-1), view, constants<int32_t>(2, 2), camera);
}

}  // namespace Dtk_Ugw::UGS

/*
 * Stores the component orders and fills a manager with the default ones.
 */
#include "ugw/om/assembly/ComponentOrders.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS::Assy::Core {

void Order::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(name, constant<int8_t>(0));
}

void OrderManager::FillDefaultOrders() {
  // Replaces any orders that were there before.
  orders = {MakeShared<ChronologicalComponentOrder>(), MakeShared<AlphanumericComponentOrder>(),
            MakeShared<AlphabeticComponentOrder>()};
  // Has to come after the table is filled, as it shares the first entry's object instead of making
  // another.
  current = orders.front();
  attribute = "PART_NAME";
  path = "I/Chronological/";
}

void OrderManager::Serialize(Flux& f) { f(orders, current, attribute, path, constant<int8_t>(0)); }

}  // namespace Dtk_Ugw::UGS::Assy::Core

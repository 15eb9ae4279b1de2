/*
 * Supplies the class catalogue with the classes of the assembly block. Creatable marks those of
 * which objects can be made, and BaseOnly those that serve just as a base of others in the list,
 * such as the order class behind the three component orders. The caller gets a view of one fixed
 * table.
 */
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/InstanceValues.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> AssemblyClasses() {
  // Static, because the returned span refers to the array and has to stay valid after the call.
  static constexpr ClassEntry kClasses[] = {
      Creatable<OCC_part>(),
      Creatable<OCC_part_occurrence>(),
      Creatable<OCC_instance>(),
      Creatable<OCC::BasicInstance>(),
      Creatable<OCC_part_reference>(),

      BaseOnly<CONFG_data>(),
      Creatable<CONFG_component_data>(),
      Creatable<CONFG_configuration>(),
      BaseOnly<CONFG_position_set>(),
      Creatable<CONFG_instance_position_set>(),
      Creatable<CONFG_position_cache>(),
      Creatable<CONFG_manager>(),

      BaseOnly<Assy::Core::Order>(),
      Creatable<Assy::Core::ChronologicalComponentOrder>(),
      Creatable<Assy::Core::AlphanumericComponentOrder>(),
      Creatable<Assy::Core::AlphabeticComponentOrder>(),
      Creatable<Assy::Core::OrderManager>(),

      BaseOnly<IM::InstanceValue>(),
      Creatable<IM::NumberInstanceValue>(),
      Creatable<IM::IntegerInstanceValue>(),
      Creatable<IM::ListInstanceValue>(),
      Creatable<IM::NameInstanceValue>(),
      Creatable<IM::StringInstanceValue>(),
      Creatable<IM::StringInstanceArray>(),
      Creatable<IM::InstanceRule>(),
      Creatable<IM::InstanceToken>(),
      Creatable<IM::InstanceShadow>(),
  };
  // The span takes its length from the array, so a new class needs nothing but its entry above.
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

/*
 * Gives the class catalogue its entries for material properties, materials and units, as one
 * constant table. SFMAT_property and SFMAT_material are listed as bases only, the rest as classes
 * that objects can have.
 */
#include "ugw/om/material/Materials.h"
#include "ugw/om/material/Units.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> MaterialClasses() {
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<SFMAT_property>(),
      Creatable<SFMAT_property_exp>(),
      Creatable<SFMAT_property_table>(),
      BaseOnly<SFMAT_material>(),
      Creatable<SFMAT_material_fatigue>(),
      Creatable<SFMAT_material_formability>(),
      Creatable<SFMAT_material_iso>(),
      Creatable<SFMAT_material_strength>(),
      Creatable<PHYS_material>(),
      Creatable<PHYS_material_lib>(),

      Creatable<UNIT_type>(),
      Creatable<UNIT_measure>(),
      Creatable<UNIT_measures_table>(),
      Creatable<UNIT_root>(),
      Creatable<Part::Unit::MeasuresTable>(),
      Creatable<Part::Unit::Root>(),
  };
  // Valid after the return because the table is static.
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

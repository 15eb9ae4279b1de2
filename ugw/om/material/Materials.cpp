/*
 * Fixes the order in which the fields of materials and their properties are stored. Each
 * serialiser calls its base's first and then passes its own members, so a derived material's
 * fields stand behind the five texts of SFMAT_material. Changing the order of the arguments
 * changes the stored layout.
 */
#include "ugw/om/material/Materials.h"

namespace Dtk_Ugw::UGS {

void SFMAT_property_exp::Serialize(Flux& f) {
  SFMAT_property::Serialize(f);
  f(expression);
}

void SFMAT_property_table::Serialize(Flux& f) {
  SFMAT_property::Serialize(f);
  f(firstValues, secondValues, unit);
}

void SFMAT_material::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(texts);
}

void SFMAT_material_fatigue::Serialize(Flux& f) {
  SFMAT_material::Serialize(f);
  f(strengthCoefficient, strengthExponent, ductilityCoefficient, ductilityExponent);
}

void SFMAT_material_formability::Serialize(Flux& f) {
  SFMAT_material::Serialize(f);
  f(properties);
}

void SFMAT_material_iso::Serialize(Flux& f) {
  SFMAT_material::Serialize(f);
  // Tables and single properties alternate in the stored order, so the arrays go element by
  // element and can't be passed whole.
  f(tables[0], tables[1], properties[0], massDensity, tables[2], properties[1]);
  f(tables[3], properties[2], specificHeat, otherProperties);
}

void SFMAT_material_strength::Serialize(Flux& f) {
  SFMAT_material::Serialize(f);
  f(tables);
}

void PHYS_material::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(links, name, lastLink);
}

void PHYS_material_lib::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(name, link, rest);
}

}  // namespace Dtk_Ugw::UGS

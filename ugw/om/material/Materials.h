// Materials and their properties. They are carried, never made.
#pragma once

#include "ugw/om/base/RM_entity.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// Declared only, as this header needs it just as the target of a link.
struct UNIT_type;

struct SFMAT_property : Named<"UGS::SFMAT_property", OM::SubObject> {};

// The value of an expression.
struct SFMAT_property_exp : Named<"UGS::SFMAT_property_exp", SFMAT_property> {
  StrongLink<OM::StorableObject> expression;

  void Serialize(Flux& f) override;
};

// The tables of numbers are stored one after the other, with the link to the unit behind them.
// Nothing here compares their lengths, so code that pairs the values has to check first.
struct SFMAT_property_table : Named<"UGS::SFMAT_property_table", SFMAT_property> {
  JLTab<double> firstValues, secondValues;
  StrongLink<UNIT_type> unit;

  void Serialize(Flux& f) override;
};

// Base of the materials in this header. Its texts come ahead of whatever a derived class stores.
struct SFMAT_material : Named<"UGS::SFMAT_material", OM::TaggedObject> {
  FixedSizeTab<UgString<3>, 5> texts;

  void Serialize(Flux& f) override;
};

struct SFMAT_material_fatigue : Named<"UGS::SFMAT_material_fatigue", SFMAT_material> {
  SubBloc<SFMAT_property_exp> strengthCoefficient, strengthExponent;
  SubBloc<SFMAT_property_exp> ductilityCoefficient, ductilityExponent;

  void Serialize(Flux& f) override;
};

struct SFMAT_material_formability : Named<"UGS::SFMAT_material_formability", SFMAT_material> {
  FixedSizeTab<SubBloc<SFMAT_property_exp>, 3> properties;

  void Serialize(Flux& f) override;
};

// The members are grouped by type here, not by their stored place. The serialiser gives the order:
// massDensity, for example, follows properties[0] and comes before tables[2].
struct SFMAT_material_iso : Named<"UGS::SFMAT_material_iso", SFMAT_material> {
  FixedSizeTab<SubBloc<SFMAT_property_table>, 4> tables;
  SubBloc<SFMAT_property_exp> massDensity, specificHeat;
  FixedSizeTab<SubBloc<SFMAT_property_exp>, 3> properties;
  FixedSizeTab<SubBloc<SFMAT_property_exp>, 16> otherProperties;

  void Serialize(Flux& f) override;
};

struct SFMAT_material_strength : Named<"UGS::SFMAT_material_strength", SFMAT_material> {
  FixedSizeTab<SubBloc<SFMAT_property_table>, 2> tables;

  void Serialize(Flux& f) override;
};

struct PHYS_material : Named<"UGS::PHYS_material", RM_entity> {
  FixedSizeTab<StrongLink<OM::StorableObject>, 3> links;
  UgString<3> name;
  // Kept apart from the three other links because the name is stored between them.
  StrongLink<OM::StorableObject> lastLink;

  void Serialize(Flux& f) override;
};

struct PHYS_material_lib : Named<"UGS::PHYS_material_lib", RM_entity> {
  UgString<3> name;
  StrongLink<OM::StorableObject> link;
  // Must stay the last member passed, as it takes up what follows the link in the record.
  UnreadData<7> rest;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS

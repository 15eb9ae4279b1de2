// The units of a part, with their names and factors. They are carried, never made.
#pragma once

#include "ugw/om/base/SmallBases.h"
#include "ugw/om/base/SystemRecords.h"

namespace Dtk_Ugw::UGS {

// Stored as four factors, three pairs of texts, then the number and the flag.
struct UNIT_type : Named<"UGS::UNIT_type", OM::TaggedObject> {
  FixedSizeTab<double, 4> factors;
  FixedSizeTab<UgString<3>, 3> texts;
  // Must have as many items as texts, since the serialiser uses one index, bounded by
  // texts.size(), for both tables.
  FixedSizeTab<UgString<4>, 3> utf8Texts;
  int32_t number = 0;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

// What is measured, such as a length, in several units.
struct UNIT_measure : Named<"UGS::UNIT_measure", OM::TaggedObject> {
  UgString<3> name;
  JLTab<StrongLink<OM::StorableObject>> types;
  FixedSizeTab<int32_t, 7> numbers;

  void Serialize(Flux& f) override;
  // The types are the only links this class adds, so they are what it has to name for them to get
  // into the file.
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(types); }
};

struct UNIT_measures_table : Named<"UGS::UNIT_measures_table", OM::TaggedObject> {
  JLTab<StrongLink<OM::StorableObject>> measures;

  void Serialize(Flux& f) override;
  // Names the measures one level below the root: UNIT_root names the table, and the table names
  // these.
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(measures);
  }
};

struct UNIT_root : Named<"UGS::UNIT_root", ES_base_parameter> {
  StrongLink<OM::StorableObject> table;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(table); }
};

namespace Part::Unit {

// Those of format 60.
struct MeasuresTable : Named<"UGS::Part::Unit::MeasuresTable", OM::TaggedObject> {
  JLTab<StrongLink<OM::StorableObject>> measures;

  void Serialize(Flux& f) override;
};

struct Root : Named<"UGS::Part::Unit::Root", BaseTypes::ExtendedObject> {
  // Unlike the link of UNIT_root, this one accepts a MeasuresTable only. Three constant numbers
  // follow it in the file and have no members here.
  StrongLink<MeasuresTable> table;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(table); }
};

}  // namespace Part::Unit

}  // namespace Dtk_Ugw::UGS

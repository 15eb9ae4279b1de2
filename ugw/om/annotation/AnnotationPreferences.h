// The settings that new annotations start from. A new part takes them over as they are; most
// members have no known meaning.
#pragma once

#include "ugw/om/base/SmallBases.h"
#include "ugw/om/base/SystemRecords.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// Adds one block of data to what ES_base_parameter stores; in older formats that block is neither
// read nor written.
struct TOLCOM_parameter : Named<"UGS::TOLCOM_parameter", ES_base_parameter> {
  UnreadData<944> rest;  // from format 60 on

  void Serialize(Flux& f) override;
};

namespace Annot {

struct BalloonPrefs : Named<"UGS::Annot::BalloonPrefs", OM::SubObject> {
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

// The texts of callouts of holes.
struct CalloutPreferences : Named<"UGS::Annot::CalloutPreferences", OM::TaggedObject> {
  FixedSizeTab<double, 2> values;
  // Serialize and CollectReferencedObjects both have to name each link: one left out of the first
  // isn't stored, one left out of the second is missing from the collected objects.
  StrongLink<OM::StorableObject> first, second;
  int32_t number = 0;

  void Serialize(Flux& f) override { f(values, first, second, number); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(first, second);
  }
};

// Holds no links, so unlike its neighbours it has nothing to add to the referenced objects.
struct CalloutPreferencesElement
    : Named<"UGS::Annot::CalloutPreferencesElement", OM::TaggedObject> {
  JLTab<UgString<4>> first, second;
  int16_t number = 0;

  void Serialize(Flux& f) override { f(first, second, number); }
};

// Begins with the same fields as CalloutPreferences, but ends in raw data instead of a number.
struct DimensionPreferences : Named<"UGS::Annot::DimensionPreferences", OM::TaggedObject> {
  FixedSizeTab<double, 2> values;
  StrongLink<OM::StorableObject> first, second;
  UnreadData<10> rest;

  void Serialize(Flux& f) override { f(values, first, second, rest); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(first, second);
  }
};

// All the rest.
struct Root : Named<"UGS::Annot::Root", BaseTypes::ExtendedObject> {
  FixedSizeTab<double, 47> values;
  // The number in the name is the field's position in Serialize, counted from 0 with the
  // constants: values is 0, four constants take 1 to 4, and this is 5.
  UgString<4> text5;
  UgString<3> text8;
  FixedSizeTab<UgString<4>, 4> texts9;
  StrongLink<OM::StorableObject> firstLink;
  FixedSizeTab<UgString<3>, 2> texts11;
  UgString<4> text14;
  FixedSizeTab<SubBloc<OM::SubObject>, 2> subObjects;
  StrongLink<OM::StorableObject> secondLink;
  UgString<3> text18;
  SubBloc<OM::SubObject> lastSubObject;
  FixedSizeTab<UgString<4>, 9> texts20;
  FixedSizeTab<JLTab<double>, 4> tables;
  FixedSizeTab<float, 19> floats;
  // The size belongs to the stored layout, as do the lengths of the tables above.
  UnreadData<877> rest;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(firstLink, secondLink);
  }
};

}  // namespace Annot

}  // namespace Dtk_Ugw::UGS

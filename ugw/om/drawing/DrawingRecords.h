// The settings of drawings and diagrams. A new part takes them over as they are; the members have
// no known meaning.
#pragma once

#include "ugw/om/base/SystemRecords.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// Each format has its own choice of the members. What a format doesn't store keeps its value.
struct DRAWINGS_root : Named<"UGS::DRAWINGS_root", BaseTypes::ExtendedObject> {
  UnreadData<215> rest45;
  UnreadData<466> rest49;

  // In the other formats.
  FixedSizeTab<double, 24> values;
  UnreadData<14> firstRest;
  UgString<3> firstText, secondText;
  StrongLink<OM::StorableObject> first, second;
  FixedSizeTab<SubBloc<OM::SubObject>, 6> subObjects;
  UnreadData<258> secondRest;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(first, second);
  }
};

namespace Drawing {

struct BorderAndZoneSettings : Named<"UGS::Drawing::BorderAndZoneSettings", OM::SubObject> {
  FixedSizeTab<double, 22> values;
  UgString<4> text;
  UnreadData<45> rest;

  void Serialize(Flux& f) override { f(values, text, rest); }
};

struct SecondaryComponentsSettings
    : Named<"UGS::Drawing::SecondaryComponentsSettings", OM::SubObject> {
  UnreadData<77> rest;

  void Serialize(Flux& f) override { f(rest); }
};

struct ShipDrawingObject : Named<"UGS::Drawing::ShipDrawingObject", OM::SubObject> {
  JLTab<UgString<4>> texts;
  JLTab<int8_t> flags;
  FixedSizeTab<JLTab<int32_t>, 24> tables;

  void Serialize(Flux& f) override;
};

struct SingleLineRepresentation : Named<"UGS::Drawing::SingleLineRepresentation", OM::SubObject> {
  JLTab<UgString<4>> texts;
  JLTab<int8_t> flags;
  FixedSizeTab<JLTab<int32_t>, 6> tables;
  int8_t flag = 0;

  void Serialize(Flux& f) override { f(texts, flags, tables, flag); }
};

}  // namespace Drawing

namespace Diagramming {

struct ModuleRoot : Named<"UGS::Diagramming::ModuleRoot", RM_entity> {
  FixedSizeTab<StrongLink<OM::StorableObject>, 5> links;
  int32_t number = 0;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

}  // namespace Diagramming

}  // namespace Dtk_Ugw::UGS

// The settings of product and manufacturing information. A new part takes them over as they are;
// the members have no known meaning.
#pragma once

#include "ugw/om/base/SmallBases.h"
#include "ugw/om/base/SystemRecords.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// In format 45.
struct PMI_root : Named<"UGS::PMI_root", ES_base_parameter> {
  StrongLink<OM::StorableObject> filters;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(filters); }
};

// In the later formats.
namespace PMI {

struct Root : Named<"UGS::PMI::Root", BaseTypes::ExtendedObject> {
  StrongLink<OM::StorableObject> first, second, third;
  UnreadData<9> firstRest;
  SubBloc<OM::SubObject> firstSubObject, secondSubObject;
  UnreadData<39> secondRest;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(first, second);
  }
};

struct ProductGridPreferences : Named<"UGS::PMI::ProductGridPreferences", OM::SubObject> {
  FixedSizeTab<double, 7> values;
  FixedSizeTab<UgString<4>, 3> texts;

  void Serialize(Flux& f) override { f(values, texts); }
};

struct RenderPreferences : Named<"UGS::PMI::RenderPreferences", OM::SubObject> {
  int16_t first = 0;
  int32_t second = 0;
  UgString<3> text;

  void Serialize(Flux& f) override { f(first, second, text); }
};

}  // namespace PMI

}  // namespace Dtk_Ugw::UGS

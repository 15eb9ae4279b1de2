// Maps of a block's objects, integers and texts, stored as the hash tables that other readers
// expect. This system fills them in order, from the first slot on, and never looks anything up.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {

struct CONFG_component_data;

namespace OM {

struct IntIntToObjectMap : Named<"UGS::OM::IntIntToObjectMap", TaggedObject> {
  StrongLink<StorableObject> link;

  void Serialize(Flux& f) override { f(link); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(link); }
};

}  // namespace OM

struct OM_index_for_map : Named<"UGS::OM_index_for_map", OM::TaggedObject> {
  int32_t count = 1, slotCount = 16, usedSlots = 1;

  void Serialize(Flux& f) override { f(count, slotCount, usedSlots); }
};

struct OM_index_for_int_map : Named<"UGS::OM_index_for_int_map", OM_index_for_map> {};
struct OM_index_for_string_map : Named<"UGS::OM_index_for_string_map", OM_index_for_map> {};

template <ClassName Name, class Index, class Key, class Value>
struct OM_map : Named<Name, Index> {
  JLTab<Key> keys;
  JLTab<int32_t> marks;  // of the slots
  JLTab<Value> values;

  void Serialize(Flux& f) override {
    Index::Serialize(f);
    f(keys, marks, values);
  }
};

struct OM_int_map : OM_map<"UGS::OM_int_map", OM_index_for_int_map, int32_t, int32_t> {};

struct OM_int_object_map : OM_map<"UGS::OM_int_object_map", OM_index_for_int_map, int32_t,
                                  StrongLink<OM::StorableObject>> {
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(values); }
};

struct OM_int_string_map
    : OM_map<"UGS::OM_int_string_map", OM_index_for_int_map, int32_t, UgString<3>> {};

struct OM_string_int_map
    : OM_map<"UGS::OM_string_int_map", OM_index_for_string_map, UgString<3>, int32_t> {};

struct OM_string_object_map : OM_map<"UGS::OM_string_object_map", OM_index_for_string_map,
                                     UgString<3>, StrongLink<OM::StorableObject>> {};

namespace OM {

struct SafeStringObjectMap : Named<"UGS::OM::SafeStringObjectMap", OM_string_object_map> {
  JLTab<int32_t> numbers;

  void Serialize(Flux& f) override;
};

}  // namespace OM

// The keys are objects of the block.
struct OM_index_for_tag_map : Named<"UGS::OM_index_for_tag_map", OM_index_for_map> {
  using Keys = std::vector<ShaPtr<OM::StorableObject>>;

  JLTab<StrongLink<OM::StorableObject>> keys;  // some are empty

  void SetKeys(const Keys& objects);

  void Serialize(Flux& f) override;
};

struct OM_tag_int_map : Named<"UGS::OM_tag_int_map", OM_index_for_tag_map> {
  JLTab<int32_t> values;

  void Fill(const Keys& objects);  // gives them the values 0, 1, 2 …

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(keys); }
};

// The components of an assembly in one of its configurations. The keys are their instances.
struct OM_tag_object_map : Named<"UGS::OM_tag_object_map", OM_index_for_tag_map> {
  JLTab<StrongLink<CONFG_component_data>> values;

  void Fill(const std::vector<ShaPtr<CONFG_component_data>>& components, const Keys& instances);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(values); }
};

}  // namespace Dtk_Ugw::UGS

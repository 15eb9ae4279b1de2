// The base of the record manager's records: geometry, features, groups, layers, settings.
#pragma once

#include "ugw/om/base/OptionalValues.h"

namespace Dtk_Ugw::UGS {

struct RM_part;

struct RM_entity : Named<"UGS::RM_entity", OM::VersionedObject> {
  static constexpr uint16_t kInNoList = 0xFFFF;

  StrongLink<RM_entity> owner;  // in a file, the next record of the same part-table list
  StackSub subObjects;
  int16_t rmeS1 = -1;
  int16_t rmeFlags = 0;
  int16_t cptLect = 0;  // counts the records that link this one
  uint16_t indexInRMPartTab = kInNoList;
  const RM_part* listedIn = nullptr;  // kept by the part table that has the record in a list

  // Sets rmeS1, rmeFlags and cptLect. The first tells the kinds of record in one list of the part
  // table apart, such as body, face and edge; the flags are 3 for most records, 2 for those that
  // only serve others.
  void SetRecordFlags(int16_t s1, int16_t flags, int16_t counter);

  // Both get the part-table index of the one that has it; the owner's gives way.
  void SetOwner(const ShaPtr<RM_entity>& entity);

  void AddSubObject(ShaPtr<OM::SubObject> object) { subObjects.items.push_back(std::move(object)); }

  // The entity's own record areas and name. They are made, as the first sub-object, when missing;
  // optional values of another name, such as the user attributes, are never taken for them.
  OM::OptPointerValue& GetOptPointerValue();
  void RemoveOptPointerValues(std::string_view attributeName);

  // A record area of the first sub-object; null when there is none or it is no T. Makes nothing.
  template <class T = RM_record_area>
  ShaPtr<T> FindValue(int32_t code) const {
    const OM::OptPointerValue* values = FirstAsOptPointerValue();
    return values ? values->FindValue<T>(code) : nullptr;
  }

  void Serialize(Flux& f) override;

 private:
  OM::OptPointerValue* FirstAsOptPointerValue() const;
};

}  // namespace Dtk_Ugw::UGS
